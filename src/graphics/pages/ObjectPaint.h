// Paints of objects that page content has no words for.
#pragma once

#include "graphics/pages/NestedDrawing.h"
#include "pdf/content/operators/GraphicsState.h"

namespace QV::Graphics {

/// Stands in a graphics state in the place of a pattern's colour space.
///
/// It has a brush, a shading or cells. Without any of them the colour's own pattern is painted, but lies here instead
/// of where its file has put it.
class CObjectPaint final : public CRefCounter<PDF::ICSTransformer> {
public:
    struct Cells {
        /// Its matrix is not used.
        CellGrid grid;
        DrawContent draw;
    };

    /// Null for colours, and for patterns as files have them.
    static const CObjectPaint* Find(const PDF::Content::ColorState& color)
    {
        const bool is_pattern = color.space && color.space->GetFamily() == PDF::ColorSpaceFamily::Pattern;
        return is_pattern ? QueryInterface<CObjectPaint>(color.space.Get()) : nullptr;
    }

    PDF::ColorSpaceFamily GetFamily() const override { return PDF::ColorSpaceFamily::Pattern; }
    std::uint32_t GetComponentCount() const override { return 0; }
    void Convert(std::span<const float>, float (&rgb)[3], PDF::RenderingIntent) const override
    {
        std::fill(std::begin(rgb), std::end(rgb), 0.f);
    }
    void ConvertBuffer(const std::uint8_t*, std::uint8_t* output, std::uint32_t pixels,
                       PDF::RenderingIntent) const override
    {
        std::fill_n(output, std::size_t(pixels) * 3, std::uint8_t(0));
    }
    PDF::ICSTransformer* GetAlternate() const override { return alternate.Get(); }

    /// From the paint to the space in which its content began.
    qv_matrix matrix;
    Drawing::BrushPtr brush;
    PDF::IDictionary* shading = nullptr;
    std::optional<Cells> cells;
    /// For a pattern that takes the colour's components.
    PDF::ColorSpacePtr alternate;
};

} // namespace QV::Graphics
