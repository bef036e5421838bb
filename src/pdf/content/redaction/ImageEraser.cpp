// Areas of pictures that are made white.
#include "pdf/content/images/DecodeTables.h"
#include "pdf/content/images/ImageReader.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/redaction/AreaEraser.h"

#include <ranges>

namespace QV::PDF::Content {

namespace {

/// Where a quadrilateral touches the rows of a picture.
class CRowSpans {
public:
    explicit CRowSpans(const qv_quad& quad) : corners_{quad.p0, quad.p1, quad.p3, quad.p2} {}

    /// The first pixel that lies inside as a whole, and the one behind the last. Corners point outwards, so what is
    /// inside along both edges of a row is so between them.
    std::pair<std::uint32_t, std::uint32_t> GetInside(std::uint32_t y, std::uint32_t width) const
    {
        constexpr double slack = 0.01;
        double left = 0, right = width;
        for (const double edge : {y + slack, y + 1 - slack}) {
            double first = width, last = 0;
            for (std::size_t index = 0; index < 4; ++index) {
                const qv_point &from = corners_[index], &to = corners_[(index + 1) % 4];
                if ((from.y < edge) == (to.y < edge)) continue;
                const double x = from.x + (edge - from.y) / (to.y - from.y) * (to.x - from.x);
                first = std::min(first, x), last = std::max(last, x);
            }
            left = std::max(left, first), right = std::min(right, last);
        }
        const double begin = std::ceil(left - slack), end = std::floor(right + slack);
        return begin < end ? std::pair(std::uint32_t(begin), std::uint32_t(end)) : std::pair(0u, 0u);
    }
    /// The first pixel and the one behind the last; empty when it touches none in this row.
    std::pair<std::uint32_t, std::uint32_t> Get(std::uint32_t y, std::uint32_t width) const
    {
        double left = width, right = 0;
        const auto add = [&](double x) { left = std::min(left, x), right = std::max(right, x); };
        const double low = y, high = y + 1.0;
        for (std::size_t index = 0; index < 4; ++index) {
            const qv_point &from = corners_[index], &to = corners_[(index + 1) % 4];
            if (from.y >= low && from.y <= high) add(from.x);
            for (const double edge : {low, high})
                if ((from.y < edge) != (to.y < edge)) add(from.x + (edge - from.y) / (to.y - from.y) * (to.x - from.x));
        }
        if (!(left < right)) return {0, 0};
        return {std::uint32_t(std::clamp(std::floor(left), 0.0, double(width))),
                std::uint32_t(std::clamp(std::ceil(right), 0.0, double(width)))};
    }

private:
    qv_point corners_[4];
};

void SetSample(std::span<std::uint8_t> row, std::size_t index, std::uint32_t bits, std::uint8_t value)
{
    if (bits >= 8) {
        const std::size_t bytes = bits / 8;
        std::fill_n(row.begin() + std::ptrdiff_t(index * bytes), bytes, value);
        return;
    }
    const std::size_t bit = index * bits, shift = 8 - bits - bit % 8;
    const std::uint32_t largest = (1u << bits) - 1;
    row[bit / 8] = std::uint8_t((row[bit / 8] & ~(largest << shift)) | (value & largest) << shift);
}

/// The sample that shows the lightest colour, for all components: all bits or none, but for the number of a colour in a
/// palette. A mask shows what lies below it where it is white, a stencil where it is black.
std::uint8_t FindWhite(IStreamObject& image, const ImageLayout& layout, bool is_mask)
{
    const bool is_indexed = layout.space && layout.space->GetFamily() == ColorSpaceFamily::Indexed;
    const std::uint32_t largest = is_indexed ? (1u << std::min(layout.bits, 8u)) - 1 : 255;
    const CDecodeTables tables(image.GetArray("Decode"), layout, largest);
    if (!layout.space) return (tables.Get(0, 255) > tables.Get(0, 0)) != is_mask ? 255 : 0;
    const auto get_light = [&](std::uint8_t sample) {
        std::vector<std::uint8_t> colors(tables.GetComponents(), 0);
        const std::vector<std::uint8_t> samples(layout.components, sample);
        tables.Apply(samples.data(), 1, layout.components, layout.alpha.value_or(layout.components), colors.data());
        std::uint8_t rgb[3] = {};
        layout.space->ConvertBuffer(colors.data(), rgb, 1, RenderingIntent::RelativeColorimetric);
        return rgb[0] + rgb[1] + rgb[2];
    };
    std::uint32_t white = largest;
    for (std::uint32_t sample = 0; sample < largest; sample += is_indexed ? 1 : largest)
        if (get_light(std::uint8_t(sample)) > get_light(std::uint8_t(white))) white = sample;
    return std::uint8_t(white);
}

enum class Erasing {
    /// Of a picture: white.
    Touched,
    /// The same, where the area covers a pixel wholly.
    Covered,
    /// Of a mask: what it lets through, or not.
    Opaque,
    Clear,
};

/// The samples that a region takes from a picture, or from one of its masks.
class CErasedSamples {
public:
    CErasedSamples(const ImageLayout& layout, const Graphics::IRegion& region, const qv_matrix& matrix,
                   bool only_covered)
        : layout_(layout),
          only_covered_(only_covered)
    {
        // Rows run from the top down.
        const qv_matrix to_pixels =
            matrix.GetInverse() * qv_matrix(layout.width, 0, 0, -double(layout.height), 0, layout.height);
        for (qv_quad quad : region.GetQuads()) areas_.emplace_back(quad.Transform(to_pixels));
    }

    bool IsEmpty() const
    {
        return std::ranges::none_of(std::views::iota(0u, layout_.height), [&](std::uint32_t y) {
            return std::ranges::any_of(areas_, [&](const CRowSpans& area) { return GetSpan(area, y).second != 0; });
        });
    }
    void Fill(std::uint32_t y, std::span<std::uint8_t> row, std::uint8_t value) const
    {
        const std::size_t components = layout_.space ? layout_.space->GetComponentCount() : 1;
        for (const CRowSpans& area : areas_) {
            const auto [first, end] = GetSpan(area, y);
            for (std::size_t sample = first * components; sample < end * components; ++sample)
                SetSample(row, sample, layout_.bits, value);
        }
    }
    bool AreAll(std::uint8_t value, IStreamObject& stream) const
    {
        const std::size_t stride = std::size_t(layout_.GetStride());
        std::uint32_t y = 0;
        bool are_all = true;
        CImageReader(stream, stream.GetOwner()).ReadRows([&](const std::uint8_t* row) {
            std::vector<std::uint8_t> filled(row, row + stride);
            Fill(y++, filled, value);
            are_all &= std::equal(filled.begin(), filled.end(), row);
        });
        return are_all;
    }

private:
    std::pair<std::uint32_t, std::uint32_t> GetSpan(const CRowSpans& area, std::uint32_t y) const
    {
        return only_covered_ ? area.GetInside(y, layout_.width) : area.Get(y, layout_.width);
    }

    const ImageLayout& layout_;
    bool only_covered_;
    std::vector<CRowSpans> areas_;
};

void EraseSamples(IStreamObject& stream, const Graphics::IRegion& region, const qv_matrix& matrix, Erasing how)
{
    const ISmartPtr<IXOImage> image = CXOImage::FromObject(&stream);
    if (!image || !matrix.IsInvertible()) return;
    const ImageLayout layout = CImageReader(stream, stream.GetOwner()).GetLayout();
    const CErasedSamples erased(layout, region, matrix, how == Erasing::Covered);
    // Packing it anew would change other pixels for nothing.
    if (erased.IsEmpty()) return;
    const std::uint8_t light = FindWhite(stream, layout, how == Erasing::Opaque || how == Erasing::Clear);
    const auto clear = std::uint8_t(~light);
    // A picture that doesn't show there must not begin to: its pixels may be larger than the area.
    if (how == Erasing::Opaque && erased.AreAll(clear, stream)) return;
    const std::uint8_t value = how == Erasing::Clear ? clear : light;
    image->EditSamples([&](std::uint32_t y, std::span<std::uint8_t> row) { erased.Fill(y, row, value); });
}

} // namespace

void TakeOwnMasks(IStreamObject& image)
{
    CObjectStorage& storage = image.GetFactory();
    for (const std::string_view key : {"SMask", "Mask"})
        if (IStreamObject* mask = image.GetStream(key))
            image.Set(key, storage.MakeReference(mask->IObject::Clone(storage)));
}

void WhitenImage(IStreamObject& image, const Graphics::IRegion& region, const qv_matrix& matrix)
{
    // Scans in layers have the shapes of letters in their masks, and coarse colours behind them: a white pixel would
    // take its neighbours along.
    const auto is_finer = [&](const IStreamObject& mask) {
        const auto has_more = [&](std::string_view key) { return mask.GetNumber(key, 0) > image.GetNumber(key, 0); };
        return has_more("Width") || has_more("Height");
    };
    std::vector<std::pair<IStreamObject*, Erasing>> masks;
    for (const std::string_view key : {"SMask", "Mask"})
        if (IStreamObject* mask = image.GetStream(key))
            masks.emplace_back(mask, is_finer(*mask) ? Erasing::Clear : Erasing::Opaque);
    const bool has_finer = std::ranges::any_of(masks, [](const auto& mask) { return mask.second == Erasing::Clear; });
    EraseSamples(image, region, matrix, has_finer ? Erasing::Covered : Erasing::Touched);
    // The picture may only have got its mask now.
    if (masks.empty())
        for (const std::string_view key : {"SMask", "Mask"})
            if (IStreamObject* mask = image.GetStream(key)) masks.emplace_back(mask, Erasing::Opaque);
    for (const auto& [mask, how] : masks) EraseSamples(*mask, region, matrix, how);
    // Other versions of the same picture, and what is told about it.
    for (const std::string_view key : {"Alternates", "OPI", "Metadata"}) image.Remove(key);
}

} // namespace QV::PDF::Content
