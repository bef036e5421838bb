#include "html/source/ElementKinds.h"

#include <unordered_map>

namespace QV::XHTML {

namespace {

using ElementTypes = std::unordered_map<std::u16string_view, SElementType>;

void AddElements(ElementTypes& types, ElementKind kind, bool has_author_styles, std::u16string_view names)
{
    while (!names.empty()) {
        const std::size_t length = std::min(names.find(u' '), names.size());
        types.emplace(names.substr(0, length), SElementType{kind, has_author_styles});
        names.remove_prefix(std::min(length + 1, names.size()));
    }
}

/// All others are generic.
ElementTypes MakeHtmlElements()
{
    using enum ElementKind;
    ElementTypes types;
    AddElements(types, Html, false, u"html");
    AddElements(types, Head, false, u"head");
    AddElements(types, Title, false, u"title");
    AddElements(types, Style, false, u"style");
    AddElements(types, Link, false, u"link");
    AddElements(types, Body, true, u"body");
    AddElements(types, Dropped, false,
                u"script template iframe audio video canvas select datalist textarea rt rp noframes");
    AddElements(types, Generic, false, u"mbp_nu mbp_pagebreak mbp_section var b i u strong strike");
    AddElements(types, Paragraph, true, u"p");
    AddElements(types, Anchor, true, u"a");
    AddElements(types, Font, false, u"font");
    AddElements(types, Table, true, u"table");
    AddElements(types, TableBody, true, u"tbody");
    AddElements(types, TableHead, true, u"thead");
    AddElements(types, TableFoot, true, u"tfoot");
    AddElements(types, TableRow, true, u"tr");
    AddElements(types, TableCell, true, u"td");
    AddElements(types, TableHeaderCell, true, u"th");
    AddElements(types, Image, true, u"img");
    AddElements(types, Drawing, true, u"svg math");
    AddElements(types, Rule, true, u"hr");
    AddElements(types, LineBreak, false, u"br");
    AddElements(types, WordBreak, false, u"wbr");
    return types;
}

ElementTypes MakeFB2Elements()
{
    using enum ElementKind;
    ElementTypes types;
    AddElements(types, Body, false, u"body");
    AddElements(types, BodyEx, false, u"bodyex");
    AddElements(types, Paragraph, false, u"p");
    AddElements(types, Anchor, false, u"a");
    AddElements(types, Image, false, u"image");
    AddElements(types, LineBreak, false, u"empty-line");
    AddElements(types, Table, false, u"table");
    AddElements(types, TableRow, false, u"tr");
    AddElements(types, TableCell, false, u"td");
    AddElements(types, TableHeaderCell, false, u"th");
    return types;
}

} // namespace

bool IsContainerKind(ElementKind kind)
{
    using enum ElementKind;
    switch (kind) {
    case Style:
    case Link:
    case Dropped:
    case Font: return false;
    default: return kind <= TableHeaderCell;
    }
}

SElementType FindHtmlElement(std::u16string_view name)
{
    static const ElementTypes types = MakeHtmlElements();
    const auto found = types.find(name);
    return found == types.end() ? SElementType{ElementKind::Generic, true} : found->second;
}

SElementType FindFB2Element(std::u16string_view name, bool is_in_body)
{
    static const ElementTypes types = MakeFB2Elements();
    const auto found = types.find(name);
    if (found != types.end()) return found->second;
    return {is_in_body ? ElementKind::Generic : ElementKind::Dropped, false};
}

} // namespace QV::XHTML
