// The XML that books consist of, as their makers wrote it.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::XHTML {

/// Many programs join the texts of books without a look at them. What is no XML is mended and read once more, see
/// `XmlMender.h`. `options`: see `XML::LoadOption`. Code 0x4005 for what has no element at all.
XML::DocumentPtr LoadBookXml(IStream& stream, std::uint8_t options);

} // namespace QV::XHTML
