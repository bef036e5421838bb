// Coordinate systems in dictionaries of their own making, entry by entry.
#pragma once

#include "geo/MapFrames.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::OGC {

/// What a dictionary describes; a set of these in the table of entries.
namespace GeoPart {
constexpr std::uint32_t System = 1, Datum = 2, Ellipsoid = 4, Shift = 8;
}

class CGeoDescription final : public CRefCounter<IGeoDescription> {
public:
    CGeoDescription(PDF::IDictionary* dictionary, std::uint32_t part) : dictionary_(dictionary), part_(part) {}

    std::optional<std::u16string> GetText(GeoEntry entry) const override;
    void SetText(GeoEntry entry, std::u16string_view text) override;
    double GetNumber(GeoEntry entry) const override;
    void SetNumber(GeoEntry entry, double value) override;
    ISmartPtr<IGeoDescription> GetPart(GeoEntry entry, bool create) override;

private:
    PDF::CObjectHandle<PDF::IDictionary> dictionary_;
    std::uint32_t part_;
};

} // namespace QV::OGC
