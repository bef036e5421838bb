#include "ooxml/OfficeFile.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;

using Tools::CodeOf;

TEST(OfficeProperties, EachPartAnswersInItsWay)
{
    Tools::COfficeFile file = Tools::MakeWordFile(Tools::MakeParagraph("x"));
    const std::string types = " xmlns:vt=\"http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes\">";
    file.AddPart("core.xml", "<c:p xmlns:c=\"c\" xmlns:dc=\"dc\">\n<dc:title>Name</dc:title>\n"
                             "<dc:created>2018-08-17T10:20:30Z</dc:created><dc:subject/></c:p>");
    file.AddPart("app.xml", "<Properties" + types +
                                "<Pages> 3</Pages><ScaleCrop>1</ScaleCrop><HeadingPairs><vt:vector size=\"4000000000\" "
                                "baseType=\"variant\"><vt:variant><vt:lpstr>Title</vt:lpstr></vt:variant><vt:variant>"
                                "<vt:i4>1</vt:i4></vt:variant></vt:vector></HeadingPairs></Properties>");
    file.AddPart(
        "custom.xml",
        "<Properties" + types +
            "<property name=\"Zeta\"><vt:lpwstr>z</vt:lpwstr></property>"
            "<property name=\"Alpha\"><vt:array baseType=\"r8\" lBounds=\"1,1\" uBounds=\"1,2\"><vt:r8>1.5</vt:r8>"
            "<vt:r8>-2</vt:r8></vt:array></property><property name=\"Zeta\"><vt:i4>2</vt:i4></property></Properties>");
    const std::string office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";
    file.Relate("", "c", "http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties",
                "core.xml");
    file.Relate("", "a", office + "extended-properties", "app.xml");
    file.Relate("", "u", office + "custom-properties", "custom.xml");
    const auto package = file.Open();
    const auto info = package->GetPackageInfo();

    const IProperties& core = *info->GetDocProperties(PropertiesKind::Core);
    EXPECT_EQ(core.GetCount(), 3u);
    EXPECT_EQ(core.GetName(1), u"created");
    EXPECT_EQ(core.GetType(1), PropertyKind::Date);
    EXPECT_EQ(core.GetDate(u"created").minute, 20);
    EXPECT_EQ(core.GetText(u"created"), u"2018-08-17T10:20:30Z");
    EXPECT_EQ(core.GetText(u"subject"), std::nullopt);
    EXPECT_EQ(core.GetText(u"keywords"), std::nullopt);
    EXPECT_EQ(CodeOf([&] { core.GetDate(u"title"); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { core.GetBool(u"title"); }), Error::InvalidUse);
    EXPECT_EQ(CodeOf([&] { core.GetName(3); }), Error::OutOfRange);

    const IProperties& extended = *info->GetDocProperties(PropertiesKind::Extended);
    EXPECT_EQ(extended.GetNumber(u"Pages"), 3);
    EXPECT_TRUE(extended.GetBool(u"ScaleCrop"));
    EXPECT_EQ(extended.GetText(u"HeadingPairs"), std::nullopt);
    const IProperties& pairs = *extended.GetProperties(u"HeadingPairs");
    ASSERT_EQ(pairs.GetCount(), 2u);
    EXPECT_EQ(pairs.GetText(pairs.GetName(0)), u"Title");
    EXPECT_EQ(pairs.GetNumber(u"variant1"), 1);
    EXPECT_EQ(CodeOf([&] { pairs.GetText(u"variant1"); }), Error::InvalidUse);

    const IProperties& custom = *info->GetDocProperties(PropertiesKind::Custom);
    EXPECT_EQ(custom.GetCount(), 2u);
    EXPECT_EQ(custom.GetName(0), u"Alpha");
    EXPECT_EQ(custom.GetProperties(u"Zeta")->GetText(u"lpwstr"), u"z");
    EXPECT_EQ(custom.GetProperties(u"Alpha")->GetProperties(u"array")->GetNumber(u"r81"), -2);
    EXPECT_EQ(CodeOf([&] { custom.GetText(u"Zeta"); }), Error::InvalidUse);
    EXPECT_EQ(CodeOf([&] { custom.GetProperties(u"Beta"); }), Error::InvalidParam);
}

TEST(OfficeProperties, HiddenSheetsStayOutUnlessTheHostWantsThem)
{
    const auto package =
        Tools::COfficeFile(
            "xl/workbook.xml", "spreadsheetml.sheet",
            "<workbook xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\" "
            "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\"><bookViews>"
            "<workbookView activeTab=\"1\"/></bookViews><sheets><sheet name=\"A\" r:id=\"r1\" state=\"hidden\"/>"
            "<sheet name=\"B\" r:id=\"r2\"/></sheets></workbook>")
            .Open();
    const auto workbook = QueryInterface<IExcelWorkbook>(package->GetPackageInfo());
    ASSERT_TRUE(workbook);
    EXPECT_EQ(workbook->GetActiveTab(), 1u);
    EXPECT_FALSE(workbook->GetWorksheet(0).GetImportOptions().GetInclude());
    EXPECT_TRUE(workbook->GetWorksheet(0).GetImportOptions().SetInclude(true));
    EXPECT_TRUE(workbook->FindWorksheet(u"A")->GetImportOptions().GetInclude());
    EXPECT_EQ(workbook->FindWorksheet(u"B")->GetRelationshipId(), u"r2");
    EXPECT_EQ(workbook->FindWorksheet(u"b"), nullptr);
    EXPECT_THROW(workbook->GetWorksheet(2), CException);
}

TEST(OfficeProperties, SectionsOfPresentationsAreInTheOrderOfTheirNames)
{
    const auto section = [](const std::string& name) { return "<p14:section name=\"" + name + "\"/>"; };
    const auto package =
        Tools::COfficeFile("ppt/presentation.xml", "presentationml.presentation",
                           "<p:presentation xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" "
                           "xmlns:p14=\"http://schemas.microsoft.com/office/powerpoint/2010/main\"><p:extLst><p:ext "
                           "uri=\"{521415D9-36F7-43E2-AB2F-B90AF26B5E84}\"><p14:sectionLst>" +
                               section("Intro") + section("End") + section("Intro") +
                               "</p14:sectionLst></p:ext></p:extLst></p:presentation>")
            .Open();
    const auto presentation = QueryInterface<IPPointPresentation>(package->GetPackageInfo());
    ASSERT_EQ(presentation->GetSectionCount(), 2u);
    EXPECT_EQ(presentation->GetSection(0).GetName(), u"End");
    EXPECT_TRUE(presentation->FindSection(u"Intro"));
}
