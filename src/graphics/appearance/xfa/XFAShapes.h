// Lines and areas of XML forms.
#pragma once

#include "graphics/appearance/xfa/XFA.h"

namespace QV::Graphics {

class CXFAShapes {
public:
    /// On paper borders may be missing that screens have.
    CXFAShapes(IDrawingContextEx& context, bool is_printing) : context_(context), is_printing_(is_printing) {}

    IDrawingContextEx& GetContext() const { return context_; }
    bool IsPrinting() const { return is_printing_; }

    void DrawBorder(const std::optional<XFA::Border>& border, const qv_rect& rect) const;
    void DrawLine(const XFA::LineValue& line) const;
    void DrawRectangle(const XFA::RectangleValue& shape, const qv_rect& rect) const;
    void DrawArc(const XFA::ArcValue& arc, const qv_rect& rect) const;

private:
    void FillRectangle(const XFA::Fill& fill, const qv_rect& rect) const;
    void DrawEdges(const XFA::Edges& edges, const qv_rect& rect) const;
    /// Without an edge the line is thin and black.
    void Stroke(const Drawing::Geometry& shape, const std::optional<XFA::Edge>& edge) const;

    IDrawingContextEx& context_;
    const bool is_printing_;
};

} // namespace QV::Graphics
