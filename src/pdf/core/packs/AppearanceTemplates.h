// Ready-made appearances of icons and stamps.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <string_view>

namespace QV::PDF {

/// Icons from 2 to 30 lie in the main pack, stamps from 31 to 48 in one pack for each language.
constexpr std::int32_t FirstStamp = 31;

/// The entry of an icon in its pack; empty for other numbers.
std::u16string_view AppearanceTemplatePath(std::int32_t icon);

/// A template goes into other documents as it is: false when it holds references, which would lead astray there.
bool HasNoReferences(IObject& object);

} // namespace QV::PDF
