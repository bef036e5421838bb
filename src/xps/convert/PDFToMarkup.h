// Pages of PDF documents as markup.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/interpreter/GlyphOutlines.h"
#include "pdf/content/interpreter/PathReceiver.h"
#include "xps/convert/PageMarkup.h"

#include <map>

namespace QV::XPS {

/// What the pages of a document share: each font and each picture becomes one part.
class CPartsFromPDF {
public:
    CPartsFromPDF(PDF::IDOMService& service, CResources& resources) : service_(service), resources_(resources) {}

    /// Empty for a font without letters that others could read.
    const std::string& GetFont(PDF::IFontEx& font);
    /// The picture alone, in the colour of the state where it is a stencil. Empty for none.
    const std::string& GetImage(PDF::IStreamObject& image, const PDF::Content::GraphicsState& state);
    PDF::IDOMService& GetService() const { return service_; }
    CResources& GetResources() const { return resources_; }

private:
    std::string WriteImage(PDF::IStreamObject& image, const PDF::Content::GraphicsState& state);

    struct SFont {
        /// Kept, so that no other font gets its address.
        ISmartPtr<PDF::IFontEx> font;
        std::string part;
    };
    PDF::IDOMService& service_;
    CResources& resources_;
    std::map<PDF::IFontEx*, SFont> fonts_;
    /// By the object and, for stencils, the colour.
    std::map<std::pair<PDF::IStreamObject*, std::uint32_t>, std::string> images_;
};

/// Where a page shows what markup has no words for, such as blending, a picture of the page covers it. The text below
/// can still be found.
class CPDFToMarkup final : private PDF::Content::CPathReceiver<PDF::Content::IContentReceiver> {
public:
    CPDFToMarkup(CPartsFromPDF& parts, PDF::IPageEx& source, CPage& target, std::uint32_t annotation_mask);
    void Convert();

private:
    using GraphicsState = PDF::Content::GraphicsState;

    void SaveState() override { markup_.SaveState(); }
    void RestoreState() override { markup_.RestoreState(); }
    void PaintPath(const PDF::Content::PathPaint& paint) override;
    void ShowGlyph(const PDF::Content::ShownGlyph& glyph) override;
    void EndText() override;
    void PaintShading(PDF::IDictionary&) override;
    void DrawImage(PDF::IStreamObject& image) override;
    void DrawInlineImage(const PDF::Content::Operator_BI& op, PDF::IDictionary* resources) override;
    bool BeginForm(PDF::IStreamObject& form) override;
    bool WantsGlyphContent() const override { return true; }
    void BeginMarkedContent(std::string_view tag, PDF::IDictionary* properties) override;
    void EndMarkedContent() override;
    bool IsVisible() const override { return hidden_depth_ == 0; }

    void ConvertAnnotations();
    void ConvertAnnotation(const PDF::CAnnotInfo& annotation);
    /// A shape in user space.
    void Paint(const Drawing::Geometry& shape, bool fills, bool strokes);
    /// Nothing for colours that leave no marks. Patterns are black here, and covered later.
    std::optional<SMarkupColor> GetColor(const PDF::Content::ColorState& color, float alpha);
    /// A picture will cover these bounds on the page.
    void Cover(qv_rect bounds);
    bool IsBeyondMarkup(const PDF::Content::ColorState* color = nullptr) const;
    void CoverAreas();
    qv_matrix GetMatrix() const { return walker_.GetState().matrix; }

    CPartsFromPDF& parts_;
    PDF::IPageEx& source_;
    std::uint32_t annotation_mask_;
    CPageMarkup markup_;
    qv_matrix page_matrix_;
    PDF::Content::CContentWalker walker_;
    PDF::Content::CGlyphOutlines outlines_;
    Drawing::GeometryBuilder text_clip_;
    bool has_text_clip_ = false;
    std::vector<bool> marked_content_;
    std::uint32_t hidden_depth_ = 0;
    std::vector<qv_rect> covered_;
};

} // namespace QV::XPS
