// One page of a PDF file as a drawing target.
#pragma once

#include "system/drawing/pages/PageCanvas.h"
#include "system/drawing/pages/PageFonts.h"
#include "system/drawing/pages/PagePattern.h"

namespace QV::Drawing {

class PageTarget final : public Target {
public:
    PageTarget(cairo_surface_t* surface, PageFonts& fonts, PagePictures& pictures, const qv_size& size,
               double dots_per_inch);
    /// Draws within the other one's clips, until that one ends.
    explicit PageTarget(PageTarget& other);
    ~PageTarget() override;

    /// Ends what is still open; nothing can be drawn any more. False when anything went wrong.
    bool End();

    PixelSize GetPixelSize() const override { return size_; }
    PixelRect GetClipBox() const override { return clips_.back().box; }
    qv_matrix GetScale() const override { return qv_matrix::Scaling(dots_per_inch_ / 96, dots_per_inch_ / 96); }
    PixelRect TakeTouchedBox() override { return {}; }
    ISmartPtr<Target> CreateSibling() override { return MakeRef<PageTarget>(*this); }

    void Clear(const Color& color) override;
    void FillGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush) override;
    void DrawGeometry(const Geometry& geometry, const Brush& brush, double width, const StrokeStyle& style) override;
    void FillGlyphs(const GlyphString& text, const Brush& brush) override;
    bool KeepsText() const override { return true; }
    bool IsNamed(const GlyphId& id) const override { return fonts_.IsNamed(id); }
    bool TakesPhotographs() const override { return true; }
    void DrawPhotograph(IByteSource& file, const qv_matrix& place, float opacity) override;
    void NameGlyph(const GlyphId& id, std::u16string_view text, double advance) override
    {
        fonts_.SetText(id, text, advance);
    }
    void PushClip(const Geometry& geometry) override;
    void PopClip() override;
    void PushLayer(const qv_rect* bounds, float opacity, const BrushPtr& opacity_brush, LayerKind) override;
    void PopLayer() override;
    bool HasLayerKinds() const override { return false; }

private:
    struct Clip {
        PixelRect box;
        /// In points, for siblings. Null where the box says all.
        GeometryPtr shape;
    };
    struct Layer {
        float opacity = 1;
        BrushPtr opacity_brush;
        /// Made at the push, since it takes memory: the end of a layer must not fail.
        std::unique_ptr<PagePattern> alpha;
        qv_matrix matrix;
        BlendMode blend = BlendMode::Normal;
        std::size_t clip_count = 0;
    };

    bool IsOpen() const { return canvas_ && (!parent_ || parent_->IsOpen()); }
    /// Open, and something of this size can be drawn under this matrix.
    bool CanDraw(const qv_matrix& matrix, std::uint64_t bytes)
    {
        return IsOpen() && PageCanvas::IsUsable(matrix) && pictures_.Keep(bytes);
    }
    qv_matrix GetPageMatrix() const { return GetDeviceMatrix() * to_page_; }
    /// Clips below this one belong to the layer around, or to another target.
    std::size_t GetFirstClip() const { return layers_.empty() ? first_clip_ : layers_.back().clip_count + 1; }
    /// Those before it count when a layer ends.
    std::size_t GetFirstShownClip() const { return layers_.empty() ? first_shown_clip_ : GetFirstClip(); }
    bool IsPlain(const Brush& brush) const;
    PixelRect GetPixels(const qv_rect& rect, const qv_matrix& device) const;
    PixelRect GetPixels(const GlyphString& text) const;
    /// In points.
    qv_rect GetArea(const PixelRect& box) const;

    PageFonts& fonts_;
    PagePictures& pictures_;
    double dots_per_inch_;
    PixelSize size_;
    /// From pixels to points.
    qv_matrix to_page_;
    ISmartPtr<PageTarget> parent_;
    /// Null when the page has ended.
    std::unique_ptr<PageCanvas> canvas_;
    std::vector<Clip> clips_;
    std::size_t first_clip_ = 1, first_shown_clip_ = 1;
    std::vector<Layer> layers_;
    /// Kept for its memory.
    PageCanvas::String string_;
};

} // namespace QV::Drawing
