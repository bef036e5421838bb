// Elements whatever prefix they are written with: most packages have none, but all may choose one.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::XPS {

/// The first child of a local name; null when there is none.
XML::Node* FindElement(const XML::Node& parent, std::u16string_view local_name);
/// What a new element of that name is called inside of `parent`, so that it belongs to the same namespace.
std::u16string GetNameIn(const XML::Node& parent, std::u16string_view local_name);

} // namespace QV::XPS
