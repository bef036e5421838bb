// Where a packet says what its prefixes stand for.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::XMP {

/// Moves all declarations to the packet's descriptions, where the strict readers of archives look for them, and gives
/// the namespaces of PDF/A the only prefixes that these know. What has a prefix without a declaration goes. A
/// description that has it all right stays as it is.
void GatherDeclarations(XML::Node& rdf);

} // namespace QV::XMP
