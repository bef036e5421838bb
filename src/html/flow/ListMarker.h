// The numbers and bullets of lists.
#pragma once

#include <cstdint>
#include <string>

namespace QV::XHTML {

/// The marker of the next item, by the list-style-type of its style. Whatever the type, the counter moves on.
std::u16string BuildMarker(std::uint32_t list_style_type, std::int32_t& counter);

} // namespace QV::XHTML
