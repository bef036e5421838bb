// The properties that archives know without a description.
#pragma once

#include "metadata/SchemaDescriptions.h"

namespace QV::XMP {

/// Takes out properties that are there twice, and what a namespace doesn't have in this part of the standard, or not by
/// the packet's own description, and values of another kind than known namespaces say. Those that nobody knows are
/// passed over. What stays gets the languages that its texts lack.
void KeepKnownProperties(XML::Node& rdf, std::uint32_t part, const DescribedProperties& described);

} // namespace QV::XMP
