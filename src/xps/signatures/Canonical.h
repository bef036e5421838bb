// The one form of XML that signatures are made over, whatever quotation marks and blanks a file has.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::XPS {

/// Canonical XML 1.0 of an element as a part of its document. The document must have been read with its white space.
std::string Canonicalize(const XML::Node& element, bool with_comments = false);

} // namespace QV::XPS
