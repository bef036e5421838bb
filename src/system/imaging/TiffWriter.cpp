#include "base/Exception.h"
#include "system/imaging/PictureWriter.h"
#include "system/imaging/TiffFile.h"

namespace QV::Imaging {

namespace {

std::uint16_t GetPhotometric(Graphics::PixelFormat format)
{
    if (Graphics::IsIndexed(format)) return PHOTOMETRIC_PALETTE;
    if (Graphics::IsGrey(format)) return PHOTOMETRIC_MINISBLACK;
    return format == Graphics::PixelCMYK32 ? PHOTOMETRIC_SEPARATED : PHOTOMETRIC_RGB;
}

void SetPalette(TIFF* file, const PictureOptions& options)
{
    std::array<std::vector<std::uint16_t>, 3> channels;
    const std::size_t count = std::size_t(1) << Graphics::GetBitsPerChannel(options.format);
    for (std::size_t channel = 0; channel < 3; ++channel) {
        channels[channel].resize(count);
        for (std::size_t index = 0; index < count && index * 4 + 3 < options.palette.size(); ++index)
            channels[channel][index] = std::uint16_t(options.palette[index * 4 + channel] * 257);
    }
    TIFFSetField(file, TIFFTAG_COLORMAP, channels[2].data(), channels[1].data(), channels[0].data());
}

} // namespace

struct TiffWriter::State {
    TiffFile file;
    bool has_page = false;
    std::uint32_t next_row = 0;
    /// The library may change what it is given.
    std::vector<std::uint8_t> row;

    void EndPage()
    {
        if (std::exchange(has_page, false) && !TIFFWriteDirectory(file.Get())) ThrowError(Error::InvalidFormat);
        next_row = 0;
    }
};

TiffWriter::TiffWriter() : state_(new State) {}
TiffWriter::~TiffWriter() = default;

void TiffWriter::StartPage(const PictureOptions& options)
{
    state_->EndPage();
    state_->has_page = true;
    state_->row.resize(std::size_t(Graphics::GetStride(options.width, options.format)));
    TIFF* file = state_->file.Get();
    const bool is_fax = options.format == Graphics::PixelGrey1;
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, options.width);
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, options.height);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, Graphics::GetBitsPerChannel(options.format));
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, Graphics::GetChannels(options.format));
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, GetPhotometric(options.format));
    TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file, TIFFTAG_COMPRESSION, is_fax ? COMPRESSION_CCITTFAX4 : COMPRESSION_ADOBE_DEFLATE);
    TIFFSetField(file, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(file, TIFFTAG_XRESOLUTION, options.resolution);
    TIFFSetField(file, TIFFTAG_YRESOLUTION, options.resolution);
    TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, is_fax ? options.height : TIFFDefaultStripSize(file, 0));
    if (options.format == Graphics::PixelRGBA32) {
        const std::uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(file, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    }
    if (Graphics::IsIndexed(options.format)) SetPalette(file, options);
}

void TiffWriter::WriteRow(const std::uint8_t* row)
{
    std::copy_n(row, state_->row.size(), state_->row.data());
    if (TIFFWriteScanline(state_->file.Get(), state_->row.data(), state_->next_row++) != 1)
        ThrowError(Error::InvalidFormat);
}

void TiffWriter::Finish(IByteSink& sink)
{
    state_->EndPage();
    const std::vector<std::uint8_t>& file = state_->file.Finish();
    sink.Write(file.data(), file.size());
}

} // namespace QV::Imaging
