// Draws shapes, pictures and whole pages on a target.
#pragma once

#include "graphics/contexts/ItemRenderers.h"
#include "platform/Kinds.h"
#include "platform/graphics/BitmapData.h"
#include "platform/graphics/ColorValue.h"
#include "platform/graphics/DrawingContext.h"
#include "platform/graphics/PathDrawer.h"
#include "platform/text/TextMeasurer.h"
#include "system/drawing/Target.h"

#include <functional>
#include <span>

namespace QV::Graphics {

/// For renderers, which copy them.
struct RenderOptions {
    std::uint32_t text_antialias_mode = 1;
    std::uint32_t resample_filter = 4;
    std::int32_t block_exponent = 0;
    /// Blocks end after this time, too; 0 for no such limit. Viewers set 15, so that their windows answer.
    std::uint32_t block_milliseconds = 0;
    /// Dots per inch for which pictures are prepared.
    double resolution = 96;
    /// Kind RGB8: text and outlines that have no colour of their own.
    CColorValue outline_color{ColorKind::RGB8};
};

enum class DashCode : std::int32_t { /** With the other codes' caps. */ Plain, Solid, Dot, Dash, DashDot, DashDotDot };

/// How a shape is drawn: filled, or with a pen.
struct ShapeStyle {
    CColorValue color{ColorKind::RGB8};
    double opacity = 1;
    bool strokes = false;
    /// In units of the target's transform; each shape says what 0 means.
    double width = 1;
    DashCode dash = DashCode::Solid;
};

class CBitmapContext;

/// Without a target, what draws throws 0x4008. Shapes don't need an open context. Lengths are units of 1/96 inch under
/// the target's transform, with y down. Hosts can call what is virtual; pages and viewers draw themselves here, see
/// `IPage::Draw` and `IViewer::Draw`.
class IDrawingContextEx : public CRefCounter<IDrawingContext> {
public:
    IDrawingContextEx() = default;
    explicit IDrawingContextEx(const Drawing::TargetPtr& target) : target_(target) {}

    // IDrawingContext

    std::uint32_t GetKind() const override { return KindDrawingContext; }
    ContextKind GetContextKind() const override { return ContextKind::Drawing; }
    bool IsOpen() const override { return is_open_; }
    bool Open() override;
    void Close() override;
    std::uint32_t GetFontOption() const override { return font_option_; }
    void SetFontOption(std::uint32_t option) override { font_option_ = option; }
    std::uint32_t GetTextAntialiasMode() const override { return options_.text_antialias_mode; }
    void SetTextAntialiasMode(std::uint32_t mode) override { options_.text_antialias_mode = mode; }
    std::uint32_t GetResampleFilter() const override { return options_.resample_filter; }
    void SetResampleFilter(std::uint32_t filter) override { options_.resample_filter = filter; }
    std::int32_t GetBlockExponent() const override { return options_.block_exponent; }
    void SetBlockExponent(std::int32_t exponent) override { options_.block_exponent = exponent; }
    bool ContinueRendering(bool abort) override;

    // The target

    bool HasTarget() const { return target_ != nullptr; }
    Drawing::Target& GetTarget() const;
    /// Code 0x4007 for null.
    void SetTarget(const Drawing::TargetPtr& target);
    /// Binds a new picture of this colour, a clear one without colour. A unit is a pixel there, and sizes are rounded.
    /// False, and nothing bound, for one without pixels; code 0x4007 for one that is too large.
    virtual bool CreateBitmapTarget(const qv_size& size, const CColorValue& color);
    /// A copy of that picture as it is now: three channels over an opaque background, else four with straight colours.
    /// Null when it isn't bound.
    virtual ISmartPtr<IBitmapDataEx> CreateBitmapData(bool blue_first = false) const;
    const RenderOptions& GetOptions() const { return options_; }
    void SetOptions(const RenderOptions& options) { options_ = options; }
    void SetResolution(double resolution) { options_.resolution = resolution; }
    /// The colour of text and outlines that have none of their own.
    void SetOption(const CColorValue& color) { options_.outline_color = color; }
    /// Of the whole view in pixels, for controls that keep their size.
    const qv_size& GetViewSize() const { return view_size_; }
    void SetViewSize(const qv_size& size) { view_size_ = size; }
    double GetDpi() const;
    enum class TransformMode {
        /** Into the matrix. */ Get,
        Set,
        /** What is drawn passes the matrix before the transform that was there. */ Multiply
    };
    virtual void Transform(qv_matrix& matrix, TransformMode mode);

    /// A clear picture with this one's resolution and options.
    ISmartPtr<CBitmapContext> CreateCompatibleContext(std::uint32_t width, std::uint32_t height) const;
    /// Fills everything within the clips. Opaque colours, and with `replace` others too, take the place of what is
    /// there.
    virtual void EraseBackground(const CColorValue& color, double opacity, bool replace);
    /// What follows shows only inside the rectangle; null takes the last one off.
    virtual void SetClip(const qv_rect* rect);
    /// With `stop` the rendering is given up and the context closed, with `release` the target is let go.
    virtual void ReleaseResources(bool stop, bool release);

    // Renderings

    /// Draws the first block at once; true while more remains. A rendering that is still going on is given up. Without
    /// `RenderFlag::FailOnError` a missing renderer is nothing to draw.
    bool StartRendering(RendererPtr renderer, const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags);
    /// The same for a page of an XML form that a host has laid out, see `graphics/appearance/xfa/XFA.h`. Its points are
    /// units here; the matrix goes before the context's own transform.
    virtual bool DrawXFAPage(const XFA::IPage& page, const qv_matrix* matrix, std::uint32_t flags);

    // Shapes

    virtual void DrawLine(const qv_point& from, const qv_point& to, const ShapeStyle& style);
    /// Without width nothing is stroked, with -1 the line is a pixel wide. With `snap` the edges lie on whole pixels,
    /// unless the target is turned.
    virtual void DrawRectangle(const qv_rect& rect, const ShapeStyle& style, bool snap);
    /// The area between two rectangles.
    virtual void DrawFrame(const qv_rect& outer, const qv_rect& inner, const ShapeStyle& style);
    /// Without width the line is a pixel wide.
    virtual void DrawRoundedRectangle(const qv_rect& rect, const qv_point& radii, const ShapeStyle& style);
    virtual void DrawEllipse(const qv_point& center, const qv_point& radii, const ShapeStyle& style);
    /// The quarter of an ellipse that joins two points.
    virtual void DrawArc(const qv_point& from, const qv_point& to, bool clockwise, const ShapeStyle& style);
    /// A piece of an ellipse between an arc and its chord; only the arc is stroked. Degrees run anticlockwise from the
    /// right.
    virtual void DrawPie(const qv_rect& rect, double start, double sweep, const CColorValue* fill,
                         const ShapeStyle& stroke);
    virtual void DrawPolyline(std::span<const qv_point> points, const qv_matrix& matrix, bool closed,
                              const ShapeStyle& style);
    enum class RegionMode { Fill, /** Lets what lies below show through. */ Highlight, Outline };
    /// `growth` is the width of a seam around the region, half of which lies outside.
    virtual void DrawRegion(const IRegion& region, const qv_matrix& matrix, RegionMode mode, double growth,
                            const ShapeStyle& style);

    // Paths and pictures

    /// Draws a path into the receiver, `EndPath` included.
    using PathSource = std::function<void(IPathDrawer&)>;
    virtual void PaintPath(const PathSource& path, const qv_matrix& matrix, const ShapeStyle& style);
    /// With the ends of straight lines on pixel centres.
    virtual void StrokePath(const PathSource& path, const qv_matrix& matrix, const ShapeStyle& style);
    /// A pixel of the picture is a unit under the matrix. The mask, a grey picture of any size, is stretched over it.
    virtual void DrawImage(IBitmapDataEx& picture, const qv_matrix& matrix, IBitmapDataEx* mask, double opacity);
    /// Wrapped and placed in a rectangle, and cut there unless the style says otherwise. The background, where there is
    /// one, reaches as far as the text and its margin, half of which lies on each side.
    virtual void DrawText(const TextDrawStyle& style, const qv_rect& rect, std::u16string_view text,
                          const CColorValue& color, const CColorValue* background = nullptr, double margin = 0);

    // What other subsystems show; see `ItemRenderers.h`.
    virtual void DrawInk(IInkImageEx& image, const qv_matrix& matrix);
    /// The matrix leads from the page to the view.
    void DrawControl(Controls::IControl& control, const qv_matrix& matrix, const ControlDrawing& drawing)
    {
        Draw(CreateControlRenderer(*this, control, drawing), matrix);
    }
    void DrawDynamicNote(Viewer::IDynNote& note, const qv_matrix& matrix, const ControlDrawing& drawing)
    {
        Draw(CreateNoteRenderer(*this, note, drawing), matrix);
    }

protected:
    /// Called while it closes.
    virtual void Present() {}
    void DropTarget();
    /// The last thing that covered all of it was.
    bool IsOpaque() const { return is_opaque_; }

private:
    static void Draw(const ItemRendererPtr& renderer, const qv_matrix& matrix)
    {
        if (renderer) renderer->Draw(matrix);
    }

    Drawing::TargetPtr target_;
    /// Where the target draws, if it is a picture of our own.
    ISmartPtr<Drawing::Bitmap> own_bitmap_;
    bool is_opaque_ = false;
    RenderOptions options_;
    /// Kept for hosts; nothing is drawn by it.
    std::uint32_t font_option_ = 1;
    qv_size view_size_;
    bool is_open_ = false;

    RendererPtr renderer_;
    std::uint32_t render_flags_ = 0;
    bool is_opened_by_rendering_ = false;
};

Drawing::Color ToDrawingColor(const CColorValue& color, double opacity = 1);

} // namespace QV::Graphics
