/*
 * Works out how a page is shown from entries that it may inherit from its parents in the page
 * tree. GetBoxRect gives the visible part, and the display size and matrix combine it with the
 * rotation and the user unit.
 */
#include "pdf/content/Page.h"

#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

ISmartPtr<IPageEx> CPage::FromObject(IDictionary* dictionary)
{
    return GetWrapper<IPageEx, CPage>(dictionary);
}

qv_rect CPage::GetMediaBox() const
{
    return ArrayToRect(GetInherited<IArray>(&GetObject(), "MediaBox"));
}

qv_rect CPage::GetCropBox() const
{
    return ArrayToRect(GetInherited<IArray>(&GetObject(), "CropBox"));
}

qv_rect CPage::GetBoxRect() const
{
    qv_rect media = GetMediaBox();
    // A page without a size is shown as a letter, as everywhere.
    if (media.IsEmpty()) media = {0, 0, 612, 792};
    qv_rect crop = GetCropBox();
    if (crop.IsEmpty()) return media;
    // What reaches beyond the media box is cut off; a crop box entirely outside it is ignored.
    crop.Intersect(media);
    return crop.IsEmpty() ? media : crop;
}

std::int32_t CPage::GetRotate() const
{
    const INumeric* rotation = GetInherited<INumeric>(&GetObject(), "Rotate");
    if (!rotation) return 0;
    const std::int32_t degrees = rotation->GetInteger() % 360;
    // Gives 0, 90, 180 or 270: -90 becomes 270, and 100 becomes 90.
    return (degrees < 0 ? degrees + 360 : degrees) / 90 * 90;
}

double CPage::GetUserUnit() const
{
    const INumeric* unit = GetInherited<INumeric>(&GetObject(), "UserUnit");
    return unit && unit->GetValue() > 0 ? unit->GetValue() : 1;
}

qv_size CPage::GetDisplaySize() const
{
    const qv_rect box = GetBoxRect();
    const double unit = GetUserUnit();
    const bool is_upright = GetRotate() % 180 == 0;
    return is_upright ? qv_size(box.width * unit, box.height * unit) : qv_size(box.height * unit, box.width * unit);
}

qv_matrix CPage::GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y, double dots_per_inch) const
{
    const qv_rect box = GetBoxRect();
    const double scale = dots_per_inch / 72 * GetUserUnit() * zoom;
    // Moves the corner of the box to the origin and turns y downwards, so the page now lies above
    // 0, from -height to 0. Each case below brings it back to positive coordinates.
    qv_matrix matrix = qv_matrix::Translation(-box.x, -box.y) * qv_matrix::Scaling(scale, -scale);
    // Exact quarter turns: cosines of 90 degrees are not quite 0.
    const double width = box.width * scale, height = box.height * scale;
    switch (((GetRotate() + rotation) % 360 + 360) % 360) {
    case 90: matrix *= {0, 1, -1, 0, 0, 0}; break;
    case 180: matrix *= {-1, 0, 0, -1, width, 0}; break;
    case 270: matrix *= {0, -1, 1, 0, height, width}; break;
    default: matrix *= qv_matrix::Translation(0, height);
    }
    return matrix * qv_matrix::Translation(x, y);
}

IDictionary* CPage::GetResourceDictionary()
{
    // Comes before the lookup, so that changes it makes to the resources are seen.
    CommitRichContent();
    return GetInherited<IDictionary>(&GetObject(), "Resources");
}

} // namespace QV::PDF
