/*
 * Turns the filter's parameters into settings for the fax decoder and encoder, which do the work
 * on the streams. Decoding fills in defaults and clamps what is out of range, whereas encoding
 * insists on a column count.
 */
#include "codecs/fax/CCITTFaxFilter.h"

#include "codecs/Limits.h"
#include "codecs/fax/FaxDecoder.h"
#include "codecs/fax/FaxEncoder.h"

namespace QV::Filters {

void CCCITTFaxFilter::Decode(const StreamPtr& input, IStream& output)
{
    FaxParams params;
    params.black_is_1 = ParamBoolean("BlackIs1", false);
    params.end_of_block = ParamBoolean("EndOfBlock", true);
    params.end_of_line = ParamBoolean("EndOfLine", false);
    params.byte_align = ParamBoolean("EncodedByteAlign", false);
    params.k = ParamInteger("K", 0);
    // Clamped before the cast, or a negative number would become a huge count.
    params.rows = std::uint32_t(std::max(ParamInteger("Rows", 0), 0));
    params.height = std::uint32_t(std::max(ParamInteger("Height", 0), 0));
    // At least 1, since the decoder divides by the bytes in a row.
    params.columns = std::uint32_t(std::max(ParamInteger("Columns", 1728), 1));
    if (params.columns > Limits::FaxColumns) ThrowError(Error::InvalidFormat);
    CCCITTFaxDecoder(input, params).DecodeTo(output, GetBudget());
}

void CCCITTFaxFilter::Encode(const StreamPtr& input, IStream& output)
{
    const std::int32_t columns = ParamInteger("Columns", 0);
    if (columns < 1) ThrowError(Error::InvalidParam);
    CG4Encoder encoder(std::uint32_t(columns), output);
    // Only zero or not matters here: with 0 the input is not read, and just the end is written.
    if (ParamInteger("Rows", 0) != 0) encoder.EncodeRows(input);
    encoder.Finish();
}

} // namespace QV::Filters
