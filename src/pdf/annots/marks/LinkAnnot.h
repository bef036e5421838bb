// Links.
#pragma once

#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/marks/TextMarks.h"
#include "pdf/navigation/actions/DestEntry.h"

namespace QV::PDF {

/// Draws nothing: viewers show where it is.
class CLink final : public CAnnot<ILink> {
public:
    explicit CLink(IDictionary* dictionary) : CAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Link; }
    // With areas, the place is derived from them, so a rectangle set by itself is ignored without
    // an error. To move a link by its rectangle, take the areas away first.
    void SetRect(const qv_rect& rect) override
    {
        if (!GetQuadPoints()) CAnnot::SetRect(rect);
    }
    // A link has no picture of its own, so one that is handed in is refused instead of stored.
    void SetAppearance(IXOForm&, bool) override { ThrowError(Error::InvalidUse); }

    // The `PDF::` is needed here and in the calls like it below: the member of the same name hides
    // the free function, and without it the call would not compile.
    std::optional<std::u16string> GetDestName() const override { return PDF::GetDestName(GetObject()); }
    void SetDestName(std::u16string_view name) override { PDF::SetDestName(GetObject(), name); }
    ISmartPtr<IDest> GetDest() const override { return PDF::GetDest(GetObject()); }
    ISmartPtr<IDest> CreateDest() override { return MakeDest(GetObject()); }
    std::optional<std::u16string> GetPreviousURI() const override;
    void SetPreviousURI(std::u16string_view address) override;

    std::optional<qv_quad_list> GetQuadPoints() const override { return PDF::GetQuadPoints(GetObject()); }
    void SetQuadPoints(const std::optional<qv_quad_list>& areas) override;
    // Design is read and written through a short-lived `CAnnotDesign` over the dictionary; this
    // class holds no copy that would have to be kept in step.
    HighlightMode GetHighlightMode() const override { return CAnnotDesign(GetObject()).GetHighlightMode(); }
    void SetHighlightMode(HighlightMode mode) override { CAnnotDesign(GetObject()).SetHighlightMode(mode); }
    double GetBorderWidth() const override { return CAnnotDesign(GetObject()).GetBorderWidth(); }
    void SetBorderWidth(double width) override { CAnnotDesign(GetObject()).SetBorderWidth(width); }
    BorderStyle GetBorderStyle() const override { return CAnnotDesign(GetObject()).GetBorderStyle(); }
    void SetBorderStyle(BorderStyle style) override { CAnnotDesign(GetObject()).SetBorderStyle(style); }
    CColorValue GetBorderColor() const override { return AnnotEntry::Color.Get(&GetObject()); }
    void SetBorderColor(const CColorValue& color) override { AnnotEntry::Color.Set(GetObject(), color); }
};

} // namespace QV::PDF
