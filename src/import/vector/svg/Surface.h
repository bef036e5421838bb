// One form of a drawing while it is drawn.
#pragma once

#include "pdf/content/xoforms/FormDrawing.h"

namespace QV::PDF {

/// The whole drawing, or what has a surface of its own: masks and what they hide, markers, cells of patterns. Knows
/// what is drawn on it.
class CSurface : public CFormDrawing {
public:
    explicit CSurface(IDOMService& document) : CFormDrawing(document), document_(document) {}

    IDOMService& GetDocument() const { return document_; }

    /// Notes a shape, without its stroke, in the units in force.
    void AddBox(const qv_rect& box);
    /// Notes what is covered, strokes and markers too.
    void AddPainted(const qv_rect& box);
    /// Notes what another surface shows here.
    void AddBoxes(const CSurface& shown);
    /// These are in the units with which the surface began. Nothing for an empty surface.
    const std::optional<qv_rect>& GetBox() const { return box_; }
    const std::optional<qv_rect>& GetPaintedBox() const { return painted_; }

    /// The form, which shows what lies in this box.
    const ISmartPtr<IXOFormEx>& FinishIn(const qv_rect& box);

private:
    IDOMService& document_;
    std::optional<qv_rect> box_, painted_;
};

} // namespace QV::PDF
