#include "xps/package/PartNames.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "codecs/packages/OpcRelationships.h"
#include "platform/Log.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XPS {

bool IsSamePart(std::string_view one, std::string_view other)
{
    // Names of pages differ at their ends.
    return std::equal(one.rbegin(), one.rend(), other.rbegin(), other.rend(),
                      [](char left, char right) { return Ascii::ToLower(left) == Ascii::ToLower(right); });
}

std::u16string AddSlash(std::string_view name)
{
    return u"/" + FromUtf8(DropSlash(name));
}

std::u16string MakeRelativePath(std::string_view part_name, std::string_view folder)
{
    part_name = DropSlash(part_name), folder = DropSlash(folder);
    std::size_t common = 0;
    for (std::size_t place = 0; place < std::min(part_name.size(), folder.size()); ++place) {
        if (part_name[place] != folder[place]) break;
        if (folder[place] == '/') common = place + 1;
    }
    std::string path;
    for (const char character : folder.substr(common))
        if (character == '/') path += "../";
    return FromUtf8(path.append(part_name.substr(common)));
}

ISmartPtr<OPC::XmlPart> FindReadablePart(OPC::Package& parts, std::string_view source, std::u16string_view type)
{
    try {
        const ISmartPtr<OPC::RelsPart> relationships = parts.GetRelsPart(source, false);
        const std::string name = relationships ? relationships->GetPartByType(type) : std::string();
        const ISmartPtr<OPC::XmlPart> part = name.empty() ? nullptr : parts.OpenXmlPart(name);
        return part && part->GetXmlDocument()->GetRoot() ? part : nullptr;
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        Log::WriteLine(1, "XPS part can't be read: ", type);
        return nullptr;
    }
}

bool IsPartReferred(OPC::Package& parts, std::string_view part_name)
{
    std::vector<std::string> lists;
    parts.EnumParts([&](const std::string& name) {
        if (name.ends_with(".rels")) lists.push_back(name);
        return true;
    });
    return std::any_of(lists.begin(), lists.end(), [&](const std::string& list) {
        const ISmartPtr<OPC::RelsPart> relationships = parts.GetRelsPartByName(list, false);
        const std::vector<std::string> led_to = relationships ? relationships->ListParts() : std::vector<std::string>();
        return std::find(led_to.begin(), led_to.end(), part_name) != led_to.end();
    });
}

void RelativizeAttribute(XML::Node& element, std::u16string_view attribute, std::string_view folder)
{
    const std::u16string_view value = element.GetAttributeValue(attribute);
    if (value.starts_with(u'/')) element.SetAttribute(attribute, MakeRelativePath(ToUtf8(value), folder));
}

/// Namespaces may be declared anywhere, and with any prefix.
static void ConvertDeclarations(XML::Node& element, Format format)
{
    for (const XML::Attribute* item = element.GetFirstAttribute(); item; item = item->GetNextAttribute())
        for (const Word word : {Word::Markup, Word::ResourceKey})
            if (item->GetName().starts_with(u"xmlns") && item->GetValue() == GetOtherNamespace(format, word))
                element.SetAttribute(std::u16string(item->GetName()), GetNamespace(format, word));
}

void ConvertRoot(XML::Node& root, Format format)
{
    if (!root.HasPrefix()) root.SetAttribute(u"xmlns", GetNamespace(format, Word::Markup));
    ConvertDeclarations(root, format);
}

void FixupMarkupForFormat(XML::Node& element, std::string_view folder, Format format)
{
    for (XML::Node* node = XML::GetNextNode(element, &element); node; node = XML::GetNextNode(*node, &element)) {
        const std::u16string_view name = node->GetLocalName();
        if (format == Format::OpenXPS && name == u"ImageBrush") RelativizeAttribute(*node, u"ImageSource", folder);
        if (format == Format::OpenXPS && name == u"Glyphs") RelativizeAttribute(*node, u"FontUri", folder);
        ConvertDeclarations(*node, format);
    }
}

void ConvertMarkup(XML::Node& root, std::string_view folder, Format format)
{
    ConvertRoot(root, format);
    FixupMarkupForFormat(root, folder, format);
}

} // namespace QV::XPS
