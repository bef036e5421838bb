// How packets describe properties that PDF/A doesn't know itself.
#pragma once

#include "metadata/Document.h"

#include <map>
#include <set>

namespace QV::XMP {

/// Archives want every part of a description. Texts that only people read are made up where they are missing; what has
/// no name describes nothing, and goes.
void CompleteDescriptions(CDocument& packet);

/// Layout programs write from which document a file once came. Archives know the namespace, but not this property.
void DescribeOriginalDocument(CDocument& packet);

/// Names by namespace.
using DescribedProperties = std::map<std::u16string, std::set<std::u16string, std::less<>>, std::less<>>;
DescribedProperties GetDescribedProperties(CDocument& packet);

} // namespace QV::XMP
