#include "xps/markup/Geometries.h"

#include "xps/TestPackages.h"

#include "system/drawing/Shapes.h"

using namespace QV;
using namespace QV::XPS;

namespace {

/// The points of a path, "m" and "l" for those of hollow figures and lines.
std::string Describe(const Drawing::GeometryPtr& geometry)
{
    std::string text;
    std::size_t point = 0;
    const auto add = [&](const char* letter, int count) {
        text += letter;
        for (; count > 0; --count, ++point) {
            qv_point place(geometry->GetPath().points[point].x, geometry->GetPath().points[point].y);
            place = place.Transformed(geometry->GetMatrix());
            text += " " + std::to_string(std::lround(place.x)) + "," + std::to_string(std::lround(place.y));
        }
        text += " ";
    };
    for (const Drawing::Verb verb : geometry->GetPath().verbs) {
        switch (verb) {
        case Drawing::Verb::MoveTo: add("M", 1); break;
        case Drawing::Verb::MoveToHollow: add("H", 1); break;
        case Drawing::Verb::LineTo: add("L", 1); break;
        case Drawing::Verb::CubicTo: add("C", 3); break;
        case Drawing::Verb::Close: add("Z", 0); break;
        }
    }
    return text;
}

} // namespace

TEST(XPSGeometries, CommandsMoveThePenAsOtherProgramsDo)
{
    static constexpr std::pair<const char16_t*, const char*> cases[] = {
        {u"M 10,10 L 20,10 20,20 Z", "M 10,10 L 20,10 L 20,20 Z "},
        {u"m10,10l10,0 0,10z", "M 10,10 L 20,10 L 20,20 Z "},
        {u"M10 10L20 10", "M 10,10 L 20,10 "},
        {u"M 10,10 20,20 30,30 L 1e1,4E1", "M 30,30 L 10,40 "},
        {u"M5,5 H10 V10 h-2 v-3", "M 5,5 L 10,5 L 10,10 L 8,10 L 8,7 "},
        {u"M10,10 L20,10 Z l 5,5 m1,1 l 1,0", "M 10,10 L 20,10 Z M 10,10 L 15,15 M 16,16 L 17,16 "},
        {u"M0,0 C1,1 2,2 3,3 S 5,5 6,6", "M 0,0 C 1,1 2,2 3,3 C 4,4 5,5 6,6 "},
        {u"M0,0 Q3,0 3,3 S 5,5 6,6", "M 0,0 C 2,0 3,1 3,3 C 3,3 5,5 6,6 "},
    };
    for (const auto& [text, points] : cases) EXPECT_EQ(Describe(ParsePathData(text).area), points);
    EXPECT_FALSE(ParsePathData(u"L 10,10"));
    EXPECT_FALSE(ParsePathData(u""));
    for (const char16_t* broken : {u"M", u"M 10,10 L 20", u"M0,0 C1,1 2,2", u"M0,0 A 5,5 0 1", u"F"})
        EXPECT_THROW(ParsePathData(broken), CException);
    const qv_rect half = ParsePathData(u"M0,10 A10,10 0 0 1 20,10").area->GetBounds();
    EXPECT_TRUE(half.IsEqual({0, 0, 20, 10}, 0.01));
    EXPECT_EQ(ParsePathData(u"F1 M0,0 L1,1").area->GetFillRule(), Drawing::FillRule::NonZero);
}

TEST(XPSGeometries, ElementsGiveAnAreaAndALineWithGaps)
{
    const auto package = MakePackage({R"(<Path><Path.Data><PathGeometry FillRule="NonZero">
        <PathGeometry.Transform><MatrixTransform Matrix="1,0,0,1,100,0"/></PathGeometry.Transform>
        <PathFigure StartPoint="0,0" IsClosed="true"><PolyLineSegment Points="10,0 10,10"/>
          <PolyLineSegment IsStroked="false" Points="0,10"/></PathFigure>
        <PathFigure StartPoint="5,5" IsFilled="false"><ArcSegment Point="6,5"/><ArcSegment Size="1,1"/></PathFigure>
        </PathGeometry></Path.Data></Path><Path Data="{StaticResource none}"/>)"});
    const ISmartPtr<CPage> page = GetPage(*package, 0);
    const ISmartPtr<OPC::XmlPart> markup = page->GetXmlPart();
    XML::Node* path = markup->GetXmlDocument()->GetRoot()->GetFirstChild();
    const CResourceStack scope(page->GetResources());
    const SGeometry shape = ReadGeometry(scope, {path, {}});
    ASSERT_TRUE(shape);
    EXPECT_EQ(Describe(shape.area), "M 100,0 L 110,0 L 110,10 L 100,10 Z H 105,5 L 106,5 ");
    EXPECT_EQ(Describe(shape.line), "M 100,0 L 110,0 L 110,10 M 100,10 L 100,0 H 105,5 L 106,5 ");
    EXPECT_EQ(shape.area->GetFillRule(), Drawing::FillRule::NonZero);
    EXPECT_FALSE(ReadGeometry(scope, {path->GetNextSibling(), {}}));
}

TEST(XPSGeometries, DamagedSegmentsLeaveTheRestOfAPathButNotOfAClip)
{
    const std::string geometry = "<PathGeometry><PathFigure StartPoint='0,0'><PolyLineSegment Points='5,0 5'/>"
                                 "<PolyLineSegment Points='5,5'/></PathFigure><PathFigure/></PathGeometry>";
    const auto package =
        MakePackage({"<Path Data='M0,0 L5,0 5 L5,5 M L7,7 M1,1 H2' Clip='M0,0 L5,0 5'/><Path><Path.Data>" + geometry +
                     "</Path.Data><Path.Clip>" + geometry + "</Path.Clip></Path>"});
    const ISmartPtr<CPage> page = GetPage(*package, 0);
    const CResourceStack scope(page->GetResources());
    const ISmartPtr<OPC::XmlPart> markup = page->GetXmlPart();
    const SMarkup text{markup->GetXmlDocument()->GetRoot()->GetFirstChild(), {}};
    const SMarkup elements{text.node->GetNextSibling(), {}};
    EXPECT_EQ(Describe(ReadGeometry(scope, text).area), "M 0,0 L 5,0 L 5,5 M 1,1 L 2,1 ");
    EXPECT_EQ(Describe(ReadGeometry(scope, elements).area), "M 0,0 L 5,0 L 5,5 ");
    for (const SMarkup& element : {text, elements}) EXPECT_FALSE(ReadClip(scope, element));
}
