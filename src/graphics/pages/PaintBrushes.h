// Colours, patterns, shadings and soft masks as brushes.
#pragma once

#include "graphics/pages/ObjectPaint.h"
#include "graphics/pages/PaintContext.h"

#include <unordered_map>

namespace QV::Graphics {

/// Makes the brushes of a drawing, and keeps those that pages come back to. They count in the space that the target has
/// when they are asked for, but for masks, which count in its units. Null paints nothing.
class CPaintBrushes {
public:
    using GraphicsState = PDF::Content::GraphicsState;
    using ColorState = PDF::Content::ColorState;

    explicit CPaintBrushes(CPaintContext& context)
        : context_(context),
          target_(context.GetTarget()),
          pattern_bases_{context.GetMatrix()}
    {}

    Drawing::BrushPtr MakeBrush(const GraphicsState& state, const ColorState& color, float alpha);
    /// A shading by itself. `matrix` leads from its space to the target's units, in which the brush counts.
    Drawing::BrushPtr MakeShadingBrush(const GraphicsState& state, PDF::IDictionary& shading, const qv_matrix& matrix)
    {
        return MakeShadingBrush(state, shading, matrix, false);
    }

    /// Patterns are anchored where the current form, or the page, begins.
    void BeginForm(const qv_matrix& matrix) { pattern_bases_.push_back(matrix); }
    void EndForm() { pattern_bases_.pop_back(); }
    /// Where a pattern, or what an object has in its place, lies in the target's units.
    qv_matrix GetPatternMatrix(const ColorState& color) const;

    /// The cells of a pattern that are better painted one by one. Nothing when a brush does as well.
    std::optional<CellGrid> FindLargeCells(const ColorState& color);
    /// False when so many of a pattern would take too long.
    bool TakeCells(const ColorState& color, double count);
    DrawContent MakeCellContent(const ColorState& color);

    /// The state's, for something within these bounds, which count in the target's units.
    Drawing::BrushPtr GetSoftMask(const GraphicsState& state, const qv_rect& bounds);
    /// A soft mask that is drawn this way instead of by its group, beginning with the given state. The box is in the
    /// space of the mask.
    using DrawMask =
        std::function<void(Drawing::Target& target, const qv_matrix& matrix, const GraphicsState& initial)>;
    void SetMaskContent(const PDF::IDictionary& mask, const qv_rect& box, DrawMask draw);

private:
    Drawing::BrushPtr MakePatternBrush(const GraphicsState& state, const ColorState& color, float alpha);
    Drawing::BrushPtr MakePattern(const GraphicsState& state, const ColorState& color, const qv_matrix& matrix);
    Drawing::BrushPtr MakeShadingBrush(const GraphicsState& state, PDF::IDictionary& shading, const qv_matrix& matrix,
                                       bool shows_background);
    Drawing::BrushPtr PutBefore(const Drawing::Color& background, const Drawing::Brush& brush);
    /// Of a kind that brushes don't know.
    Drawing::BrushPtr DrawShadingBrush(const GraphicsState& state, PDF::IDictionary& shading,
                                       const PDF::ICSTransformer& space, const qv_matrix& matrix, bool is_pattern);
    /// Along an axis or from circle to circle.
    const std::vector<Drawing::GradientStop>& GetStops(PDF::IDictionary& shading, const PDF::ColorSpacePtr& space,
                                                       PDF::RenderingIntent intent);
    /// Not painted for what has no cells.
    static CellGrid ReadCells(const ColorState& color, const qv_matrix& matrix);
    bool CanDrawCells(const ColorState& color);

    struct SoftMask {
        PDF::IDictionary* dictionary = nullptr;
        qv_matrix matrix;
        /// Where it is known.
        Drawing::PixelRect area;
        Drawing::BrushPtr brush;
    };
    void MakeSoftMask(SoftMask& mask, PDF::RenderingIntent intent);

    CPaintContext& context_;
    Drawing::Target& target_;
    std::vector<qv_matrix> pattern_bases_;

    // The last few, since pages come back to them.
    std::vector<SoftMask> soft_masks_;
    struct MaskDrawing {
        qv_rect box;
        DrawMask draw;
    };
    std::unordered_map<const PDF::IDictionary*, MaskDrawing> mask_drawings_;
    struct Pattern {
        ColorState color;
        qv_matrix matrix;
        Drawing::BrushPtr brush;
        /// From the brush to the target's units.
        qv_matrix transform;
    };
    std::vector<Pattern> patterns_;
    /// Of the last shading: drawings use one a thousand times.
    struct Gradient {
        PDF::IDictionary* shading = nullptr;
        PDF::ColorSpacePtr space;
        PDF::RenderingIntent intent{};
        std::vector<Drawing::GradientStop> stops;
    };
    Gradient last_gradient_;
    /// Most letters have the colour of the one before.
    struct SolidPaint {
        ColorState color;
        PDF::RenderingIntent intent{};
        float alpha = 1;
        Drawing::BrushPtr brush;
    };
    SolidPaint last_solid_;
    /// How many cells of each pattern were painted one by one.
    std::unordered_map<const void*, std::uint32_t> painted_cells_;
};

/// Where a shading paints, in its own space. Null for everywhere.
Drawing::GeometryPtr GetShadingArea(PDF::IDictionary& shading, bool is_pattern);

/// The only place where a shading that serves as a colour paints.
class CPatternArea {
public:
    CPatternArea(Drawing::Target& target, const CPaintBrushes& brushes, const PDF::Content::ColorState& color);

private:
    std::optional<Drawing::ClipGuard> clip_;
};

} // namespace QV::Graphics
