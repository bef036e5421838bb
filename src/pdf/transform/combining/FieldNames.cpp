#include "pdf/transform/combining/FieldNames.h"

#include "pdf/core/objects/TextObject.h"

namespace QV::PDF {

/// Each name between commas, without the blanks around it.
std::u16string CFieldNames::RenameList(std::u16string_view text) const
{
    std::u16string renamed;
    while (true) {
        const std::size_t comma = std::min(text.find(u','), text.size());
        const std::size_t first = std::min(text.find_first_not_of(u' '), comma);
        const std::size_t end = comma == first ? first : text.find_last_not_of(u' ', comma - 1) + 1;
        const auto found = names_.find(text.substr(first, end - first));
        renamed += text.substr(0, first);
        renamed += found == names_.end() ? text.substr(first, end - first) : std::u16string_view(found->second);
        renamed += text.substr(end, comma - end);
        if (comma == text.size()) return renamed;
        renamed += u',';
        text.remove_prefix(comma + 1);
    }
}

/// AFSimple_Calculate ("SUM", …) begins with what is to be done, and a field may well be called so.
static bool BeginsCalculation(std::u16string_view before)
{
    const auto trim = [&] { before = before.substr(0, before.find_last_not_of(u" \t\r\n") + 1); };
    trim();
    if (!before.ends_with(u'(')) return false;
    before.remove_suffix(1);
    trim();
    return before.ends_with(u"AFSimple_Calculate");
}

std::u16string CFieldNames::RenameInScript(std::u16string_view script) const
{
    std::u16string renamed;
    std::size_t done = 0;
    for (std::size_t at = 0; at < script.size(); ++at) {
        if (script[at] != u'"' && script[at] != u'\'') continue;
        const char16_t ends[] = {script[at], u'\r', u'\n', 0};
        const std::size_t end = std::min(script.find_first_of(ends, at + 1), script.size());
        // An apostrophe in a comment.
        if (end == script.size() || script[end] != script[at]) continue;
        if (!BeginsCalculation(script.substr(0, at))) {
            renamed += script.substr(done, at + 1 - done);
            renamed += RenameList(script.substr(at + 1, end - at - 1));
            done = end;
        }
        at = end;
    }
    renamed += script.substr(done);
    return renamed;
}

IObject* CFieldNames::CopyEntry(CTreeCloner& cloner, CObjectStorage& storage, const IDictionary& action,
                                std::string_view key, IObject* value) const
{
    if (names_.empty()) return nullptr;
    if (key == "JS") {
        const std::optional<std::u16string> script = ReadTextObject(value);
        const std::u16string renamed = script ? RenameInScript(*script) : std::u16string();
        return !script || renamed == *script ? nullptr : MakeTextObject(storage.GetOwner(), renamed);
    }
    if (key != "Fields" && !(key == "T" && action.GetNameValue("S") == "Hide")) return nullptr;
    const auto rename = [&](IObject* name) -> IObject* {
        const IString* text = As<IString>(ResolveObject(name));
        const auto found = text ? names_.find(text->GetText()) : names_.end();
        return found == names_.end() ? nullptr : storage.MakeTextString(found->second);
    };
    IArray* list = As<IArray>(ResolveObject(value));
    if (!list) return rename(value);
    IArray* copy = storage.MakeArray();
    for (std::uint32_t index = 0; index < list->GetCount(); ++index) {
        IObject* name = rename(list->GetRaw(index));
        copy->Add(name ? name : cloner.CloneValue(list->GetRaw(index)));
    }
    return copy;
}

} // namespace QV::PDF
