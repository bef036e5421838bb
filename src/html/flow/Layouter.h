// What the boxes and lines of a page tell the layout that puts them there.
#pragma once

#include "base/Geometry.h"
#include "content/Paint.h"

#include <string_view>

namespace QV::XHTML {

/// The one layout that is going on. Places are on the page, or the column, that is being filled.
class ILayouter {
public:
    /// `link` as the source has it.
    virtual void AddLink(const qv_rect& area, std::u16string_view link) = 0;
    /// Links of the source lead to this place by the name.
    virtual void AddAnchor(const qv_point& place, std::u16string_view name) = 0;
    /// Whether the page holds something already, so that what doesn't fit may go to the next one.
    virtual bool PageHasContent() const = 0;
    virtual void SetPageHasContent() = 0;
    /// Of runs that were added to the page, which stay in memory with it.
    virtual void CountRuns(std::size_t count) = 0;
    /// For backgrounds; null for what can't be had, and for drawings.
    virtual ISmartPtr<Content::ISharedBitmap> GetPicture(std::u16string_view address) = 0;

protected:
    ~ILayouter() = default;
};

} // namespace QV::XHTML
