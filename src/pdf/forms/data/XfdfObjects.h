// What comments in XFDF bring along: pictures of stamps, attached files, spoken words.
#pragma once

#include "pdf/core/objects/ObjectStorage.h"
#include "platform/xml/XmlDocument.h"

namespace QV::PDF {

/// The appearance of a stamp, unless it can't be written.
void WriteXfdfAppearance(IDictionary& annotation, XML::Node& element);
void ReadXfdfAppearance(const XML::Node& element, IDictionary& annotation);

void WriteXfdfFile(IDictionary& annotation, XML::Node& element);
void ReadXfdfFile(const XML::Node& element, IDictionary& annotation);

void WriteXfdfSound(IDictionary& annotation, XML::Node& element, bool with_data);
void ReadXfdfSound(const XML::Node& element, IDictionary& annotation);

} // namespace QV::PDF
