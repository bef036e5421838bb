// How a widget or another annotation looks, from its dictionary.
#pragma once

#include "pdf/annots/Design.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// What codes of the symbol font "ZaDb" show; empty when it has none of them.
std::u16string DecodeSymbols(IDOMService& service, std::string_view codes);

/// Small, and made wherever it is needed, on the stack or for a host: it keeps nothing.
class CAnnotDesign final : public CRefCounter<IAnnotDesignEx> {
public:
    // Writes nothing. Several designs for one dictionary can exist side by side, and each sees at
    // once what another has set.
    explicit CAnnotDesign(IDictionary& owner) : owner_(&owner) {}

    ISmartPtr<IFontEx> GetFont() const override;
    void SetFont(IFontEx& font) override;
    std::int32_t GetFontSize() const override;
    // Unsigned, while the getter returns a signed integer and may drop a fraction that the default
    // appearance has.
    void SetFontSize(std::uint32_t size) override;
    CColorValue GetTextColor() const override;
    void SetTextColor(const CColorValue& color) override;

    CColorValue GetBackgroundColor() const override;
    void SetBackgroundColor(const CColorValue& color) override;
    double GetBorderWidth() const override;
    void SetBorderWidth(double width) override;
    BorderStyle GetBorderStyle() const override;
    void SetBorderStyle(BorderStyle style) override;
    // Empty unless the style is `Dashed`, and then never empty.
    std::vector<float> GetBorderDashArray() const override;
    CColorValue GetBorderColor() const override;
    void SetBorderColor(const CColorValue& color) override;
    std::int32_t GetRotation() const override;
    void SetRotation(std::int32_t degrees) override;
    HighlightMode GetHighlightMode() const override;
    void SetHighlightMode(HighlightMode mode) override;
    std::int32_t GetQuadding() const override;
    void SetQuadding(std::int32_t quadding) override;

    // The stored string read as text, empty if missing. For check boxes and radio buttons
    // `GetCaptionText` gives what is really seen.
    std::u16string GetCaption(ButtonState state) const override;
    std::optional<std::u16string> GetCaptionText(ButtonState state) const override;
    // `nullopt` removes the entry, while an empty text is stored. Code `InvalidUse` for anything
    // but a button.
    void SetCaption(std::optional<std::u16string_view> text, ButtonState state) override;
    ISmartPtr<IImageObject> GetIcon(ButtonState state) const override;
    // Null removes the icon. Only push buttons can have one.
    void SetIcon(IImageObject* icon, ButtonState state) override;
    CaptionPlace GetCaptionPlace() const override;
    void SetCaptionPlace(CaptionPlace place) override;
    IconScaling GetIconScaling() const override;
    void SetIconScaling(IconScaling scaling) override;
    bool IsIconProportional() const override;
    void SetIconProportional(bool proportional) override;
    qv_point GetIconAlignment() const override;
    void SetIconAlignment(const qv_point& alignment) override;
    // Takes the icon's box to its place in `target`, both in the same units; it doesn't clip.
    qv_matrix GetIconMatrix(const qv_rect& icon, const qv_rect& target) const override;

private:
    // Null without "MK". Looked up anew on each call, so it also finds a dictionary that
    // `MakeCharacteristics` has just added.
    IDictionary* GetCharacteristics() const { return owner_->GetDictionary("MK"); }
    IDictionary& MakeCharacteristics();
    IDictionary* GetIconFit() const;
    IDictionary& MakeIconFit();
    // Setters call it after the write, never before, so that whatever follows from it finds the
    // new values.
    void RefreshButton();

    CObjectHandle<IDictionary> owner_;
};

} // namespace QV::PDF
