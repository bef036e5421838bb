#include "xps/markup/Brushes.h"

#include "xps/TestPackages.h"

using namespace QV;
using namespace QV::XPS;

namespace {

std::string DescribeColor(CResources& resources, std::u16string_view text)
{
    const auto color = ParseColor(resources, {nullptr, "D/Pages/"}, text);
    if (!color) return "none";
    const CColorValue rgb = color->ToRGB();
    const auto part = [](float value) { return std::to_string(std::lround(value * 255)); };
    return part(color->alpha) + ": " + part(rgb.GetFloats()[0]) + " " + part(rgb.GetFloats()[1]) + " " +
           part(rgb.GetFloats()[2]);
}

} // namespace

TEST(XPSBrushes, ColoursComeInThreeForms)
{
    const auto package = MakePackage({""});
    static constexpr std::pair<const char16_t*, const char*> cases[] = {
        {u"#FF8000", "255: 255 128 0"},
        {u"#80FF0000", "128: 255 0 0"},
        {u"#F00", "none"},
        {u"Red", "none"},
        {u"sc#0.5,1,0,0", "128: 255 0 0"},
        // Light, not what the screen is told.
        {u"sc#0.5,0.5,0.5", "255: 188 188 188"},
        {u"sc#1,2,-3", "255: 255 255 0"},
        // Without a profile the number of components says what they are.
        {u"ContextColor /missing.icc 1,0.5", "255: 128 128 128"},
        {u"ContextColor missing.icc 0.5, 0, 1, 0", "128: 0 255 0"},
        {u"ContextColor missing.icc 1 0 0 0 1", "255: 0 0 0"},
    };
    for (const auto& [text, color] : cases) EXPECT_EQ(DescribeColor(package->GetOwnResources(), text), color);
    EXPECT_THROW(ParseColor(package->GetOwnResources(), {}, u"#GG0000"), CException);
}

TEST(XPSBrushes, NamesCountFromThePartThatSaysThem)
{
    CPackageWriter writer;
    writer.AddPart("Shared/a.dict", std::string(ContentType::Dictionary),
                   "<ResourceDictionary xmlns:x='k'>"
                   "<ImageBrush x:Key='picture' ImageSource='../Pictures/a.png' Viewbox='0,0,1,1' Viewport='0,0,1,1'/>"
                   "<SolidColorBrush x:Key='inner' Color='#0000FF'/></ResourceDictionary>");
    const auto package = Load(writer.Write({"<FixedPage.Resources><ResourceDictionary Source='../../Shared/a.dict'/>"
                                            "</FixedPage.Resources>"
                                            "<Path Fill='{StaticResource picture}' Stroke='{StaticResource none}'>"
                                            "<Path.OpacityMask><ImageBrush ImageSource='a.png' Viewbox='0,0,0,1'/>"
                                            "</Path.OpacityMask></Path>"}));
    const ISmartPtr<CPage> page = GetPage(*package, 0);
    const ISmartPtr<OPC::XmlPart> markup = page->GetXmlPart();
    XML::Node* root = markup->GetXmlDocument()->GetRoot();
    CResourceStack scope(page->GetResources());
    scope.Push({root->GetFirstChild()->GetFirstChild(), page->GetFolder()});
    const SMarkup path{root->GetLastChild(), page->GetFolder()};
    const auto fill = ReadBrush(scope, path, u"Fill");
    ASSERT_TRUE(fill);
    EXPECT_EQ(fill->image, "Pictures/a.png");
    EXPECT_FALSE(ReadBrush(scope, path, u"Stroke"));
    // Nothing shows in a viewbox without width.
    EXPECT_FALSE(ReadBrush(scope, path, u"OpacityMask"));
}
