/*
 * Sums up what is drawn on a surface in two boxes, bringing each new one through the transform in
 * force before it is joined to the rest.
 */
#include "import/vector/svg/Surface.h"

namespace QV::PDF {

static void Add(std::optional<qv_rect>& sum, qv_rect box, const qv_matrix& matrix)
{
    box.Transform(matrix);
    if (sum)
        sum->UnionInPlace(box);
    else
        sum = box;
}

void CSurface::AddBox(const qv_rect& box)
{
    Add(box_, box, (*this)->GetTransform());
}

void CSurface::AddPainted(const qv_rect& box)
{
    Add(painted_, box, (*this)->GetTransform());
}

void CSurface::AddBoxes(const CSurface& shown)
{
    // The units in which the other surface began are taken as those in force here.
    if (shown.box_) AddBox(*shown.box_);
    if (shown.painted_) AddPainted(*shown.painted_);
}

const ISmartPtr<IXOFormEx>& CSurface::FinishIn(const qv_rect& box)
{
    GetForm()->SetBBox(box);
    return Finish();
}

} // namespace QV::PDF
