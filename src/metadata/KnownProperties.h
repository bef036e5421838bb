// The properties that archives know without a description.
#pragma once

#include "platform/xml/XmlDocument.h"

#include <functional>

namespace QV::XMP {

/// Takes out what a known namespace doesn't have in this part of the standard, and values of another kind than it says.
/// Namespaces that `is_described` tells of are passed over, and those that nobody knows.
void RemoveUnknownProperties(XML::Node& rdf, std::uint32_t part,
                             const std::function<bool(std::u16string_view uri)>& is_described);

} // namespace QV::XMP
