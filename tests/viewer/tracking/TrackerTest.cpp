// The frame around what is selected follows the pointer.
#include "viewer/tracking/Tracker.h"
#include "graphics/contexts/BitmapContext.h"

using namespace QV;
using namespace QV::Viewer;

namespace {

// Its centre is (300, 400), the point that MakeView moves to the origin before it flips, scales
// and turns.
constexpr qv_rect Page(0, 0, 600, 800);
// Its frame runs from 200 to 320 and from 300 to 380, far enough from the page's edges that no
// drag in the first test is stopped by them.
constexpr qv_rect Object(200, 300, 120, 80);

struct Handle {
    std::uint32_t code;
    /// In the frame as it is seen, from -1 to 1.
    qv_point place;
};
// The places are those on the screen, not on the page: Top is the side with the smaller y
// whichever way the view is turned or flipped.
constexpr Handle Handles[] = {
    {TrackerHit::TopLeft, {-1, -1}},   {TrackerHit::TopRight, {1, -1}}, {TrackerHit::BottomLeft, {-1, 1}},
    {TrackerHit::BottomRight, {1, 1}}, {TrackerHit::Top, {0, -1}},      {TrackerHit::Bottom, {0, 1}},
    {TrackerHit::Left, {-1, 0}},       {TrackerHit::Right, {1, 0}},     {TrackerHit::Inside, {0, 0}}};

/// A page that is shown at one and a half times its size, turned.
qv_matrix MakeView(bool points_down, int rotation)
{
    // With the centre at the origin, the later steps leave it there, and the last one puts it at
    // (700, 700). The page then covers 900 by 1200, or 1200 by 900 when turned by 90 or 270, so
    // all of it has positive coordinates.
    qv_matrix view = qv_matrix::Translation(-300, -400);
    if (!points_down) view.Scale(1, -1, true);
    view.Scale(1.5, 1.5, true);
    view.Rotate(rotation, true);
    return view.Translate(700, 700, true);
}

qv_point GetPlace(const qv_rect& rect, const qv_point& place)
{
    // A place of 0 gives the centre and 1 the far edge: for Object the place (1, -1) is (260 + 60,
    // 340 - 40), which is (320, 300).
    return rect.GetCenter() + qv_point(place.x * rect.width / 2, place.y * rect.height / 2);
}

qv_rect GetSeen(const CTracker& tracker, const qv_matrix& view)
{
    // The tracker's own rectangle is in page coordinates, while the pointer is in those of the
    // view. Turns by quarters keep a rectangle upright, so its transformed bounds are exact.
    qv_rect rect = tracker.GetRect();
    rect.Transform(view);
    return rect;
}

} // namespace

TEST(Tracker, HandlesFollowThePointer)
{
    // No pixel of it is looked at; it only gives Draw a target.
    const auto context = Graphics::CBitmapContext::Create(10, 10, {96, 96}, false);
    for (const bool points_down : {false, true}) {
        for (const int rotation : {0, 90, 180, 270}) {
            const qv_matrix view = MakeView(points_down, rotation);
            for (const Handle& handle : Handles) {
                for (const std::uint32_t modifiers :
                     {0u, Pointer::Shift, Pointer::Control, Pointer::Shift | Pointer::Control}) {
                    // As seen, the frame is 180 by 120, or 120 by 180. The largest step of 30
                    // takes 60 off a side when Shift moves both ends, so no side shrinks to zero
                    // or turns over.
                    for (const qv_point by :
                         {qv_point(30, 21), qv_point(-24, 15), qv_point(18, -12), qv_point(-9, -30)}) {
                        SCOPED_TRACE("handle " + std::to_string(handle.code) + (points_down ? " down " : " up ") +
                                     std::to_string(rotation) + " modifiers " + std::to_string(modifiers >> 20) +
                                     " by " + std::to_string(by.x) + ", " + std::to_string(by.y));
                        // Each combination gets a new tracker, so nothing is left over from the
                        // drag before.
                        CTracker tracker(points_down, 7);
                        tracker.SetEditFlags(3);
                        tracker.SetViewMatrix(view);
                        tracker.SetReferenceRect(Page);
                        tracker.SetRect(Object);
                        tracker.Draw(*context);
                        const qv_rect before = GetSeen(tracker, view);
                        // Without a flip or turn the frame is seen from 550 to 730 and from 550 to
                        // 670, so TopLeft is pressed at (550, 550).
                        const qv_point start = GetPlace(before, handle.place);
                        const auto send = [&](const qv_point& point, std::uint32_t kind) {
                            // Fractions are cut off here, which is one reason why the checks below
                            // allow a difference of 2. Kind and modifiers travel in one number.
                            tracker.OnMouseEvent(std::int32_t(point.x), std::int32_t(point.y), kind | modifiers);
                        };
                        send(start, Pointer::LeftPress);
                        // The following checks mean something only when the intended handle was
                        // caught, so a wrong one ends the test.
                        ASSERT_EQ(tracker.GetActiveHit(), handle.code);
                        send(start + by, Pointer::Move);
                        const qv_rect after = GetSeen(tracker, view);
                        const qv_point moved = GetPlace(after, handle.place) - start;
                        // Dragging the inside moves the frame and keeps its size, with each of the
                        // modifiers.
                        if (handle.code == TrackerHit::Inside) {
                            EXPECT_LE((moved - by).GetLength(), 2);
                            EXPECT_NEAR(after.width, before.width, 0.001);
                            EXPECT_NEAR(after.height, before.height, 0.001);
                            continue;
                        }
                        // The other side stands still, or the middle.
                        const bool keeps_middle = modifiers & Pointer::Shift;
                        // Shift resizes around the middle, Control keeps the ratio of the sides,
                        // and both may be held together.
                        const bool is_proportional = modifiers & Pointer::Control;
                        // The anchor is the place that should not move: for TopLeft (-1, -1) it is
                        // (1, 1), for Left (-1, 0) it is (1, 0), and with Shift it is the centre.
                        const qv_point anchor = keeps_middle ? qv_point() : qv_point(-handle.place.x, -handle.place.y);
                        const qv_point drift = GetPlace(after, anchor) - GetPlace(before, anchor);
                        // A side handle with Control is left out here: only its ratio is checked,
                        // not where the frame stands.
                        if (!is_proportional || handle.code & TrackerHit::Corners) {
                            EXPECT_LE(drift.GetLength(), 0.01);
                        }
                        if (is_proportional) {
                            EXPECT_NEAR(after.width / after.height, before.width / before.height, 0.001);
                            // A corner can't follow both directions when the ratio is fixed. At
                            // 180 by 120, a pull of (30, 21) on the bottom right either adds 30
                            // and 20 or adds 31.5 and 21, so it is enough that one of the two
                            // fits.
                            if (!(handle.code & TrackerHit::Corners)) continue;
                            // The direction that leads is where the pointer is.
                            EXPECT_LE(std::min(std::fabs(moved.x - by.x), std::fabs(moved.y - by.y)), 2);
                            continue;
                        }
                        // A place of 0 marks a direction in which the handle has no say, such as x
                        // for Top, so it is not compared.
                        if (handle.place.x != 0) {
                            EXPECT_NEAR(moved.x, by.x, 2);
                        }
                        if (handle.place.y != 0) {
                            EXPECT_NEAR(moved.y, by.y, 2);
                        }
                    }
                }
            }
        }
    }
}

TEST(Tracker, ObjectsGoWithThePointerAndNoFartherOverTheEdge)
{
    const auto context = Graphics::CBitmapContext::Create(10, 10, {96, 96}, false);
    struct Case {
        qv_rect object;
        qv_point by, moved;
    };
    // Object starts at 200 and can go only 200 to the left. The second object already reaches 700
    // on a page of 600: it may come back, but not go farther right, while y stays free. The last
    // is larger than the page and stops where an edge meets the page's: its left edge after 100
    // (from -100 to 0), its bottom after 50 (from 850 to 800).
    const Case cases[] = {{Object, {-250, 50}, {-200, 50}},
                          {{500, 300, 200, 80}, {-30, 10}, {-30, 10}},
                          {{500, 300, 200, 80}, {30, 10}, {0, 10}},
                          {{-100, -50, 900, 900}, {20, -10}, {20, -10}},
                          {{-100, -50, 900, 900}, {120, -90}, {100, -50}}};
    // Half a turn leaves the outline as it is, so the limits must be the same.
    for (const double angle : {0, 180}) {
        for (const auto& [object, by, moved] : cases) {
            CTracker tracker(true, 3);
            tracker.SetEditFlags(3);
            tracker.SetReferenceRect(Page);
            tracker.SetRect(object);
            tracker.SetObjectAngle(angle);
            tracker.Draw(*context);
            const auto send = [&](const qv_point& point, std::uint32_t kind) {
                tracker.OnMouseEvent(std::int32_t(point.x), std::int32_t(point.y), kind);
            };
            const qv_point start = object.GetCenter();
            send(start, Pointer::LeftPress);
            send(start + by, Pointer::Move);
            // The centres and steps are whole numbers, so nothing is lost on the way to integers
            // and the bound can be tight.
            EXPECT_LT((tracker.GetRect().GetCenter() - start - moved).GetLength(), 0.001) << by.x << " " << angle;
        }
    }
}

TEST(Tracker, FlatLinesStayLines)
{
    const auto context = Graphics::CBitmapContext::Create(10, 10, {96, 96}, false);
    CTracker tracker(true, 3);
    tracker.SetEditFlags(3);
    tracker.SetReferenceRect(Page);
    // With a height of 0, a ratio of new to old height would divide by zero.
    tracker.SetRect({100, 100, 200, 0});
    tracker.Draw(*context);
    // This is the right end of the line, 100 + 200.
    tracker.OnMouseEvent(300, 100, Pointer::LeftPress);
    tracker.OnMouseEvent(340, 150, Pointer::Move);
    const qv_point end = qv_point(300, 100).Transformed(tracker.GetMatrix());
    EXPECT_NEAR(end.x, 340, 10);
    // Only a finite number is asked for in y, as a flat line has no height that could be scaled to
    // reach 150.
    EXPECT_TRUE(std::isfinite(end.y));
}

TEST(Tracker, MakesRectanglesWithinThePage)
{
    // No view matrix is set, and the expected rectangles are in the same coordinates as the
    // pointer.
    CTracker tracker(true, 3);
    tracker.SetReferenceRect(Page);
    struct Case {
        std::uint32_t modifiers;
        qv_point end;
        qv_rect made;
    };
    // Each drag starts at (100, 100). Control makes a square of the shorter side: (160, 180) gives
    // 60 by 60, and towards (20, 40) it ends at (40, 40). Shift takes the start as the centre:
    // (160, 180) gives 60 and 80 to either side. In the last case 200 to either side would leave
    // the page, so both sides are held to 100.
    const Case cases[] = {{0, {160, 180}, {100, 100, 60, 80}},
                          {0, {-50, 180}, {0, 100, 100, 80}},
                          {Pointer::Control, {160, 180}, {100, 100, 60, 60}},
                          {Pointer::Control, {20, 40}, {40, 40, 60, 60}},
                          {Pointer::Shift, {160, 180}, {40, 20, 120, 160}},
                          {Pointer::Shift, {300, 120}, {0, 80, 200, 40}}};
    for (const Case& test : cases) {
        // One tracker serves all cases, so creating is switched on again before each and tracking
        // ended after it.
        tracker.SetCreating(true);
        tracker.OnMouseEvent(100, 100, Pointer::LeftPress);
        tracker.OnMouseEvent(std::int32_t(test.end.x), std::int32_t(test.end.y), Pointer::Move | test.modifiers);
        EXPECT_TRUE(tracker.GetTrackedRect(false).IsEqual(test.made, 0.01)) << test.end.x << " " << test.modifiers;
        tracker.EndTracking();
    }
    // Beside it, from its very edge.
    tracker.SetCreating(true);
    // The page begins at y 0, so this press is one unit above it, and the drag leads farther away.
    // Nothing may be made.
    tracker.OnMouseEvent(100, -1, Pointer::LeftPress);
    tracker.OnMouseEvent(160, -50, Pointer::Move);
    EXPECT_TRUE(tracker.GetRect().IsEmpty());
}
