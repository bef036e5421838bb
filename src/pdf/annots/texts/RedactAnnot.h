// Marks for what is to be removed.
#pragma once

#include "pdf/annots/texts/FreeTextAnnot.h"

namespace QV::PDF {

class CRedaction final : public CTextLook<CMarkupAnnot<IRedact>> {
public:
    explicit CRedaction(IDictionary* dictionary) : CTextLook(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Redact; }
    void SetRect(const qv_rect& rect) override;
    void SetAppearance(IXOForm&, bool) override { ThrowError(Error::InvalidUse); }

    std::optional<qv_quad_list> GetQuadPoints() const override;
    void SetQuadPoints(const std::optional<qv_quad_list>& areas) override;
    CColorValue GetMarkFillColor() const override { return MarkFill.Get(&GetObject()); }
    void SetMarkFillColor(const CColorValue& color) override { MarkFill.Set(GetObject(), color); }
    CColorValue GetOutlineColor() const override { return Outline.Get(&GetObject()); }
    void SetOutlineColor(const CColorValue& color) override { Outline.Set(GetObject(), color); }
    CColorValue GetInteriorColor() const override { return AnnotEntry::InteriorColor.Get(&GetObject()); }
    void SetInteriorColor(const CColorValue& color) override { AnnotEntry::InteriorColor.Set(GetObject(), color); }
    ISmartPtr<IXOForm> GetOverlayAppearance() const override;
    void SetOverlayAppearance(const IXOForm* form) override;
    std::optional<std::u16string> GetOverlayText() const override { return OverlayText.Get(&GetObject()); }
    void SetOverlayText(std::optional<std::u16string_view> text) override { OverlayText.Set(GetObject(), text); }
    bool GetRepeat() const override { return Repeat.Get(&GetObject()); }
    void SetRepeat(bool repeat) override { Repeat.Set(GetObject(), repeat); }

private:
    // Layers stand under the same key, as dictionaries.
    static constexpr CColorEntry MarkFill{"AFC"}, Outline{"OC"};
    static constexpr CTextEntry OverlayText{"OverlayText"};
    static constexpr CFlagEntry Repeat{"Repeat"};

    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;
    void DrawMark(CAppearanceBuilder& builder, const qv_quad_list& areas) const;
    void DrawOverlay(CAppearanceBuilder& builder, const qv_quad_list& areas) const;
    void DrawOverlayText(CAppearanceBuilder& builder, const qv_quad& place_of_text) const;
};

} // namespace QV::PDF
