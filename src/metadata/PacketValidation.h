// Holds packets of metadata against the schemas of the resource pack.
#pragma once

#include "metadata/XMPDocument.h"

namespace QV::XMP {

/// What is wrong stands in the log. Properties that no schema knows are left alone. False too when there is no
/// validator.
bool IsValidPacket(std::string_view text, Validation rules);

} // namespace QV::XMP
