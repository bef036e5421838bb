/*
 * Draws an ink image of one line and one lone point into a bitmap and looks at single pixels, to
 * see that the line has its place, width and colour, ends at the bounds, and leaves the target's
 * transform as it was.
 */
#include "graphics/contexts/BitmapContext.h"
#include "platform/App.h"
#include "platform/graphics/Ink.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::Graphics;

TEST(InkRenderer, DrawsStrokesWithinTheBounds)
{
    const auto image = CApp::Instance().GetFactory().CreateInkImage(nullptr);
    const auto stroke = image->CreateStroke(IInkImageEx::AtEnd);
    // Ink units in a point, so that the numbers below read as points.
    const double unit = image->GetUnitsPerInch() / 72.0;
    stroke->SetWidth(10 * unit);
    stroke->SetColor(CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0}));
    // The transform moves the points, but leaves the pen as wide as it is.
    stroke->SetTransform(qv_matrix::Scaling(2, 2));
    // Doubled, the line runs from (10, 20) to (90, 20). The two translations add 30, so it covers
    // rows 45 to 55, and the bounds cut it at column 60.
    stroke->InsertPoint(0, {5 * unit, 10 * unit});
    stroke->InsertPoint(1, {45 * unit, 10 * unit});
    // A single point is no line.
    const auto dot = image->CreateStroke(IInkImageEx::AtEnd);
    dot->SetWidth(20 * unit);
    dot->InsertPoint(0, {50 * unit, 60 * unit});
    image->SetBounds({0, 0, 60 * unit, 100 * unit});

    const auto context = CBitmapContext::Create(100, 100, {96, 96}, false);
    context->GetTarget().SetTransform(qv_matrix::Translation(0, 10));
    context->DrawInk(*image, qv_matrix::Translation(0, 20));
    const auto is_red = [&](int x, int y) { return context->GetBitmap()->GetPixels(y)[x] == 0xFFFF0000; };
    EXPECT_TRUE(is_red(30, 46) && is_red(30, 54) && is_red(7, 50));
    EXPECT_FALSE(is_red(30, 44) || is_red(30, 56) || is_red(70, 50));
    EXPECT_EQ(context->GetBitmap()->GetPixels(90)[50], 0u);
    EXPECT_EQ(context->GetTarget().GetTransform(), qv_matrix::Translation(0, 10));
}
