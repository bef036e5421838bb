// How a tracker looks, and where it can be hit.
#include "platform/Memory.h"
#include "platform/graphics/FixedColor.h"
#include "viewer/tracking/Tracker.h"

namespace QV::Viewer {

using namespace TrackerHit;
using Graphics::IDrawingContextEx;
using Graphics::ShapeStyle;

namespace {

constexpr FixedColor Black{ColorKind::RGB8, {0, 0, 0}};

// `half` is half the side, so a handle of size 4 fills a square of 8 by 8 around its center.
qv_rect MakeSquare(const qv_point& center, double half)
{
    return {center.x - half, center.y - half, 2 * half, 2 * half};
}

qv_matrix Turn(const qv_point& center, double degrees)
{
    return qv_matrix().RotateAt(center, degrees, true);
}

// Square, SquareOutline and numbers outside the enum end at the plain rectangle. Bracket never
// gets here, since DrawHandleShape takes it out first. Filling or stroking is left to `style`, so
// an outlined kind shares the path of its filled one.
void DrawShape(IDrawingContextEx& context, const qv_rect& square, HandleShape shape, const ShapeStyle& style)
{
    const qv_point center = square.GetCenter();
    const double half = square.width / 2;
    switch (shape) {
    case HandleShape::Circle:
    case HandleShape::CircleOutline: return context.DrawEllipse(center, {half, half}, style);
    case HandleShape::RoundedSquare: {
        // A fifth of the side: a handle of size 5 is 10 wide and gets corners of radius 2.
        const double radius = square.width * 0.2;
        return context.DrawRoundedRectangle(square, {radius, radius}, style);
    }
    case HandleShape::Diamond:
    case HandleShape::DiamondOutline: {
        const qv_point points[] = {
            {center.x, square.y}, {square.GetMaxX(), center.y}, {center.x, square.GetMaxY()}, {square.x, center.y}};
        return context.DrawPolyline(points, {}, true, style);
    }
    default: return context.DrawRectangle(square, style, false);
    }
}

/// Along the sides where the handle pulls.
void DrawBracket(IDrawingContextEx& context, const qv_rect& square, std::uint32_t hit, const ShapeStyle& style)
{
    // A corner code passes two of these tests and an edge code one: TopLeft draws the top and the
    // left side, Right just the right one. A code with none of these bits draws nothing.
    const qv_point low = square.GetOrigin(), high(square.GetMaxX(), square.GetMaxY());
    if (hit & (TopLeft | TopRight | Top)) context.DrawLine(low, {high.x, low.y}, style);
    if (hit & (BottomLeft | BottomRight | Bottom)) context.DrawLine({low.x, high.y}, high, style);
    if (hit & (TopLeft | BottomLeft | Left)) context.DrawLine(low, {low.x, high.y}, style);
    if (hit & (TopRight | BottomRight | Right)) context.DrawLine({high.x, low.y}, high, style);
}

// Brackets are strokes in the handle's own color, twice as wide as the frame's line, so they still
// show where they lie on it. Other shapes are filled with the handle's color and then stroked with
// the line's. Outlined kinds skip the filling, so `handle.color` has no effect on them.
void DrawHandleShape(IDrawingContextEx& context, const qv_rect& square, std::uint32_t hit, const HandleLook& handle,
                     const LineLook& line)
{
    if (handle.shape == HandleShape::Bracket) {
        const ShapeStyle style{
            .color = handle.color, .opacity = line.opacity, .strokes = true, .width = 2 * line.width};
        return DrawBracket(context, square, hit, style);
    }
    const bool is_outline = handle.shape == HandleShape::SquareOutline || handle.shape == HandleShape::CircleOutline ||
                            handle.shape == HandleShape::DiamondOutline;
    if (!is_outline) DrawShape(context, square, handle.shape, {.color = handle.color});
    DrawShape(context, square, handle.shape, {.color = line.color, .opacity = line.opacity, .strokes = true});
}

} // namespace

class CTracker::Painter {
public:
    // Along one side, the areas of two corners reach into the frame by `reach_` each, and a handle
    // in the middle takes two more. Below four times `reach_` they would overlap, so the frame
    // counts as low or narrow. With a size of 4 and a margin of 2, that is below 24 pixels.
    Painter(CTracker& tracker, IDrawingContextEx& context, const qv_rect& rect)
        : tracker_(tracker),
          context_(context),
          rect_(rect),
          size_(tracker.GetHandleLook().size),
          margin_(tracker.margin_),
          reach_(size_ + margin_),
          is_low_(4 * reach_ > rect.height),
          is_narrow_(4 * reach_ > rect.width)
    {}

    void DrawParts() const;
    void DrawFrame(double growth) const;
    void DrawHandles() const
    {
        // The order of these calls decides what is hit: HitTest takes the first area that holds
        // the point, so where areas overlap rotation wins over corners and corners win over edges.
        DrawRotation();
        // Where there is no room for all, the last corner is left.
        const bool is_flat = 2 * reach_ > rect_.height, is_thin = 2 * reach_ > rect_.width;
        // Drawn first, so it wins over the other corners too. With a `reach_` of 6, a frame 100
        // wide and 10 high keeps this corner and TopLeft, and one of 10 by 10 keeps this corner
        // alone.
        DrawCorner(BottomRight);
        if (!is_flat || !is_thin) DrawCorner(TopLeft);
        if (!is_flat && !is_thin) {
            DrawCorner(TopRight);
            DrawCorner(BottomLeft);
        }
        const qv_point low = rect_.GetOrigin(), high(rect_.GetMaxX(), rect_.GetMaxY());
        // A strip without thickness, moved out by `margin_`. DrawEdge widens it by `reach_`, so
        // more of it lies outside the frame than inside.
        if (!is_narrow_) DrawEdge(Bottom, {low.x, high.y + margin_, rect_.width, 0});
        if (!is_low_) DrawEdge(Right, {high.x + margin_, low.y, 0, rect_.height});
        if (!is_narrow_) DrawEdge(Top, {low.x, low.y - margin_, rect_.width, 0});
        if (!is_low_) DrawEdge(Left, {low.x - margin_, low.y, 0, rect_.height});
        // Handles come first.
        if (!Has(Inside)) return;
        // With corners or edges to pull, a border of `margin_` is kept out of the inside area.
        // Otherwise the whole frame counts as inside.
        const double shrink = Has(Corners | TrackerHit::Edges) ? margin_ : 0;
        qv_rect inside = rect_;
        inside.Deflate(shrink, shrink);
        tracker_.hits_.push_back({Inside, inside});
    }

private:
    // True if at least one of the given bits is set. Draw has to set `mask_` before a painter is
    // used.
    bool Has(std::uint32_t handles) const { return tracker_.mask_ & handles; }
    void DrawHandle(std::uint32_t hit, const qv_rect& square) const
    {
        DrawHandleShape(context_, square, hit, tracker_.GetHandleLook(), tracker_.GetFrameLook());
    }
    void DrawRotation() const;
    void DrawCorner(std::uint32_t corner) const;
    void DrawEdge(std::uint32_t edge, qv_rect strip) const;

    // Not const, since the painter adds the areas it draws to `hits_`.
    CTracker& tracker_;
    IDrawingContextEx& context_;
    // The frame before turning. Draw puts the turn into the target's transform, so positions here
    // and in `hits_` stay upright.
    const qv_rect rect_;
    const double size_;
    const double margin_;
    // Computed from the two members above and used by the two below, so the order of declaration
    // has to stay.
    const double reach_;
    const bool is_low_;
    const bool is_narrow_;
};

// Left out when there are parts, or when the frame is no wider than two corner areas. The handle
// stands on the end of its line: for a frame whose top is at 100, a distance of 20 and a size of
// 7, the line ends at 80, the middle is at 73 and the handle spans 66 to 80.
void CTracker::Painter::DrawRotation() const
{
    if (!Has(Rotation) || !tracker_.parts_.empty() || rect_.width <= 2 * reach_) return;
    const TrackerLook& look = tracker_.GetLook();
    const LineLook& frame = tracker_.GetFrameLook();
    const qv_point foot(rect_.GetCenter().x, rect_.y);
    const qv_point head(foot.x, foot.y - look.rotation_distance);
    context_.DrawLine(foot, head, {.color = Black, .opacity = frame.opacity, .strokes = true, .width = frame.width});
    context_.DrawEllipse(foot, {2, 2}, {.color = frame.color});
    const qv_point middle(head.x, head.y - look.rotation_handle.size);
    tracker_.hits_.push_back({Rotation, tracker_.DrawHandle(context_, middle, Rotation)});
}

void CTracker::Painter::DrawCorner(std::uint32_t corner) const
{
    if (!Has(corner)) return;
    const bool is_left = corner & (TopLeft | BottomLeft), is_top = corner & (TopLeft | TopRight);
    // One step away from the frame on both axes; y grows downwards, so the top corners get -1.
    const qv_point out(is_left ? -1 : 1, is_top ? -1 : 1);
    qv_point point(is_left ? rect_.x : rect_.GetMaxX(), is_top ? rect_.y : rect_.GetMaxY());
    // Away from each other.
    const bool is_displaced = is_low_ && is_narrow_;
    // In a frame that is both low and narrow the handle moves out by its own size, until only its
    // inner corner touches the frame. With size 4 and margin 2, BottomRight of a frame ending at
    // 20 is drawn from 20 to 28.
    if (is_displaced) point += out * size_;
    DrawHandle(corner, MakeSquare(point, size_));
    // The larger area has to move further than the drawing, or it would reach back into the small
    // frame. In the same example its middle goes from 24 to 26, and it covers 20 to 32.
    if (is_displaced) point += out * (size_ - margin_);
    tracker_.hits_.push_back({corner, MakeSquare(point, reach_)});
}

/// The whole edge can be taken.
void CTracker::Painter::DrawEdge(std::uint32_t edge, qv_rect strip) const
{
    if (!Has(edge)) return;
    const qv_point center = rect_.GetCenter();
    const bool is_level = edge & (Top | Bottom);
    const qv_point point = is_level ? qv_point(center.x, edge == Top ? rect_.y : rect_.GetMaxY())
                                    : qv_point(edge == Left ? rect_.x : rect_.GetMaxX(), center.y);
    // In shape mode the middle of the edge shows no handle, yet the strip below is still recorded
    // and can be hit.
    if (!tracker_.IsShapeMode()) DrawHandle(edge, MakeSquare(point, size_));
    // Widened only across the edge; along it the strip keeps the length of the side. Corners were
    // recorded earlier and win at its ends.
    strip.InflateXY(is_level ? 0 : reach_, is_level ? reach_ : 0);
    tracker_.hits_.push_back({edge, strip});
}

// `growth` moves the frame outwards. A tracker with fixed edges that can't be moved as a whole
// gets lines only on the sides that can be pulled, unless all of the low eight bits of `mask_` are
// set.
void CTracker::Painter::DrawFrame(double growth) const
{
    qv_rect rect = rect_;
    rect.InflateXY(growth, growth);
    const ShapeStyle style = ToShapeStyle(tracker_.GetFrameLook());
    const bool moves_all = !tracker_.HasFixedEdges() || tracker_.moves_fixed_edges_ || (tracker_.mask_ & 0xFF) == 0xFF;
    if (moves_all) return context_.DrawRectangle(rect, style, false);
    const qv_point low = rect.GetOrigin(), high(rect.GetMaxX(), rect.GetMaxY());
    if (Has(Bottom)) context_.DrawLine({low.x, high.y}, high, style);
    if (Has(Top)) context_.DrawLine(low, {high.x, low.y}, style);
    if (Has(Left)) context_.DrawLine(low, {low.x, high.y}, style);
    if (Has(Right)) context_.DrawLine({high.x, low.y}, high, style);
}

void CTracker::Painter::DrawParts() const
{
    const std::vector<qv_rect>& parts = tracker_.parts_;
    // A single part would only repeat the frame.
    if (parts.size() < 2) return;
    std::size_t first = 0;
    if (tracker_.limits_parts_) {
        // In a small frame nobody can tell them apart, and there may be thousands.
        const double size = 4 * std::min(rect_.width, rect_.height) * 96 / context_.GetDpi();
        // The share grows with the shorter side, up to 10. At 96 dpi a side of 30 gives a `size`
        // of 120 and so a share of 10; if GetClusterSizeKB returns 4, `most` is 40. A side of 5
        // gives 20, a share of 1.9 and 7.6, cut to 7.
        const double share = size > 100 ? 10 : (size - 1) / 10;
        const double most = size < 1 ? 0 : OS::CMemory::Instance().GetClusterSizeKB() * share;
        // Counted from the end, so the last part is drawn whatever the limit: with 1000 parts and
        // a `most` of 40, parts 959 to 999 remain. The smaller of the two values keeps the
        // subtraction from wrapping below zero.
        first = parts.size() - 1 - std::size_t(std::min(most, double(parts.size() - 1)));
    }
    const TrackerLook& look = tracker_.GetLook();
    const qv_matrix matrix = tracker_.edit_ * tracker_.view_;
    for (std::size_t index = first; index < parts.size(); ++index) {
        qv_rect part = parts[index];
        part.Transform(matrix);
        const bool is_last = index + 1 == parts.size();
        // Filled before its outline is drawn, so the fill does not cover the line.
        if (is_last && look.fill_opacity > 0)
            context_.DrawRectangle(part, {.color = look.fill_color, .opacity = look.fill_opacity}, false);
        context_.DrawRectangle(part, ToShapeStyle(is_last ? look.last_part : look.other_parts), false);
    }
}

// Holds moves and resizing in progress, but no turn; callers add the angle themselves.
qv_rect CTracker::GetViewRect() const
{
    qv_rect rect = object_;
    rect.Transform(edit_ * view_);
    return rect;
}

// The first rule that applies wins. Keeping the aspect comes before all else and leaves no edges,
// since pulling one would change a single side.
std::uint32_t CTracker::GetHandleMask(std::uint32_t edits) const
{
    if (keeps_aspect_) return Corners | Inside;
    if (IsShapeMode()) return 0x3FF;
    if (HasFixedEdges()) {
        constexpr std::pair<std::uint32_t, std::uint32_t> handles[] = {
            {TrackerEdit::LeftEdge, Left},
            {TrackerEdit::TopEdge, Top},
            {TrackerEdit::RightEdge, Right},
            {TrackerEdit::BottomEdge, Bottom},
            {TrackerEdit::LeftEdge | TrackerEdit::TopEdge, TopLeft},
            {TrackerEdit::TopEdge | TrackerEdit::RightEdge, TopRight},
            {TrackerEdit::LeftEdge | TrackerEdit::BottomEdge, BottomLeft},
            {TrackerEdit::RightEdge | TrackerEdit::BottomEdge, BottomRight}};
        std::uint32_t mask = moves_fixed_edges_ ? Inside : 0;
        // A corner needs both of its edges: LeftEdge with TopEdge gives Left, Top and TopLeft,
        // while LeftEdge alone gives only Left.
        for (const auto& [edges, handle] : handles) mask |= (edits & edges) == edges ? handle : 0;
        return mask;
    }
    // Compared as a whole, so a combination not listed here, such as Rotate alone, gives no
    // handles.
    switch (edits) {
    // TopLeft is there to be seen; HitTest reports it as Inside when only moving is allowed.
    case TrackerEdit::Move: return Inside | TopLeft;
    case TrackerEdit::Resize: return Corners;
    case TrackerEdit::Move | TrackerEdit::Resize: return 0x1FF;
    case TrackerEdit::Move | TrackerEdit::Rotate: return Rotation | Inside;
    case TrackerEdit::Move | TrackerEdit::Resize | TrackerEdit::Rotate: return 0x3FF;
    default: return 0;
    }
}

// Rebuilds `hits_`, which HitTest depends on until the next call, so a changed tracker has to be
// drawn before it is tested. While tracking, the edits and the mask of the last idle drawing are
// kept, so handles don't come and go under the pointer.
void CTracker::Draw(IDrawingContextEx& context, const qv_matrix* outer, std::optional<std::uint32_t> edits)
{
    hits_.clear();
    if (!is_tracking_) {
        drawn_edits_ = edits.value_or(GetEditFlags());
        mask_ = GetHandleMask(drawn_edits_);
    }
    if (HasFixedEdges()) {
        qv_rect all = reference_, kept = GetRect();
        all.Transform(view_);
        kept.Transform(view_);
        context.DrawFrame(all, kept, {.color = GetLook().fill_color, .opacity = GetLook().fill_opacity});
    }
    const qv_rect rect = GetViewRect();
    const Painter painter(*this, context, rect);
    painter.DrawParts();
    // While an object is being created there is only its rectangle, without handles, and `hits_`
    // stays empty.
    if (is_creating_) {
        if (is_tracking_) context.DrawRectangle(GetTrackedRect(true), ToShapeStyle(GetFrameLook()), false);
        return;
    }
    const Drawing::StateGuard state(context.GetTarget());
    // `outer` takes the place of the tracker's own turn; the two are not combined. Parts were
    // drawn above and are not turned.
    const qv_matrix turn = outer ? *outer : Turn(rect.GetCenter(), GetTotalAngle());
    context.GetTarget().SetTransform(turn * context.GetTarget().GetTransform());
    // With several parts the frame moves out by its line width, to stay clear of their outlines.
    painter.DrawFrame(parts_.size() > 1 ? GetFrameLook().width : 0);
    if (!HasFixedEdges() || !(drawn_edits_ & TrackerEdit::HideHandles)) painter.DrawHandles();
}

// Returns the area where the handle can be hit, `margin_` larger on each side than what is drawn.
// `angle` turns only the drawing and is ignored if `outer` is given; `outer` changes only the
// returned area.
qv_rect CTracker::DrawHandle(IDrawingContextEx& context, const qv_point& point, std::uint32_t hit,
                             const qv_matrix* outer, double angle) const
{
    const HandleLook& look = hit == Rotation ? GetLook().rotation_handle
                             : hit == Curve  ? GetLook().curve_handles
                                             : GetHandleLook();
    {
        const Drawing::StateGuard state(context.GetTarget());
        if (!outer && angle != 0)
            context.GetTarget().SetTransform(Turn(point, angle) * context.GetTarget().GetTransform());
        DrawHandleShape(context, MakeSquare(point, look.size), hit, look, GetFrameLook());
    }
    qv_rect area = MakeSquare(point, look.size + margin_);
    if (outer) area.Transform(*outer);
    return area;
}

const HandleLook& CTracker::GetHandleLook(Content::HandleKind kind) const
{
    if (kind == Content::HandleKind::Rotation) return GetLook().rotation_handle;
    return kind == Content::HandleKind::Adjustment ? GetLook().curve_handles : GetHandleLook();
}

// Only draws; no area is recorded or returned.
void CTracker::DrawHandle(IDrawingContextEx& context, const qv_point& center, Content::HandleKind kind) const
{
    const HandleLook& look = GetHandleLook(kind);
    DrawHandleShape(context, MakeSquare(center, look.size), None, look, GetFrameLook());
}

std::uint32_t CTracker::HitTest(const qv_point& point) const
{
    // Places are those before the object was turned.
    qv_rect rect = object_;
    rect.Transform(view_);
    // The point is turned back instead of turning each area. If a quarter turn about (50, 50)
    // shows the top left corner of a square from 0 to 100 at (100, 0), a point there comes back to
    // (0, 0) and finds TopLeft.
    const qv_point upright = point.Transformed(Turn(rect.GetCenter(), -object_angle_));
    for (const Hit& hit : hits_) {
        if (!hit.rect.ContainsPoint(upright)) continue;
        return !IsShapeMode() && drawn_edits_ == TrackerEdit::Move ? Inside : hit.code;
    }
    return None;
}

std::uint32_t CTracker::GetCursor(const qv_point& point) const
{
    if (is_creating_) return 0;
    constexpr std::pair<std::uint32_t, std::uint32_t> cursors[] = {
        {TopLeft, 3}, {TopRight, 4}, {BottomLeft, 5}, {BottomRight, 6}, {Left, 7},
        {Top, 8},     {Right, 9},    {Bottom, 10},    {Inside, 11},     {Rotation, 12}};
    // During a drag the handle that was taken keeps its cursor, even when the pointer runs ahead
    // of it.
    const std::uint32_t hit = is_tracking_ ? active_ : HitTest(point);
    for (const auto& [handle, cursor] : cursors) {
        if (handle == hit) return cursor;
    }
    // Reached when the code has no cursor in the table. Here the frame includes the edit in
    // progress, so the total angle is the one to turn back.
    const qv_rect rect = GetViewRect();
    return rect.ContainsPoint(point.Transformed(Turn(rect.GetCenter(), -GetTotalAngle()))) ? 1 : 0;
}

} // namespace QV::Viewer
