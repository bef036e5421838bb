// The link under a point of a page.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"

#include <string>

namespace QV::Viewer {

enum class HotSpotType : std::uint32_t { Local = 1, External = 2 };

class IHotSpot : public IRefObject {
public:
    virtual HotSpotType GetHotSpotType() const = 0;
    /// The link annotation or element; it belongs to its page.
    virtual IRefObject* GetOwner() const = 0;
};

class IHotSpotExtLink : public IHotSpot {
public:
    virtual std::u16string GetTarget() const = 0;
};

class IHotSpotLocalLink : public IHotSpot {
public:
    /// The document that holds the destination; null for the document of the link itself.
    virtual ISmartPtr<IRefObject> GetSource() const = 0;
    /// The page index, -1 when unknown, and the point that the link shows.
    virtual std::int32_t GetDestination(qv_point& point) const = 0;
};

} // namespace QV::Viewer
