// What happens to pages and annotations of a PDF document in a viewer, told as their actions know it.
#pragma once

#include "pdf/annots/Annots.h"
#include "pdf/core/DocumentEx.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

/// See `ActionTrigger` for the triggers. Hosts who know them run the actions. Both answer whether the host has dealt
/// with it.
class CPDFEvents {
public:
    CPDFEvents(CCanvas& canvas, PDF::IDocumentEx& document) : canvas_(canvas), document_(document) {}

    bool RaisePageEvent(std::uint32_t trigger, std::int32_t page) const;
    bool RaiseAnnotEvent(std::uint32_t trigger, PDF::IAnnot& annotation) const;

private:
    CCanvas& canvas_;
    PDF::IDocumentEx& document_;
};

} // namespace QV::Viewer
