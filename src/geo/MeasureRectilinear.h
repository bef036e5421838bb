// Plans: the scale of a region of a page.
#pragma once

#include "geo/MeasureBase.h"

namespace QV::PDF {

class CMeasureRectilinear final : public CMeasureBase<IMeasureRectilinear> {
public:
    CMeasureRectilinear(IDictionary& measure, IMeasureBBox* owner) : CMeasureBase(measure, owner) {}

    MeasureType GetMeasureType() const override { return MeasureType::Rectilinear; }
    void CopyTo(IMeasure& target) const override;
    ISmartPtr<IMeasureProvider> CreateProvider() override;

    std::optional<std::u16string> GetRatio() const override;
    void SetRatio(std::u16string_view ratio) override;
    double GetCXY() const override;
    void SetCXY(double factor) override;
    bool GetOrigin(qv_point& origin) const override;
    void SetOrigin(const qv_point& origin) override;

    ISmartPtr<IMeasureFormatter> GetXFormats(bool create) override { return GetFormats("X", create); }
    ISmartPtr<IMeasureFormatter> GetYFormats(bool create) override { return GetFormats("Y", create); }
    ISmartPtr<IMeasureFormatter> GetDistanceFormats(bool create) override { return GetFormats("D", create); }
    ISmartPtr<IMeasureFormatter> GetAreaFormats(bool create) override { return GetFormats("A", create); }
    ISmartPtr<IMeasureFormatter> GetAngleFormats(bool create) override { return GetFormats("T", create); }
    ISmartPtr<IMeasureFormatter> GetSlopeFormats(bool create) override { return GetFormats("S", create); }

    /// The chain that a quantity is written in; null when the plan has none.
    ISmartPtr<IMeasureFormatter> GetFormatsOf(Quantity quantity);
    /// From points of the page to lengths in the first units of X and Y. For what mixes both axes `mixes_axes` makes
    /// their units one.
    qv_matrix GetMatrix(bool mixes_axes);

private:
    ISmartPtr<IMeasureFormatter> GetFormats(std::string_view key, bool create);
    std::optional<double> GetFirstFactor(std::string_view key);
};

} // namespace QV::PDF
