// What two packets of metadata say, whoever wrote them.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::XMP {

/// Of two elements rdf:RDF, without what every save renews: who saved the file, when, and which instance it is. False
/// for what is nested deeper than properties ever are.
bool SayTheSame(const XML::Node& rdf, const XML::Node& other_rdf);

} // namespace QV::XMP
