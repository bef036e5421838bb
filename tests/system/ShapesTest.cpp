/*
 * Holds the areas and relations of shapes against values that can be reckoned another way. Random
 * closed curves are combined in four modes, and each area found is compared with painted pixels
 * and with the sums that areas of sets must obey. Fixed rectangles, circles and lines then test
 * relations, cuts and pens, where touching edges and figures without area are the cases to watch.
 */
#include "system/drawing/Shapes.h"
#include "system/drawing/Target.h"

#include <random>

using namespace QV;
using namespace QV::Drawing;

namespace {

GeometryPtr MakeBlob(std::mt19937& random, FillRule rule)
{
    std::uniform_real_distribution<double> place(5, 95);
    const auto next = [&] { return place(random); };
    GeometryBuilder builder;
    builder.MoveTo(next(), next());
    for (int curve = 0; curve < 4; ++curve) builder.CubicTo(next(), next(), next(), next(), next(), next());
    builder.Close();
    return builder.Finish(rule);
}

double CountPixels(const Geometry& shape)
{
    const ISmartPtr<Bitmap> bitmap = Bitmap::Create({100, 100});
    Target::CreateForBitmap(bitmap)->FillGeometry(shape, *Brush::CreateSolid({0, 0, 0, 1}));
    double sum = 0;
    // The highest byte is the opacity, so a pixel that an edge covers by half adds about 0.5.
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) sum += double(bitmap->GetPixels(y)[x] >> 24) / 255;
    return sum;
}

GeometryPtr MakeRect(double x, double y, double width, double height)
{
    return Geometry::CreateRectangle({x, y, width, height});
}

} // namespace

TEST(Shapes, CombinationsAddUp)
{
    std::mt19937 random(7);
    for (int round = 0; round < 20; ++round) {
        const GeometryPtr a = MakeBlob(random, FillRule::EvenOdd), b = MakeBlob(random, FillRule::NonZero);
        const auto area = [&](CombineMode mode) {
            const GeometryPtr result = Combine(*a, *b, mode, 0.05);
            const double found = GetArea(*result, 0.05);
            // Crossing curves cover some pixels twice in part.
            EXPECT_NEAR(found, CountPixels(*result), 4) << round;
            return found;
        };
        EXPECT_NEAR(GetArea(*a, 0.05), CountPixels(*a), 12) << round;
        const double both = area(CombineMode::Intersection), any = area(CombineMode::Union);
        // What both shapes cover is counted twice in the sum of their areas: with areas of 30 and
        // 40 and 10 in common, the union has 60, and 60 + 10 = 30 + 40.
        EXPECT_NEAR(any + both, GetArea(*a, 0.05) + GetArea(*b, 0.05), 0.1) << round;
        EXPECT_NEAR(area(CombineMode::ExclusiveOr), any - both, 0.1) << round;
        EXPECT_NEAR(area(CombineMode::Difference), GetArea(*a, 0.05) - both, 0.1) << round;
    }
}

TEST(Shapes, KnowHowTheyLie)
{
    const GeometryPtr square = MakeRect(0, 0, 10, 10);
    // Touching along x = 10 still counts as apart, and a shape equal to the square counts as
    // within, not as contained.
    const struct {
        GeometryPtr other;
        Relation relation;
    } cases[] = {
        {MakeRect(20, 0, 10, 10), Relation::Apart},
        {MakeRect(10, 0, 10, 10), Relation::Apart},
        {MakeRect(-1, -1, 20, 20), Relation::Within},
        {square, Relation::Within},
        {MakeRect(2, 2, 5, 5), Relation::Contains},
        {MakeRect(5, 5, 10, 10), Relation::Overlap},
        {Geometry::CreateEllipse({1, 1, 8, 8}), Relation::Contains},
    };
    for (const auto& [other, relation] : cases) EXPECT_EQ(Compare(*square, *other), relation) << other->GetBounds().x;
    // However much the sizes differ.
    const GeometryPtr large = MakeRect(-500, -500, 1000, 1000), small = MakeRect(0, 0, 2, 2);
    EXPECT_EQ(Compare(*large, *small), Relation::Contains);
    EXPECT_EQ(Compare(*small, *large), Relation::Within);
}

TEST(Shapes, LinesAreCutByAreas)
{
    GeometryBuilder builder;
    builder.MoveTo(-5, 5, false);
    builder.LineTo(15, 5);
    const GeometryPtr line = builder.Finish(), square = MakeRect(0, 0, 10, 10);
    const GeometryPtr inside = Combine(*line, *square, CombineMode::Intersection);
    EXPECT_TRUE(inside->GetBounds().IsEqual({0, 5, 10, 0}, 0.01));
    EXPECT_EQ(GetArea(*inside), 0);
    const GeometryPtr outside = Combine(*line, *square, CombineMode::Difference);
    EXPECT_TRUE(outside->GetBounds().IsEqual({-5, 5, 20, 0}, 0.01));
    // The pieces from -5 to 0 and from 10 to 15 stay separate, and each begins its own hollow
    // figure.
    EXPECT_EQ(std::count(outside->GetPath().verbs.begin(), outside->GetPath().verbs.end(), Verb::MoveToHollow), 2);
    EXPECT_EQ(Compare(*line, *square), Relation::Overlap);
}

TEST(Shapes, PensCoverWhatTheyDraw)
{
    const GeometryPtr circle = Geometry::CreateEllipse({0, 0, 20, 20});
    EXPECT_TRUE(FillContainsPoint(*circle, {10, 10}));
    EXPECT_FALSE(FillContainsPoint(*circle, {1, 1}));
    EXPECT_FALSE(StrokeContainsPoint(*circle, 4, {}, {10, 10}));
    EXPECT_TRUE(StrokeContainsPoint(*circle, 4, {}, {10, -1.9}));
    EXPECT_TRUE(GetWidenedBounds(*circle, 4).IsEqual({-2, -2, 24, 24}, 0.3));
    // The pen reaches 2 to each side of the outline, so the ring runs from radius 8 to 12 and has
    // an area of about 251.
    EXPECT_NEAR(GetArea(*Widen(*circle, 4, {}, 0.05), 0.05), std::numbers::pi * (144 - 64), 3);

    GeometryBuilder arc;
    arc.MoveTo(10, 0);
    arc.ArcTo({0, 10}, {10, 10}, 0, false, true);
    // A quarter of a disc of radius 10 is 78.5; the chord that closes the figure cuts off the
    // triangle of 50 at the centre, which leaves about 28.5.
    EXPECT_NEAR(GetArea(*arc.Finish(), 0.01), std::numbers::pi * 25 - 50, 0.1);
}
