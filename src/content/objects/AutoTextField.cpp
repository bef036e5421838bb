// Texts that a document fills in: page numbers and the like. Tag and properties make one, so that it is one again when
// the page is read the next time.
#include "base/Numbers.h"
#include "content/objects/RichText.h"
#include "content/text/LineBuilder.h"

namespace QV::Content {

constexpr std::u16string_view PatternKey = u"pattern", AlignKey = u"align";

bool CRichText::HasAutoText() const
{
    return GetLook().mark && GetLook().mark->GetTagName() == MarkTag::AutoText;
}

CMarkInfo* CRichText::SetMarkTag(std::u16string_view tag)
{
    if (HasAutoText()) ThrowError(Error::InvalidUse);
    return CBaseObject::SetMarkTag(tag);
}

IAutoTextPattern* CRichText::GetAutoTextPattern()
{
    const IRichContentProvider* provider = GetRootContent().GetProvider();
    const bool can_be_field = provider && provider->GetProviderKind() != ProviderKind::XPSContent;
    return can_be_field ? this : nullptr;
}

std::u16string CRichText::GetPattern() const
{
    const ISmartPtr<IMarkPropertiesEx> properties = HasAutoText() ? GetLook().mark->GetProperties() : nullptr;
    const bool has_pattern = properties && properties->GetType(PatternKey) == PDF::PropertyType::Text;
    return has_pattern ? properties->GetText(PatternKey) : std::u16string();
}

/// Copies of a text share its tag, so a changed one is a tag of its own.
template<class Change>
void CRichText::EditField(Change change)
{
    ISmartPtr<IMarkPropertiesEx> properties = HasAutoText() ? GetLook().mark->GetProperties() : nullptr;
    if (properties) {
        PDF::IDictionary& old = *properties->GetDictionary();
        properties = PDF::CreateMarkProperties(*PDF::As<PDF::IDictionary>(old.Clone(old.GetFactory())), true);
    }
    CMarkInfo& mark = CMarkInfo::Create(GetRootContent(), MarkTag::AutoText, std::move(properties));
    if (!mark.GetProperties()) mark.CreateProperties(false);
    change(*mark.GetProperties());
    SetMark(&mark);
}

void CRichText::SetPattern(std::u16string_view pattern)
{
    if (pattern.empty()) {
        if (HasAutoText()) SetMark(nullptr);
        return;
    }
    if (!HasAutoText() && GetLook().mark) ThrowError(Error::InvalidUse);
    EditField([&](IMarkPropertiesEx& properties) { properties.SetText(PatternKey, pattern, false); });
}

TextAlignment CRichText::GetAlign() const
{
    const ISmartPtr<IMarkPropertiesEx> properties = HasAutoText() ? GetLook().mark->GetProperties() : nullptr;
    const bool has_align = properties && properties->GetType(AlignKey) == PDF::PropertyType::Number;
    return has_align ? TextAlignment(ClampTo<std::uint32_t>(properties->GetNumber(AlignKey))) : TextAlignment::Left;
}

void CRichText::SetAlign(TextAlignment alignment)
{
    if (!HasAutoText()) ThrowError(Error::InvalidUse);
    EditField([&](IMarkPropertiesEx& properties) { properties.SetNumber(AlignKey, double(alignment)); });
}

/// The one that most letters have: those that its font lacks look different each time.
static CTextStyle& FindMainStyle(const CTextRuns& runs)
{
    std::map<CTextStyle*, std::size_t> counts;
    CTextStyle* main = nullptr;
    for (std::size_t run = 0; run < runs.GetCount(); ++run) {
        CTextStyle* style = runs.Get(run).style;
        counts[style] += runs.Get(run).text.size();
        if (!main || counts[style] > counts[main]) main = style;
    }
    return *main;
}

bool CRichText::ShowAutoText(std::u16string_view text)
{
    if (text == GetText()) return false;
    CTextStyle& old = body_.runs.IsEmpty() ? static_cast<CTextStyle&>(GetLastStyle()) : FindMainStyle(body_.runs);
    const bool needs_face = old.GetDocumentFont() && HasJoiningLetters(text);
    CTextStyle& style = needs_face ? old.WithFont(CTextFont::FromFace(old.GetTextFont().GetFace())) : old;
    TextPlace place{0, (body_.runs.IsEmpty() ? body_.place : body_.runs.Get(0).place).matrix};
    TextBody body;
    body.runs.Insert(0, text, style);
    if (GetAlign() != TextAlignment::Left) {
        double width = 0;
        for (const RCCharRecord& record : MakeLineBuilder(body).MeasureAll()) width += record.advance;
        const double share = GetAlign() == TextAlignment::Right ? 1 : 0.5;
        place.adjustment = MakeAdjustment(*body.runs.Get(0).style, -width * share);
    }
    body.runs.SetPlace(0, place);
    // Nobody has edited anything: it can't be undone.
    ChangeUnrecorded(body);
    return true;
}

bool CRichText::UpdateAutoText(IAutoText& source, std::uint32_t page)
{
    const std::u16string pattern = GetPattern();
    if (pattern.empty()) return false;
    std::u16string text = ExpandAutoText(source, pattern, page).value_or(std::u16string());
    std::ranges::replace_if(
        text, [](char16_t unit) { return unit == u'\r' || unit == u'\n'; }, u' ');
    if (!text.empty()) return ShowAutoText(text);
    // What the source doesn't know leaves a blank, so that the field can still be found. One run is a text of its own.
    return body_.runs.GetCount() != 1 && ShowAutoText(u" ");
}

} // namespace QV::Content
