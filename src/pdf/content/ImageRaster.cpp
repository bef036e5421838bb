/*
 * Decodes image streams into bitmaps, reduced on the way to about the size that is wanted. Rows
 * pass one at a time from CRowReader through CSampleDecoder, then through the colour space or
 * straight into alpha, and into CReducer, so the full picture is never held as pixels here.
 * Colours and mask become separate bitmaps; a stencil has only the mask. The layout must be
 * complete, with depth and components settled, before the decoder and the row reader are made from
 * it. Inline images are first made into stream objects with the long key names.
 */
#include "pdf/content/ImageRaster.h"

#include "base/Numbers.h"
#include "codecs/Samples.h"
#include "pdf/content/ColorSpace.h"
#include "pdf/content/Function.h"
#include "pdf/core/StreamData.h"

namespace QV::PDF {

namespace {

/// Pixels of one image; scans of large plans have some hundred millions.
constexpr std::uint64_t MostPixels = std::uint64_t(1) << 30;

/// Rows come in one by one, blocks of pixels go out as their mean.
class CReducer {
public:
    // Output sizes are rounded up, since the last block of a row or column may be smaller: 1000
    // pixels in steps of 3 give 334.
    CReducer(std::uint32_t width, std::uint32_t height, double wanted_width, double wanted_height)
        : width_(width),
          step_x_(GetStep(width, wanted_width)),
          step_y_(GetStep(height, wanted_height)),
          out_width_((width + step_x_ - 1) / step_x_),
          bitmap_(Drawing::Bitmap::Create({std::int32_t(out_width_), std::int32_t((height + step_y_ - 1) / step_y_)}))
    {
        sums_.resize(std::size_t(out_width_) * 4);
    }

    /// Four bytes a pixel: blue, green, red, alpha.
    void AddRow(const std::uint8_t* row)
    {
        // Without reduction the rows are copied directly. rows_ then stays 0 and Finish has
        // nothing left to write.
        if (step_x_ == 1 && step_y_ == 1) {
            std::copy_n(row, std::size_t(width_) * 4, bitmap_->GetRow(out_row_++));
            return;
        }
        // The inner loop moves x on to the end of the block, while out moves by one output pixel
        // of four channels.
        for (std::uint32_t x = 0, out = 0; x < width_; out += 4) {
            const std::uint32_t end = std::min(x + step_x_, width_);
            for (; x < end; ++x)
                for (std::uint32_t channel = 0; channel < 4; ++channel) sums_[out + channel] += row[4 * x + channel];
        }
        if (++rows_ == step_y_) WriteMeans();
    }
    ISmartPtr<Drawing::Bitmap> Finish()
    {
        // Writes the block that the height didn't fill: of 1000 rows in steps of 3, one is left
        // over. Call it once, after the last row.
        if (rows_) WriteMeans();
        return bitmap_;
    }

private:
    /// Whole pixels that fall together; never so many that less than the wanted size would be left.
    static std::uint32_t GetStep(std::uint32_t size, double wanted)
    {
        // The smallest step that keeps the side within what a bitmap can have. It outweighs the
        // wanted size.
        const double least = double(size) / Drawing::Bitmap::LargestSide;
        // 1000 pixels with 300 wanted give floor(3.33) = 3, thus 334 pixels. A wanted size below 1
        // counts as 1, and a step never exceeds the size itself.
        return std::uint32_t(
            std::clamp(std::floor(size / std::max(wanted, 1.0)), std::max(1.0, std::ceil(least)), double(size)));
    }

    void WriteMeans()
    {
        std::uint8_t* out = bitmap_->GetRow(out_row_++);
        for (std::uint32_t x = 0; x < out_width_; ++x) {
            // The last block may be narrower: at width 1000 and step 3, block 333 starts at pixel
            // 999 and is one pixel wide. Dividing by the full step would darken the edge.
            const std::uint32_t pixels = rows_ * std::min(step_x_, width_ - x * step_x_);
            for (std::uint32_t channel = 4 * x; channel < 4 * x + 4; ++channel) {
                // Adding half the divisor rounds to nearest. The sum is cleared at once for the
                // next block.
                out[channel] = std::uint8_t((sums_[channel] + pixels / 2) / pixels);
                sums_[channel] = 0;
            }
        }
        rows_ = 0;
    }

    // The order of declaration matters: out_width_ is computed from step_x_, and bitmap_ from
    // out_width_ and step_y_.
    std::uint32_t width_, step_x_, step_y_, out_width_;
    ISmartPtr<Drawing::Bitmap> bitmap_;
    // 64 bits, since a block can cover a whole image: 2^30 pixels of 255 don't fit into 32.
    std::vector<std::uint64_t> sums_;
    std::uint32_t rows_ = 0;
    std::int32_t out_row_ = 0;
};

struct Layout {
    std::uint32_t width, height, bits, components;
    // Rows start at whole bytes: 10 pixels of 1 bit take (10 + 7) / 8 = 2 bytes. Widened before
    // multiplying, so that wide rows don't overflow.
    std::uint64_t GetStride() const { return (std::uint64_t(width) * bits * components + 7) / 8; }
};

/// Turns packed samples into whole bytes as the colour space wants them, "Decode" applied.
class CSampleDecoder {
public:
    // Builds one table per component, from sample to byte, so that "Decode" costs a single lookup
    // per sample later.
    CSampleDecoder(const Layout& layout, IArray* decode, const ICSTransformer* space) : layout_(layout)
    {
        // Samples of 16 bits are looked up by their high byte, so 255 is the largest index for
        // them too.
        const std::uint32_t largest = (1u << std::min(layout.bits, 8u)) - 1;
        std::vector<float> usual(2 * layout.components), wanted;
        if (space)
            space->GetDefaultDecode(layout.bits, usual);
        else
            for (std::size_t index = 0; index < usual.size(); ++index) usual[index] = float(index % 2);
        wanted = ReadNumbers(decode);
        // An array that is missing or too short for all components is ignored as a whole.
        if (wanted.size() < usual.size()) wanted = usual;
        const bool is_indexed = space && space->GetFamily() == ColorSpaceFamily::Indexed;
        tables_.resize(layout.components);
        for (std::uint32_t component = 0; component < layout.components; ++component) {
            const float low = usual[2 * component], high = usual[2 * component + 1];
            const float from = wanted[2 * component], to = wanted[2 * component + 1];
            for (std::uint32_t sample = 0; sample <= largest; ++sample) {
                const float value = from + (to - from) * float(sample) / float(largest);
                // The byte says where the value lies in the usual range of the component. With 1
                // bit, a range of 0 to 1 and "Decode" [1 0], sample 0 becomes 255 and sample 1
                // becomes 0. Palette indices aren't stretched, or they would point to other
                // colours.
                const float byte = is_indexed ? value : high == low ? 0 : (value - low) / (high - low) * 255;
                tables_[component][sample] = ClampTo<std::uint8_t>(byte + 0.5f);
            }
        }
        // If the tables change nothing, Read can hand out the row itself without a copy.
        is_plain_ = layout.bits == 8 && std::all_of(tables_.begin(), tables_.end(), [](const auto& table) {
                        for (std::size_t sample = 0; sample < 256; ++sample)
                            if (table[sample] != sample) return false;
                        return true;
                    });
    }

    /// The row as bytes; `samples` gets the values of the file where they have at most 8 bits, for colour keys.
    const std::uint8_t* Read(const std::uint8_t* row, const std::uint8_t*& samples)
    {
        // Both results may point into `row` or into buffers of this object, so they hold only
        // until the next call or until the row is overwritten.
        const std::size_t count = std::size_t(layout_.width) * layout_.components;
        if (layout_.bits == 8) {
            samples = row;
        } else {
            unpacked_.resize(count);
            // The high byte comes first, and the low one is dropped.
            if (layout_.bits == 16)
                for (std::size_t index = 0; index < count; ++index) unpacked_[index] = row[2 * index];
            else
                Graphics::UnpackSamples(row, 0, count, layout_.bits, unpacked_.data());
            samples = unpacked_.data();
        }
        if (is_plain_) return samples;
        decoded_.resize(count);
        for (std::size_t index = 0, component = 0; index < count; ++index) {
            decoded_[index] = tables_[component][samples[index]];
            if (++component == layout_.components) component = 0;
        }
        return decoded_.data();
    }

private:
    Layout layout_;
    bool is_plain_;
    std::vector<std::array<std::uint8_t, 256>> tables_;
    std::vector<std::uint8_t> unpacked_, decoded_;
};

/// The rows of decoded data. What is missing at the end stays empty.
class CRowReader {
public:
    CRowReader(const StreamPtr& data, std::uint64_t stride) : data_(data), row_(stride) { data_->Rewind(); }
    const std::uint8_t* Next()
    {
        const std::uint32_t got = data_->Read(row_.data(), std::uint32_t(row_.size()));
        // The buffer still holds the row before, which would otherwise show again where the data
        // ends early.
        if (got < row_.size()) std::fill(row_.begin() + got, row_.end(), 0);
        return row_.data();
    }

private:
    StreamPtr data_;
    std::vector<std::uint8_t> row_;
};

// Depth is provisional until ChooseBits has run, and components stays 1 until the colour space is
// known. Sizes of zero are refused here, which FindColorSpace relies on when it divides by the
// number of pixels.
Layout GetLayout(IStreamObject& image)
{
    const auto number = [&](std::string_view key) { return ClampTo<std::uint32_t>(image.GetNumber(key, 0)); };
    Layout layout{number("Width"), number("Height"), number("BitsPerComponent"), 1};
    const IBoolean* stencil = image.GetBoolean("ImageMask");
    if (stencil && stencil->GetValue()) layout.bits = 1;
    if (layout.width == 0 || layout.height == 0 || std::uint64_t(layout.width) * layout.height > MostPixels)
        ThrowError(Error::InvalidFormat);
    return layout;
}

// The last step is the one that yields the samples, so its codec tells their depth.
std::string_view GetLastFilter(IStreamObject& image)
{
    const std::vector<FilterStep> steps = GetFilterSteps(image);
    return steps.empty() ? std::string_view() : steps.back().name;
}

// The codec outweighs the dictionary: "DCTDecode" with 16 bits still gives 8. A missing depth
// becomes 8, and one such as 3 is an error.
void ChooseBits(Layout& layout, std::string_view filter)
{
    if (filter == "DCTDecode" || filter == "DCT" || filter == "JPXDecode") layout.bits = 8;
    if (filter == "CCITTFaxDecode" || filter == "CCF" || filter == "JBIG2Decode") layout.bits = 1;
    if (layout.bits == 0) layout.bits = 8;
    constexpr std::uint32_t depths[] = {1, 2, 4, 8, 16};
    if (std::find(std::begin(depths), std::end(depths), layout.bits) == std::end(depths))
        ThrowError(Error::InvalidFormat);
}

/// What has no colour space of its own says by its data how many components it has.
ColorSpacePtr FindColorSpace(IStreamObject& image, IDOMService& service, const Layout& layout, std::uint64_t size)
{
    if (IObject* object = image.Get("ColorSpace"))
        if (const ColorSpacePtr space = service.GetColorSpace(ColorSpaceFamily::Unknown, object))
            if (space->GetComponentCount()) return space;
    // Whole bytes per pixel: 30000 bytes for 100 by 100 pixels give 3 and thus RGB. Two or fewer
    // count as grey.
    const std::uint64_t components = size / (std::uint64_t(layout.width) * layout.height);
    return GetDeviceColorSpace(components >= 4   ? ColorSpaceFamily::DeviceCMYK
                               : components >= 3 ? ColorSpaceFamily::DeviceRGB
                                                 : ColorSpaceFamily::DeviceGray);
}

/// Lowest and highest sample of each component that is not to show.
std::vector<std::uint32_t> ReadColorKey(IStreamObject& image, const Layout& layout)
{
    std::vector<std::uint32_t> key;
    for (const float bound : ReadNumbers(image.GetArray("Mask"))) key.push_back(ClampTo<std::uint32_t>(bound));
    // The bounds are in values of the file, which the decoder passes on unshortened only up to 8
    // bits. An empty key means that nothing is hidden.
    if (key.size() < 2 * layout.components || layout.bits > 8) key.clear();
    return key;
}

// A pixel is hidden only if every component lies within its bounds, both ends included.
bool IsHidden(const std::uint8_t* samples, const std::vector<std::uint32_t>& key, std::uint32_t components)
{
    for (std::uint32_t index = 0; index < components; ++index)
        if (samples[index] < key[2 * index] || samples[index] > key[2 * index + 1]) return false;
    return true;
}

ISmartPtr<Drawing::Bitmap> DecodeColors(IStreamObject& image, IDOMService& service, double width, double height)
{
    Layout layout = GetLayout(image);
    const StreamPtr data = image.GetDecodedData();
    ChooseBits(layout, GetLastFilter(image));
    const ColorSpacePtr space = FindColorSpace(image, service, layout, data->GetSize());
    // Has to come before the decoder, the colour key and the stride, which all depend on it.
    layout.components = space->GetComponentCount();
    const RenderingIntent intent = IntentFromName(image.GetNameValue("Intent"));
    CSampleDecoder decoder(layout, image.GetArray("Decode"), space.Get());
    const std::vector<std::uint32_t> key = ReadColorKey(image, layout);
    CReducer reducer(layout.width, layout.height, width, height);
    CRowReader rows(data, layout.GetStride());
    std::vector<std::uint8_t> rgb(std::size_t(layout.width) * 3), pixels(std::size_t(layout.width) * 4);
    for (std::uint32_t y = 0; y < layout.height; ++y) {
        const std::uint8_t* samples;
        space->ConvertBuffer(decoder.Read(rows.Next(), samples), rgb.data(), layout.width, intent);
        for (std::size_t x = 0; x < layout.width; ++x) {
            std::uint8_t* pixel = pixels.data() + 4 * x;
            // The key is compared with the samples before "Decode", not with the converted
            // colours.
            if (!key.empty() && IsHidden(samples + x * layout.components, key, layout.components)) {
                // Colour is cleared along with alpha, so that hidden pixels add nothing to a mean.
                // One hidden and one red pixel of 200 give red 100 at alpha 128.
                pixel[0] = pixel[1] = pixel[2] = pixel[3] = 0;
                continue;
            }
            pixel[0] = rgb[3 * x + 2], pixel[1] = rgb[3 * x + 1], pixel[2] = rgb[3 * x], pixel[3] = 255;
        }
        reducer.AddRow(pixels.data());
    }
    const ISmartPtr<Drawing::Bitmap> bitmap = reducer.Finish();
    bitmap->SetOpaque(key.empty());
    return bitmap;
}

/// Grey samples, or the bits of a stencil, as alpha. `is_stencil`: 0 is what shows.
ISmartPtr<Drawing::Bitmap> DecodeAlpha(IStreamObject& image, bool is_stencil, double width, double height)
{
    // Components stays 1 here, as no colour space is asked for.
    Layout layout = GetLayout(image);
    const StreamPtr data = image.GetDecodedData();
    ChooseBits(layout, GetLastFilter(image));
    CSampleDecoder decoder(layout, image.GetArray("Decode"), nullptr);
    CReducer reducer(layout.width, layout.height, width, height);
    CRowReader rows(data, layout.GetStride());
    std::vector<std::uint8_t> pixels(std::size_t(layout.width) * 4);
    for (std::uint32_t y = 0; y < layout.height; ++y) {
        const std::uint8_t* samples;
        const std::uint8_t* grey = decoder.Read(rows.Next(), samples);
        for (std::size_t x = 0; x < layout.width; ++x)
            pixels[4 * x + 3] = is_stencil ? std::uint8_t(255 - grey[x]) : grey[x];
        reducer.AddRow(pixels.data());
    }
    return reducer.Finish();
}

} // namespace

// Errors in the picture itself reach the caller. The mask is reduced from its own size, so its
// bitmap may differ in size from the colours.
ImageRaster DecodeImage(IStreamObject& image, IDOMService& service, double width, double height)
{
    const IBoolean* stencil = image.GetBoolean("ImageMask");
    if (stencil && stencil->GetValue()) return {nullptr, DecodeAlpha(image, true, width, height)};
    ImageRaster raster{DecodeColors(image, service, width, height), nullptr};
    try {
        // "SMask" goes before "Mask". A "Mask" that is an array is a colour key and was applied
        // with the colours.
        if (IStreamObject* soft = image.GetStream("SMask"))
            raster.mask = DecodeAlpha(*soft, false, width, height);
        else if (IStreamObject* hard = image.GetStream("Mask"))
            raster.mask = DecodeAlpha(*hard, true, width, height);
    } catch (const CException& error) {
        // A broken mask costs only the mask: the picture is returned without it. Lack of memory is
        // passed on.
        if (error.GetCode() == Error::OutOfMemory) throw;
    }
    return raster;
}

static std::string_view GetLongName(std::string_view key)
{
    static constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"BPC", "BitsPerComponent"}, {"CS", "ColorSpace"}, {"D", "Decode"},
        {"DP", "DecodeParms"},       {"F", "Filter"},      {"H", "Height"},
        {"IM", "ImageMask"},         {"I", "Interpolate"}, {"W", "Width"}};
    for (const auto& [abbreviation, name] : names)
        if (abbreviation == key) return name;
    // Keys without an abbreviation, long names among them, pass unchanged.
    return key;
}

IStreamObject* MakeImageObject(const Content::Operator_BI& op, IDOMService& service, IDictionary* resources)
{
    CObjectStorage& storage = service.GetObjectStorage();
    IStreamObject* image = storage.MakeStream(CreateMemoryStream(op.data.data(), op.data.size()));
    for (const auto& entry : op.parameters->entries)
        image->Set(GetLongName(entry.key), MakeObject(storage, entry.value));
    const std::string_view space = image->GetNameValue("ColorSpace");
    IDictionary* spaces = resources ? resources->GetDictionary("ColorSpace") : nullptr;
    // The name may stand for an entry in the resources. If there is none, it stays as it is, as
    // for "DeviceRGB".
    if (IObject* named = spaces && !space.empty() ? spaces->GetRaw(space) : nullptr) image->Set("ColorSpace", named);
    return image;
}

} // namespace QV::PDF
