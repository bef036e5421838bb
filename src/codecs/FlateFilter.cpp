/*
 * Expands compressed data and then undoes the predictor if the parameters name one. The order of
 * steps is fixed in the base class, and the derived filter supplies the expansion alone.
 */
#include "codecs/FlateFilter.h"

#include "codecs/Predictor.h"
#include "codecs/ZStream.h"
#include "platform/Memory.h"

namespace QV::Filters {

void CPredictedFilter::Decode(const StreamPtr& input, IStream& output)
{
    if (!input) ThrowError(Error::InvalidParam);
    if (input->GetSize() == 0) return;
    input->Rewind();
    PredictorParams params;
    params.predictor = ParamInteger("Predictor", 1);
    // 1 means no prediction, so the data go straight to the output without a copy in between.
    if (params.predictor == 1) {
        Expand(input, output);
        return;
    }
    params.bits = ParamInteger("BitsPerComponent", 8);
    params.colors = ParamInteger("Colors", 1);
    params.columns = ParamInteger("Columns", 1);
    const ISmartPtr<ISmartStream> differences = CreateMemoryStream();
    // Between 1 MB and 64 MB: a cluster size of 128 KB gives 2 MB, and sizes above 4096 KB count
    // as 4096, which also keeps the product within 32 bits.
    differences->SetMemoryLimit(
        std::max(1u << 20, 16 * 1024 * std::min(OS::CMemory::Instance().GetClusterSizeKB(), 4096u)));
    Expand(input, *differences);
    CPredictorReader(differences, params).DecodeTo(output, GetBudget());
}

void CFlateFilter::Expand(const StreamPtr& input, IStream& output)
{
    CZStream(input, false).Inflate(output, GetBudget());
}

void CFlateFilter::Encode(const StreamPtr& input, IStream& output)
{
    if (!input) ThrowError(Error::InvalidParam);
    CZStream(input, true, ParamInteger("Level", -1)).Deflate(output);
}

} // namespace QV::Filters
