// Searching the text of a document, and replacing what was found.
#pragma once

#include "base/Geometry.h"
#include "platform/documents/Combiner.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV {

namespace Search {
constexpr std::uint32_t MatchCase = 0x01;
constexpr std::uint32_t WholeWords = 0x02;
constexpr std::uint32_t RegularExpression = 0x04;
} // namespace Search

/// Steps through the matches of one text, page by page. No match spans two pages.
class ISearchProvider : public IRefObject {
public:
    /// Code 0x4003 for a page that isn't there, 0x4007 for an empty term.
    virtual void Start(std::u16string_view term, std::int32_t start_page, std::uint32_t flags) = 0;
    /// True when a match became the current one. Code 0x4008 before `Start`.
    virtual bool FindNext(ICombineProgress* progress) = 0;
    virtual bool FindPrevious(ICombineProgress* progress) = 0;

    /// Before the first page -1, behind the last one the page count.
    virtual std::int32_t GetPage() const = 0;
    /// These are empty without a current match.
    virtual std::u16string GetFoundText() const = 0;
    virtual qv_quad_list GetFoundRegions() const = 0;
    /// As `GetFoundRegions`, in the space of the page as it is shown.
    virtual qv_quad_list GetFoundDisplayRegions() const = 0;
    /// The match with words around it.
    virtual std::optional<std::u16string> GetMatchContext(std::uint32_t maximum_length) const = 0;
    /// False when the document refuses, and nothing has changed. For the options see `Viewer::ReplaceOption`.
    virtual bool ReplaceCurrent(std::u16string_view replacement, std::uint32_t options) = 0;
};

} // namespace QV
