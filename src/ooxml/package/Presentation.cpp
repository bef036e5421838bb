/*
 * Collects the names of a presentation's sections from the extension list of its main part and
 * offers them by name or by index. The work is done once, in the constructor, and both lookups
 * only search the finished sections_. A package without a main part, or without the sections
 * extension, gives an empty list, so every index is then out of range.
 */
#include "ooxml/Markup.h"
#include "ooxml/package/PackageParts.h"

#include <set>

namespace QV::OOXML {

CPPointPresentation::CPPointPresentation(std::unique_ptr<OPC::Package> package) : CPackageInfo(std::move(package))
{
    constexpr std::u16string_view main_namespace = u"http://schemas.openxmlformats.org/presentationml/2006/main";
    constexpr std::u16string_view sections_namespace = u"http://schemas.microsoft.com/office/powerpoint/2010/main";
    constexpr std::u16string_view sections_extension = u"{521415D9-36F7-43E2-AB2F-B90AF26B5E84}";

    const ISmartPtr<OPC::XmlPart> main = GetMainPart();
    const XML::Node* root = main ? main->GetXmlDocument()->GetRoot() : nullptr;
    // A set gives each name once and in the order of its code units, not in that of the file:
    // "Beta", "Alpha", "Beta" become "Alpha", "Beta". A section without a name counts as one with
    // an empty name.
    std::set<std::u16string_view> names;
    for (const XML::Node& extension : CElements(FindChild(root, u"extLst", main_namespace))) {
        if (extension.GetLocalName() != u"ext" || GetAttribute(&extension, u"uri") != sections_extension) continue;
        for (const XML::Node& section : CElements(FindChild(&extension, u"sectionLst", sections_namespace)))
            if (section.GetLocalName() == u"section") names.insert(GetAttribute(&section, u"name").value_or(u""));
    }
    for (const std::u16string_view name : names) sections_.emplace_back(name);
}

const IPPointSection* CPPointPresentation::FindSection(std::u16string_view name) const
{
    for (const CPPointSection& section : sections_)
        if (section.GetName() == name) return &section;
    return nullptr;
}

const IPPointSection& CPPointPresentation::GetSection(std::uint32_t index) const
{
    if (index >= sections_.size()) ThrowError(Error::OutOfRange);
    return sections_[index];
}

} // namespace QV::OOXML
