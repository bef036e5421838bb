#include "pdf/core/AnnotationTypes.h"

namespace QV::PDF {

std::uint32_t GetAnnotTypeBit(IDictionary& annotation)
{
    static constexpr std::string_view names[] = {
        "Text",        "Link",      "FreeText",       "Line",     "Square",    "Circle",     "Polygon",
        "PolyLine",    "Highlight", "Underline",      "Squiggly", "StrikeOut", "Caret",      "Stamp",
        "Ink",         "Popup",     "FileAttachment", "Sound",    "Movie",     "Screen",     "Widget",
        "PrinterMark", "TrapNet",   "Watermark",      "3D",       "Redact",    "Projection", "RichMedia"};
    if (annotation.GetDictionary("IRT")) return AnnotationType::Reply;
    const auto* found = std::find(std::begin(names), std::end(names), annotation.GetNameValue("Subtype"));
    return found == std::end(names) ? 0 : 1u << (found - names);
}

} // namespace QV::PDF
