// Stands here until src/fonts has the font object.
#include "pdf/core/Font.h"

namespace QV::PDF {

ISmartPtr<IFontEx> IFontEx::FromObject(IDictionary*)
{
    return nullptr;
}

} // namespace QV::PDF
