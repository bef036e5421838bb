#pragma once

#include "xps/Package.h"
#include "xps/signatures/SignatureMarkup.h"

namespace QV::XPS {

/// Whether all that the signature lists is as it was signed, and all that pages show is listed; never so for a file
/// with two entries of one name. Who signed the list is another question. Flush the package's parts before.
bool VerifySignedParts(CPackage& package, const CSignatureMarkup& signature);

} // namespace QV::XPS
