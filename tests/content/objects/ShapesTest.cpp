#include "content/ContentTools.h"

#include <random>

using namespace QV;
using namespace QV::Content;

namespace {

/// Finds out where handles are: it draws none.
class CStyle final : public IHandleStyle {
public:
    double GetHandleSize(HandleKind) const override { return 1; }
    double GetHandleDistance() const override { return 20; }
    double GetHitMargin() const override { return 0.5; }
    Graphics::ShapeStyle GetFrameStyle() const override { return {}; }
    Graphics::ShapeStyle GetConnectorStyle() const override { return {}; }
    void DrawHandle(Graphics::IDrawingContextEx&, const qv_point&, HandleKind) const override {}
};

/// A corner of the box as the shape is turned now.
qv_point GetCorner(const IShapeObject& shape, double right, double low)
{
    const qv_size size = shape.GetSize().Abs();
    const qv_point origin = shape.GetOrigin(),
                   center = origin + qv_point(shape.GetSize().width / 2, shape.GetSize().height / 2);
    return qv_point(right * size.width / 2, low * size.height / 2)
        .Transformed(qv_matrix::Rotation(shape.GetAngle()) * qv_matrix::Translation(center.x, center.y));
}

} // namespace

TEST(RichShapes, AreDraggedByTheirCorners)
{
    constexpr std::uint32_t low_corner = 2, high_corner = 4;
    std::mt19937 random(1);
    const auto pick = [&] { return double(random() % 400) - 200; };
    CRCHolder holder;
    const auto content = holder.CreateRichContent(300, 400, 0);
    for (int round = 0; round < 200; ++round) {
        auto& group = static_cast<CRichGroup&>(content->GetObjects().CreateShape(0, round % 2 ? 22 : 23));
        CBaseShape& shape = *group.GetShapeObject();
        IShapeObject& shown = shape.GetInterface();
        shown.SetAngle(pick());
        shown.SetSize({pick(), pick()});
        const qv_matrix view =
            qv_matrix(1, 0, 0, round % 3 ? 1 : -1, 0, 0) * qv_matrix::Rotation(pick()) * qv_matrix::Scaling(2, 2);
        const qv_point fixed = GetCorner(shown, -1, -1), wanted = GetCorner(shown, 1.5, 2);
        ASSERT_EQ(shape.GetHandleKind(high_corner), HandleKind::HighCorner);
        EXPECT_EQ(shape.HitTestHandles(view, GetCorner(shown, 1, 1).Transformed(view), CStyle()),
                  std::int32_t(high_corner));
        ASSERT_TRUE(shape.MoveHandle(high_corner, view, wanted.Transformed(view)));
        EXPECT_LT((GetCorner(shown, -1, -1) - fixed).GetLength(), 1e-3);
        EXPECT_LT((GetCorner(shown, 1, 1) - wanted).GetLength(), 1e-3);
        // Beyond the opposite corner the box stops at its smallest size.
        shape.MoveHandle(low_corner, view, GetCorner(shown, 3, 3).Transformed(view));
        EXPECT_LT((GetCorner(shown, 1, 1) - wanted).GetLength(), 1e-3);
        EXPECT_NEAR(shown.GetSize().width, 1, 1e-6);

        const qv_point start = shown.GetOrigin();
        shape.BeginMove(view, wanted.Transformed(view));
        shape.MoveHandle(0, view, (wanted + qv_point(1, 2)).Transformed(view));
        shape.MoveHandle(0, view, (wanted + qv_point(10, -20)).Transformed(view));
        EXPECT_LT((shown.GetOrigin() - start - qv_point(10, -20)).GetLength(), 1e-3);
    }
}

TEST(RichShapes, AreMadeAgainFromTheirTag)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(300, 400, 0);
    for (const std::uint32_t kind : {1, 2, 3, 21, 22, 23}) {
        SCOPED_TRACE(kind);
        auto& group = static_cast<CRichGroup&>(content->GetObjects().CreateShape(0, kind));
        IShapeObject& shape = *group.GetShape();
        shape.SetOrigin({12, 34});
        shape.SetSize({56, -78});
        shape.SetAngle(-90);
        if (auto* rectangle = dynamic_cast<IShapeRect*>(&shape)) {
            rectangle->SetCornerStyle(9);
            rectangle->SetCornerSize(1, 15);
        }
        const auto describe = [](CRichGroup& drawn) {
            std::vector<float> numbers;
            static_cast<CRichVector&>(drawn.GetChildList().At(0))
                .GetPaint()
                .path->Walk([&](const CPath::FigureStart& start) { numbers.push_back(float(start.point.x)); },
                            [&](const SSegment& segment) {
                                numbers.push_back(float(segment.GetEnd().x));
                                numbers.push_back(float(segment.GetEnd().y));
                            });
            return numbers;
        };
        const std::vector<float> drawn = describe(group);
        EXPECT_GT(drawn.size(), 2u);
        CBaseShape& again = *CBaseShape::Create(group, kind);
        again.Load();
        EXPECT_EQ(again.GetState().angle, 270);
        again.SetState(again.GetState());
        EXPECT_EQ(describe(group), drawn);
        // Its parts are no objects of their own.
        EXPECT_THROW(group.GetChildren().Remove(0), CException);
        EXPECT_THROW(group.SetMarkInfo(u"P"), CException);
        // A copy is a shape of its own.
        auto& copy = static_cast<CRichGroup&>(
            *CBaseObject::FromInterface(&content->GetObjects().InsertCopy(0, static_cast<IRichObject&>(group))));
        copy.GetShape()->SetOrigin({500, 500});
        EXPECT_EQ(describe(group), drawn);
        again.Load();
        EXPECT_EQ(again.GetState().origin, qv_point(12, 34));
    }
}

TEST(RichShapes, AreHitWhereTheyAre)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(300, 400, 0);
    const auto hits = [&](std::uint32_t kind, const qv_point& point, double distance, double scale = 1) {
        auto& group = static_cast<CRichGroup&>(content->GetObjects().CreateShape(0, kind));
        return group.GetShapeObject()->HitTest(qv_matrix::Scaling(scale, scale), point, distance);
    };
    EXPECT_TRUE(hits(22, {2, 2}, 0));
    EXPECT_FALSE(hits(21, {2, 2}, 0));
    EXPECT_TRUE(hits(21, {50, 1}, 0));
    // The distance counts where the point does.
    for (const std::uint32_t kind : {1, 22}) {
        EXPECT_TRUE(hits(kind, {200, -4}, 5, 4));
        EXPECT_FALSE(hits(kind, {200, -8}, 5, 4));
    }
}
