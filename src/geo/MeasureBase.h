// What both types of measures have in common.
#pragma once

#include "geo/Measures.h"
#include "pdf/core/objects/ObjectStorage.h"

#include <initializer_list>
#include <span>
#include <vector>

namespace QV::PDF {

/// A dictionary, and whom it measures for. Nothing is kept here: a change taken back shows at once.
template<class I>
class CMeasureBase : public CRefCounter<I> {
public:
    IDictionary& GetObject() const { return *measure_; }
    bool GetOwnerBox(qv_rect& box) const
    {
        box = {};
        return place_ && place_->GetMeasureBBox(box);
    }
    qv_point GetOwnerDirection() const { return place_ ? place_->GetMeasureDirection() : qv_point(1, 1); }

protected:
    CMeasureBase(IDictionary& measure, IMeasureBBox* owner)
        : measure_(&measure),
          place_(owner),
          owner_(dynamic_cast<IRefObject*>(owner))
    {}

    /// The dictionary of a target of the same type.
    template<class Measure>
    static IDictionary& GetTarget(IMeasure& target)
    {
        const Measure* measure = QueryInterface<const Measure>(&target);
        if (!measure) ThrowError(Error::InvalidParam);
        return measure->GetObject();
    }

private:
    CObjectHandle<IDictionary> measure_;
    const IMeasureBBox* place_;
    ISmartPtr<IRefObject> owner_;
};

/// Copies numbers, names and texts, and lists of them; what else stands there stays behind.
void CopyValues(const IDictionary& source, IDictionary& target, std::initializer_list<std::string_view> keys);

double GetPathLength(std::span<const qv_point> points);

/// The points of a provider. Its class decides what is kept of them.
template<class I>
class CMeasurePoints : public CRefCounter<I> {
public:
    std::uint32_t GetCount() const override { return std::uint32_t(points_.size()); }
    qv_point GetPoint(std::uint32_t index) const override { return ToPage(points_[this->Check(index, GetCount())]); }
    void SetPoint(std::uint32_t index, const qv_point& point) override
    {
        this->Check(index, GetCount());
        points_[index] = FromPage(point);
    }
    void InsertPoint(std::uint32_t index, const qv_point& point) override
    {
        this->Check(index, GetCount() + 1);
        points_.insert(points_.begin() + index, FromPage(point));
    }
    void RemovePoint(std::uint32_t index) override { points_.erase(points_.begin() + this->Check(index, GetCount())); }
    void Clear() override { points_.clear(); }

protected:
    virtual qv_point FromPage(const qv_point& point) const { return point; }
    virtual qv_point ToPage(const qv_point& point) const { return point; }
    const std::vector<qv_point>& GetPoints() const { return points_; }

private:
    std::vector<qv_point> points_;
};

} // namespace QV::PDF
