#include "pdf/content/redaction/TextPlaces.h"

#include "base/Guards.h"
#include "pdf/content/links/Destination.h"
#include "pdf/content/links/OutlineSearch.h"
#include "pdf/core/document/Metadata.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF {

namespace {

/// A small picture of the page, what is told about it, and what drawing programs keep to edit it again.
void CleanPage(IDictionary& page, const TextEdit&)
{
    for (const std::string_view key : {"Thumb", "Metadata", "PieceInfo"}) page.Remove(key);
}

void CleanBookmarks(IDictionary& page, const TextEdit& edit)
{
    for (const auto& [item, leads_to_page] : ListOutlineItems(page.GetOwner().GetDocProps(), page)) {
        const IString* title = item->GetString("Title");
        std::u16string text = title ? title->GetText() : std::u16string();
        if (edit(text, leads_to_page)) item->Set("Title", page.GetFactory().MakeTextString(text));
    }
}

/// Programs name places after the headings there. Only programs read these names, so the new ones say nothing.
void CleanDestinations(IDictionary& page, const TextEdit& edit)
{
    IDictionary& catalog = page.GetOwner().GetDocProps().GetCatalog();
    const std::vector<SNamedDestination> places = ListNamedDestinations(catalog);
    NameChanges changes;
    std::size_t number = places.size();
    for (const SNamedDestination& place : places) {
        std::u16string text = DecodeTextString(place.name);
        std::ranges::replace(text, u'_', u' ');
        if (!edit(text, place.array->GetCount() && place.array->Get(0) == &page)) continue;
        std::string name;
        do name = "place" + std::to_string(number++);
        while (FindDestinationArray(catalog, page.GetFactory().MakeName(name)));
        changes.emplace(place.name, name);
    }
    RenameDestinations(catalog, changes);
}

/// Each keyword of a list counts for itself.
DescriptionEdit MakeDescriptionEdit(const TextEdit& edit)
{
    return [&edit](std::u16string& text, bool is_keyword) {
        if (!is_keyword) return edit(text, false);
        std::u16string result;
        bool has_changed = false;
        for (std::size_t begin = 0, end; begin <= text.size(); begin = end + 1) {
            end = std::min(text.find_first_of(u",;", begin), text.size());
            std::u16string keyword = text.substr(begin, end - begin);
            has_changed |= edit(keyword, true);
            result += keyword + text.substr(end, 1);
        }
        text = std::move(result);
        return has_changed;
    };
}

void CleanArticles(IDictionary& page, const TextEdit& edit)
{
    IArray* threads = page.GetOwner().GetDocProps().GetCatalog().GetArray("Threads");
    for (std::uint32_t index = 0; threads && index < threads->GetCount(); ++index) {
        IDictionary* thread = threads->GetDictionary(index);
        if (IDictionary* information = thread ? thread->GetDictionary("I") : nullptr)
            EditTexts(*information, MakeDescriptionEdit(edit));
    }
}

void CleanLayers(IDictionary& page, const TextEdit& edit)
{
    IDictionary* layers = page.GetOwner().GetDocProps().GetCatalog().GetDictionary("OCProperties");
    IArray* groups = layers ? layers->GetArray("OCGs") : nullptr;
    for (std::uint32_t index = 0; groups && index < groups->GetCount(); ++index)
        if (IDictionary* group = groups->GetDictionary(index)) EditTexts(*group, MakeDescriptionEdit(edit));
}

/// The information dictionary and the packet of metadata.
void CleanDescription(IDictionary& page, const TextEdit& edit)
{
    EditDescription(page.GetOwner().GetDocProps(), MakeDescriptionEdit(edit));
}

/// Fields are described for those who can't see their captions.
void CleanFields(IDictionary& page, const TextEdit& edit)
{
    IDictionary* form = page.GetOwner().GetDocProps().GetCatalog().GetDictionary("AcroForm");
    CVisitedSet<const IArray*> visited;
    std::vector<IArray*> pending = {form ? form->GetArray("Fields") : nullptr};
    while (!pending.empty()) {
        IArray* fields = pending.back();
        pending.pop_back();
        if (!fields || !visited.Enter(fields)) continue;
        for (std::uint32_t index = 0; index < fields->GetCount(); ++index) {
            IDictionary* field = fields->GetDictionary(index);
            const IString* description = field ? field->GetString("TU") : nullptr;
            std::u16string text = description ? description->GetText() : std::u16string();
            if (edit(text, false)) field->Set("TU", page.GetFactory().MakeTextString(text));
            if (field) pending.push_back(field->GetArray("Kids"));
        }
    }
}

/// The other description of a form has all texts of its pages, and an index for searching has every word.
void CleanFormAndIndex(IDictionary& page, const TextEdit&)
{
    IDictionary& catalog = page.GetOwner().GetDocProps().GetCatalog();
    if (IDictionary* form = catalog.GetDictionary("AcroForm")) form->Remove("XFA");
    if (IDictionary* programs = catalog.GetDictionary("PieceInfo")) programs->Remove("SearchIndex");
}

/// Descriptions of single pictures, forms and marks go with these: see `StructureTexts.h`; texts of annotations and
/// fields: see `AnnotEraser.h`. Attached files stay as they are.
constexpr void (*Places[])(IDictionary&, const TextEdit&) = {
    CleanPage,   CleanBookmarks, CleanDestinations, CleanArticles,
    CleanLayers, CleanFields,    CleanDescription,  CleanFormAndIndex,
};

} // namespace

void CleanTextPlaces(IDictionary& page, const TextEdit& edit)
{
    for (const auto clean : Places) clean(page, edit);
}

} // namespace QV::PDF
