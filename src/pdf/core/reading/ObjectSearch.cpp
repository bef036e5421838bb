#include "pdf/core/reading/ObjectSearch.h"

namespace QV::PDF {

CObjectSearch::CObjectSearch(const StreamPtr& file) : CLexer(file, 0)
{
    constexpr std::string_view keyword = "obj";
    while (FindKeyword(keyword)) {
        SHeader header;
        header.keyword = GetPosition();
        if (StepBackOverNumber() && StepBackOverNumber()) {
            header.position = GetPosition();
            if (ReadUnsigned(header.number) && ReadUnsigned(header.generation)) headers_.push_back(header);
        }
        SetPosition(header.keyword + keyword.size());
    }
}

const CObjectSearch::SHeader* CObjectSearch::Find(std::uint32_t number, std::uint32_t generation)
{
    if (last_.empty())
        for (std::size_t index = 0; index < headers_.size(); ++index)
            last_[{headers_[index].number, headers_[index].generation}] = index;
    const auto found = FindObjectNumber(last_, number, generation);
    return found == last_.end() ? nullptr : &headers_[found->second];
}

} // namespace QV::PDF
