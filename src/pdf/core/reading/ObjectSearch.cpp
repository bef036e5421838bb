#include "pdf/core/reading/ObjectSearch.h"

namespace QV::PDF {

static constexpr std::string_view Keyword = "obj";

CObjectSearch::CObjectSearch(const StreamPtr& file) : CLexer(file, 0)
{
    while (FindKeyword()) {
        const std::uint64_t behind = GetPosition() + Keyword.size();
        NoteHeader();
        SetPosition(behind);
    }
}

/// Stops in front of the keyword; false at the end.
bool CObjectSearch::FindKeyword()
{
    for (;;) {
        std::uint32_t ahead;
        const std::uint8_t* bytes = GetAhead(ahead);
        if (ahead == 0) return false;
        const void* found = std::memchr(bytes, Keyword.front(), ahead);
        if (!found) {
            Advance(ahead);
            continue;
        }
        Advance(std::uint32_t(static_cast<const std::uint8_t*>(found) - bytes));
        const std::uint64_t position = GetPosition();
        const bool is_keyword = ExpectKeyword(Keyword);
        SetPosition(is_keyword ? position : position + 1);
        if (is_keyword) return true;
    }
}

void CObjectSearch::NoteHeader()
{
    if (!StepBackOverNumber() || !StepBackOverNumber()) return;
    const std::uint64_t position = GetPosition();
    std::uint32_t number, generation;
    if (ReadUnsigned(number) && ReadUnsigned(generation)) places_[{number, generation}] = position;
}

std::optional<CObjectSearch::SPlace> CObjectSearch::Find(std::uint32_t number, std::uint32_t generation) const
{
    const auto found = FindObjectNumber(places_, number, generation);
    return found == places_.end() ? std::nullopt : std::optional(SPlace{found->first.second, found->second});
}

} // namespace QV::PDF
