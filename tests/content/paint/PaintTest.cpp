/*
 * Checks paths, brushes, pens and colour stops on small contents that a CRCHolder makes. Path
 * tests build figures from segments, then compare what is drawn, read back or classified with
 * forms known beforehand. Brush tests set an undo stack on the content and compare a value before
 * a change, after it, after undo and after redo. Objects belong to the content that made them: a
 * copy goes through CloneTo, and a pen or brush handed to another content must throw.
 */
#include "content/paint/FigureShape.h"
#include "content/paint/Pen.h"
#include "graphics/shapes/PathHelper.h"

#include "content/ContentTools.h"

#include <random>

using namespace QV;
using namespace QV::Content;

namespace {

Graphics::PathHelperPtr Draw(const CPath& path)
{
    // A fresh helper per call keeps drawings apart, so one made before a Transform stays as it was
    // and can be compared with one made after it.
    Graphics::PathHelperPtr drawn = Graphics::CreatePathHelper();
    path.Draw(*drawn);
    return drawn;
}

} // namespace

TEST(RichPath, KeepsItsFormUnderEveryMatrix)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(10, 10, 0);
    // In turn: doubling with a shift, a mirror, a turn that also mirrors (determinant -0.36 - 0.64
    // = -1), a stretch of x alone, and a shear. Mirrors reverse the sense in which an arc runs,
    // while the stretch and the shear change its radii and rotation, so these can't just be
    // copied.
    const qv_matrix matrices[] = {{2, 0, 0, 2, 5, 6},
                                  {1, 0, 0, -1, 0, 0},
                                  {0.6, 0.8, 0.8, -0.6, 3, 0},
                                  {3, 0, 0, 1, 0, 0},
                                  {1, 0.2, 1.5, 1, 0, 0}};
    SSegment arc = MakeSegment(SegmentKind::Arc, {{140, 60}});
    arc.radii = {60, 30};
    arc.rotation = 25;
    for (std::size_t index = 0; index < std::size(matrices); ++index) {
        // Forms 0 to 2 share one figure and differ in the arc flags: neither set, only is_large,
        // only is_positive. Form 3 is an ellipse.
        for (const int form : {0, 1, 2, 3}) {
            // Matrix and form in one number: 23 is the third matrix with the ellipse.
            SCOPED_TRACE(index * 10 + form);
            CPath& path = CPath::Create(*content);
            if (form == 3) {
                path.AddEllipse({10, 20, 100, 50}, true, true);
                EXPECT_TRUE(path.GetBounds().IsEqual({10, 20, 100, 50}, 0.1));
            } else {
                arc.is_large = form == 1;
                arc.is_positive = form == 2;
                path.BeginFigure({{40, 40}, true});
                path.AddSegment(arc);
                path.AddSegment(MakeSegment(SegmentKind::Curve, {{150, 80}, {120, 120}, {100, 100}}));
                path.AddSegment(MakeSegment(SegmentKind::SmoothCurve, {{80, 90}, {70, 110}}));
                path.AddSegment(MakeSegment(SegmentKind::QuadraticCurve, {{50, 130}, {30, 90}}));
            }
            // The expected outline has to be taken before the next step, because Transform changes
            // the path in place. Here the matrix is applied to the finished drawing, there to the
            // segments, and both ways must agree.
            const Graphics::PathHelperPtr wanted = Draw(path)->CreateTransformed(matrices[index]);
            path.Transform(matrices[index]);
            const Graphics::PathHelperPtr drawn = Draw(path);
            EXPECT_GT(drawn->GetCoverage(*wanted, true), 0.995);
            EXPECT_GT(drawn->GetCoverage(*wanted, false), 0.995);
            // The bounds may be larger than the drawing but must hold it; the 0.01 allows for
            // rounding.
            qv_rect bounds = path.GetBounds();
            bounds.InflateXY(0.01, 0.01);
            EXPECT_TRUE(bounds.ContainsRect(drawn->GetBounds(0)));
        }
    }
}

TEST(RichPath, FiguresCanBeReadAndChangedOneByOne)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(10, 10, 0);
    IPath& path = content->CreatePath();
    EXPECT_TRUE(path.GetBounds().IsEqual({}));
    path.AddRectangle({0, 0, 10, 10}, true, true);
    path.AddLine({20, 20}, {30, 30});
    // A figure pointer stands for an index, not for the figure that was there when it was fetched.
    // After figure 0 is removed below, box shows the line, which moved from 1 to 0, and line
    // throws because index 1 is gone.
    const ISmartPtr<IFigure> line = path.GetFigure(1), box = path.GetFigure(0);
    EXPECT_EQ(box->GetSegmentCount(), 4u);
    // These ends fix where the rectangle begins and which way round it goes: segment 1 ends at
    // (10, 0), segment 3 at (0, 10).
    EXPECT_EQ(box->GetSegment(3).GetEnd(), qv_point(0, 10));
    EXPECT_EQ(box->GetSegment(1).GetEnd(), qv_point(10, 0));
    EXPECT_THROW(box->GetSegment(4), CException);
    // A view made before sees what others change.
    box->InsertSegment(4, MakeSegment(SegmentKind::Curve, {{1, 2}, {3, 4}, {5, 6}}));
    EXPECT_EQ(line->GetSegment(0).GetEnd(), qv_point(30, 30));
    // With the four sides gone, the curve added behind them moves to index 0.
    box->RemoveSegments(0, 4);
    EXPECT_EQ(box->GetSegment(0).kind, SegmentKind::Curve);
    // One segment is left, so a count of 2 reaches past the end and throws instead of being cut.
    EXPECT_THROW(box->RemoveSegments(0, 2), CException);
    path.RemoveFigure(0);
    EXPECT_EQ(box->GetStartPoint(), qv_point(20, 20));
    EXPECT_THROW(line->GetStartPoint(), CException);
    // A figure without segments shows nothing, wherever it is.
    path.InsertFigure(0)->SetStartPoint({-100, -100});
    EXPECT_TRUE(path.GetBounds().IsEqual({20, 20, 10, 10}));

    const ISmartPtr<IPathBuilder> builder = path.CreateBuilder();
    // A builder needs BeginFigure before any drawing call and EndFigure before the next
    // BeginFigure; both breaches throw.
    EXPECT_THROW(builder->LineTo({1, 1}), CException);
    builder->BeginFigure({0, 0});
    EXPECT_THROW(builder->BeginFigure({0, 0}), CException);
    builder->BezierTo({0, 1}, {1, 2}, {10, 10});
    builder->ArcTo({20, 15});
    builder->EndFigure(true);
    // Index 2, because the empty figure is 0 and the line is 1. ArcTo takes its radii from the
    // distance between its ends: (10, 10) to (20, 15) gives 10 and 5.
    EXPECT_EQ(path.GetFigure(2)->GetSegment(1).radii, qv_point(10, 5));
    EXPECT_TRUE(path.GetFigure(2)->IsClosed());
}

TEST(RichPath, FiguresAreTakenForWhatTheyLookLike)
{
    // The first point starts the figure and each further one adds a line segment, so a single
    // point makes a figure without segments.
    struct Case {
        FigureShape shape;
        bool is_closed;
        std::vector<qv_point> lines;
    };
    // The corners (0, 0) to (0, 4) are a rectangle when closed and a polyline when open, but again
    // a rectangle if a fifth point leads back to the start. Slanted sides make a polygon, and ten
    // equal points are none of these.
    const Case cases[] = {
        {FigureShape::Empty, false, {{0, 0}}},
        {FigureShape::Line, false, {{0, 0}, {9, 4}}},
        {FigureShape::Rectangle, true, {{0, 0}, {9, 0}, {9, 4}, {0, 4}}},
        {FigureShape::Polyline, false, {{0, 0}, {9, 0}, {9, 4}, {0, 4}}},
        {FigureShape::Rectangle, false, {{0, 0}, {9, 0}, {9, 4}, {0, 4}, {0, 0}}},
        {FigureShape::Polygon, true, {{0, 0}, {9, 1}, {8, 5}, {-1, 4}}},
        {FigureShape::Other, false, std::vector<qv_point>(10, {1, 2})},
    };
    CRCHolder holder;
    const auto content = holder.CreateRichContent(10, 10, 0);
    for (const Case& test : cases) {
        SCOPED_TRACE(test.lines.size());
        CPath& path = CPath::Create(*content);
        path.BeginFigure({test.lines[0], true});
        for (std::size_t index = 1; index < test.lines.size(); ++index)
            path.AddSegment(MakeSegment(SegmentKind::Line, {test.lines[index]}));
        path.GetFigure(0)->SetClosed(test.is_closed);
        EXPECT_EQ(FigureShape(path.GetFigure(0)->ClassifyShape()), test.shape);
    }

    // As drawing programs write it.
    CPath& ellipse = CPath::Create(*content);
    // A cubic curve comes close to a quarter circle when its control points lie 0.5522848 of the
    // radius from its ends. Radii 30 and 15 around (40, 35) give about 16.57 and 8.28.
    const double x = 0.5522848 * 30, y = 0.5522848 * 15;
    ellipse.BeginFigure({{40, 20}, true});
    ellipse.AddSegment(MakeSegment(SegmentKind::Curve, {{40 + x, 20}, {70, 35 - y}, {70, 35}}));
    ellipse.AddSegment(MakeSegment(SegmentKind::Curve, {{70, 35 + y}, {40 + x, 50}, {40, 50}}));
    ellipse.AddSegment(MakeSegment(SegmentKind::Curve, {{40 - x, 50}, {10, 35 + y}, {10, 35}}));
    ellipse.AddSegment(MakeSegment(SegmentKind::Curve, {{10, 35 - y}, {40 - x, 20}, {40, 20}}));
    const auto quarters = ellipse.GetFigure(0);
    EXPECT_EQ(FigureShape(quarters->ClassifyShape()), FigureShape::Ellipse);
    // Three quarters are no known shape. Taking two more away leaves a single quarter, which
    // counts as an arc.
    quarters->RemoveSegments(3, 1);
    EXPECT_EQ(FigureShape(quarters->ClassifyShape()), FigureShape::Other);
    quarters->RemoveSegments(1, 2);
    EXPECT_EQ(FigureShape(quarters->ClassifyShape()), FigureShape::Arc);
}

TEST(RichBrushes, ChangesGoBackAndForth)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(10, 10, 0);
    Tools::CSteps steps;
    content->SetUndoStack(&steps);
    // Runs one change and compares what read returns at each stage. The first comparison makes
    // sure that the change shows at all, as otherwise undo and redo would pass without doing
    // anything. It ends in the redone state, on which the next check builds. A failed ASSERT
    // leaves only this lambda.
    const auto check = [&](auto change, auto read) {
        const auto before = read();
        change();
        const auto after = read();
        EXPECT_FALSE(before == after);
        ASSERT_TRUE(steps.Undo());
        EXPECT_TRUE(read() == before);
        ASSERT_TRUE(steps.Redo());
        EXPECT_TRUE(read() == after);
    };
    auto& linear = static_cast<CLinearGradientBrush&>(content->CreateBrush(BrushKind::LinearGradient));
    PDF::IObject* pattern = holder.GetDocument().GetDOMService().GetObjectStorage().MakeDictionary();
    // Gives the brush a source before the first check. The end point and the pattern are then read
    // as a pair, so undo has to bring back both.
    linear.SetSource({pattern, nullptr});
    // What the page had is no longer true, until the change is undone.
    check(
        [&] {
            linear.SetEndPoint({3, 4});
        },
        [&] { return std::pair(linear.GetEndPoint(), linear.GetSource().pattern); });
    IColorStops& stops = content->CreateColorStops();
    check([&] { stops.AddStop(0.5, CColorValue(ColorKind::RGB8)); }, [&] { return stops.GetCount(); });
    // Works on the stop that the redo of the check before has left.
    check([&] { stops.Clear(); }, [&] { return stops.GetCount(); });
    check([&] { linear.SetColorStops(stops); }, [&] { return linear.GetColorStops(); });
    auto& image = static_cast<IImageBrush&>(content->CreateBrush(BrushKind::Image));
    check([&] { image.SetImage(Tools::MakePicture(3, 4)); },
          [&] { return std::pair(image.GetImage(), image.GetViewport()); });
    check([&] { image.SetViewport({1, 2, 3, 4}); }, [&] { return image.GetViewport(); });
    IDashStyle& dashes = content->CreateDashStyle();
    check([&] { dashes.AddDash(3); }, [&] { return dashes.GetCount(); });
    IPen& pen = content->CreatePen(2);
    check([&] { pen.SetDashStyle(dashes); }, [&] { return pen.GetDashStyle(); });
    check([&] { pen.SetLineJoin(PenJoin::Bevel); }, [&] { return pen.GetLineJoin(); });

    // Nothing of another content is taken.
    const auto other = holder.CreateRichContent(10, 10, 0);
    EXPECT_THROW(other->CreatePen(1).SetDashStyle(dashes), CException);
    CRichVector& box = Tools::AddBox(other->GetObjects(), {0, 0, 1, 1});
    EXPECT_THROW(box.SetFillBrush(&linear), CException);
    EXPECT_THROW(box.SetPen(&pen), CException);
    // The steps were declared after the content and are destroyed first, so the content lets go of
    // them here.
    content->SetUndoStack(nullptr);
}

TEST(RichBrushes, StopsOfOnePlaceKeepTheirOrder)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(10, 10, 0), other = holder.CreateRichContent(10, 10, 0);
    CColorStops& stops = CColorStops::Create(*content);
    // Added out of order, the stops must sort by offset, and the three at 0.5 keep the order in
    // which they came: greys 0, 1, 2, 3, 9. The grey of each of the first four thus equals its
    // index.
    for (const auto& [offset, grey] : {std::pair(1.0, 9), {0.5, 1}, {0.5, 2}, {0.0, 0}, {0.5, 3}}) {
        CColorValue color(ColorKind::Gray8);
        color.GetBytes()[0] = std::uint8_t(grey);
        stops.AddStop(offset, color, 0.5);
    }
    const CCopyScope scope(*other, {});
    const CColorStops& copy = stops.CloneTo(*other);
    for (std::uint32_t index = 0; index < 4; ++index) EXPECT_EQ(copy.GetColor(index).GetBytes()[0], index);
    EXPECT_EQ(copy.GetOpacity(2), 0.5);
    // The ends 0 and 1 are taken as offsets; 1.5 lies beyond and throws.
    EXPECT_THROW(stops.AddStop(1.5, CColorValue(ColorKind::Gray8), 1), CException);
}
