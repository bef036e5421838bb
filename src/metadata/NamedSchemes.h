// The schemes and structures that the library knows by name, and those for all others.
#pragma once

#include "metadata/Schemes.h"
#include "platform/xml/XmlDocument.h"

#include <map>

namespace QV::XMP {

/// Whether a namespace has a scheme or a structure of its own, or is left to other programs.
bool IsKnownNamespace(std::u16string_view uri);
/// Empty for those that the library doesn't know.
std::u16string_view GetUsualPrefix(std::u16string_view uri);
/// Over the packet's rdf:RDF; null for what is no scheme with a name.
ISmartPtr<IScheme> MakeScheme(XML::Node& rdf, SchemeType type);
ISmartPtr<ICustomScheme> MakeCustomScheme(XML::Node& rdf, std::u16string_view uri);
/// Over the element that holds it. Only a custom structure has a namespace of its own; null for other types.
ISmartPtr<IScheme> MakeStructure(XML::Node& element, SchemeType type, std::u16string_view uri = {});

/// Like setting the properties of `IPDFExtScheme` one after the other, but in one pass.
void SetInfoProperties(XML::Node& rdf, const std::map<std::u16string, OptionalText>& properties);

} // namespace QV::XMP
