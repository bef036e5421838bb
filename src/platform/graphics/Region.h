// Areas made of boxes that may be turned, such as lines of text.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"
#include "platform/Kinds.h"

namespace QV::Graphics {

/// The union of quadrilaterals, which may overlap. Points on an edge count as inside.
class IRegion : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4003 for an index that isn't there.
    virtual qv_quad GetQuad(std::uint32_t index) const = 0;
    virtual void AddQuad(const qv_quad& quad) = 0;
    /// All zero for an empty region.
    virtual qv_rect GetBounds() const = 0;
    /// The first quadrilateral that contains the point, or -1.
    virtual std::int32_t HitTest(double x, double y) const = 0;
    virtual bool Contains(double x, double y) const = 0;
    /// A copy, mapped through a matrix unless that is null. With `compact` boxes without height are left out and
    /// neighbours on one line merged.
    virtual ISmartPtr<IRegion> Clone(const qv_matrix* matrix, bool compact) const = 0;
    /// For reading and changing in place.
    virtual qv_quad_list& GetQuads() = 0;
    virtual const qv_quad_list& GetQuads() const = 0;
    virtual bool IntersectsRect(const qv_rect& rect) const = 0;
    virtual bool IntersectsQuad(const qv_quad& quad) const = 0;
    virtual void AddRegion(const IRegion& other) = 0;
    /// Joins neighbours on one line, see `MergeQuads`.
    virtual void Merge(double gap) = 0;
};

using RegionPtr = ISmartPtr<IRegion>;

class CRegion final : public CRefCounter<IRegion> {
public:
    CRegion() = default;
    explicit CRegion(qv_quad_list quads) : quads_(std::move(quads)) {}

    std::uint32_t GetKind() const override { return KindRegion; }
    std::uint32_t GetCount() const override { return std::uint32_t(quads_.size()); }
    qv_quad GetQuad(std::uint32_t index) const override;
    void AddQuad(const qv_quad& quad) override { quads_.push_back(quad); }
    qv_rect GetBounds() const override;
    std::int32_t HitTest(double x, double y) const override;
    bool Contains(double x, double y) const override { return HitTest(x, y) >= 0; }
    ISmartPtr<IRegion> Clone(const qv_matrix* matrix, bool compact) const override;
    qv_quad_list& GetQuads() override { return quads_; }
    const qv_quad_list& GetQuads() const override { return quads_; }
    bool IntersectsRect(const qv_rect& rect) const override;
    bool IntersectsQuad(const qv_quad& quad) const override;
    void AddRegion(const IRegion& other) override;
    void Merge(double gap) override;

private:
    qv_quad_list quads_;
};

bool IsPointInQuad(const qv_quad& quad, const qv_point& point);
/// Ends count; parallel segments never meet.
bool SegmentsIntersect(const qv_point& a, const qv_point& b, const qv_point& edge_start, const qv_point& edge_end);
/// Crossing an edge or lying inside.
bool SegmentIntersectsQuad(const qv_point& a, const qv_point& b, const qv_quad& quad);
bool QuadIntersectsRect(const qv_quad& quad, const qv_rect& rect);
bool IsQuadInRect(const qv_quad& quad, const qv_rect& rect);

struct CQuadMergeParams {
    /// For quadrilaterals whose corners 0 and 1 are the upper ones with y down, or the lower ones with y up. Set
    /// wrongly, merged boxes are as high as what all have in common.
    bool flip = false;
    /// The widest gap between neighbours, as a share of their height.
    double gap = 0.25;
    /// In degrees: how much directions may differ.
    double largest_angle = 5;
};

/// One rectangle for each run of neighbours on one line, in reading order either way, turned as the first of them.
qv_quad_list MergeQuads(const CQuadMergeParams& params, const qv_quad_list& source);

} // namespace QV::Graphics
