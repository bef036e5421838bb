// The kinds of annotations as one bit each, for masks.
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

namespace AnnotationType {
constexpr std::uint32_t Link = 0x2;
constexpr std::uint32_t Highlight = 0x100;
constexpr std::uint32_t Popup = 0x8000;
constexpr std::uint32_t Widget = 0x100000;
constexpr std::uint32_t Redact = 0x2000000;
/// An answer to another annotation, whatever it is otherwise.
constexpr std::uint32_t Reply = 0x10000000;
} // namespace AnnotationType

/// 0 for a kind that isn't known.
std::uint32_t GetAnnotTypeBit(IDictionary& annotation);
/// As "Subtype" says it; empty for what is no single kind.
std::string_view GetAnnotTypeName(std::uint32_t type);

} // namespace QV::PDF
