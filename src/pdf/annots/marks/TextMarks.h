// Highlights, lines and waves on text, and carets in it.
#pragma once

#include "pdf/annots/Annot.h"
#include "pdf/annots/building/Margins.h"
#include "pdf/annots/marks/Marks.h"

namespace QV::PDF {

/// Pieces of text as annotations keep them; nothing without any.
std::optional<qv_quad_list> GetQuadPoints(const IDictionary& annotation);
/// The annotation gets its place around them. False when it has just these. Code 0x4007 for none.
bool SetQuadPoints(IDictionary& annotation, const qv_quad_list& text);

class CTextMarkup final : public CMarkupAnnot<ITextMarkup> {
public:
    explicit CTextMarkup(IDictionary* dictionary) : CMarkupAnnot(dictionary), type_(GetAnnotTypeBit(*dictionary)) {}
    std::uint32_t GetType() const override { return type_; }

    std::optional<qv_quad_list> GetQuadPoints() const override { return PDF::GetQuadPoints(GetObject()); }
    void SetQuadPoints(const qv_quad_list& text) override
    {
        if (PDF::SetQuadPoints(GetObject(), text)) UpdateAppearance();
    }
    // Its place is where the text is.
    void SetRect(const qv_rect& rect) override
    {
        if (!GetQuadPoints()) CMarkupAnnot::SetRect(rect);
    }

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;

    std::uint32_t type_;
};

class CCaret final : public CInsetAnnot<CMarkupAnnot<ICaret>, MarginOrder::UpperFirst> {
public:
    explicit CCaret(IDictionary* dictionary) : CInsetAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Caret; }

    bool IsParagraph() const override { return GetObject().GetNameValue("Sy").starts_with("P"); }
    void PlaceAtText(const qv_quad_list& text, bool is_paragraph, bool at_start) override;

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;
};

} // namespace QV::PDF
