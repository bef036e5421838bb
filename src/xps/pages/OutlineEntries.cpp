/*
 * Turns a flat list of titles with levels into a tree of outline items behind the document's own.
 * A first pass gives chapters without an address the one of something below them, then the titles
 * are inserted in order. Both passes keep a stack of the titles still open at the current level.
 */
#include "xps/pages/OutlineEntries.h"

#include "xps/Document.h"
#include "xps/Package.h"

namespace QV::XPS {

/// Chapters whose first page wasn't copied lead to what was copied of them.
static void LeadToChildren(std::vector<SOutlineEntry>& entries)
{
    // Holds the chain of titles above the current one. With levels 1, 2, 3 and an address on the
    // third alone, both titles above take it; a later address finds them filled and changes
    // nothing.
    std::vector<SOutlineEntry*> open;
    for (SOutlineEntry& entry : entries) {
        while (!open.empty() && open.back()->level >= entry.level) open.pop_back();
        if (!entry.uri.empty())
            for (SOutlineEntry* parent : open)
                if (parent->uri.empty()) parent->uri = entry.uri;
        open.push_back(&entry);
    }
}

void AddOutlineEntries(CDocument& document, std::vector<SOutlineEntry> entries, const CPage& first_page,
                       std::u16string_view language)
{
    if (entries.empty()) return;
    LeadToChildren(entries);
    CDocStructure& structure = *document.GetStructure(true);
    ISmartPtr<IOutlineItem> parent = structure.GetOutline({});
    if (!parent) parent = structure.GetOutline(language);
    // Titles without a place of their own still need one.
    CPackage& package = document.GetOwner();
    const std::int32_t first = document.GetPageIndex(first_page);
    // Empty when the first page isn't in the document; titles that would lead there are then left
    // out below.
    const std::u16string start =
        first < 0
            ? std::u16string()
            : package.MakePageUri(package.GetPackagePageIndex(document, std::uint32_t(first)), structure.GetFolder());
    // The parent stands at level 0 and must stay at the bottom of the stack, so the levels of
    // entries have to start at 1.
    std::vector<std::pair<std::int32_t, ISmartPtr<IOutlineItem>>> open{{0, parent}};
    for (const SOutlineEntry& entry : entries) {
        const std::u16string& uri = entry.uri.empty() && !entry.had_target ? start : entry.uri;
        // Not pushed, so what lies below it goes to the last inserted title with a lower level.
        if (uri.empty()) continue;
        while (open.back().first >= entry.level) open.pop_back();
        const ISmartPtr<IOutlineItem> item = open.back().second->InsertChild(entry.description, nullptr);
        item->SetTarget(uri);
        open.emplace_back(entry.level, item);
    }
}

} // namespace QV::XPS
