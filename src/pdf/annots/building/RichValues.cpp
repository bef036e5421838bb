#include "pdf/annots/building/RichValues.h"

#include "base/Unicode.h"
#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/building/DefaultAppearance.h"
#include "pdf/annots/building/TextLines.h"
#include "pdf/core/FieldTypes.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/TextObject.h"
#include "platform/App.h"
#include "platform/text/TextHelpers.h"

namespace QV::PDF {

static constexpr CTextEntry DefaultStyle{"DS"}, DefaultAppearance{"DA"};

/// Nothing for an empty text, too.
void CRichValue::Store(std::string_view key, std::u16string_view text)
{
    CTextEntry(key).Set(*owner_, text.empty() ? std::nullopt : std::optional(text));
}

/// Long texts may stand in streams.
std::optional<std::u16string> CRichValue::ReadText(std::string_view key) const
{
    if (!is_field_) return ReadTextObject(owner_->Get(key));
    for (const ObjectType type : {ObjectType::String, ObjectType::Stream})
        if (IObject* value = GetInheritedValue(&*owner_, key, type)) return ReadTextObject(value);
    return {};
}

std::optional<std::u16string> CRichValue::GetRichValue() const
{
    return ReadText(is_field_ ? "RV" : "RC");
}

void CRichValue::SetRichValue(std::u16string_view text)
{
    Store(is_field_ ? "RV" : "RC", text);
}

std::optional<std::u16string> CRichValue::GetDefaultStyle() const
{
    return DefaultStyle.Get(&*owner_);
}

void CRichValue::SetDefaultStyle(std::u16string_view text)
{
    Store(DefaultStyle.key, text);
}

std::int32_t CRichValue::GetQuadding() const
{
    const INumeric* quadding = is_field_ ? GetInherited<INumeric>(&*widget_, "Q") : owner_->GetNumeric("Q");
    return quadding ? quadding->GetInteger() : 0;
}

void CRichValue::SetQuadding(std::int32_t quadding)
{
    if (quadding != GetQuadding()) widget_->Set("Q", widget_->GetFactory().MakeNumber(quadding));
}

std::optional<std::u16string> CRichValue::GetDefaultAppearance() const
{
    if (!is_field_) return DefaultAppearance.Get(&*owner_);
    const IString* text = GetInherited<IString>(&*widget_, DefaultAppearance.key);
    return text ? std::optional(text->GetText()) : std::nullopt;
}

void CRichValue::SetDefaultAppearance(std::u16string_view text)
{
    DefaultAppearance.Set(*widget_, text.empty() ? std::nullopt : std::optional(text));
}

std::optional<std::u16string> CRichValue::GetPlainText() const
{
    return ReadText(is_field_ ? "V" : "Contents");
}

/// The style that the text has where it says nothing.
void CRichValue::ApplyDefaultAppearance(XHTML::IRichTextStyle& style) const
{
    const auto design = MakeRef<CAnnotDesign>(*widget_);
    const SFirstAppearance letters = ParseFirstAppearance(*widget_);
    // 0 is the size that fits, and smaller ones than this are mistakes.
    if (letters.size > 5) style.SetFontSize(letters.size);
    style.SetColor(design->GetTextColor());
    if (letters.font) {
        const SFontChoice face = FindDefaultFont(owner_->GetOwner(), *letters.font).face;
        style.SetFontFamily(face.family);
        style.SetItalic(GetSlant(face.style) != 0);
        style.SetWeight(GetWeight(face.style));
        style.SetStretch(GetStretch(face.style));
    }
    style.SetAlign(GetAlignment(design->GetQuadding()));
}

ISmartPtr<XHTML::IRichTextEx> CRichValue::CreateRichText()
{
    ISmartPtr<XHTML::IRichTextEx> text = CApp::Instance().CreateRichText();
    const XHTML::RichTextStylePtr style = text->GetEndStyle();
    style->SetLineHeight({1});
    ApplyDefaultAppearance(*style);
    if (const auto rich_value = GetRichValue(); rich_value && !rich_value->empty()) {
        try {
            text->LoadRichValue(*rich_value, GetDefaultStyle().value_or(u""));
            return text;
        } catch (const CException& error) {
            // What is no XML still has its plain text.
            if (error.GetCode() != Error::InvalidFormat) throw;
        }
    }
    const std::optional<std::u16string> plain = GetPlainText();
    if (plain && !plain->empty()) text->InsertText(0, ReplaceLineEnds(*plain, u"\r"), style);
    return text;
}

void CRichValue::SaveRichText(XHTML::IRichTextEx* text)
{
    if (!text) {
        for (const std::string_view key : {is_field_ ? "RV" : "RC", "DS", "Q"}) owner_->Remove(key);
        return;
    }
    // No file may hold a password, and a formatted one would.
    if (is_field_ && GetFieldFlags(*owner_) & FieldFlag::Password) ThrowError(Error::InvalidUse);
    std::u16string rich_value, default_style;
    text->SaveRichValue(rich_value, default_style);
    SetRichValue(rich_value);
    SetDefaultStyle(default_style);
    // Other programs show and search this one.
    CTextEntry(is_field_ ? "V" : "Contents").Set(*owner_, text->GetText());
}

} // namespace QV::PDF
