// The links of a page, for viewers.
#pragma once

#include "pdf/content/PagesEx.h"
#include "platform/documents/HotSpot.h"

namespace QV::PDF {

class CDocProps;

/// The uppermost link at a point of the page as it is shown at 72 dots per inch, or the next one below `previous`. Null
/// where there is none, and for a link that leads nowhere.
ISmartPtr<Viewer::IHotSpot> FindLink(CDocProps& properties, IPageEx& page, qv_point point,
                                     const Viewer::IHotSpot* previous, const ISmartPtr<IRefObject>& document);

} // namespace QV::PDF
