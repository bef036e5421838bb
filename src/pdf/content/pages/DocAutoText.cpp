// Texts that name the page or the document they stand in.
#include "base/Unicode.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/pages/PageLabel.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

using namespace QV::Content;

bool CDocProps::ExpandAutoText(IAutoTextMacro& pattern)
{
    const std::uint32_t page = pattern.GetPageIndex();
    const auto get_count = [this] { return GetPages()->GetCount(); };
    const auto or_blank = [](std::u16string text) { return text.empty() ? u" " : text; };
    const auto get_value = [&](char16_t mark) -> std::u16string {
        switch (mark) {
        case AutoTextMark::PageNumber: return FromUtf8(std::to_string(page < get_count() ? page + 1 : 0));
        case AutoTextMark::PageLabel: return page < get_count() ? or_blank(GetPageLabel(GetCatalog(), page)) : u"0";
        case AutoTextMark::PageCount: return FromUtf8(std::to_string(get_count()));
        case AutoTextMark::Title: return GetInfoText(u"Title").value_or(u" ");
        case AutoTextMark::Subject: return GetInfoText(u"Subject").value_or(u" ");
        case AutoTextMark::Author: return GetInfoText(u"Author").value_or(u" ");
        default: return u"?";
        }
    };
    std::u16string text;
    bool has_marks = false, has_unknown = false;
    for (const char16_t character : pattern.GetPattern()) {
        const bool is_mark = character >= AutoTextMark::PageNumber && character <= AutoTextMark::Last;
        has_marks |= is_mark;
        has_unknown |= is_mark && character > AutoTextMark::Author;
        if (is_mark)
            text += get_value(character);
        else
            text += character;
    }
    if (has_marks) pattern.SetResult(text);
    return has_marks && !has_unknown;
}

} // namespace QV::PDF
