// Holds packets of metadata against the schemas of the resource pack.
#pragma once

#include "metadata/XMPDocument.h"
#include "platform/xml/XmlDocument.h"

namespace QV::XMP {

/// What is wrong stands in the log. Properties that no schema knows are left alone. False too when there is no
/// validator. `text` is the packet as it is written.
bool IsValidPacket(const XML::Node& packet, std::string_view text, Validation rules);

} // namespace QV::XMP
