#include "geo/Viewports.h"

#include "pdf/content/Page.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

static constexpr CTextEntry Name{"Name"};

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

/// Damaged files list one twice.
static std::vector<IDictionary*> ListViewports(IDictionary& page)
{
    std::vector<IDictionary*> viewports;
    IArray* list = GetOwn<IArray>(page, "VP");
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
        IDictionary* viewport = GetOwn<IDictionary>(*list, index);
        if (viewport && std::ranges::find(viewports, viewport) == viewports.end()) viewports.push_back(viewport);
    }
    return viewports;
}

/// Behind this one, or the first one. Code 0x4007 for a viewport of another page.
ISmartPtr<IMeasureViewport> CPage::GetViewports(const IMeasureViewport* previous)
{
    const std::vector<IDictionary*> viewports = ListViewports(GetObject());
    auto next = viewports.begin();
    if (previous) {
        next = std::ranges::find(viewports, &GetDictionaryOf(*previous, GetObject()));
        if (next++ == viewports.end()) ThrowError(Error::InvalidParam);
    }
    return next == viewports.end() ? nullptr : GetWrapper<IMeasureViewport, CMeasureViewport>(*next);
}

ISmartPtr<IMeasureViewport> CPage::AddViewport()
{
    IDictionary* viewport = GetFactory().MakeDictionary();
    NoteOwnPart(*viewport);
    EnsureOwnArray(GetObject(), "VP").Add(GetFactory().MakeReference(viewport));
    return GetWrapper<IMeasureViewport, CMeasureViewport>(viewport);
}

void CPage::RemoveViewport(const IMeasureViewport* viewport)
{
    if (!viewport) {
        GetObject().Remove("VP");
        return;
    }
    const IDictionary& removed = GetDictionaryOf(*viewport, GetObject());
    if (!std::ranges::count(ListViewports(GetObject()), &removed)) ThrowError(Error::InvalidParam);
    IArray* list = GetOwn<IArray>(GetObject(), "VP");
    for (std::uint32_t index = list->GetCount(); index-- > 0;)
        if (GetOwn<IDictionary>(*list, index) == &removed) list->Remove(index);
    if (!list->GetCount()) GetObject().Remove("VP");
}

} // namespace QV::PDF
