// Lines. Elbows and curves are straight ones, too.
#include "content/objects/ShapeBase.h"
#include "platform/graphics/GeometryFunctions.h"
#include "platform/graphics/Region.h"

namespace QV::Content {

/// Its angle is the direction of its size.
class CLineBase : public CBaseShape {
protected:
    CLineBase(CRichGroup& group, ShapeKind kind) : CBaseShape(group), kind_(kind) {}
    ~CLineBase() = default;

    ShapeKind GetKind() const override { return kind_; }
    qv_size GetNewSize() const override { return {100, kind_ == ShapeKind::Line ? 0.0 : 50.0}; }
    qv_point GetEnd() const { return {state_.size.width, state_.size.height}; }
    qv_matrix GetMatrix(bool) const override { return qv_matrix::Translation(state_.origin.x, state_.origin.y); }
    void AddOutline(CPath& path) const override { path.AddLine({}, GetEnd()); }

    static void Resize(State& state, const qv_size& size)
    {
        state.size = IsNearZero(size.width) && IsNearZero(size.height) ? qv_size(1, size.height) : size;
        state.angle = GetLineDirection({}, {state.size.width, state.size.height});
    }
    static void SetDirection(State& state, double angle, double length)
    {
        const double radians = angle * std::numbers::pi / 180;
        state.size = {length * std::cos(radians), length * std::sin(radians)};
    }
    static void Turn(State& state, double angle)
    {
        state.angle = Graphics::NormalizeAngle360(angle);
        SetDirection(state, state.angle, state.size.GetLength());
    }

    std::vector<Handle> GetHandles(double) const override
    {
        return {{{}, HandleKind::LowCorner}, {GetEnd(), HandleKind::HighCorner}};
    }
    bool DragHandle(std::uint32_t, HandleKind kind, const qv_point& point) override
    {
        Change([&](State& state) {
            const bool moves_start = kind == HandleKind::LowCorner;
            const qv_point end = moves_start ? GetEnd() - point : point;
            if (moves_start) state.origin += point;
            Resize(state, {end.x, end.y});
        });
        return true;
    }

    bool HitTest(const qv_matrix& view, const qv_point& point, double distance) const override
    {
        const qv_matrix matrix = GetMatrix(true) * view;
        if (!matrix.IsInvertible()) return false;
        const qv_matrix inverse = matrix.GetInverse();
        return Graphics::IsPointNearSegment({}, GetEnd(), point.Transformed(inverse),
                                            inverse.TransformLength(distance) + GetLineWidth());
    }
    bool IntersectsQuad(const qv_matrix& view, const qv_quad& quad) const override
    {
        const qv_matrix matrix = GetMatrix(true) * view;
        return Graphics::SegmentIntersectsQuad(qv_point().Transformed(matrix), GetEnd().Transformed(matrix), quad);
    }

private:
    const ShapeKind kind_;
};

class CPlainLine final : public CShapeObject<IShapeObject, CLineBase> {
public:
    CPlainLine(CRichGroup& group, ShapeKind kind) : CShapeObject(group, kind) {}
};

class CLineShape final : public CShapeObject<IShapeLine, CLineBase> {
public:
    explicit CLineShape(CRichGroup& group) : CShapeObject(group, ShapeKind::Line) {}

    double GetLength() const override { return state_.size.GetLength(); }
    void SetLength(double length) override
    {
        constexpr double shortest = 2;
        const double wanted = std::max(length, shortest);
        if (IsNearZero(wanted - GetLength())) return;
        Change([&](State& state) { SetDirection(state, state.angle, wanted); });
    }
    SArrowHead* GetStartArrowHead() override { return start_ ? &*start_ : nullptr; }
    SArrowHead* GetEndArrowHead() override { return end_ ? &*end_ : nullptr; }
    void SetArrowHeads(bool start, bool end) override
    {
        const auto set = [](std::optional<SArrowHead>& head, bool is_there) {
            if (!is_there)
                head.reset();
            else if (!head)
                head.emplace();
        };
        set(start_, start);
        set(end_, end);
    }

private:
    std::optional<SArrowHead> start_, end_;
};

CBaseShape& MakeLine(CRichGroup& group, ShapeKind kind)
{
    OS::CClusterHeap& heap = group.GetRootContent().GetHeap();
    if (kind == ShapeKind::Line) return *heap.New<CLineShape>(group);
    return *heap.New<CPlainLine>(group, kind);
}

} // namespace QV::Content
