// Regions of pages in which lengths are measured.
#pragma once

#include "geo/Measures.h"
#include "pdf/core/objects/DocObject.h"

namespace QV::PDF {

class CMeasureViewport final : public CDocObjectT<IMeasureViewport> {
public:
    explicit CMeasureViewport(IDictionary* dictionary) : CDocObjectT(dictionary) {}

    std::optional<std::u16string> GetName() const override;
    void SetName(std::u16string_view name) override;
    bool GetMeasureBBox(qv_rect& box) const override;
    qv_point GetMeasureDirection() const override;
    void SetBBox(const qv_rect& box) override;
    ISmartPtr<IMeasure> GetMeasure(bool create, MeasureType type) override
    {
        return GetMeasureOf(GetObject(), this, create, type);
    }
};

} // namespace QV::PDF
