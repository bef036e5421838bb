// The XML that books consist of, as their makers wrote it.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::XHTML {

/// Many programs join the texts of books without a look at them. What is no XML because of single signs (a bare "&" or
/// "<", control characters, wrong bytes, blanks in front) is read once more without these. `options`: see
/// `XML::LoadOption`. Code 0x4005 for all else that is wrong.
XML::DocumentPtr LoadBookXml(IStream& stream, std::uint8_t options);

} // namespace QV::XHTML
