/*
 * Decides by fixed lists whether rendering intents and structure types may stand in a PDF/A file.
 * It keeps no state, and names have to match exactly, case included.
 */
#include "pdf/core/document/PDFAContext.h"

#include <algorithm>

namespace QV::PDF {

bool IsValidRenderingIntent(const IObject* intent)
{
    // The type is tested before the cast, which itself checks nothing; an intent that isn't a name
    // is invalid.
    return !intent || (intent->GetType() == ObjectType::Name &&
                       IsValidRenderingIntent(static_cast<const IName*>(intent)->GetName()));
}

bool IsValidRenderingIntent(std::string_view name)
{
    return name == "RelativeColorimetric" || name == "AbsoluteColorimetric" || name == "Saturation" ||
           name == "Perceptual";
}

bool IsStandardStructureType(std::uint32_t level, std::string_view type)
{
    static constexpr std::string_view types[] = {
        "Document", "Part",  "Art",   "Sect",   "Div",  "BlockQuote", "Caption", "TOC",    "TOCI", "Index",
        "P",        "H",     "H1",    "H2",     "H3",   "H4",         "H5",      "H6",     "L",    "Lbl",
        "LI",       "LBody", "Table", "TR",     "TH",   "TD",         "Span",    "Quote",  "Note", "Reference",
        "BibEntry", "Code",  "Link",  "Figure", "Form", "NonStruct",  "Private", "Formula"};
    static constexpr std::string_view later_types[] = {"THead", "TBody", "TFoot", "Annot", "Ruby", "Warichu",
                                                       "RB",    "RT",    "RP",    "WT",    "WP"};
    const auto has = [&](const auto& list) { return std::ranges::find(list, type) != std::end(list); };
    // The high digit of the level is the part of the standard: 0x1B gives 1 and allows only the
    // first list, 0x2A gives 2, so "THead" passes as well.
    return has(types) || (level >> 4 >= 2 && has(later_types));
}

} // namespace QV::PDF
