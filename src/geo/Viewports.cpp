#include "geo/Viewports.h"

#include "pdf/content/Page.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

static constexpr CTextEntry Name{"Name"};
static constexpr CListEntry<IMeasureViewport, CMeasureViewport> Viewports{"VP"};

std::optional<std::u16string> CMeasureViewport::GetName() const
{
    return Name.Get(&GetObject());
}

void CMeasureViewport::SetName(std::u16string_view name)
{
    Name.Write(GetObject(), name);
}

bool CMeasureViewport::GetMeasureBBox(qv_rect& box) const
{
    IArray* corners = GetObject().GetArray("BBox");
    box = ArrayToRect(corners);
    return corners != nullptr;
}

/// The order of the corners says it.
qv_point CMeasureViewport::GetMeasureDirection() const
{
    IArray* numbers = GetObject().GetArray("BBox");
    if (!numbers || numbers->GetCount() < 4) return {1, 1};
    const std::vector<qv_point> corners = ArrayToPoints(numbers);
    return {corners[1].x < corners[0].x ? -1.0 : 1.0, corners[1].y < corners[0].y ? -1.0 : 1.0};
}

void CMeasureViewport::SetBBox(const qv_rect& box)
{
    if (box.width == 0 || box.height == 0) ThrowError(Error::InvalidParam);
    qv_point first = box.GetOrigin(), last(box.GetMaxX(), box.GetMaxY());
    const qv_point direction = GetMeasureDirection();
    if (box.width > 0 && direction.x < 0) std::swap(first.x, last.x);
    if (box.height > 0 && direction.y < 0) std::swap(first.y, last.y);
    GetObject().Set("BBox", MakeNumberArray(GetFactory(), std::array{first.x, first.y, last.x, last.y}));
}

/// Code 0x4007 for a viewport of another page.
static IDictionary& GetViewportOf(IDictionary& page, const IMeasureViewport& viewport)
{
    IDictionary& dictionary = GetDictionaryOf(viewport, page);
    if (Viewports.Find(&page, dictionary) < 0) ThrowError(Error::InvalidParam);
    return dictionary;
}

ISmartPtr<IMeasureViewport> CPage::GetViewports(const IMeasureViewport* previous)
{
    return Viewports.GetNext(&GetObject(), previous ? &GetDictionaryOf(*previous, GetObject()) : nullptr);
}

ISmartPtr<IMeasureViewport> CPage::AddViewport()
{
    return Viewports.Add(GetObject(), *GetFactory().MakeDictionary());
}

void CPage::RemoveViewport(const IMeasureViewport* viewport)
{
    if (viewport)
        Viewports.Remove(GetObject(), GetViewportOf(GetObject(), *viewport));
    else
        GetObject().Remove("VP");
}

} // namespace QV::PDF
