// A table of contents on its way from another document.
#pragma once

#include "xps/pages/Page.h"

#include <vector>

namespace QV::XPS {

struct SOutlineEntry {
    std::int32_t level;
    std::u16string description;
    /// Empty for one that leads nowhere.
    std::u16string uri;
    /// It led somewhere in its own document.
    bool had_target;
};

/// Puts them behind what the document has, in their order. Titles that lead nowhere lead to the first of these pages;
/// those whose place wasn't copied lead to what was copied of the things below them, or go.
void AddOutlineEntries(CDocument& document, std::vector<SOutlineEntry> entries, const CPage& first_page,
                       std::u16string_view language);

} // namespace QV::XPS
