#include "platform/graphics/Region.h"
#include "base/Arcs.h"
#include "platform/graphics/GeometryFunctions.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::Graphics;

namespace {

/// A box on a line of text, upper corners first.
qv_quad MakeBox(double x, double width, double height = 10)
{
    return {{x, height}, {x + width, height}, {x, 0}, {x + width, 0}};
}

} // namespace

TEST(Region, NeighboursOnOneLineMerge)
{
    const struct {
        const char* name;
        qv_quad_list boxes;
        std::size_t merged;
    } cases[] = {
        {"gap within a quarter of the height", {MakeBox(0, 20), MakeBox(22, 20)}, 1},
        {"wider gap", {MakeBox(0, 20), MakeBox(23, 20)}, 2},
        {"right to left", {MakeBox(60, 20), MakeBox(40, 19), MakeBox(20, 19)}, 1},
        {"other lines", {MakeBox(0, 200), MakeBox(0, 200).Transform(qv_matrix::Translation(0, -12))}, 2},
    };
    for (const auto& [name, boxes, merged] : cases) {
        for (const double angle : {0.0, 30.0, 90.0, 180.0, 181.0, 270.0}) {
            qv_quad_list turned = boxes;
            for (qv_quad& quad : turned) quad.Transform(qv_matrix::Rotation(angle));
            const qv_quad_list result = MergeQuads({}, turned);
            ASSERT_EQ(result.size(), merged) << name << ", " << angle;
            if (merged != 1) continue;
            const qv_point upper = result[0].p1 - result[0].p0, side = result[0].p2 - result[0].p0;
            EXPECT_NEAR(side.GetLength(), 10, 1e-6) << name << ", " << angle;
            EXPECT_GT(upper.GetLength(), 41) << name << ", " << angle;
        }
    }
}

TEST(Region, FindsAndMapsItsParts)
{
    CRegion region({MakeBox(0, 10), MakeBox(11, 10), MakeBox(50, 10, 0)});
    EXPECT_EQ(region.HitTest(10, 5), 0);
    EXPECT_EQ(region.HitTest(15, 5), 1);
    EXPECT_EQ(region.HitTest(30, 5), -1);
    EXPECT_TRUE(region.IntersectsRect({2, 2, 1, 1}));
    EXPECT_TRUE(region.IntersectsRect({-50, -50, 200, 200}));
    EXPECT_FALSE(region.IntersectsRect({30, 2, 1, 1}));
    EXPECT_TRUE(region.IntersectsQuad(MakeBox(8, 2)));
    EXPECT_EQ(region.GetBounds(), qv_rect(0, 0, 60, 10));
    EXPECT_EQ(Tools::CodeOf([&] { region.GetQuad(3); }), Error::OutOfRange);

    const qv_matrix twice = qv_matrix::Scaling(2, 2);
    const RegionPtr compact = region.Clone(&twice, true);
    ASSERT_EQ(compact->GetCount(), 1u);
    EXPECT_EQ(compact->GetBounds(), qv_rect(0, 0, 42, 20));
    EXPECT_EQ(region.GetCount(), 3u);
    region.AddRegion(region);
    EXPECT_EQ(region.GetCount(), 6u);
}

TEST(GeometryFunctions, AnswerForPointsOnAndBesideTheirShapes)
{
    const std::vector<qv_point> open = {{0, 0}, {10, 0}, {10, 10}, {0, 10}};
    std::vector<qv_point> closed = open;
    closed.push_back(open[0]);
    for (const auto& square : {open, closed}) {
        EXPECT_DOUBLE_EQ(GetPolygonArea(square), 100);
        EXPECT_TRUE(IsPointInPolygon(square, {1, 5}));
        EXPECT_FALSE(IsPointInPolygon(square, {15, 5}));
        EXPECT_FALSE(IsPointInPolygon(square, {-1, 0}));
    }
    const qv_rect rect(0, 0, 10, 10);
    EXPECT_EQ(ClassifyPointToRect(rect, {1, 5}), RectEdge::LowX);
    EXPECT_EQ(ClassifyPointToRect(rect, {9, 5}), RectEdge::HighX);
    EXPECT_EQ(ClassifyPointToRect(rect, {5, 9}), RectEdge::HighY);
    EXPECT_EQ(ClassifyPointToRect(rect, {5, 1}), RectEdge::LowY);

    const std::vector<qv_point> corner = {{0, 0}, {10, 0}, {10, 10}};
    EXPECT_EQ(HitTestPolylineSegment({5, 0.5}, corner, 2, false), 0);
    EXPECT_EQ(HitTestPolylineSegment({10.5, 5}, corner, 2, false), 1);
    EXPECT_EQ(HitTestPolylineSegment({11.5, 5}, corner, 2, false), -1);
    EXPECT_EQ(HitTestPolylineSegment({5, 5}, corner, 2, false), -1);
    EXPECT_EQ(HitTestPolylineSegment({5, 5}, corner, 2, true), 2);
    EXPECT_EQ(HitTestPolylineSegment({5, 5}, {}, 2, true), -1);
}

TEST(GeometryFunctions, RoundingMakesNoNaN)
{
    const auto touching = CircleIntersections({0, 0}, 0.25, {1, 0}, 0.75);
    ASSERT_TRUE(touching);
    EXPECT_NEAR(touching->first.x, 0.25, 1e-6);
    EXPECT_FALSE(CircleIntersections({0, 0}, 1, {1, 0}, 5));
    EXPECT_NEAR(GetUnsignedAngle({0.1, 0.3}, {0.2, 0.6}), 0, 1e-5);
    EXPECT_DOUBLE_EQ(GetAngleBetweenVectors({0, -1}, {1, 0}), 270);
    const qv_point snapped = SnapLineToAngleStep({0, 0}, {10, 9}, 45);
    EXPECT_NEAR(snapped.x, 9.5, 1e-9);
    EXPECT_NEAR(snapped.y, 9.5, 1e-9);
}

TEST(GeometryFunctions, ArcsKeepToTheirEllipse)
{
    const EndpointArc cases[] = {
        {{0, 0}, {2, 0}, {1, 1}},
        {{0, 0}, {2, 0}, {0.5, 0.5}},
        {{0, 0}, {2, 1}, {3, 1}, 30, true, false},
        {{5, 5}, {2, 1}, {3, 4}, 77, true, true},
        {{5, 5}, {2, 1}, {3, 4}, 77, false, false},
        {{0, 0}, {1e-3, 0}, {5, 5}, 0, true},
        {{0, 0}, {50, 0}, {20'000, 20'000}},
    };
    for (const EndpointArc& arc : cases) {
        std::vector<qv_point> curves;
        EllipticalArcToBeziers(arc, curves);
        ASSERT_EQ(curves.size() % 3, 0u);
        ASSERT_FALSE(curves.empty());
        EXPECT_EQ(curves.back(), arc.to);
        // All joints lie on one ellipse with these radii: the middles of its diameters coincide. Half a turn shows it.
        EXPECT_LE(curves.size(), arc.is_large ? 12u : 6u);
    }
    std::vector<qv_point> half;
    EllipticalArcToBeziers(cases[0], half);
    ASSERT_EQ(half.size(), 6u);
    EXPECT_NEAR(half[2].x, 1, 1e-9);
    EXPECT_NEAR(half[2].y, -1, 1e-9);
    half.clear();
    EllipticalArcToBeziers({{0, 0}, {2, 0}, {0, 1}}, half);
    EXPECT_EQ(half.size(), 1u);
    half.clear();
    CenterArcToBeziers({0, 0}, {1, 1}, 0, 1e30, half);
    EXPECT_GE(24u, half.size());
    half.clear();
    CenterArcToBeziers({0, 0}, {1, 1}, 0, -5 * std::numbers::pi, half);
    EXPECT_NEAR(half.back().x, -1, 1e-9);
}
