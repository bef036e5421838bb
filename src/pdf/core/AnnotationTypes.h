// The kinds of annotations as one bit each, for masks.
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

namespace AnnotationType {
constexpr std::uint32_t Text = 0x1;
constexpr std::uint32_t Link = 0x2;
constexpr std::uint32_t FreeText = 0x4;
constexpr std::uint32_t Line = 0x8;
constexpr std::uint32_t Square = 0x10;
constexpr std::uint32_t Circle = 0x20;
constexpr std::uint32_t Polygon = 0x40;
constexpr std::uint32_t PolyLine = 0x80;
constexpr std::uint32_t Highlight = 0x100;
constexpr std::uint32_t Underline = 0x200;
constexpr std::uint32_t Squiggly = 0x400;
constexpr std::uint32_t StrikeOut = 0x800;
constexpr std::uint32_t Caret = 0x1000;
constexpr std::uint32_t Stamp = 0x2000;
constexpr std::uint32_t Ink = 0x4000;
constexpr std::uint32_t Popup = 0x8000;
constexpr std::uint32_t FileAttachment = 0x10000;
constexpr std::uint32_t Sound = 0x20000;
constexpr std::uint32_t Movie = 0x40000;
constexpr std::uint32_t Screen = 0x80000;
constexpr std::uint32_t Widget = 0x100000;
constexpr std::uint32_t PrinterMark = 0x200000;
constexpr std::uint32_t TrapNet = 0x400000;
constexpr std::uint32_t Watermark = 0x800000;
constexpr std::uint32_t Artwork3D = 0x1000000;
constexpr std::uint32_t Redact = 0x2000000;
constexpr std::uint32_t Projection = 0x4000000;
constexpr std::uint32_t RichMedia = 0x8000000;
/// An answer to another annotation, whatever it is otherwise.
constexpr std::uint32_t Reply = 0x10000000;

constexpr std::uint32_t TextMarkup = Highlight | Underline | Squiggly | StrikeOut;
/// Kinds that may have a window for their text, and answers.
constexpr std::uint32_t Markup = Text | FreeText | Line | Square | Circle | Polygon | PolyLine | TextMarkup | Caret |
                                 Stamp | Ink | FileAttachment | Sound | Redact | Projection;
static_assert(Markup == 0x6037FFD);
} // namespace AnnotationType

/// What `IAnnot::GetFlags` holds.
namespace AnnotFlag {
constexpr std::int32_t Invisible = 0x01;
constexpr std::int32_t Hidden = 0x02;
constexpr std::int32_t Print = 0x04;
constexpr std::int32_t NoZoom = 0x08;
constexpr std::int32_t NoRotate = 0x10;
constexpr std::int32_t NoView = 0x20;
constexpr std::int32_t ReadOnly = 0x40;
constexpr std::int32_t ToggleNoView = 0x100;
} // namespace AnnotFlag

/// What of an annotation shows: as it lies there, while the mouse is down on it, or over it. For redactions the last
/// one is what stays on the page instead of the content.
enum class AppearanceKind : std::uint32_t { Normal = 0, Down = 1, Rollover = 2 };

/// 0 for a kind that isn't known.
std::uint32_t GetAnnotTypeBit(IDictionary& annotation);
/// The same, but the members of a group, such as the strike-out and the caret of a replaced word, are what their
/// "Subtype" says, though they answer the first one.
std::uint32_t GetShownTypeBit(IDictionary& annotation);
/// The same, but answers, too, are what their "Subtype" says.
std::uint32_t GetSubtypeBit(IDictionary& annotation);
/// As "Subtype" says it; empty for what is no single kind.
std::string_view GetAnnotTypeName(std::uint32_t type);

} // namespace QV::PDF
