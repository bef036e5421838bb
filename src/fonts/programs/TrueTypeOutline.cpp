// The outlines of TrueType fonts.
#include "base/Guards.h"
#include "base/Matrix.h"
#include "fonts/Limits.h"
#include "fonts/programs/TrueTypeComponents.h"
#include "fonts/programs/TrueTypeFont.h"

namespace QV {

// One glyph and all its nested components share this state. The budgets are not refilled on the
// way down, so components of components can't multiply the work.
struct CTrueTypeFont::ComponentWalk {
    IGlyphBuilder& builder;
    std::uint32_t depth = 0;
    CStepBudget components{FontLimits::Components};
    CStepBudget points{FontLimits::GlyphPoints};
};

namespace {

namespace PointFlag {
constexpr std::uint8_t OnCurve = 1;
constexpr std::uint8_t ShortX = 2;
constexpr std::uint8_t ShortY = 4;
constexpr std::uint8_t Repeat = 8;
/// The x is positive when it is short, else the same as before.
constexpr std::uint8_t SameX = 16;
constexpr std::uint8_t SameY = 32;
} // namespace PointFlag

struct OutlinePoint {
    qv_point position;
    bool is_on;
};

/// Unpacks the points of a simple glyph one by one.
class CPointReader {
public:
    // Flags, x and y follow one another without stored lengths, so the flags are walked once to
    // find where the others begin. With 3 points, a flag byte of 11 (on the curve, short x,
    // repeat) and a repeat count of 2, the flags take 2 bytes, x 3 and y 6: x begins at byte 2 and
    // y at byte 5.
    CPointReader(const CFontData& points, std::uint32_t count)
    {
        const std::uint8_t* flag = points.GetData();
        const std::uint8_t* const end = flag + points.GetSize();
        std::size_t x_size = 0, y_size = 0;
        for (std::uint32_t left = count; left > 0;) {
            if (flag == end) return;
            const std::uint8_t flags = *flag++;
            std::uint32_t run = 1;
            if (flags & PointFlag::Repeat) {
                if (flag == end) return;
                run += *flag++;
            }
            // A repeat count may reach past the last point; without this limit `left` would wrap
            // around.
            run = std::min(run, left);
            left -= run;
            x_size += run * GetSize(flags, PointFlag::ShortX, PointFlag::SameX);
            y_size += run * GetSize(flags, PointFlag::ShortY, PointFlag::SameY);
        }
        // `Next` reads without checks, so the pointers are set only when all bytes are there;
        // until then they stay null for `IsComplete`.
        if (x_size + y_size > std::size_t(end - flag)) return;
        flag_ = points.GetData();
        x_ = flag;
        y_ = flag + x_size;
    }

    /// False for a glyph that is cut off.
    bool IsComplete() const { return x_ != nullptr; }

    /// The point in the font's own units.
    OutlinePoint Next()
    {
        // Must not be called more than `count` times.
        if (repeats_ > 0) {
            --repeats_;
        } else {
            flags_ = *flag_++;
            if (flags_ & PointFlag::Repeat) repeats_ = *flag_++;
        }
        Move(x_position_, x_, PointFlag::ShortX, PointFlag::SameX);
        Move(y_position_, y_, PointFlag::ShortY, PointFlag::SameY);
        return {{double(x_position_), double(y_position_)}, bool(flags_ & PointFlag::OnCurve)};
    }

private:
    static std::size_t GetSize(std::uint8_t flags, std::uint8_t is_short, std::uint8_t is_same)
    {
        return flags & is_short ? 1 : flags & is_same ? 0 : 2;
    }

    void Move(std::int16_t& position, const std::uint8_t*& bytes, std::uint8_t is_short, std::uint8_t is_same)
    {
        // From 100, a short byte of 30 leads to 130 or, without the second bit, to 70. The long
        // form wraps: FF F6 is 65526, and the sum cut to 16 bits is 90.
        if (flags_ & is_short) {
            const int distance = *bytes++;
            position = std::int16_t(flags_ & is_same ? position + distance : position - distance);
        } else if (!(flags_ & is_same)) {
            position = std::int16_t(position + (bytes[0] << 8 | bytes[1]));
            bytes += 2;
        }
    }

    const std::uint8_t* flag_ = nullptr;
    const std::uint8_t* x_ = nullptr;
    const std::uint8_t* y_ = nullptr;
    std::int16_t x_position_ = 0;
    std::int16_t y_position_ = 0;
    std::uint8_t flags_ = 0;
    std::uint8_t repeats_ = 0;
};

qv_point GetMiddle(const qv_point& a, const qv_point& b)
{
    return (a + b) * 0.5;
}

/// Draws one contour: a quadratic spline, where the middle of two points off the curve is on it.
class CContourPen {
public:
    CContourPen(IGlyphBuilder& builder, const qv_matrix& matrix) : builder_(builder), matrix_(matrix) {}

    void Draw(CPointReader& points, std::uint32_t count)
    {
        // `count` must be at least 1. Four points A to D, all off the curve, start in the middle
        // of A and B; B and C then bend the curve to the middles behind them, and `Close` adds the
        // curves by D and A.
        const OutlinePoint first = Read(points);
        OutlinePoint last = first;
        qv_point start = first.position;
        std::uint32_t drawn = 1;
        if (!first.is_on && count > 1) {
            last = Read(points);
            ++drawn;
            start = last.is_on ? last.position : GetMiddle(first.position, last.position);
        }
        builder_.MoveTo(start.x, start.y);
        for (; drawn < count; ++drawn) {
            const OutlinePoint next = Read(points);
            // A point off the curve waits in `last` as a control point until the next one tells
            // where its curve ends.
            if (!last.is_on)
                QuadTo(last.position, next.is_on ? next.position : GetMiddle(last.position, next.position));
            else if (next.is_on)
                builder_.LineTo(next.position.x, next.position.y);
            last = next;
        }
        Close(first, last, start);
    }

private:
    void Close(const OutlinePoint& first, const OutlinePoint& last, const qv_point& start)
    {
        if (first.is_on) {
            if (last.is_on)
                builder_.LineTo(start.x, start.y);
            else
                QuadTo(last.position, start);
            return;
        }
        // The first point, off the curve, has not been used as a control yet, so it bends the last
        // curve back to `start`.
        if (!last.is_on) QuadTo(last.position, GetMiddle(first.position, last.position));
        QuadTo(first.position, start);
    }

    OutlinePoint Read(CPointReader& points) const
    {
        OutlinePoint point = points.Next();
        // Middles are taken of transformed points, which gives the same as transforming the
        // middles, since the matrix is affine.
        matrix_.TransformPoint(point.position);
        return point;
    }

    void QuadTo(const qv_point& control, const qv_point& end) { builder_.QuadTo(control.x, control.y, end.x, end.y); }

    IGlyphBuilder& builder_;
    const qv_matrix& matrix_;
};

void DrawSimpleGlyph(const CFontData& data, const qv_matrix& matrix, IGlyphBuilder& builder, CStepBudget& budget)
{
    const std::uint32_t contours = data.Get16(0);
    // The last contour's end index is also that of the last point. With 2 contours the indices are
    // at bytes 10 and 12, and the length of the instructions at 14.
    const std::uint32_t point_count = data.Get16(8 + 2 * contours) + 1u;
    const std::uint32_t instructions = 10 + 2 * contours;
    CPointReader points(data.GetPart(instructions + 2 + data.Get16(instructions)), point_count);
    if (!points.IsComplete() || !budget.TryTake(point_count)) return;
    CContourPen pen(builder, matrix);
    std::uint32_t begin = 0;
    for (std::uint32_t contour = 0; contour < contours; ++contour) {
        const std::uint32_t end = data.Get16(10 + 2 * contour) + 1u;
        // A skipped contour leaves `begin` where the reader stands, so the two stay in step and no
        // more than `point_count` points are read.
        if (end <= begin || end > point_count) continue;
        pen.Draw(points, end - begin);
        begin = end;
    }
}

} // namespace

CFontData CTrueTypeFont::GetGlyphData(std::uint16_t glyph) const
{
    if (glyph >= glyph_count_) return {};
    std::uint64_t begin, end;
    if (has_long_offsets_) {
        if (!loca_.Has(4 * glyph, 8)) return {};
        begin = loca_.Get32(4 * glyph);
        end = loca_.Get32(4 * glyph + 4);
    } else {
        // Short offsets are stored halved: for glyph 3 the words at bytes 6 and 8, say 50 and 80,
        // mean bytes 100 to 160.
        if (!loca_.Has(2 * glyph, 4)) return {};
        begin = 2 * loca_.Get16(2 * glyph);
        end = 2 * loca_.Get16(2 * glyph + 2);
    }
    // Some programs cut fonts down and leave the glyphs out of order: where one ends can't be told then.
    if (end < begin || end > glyf_.GetSize()) end = glyf_.GetSize();
    // Ten bytes are a header without anything behind it.
    return end > begin + 10 ? glyf_.GetPart(begin, end - begin) : CFontData();
}

void CTrueTypeFont::GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width) const
{
    if (cff_) return cff_->GetGlyphOutline(glyph, builder, width);
    const CFontData data = GetGlyphData(glyph);
    if (data.IsEmpty()) return;
    ComponentWalk walk{builder};
    const double scale = 1.0 / units_per_em_;
    builder.BeginGlyph(glyph);
    DrawGlyph(data, {scale, 0, 0, scale, GetShift(glyph) * scale, 0}, walk);
    builder.EndGlyph();
}

// A glyph stands where its bearing says, wherever its points are.
int CTrueTypeFont::GetShift(std::uint16_t glyph) const
{
    // The limit ends the search when damaged glyphs name one another in a ring.
    for (std::uint32_t depth = 0; depth < FontLimits::CompositeDepth; ++depth) {
        CComponentReader component(GetGlyphData(glyph));
        while (component.Next() && !component.GivesMetricsToAll()) {
        }
        if (!component.GivesMetricsToAll()) break;
        glyph = component.GetGlyph();
    }
    // With a bearing of 50 and a left edge of 20 the outline moves 30 units to the right.
    return GetBearing(glyph) - GetGlyphData(glyph).GetSigned16(2);
}

void CTrueTypeFont::DrawGlyph(const CFontData& data, const qv_matrix& matrix, ComponentWalk& walk) const
{
    const std::int16_t contours = data.GetSigned16(0);
    if (contours > 0)
        DrawSimpleGlyph(data, matrix, walk.builder, walk.points);
    else if (contours < 0)
        DrawComponents(data, matrix, walk);
}

void CTrueTypeFont::DrawComponents(const CFontData& data, const qv_matrix& matrix, ComponentWalk& walk) const
{
    if (walk.depth >= FontLimits::CompositeDepth) return;
    ++walk.depth;
    // Depth alone would let 10 components on each of 5 levels draw 100000 glyphs, so they are
    // counted over the whole walk. The component's own matrix applies first and places it in its
    // parent.
    for (CComponentReader component(data); component.Next() && walk.components.TryTake();)
        DrawGlyph(GetGlyphData(component.GetGlyph()), component.GetMatrix() * matrix, walk);
    --walk.depth;
}

} // namespace QV
