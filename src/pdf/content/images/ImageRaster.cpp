#include "pdf/content/images/ImageRaster.h"

#include "base/Numbers.h"
#include "base/PixelFormat.h"
#include "codecs/images/BlockMeans.h"
#include "codecs/images/PictureCache.h"
#include "codecs/images/PictureParts.h"
#include "codecs/images/Samples.h"
#include "pdf/content/colors/Function.h"
#include "pdf/content/images/DecodeTables.h"

#include <array>
#include <map>

namespace QV::PDF {

namespace {

using Graphics::BlockMeansParams;
using Graphics::CBlockMeans;

/// Lowest and highest sample of each component that is not to show.
class CColorKey {
public:
    CColorKey(IStreamObject& image, const ImageLayout& layout) : components_(layout.components)
    {
        // A soft mask replaces it.
        if (image.GetStream("SMask")) return;
        for (const float bound : ReadNumbers(image.GetArray("Mask"))) bounds_.push_back(ClampTo<std::uint32_t>(bound));
        if (bounds_.size() < 2 * components_ || layout.bits > 8) bounds_.clear();
    }
    bool IsEmpty() const { return bounds_.empty(); }
    bool Hides(const std::uint8_t* samples) const
    {
        for (std::uint32_t index = 0; index < components_; ++index)
            if (samples[index] < bounds_[2 * index] || samples[index] > bounds_[2 * index + 1]) return false;
        return true;
    }

private:
    std::uint32_t components_;
    std::vector<std::uint32_t> bounds_;
};

/// How a picture is wanted.
struct Request {
    IDOMService& service;
    /// From its unit square, with y down, to pixels; and those that show.
    qv_matrix place;
    Drawing::PixelRect visible;
    const DeviceSpacesPtr& spaces;

    qv_point GetSize() const { return place.GetScaleFactors(); }
};

class CImageDecoder {
public:
    /// Only what lies in `region` of the unit square comes out, or a little more. Pictures of one size come out in one
    /// size again when all of their pixels are read.
    CImageDecoder(IStreamObject& image, const Request& wanted, const qv_rect& region, bool reads_all = false)
        : image_(image),
          wanted_(wanted.GetSize()),
          reader_(image, wanted.service, reads_all ? 0 : wanted_.x, reads_all ? 0 : wanted_.y, wanted.spaces),
          layout_(reader_.GetLayout())
    {
        constexpr std::uint32_t most = Drawing::Bitmap::LargestSide;
        part_.step_x = CBlockMeans::ChooseStep(layout_.width, wanted_.x, most);
        part_.step_y = CBlockMeans::ChooseStep(layout_.height, wanted_.y, most);
        // Whole bytes of packed samples.
        Cut(region.x, region.GetMaxX(), layout_.width, 8 * part_.step_x, part_.x, part_.width);
        Cut(region.y, region.GetMaxY(), layout_.height, part_.step_y, part_.y, part_.height);
    }

    /// Where what was decoded lies in the unit square.
    qv_rect GetRegion() const
    {
        const double width = layout_.width, height = layout_.height;
        return {part_.x / width, part_.y / height, part_.width / width, part_.height / height};
    }

    ISmartPtr<Drawing::Bitmap> DecodeColors()
    {
        const CColorKey key(image_, layout_);
        const bool uses_alpha = layout_.alpha && image_.GetNumber("SMaskInData", 0) != 0;
        // Means are taken before colours are converted, which is most of the work; but numbers of palette entries have
        // no mean, and hidden pixels must not colour their neighbours.
        if (layout_.space->GetFamily() == ColorSpaceFamily::Indexed || !key.IsEmpty())
            ConvertThenReduce(key);
        else if (layout_.bits == 1 && layout_.components == 1)
            MixTwoColors();
        else
            ReduceThenConvert(uses_alpha);
        bitmap_->SetOpaque(key.IsEmpty() && !uses_alpha);
        return bitmap_;
    }

    /// Grey samples, or the bits of a stencil, of which 0 is what shows.
    ISmartPtr<Drawing::Bitmap> DecodeAlpha(bool is_stencil)
    {
        ImageLayout grey = layout_;
        grey.space = nullptr;
        const CDecodeTables tables(image_.GetArray("Decode"), grey, 255);
        CBlockMeans means(GetParams(layout_.components, layout_.bits), [&](const std::uint8_t* row) {
            std::uint8_t* pixel = bitmap_->GetRow(row_++);
            for (std::uint32_t x = 0; x < out_width_; ++x, pixel += 4, row += layout_.components) {
                const std::uint8_t value = tables.Get(0, *row);
                pixel[3] = is_stencil ? std::uint8_t(255 - value) : value;
            }
        });
        ReadInto(means);
        return bitmap_;
    }

private:
    static void Cut(double from, double to, std::uint32_t size, std::uint32_t unit, std::uint32_t& start,
                    std::uint32_t& length)
    {
        start = std::min(ClampTo<std::uint32_t>(std::floor(from * size)), size - 1) / unit * unit;
        length = std::clamp(ClampTo<std::uint32_t>(std::ceil(to * size)), start + 1, size) - start;
    }
    BlockMeansParams GetParams(std::uint32_t channels, std::uint32_t bits)
    {
        const Drawing::PixelSize size = part_.GetSize();
        out_width_ = std::uint32_t(size.width);
        bitmap_ = Drawing::Bitmap::Create(size);
        return {part_.width, channels, bits, part_.step_x, part_.step_y};
    }
    /// `use` gets the rows of the part, from its first column on.
    template<class Use>
    void ReadPart(Use&& use)
    {
        const std::size_t start = std::size_t(part_.x) * layout_.components * layout_.bits / 8;
        reader_.ReadRows([&, y = 0u](const std::uint8_t* row) mutable {
            if (y >= part_.y && y - part_.y < part_.height) use(row + start);
            ++y;
        });
    }
    void ReadInto(CBlockMeans& means)
    {
        ReadPart([&](const std::uint8_t* row) { means.AddRow(row); });
        means.Finish();
    }
    RenderingIntent GetIntent() const { return IntentFromName(image_.GetNameValue("Intent")); }

    void ReduceThenConvert(bool uses_alpha)
    {
        const CDecodeTables tables(image_.GetArray("Decode"), layout_, 255);
        const std::uint32_t step = layout_.components, alpha = layout_.alpha.value_or(step);
        const RenderingIntent intent = GetIntent();
        std::vector<std::uint8_t> colors, rgb;
        CBlockMeans means(GetParams(step, layout_.bits), [&](const std::uint8_t* row) {
            const std::uint8_t* input = row;
            if (!tables.IsPlain() || tables.GetComponents() != step) {
                tables.Apply(row, out_width_, step, alpha, colors.data());
                input = colors.data();
            }
            layout_.space->ConvertBuffer(input, rgb.data(), out_width_, intent);
            std::uint8_t* pixels = bitmap_->GetRow(row_++);
            WritePixels(rgb.data(), pixels);
            if (uses_alpha) ApplyAlpha(row + alpha, step, pixels);
        });
        colors.resize(std::size_t(out_width_) * tables.GetComponents());
        rgb.resize(std::size_t(out_width_) * 3);
        ReadInto(means);
    }

    /// Black and white are mixed as they show: in a space of its own their mean may be another grey.
    void MixTwoColors()
    {
        const CDecodeTables tables(image_.GetArray("Decode"), layout_, 255);
        const std::uint8_t samples[] = {0, 255};
        std::uint8_t colors[2], rgb[6];
        tables.Apply(samples, 2, 1, 1, colors);
        layout_.space->ConvertBuffer(colors, rgb, 2, GetIntent());
        std::array<std::uint8_t, 3 * 256> mixed;
        for (std::size_t index = 0; index < mixed.size(); ++index) {
            const std::size_t mean = index / 3, channel = index % 3;
            mixed[index] = std::uint8_t((rgb[channel] * (255 - mean) + rgb[3 + channel] * mean + 127) / 255);
        }
        CBlockMeans means(GetParams(1, 1), [&](const std::uint8_t* row) {
            std::uint8_t* pixel = bitmap_->GetRow(row_++);
            for (std::uint32_t x = 0; x < out_width_; ++x, pixel += 4) {
                const std::uint8_t* color = &mixed[std::size_t(3) * row[x]];
                pixel[0] = color[2], pixel[1] = color[1], pixel[2] = color[0], pixel[3] = 255;
            }
        });
        ReadInto(means);
    }

    void WritePixels(const std::uint8_t* rgb, std::uint8_t* pixel) const
    {
        for (std::uint32_t x = 0; x < out_width_; ++x, rgb += 3, pixel += 4)
            pixel[0] = rgb[2], pixel[1] = rgb[1], pixel[2] = rgb[0], pixel[3] = 255;
    }
    void ApplyAlpha(const std::uint8_t* alpha, std::uint32_t step, std::uint8_t* pixel) const
    {
        for (std::uint32_t x = 0; x < out_width_; ++x, alpha += step, pixel += 4) {
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = layout_.is_premultiplied ? std::min(pixel[channel], *alpha)
                                                          : Graphics::MultiplyByAlpha(pixel[channel], *alpha);
            pixel[3] = *alpha;
        }
    }

    void ConvertThenReduce(const CColorKey& key)
    {
        const std::uint32_t width = part_.width, step = layout_.components;
        const std::uint32_t largest = (1u << std::min(layout_.bits, 8u)) - 1;
        const CDecodeTables tables(image_.GetArray("Decode"), layout_, largest);
        const RenderingIntent intent = GetIntent();
        std::vector<std::uint8_t> samples(std::size_t(width) * step),
            colors(std::size_t(width) * tables.GetComponents()), rgb(std::size_t(width) * 3),
            pixels(std::size_t(width) * 4);
        CBlockMeans means(GetParams(4, 8), [&](const std::uint8_t* row) {
            std::copy_n(row, std::size_t(out_width_) * 4, bitmap_->GetRow(row_++));
        });
        ReadPart([&](const std::uint8_t* row) {
            if (layout_.bits == 16)
                for (std::size_t index = 0; index < samples.size(); ++index) samples[index] = row[2 * index];
            else
                Graphics::UnpackSamples(row, 0, samples.size(), layout_.bits, samples.data());
            tables.Apply(samples.data(), width, step, layout_.alpha.value_or(step), colors.data());
            layout_.space->ConvertBuffer(colors.data(), rgb.data(), width, intent);
            for (std::size_t x = 0; x < width; ++x) {
                std::uint8_t* pixel = pixels.data() + 4 * x;
                const bool is_hidden = !key.IsEmpty() && key.Hides(samples.data() + x * step);
                for (std::size_t channel = 0; channel < 3; ++channel)
                    pixel[channel] = is_hidden ? 0 : rgb[3 * x + 2 - channel];
                pixel[3] = is_hidden ? 0 : 255;
            }
            means.AddRow(pixels.data());
        });
        means.Finish();
    }

    IStreamObject& image_;
    qv_point wanted_;
    CImageReader reader_;
    const ImageLayout& layout_;
    Graphics::PicturePart part_;
    ISmartPtr<Drawing::Bitmap> bitmap_;
    std::uint32_t out_width_ = 0;
    std::int32_t row_ = 0;
};

} // namespace

namespace {

/// The numbers under which a document's images stand in the cache of pictures. Objects stay where they are as long as
/// their document.
class CImageNumbers final : public CBaseMemObject {
public:
    ~CImageNumbers() override
    {
        for (const auto& [image, number] : numbers_) Graphics::CPictureCache::Instance().Forget(number);
    }
    /// Under other device spaces it is another picture.
    std::uint64_t Get(const IStreamObject& image, const DeviceSpacesPtr& spaces)
    {
        std::uint64_t& number = numbers_[{&image, spaces ? *spaces : DeviceSpaces()}];
        if (!number) number = Graphics::CPictureCache::GetNextNumber();
        return number;
    }

private:
    std::map<std::pair<const IStreamObject*, DeviceSpaces>, std::uint64_t> numbers_;
};

enum class Part : std::uint8_t { Colors, Mask, Stencil, UnmixedColors };

/// Colours that were mixed with the matte by the measure of the soft mask, as they were before. That works on means as
/// well, but only when both pictures have one size, as they should.
void RemoveMatte(Drawing::Bitmap& colors, const Drawing::Bitmap& mask, const float (&matte)[3])
{
    const Drawing::PixelSize size = colors.GetSize(), mask_size = mask.GetSize();
    if (size.width != mask_size.width || size.height != mask_size.height) return;
    for (std::int32_t y = 0; y < size.height; ++y) {
        std::uint8_t* pixel = colors.GetRow(y);
        const std::uint8_t* alpha = mask.GetRow(y) + 3;
        for (std::int32_t x = 0; x < size.width; ++x, pixel += 4, alpha += 4)
            for (int channel = 0; *alpha && channel < 3; ++channel) {
                const float base = matte[2 - channel] * 255;
                const float value = base + (float(pixel[channel]) - base) * 255 / float(*alpha);
                pixel[channel] = std::uint8_t(std::clamp(value, 0.0f, 255.0f) + 0.5f);
            }
    }
}

/// As the cache keeps it.
class CDecodedPart final : public CSharedRefCounter<IRefObject> {
public:
    explicit CDecodedPart(const ImagePart& part) : part(part) {}
    const ImagePart part;
};

ImagePart DecodeUnmixed(IStreamObject& image, const Request& wanted, const qv_rect& region)
{
    CImageDecoder decoder(image, wanted, region, true);
    const ImagePart colors{decoder.DecodeColors(), decoder.GetRegion()};
    IStreamObject& soft = *image.GetStream("SMask");
    const FunctionNumbers matte = ReadNumbers(soft.GetArray("Matte"));
    const ColorSpacePtr space = wanted.service.GetColorSpace(ColorSpaceFamily::Unknown, image.Get("ColorSpace"));
    if (!space || matte.size() != space->GetComponentCount()) return colors;
    float rgb[3] = {};
    space->Convert(matte, rgb, RenderingIntent::RelativeColorimetric);
    RemoveMatte(*colors.bitmap, *CImageDecoder(soft, wanted, region, true).DecodeAlpha(false), rgb);
    return colors;
}

ImagePart Decode(IStreamObject& image, const Request& wanted, Part part, const qv_rect& region)
{
    if (part == Part::UnmixedColors) return DecodeUnmixed(image, wanted, region);
    CImageDecoder decoder(image, wanted, region);
    return {part == Part::Colors ? decoder.DecodeColors() : decoder.DecodeAlpha(part == Part::Stencil),
            decoder.GetRegion()};
}

/// Nothing when none of it shows.
ImagePart GetPart(IStreamObject& image, const Request& wanted, Part part)
{
    // The data may hold another size, which changes nothing in where things lie.
    const std::uint32_t width = std::max(ClampTo<std::uint32_t>(image.GetNumber("Width", 0)), 1u);
    const std::uint32_t height = std::max(ClampTo<std::uint32_t>(image.GetNumber("Height", 0)), 1u);
    const Graphics::PicturePart shown = Graphics::ChoosePicturePart(
        width, height, qv_matrix::Scaling(1.0 / width, 1.0 / height) * wanted.place, wanted.visible);
    if (shown.IsEmpty()) return {};
    const IArray* space = image.GetArray("ColorSpace");
    const Graphics::PictureKey key{wanted.service.GetCache<CImageNumbers>().Get(image, wanted.spaces),
                                   std::max(image.GetChangeStamp(), space ? space->GetChangeStamp() : 0),
                                   shown.GetNumber() << 2 | std::uint64_t(part)};
    Graphics::CPictureCache& cache = Graphics::CPictureCache::Instance();
    if (const auto known = cache.FindAs<CDecodedPart>(key)) return known->part;
    const qv_rect region(double(shown.x) / width, double(shown.y) / height, double(shown.width) / width,
                         double(shown.height) / height);
    const auto decoded = MakeRef<CDecodedPart>(Decode(image, wanted, part, region));
    const Drawing::Bitmap& bitmap = *decoded->part.bitmap;
    cache.Store(key, decoded, std::uint64_t(bitmap.GetStride()) * std::uint64_t(bitmap.GetSize().height));
    return decoded->part;
}

} // namespace

ImageRaster DecodeImage(IStreamObject& image, IDOMService& service, const qv_matrix& device,
                        const Drawing::PixelRect& visible, const DeviceSpacesPtr& spaces)
{
    const Request wanted{service, qv_matrix(1, 0, 0, -1, 0, 1) * device, visible, spaces};
    if (IsStencil(image)) return {{}, GetPart(image, wanted, Part::Stencil)};
    const ColorSpacePtr space = service.GetColorSpace(ColorSpaceFamily::Unknown, image.Get("ColorSpace"));
    if (space && space->LeavesNoMarks()) return {};
    ImageRaster raster{GetPart(image, wanted, Part::Colors), {}, image.GetNumber("SMaskInData", 0) != 0};
    try {
        if (IStreamObject* soft = image.GetStream("SMask")) {
            raster.mask = GetPart(*soft, wanted, Part::Mask);
            if (soft->GetArray("Matte")) raster.colors = GetPart(image, wanted, Part::UnmixedColors);
        } else if (IStreamObject* hard = image.GetStream("Mask")) {
            // One that isn't declared as a stencil is meant as a soft mask.
            raster.mask = GetPart(*hard, wanted, IsStencil(*hard) ? Part::Stencil : Part::Mask);
        }
    } catch (const CException& error) {
        // Better the whole picture than none.
        if (error.GetCode() == Error::OutOfMemory) throw;
    }
    raster.has_own_alpha = raster.has_own_alpha || raster.mask.bitmap;
    return raster;
}

} // namespace QV::PDF
