// The one form of XML that signatures are made over, whatever quotation marks and blanks a file has.
#pragma once

#include "codecs/packages/OpcPackage.h"

namespace QV::XPS {

/// Canonical XML 1.0 of an element as a part of its document. The document must have been read with its white space.
std::string Canonicalize(const XML::Node& element, bool with_comments = false);
/// The same of all that a document holds.
std::string CanonicalizeDocument(XML::Document& document, bool with_comments);

/// A part as canonical XML needs it: with its white space and comments. Code 0x4005 for what is no markup.
XML::DocumentPtr ReadExactly(const OPC::Part& part);

} // namespace QV::XPS
