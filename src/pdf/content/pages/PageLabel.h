// The number that a viewer shows for a page: "iv", "12" or "A-3".
#pragma once

#include "pdf/core/objects/Containers.h"

#include <optional>

namespace QV::PDF {

/// Counts from 1 on where the document says nothing.
std::u16string GetPageLabel(IDictionary& catalog, std::uint32_t page);

struct SLabelRange {
    std::uint32_t first;
    IDictionary* style;
};
/// The range that a page belongs to.
std::optional<SLabelRange> FindLabelRange(IDictionary& catalog, std::uint32_t page);
/// The last one takes the list out of the catalog.
void RemoveLabelRange(IDictionary& catalog, std::uint32_t first);

/// These keep the numbering of the other pages when one comes or goes. A page that is inserted takes part in the range
/// that it splits; a range ends with its last page. Pages that come together are moved for at once.
void MoveLabelsForInsertion(IDictionary& catalog, std::uint32_t page, std::uint32_t count = 1);
void MoveLabelsForRemoval(IDictionary& catalog, std::uint32_t page, std::uint32_t pages_left);

} // namespace QV::PDF
