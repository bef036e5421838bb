/*
 * Accepts a rendering intent that is absent or is one of the four standard names, compared
 * exactly, upper and lower case included.
 */
#include "pdf/core/PDFAContext.h"

namespace QV::PDF {

bool IsValidRenderingIntent(const IObject* intent)
{
    if (!intent) return true;
    if (intent->GetType() != ObjectType::Name) return false;
    const std::string_view name = static_cast<const IName*>(intent)->GetName();
    return name == "RelativeColorimetric" || name == "AbsoluteColorimetric" || name == "Saturation" ||
           name == "Perceptual";
}

} // namespace QV::PDF
