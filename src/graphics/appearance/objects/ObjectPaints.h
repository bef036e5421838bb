// Brushes and pens of objects as the colours and pens of content.
#pragma once

#include "content/paint/Brushes.h"
#include "content/paint/Pen.h"
#include "graphics/pages/ContentPainter.h"

namespace QV::Graphics {

/// How a content draws itself as the cell of a pattern. It begins with the given state.
using MakeCellDrawing = std::function<DrawContent(const ISmartPtr<Content::CRichContent>& cell,
                                                  const PDF::Content::GraphicsState& initial)>;

/// What came out of a page is the same colour, pattern or pen again, so that it looks as it did. One object serves a
/// whole drawing, since it keeps what it makes.
class CObjectPaints {
public:
    using GraphicsState = PDF::Content::GraphicsState;

    CObjectPaints(CContentPainter& painter, MakeCellDrawing make_cell)
        : painter_(painter),
          make_cell_(std::move(make_cell))
    {}

    /// Colour and intent, but not the opacity. `around` is the state in which the content of the object began.
    void SetBrush(GraphicsState& state, Content::CBaseBrush& brush, bool stroking, const GraphicsState& around);
    void SetPen(GraphicsState& state, const Content::CRichPen& pen);

private:
    using ColorState = PDF::Content::ColorState;

    void SetSolid(GraphicsState& state, const Content::CSolidBrush& brush, ColorState& color,
                  const ColorState& inherited) const;
    /// A pattern of the document, where the brush has it.
    ColorState PlacePattern(ColorState color, PDF::IDictionary& pattern, const qv_matrix& matrix);
    template<class Brush, class MakeBrush>
    ColorState MakeGradient(const Brush& brush, MakeBrush make);
    ColorState MakePaint(GraphicsState& state, Content::CBaseBrush& brush, const GraphicsState& around);
    ColorState MakeTiling(GraphicsState& state, Content::CPatternBrush& brush, const GraphicsState& around);
    ColorState MakeTiling(Content::CImageBrush& brush);

    CContentPainter& painter_;
    MakeCellDrawing make_cell_;
    std::unordered_map<const Content::CBaseBrush*, ColorState> paints_;
    std::unordered_map<const PDF::IDictionary*, ISmartPtr<CObjectPaint>> placed_patterns_;
    const Content::CRichPen* last_pen_ = nullptr;
    PDF::Content::StrokeState last_stroke_;
};

} // namespace QV::Graphics
