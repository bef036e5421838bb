#include "codecs/filters/FlateFilter.h"

#include "codecs/filters/Predictor.h"
#include "codecs/filters/ZStream.h"
#include "platform/streams/ByteStreams.h"

namespace QV::Filters {

void CPredictedFilter::Decode(const StreamPtr& input, IStream& output)
{
    if (!input) ThrowError(Error::InvalidParam);
    if (input->GetSize() == 0) return;
    input->Rewind();
    PredictorParams params;
    params.predictor = ParamInteger("Predictor", 1);
    if (params.predictor == 1) {
        CStreamSink sink(output);
        Expand(input, sink);
        return;
    }
    params.bits = ParamInteger("BitsPerComponent", 8);
    params.colors = ParamInteger("Colors", 1);
    params.columns = ParamInteger("Columns", 1);
    CPredictorSink rows(params, output);
    Expand(input, rows);
    rows.Finish();
}

void CFlateFilter::Expand(const StreamPtr& input, IByteSink& output)
{
    CZStream(input, false).Inflate(output, GetBudget());
}

/// Some writers leave the last block open, but push out all that they have: nothing is missing then.
static bool EndsWithFlush(IStream& data)
{
    constexpr std::string_view flush("\0\0\xFF\xFF", 4);
    std::string end(flush.size(), ' ');
    if (data.GetSize() < end.size()) return false;
    data.Seek(data.GetSize() - end.size());
    return data.Read(end.data(), std::uint32_t(end.size())) == end.size() && end == flush;
}

FlateState CheckFlate(const StreamPtr& data)
{
    constexpr std::uint32_t header = 2;
    class CNowhere final : public IByteSink {
        void Write(const void*, std::size_t) override {}
    };
    const auto check = [&](bool is_raw) {
        CNowhere nowhere;
        COutputBudget budget;
        data->Seek(is_raw ? header : 0);
        CZStream stream(data, false, Z_DEFAULT_COMPRESSION, is_raw);
        stream.Inflate(nowhere, budget);
        if (stream.GetEnd()) return FlateState::Whole;
        return !stream.IsDamaged() && EndsWithFlush(*data) ? FlateState::WithoutSum : FlateState::BrokenOff;
    };
    const FlateState state = check(false);
    if (state != FlateState::BrokenOff || data->GetSize() <= header) return state;
    return check(true) == FlateState::BrokenOff ? FlateState::BrokenOff : FlateState::WithoutSum;
}

void CFlateFilter::Encode(const StreamPtr& input, IStream& output)
{
    if (!input) ThrowError(Error::InvalidParam);
    CZStream(input, true, ParamInteger("Level", -1)).Deflate(output);
}

} // namespace QV::Filters
