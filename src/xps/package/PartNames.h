// Names of parts, and how markup refers to them.
//
// Packages store names without "/" in front; folders end with "/".
#pragma once

#include "codecs/packages/OpcPackage.h"
#include "xps/package/Vocabulary.h"

#include <string>
#include <string_view>

namespace QV::XPS {

inline std::string_view DropSlash(std::string_view name)
{
    return name.starts_with('/') ? name.substr(1) : name;
}
/// The case of letters doesn't count.
bool IsSamePart(std::string_view one, std::string_view other);
/// As markup names a part from everywhere.
std::u16string AddSlash(std::string_view name);
/// Of the part that lies there; empty at the root.
inline std::string_view GetFolder(std::string_view part_name)
{
    part_name = DropSlash(part_name);
    return part_name.substr(0, part_name.rfind('/') + 1);
}
/// How a part in that folder names another one: "../Resources/a.png".
std::u16string MakeRelativePath(std::string_view part_name, std::string_view folder);

/// The part that a relationship of this type leads to. Null when there is none, or what is there can't be read: for
/// what pages show just as well without.
ISmartPtr<OPC::XmlPart> FindReadablePart(OPC::Package& parts, std::string_view source, std::u16string_view type);

/// Whether any relationship leads to a part.
bool IsPartReferred(OPC::Package& parts, std::string_view part_name);

/// Makes a name relative that counts from the root.
void RelativizeAttribute(XML::Node& element, std::u16string_view attribute, std::string_view folder);
/// Says in which family of the format the elements of a part are.
void ConvertRoot(XML::Node& root, Format format);
/// Mends what the two families write otherwise, in all that lies below an element of a part in that folder.
void FixupMarkupForFormat(XML::Node& element, std::string_view folder, Format format);
/// The same for the root of a page or dictionary, with all that it holds.
void ConvertMarkup(XML::Node& root, std::string_view folder, Format format);

} // namespace QV::XPS
