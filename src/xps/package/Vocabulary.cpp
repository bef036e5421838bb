/*
 * Looks up the string that one of the two format families uses for a word, in one constant table
 * of pairs.
 */
#include "xps/package/Vocabulary.h"

#include <array>
#include <utility>

namespace QV::XPS {

std::u16string_view GetNamespace(Format format, Word word)
{
    // In the order of `Word`.
    static constexpr std::array<std::pair<std::u16string_view, std::u16string_view>, 11> words{{
        {u"http://schemas.microsoft.com/xps/2005/06/fixedrepresentation",
         u"http://schemas.openxps.org/oxps/v1.0/fixedrepresentation"},
        {u"http://schemas.microsoft.com/xps/2005/06/signature-definitions",
         u"http://schemas.openxps.org/oxps/v1.0/signature-definitions"},
        {u"http://schemas.microsoft.com/xps/2005/06/discard-control",
         u"http://schemas.openxps.org/oxps/v1.0/discard-control"},
        {u"http://schemas.microsoft.com/xps/2005/06/documentstructure",
         u"http://schemas.openxps.org/oxps/v1.0/documentstructure"},
        {u"http://schemas.microsoft.com/xps/2005/06/printticket", u"http://schemas.openxps.org/oxps/v1.0/printticket"},
        {u"http://schemas.microsoft.com/xps/2005/06/required-resource",
         u"http://schemas.openxps.org/oxps/v1.0/required-resource"},
        {u"http://schemas.microsoft.com/xps/2005/06/restricted-font",
         u"http://schemas.openxps.org/oxps/v1.0/restricted-font"},
        {u"http://schemas.microsoft.com/xps/2005/06/storyfragments",
         u"http://schemas.openxps.org/oxps/v1.0/storyfragments"},
        {u"http://schemas.microsoft.com/xps/2005/06", u"http://schemas.openxps.org/oxps/v1.0"},
        {u"http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key",
         u"http://schemas.openxps.org/oxps/v1.0/resourcedictionary-key"},
        {u"application/xml", u"application/vnd.ms-package.xps-signaturedefinitions+xml"},
    }};
    // The value of `word` is the row, so `Word` and the table must keep the same order:
    // `PrintTicket` is 4 and reads the fifth pair. A new word needs a row at the same place and a
    // larger array size. The views point at literals, so callers may keep them.
    const auto& [xps, open_xps] = words[std::size_t(word)];
    // Whatever isn't `XPS` takes the second string, so a third format would silently get the
    // OpenXPS words until this line tells it apart.
    return format == Format::XPS ? xps : open_xps;
}

} // namespace QV::XPS
