// What it costs to lay out or paint content that comes again on each page.
#pragma once

#include "ooxml/word/Entities.h"

namespace QV::OOXML {

/// Letters, and as many for everything else as it takes the time of.
std::uint64_t GetLayoutCost(const Word::CEntity& entity);
std::uint64_t GetLayoutCost(const Word::CRow& row);

} // namespace QV::OOXML
