// Content of PDF documents as markup: that of pages, and of the drawings that they show.
#pragma once

#include "pdf/content/interpreter/GlyphOutlines.h"
#include "pdf/content/interpreter/PathReceiver.h"
#include "xps/Limits.h"
#include "xps/convert/PartsFromPDF.h"

namespace QV::XPS {

/// Runs content and writes what it paints. What blends is left out: `GetMissedAreas` tells where.
class CContentToMarkup final : private PDF::Content::CPathReceiver<PDF::Content::IContentReceiver> {
public:
    using GraphicsState = PDF::Content::GraphicsState;

    /// The state's matrix leads to the space of the markup.
    CContentToMarkup(CPartsFromPDF& parts, CMarkupWriter& markup, const GraphicsState& initial);

    void Run(const ISmartPtr<PDF::Content::CContentStream>& content, PDF::IDictionary* resources,
             PDF::IDictionary* owner);
    /// A form over all that came before, which may have left states open.
    void RunForm(PDF::IStreamObject& form, const GraphicsState& state, double opacity);
    /// On the page.
    const std::vector<qv_rect>& GetMissedAreas() const { return missed_; }

private:
    using ColorState = PDF::Content::ColorState;

    void SaveState() override { markup_.SaveState(); }
    void RestoreState() override { markup_.RestoreState(); }
    void PaintPath(const PDF::Content::PathPaint& paint) override;
    void ShowGlyph(const PDF::Content::ShownGlyph& glyph) override;
    void EndText() override;
    void PaintShading(PDF::IDictionary& shading) override;
    void DrawImage(PDF::IStreamObject& image) override;
    void DrawInlineImage(const PDF::Content::Operator_BI& op, PDF::IDictionary* resources) override;
    bool BeginForm(PDF::IStreamObject& form) override;
    void EndForm(PDF::IStreamObject&) override { pattern_bases_.pop_back(); }
    /// Patterns lie on the page, and not in the glyph that they fill.
    bool WantsGlyphContent() const override { return walker_.GetState().fill_color.pattern; }
    void BeginMarkedContent(std::string_view tag, PDF::IDictionary* properties) override;
    void EndMarkedContent() override;
    bool IsVisible() const override { return hidden_depth_ == 0; }

    /// What markup has no words for is a picture.
    enum class PaintKind { Nothing, Markup, Picture };

    /// A shape in user space.
    void Paint(const Drawing::Geometry& shape, bool fills, bool strokes);
    void Fill(const Drawing::Geometry& shape, PaintKind kind, const SMarkupPaint& paint);
    /// `fill` for one element with both.
    void Stroke(const Drawing::Geometry& shape, PaintKind kind, const SMarkupPaint& paint, const SMarkupPaint* fill);
    /// Bounds in user space will have to be covered by a picture of the whole page.
    void Miss(const qv_rect& bounds);
    bool IsBlended() const { return walker_.GetState().blend_mode != -1; }
    const qv_matrix& GetMatrix() const { return walker_.GetState().matrix; }

    // Letters

    void WriteLetter(const PDF::Content::ShownGlyph& glyph, bool is_drawn, bool has_bold_pen);
    /// One that is a drawing itself.
    void DrawGlyph(const PDF::Content::ShownGlyph& glyph);

    // Paints

    PaintKind MakePaint(const ColorState& color, float alpha, SMarkupPaint& paint);
    /// `opacity` is another shading, which is light where this one is opaque.
    PaintKind MakeGradient(PDF::IDictionary& shading, const qv_matrix& matrix, bool is_pattern, SMarkupPaint& paint,
                           PDF::IDictionary* opacity = nullptr);
    PaintKind MakeTiles(PDF::IStreamObject& pattern, const ColorState& color, SMarkupPaint& paint);

    // Drawings

    struct SDrawing {
        PDF::IStreamObject& content;
        PDF::IDictionary* resources;
        /// With which the drawing begins, but for its matrix.
        GraphicsState initial;
        /// In the drawing's own space; nothing shows outside of it.
        qv_rect box;
        /// How often it repeats; none without.
        std::optional<qv_size> step = {};
        bool may_have_text = true;
        /// To the page.
        qv_matrix matrix = {};
    };
    /// `key` has all that the look depends on. Null for one that can't be kept.
    const SMarkupVisual* WriteVisual(const std::string& key, const SDrawing& drawing, SMarkupPaint& paint);
    void FillVisual(CPartsFromPDF::SVisual& visual, const SDrawing& drawing, double scale);
    bool ShowKnownForm(PDF::IStreamObject& form, bool is_group);

    // Pictures

    using DrawContent = std::function<void(Graphics::CContentPainter& painter, const GraphicsState& state)>;
    /// Of an area on the page. Nothing when there were too many.
    std::optional<SMarkupPicture> DrawPicture(const qv_rect& area, const DrawContent& draw);
    /// Puts one where bounds in user space lie, in the state without its mask and opacity.
    void AddPicture(const qv_rect& bounds, float alpha, const DrawContent& draw);
    /// That of the state, for bounds in user space.
    void SetMask(const qv_rect& bounds);

    CPartsFromPDF& parts_;
    CMarkupWriter& markup_;
    PDF::Content::CContentWalker walker_;
    PDF::Content::CGlyphOutlines outlines_;
    Drawing::GeometryBuilder text_clip_;
    bool has_text_clip_ = false;
    struct SMarkedContent {
        bool hides, is_group;
    };
    std::vector<SMarkedContent> marked_content_;
    std::uint32_t hidden_depth_ = 0;
    /// Where patterns are anchored: the space in which each form, or the content itself, began.
    std::vector<qv_matrix> pattern_bases_;
    std::vector<qv_rect> missed_;
    CStepBudget pixels_{Limits::DrawnPixels};
    /// What each letter that is a drawing covers.
    std::unordered_map<const PDF::IDictionary*, qv_rect> glyph_boxes_;

    struct SMask {
        PDF::IDictionary* dictionary = nullptr;
        qv_matrix matrix;
        qv_rect area;
        std::shared_ptr<const SMarkupPicture> picture;
    };
    SMask mask_;
    struct SGradient {
        PDF::IDictionary* shading = nullptr;
        qv_matrix matrix;
        /// As painted areas and as patterns the same shading shows differently.
        bool is_pattern = false;
        PDF::IDictionary* opacity = nullptr;
        PaintKind kind = PaintKind::Nothing;
        std::shared_ptr<const SMarkupGradient> gradient;
    };
    /// Many letters may have it.
    SGradient gradient_;
};

} // namespace QV::XPS
