// What the renderers of all controls and notes share.
#pragma once

#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/appearance/controls/Controls.h"
#include "platform/graphics/FixedColor.h"

namespace QV::Graphics {

/// The lines of controls that have no colour of their own.
constexpr FixedColor FrameGrey{ColorKind::RGB, {0.627f, 0.627f, 0.627f}};
constexpr FixedColor Black{ColorKind::RGB, {0, 0, 0}};
constexpr FixedColor White{ColorKind::RGB, {1, 1, 1}};

/// Shapes have their opacity beside their colour. 0 for no colour.
inline double GetAlpha(const CColorValue& color)
{
    return color.ToRGBA().GetFloats()[3];
}

/// All that it draws has one opacity, each thing by itself. Whoever uses it keeps the state of the target.
class CControlPainter {
public:
    CControlPainter(IDrawingContextEx& context, const Controls::ControlLook& look, double opacity = 1)
        : context_(context),
          look_(look),
          opacity_(opacity)
    {}

    IDrawingContextEx& GetContext() const { return context_; }
    const Controls::ControlLook& GetLook() const { return look_; }
    /// Pixels of controls for each that they have at 96 dots per inch.
    double GetScale() const { return look_.resolution / 96.0; }
    /// The control's own colour, unless the viewer wants the same for all.
    CColorValue ChooseBackground(const CColorValue& own) const;
    CColorValue ChooseTextColor(const CColorValue& own) const;

    // Of whole pixels, so that fills and frames meet. Empty rectangles aren't there.

    void Fill(const qv_rect& rect, const CColorValue& color) const;
    void Frame(const qv_rect& rect, const CColorValue& color, double width = 1) const;
    /// Nothing without a thumb: there is nowhere to scroll.
    void DrawScrollBar(const qv_rect& track, const qv_rect& thumb) const;

    void DrawLine(const qv_point& from, const qv_point& to, const CColorValue& color, double width = 1) const;
    void FillTriangle(const qv_point& a, const qv_point& b, const qv_point& c, const CColorValue& color) const;
    /// Nothing shows outside of the rectangle.
    void DrawText(const qv_rect& rect, std::u16string_view text, const TextDrawStyle& style,
                  const CColorValue& color) const;
    /// The letters that have no colour of their own get this one. An editor adds its selection and tells how far the
    /// text is scrolled; `scroll` counts without one. Before the first layout there is nothing to draw.
    void DrawTextLayout(const qv_rect& rect, Controls::ITextLayout* layout, const CColorValue& color,
                        const Viewer::IRichTextEditor* editor, const qv_point& scroll = {}) const;

private:
    ShapeStyle MakeStyle(const CColorValue& color) const { return {.color = color, .opacity = opacity_}; }
    void DrawSelection(Text::Layout& layout, const qv_point& origin, const Text::Stretch& stretch,
                       const Viewer::TextRange& range) const;

    IDrawingContextEx& context_;
    const Controls::ControlLook& look_;
    const double opacity_;
};

} // namespace QV::Graphics
