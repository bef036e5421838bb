#include "graphics/shapes/PathHelper.h"
#include "graphics/shapes/Clipper.h"

#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/core/DOMService.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::Graphics;

namespace {

PathHelperPtr MakeSquare(double x, double size)
{
    const PathHelperPtr path = CreatePathHelper();
    path->AddRectangle({x, 0, size, size}, true);
    path->EndPath(true);
    return path;
}

} // namespace

TEST(PathHelper, EndsOfLinesMoveToPixelCentres)
{
    const auto first_point = [](const qv_matrix* device) {
        const PathHelperPtr path = CreatePathHelper(device);
        path->MoveTo({0.3, 0.3}, true);
        path->LineTo({0.3, 9.9});
        path->EndPath(true);
        return path->GetBounds(0).GetOrigin();
    };
    const qv_matrix twice = qv_matrix::Scaling(2, 2), turned = qv_matrix::Rotation(90);
    EXPECT_NEAR(first_point(&twice).x, 0.25, 1e-6);
    EXPECT_NEAR(first_point(&turned).x, 0.3, 1e-6);
    EXPECT_NEAR(first_point(nullptr).x, 0.3, 1e-6);
}

TEST(PathHelper, ComparesAndCombines)
{
    const PathHelperPtr square = MakeSquare(0, 10), inner = MakeSquare(2, 5), apart = MakeSquare(20, 10);
    EXPECT_TRUE(square->IsRectangle());
    EXPECT_TRUE(inner->Intersects(*square, true));
    EXPECT_FALSE(square->Intersects(*inner, true));
    EXPECT_TRUE(square->Intersects(*inner, false));
    EXPECT_FALSE(square->Intersects(*apart, false));
    EXPECT_TRUE(square->IntersectsQuad(qv_quad({9, 9, 5, 5}, true)));
    EXPECT_TRUE(square->ContainsRect({1, 1, 3, 3}, nullptr));
    EXPECT_DOUBLE_EQ(inner->GetCoverage(*square, true), 1);
    EXPECT_NEAR(inner->GetCoverage(*square, false), 0.25, 0.001);
    EXPECT_DOUBLE_EQ(apart->GetCoverage(*square, true), 0);
    EXPECT_TRUE(square->HitTest({-0.4, 5}, 1));
    EXPECT_FALSE(square->HitTest({-0.4, 5}, 0));

    const PathHelperPtr result = CreatePathHelper();
    square->Combine(*inner, qv_matrix::Scaling(2, 2), Drawing::CombineMode::Difference, result.Get());
    EXPECT_NEAR(Drawing::GetArea(*result->GetGeometry()), 300, 0.1);
    EXPECT_TRUE(square->IsRectangle());
    square->Combine(*apart, {}, Drawing::CombineMode::Union, nullptr);
    EXPECT_TRUE(square->GetBounds(0).IsEqual({0, 0, 30, 10}, 0.01));

    const PathHelperPtr unfinished = CreatePathHelper();
    EXPECT_TRUE(unfinished->GetBounds(2).IsEqual({}, 0));
    EXPECT_EQ(Tools::CodeOf([&] { unfinished->HitTest({0, 0}, 1); }), Error::InvalidUse);
}

TEST(PathHelper, BecomesContentWithItsRectangles)
{
    Drawing::GeometryBuilder builder;
    builder.AddRectangle({10, 10, 20, 5});
    builder.MoveTo(0, 0);
    builder.LineTo(4, 0);
    builder.CubicTo(5, 1, 5, 2, 4, 3);
    builder.Close();
    PDF::CDom document;
    const auto graphics = MakeRef<PDF::Content::CPDFGraphics>(*document.GetObjectStorage().MakeDictionary());
    const auto replay = [&](const qv_matrix& matrix) {
        ReplayGeometry(*builder.Finish(Drawing::FillRule::EvenOdd), matrix, *graphics);
        graphics->EndPath(PathEnd::Fill);
        return ReadWholeStream(*graphics->GetContentData());
    };
    EXPECT_EQ(replay({1, 0, 0, -1, 0, 100}), "10 90 20 -5 re\n0 100 m\n4 100 l\n5 99 5 98 4 97 c\nh\nf*\n ");
}

TEST(PolygonClipping, CurvesKeepTheirShape)
{
    using Clipper::CClipper;
    CClipper clipper(1'000'000, 0.0001);
    // An S: the middle of each half lies on the chord.
    clipper.MoveTo({0, 0}, false);
    clipper.CurveTo({10, 30}, {20, -30}, {30, 0});
    clipper.LineTo({30, 50});
    clipper.LineTo({0, 50});
    clipper.MoveTo({0, -50}, true);
    clipper.LineTo({15, -50});
    clipper.LineTo({15, 50});
    clipper.LineTo({0, 50});
    const auto& paths =
        clipper.Execute(CClipper::Operation::Intersection, CClipper::Rule::NonZero, CClipper::Rule::NonZero);
    ASSERT_EQ(paths.size(), 1u);
    EXPECT_GT(paths[0].size(), 10u);
    clipper.Clear();
    clipper.MoveTo({std::nan(""), 0}, false);
    clipper.CurveTo({1e300, 0}, {0, 1e300}, {5, 5});
    clipper.Execute(CClipper::Operation::Union, CClipper::Rule::NonZero, CClipper::Rule::NonZero);
}

TEST(PolygonClipping, OutlinesThatCrossThemselvesAMillionTimesAreRefused)
{
    using Drawing::PolygonClipper;
    const auto unite = [](double step, std::uint64_t crossings) {
        // A wheel of so many points, each of which lies this share of a turn behind the last one.
        PolygonClipper clipper(1000);
        Drawing::Polygon wheel;
        for (int point = 0; point < 2001; ++point)
            wheel.push_back({100 * std::cos(point * step), 100 * std::sin(point * step)});
        clipper.AddSubject(std::move(wheel));
        CStepBudget budget(crossings);
        return clipper
            .Execute(PolygonClipper::Operation::Union, PolygonClipper::Rule::NonZero, PolygonClipper::Rule::NonZero,
                     &budget)
            .areas.size();
    };
    constexpr double turn = 2 * std::numbers::pi / 2001;
    EXPECT_EQ(unite(turn, 100), 1u) << "a circle crosses nothing";
    EXPECT_THROW(unite(1000 * turn, 1'000'000), CException);
}
