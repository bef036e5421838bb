// One page of a PDF file as a drawing target.
#pragma once

#include "system/PagesModule.h"
#include "system/drawing/Target.h"

#include <unordered_map>

namespace QV::Drawing {

/// Outlines as a font of the file, in which each glyph stands once. They are read when the file is finished.
class PageFonts {
public:
    explicit PageFonts(const OS::SPagesModule& cairo) : cairo_(cairo) {}
    ~PageFonts();
    PageFonts(const PageFonts&) = delete;
    PageFonts& operator=(const PageFonts&) = delete;

    cairo_font_face_t* Use(const GlyphId& id, const Geometry& outline);
    void SetText(const GlyphId& id, std::u16string_view text);
    /// In UTF-8; empty when nobody said it.
    const std::string& GetText(const GlyphId& id) const;

private:
    struct Font {
        cairo_font_face_t* face = nullptr;
        std::unordered_map<std::uint32_t, GeometryPtr> outlines;
    };
    static cairo_status_t DrawGlyph(cairo_scaled_font_t* scaled, unsigned long glyph, cairo_t* target,
                                    cairo_text_extents_t* extents);

    const OS::SPagesModule& cairo_;
    std::unordered_map<std::uint64_t, std::unique_ptr<Font>> fonts_;
    std::unordered_map<std::uint64_t, std::unordered_map<std::uint32_t, std::string>> texts_;
};

/// Draws on cairo's context, whose whole state is set anew for each call: one wrong value would end all drawing there.
class PageTarget final : public Target {
public:
    PageTarget(const OS::SPagesModule& cairo, cairo_surface_t* surface, PageFonts& fonts, const qv_size& size,
               double dots_per_inch);
    ~PageTarget() override;

    /// Ends what is still open. False when anything went wrong.
    bool End();

    PixelSize GetPixelSize() const override { return size_; }
    PixelRect GetClipBox() const override { return clips_.back(); }
    qv_matrix GetScale() const override { return qv_matrix::Scaling(dots_per_inch_ / 96, dots_per_inch_ / 96); }
    PixelRect TakeTouchedBox() override { return {}; }
    /// There is one page and one order of drawing on it.
    ISmartPtr<Target> CreateSibling() override { return ISmartPtr<Target>(this); }

    void Clear(const Color& color) override;
    void FillGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush) override;
    void DrawGeometry(const Geometry& geometry, const Brush& brush, double width, const StrokeStyle& style) override;
    void FillGlyph(const GlyphId& id, const Geometry& outline, const qv_matrix& matrix, const Brush& brush) override;
    bool KeepsText() const override { return true; }
    void NameGlyph(const GlyphId& id, std::u16string_view text) override { fonts_.SetText(id, text); }
    void PushClip(const Geometry& geometry) override;
    void PopClip() override;
    void PushLayer(const qv_rect* bounds, float opacity, const BrushPtr& opacity_brush) override;
    void PopLayer() override;

private:
    struct Layer {
        float opacity = 1;
        BrushPtr opacity_brush;
        qv_matrix matrix;
        BlendMode blend = BlendMode::Normal;
        std::size_t clip_count = 0;
    };

    qv_matrix GetPageMatrix() const { return GetDeviceMatrix() * to_page_; }
    PixelRect GetPixels(const qv_rect& rect, const qv_matrix& device) const;
    bool SetMatrix(const qv_matrix& matrix);
    void SetPath(const Geometry& geometry);
    /// Nothing of the path lies outside `box`, which counts in pixels.
    void FillPath(const PixelRect& box, const Brush& brush, const Brush* opacity_brush);
    bool SetPen(double width, const StrokeStyle& style);
    bool FillFarGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush);

    const OS::SPagesModule& cairo_;
    PageFonts& fonts_;
    double dots_per_inch_;
    PixelSize size_;
    /// From pixels to points.
    qv_matrix to_page_;
    cairo_t* context_;
    std::vector<PixelRect> clips_;
    std::vector<Layer> layers_;
};

} // namespace QV::Drawing
