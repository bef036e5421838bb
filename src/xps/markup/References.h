// The parts that markup names.
#pragma once

#include "platform/xml/XmlDocument.h"

#include <string>
#include <vector>

namespace QV::XPS {

/// Begins a colour whose profile is a part.
constexpr std::u16string_view ContextColor = u"ContextColor";

struct SReference {
    std::u16string attribute;
    /// As it is written there, from the folder of the part that says it.
    std::u16string name;
};

/// Fonts, pictures, profiles and dictionaries that an element itself needs. Relationships may name others, or fewer.
std::vector<SReference> ListReferences(const XML::Node& element);

} // namespace QV::XPS
