// What the window system tells a viewer's window, without a screen.
#include "viewer/ToolKinds.h"
#include "viewer/window/WindowFixture.h"

#include <numbers>

namespace {

using namespace Tools;

/// What the window tells in a minute. The host may close it at any time.
class CWindowSession final : public IViewerEvents {
public:
    using Answer = std::function<void(CWinViewer& window)>;
    // The turn is the number of the event, counted from 0, at which the answer is given.
    CWindowSession(std::size_t turn, Answer answer) : turn_(turn), answer_(std::move(answer)) {}

    // Plays a fixed series of steps and stops as soon as the host has closed the window. With the
    // same document, the events come in the same order up to the answer, so a turn found in one
    // run can be aimed at in another.
    void Run(PDF::CDoc& document)
    {
        window_ = MakeRef<CWinViewer>(WindowStyle::ScrollBars);
        // As long as there is a window.
        window_->AddRef();
        window_->SetEventSink(this);
        window_->GetViewer()->GetConfig().GetConfigPDF().SetWidgetFlag(true);
        using Kind = OS::PointerInput::Kind;
        // Returns a step to be run later, so it copies its numbers.
        const auto point = [](Kind kind, std::int32_t x, std::int32_t y, std::int32_t wheel = 0) {
            return [=](OS::IWindowListener& window) { window.OnPointer({kind, false, x, y, wheel, {}}); };
        };
        const auto paint = [&](OS::IWindowListener& window) {
            // Paints until nothing is left to draw. The host may close the window during any of
            // these calls, so it is looked at before each.
            while (window_ && window.OnPaint()) {
            }
        };
        const std::function<void(OS::IWindowListener&)> steps[] = {
            [](OS::IWindowListener& window) { window.OnResize(300, 200); },
            [&](OS::IWindowListener&) { window_->GetViewer()->SetDocument(document.CreateViewable().Get()); },
            paint,
            [](OS::IWindowListener& window) { window.OnFocus(true); },
            point(Kind::Move, 100, 60),
            point(Kind::Press, 100, 60),
            point(Kind::Release, 100, 60),
            [](OS::IWindowListener& window) { window.OnText(u"Ada"); },
            paint,
            [](OS::IWindowListener& window) {
                window.OnKey({Key::Tab, true, {}});
            },
            point(Kind::Wheel, 100, 60, -240),
            point(Kind::Press, 295, 195),
            paint,
            point(Kind::Release, 295, 195),
            [](OS::IWindowListener& window) { window.OnResize(500, 100); },
            paint,
            [](OS::IWindowListener& window) { window.OnFocus(false); },
        };
        for (const auto& step : steps) {
            if (window_) step(*window_.Get());
        }
        // When the host has not closed the window, it is closed here, so every session ends in the
        // same way.
        if (window_) Close();
    }
    void Close()
    {
        // The member is emptied first, so that Run and OnEvent see at once that the window is
        // gone. The local reference keeps the object alive until OnDestroyed has returned.
        const ISmartPtr<CWinViewer> window = std::exchange(window_, nullptr);
        window->SetEventSink(nullptr);
        static_cast<OS::IWindowListener&>(*window).OnDestroyed();
    }
    void OnEvent(ViewerEvent&) override
    {
        // The count goes on even when nothing is answered. As it is raised before the answer is
        // called, events caused by the answer itself have higher numbers and don't call it again.
        if (count++ == turn_ && window_) answer_(*window_);
    }
    std::size_t count = 0;

private:
    const std::size_t turn_;
    const Answer answer_;
    ISmartPtr<CWinViewer> window_;
};

TEST(WindowHosts, MayAnswerWithAnything)
{
    const auto document = MakeTextForm(), other = Tools::MakeDocument({{100, 100}, {900, 900}});
    // This turn is never reached, so the empty answer is never called. The run only counts the
    // events.
    CWindowSession first(std::size_t(-1), {});
    first.Run(*document);
    // With few events the loops below would prove little.
    ASSERT_GT(first.count, 20u);
    // The answers are made once but the sessions many times, so the one that closes finds its
    // session through this pointer. It must be set before Run.
    CWindowSession* present = nullptr;
    // Each is called from within an event, while the window is still busy with the step that
    // caused it.
    const CWindowSession::Answer answers[] = {
        [&](CWinViewer&) { present->Close(); },
        [&](CWinViewer& window) { window.GetViewer()->SetDocument(other->CreateViewable().Get()); },
        [](CWinViewer& window) { static_cast<OS::IWindowListener&>(window).OnResize(20, 10); },
        [](CWinViewer& window) { static_cast<OS::IWindowListener&>(window).OnPaint(); },
        [](CWinViewer& window) { window.GetViewer()->GetCanvas().SetZoomMode(ZoomMode::FitWidth); },
    };
    for (const auto& answer : answers) {
        // Every answer is tried at every event of the first run: with 30 events this makes 150
        // sessions. There is nothing to compare; it is enough that each of them comes to its end.
        for (std::size_t turn = 0; turn < first.count; ++turn) {
            SCOPED_TRACE(std::to_string(&answer - answers) + " at event " + std::to_string(turn));
            CWindowSession session(turn, answer);
            present = &session;
            session.Run(*document);
        }
    }
}

class GestureTest : public ::testing::Test {
protected:
    // Sends one gesture: the first argument is marked as its beginning, the others continue it.
    void Send(OS::GestureKind kind, std::initializer_list<double> arguments)
    {
        OS::IWindowListener& listener = *window_;
        bool begins = true;
        for (const double argument : arguments)
            listener.OnGesture({kind, std::exchange(begins, false), 100, 100, argument});
    }

    const ISmartPtr<CWinViewer> window_ = MakeRef<CWinViewer>(0);
    const ISmartPtr<PDF::CDoc> document_ = Tools::MakeDocument({{500, 700}});
};

TEST_F(GestureTest, WheelKeysAndDraggingScroll)
{
    const ISmartPtr<IViewer> viewer = window_->GetViewer();
    const auto pages = MakeDocument({{500, 700}, {500, 700}, {500, 700}, {500, 700}});
    OS::IWindowListener& listener = *window_;
    listener.OnResize(400, 400);
    viewer->SetDocument(pages->CreateViewable().Get());
    IViewerCanvas& canvas = viewer->GetCanvas();
    using Kind = OS::PointerInput::Kind;
    // The pointer stays at one place, so that only the wheel's amount differs.
    const auto turn = [&](Kind kind, std::int32_t wheel) { listener.OnPointer({kind, false, 200, 200, wheel, {}}); };
    // Touchpads send parts of a notch, and each direction has its own.
    for (const int part : {-50, -50}) turn(Kind::Wheel, part);
    for (const int part : {60, 60}) turn(Kind::HorizontalWheel, part);
    EXPECT_EQ(qv_point(canvas.GetScrollX(), canvas.GetScrollY()), qv_point(100, 0));
    turn(Kind::Wheel, -50);
    EXPECT_EQ(canvas.GetScrollY(), 100);
    // Two notches back would lead from 100 to -100, so the position stops at 0.
    turn(Kind::HorizontalWheel, -240);
    EXPECT_EQ(canvas.GetScrollX(), 0);

    OS::KeyInput key{Key::PageDown, true, {}};
    listener.OnKey(key);
    // One page down is the height of the view: 100 + 400.
    EXPECT_EQ(canvas.GetScrollY(), 500);
    key.held.right_control = true;
    // With two columns a step goes down a row, from page 0 to 2. The next would be 4, but the last
    // is 3.
    canvas.SetColumns(2);
    canvas.GoToPagePoint(0, {});
    EXPECT_TRUE(listener.OnKey(key));
    EXPECT_EQ(canvas.GetCurrentPage(), 2);
    EXPECT_TRUE(listener.OnKey(key));
    EXPECT_EQ(canvas.GetCurrentPage(), 3) << "no further than the last one";

    canvas.SetScrollPosition(100, 100);
    const auto drag = [&] {
        listener.OnPointer({Kind::Press, false, 200, 200, 0, {}});
        listener.OnPointer({Kind::Move, false, 170, 260, 0, {}});
        listener.OnPointer({Kind::Release, false, 170, 260, 0, {}});
        return qv_point(canvas.GetScrollX(), canvas.GetScrollY());
    };
    // The position is unchanged, so the second drag starts from (100, 100) too. There the pointer
    // goes by (-30, 60) and the position the other way, to (130, 40).
    EXPECT_EQ(drag(), qv_point(100, 100)) << "only when the host wants it";
    window_->SetDragPanning(true);
    EXPECT_EQ(drag(), qv_point(130, 40));
}

TEST_F(GestureTest, WhatIsDraggedReachesToThePointerAfterTheWheel)
{
    OS::IWindowListener& listener = *window_;
    listener.OnResize(400, 400);
    // The casts to references throw when the type is another, which fails the test.
    auto& viewer = dynamic_cast<CViewer&>(*window_->GetViewer());
    viewer.SetDocument(document_->CreateViewable().Get());
    viewer.SetTool(ToolKind::Tracker);
    using Kind = OS::PointerInput::Kind;
    listener.OnPointer({Kind::Press, false, 100, 100, 0, {}});
    listener.OnPointer({Kind::Move, false, 200, 200, 0, {}});
    // The page moves under a pointer that stands still, and no further move is sent. The end of
    // the drag has to be found anew all the same.
    listener.OnPointer({Kind::Wheel, false, 200, 200, -240, {}});
    EXPECT_GT(viewer.GetCanvas().GetScrollY(), 0);
    const qv_point end = dynamic_cast<IToolTracker&>(viewer.GetTool()->GetToolState()).GetEndPoint();
    // The end point is kept in page coordinates, so it is brought back to the window to be
    // compared with the pointer's y of 200.
    const qv_point place = end.Transformed(viewer.GetCanvas().GetPageViewMatrix(0));
    EXPECT_NEAR(place.y, 200, 1);
}

TEST_F(GestureTest, TurningAndZooming)
{
    const ISmartPtr<IViewer> viewer = window_->GetViewer();
    viewer->SetViewSize(400, 400);
    viewer->SetDocument(document_->CreateViewable().Get());
    IViewerCanvas& canvas = viewer->GetCanvas();
    // Gestures give their angles in radians.
    const auto degrees = [](double angle) { return angle * std::numbers::pi / 180; };

    Send(OS::GestureKind::Rotate, {0, degrees(40)});
    EXPECT_EQ(canvas.GetRotation(), 0u) << "only when the host wants it";
    window_->SetGestureRotate(true);
    window_->SetGestureZoom(true);
    // 20 degrees are too few for a turn, while 40 are enough below.
    Send(OS::GestureKind::Rotate, {0, degrees(10), degrees(20)});
    EXPECT_EQ(canvas.GetRotation(), 0u);
    // The angle passes the threshold twice, but one gesture turns the pages once at most.
    Send(OS::GestureKind::Rotate, {0, degrees(40), degrees(80), degrees(20), degrees(40)});
    EXPECT_EQ(canvas.GetRotation(), 90u);
    // Two gestures of their own turn twice: from 90 to 0 and on to 270.
    Send(OS::GestureKind::Rotate, {0, degrees(-40)});
    Send(OS::GestureKind::Rotate, {0, degrees(-40)});
    EXPECT_EQ(canvas.GetRotation(), 270u);

    const double zoom = canvas.GetZoom();
    // The 0 only begins the gesture. The distance of 100 is the measure for what follows, so 150
    // means one and a half times the zoom.
    Send(OS::GestureKind::Zoom, {0, 100, 150});
    EXPECT_NEAR(canvas.GetZoom(), zoom * 1.5, 0.01);

    // The pages go with the fingers.
    window_->SetGesturePan(true);
    canvas.SetScrollPosition(100, 100);
    OS::IWindowListener& listener = *window_;
    listener.OnGesture({OS::GestureKind::Pan, true, 200, 200, 0});
    // The fingers go by (30, -40) and the position the other way: 100 - 30 and 100 + 40.
    listener.OnGesture({OS::GestureKind::Pan, false, 230, 160, 0});
    EXPECT_EQ(qv_point(canvas.GetScrollX(), canvas.GetScrollY()), qv_point(70, 140));
}

} // namespace
