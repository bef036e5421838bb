// Areas of pictures that are made white.
#include "pdf/content/images/DecodeTables.h"
#include "pdf/content/images/ImageReader.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/redaction/AreaEraser.h"

namespace QV::PDF::Content {

namespace {

/// Where a quadrilateral touches the rows of a picture.
class CRowSpans {
public:
    explicit CRowSpans(const qv_quad& quad) : corners_{quad.p0, quad.p1, quad.p3, quad.p2} {}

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

void SetSample(std::span<std::uint8_t> row, std::size_t index, std::uint32_t bits, bool is_full)
{
    if (bits >= 8) {
        const std::size_t bytes = bits / 8;
        std::fill_n(row.begin() + std::ptrdiff_t(index * bytes), bytes, std::uint8_t(is_full ? 255 : 0));
        return;
    }
    const std::size_t bit = index * bits;
    const auto mask = std::uint8_t(((1u << bits) - 1) << (8 - bits - bit % 8));
    row[bit / 8] = std::uint8_t(is_full ? row[bit / 8] | mask : row[bit / 8] & ~mask);
}

/// Of all samples at their largest and all at 0, the lighter one. A mask shows what lies below it where it is white, a
/// stencil where it is black.
bool IsWhiteFull(IStreamObject& image, const ImageLayout& layout, bool is_mask)
{
    const CDecodeTables tables(image.GetArray("Decode"), layout, 255);
    if (!layout.space) return (tables.Get(0, 255) > tables.Get(0, 0)) != is_mask;
    const auto get_light = [&](std::uint8_t sample) {
        std::vector<std::uint8_t> colors(tables.GetComponents(), 0);
        const std::vector<std::uint8_t> samples(layout.components, sample);
        tables.Apply(samples.data(), 1, layout.components, layout.alpha.value_or(layout.components), colors.data());
        std::uint8_t rgb[3] = {};
        layout.space->ConvertBuffer(colors.data(), rgb, 1, RenderingIntent::RelativeColorimetric);
        return rgb[0] + rgb[1] + rgb[2];
    };
    return get_light(255) >= get_light(0);
}

void WhitenSamples(IStreamObject& stream, const Graphics::IRegion& region, const qv_matrix& matrix, bool is_mask)
{
    const ISmartPtr<IXOImage> image = CXOImage::FromObject(&stream);
    if (!image || !matrix.IsInvertible()) return;
    const ImageLayout layout = CImageReader(stream, stream.GetOwner()).GetLayout();
    const std::uint32_t components = layout.space ? layout.space->GetComponentCount() : 1;
    const bool is_full = IsWhiteFull(stream, layout, is_mask);
    // Rows run from the top down.
    const qv_matrix to_pixels =
        matrix.GetInverse() * qv_matrix(layout.width, 0, 0, -double(layout.height), 0, layout.height);
    std::vector<CRowSpans> areas;
    for (qv_quad quad : region.GetQuads()) areas.emplace_back(quad.Transform(to_pixels));
    image->EditSamples([&](std::uint32_t y, std::span<std::uint8_t> row) {
        for (const CRowSpans& area : areas) {
            const auto [first, end] = area.Get(y, layout.width);
            for (std::size_t sample = std::size_t(first) * components; sample < std::size_t(end) * components; ++sample)
                SetSample(row, sample, layout.bits, is_full);
        }
    });
}

} // namespace

void WhitenImage(IStreamObject& image, const Graphics::IRegion& region, const qv_matrix& matrix)
{
    for (const std::string_view key : {"SMask", "Mask"})
        if (IStreamObject* mask = image.GetStream(key)) WhitenSamples(*mask, region, matrix, true);
    WhitenSamples(image, region, matrix, false);
    // Other versions of the same picture, and what is told about it.
    for (const std::string_view key : {"Alternates", "OPI", "Metadata", "SMaskInData"}) image.Remove(key);
}

} // namespace QV::PDF::Content
