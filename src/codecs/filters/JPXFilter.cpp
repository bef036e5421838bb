#include "codecs/filters/JPXFilter.h"

#include "codecs/filters/RowFitter.h"
#include "platform/streams/ByteStreams.h"

namespace QV::Filters {

void CJPXFilter::Decode(const StreamPtr& input, IStream& output)
{
    CStreamSource source(input);
    const Imaging::Jpeg2000Reader reader(source);
    const Imaging::Jpeg2000Header& header = reader.GetHeader();
    const CRowFitter::Size wanted{std::uint64_t(std::max(ParamInteger("Width", 0), 0)),
                                  std::uint64_t(std::max(ParamInteger("Height", 0), 0))};
    CRowFitter fitter(output, GetBudget(), {header.width, header.height}, wanted, header.components * header.depth);
    std::vector<std::uint8_t> row(reader.GetRowSize());
    for (std::uint32_t y = 0; y < header.height && !fitter.IsFull(); ++y) {
        std::uint8_t* room = fitter.GetRoom(row.data());
        reader.GetRow(y, room);
        fitter.WriteRow(room);
    }
    fitter.Finish();
}

void CJPXFilter::Encode(const StreamPtr& input, IStream& output)
{
    Imaging::Jpeg2000Options options;
    options.width = std::uint32_t(std::max(ParamInteger("Width", 0), 0));
    options.height = std::uint32_t(std::max(ParamInteger("Height", 0), 0));
    options.quality = std::uint32_t(std::max(ParamInteger("Quality", 0), 0));
    const std::uint32_t step = std::uint32_t(std::clamp(ParamInteger("Components", 0), 0, 32));
    const bool is_grey = ParamBoolean("Gray", false);
    options.components = is_grey && step ? 1 : step;
    if (options.components == 0) ThrowError(Error::InvalidParam);
    const std::uint64_t row_size = std::uint64_t(options.width) * step;
    if (input->GetSize() != MultiplySizes(row_size, options.height, Error::InvalidFormat))
        ThrowError(Error::InvalidFormat);

    input->Rewind();
    std::vector<std::uint8_t> row(row_size);
    const auto next_row = [&] {
        input->Read(row.data(), std::uint32_t(row.size()));
        if (is_grey)
            for (std::uint32_t x = 1; x < options.width; ++x) row[x] = row[std::size_t(x) * step];
        return row.data();
    };
    output.Rewind();
    output.SetSize(0);
    CStreamSink sink(output);
    Imaging::WriteJpeg2000(sink, options, next_row);
}

} // namespace QV::Filters

namespace QV::Encoders {

std::optional<Imaging::Jpeg2000Header> GetJpxInfo(const StreamPtr& stream)
{
    CStreamSource source(stream);
    std::optional<Imaging::Jpeg2000Header> header = Imaging::ReadJpeg2000Header(source);
    if (header && header->colors == Imaging::Jpeg2000Colors::Other) header.reset();
    return header;
}

} // namespace QV::Encoders
