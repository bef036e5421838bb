/*
 * Lists the parts that one element names in its own attributes, in their order and with repeats;
 * children are not visited.
 */
#include "xps/markup/References.h"

#include "xps/Values.h"

namespace QV::XPS {

/// The attribute that names a part in elements of this name; empty for none.
static std::u16string_view GetSourceAttribute(std::u16string_view element)
{
    if (element == u"Glyphs") return u"FontUri";
    if (element == u"ImageBrush") return u"ImageSource";
    if (element == u"ResourceDictionary") return u"Source";
    return {};
}

std::vector<SReference> ListReferences(const XML::Node& element)
{
    std::vector<SReference> references;
    const auto add = [&](std::u16string_view attribute, std::u16string_view name) {
        if (!name.empty()) references.push_back({std::u16string(attribute), std::u16string(name)});
    };
    const std::u16string_view source = GetSourceAttribute(element.GetLocalName());
    for (const XML::Attribute* item = element.GetFirstAttribute(); item; item = item->GetNextAttribute()) {
        std::u16string_view value = item->GetValue();
        // Tested for every attribute of every element, since a colour can stand anywhere, while
        // the other branches look only at the source attribute.
        if (value.starts_with(ContextColor)) {
            // Skips the blanks after the keyword. With nothing behind them the search gives npos,
            // and the minimum keeps the cut within the text; the empty name is then dropped by
            // add.
            value.remove_prefix(std::min(value.find_first_not_of(u' ', ContextColor.size()), value.size()));
            add(item->GetName(), value.substr(0, value.find(u' ')));
        } else if (source.empty() || item->GetName() != source) {
            continue;
        } else if (const auto converted = ParseColorConvertedBitmap(value)) {
            add(source, converted->profile);
            add(source, converted->image);
        } else {
            add(source, value);
        }
    }
    return references;
}

} // namespace QV::XPS
