/*
 * Collects the boxes of parts into one box and moves the parts' objects to match. A group is made
 * at the end of a collection, its parts are made in GetChildren and then placed, and Finish closes
 * it with the background and returns the box for the next group outwards.
 */
#include "import/vector/mathml/Group.h"

namespace QV::SVG {

using namespace Content;

void SMathBox::Include(const SMathBox& other)
{
    left = std::min(left, other.left);
    right = std::max(right, other.right);
    top = std::min(top, other.top);
    bottom = std::max(bottom, other.bottom);
    // Room without ink has equal edges that would still stretch the ink: one at 0 would make -7 to
    // 0 of -7 to -2.
    if (other.HasInk()) IncludeInk(other.ink_top, other.ink_bottom);
}

void SMathBox::IncludeInk(double first, double last)
{
    // The first ink replaces the edges, since the 0 they start with isn't ink.
    const bool is_first = !HasInk();
    ink_top = is_first ? first : std::min(ink_top, first);
    ink_bottom = is_first ? last : std::max(ink_bottom, last);
}

SMathBox SMathBox::Moved(double dx, double dy) const
{
    return {object, left + dx, right + dx, top + dy, bottom + dy, ink_top + dy, ink_bottom + dy};
}

CMathMLConverter::CGroup::CGroup(Collection& collection)
    : group_(static_cast<IRichGroup&>(collection.CreateObject(collection.GetCount(), ObjectType::Group)))
{}

void CMathMLConverter::CGroup::Place(const SMathBox& box, double dx, double dy)
{
    // The shift comes after the object's own matrix, so it counts in the group's coordinates.
    if (box.object) box.object->SetMatrix(box.object->GetMatrix() * qv_matrix::Translation(dx, dy));
    const SMathBox placed = box.Moved(dx, dy);
    // The first box is taken as it is; joined with the empty one at 0, a box from 5 to 9 would
    // start at 0.
    if (has_box_)
        box_.Include(placed);
    else
        box_ = placed;
    has_box_ = true;
}

void CMathMLConverter::CGroup::Append(const SMathBox& box, double dy, bool right_to_left, double& pen)
{
    if (right_to_left) pen -= box.GetWidth();
    // Puts the left edge at the pen: a box from -3 to 1 with the pen at 10 moves by 13 and covers
    // 10 to 14.
    Place(box, pen - box.left, dy);
    if (!right_to_left) pen += box.GetWidth();
}

IRichVector& CMathMLConverter::CGroup::AddRectangle(std::uint32_t index, const qv_rect& rect, const CColorValue& color)
{
    IRichContent& content = GetChildren().GetContent();
    auto& shape = static_cast<IRichVector&>(GetChildren().CreateObject(index, ObjectType::Vector));
    IPath& path = content.CreatePath();
    path.AddRectangle(rect, true, true);
    shape.SetPath(path);
    shape.SetFillBrush(&content.CreateSolidBrush(color));
    return shape;
}

void CMathMLConverter::CGroup::AddBar(const qv_rect& bar, const CColorValue& color, const qv_matrix& matrix)
{
    AddRectangle(GetChildren().GetCount(), bar, color).SetMatrix(matrix);
    qv_rect box = bar;
    box.Transform(matrix);
    const double top = box.y, bottom = box.GetMaxY();
    // Without an object, because the bar already has its matrix; only the group's box grows.
    Place({nullptr, box.x, box.GetMaxX(), top, bottom, top, bottom}, 0, 0);
}

SMathBox CMathMLConverter::CGroup::Finish(const CMathContext& context)
{
    const qv_rect area(box_.left, box_.top, box_.GetWidth(), box_.bottom - box_.top);
    // Index 0 puts it before the parts, so they are painted over it.
    if (context.GetBackground() && !area.IsEmpty()) AddRectangle(0, area, *context.GetBackground());
    box_.object = &group_;
    return box_;
}

} // namespace QV::SVG
