// Structures as items of lists: resource events, and the descriptions that PDF/A asks for.
#pragma once

#include "metadata/Schemes.h"
#include "platform/xml/XmlDocument.h"

namespace QV::XMP {

/// Over the element that holds it. Only a custom structure has a namespace of its own; null for other types.
ISmartPtr<IScheme> MakeStructure(XML::Node& element, SchemeType type, std::u16string_view uri = {});

} // namespace QV::XMP
