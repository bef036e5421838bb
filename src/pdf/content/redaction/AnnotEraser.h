// Takes everything in an area out of the annotations of a page, for good.
#pragma once

#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/content/redaction/AreaEraser.h"

namespace QV::PDF::Content {

/// As `CAreaEraser`, which it works with: first examine, then erase.
///
/// An annotation that lies in the area goes. One that loses a part of what it shows keeps the rest, but not its texts,
/// which say the same once more. Shapes without an appearance get one, since viewers would draw them as a whole again.
class CAnnotEraser {
public:
    CAnnotEraser(IDictionary& page, CAreaEraser& eraser) : page_(page), eraser_(eraser) {}

    void Examine(IDictionary& annotation, const qv_rect& page_box, std::int32_t page_rotation);
    /// Before the other one erases: other pages may show the same annotations.
    void TakeOwnAnnotations();
    /// After the other one has erased.
    void Erase();

private:
    bool CutsAppearances(IDictionary& annotation, const qv_rect& page_box, std::int32_t page_rotation);
    bool CutsAppearance(const CAnnotInfo& info, const SAppearance& appearance, std::int32_t page_rotation);
    void StoreDrawn(IDictionary& annotation) const;

    IDictionary& page_;
    CAreaEraser& eraser_;
    AnnotSet covered_, cut_;
    struct SDrawn {
        IObject* appearance;
        qv_rect rect;
    };
    /// What shapes without an appearance show, if it is cut.
    std::map<const IDictionary*, SDrawn> drawn_;
};

} // namespace QV::PDF::Content
