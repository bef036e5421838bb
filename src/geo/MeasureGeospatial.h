// Maps: the places of a region of a page.
#pragma once

#include "geo/Maps.h"
#include "geo/MeasureBase.h"

namespace QV::PDF {

class CMeasureGeospatial final : public CMeasureBase<IMeasureGeospatial> {
public:
    CMeasureGeospatial(IDictionary& measure, IMeasureBBox* owner) : CMeasureBase(measure, owner) {}

    MeasureType GetMeasureType() const override { return MeasureType::Geospatial; }
    void CopyTo(IMeasure& target) const override;
    ISmartPtr<IMeasureProvider> CreateProvider() override;

    ISmartPtr<IPointsView> GetBounds() override;
    ISmartPtr<IGeoPoints> GetGeoPoints() override;
    LinearUnit GetLinearUnit() const override { return LinearUnit(GetUnit(0)); }
    void SetLinearUnit(LinearUnit unit) override { SetUnit(0, std::uint32_t(unit)); }
    AreaUnit GetAreaUnit() const override { return AreaUnit(GetUnit(1)); }
    void SetAreaUnit(AreaUnit unit) override { SetUnit(1, std::uint32_t(unit)); }
    AngularUnit GetAngularUnit() const override { return AngularUnit(GetUnit(2)); }
    void SetAngularUnit(AngularUnit unit) override { SetUnit(2, std::uint32_t(unit)); }
    ISmartPtr<IGeoCoordSystem> GetGCS(bool create, bool is_projected) override
    {
        return GetSystem("GCS", create, is_projected);
    }
    ISmartPtr<IGeoCoordSystem> GetDCS(bool create, bool is_projected) override
    {
        return GetSystem("DCS", create, is_projected);
    }

    /// A point of the file as a part of the region's width and height, from the lower left corner.
    qv_point CountFromLowerLeft(const qv_point& point) const
    {
        const qv_point direction = GetOwnerDirection();
        return {direction.x < 0 ? 1 - point.x : point.x, direction.y < 0 ? 1 - point.y : point.y};
    }
    /// What one metre, square metre or degree is in the unit asked for: 0, 1 and 2.
    double GetUnitFactor(std::uint32_t place) const;

private:
    std::uint32_t GetUnit(std::uint32_t place) const;
    void SetUnit(std::uint32_t place, std::uint32_t unit);
    ISmartPtr<IGeoCoordSystem> GetSystem(std::string_view key, bool create, bool is_projected);
};

} // namespace QV::PDF
