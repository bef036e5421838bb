// The texts of notes and text fields, with formatting.
#pragma once

#include "platform/text/RichText.h"

#include <optional>

namespace QV::PDF {

/// Texts that are missing are nothing; setting an empty one takes the entry away. Fields inherit the rich value and the
/// alignment from their parents, and write them for themselves.
class IRichValue : public IRefObject {
public:
    /// XHTML.
    virtual std::optional<std::u16string> GetRichValue() const = 0;
    virtual void SetRichValue(std::u16string_view text) = 0;
    /// CSS that holds where the XHTML says nothing.
    virtual std::optional<std::u16string> GetDefaultStyle() const = 0;
    virtual void SetDefaultStyle(std::u16string_view text) = 0;
    /// 0 left, 1 centre, 2 right.
    virtual std::int32_t GetQuadding() const = 0;
    virtual void SetQuadding(std::int32_t quadding) = 0;
    /// Operators that set font, size and colour.
    virtual std::optional<std::u16string> GetDefaultAppearance() const = 0;
    virtual void SetDefaultAppearance(std::u16string_view text) = 0;
    virtual std::optional<std::u16string> GetPlainText() const = 0;

    /// A text to be edited: the rich value, else the plain text, in the style that the default appearance names.
    virtual ISmartPtr<XHTML::IRichTextEx> CreateRichText() = 0;
    /// Stores an edited text, with and without its formatting. Null takes the formatting away and keeps the plain text.
    virtual void SaveRichText(XHTML::IRichTextEx* text) = 0;

protected:
    ~IRichValue() = default;
};

} // namespace QV::PDF
