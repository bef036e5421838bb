/*
 * Draws a text of three letters under edit at two zooms and three angles and reads single pixels
 * in and around it. The frame has to keep its distance and width in pixels each time, while the
 * text itself grows with the zoom.
 */
#include "graphics/appearance/StandIns.h"
#include "content/ContentTools.h"
#include "graphics/contexts/BitmapContext.h"

using namespace QV;
using namespace QV::Graphics;

TEST(PageTextRenderer, TextStandsInItsFrameAtEveryZoom)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(100, 100, 0);
    auto& text = Tools::Add<Content::CRichText>(content->GetObjects());
    text.InsertText(0, u"III", nullptr);
    // Text that can only be selected shows while it is edited.
    text.GetLastStyle().SetFillBrush(nullptr);
    text.SetMatrix(qv_matrix::Translation(500, 500));
    const auto control = MakeRef<StandIns::PageText>(text.CreateTrunk());
    control->color = CColorValue::FromBytes(ColorKind::RGB8, {0, 255, 0});
    control->opacity = 1;
    control->editor.selection = {0, 1};
    const Controls::ControlLook look;
    for (const double zoom : {1.0, 8.0})
        for (const double angle : {0, 90, 30}) {
            const auto context = CBitmapContext::Create(600, 600, {96, 96}, false);
            const qv_matrix matrix =
                qv_matrix::Scaling(zoom, zoom) * qv_matrix::Rotation(angle) * qv_matrix::Translation(300, 300);
            // Cancels the text's own matrix, so its move to (500, 500) has no effect and its
            // origin lands at (300, 300) for each zoom and angle.
            context->DrawControl(*control, control->text->GetMatrix().GetInverse() * matrix, {look});
            const qv_rect box = text.GetLayoutBounds();
            const auto get_pixel = [&](qv_point point, const qv_point& pixels) {
                // The offset is in pixels but the point in units of the text, hence the division:
                // at zoom 8, 2 pixels are 0.25 units. It is added before turning, so it points
                // away from the box at each angle.
                point = qv_point(point.x + pixels.x / zoom, point.y + pixels.y / zoom).Transformed(matrix);
                return context->GetBitmap()->GetPixels(int(point.y))[int(point.x)];
            };
            SCOPED_TRACE(testing::Message() << zoom << ", " << angle << " degrees");
            const qv_point middle = box.GetCenter();
            constexpr std::uint32_t green = 0xFF00FF00;
            EXPECT_EQ(get_pixel({box.GetMaxX(), middle.y}, {2, 0}), green);
            EXPECT_EQ(get_pixel({box.GetMaxX(), middle.y}, {6, 0}), 0u);
            EXPECT_EQ(get_pixel({middle.x, box.y}, {0, -2}), green);
            EXPECT_EQ(get_pixel({middle.x, box.y}, {0, -6}), 0u);
            if (zoom == 1) continue;
            // The second of three letters, and the marked ground beside the first.
            EXPECT_EQ(get_pixel(middle, {}), 0xFF000000);
            EXPECT_NE(get_pixel({box.x, middle.y}, {1, 0}), green);
        }
}
