/*
 * Turns an annotation's "Subtype" into a single bit and back. Both directions share one table,
 * whose order must match the constants in the header.
 */
#include "pdf/core/AnnotationTypes.h"

#include <bit>

namespace QV::PDF {

// The index is the bit number: "Caret" stands at 12, and 1u << 12 is 0x1000.
static constexpr std::string_view Names[] = {
    "Text",        "Link",      "FreeText",       "Line",     "Square",    "Circle",     "Polygon",
    "PolyLine",    "Highlight", "Underline",      "Squiggly", "StrikeOut", "Caret",      "Stamp",
    "Ink",         "Popup",     "FileAttachment", "Sound",    "Movie",     "Screen",     "Widget",
    "PrinterMark", "TrapNet",   "Watermark",      "3D",       "Redact",    "Projection", "RichMedia"};

std::uint32_t GetSubtypeBit(IDictionary& annotation)
{
    const auto* found = std::find(std::begin(Names), std::end(Names), annotation.GetNameValue("Subtype"));
    return found == std::end(Names) ? 0 : 1u << (found - Names);
}

std::uint32_t GetAnnotTypeBit(IDictionary& annotation)
{
    return annotation.GetDictionary("IRT") ? AnnotationType::Reply : GetSubtypeBit(annotation);
}

std::uint32_t GetShownTypeBit(IDictionary& annotation)
{
    // A group member that has "IRT" would otherwise come out as Reply.
    return annotation.GetNameValue("RT") == "Group" ? GetSubtypeBit(annotation) : GetAnnotTypeBit(annotation);
}

std::string_view GetAnnotTypeName(std::uint32_t type)
{
    const unsigned index = unsigned(std::countr_zero(type));
    // Turns away 0 and masks of several bits. Reply has index 28, just past the 28 names, so it is
    // empty, too.
    return std::has_single_bit(type) && index < std::size(Names) ? Names[index] : std::string_view();
}

} // namespace QV::PDF
