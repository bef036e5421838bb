// JPEG and JPEG 2000 files as pictures among others.
#include "base/Exception.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Jpeg.h"
#include "system/imaging/Jpeg2000.h"

namespace QV::Imaging {

namespace {

Graphics::PixelFormat GetFormat(std::uint32_t components)
{
    switch (components) {
    case 1: return Graphics::PixelGrey8;
    case 3: return Graphics::PixelRGB24;
    case 4: return Graphics::PixelCMYK32;
    default: ThrowError(Error::InvalidFormat);
    }
}

class JpegSource final : public Source {
public:
    explicit JpegSource(IByteSource& file) : reader_(file)
    {
        const JpegHeader& header = reader_.GetHeader();
        header_.width = header.width;
        header_.height = header.height;
        header_.format = GetFormat(header.components);
        header_.resolution_x = header.resolution_x.value_or(96);
        header_.resolution_y = header.resolution_y.value_or(96);
        header_.orientation = header.orientation;
        header_.profile = header.profile;
    }
    void ReadRow(std::uint8_t* row) override
    {
        if (!std::exchange(is_started_, true)) reader_.Start();
        if (!reader_.ReadRow(row)) ThrowError(Error::InvalidFormat);
        if (header_.format != Graphics::PixelCMYK32 || !reader_.GetHeader().has_adobe_marker) return;
        for (std::size_t index = 0; index < std::size_t(header_.width) * 4; ++index) row[index] = ~row[index];
    }

private:
    JpegReader reader_;
    /// Starting reads all of a file with several passes, so those who only ask for the size don't.
    bool is_started_ = false;
};

class Jpeg2000Source final : public Source {
public:
    explicit Jpeg2000Source(IByteSource& file) : file_(file)
    {
        const std::optional<Jpeg2000Header> header = ReadJpeg2000Header(file);
        if (!header) ThrowError(Error::InvalidFormat);
        header_.width = header->width;
        header_.height = header->height;
        is_grey_with_alpha_ = header->alpha.has_value() && header->components == 2;
        const bool has_alpha = is_grey_with_alpha_ || (header->alpha.has_value() && header->components == 4);
        header_.format = has_alpha ? Graphics::PixelRGBA32 : GetFormat(header->components);
        if (header->depth < 8 && header->components != 1) ThrowError(Error::InvalidFormat);
        if (header->depth < 8) header_.format = Graphics::PixelGrey1 - 1 + header->depth;
        header_.profile = header->profile;
        bytes_a_sample_ = header->depth == 16 ? 2 : 1;
    }
    void ReadRow(std::uint8_t* row) override
    {
        if (!reader_) reader_ = std::make_unique<Jpeg2000Reader>(file_);
        const std::size_t size = std::size_t(Graphics::GetStride(header_.width, header_.format));
        row_.resize(std::max(size * bytes_a_sample_, reader_->GetRowSize()));
        reader_->GetRow(next_row_++, row_.data());
        if (is_grey_with_alpha_)
            for (std::size_t x = 0; x < header_.width; ++x) {
                std::fill_n(row + 4 * x, 3, row_[2 * x * bytes_a_sample_]);
                row[4 * x + 3] = row_[(2 * x + 1) * bytes_a_sample_];
            }
        else
            for (std::size_t index = 0; index < size; ++index) row[index] = row_[index * bytes_a_sample_];
    }

private:
    IByteSource& file_;
    std::unique_ptr<Jpeg2000Reader> reader_;
    std::size_t bytes_a_sample_;
    bool is_grey_with_alpha_;
    std::vector<std::uint8_t> row_;
    std::uint32_t next_row_ = 0;
};

} // namespace

std::unique_ptr<Source> OpenJpeg(IByteSource& file)
{
    return std::make_unique<JpegSource>(file);
}

std::unique_ptr<Source> OpenJpeg2000(IByteSource& file)
{
    return std::make_unique<Jpeg2000Source>(file);
}

} // namespace QV::Imaging
