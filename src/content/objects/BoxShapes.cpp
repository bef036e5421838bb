// Rectangles, ellipses and triangles.
#include "base/Numbers.h"
#include "content/objects/ShapeBase.h"
#include "platform/graphics/GeometryFunctions.h"
#include "platform/graphics/Region.h"

namespace QV::Content {

/// A box that turns around its centre.
class CBoxShape : public CBaseShape {
protected:
    static constexpr double MinimumSize = 1;

    using CBaseShape::CBaseShape;
    ~CBoxShape() = default;

    qv_size GetNewSize() const override { return {100, 50}; }
    /// Around the centre.
    qv_rect GetBox() const
    {
        const qv_size size = state_.size.Abs();
        return {-size.width / 2, -size.height / 2, size};
    }
    qv_point GetCenter() const { return state_.origin + qv_point(state_.size.width / 2, state_.size.height / 2); }
    qv_matrix GetMatrix(bool turned) const override
    {
        const qv_point center = GetCenter();
        const qv_matrix moved = qv_matrix::Translation(center.x, center.y);
        return turned ? qv_matrix::Rotation(state_.angle) * moved : moved;
    }
    static void Resize(State& state, const qv_size& size)
    {
        const auto at_least = [](double value) { return std::fabs(value) < MinimumSize ? MinimumSize : value; };
        state.size = {at_least(size.width), at_least(size.height)};
    }
    static void Turn(State& state, double angle) { state.angle = Graphics::NormalizeAngle360(angle); }

    std::vector<Handle> GetHandles(double distance) const override
    {
        const qv_rect box = GetBox();
        return {{{}, HandleKind::Body},
                {{0, box.y - distance}, HandleKind::Rotation},
                {box.GetOrigin(), HandleKind::LowCorner},
                {box.GetBottomRight(), HandleKind::LowRightCorner},
                {box.GetTopRight(), HandleKind::HighCorner},
                {box.GetTopLeft(), HandleKind::HighLeftCorner}};
    }
    qv_point GetRotationAnchor() const override { return {0, GetBox().y}; }

    bool DragHandle(std::uint32_t index, HandleKind kind, const qv_point& point) override
    {
        switch (kind) {
        case HandleKind::None: return false;
        case HandleKind::Body: Change([&](State& state) { state.origin += point - grip_; }); return true;
        case HandleKind::Rotation: {
            // The handle stands above the box.
            constexpr double at_rest = 270;
            const double direction = Graphics::GetAngleBetweenVectors({1, 0}, point);
            Change([&](State& state) { Turn(state, state.angle + direction - at_rest); });
            return true;
        }
        case HandleKind::Adjustment: return Adjust(index, point);
        default: DragEdges(kind, point); return true;
        }
    }
    virtual bool Adjust(std::uint32_t, const qv_point&) { return false; }

    bool HitTest(const qv_matrix& view, const qv_point& point, double distance) const override
    {
        const qv_matrix matrix = GetMatrix(true) * view;
        if (!matrix.IsInvertible()) return false;
        const qv_matrix inverse = matrix.GetInverse();
        return IsInside(GetGrownBox(inverse.TransformLength(distance)), point.Transformed(inverse));
    }
    bool IntersectsQuad(const qv_matrix& view, const qv_quad& quad) const override
    {
        const qv_matrix matrix = GetMatrix(true) * view;
        if (!matrix.IsInvertible()) return false;
        qv_quad own = quad;
        own.Transform(matrix.GetInverse());
        return Meets(GetGrownBox(0), own);
    }
    virtual bool IsInside(const qv_rect& box, const qv_point& point) const { return box.ContainsPoint(point); }
    virtual bool Meets(const qv_rect& box, const qv_quad& quad) const
    {
        return Graphics::QuadIntersectsRect(quad, box);
    }

private:
    qv_rect GetGrownBox(double distance) const
    {
        qv_rect box = GetBox();
        const double growth = distance + GetLineWidth();
        box.InflateXY(growth, growth);
        return box;
    }

    /// The edges opposite to the handle keep their place on the page.
    void DragEdges(HandleKind kind, const qv_point& point)
    {
        const auto is = [kind](std::initializer_list<HandleKind> kinds) {
            return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
        };
        const qv_rect box = GetBox();
        qv_point low = box.GetOrigin(), high = box.GetTopRight();
        if (is({HandleKind::LowCorner, HandleKind::HighLeftCorner, HandleKind::Left}))
            low.x = std::min(point.x, high.x - MinimumSize);
        if (is({HandleKind::LowRightCorner, HandleKind::HighCorner, HandleKind::Right}))
            high.x = std::max(point.x, low.x + MinimumSize);
        if (is({HandleKind::LowCorner, HandleKind::LowRightCorner, HandleKind::Low}))
            low.y = std::min(point.y, high.y - MinimumSize);
        if (is({HandleKind::HighLeftCorner, HandleKind::HighCorner, HandleKind::High}))
            high.y = std::max(point.y, low.y + MinimumSize);
        const qv_rect dragged(low, high.x - low.x, high.y - low.y);
        const qv_point center = dragged.GetCenter().Transformed(GetMatrix(true));
        Change([&](State& state) {
            state.size = dragged.GetSize();
            state.origin = center - qv_point(dragged.width / 2, dragged.height / 2);
        });
    }
};

class CTriangleShape final : public CShapeObject<IShapeObject, CBoxShape> {
public:
    explicit CTriangleShape(CRichGroup& group) : CShapeObject(group) {}
    ShapeKind GetKind() const override { return ShapeKind::Triangle; }

private:
    void AddOutline(CPath& path) const override
    {
        const qv_rect box = GetBox();
        path.BeginFigure({{0, box.y}, true});
        for (const qv_point& corner : {box.GetTopRight(), box.GetTopLeft()})
            path.AddSegment(MakeSegment(SegmentKind::Line, {corner}));
    }
};

class CCircleShape final : public CShapeObject<IShapeObject, CBoxShape> {
public:
    explicit CCircleShape(CRichGroup& group) : CShapeObject(group) {}
    ShapeKind GetKind() const override { return ShapeKind::Circle; }

private:
    void AddOutline(CPath& path) const override { path.AddEllipse(GetBox(), true, true); }
    std::vector<Handle> GetHandles(double distance) const override
    {
        const qv_rect box = GetBox();
        return {{{}, HandleKind::Body},
                {{0, box.y - distance}, HandleKind::Rotation},
                {{box.x, 0}, HandleKind::Left},
                {{0, box.y}, HandleKind::Low},
                {{box.GetMaxX(), 0}, HandleKind::Right},
                {{0, box.GetMaxY()}, HandleKind::High}};
    }

    /// The ellipse becomes a circle of radius 1 around the origin.
    static qv_point ToUnitCircle(const qv_rect& box, const qv_point& point)
    {
        return {point.x * 2 / box.width, point.y * 2 / box.height};
    }
    bool IsInside(const qv_rect& box, const qv_point& point) const override
    {
        return ToUnitCircle(box, point).GetLength() <= 1;
    }
    bool Meets(const qv_rect& box, const qv_quad& quad) const override
    {
        if (Graphics::IsPointInQuad(quad, {})) return true;
        const qv_point corners[] = {ToUnitCircle(box, quad.p0), ToUnitCircle(box, quad.p1), ToUnitCircle(box, quad.p3),
                                    ToUnitCircle(box, quad.p2)};
        for (std::size_t index = 0; index < std::size(corners); ++index) {
            const qv_point next = corners[(index + 1) % std::size(corners)];
            if (Graphics::GetSegmentDistance({}, corners[index], next) <= 1) return true;
        }
        return false;
    }
};

/// Which corners are not square: round or cut, and by which of the two sizes. In the order of the outline.
struct Corner {
    enum Form { Square, Round, Cut } form = Square;
    std::uint8_t size = 0;
};
constexpr Corner Round0{Corner::Round, 0}, Round1{Corner::Round, 1}, Cut0{Corner::Cut, 0}, Cut1{Corner::Cut, 1};
constexpr Corner CornerStyles[][4] = {
    {},
    {Round0, Round0, Round0, Round0},
    {Cut0, Cut0, Cut0, Cut0},
    {Round0},
    {Cut0},
    {Round0, {}, {}, Round0},
    {Cut0, {}, {}, Cut0},
    {Round0, Round1, Round0, Round1},
    {Cut0, Cut1, Cut0, Cut1},
    {Round0, {}, {}, Cut1},
    {Round0, Cut1, Round0, Cut1},
};

class CRectShape final : public CShapeObject<IShapeRect, CBoxShape> {
public:
    explicit CRectShape(CRichGroup& group) : CShapeObject(group) {}
    ShapeKind GetKind() const override { return ShapeKind::Rectangle; }

    std::uint32_t GetCornerStyle() const override { return state_.corner_style; }
    void SetCornerStyle(std::uint32_t style) override
    {
        if (style >= std::size(CornerStyles) || style == state_.corner_style) return;
        constexpr double new_size = 10;
        Change([style](State& state) {
            if (style == 0)
                state.corners[0] = state.corners[1] = 0;
            else if (state.corner_style == 0)
                state.corners[0] = new_size, state.corners[1] = style >= 9 ? new_size : 0;
            state.corner_style = style;
        });
    }
    double GetCornerSize(std::uint32_t index) const override { return state_.corners[CheckIndex(index)]; }
    void SetCornerSize(std::uint32_t index, double size) override
    {
        CheckIndex(index);
        if (state_.corner_style == 0 || !(size >= 0) || IsNearZero(size - state_.corners[index])) return;
        Change([&](State& state) { state.corners[index] = size; });
    }

private:
    static constexpr std::uint32_t FirstWithTwoSizes = 7;

    static std::uint32_t CheckIndex(std::uint32_t index)
    {
        if (index > 1) ThrowError(Error::OutOfRange);
        return index;
    }
    bool HasTwoSizes() const { return state_.corner_style >= FirstWithTwoSizes; }

    void LoadExtra(const IMarkPropertiesEx& properties) override
    {
        const auto read = [&](std::u16string_view key) {
            return properties.GetType(key) == PDF::PropertyType::Number ? std::max(properties.GetNumber(key), 0.0) : 0;
        };
        // A number that is none of ours has one cut corner.
        const auto style = ClampTo<std::uint32_t>(read(u"Cr"));
        state_.corner_style = style < std::size(CornerStyles) ? style : 4;
        state_.corners[0] = style ? read(u"P0") : 0;
        state_.corners[1] = HasTwoSizes() ? read(u"P1") : 0;
    }
    void SaveExtra(IMarkPropertiesEx& properties) const override
    {
        const auto write = [&](std::u16string_view key, double value, bool is_used) {
            if (is_used)
                properties.SetNumber(key, value);
            else
                properties.Remove(key);
        };
        write(u"Cr", state_.corner_style, state_.corner_style != 0);
        write(u"P0", state_.corners[0], state_.corner_style && state_.corners[0] > 1);
        write(u"P1", state_.corners[1], HasTwoSizes() && state_.corners[1] > 1);
    }

    void AddOutline(CPath& path) const override
    {
        const qv_rect box = GetBox();
        if (state_.corner_style == 0) return path.AddRectangle(box, true, true);
        const double largest = std::min(box.width, box.height) / 2 - 0.5;
        // From each corner to the next, beginning where x is high and y low.
        const struct {
            qv_point corner, before, after;
        } turns[] = {{box.GetBottomRight(), {-1, 0}, {0, 1}},
                     {box.GetTopRight(), {0, -1}, {-1, 0}},
                     {box.GetTopLeft(), {1, 0}, {0, -1}},
                     {box.GetOrigin(), {0, 1}, {1, 0}}};
        const auto add = [&](std::size_t index, bool starts) {
            constexpr double smallest = 2;
            const Corner& form = CornerStyles[state_.corner_style][index];
            const double size = std::min(state_.corners[form.size], largest);
            const double used = form.form != Corner::Square && size > smallest ? size : 0;
            const auto& turn = turns[index];
            const qv_point end = turn.corner + qv_point(turn.after.x * used, turn.after.y * used);
            if (starts) return path.BeginFigure({end, true});
            path.AddSegment(
                MakeSegment(SegmentKind::Line, {turn.corner + qv_point(turn.before.x * used, turn.before.y * used)}));
            if (!used) return;
            SSegment corner = MakeSegment(form.form == Corner::Round ? SegmentKind::Arc : SegmentKind::Line, {end});
            corner.radii = {used, used};
            corner.is_positive = true;
            path.AddSegment(corner);
        };
        add(0, true);
        for (const std::size_t index : {1, 2, 3, 0}) add(index, false);
    }

    std::vector<Handle> GetHandles(double distance) const override
    {
        std::vector<Handle> handles = CBoxShape::GetHandles(distance);
        const qv_rect box = GetBox();
        const double largest = GetLargestCorner();
        const bool has_corners = state_.corner_style != 0;
        handles.push_back({{box.GetMaxX() - std::min(state_.corners[0], largest), box.y},
                           has_corners ? HandleKind::Adjustment : HandleKind::None});
        handles.push_back({{box.x + std::min(state_.corners[1], largest), box.y},
                           HasTwoSizes() ? HandleKind::Adjustment : HandleKind::None});
        return handles;
    }
    double GetLargestCorner() const { return std::min(GetBox().width, GetBox().height) / 2; }
    bool Adjust(std::uint32_t index, const qv_point& point) override
    {
        constexpr std::uint32_t first = 6;
        const qv_rect box = GetBox();
        const double size = index == first ? box.GetMaxX() - point.x : point.x - box.x;
        SetCornerSize(index - first, std::clamp(size, 0.0, GetLargestCorner()));
        return true;
    }
};

CBaseShape& MakeBox(CRichGroup& group, ShapeKind kind)
{
    OS::CClusterHeap& heap = group.GetRootContent().GetHeap();
    if (kind == ShapeKind::Rectangle) return *heap.New<CRectShape>(group);
    if (kind == ShapeKind::Circle) return *heap.New<CCircleShape>(group);
    return *heap.New<CTriangleShape>(group);
}

} // namespace QV::Content
