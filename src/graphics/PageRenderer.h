// Draws PDF content on a target, as much at a time as the caller likes.
#pragma once

#include "graphics/GlyphOutlines.h"
#include "graphics/PDFRenderOptions.h"
#include "pdf/content/AnnotInfo.h"
#include "pdf/content/ContentWalker.h"
#include "pdf/content/Page.h"
#include "system/drawing/Target.h"

namespace QV::Graphics {

/// Parts of the result that are missing; see `GetResultCode`.
namespace RenderFailure {
constexpr std::uint32_t Image = 1;
constexpr std::uint32_t Text = 2;
} // namespace RenderFailure

class CPageRenderer final : private PDF::Content::IContentReceiver {
public:
    /// Content space is mapped to the target by `matrix`.
    CPageRenderer(Drawing::Target& target, PDF::IDOMService& service, const qv_matrix& matrix,
                  const PDF::Content::GraphicsState& initial = {}, const PDFRenderOptions& options = {});
    ~CPageRenderer() override;

    /// The page's content, then the appearances of its annotations, of the kinds that the mask names.
    void StartPage(PDF::IPageEx& page, std::uint32_t annotation_mask = PDF::IPage::AllAnnotations);
    /// A form, a pattern's cell or a glyph, without its own matrix.
    void StartContent(PDF::IStreamObject& content, PDF::IDictionary* resources);
    /// A form as `Do` shows it.
    void StartForm(PDF::IStreamObject& form);
    /// At most so many operators, 0 for all. True while something is left.
    bool RenderNextBlock(std::uint32_t operators = 0);
    std::uint32_t GetResultCode() const { return result_code_; }

private:
    using GraphicsState = PDF::Content::GraphicsState;

    void SaveState() override;
    void RestoreState() override;
    void MoveTo(double x, double y) override;
    void LineTo(double x, double y) override;
    void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override;
    void ClosePath() override;
    void PaintPath(const PDF::Content::PathPaint& paint) override;
    void BeginText() override;
    void ShowGlyph(const PDF::Content::ShownGlyph& glyph) override;
    void EndText() override;
    void PaintShading(PDF::IDictionary& shading) override;
    void DrawImage(PDF::IStreamObject& image) override;
    void DrawInlineImage(const PDF::Content::Operator_BI& op, PDF::IDictionary* resources) override;
    bool BeginForm(PDF::IStreamObject& form) override;
    void EndForm(PDF::IStreamObject& form) override;
    bool WantsGlyphContent() const override { return true; }
    void BeginMarkedContent(std::string_view tag, PDF::IDictionary* properties) override;
    void EndMarkedContent() override;
    bool IsVisible() const override { return hidden_depth_ == 0; }

    const GraphicsState& GetState() const { return walker_.GetState(); }
    /// User space to the target's units.
    qv_matrix GetMatrix() const { return GetState().matrix * matrix_; }
    /// What blends does so with the page's other content, not with the paper: `Screen` would vanish on white.
    void BeginGroup();
    void EndGroup();
    /// Something in the annotations' appearances blends.
    bool AnnotationsNeedGroup() const;
    bool BeginNextAnnotation();
    bool IsShown(const PDF::CAnnotInfo& annotation) const;
    /// For annotations that stop growing with the page.
    qv_matrix GetAnnotationMatrix(const PDF::CAnnotInfo& annotation, PDF::IStreamObject& appearance,
                                  const qv_rect& rect) const;
    /// The state's blend mode hides everything.
    bool IsBlendedAway() const { return options_.Has(PDFRenderFlag::HideBlended) && GetState().blend_mode != -1; }
    bool SnapsToPixels() const;
    void FindTextBoxes(PDF::IPageEx& page);
    bool LiesBehindText(const Drawing::Geometry& geometry) const;
    void PopAllClips();

    /// The soft mask of the state around one object, and its blend mode.
    class CObjectLayer {
    public:
        CObjectLayer(CPageRenderer& renderer, const qv_rect& bounds);
        ~CObjectLayer();
        CObjectLayer(const CObjectLayer&) = delete;
        CObjectLayer& operator=(const CObjectLayer&) = delete;

    private:
        Drawing::Target& target_;
        bool has_layer_ = false;
    };

    void PushClip(const Drawing::Geometry& geometry);
    void FillShape(const Drawing::Geometry& geometry);
    void StrokeShape(const Drawing::Geometry& geometry, bool in_fill_color = false);
    void PaintImage(const Drawing::Geometry& square, const Drawing::Brush& colors, const Drawing::Brush* alpha);
    void DrawStencil(const Drawing::Geometry& square, const Drawing::Brush& stencil);

    // Brushes. Null paints nothing.
    Drawing::BrushPtr MakePaintBrush(const PDF::Content::ColorState& color, float alpha);
    Drawing::BrushPtr MakePatternBrush(const PDF::Content::ColorState& color, float alpha);
    Drawing::BrushPtr MakeTilingBrush(PDF::IStreamObject& pattern, const PDF::Content::ColorState& color);
    Drawing::BrushPtr MakeShadingBrush(PDF::IDictionary& shading, const qv_matrix& matrix);
    Drawing::BrushPtr GetSoftMask();
    Drawing::BrushPtr MakeSoftMask(PDF::IDictionary& mask, const qv_matrix& matrix);

    Drawing::Target& target_;
    PDF::IDOMService& service_;
    PDFRenderOptions options_;
    qv_matrix matrix_;
    /// Where patterns are anchored: the content that the current form, or the page, began with.
    std::vector<qv_matrix> pattern_bases_;
    PDF::Content::CContentWalker walker_;

    Drawing::GeometryBuilder path_;
    Drawing::GeometryBuilder text_clip_;
    bool has_text_clip_ = false;
    CGlyphOutlines outlines_;

    /// Clips that each saved state had when it was saved.
    std::vector<std::uint32_t> clips_{0};
    std::vector<bool> form_layers_;
    bool has_group_ = false;
    std::vector<bool> marked_content_;
    std::uint32_t hidden_depth_ = 0;

    struct SoftMask {
        PDF::IDictionary* dictionary = nullptr;
        qv_matrix matrix;
        Drawing::BrushPtr brush;
    };
    SoftMask soft_mask_;
    std::vector<PDF::IDictionary*> annotations_;
    std::size_t next_annotation_ = 0;
    /// Of the page's text, under `matrix_`.
    std::vector<qv_rect> text_boxes_;
    qv_rect page_box_;
    std::int32_t page_rotation_ = 0;
    std::uint32_t result_code_ = 0;
};

} // namespace QV::Graphics
