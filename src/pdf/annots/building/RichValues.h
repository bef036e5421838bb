// The texts of notes and text fields, from their dictionaries.
#pragma once

#include "pdf/annots/building/RichValue.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// Small, and made wherever it is needed: it keeps nothing.
class CRichValue : public CRefCounter<IRichValue> {
public:
    CRichValue(IDictionary& owner, bool is_field) : CRichValue(owner, is_field, owner) {}

    std::optional<std::u16string> GetRichValue() const override;
    void SetRichValue(std::u16string_view text) override;
    std::optional<std::u16string> GetDefaultStyle() const override;
    void SetDefaultStyle(std::u16string_view text) override;
    std::int32_t GetQuadding() const override;
    void SetQuadding(std::int32_t quadding) override;
    std::optional<std::u16string> GetDefaultAppearance() const override;
    void SetDefaultAppearance(std::u16string_view text) override;
    std::optional<std::u16string> GetPlainText() const override;
    ISmartPtr<XHTML::IRichTextEx> CreateRichText() override;
    void SaveRichText(XHTML::IRichTextEx* text) override;

protected:
    /// A field's text looks as its widget says.
    CRichValue(IDictionary& owner, bool is_field, IDictionary& widget)
        : owner_(&owner),
          widget_(&widget),
          is_field_(is_field)
    {}

private:
    std::optional<std::u16string> ReadText(std::string_view key) const;
    void Store(std::string_view key, std::u16string_view text);
    void ApplyDefaultAppearance(XHTML::IRichTextStyle& style) const;

    CObjectHandle<IDictionary> owner_, widget_;
    bool is_field_;
};

} // namespace QV::PDF
