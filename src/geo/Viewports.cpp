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

void CMeasureViewport::SetBBox(const qv_rect& box)
{
    if (box.width == 0 || box.height == 0) ThrowError(Error::InvalidParam);
    GetObject().Set("BBox", RectToArray(GetFactory(), box));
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
