// A font for texts whose own one is lost.
#pragma once

#include "pdf/core/text/Font.h"

namespace QV::PDF {
class IDOMService;
}

namespace QV::PDF::Content {

/// Where the end of a file is lost, fonts often are, while the texts are still there. Most of them can be read with the
/// usual letters. One for each document, which never becomes a part of it.
ISmartPtr<IFontEx> GetStandInFont(IDOMService& service);

} // namespace QV::PDF::Content
