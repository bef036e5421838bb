/*
 * Tells the kind of a picture file from its first bytes and returns a decoder for it. Formats with
 * one picture share `SinglePicture`, which keeps a function from the table and calls it when the
 * frame is opened, so damage behind the signature shows up only then. GIF and TIFF bring decoders
 * of their own.
 */
#include "system/imaging/Decoder.h"

#include "base/Guards.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Limits.h"

namespace QV::Imaging {

namespace {

using namespace std::string_view_literals;

class SinglePicture final : public Decoder {
public:
    using Open = std::unique_ptr<Source> (*)(IByteSource& file);

    SinglePicture(IByteSource& file, Open open) : file_(file), open_(open) {}
    std::uint32_t GetFrameCount() override { return 1; }
    std::unique_ptr<Source> OpenFrame(std::uint32_t index) override
    {
        if (index != 0) ThrowError(Error::InvalidParam);
        return open_(file_);
    }

private:
    IByteSource& file_;
    Open open_;
};

// The `sv` endings keep the full length of signatures with zeros in them. A plain C string would
// end at the first zero, and the one that starts with zeros would be empty and match any file.
constexpr std::pair<std::string_view, SinglePicture::Open> SinglePictures[] = {
    {"\x89PNG\r\n\x1A\n"sv, &OpenPng},
    {"\xFF\xD8\xFF"sv, &OpenJpeg},
    {"BM"sv, &OpenBmp},
    {"II\xBC"sv, &OpenJpegXr},
    {"\0\0\0\x0CjP  \r\n\x87\n"sv, &OpenJpeg2000},
    {"\xFF\x4F\xFF\x51"sv, &OpenJpeg2000}};

} // namespace

std::unique_ptr<Decoder> Decoder::Open(IByteSource& source)
{
    // As long as the longest signature in the table. A shorter file gives a shorter `head`.
    char start[12];
    const std::string_view head(start, source.ReadAt(0, start, sizeof start));
    for (const auto& [signature, open] : SinglePictures)
        if (head.starts_with(signature)) return std::make_unique<SinglePicture>(source, open);
    if (head.starts_with("GIF8")) return OpenGif(source);
    // Files above 4 GB have 43 in place of 42.
    for (const std::string_view signature : {"II*\0"sv, "MM\0*"sv, "II+\0"sv, "MM\0+"sv})
        if (head.starts_with(signature)) return OpenTiff(source);
    return nullptr;
}

std::vector<std::uint8_t> AllocatePicture(std::uint32_t width, std::uint32_t height, Graphics::PixelFormat format)
{
    // Checked before memory is taken. The vector is zeroed, which `BmpSource` and `GifCanvas`
    // count on.
    const std::uint64_t size = MultiplySizes(Graphics::GetStride(width, format), height);
    if (size > Limits::CodecMemory) ThrowError(Error::InvalidFormat);
    return std::vector<std::uint8_t>(std::size_t(size));
}

} // namespace QV::Imaging
