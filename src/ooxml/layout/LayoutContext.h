// What everything that is laid out of one document needs.
#pragma once

#include "ooxml/layout/DrawingContext.h"
#include "ooxml/layout/FontCache.h"
#include "ooxml/layout/NumberingLabeller.h"
#include "ooxml/word/PropertyResolver.h"

namespace QV::OOXML {

/// Headers and footers have a copy with a labeller and page numbers of their own.
struct SLayoutContext {
    Word::CPropertyResolver& resolver;
    CFontCache& fonts;
    CNumberingLabeller& labeller;
    /// For what comes again on each page; see `GetLayoutCost`.
    CStepBudget& repeated;
    /// For letters that no run has: the labels of lists, and what fills the way to a tab stop.
    CStepBudget& added;
    /// As far as they are known while the text is laid out; the rest comes when it is painted.
    SPageNumbers numbers;
    /// Of the cell that is being laid out.
    std::optional<SHexColor> fill{};
};

} // namespace QV::OOXML
