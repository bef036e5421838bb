/*
 * Reads an element's tag, id and classes on first use and keeps them until `ForgetNames`, so
 * attributes that change in between aren't seen.
 */
#include "css/NodeStyler.h"

#include "base/Ascii.h"

namespace QV::CSS {

const INodeStyler::SNames& INodeStyler::GetNames()
{
    if (names_) return *names_;
    auto names = std::make_unique<SNames>();
    names->tag = Ascii::ToLower(GetTagName());
    names->id = GetAttribute(u"id");
    const std::string classes = GetAttribute(u"class");
    for (std::size_t start = 0; start < classes.size();) {
        std::size_t end = start;
        while (end < classes.size() && !IsBlank(classes[end])) ++end;
        // Several blanks in a row give empty pieces, which are left out: " a  b" has two classes.
        if (end > start) names->classes.push_back(classes.substr(start, end - start));
        start = end + 1;
    }
    names_ = std::move(names);
    return *names_;
}

} // namespace QV::CSS
