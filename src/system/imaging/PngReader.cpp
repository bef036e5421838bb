/*
 * Decodes a PNG through libpng and hands out its rows one by one. Opening parses everything before
 * the pixels, chooses the library's conversions and then fills the header, which so describes the
 * converted rows. Rows of a plain picture go from the library right into the caller's buffer,
 * while an interlaced one is decoded whole at the first request. The calls that parse the file run
 * within a guard, to which the error and read callbacks report.
 */
#include "system/LibraryGuard.h"
#include "system/imaging/CameraData.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Limits.h"

#include <png.h>

namespace QV::Imaging {

namespace {

class PngSource final : public Source {
public:
    explicit PngSource(IByteSource& file) : PngSource(file, nullptr)
    {
        png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, this, &Fail, [](png_structp, png_const_charp) {});
        // A failed first call leaves `info_` null as well, so one test covers both.
        info_ = png_ ? png_create_info_struct(png_) : nullptr;
        if (!info_) ThrowError(Error::OutOfMemory);
        png_set_read_fn(png_, this, &Read);
        // Must come before png_read_info, which already allocates memory for chunks.
        png_set_chunk_malloc_max(png_, Limits::PngChunk);
        guard_.Run([this] {
            png_read_info(png_, info_);
            SetUp();
        });
        // Only now do the getters give the values after conversion: a file of 16 bits reports 8
        // here.
        ReadHeader();
    }
    ~PngSource() override { png_destroy_read_struct(&png_, &info_, nullptr); }

    void ReadRow(std::uint8_t* row) override
    {
        if (!is_interlaced_) {
            guard_.Run([&] { png_read_row(png_, row, nullptr); });
            return;
        }
        const std::size_t stride = std::size_t(Graphics::GetStride(header_.width, header_.format));
        // An empty buffer means that the passes were not read yet. The caller may ask for no more
        // rows than the picture has.
        if (picture_.empty()) ReadAllPasses(stride);
        std::copy_n(picture_.data() + stride * next_row_++, stride, row);
    }

private:
    /// Makes the object complete, so that a constructor that throws behind it frees the library's structures.
    PngSource(IByteSource& file, std::nullptr_t) : file_(file) {}

    static void Fail(png_structp png, png_const_charp)
    {
        static_cast<PngSource*>(png_get_error_ptr(png))->guard_.Fail();
    }
    static void Read(png_structp png, png_bytep data, std::size_t count)
    {
        auto& self = *static_cast<PngSource*>(png_get_io_ptr(png));
        std::size_t read = 0;
        self.guard_.Shield([&] { read = self.file_.ReadAt(self.position_, data, count); });
        self.position_ += read;
        // libpng has no way to learn of a short read from this callback, so fewer bytes than it
        // asked for count as a failure.
        if (read < count) self.guard_.Fail();
    }

    /// Transparent palettes and greys become colours with alpha; samples of 16 bits are halved.
    void SetUp()
    {
        const int type = png_get_color_type(png_, info_);
        const bool is_transparent = png_get_valid(png_, info_, PNG_INFO_tRNS) != 0;
        if (png_get_bit_depth(png_, info_) == 16) png_set_scale_16(png_);
        if (is_transparent) png_set_expand(png_);
        // Together with the expansion above, this leaves grey, indexed, RGB and RGBA as the
        // possible types, which is why the default case in ReadHeader can stand for RGBA.
        if ((is_transparent && type == PNG_COLOR_TYPE_GRAY) || type == PNG_COLOR_TYPE_GRAY_ALPHA)
            png_set_gray_to_rgb(png_);
        // Seven passes for an interlaced picture, otherwise one. It has to be set before
        // png_read_update_info, which fixes the layout of the rows.
        is_interlaced_ = png_set_interlace_handling(png_) > 1;
        png_read_update_info(png_, info_);
    }
    void ReadHeader()
    {
        header_.width = png_get_image_width(png_, info_);
        header_.height = png_get_image_height(png_, info_);
        const std::uint32_t depth = png_get_bit_depth(png_, info_);
        switch (png_get_color_type(png_, info_)) {
        // Formats are reached by their bits: a depth of 4 gives PixelGrey1 + 3.
        case PNG_COLOR_TYPE_GRAY: header_.format = Graphics::PixelGrey1 - 1 + depth; break;
        case PNG_COLOR_TYPE_PALETTE: header_.format = Graphics::PixelIndexed1 - 1 + depth; break;
        case PNG_COLOR_TYPE_RGB: header_.format = Graphics::PixelRGB24; break;
        default: header_.format = Graphics::PixelRGBA32; break;
        }
        // From dots per metre to dots per inch: 3780 becomes 96.012. Zero means that the file
        // doesn't tell, and the header keeps its default.
        if (const std::uint32_t x = png_get_x_pixels_per_meter(png_, info_)) header_.resolution_x = x * 0.0254;
        if (const std::uint32_t y = png_get_y_pixels_per_meter(png_, info_)) header_.resolution_y = y * 0.0254;
        png_bytep camera_data = nullptr;
        png_uint_32 size = 0;
        if (png_get_eXIf_1(png_, info_, &size, &camera_data))
            header_.orientation = ReadOrientation({reinterpret_cast<const char*>(camera_data), size});
        png_charp name = nullptr;
        png_bytep profile = nullptr;
        int compression = 0;
        // The bytes belong to libpng and go with its structures, hence the copy.
        if (png_get_iCCP(png_, info_, &name, &compression, &profile, &size))
            header_.profile.assign(profile, profile + size);
        png_colorp colors = nullptr;
        int count = 0;
        if (!Graphics::IsIndexed(header_.format) || !png_get_PLTE(png_, info_, &colors, &count)) return;
        // Alpha is 255 throughout, since a palette with transparency was expanded to RGBA and
        // doesn't get here.
        for (int index = 0; index < count; ++index)
            header_.palette.insert(header_.palette.end(),
                                   {colors[index].blue, colors[index].green, colors[index].red, 255});
    }
    void ReadAllPasses(std::size_t stride)
    {
        picture_ = AllocatePicture(header_.width, header_.height, header_.format);
        // Pointers to the rows within the one buffer, as png_read_image goes over the whole
        // picture once for each pass.
        std::vector<png_bytep> rows(header_.height);
        for (std::size_t row = 0; row < rows.size(); ++row) rows[row] = picture_.data() + stride * row;
        guard_.Run([&] { png_read_image(png_, rows.data()); });
    }

    IByteSource& file_;
    std::uint64_t position_ = 0;
    LibraryGuard guard_;
    png_structp png_ = nullptr;
    png_infop info_ = nullptr;
    bool is_interlaced_ = false;
    std::vector<std::uint8_t> picture_;
    std::size_t next_row_ = 0;
};

} // namespace

std::unique_ptr<Source> OpenPng(IByteSource& file)
{
    return std::make_unique<PngSource>(file);
}

} // namespace QV::Imaging
