/*
 * Decodes a JBIG2 stream into rows of one bit a pixel. The shared segments go into the decoder
 * before the stream's own, so that the latter can refer to them; without a page nothing is
 * written.
 */
#include "codecs/jbig2/Jbig2Filter.h"

#include "codecs/filters/RowFitter.h"
#include "codecs/jbig2/Decoder.h"

namespace QV::Filters {

static void Feed(Jbig2::CDecoder& decoder, IStream& data)
{
    std::uint32_t length;
    if (const std::uint8_t* direct = data.GetDirectBuffer(length, 0)) return decoder.Read({direct, length});
    // Without a direct buffer the stream is copied, then cut to the bytes that really arrived.
    std::vector<std::uint8_t> bytes(data.GetSize());
    data.Rewind();
    if (!bytes.empty()) bytes.resize(data.Read(bytes.data(), std::uint32_t(bytes.size())));
    decoder.Read(bytes);
}

void CJbig2Filter::Decode(const StreamPtr& input, IStream& output)
{
    // Missing and negative sizes become 0, which the decoder takes as unknown.
    const CRowFitter::Size wanted{std::uint64_t(std::max(ParamInteger("Width", 0), 0)),
                                  std::uint64_t(std::max(ParamInteger("Height", 0), 0))};
    Jbig2::CDecoder decoder(wanted.width * wanted.height);
    if (const StreamPtr globals = ParamObject("JBIG2Globals")) Feed(decoder, *globals);
    Feed(decoder, *input);
    const Jbig2::CBitmap* page = decoder.GetPage();
    if (!page) return;

    CRowFitter fitter(output, GetBudget(), {page->GetWidth(), page->GetHeight()}, wanted, 1, 0xFF);
    std::vector<std::uint8_t> row(page->GetStride());
    for (std::uint32_t y = 0; y < page->GetHeight() && !fitter.IsFull(); ++y) {
        // The page stores black as 1 and the output as 0, so 0xF0 becomes 0x0F.
        std::transform(page->GetRow(y), page->GetRow(y) + row.size(), row.begin(),
                       [](std::uint8_t byte) { return std::uint8_t(~byte); });
        fitter.WriteRow(row.data());
    }
    fitter.Finish();
}

} // namespace QV::Filters
