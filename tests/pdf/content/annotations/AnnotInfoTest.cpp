#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;

TEST(AnnotInfo, AnswersFromTheDictionaryAlone)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]>>>>>>",
                        "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Rotate -90/Annots["
                        "<</Subtype/Widget/Rect[10 10 30 20]/P 3 0 R/AS/Off/PMD 1/AP<</N<</On 4 0 R/Off 5 0 R>>>>>>"
                        "<</Subtype/Widget/Rect[10 10 30 20]/P 2 0 R/AP<</N<</On 4 0 R>>>>>>"
                        "<</Subtype/Stamp/Rect[10 10 30 20]/OC 6 0 R/AP<</N 4 0 R/R 5 0 R>>>>"
                        "<</Subtype/Stamp/Rect[10 10 30 20]/AP<</N 7 0 R>>>><</Subtype/Square/Rect[10 10 30 20]>>"
                        "<</Subtype/Watermark/Rect[0 0 100 50]/FixedPrint<</Matrix[0 1 -1 0 0 0]/H .5/V .25>>>>]>>",
                        "<</Subtype/Form/BBox[0 0 20 10]/Length 1>>stream\nn\nendstream",
                        "<</Subtype/Form/BBox[0 0 20 10]/Length 1>>stream\nn\nendstream", "<</Type/OCG/Name(A)>>",
                        "<</Subtype/Image/Width 1/Height 1/Length 1>>stream\n0\nendstream"}));
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const auto get_info = [&](std::uint32_t index) {
        return CAnnotInfo(*page->GetDictionary().GetArray("Annots")->GetDictionary(index));
    };
    const auto get_form = [&](std::uint32_t index, AppearanceKind kind) {
        const SAppearance appearance = get_info(index).GetAppearance(page->GetBoxRect(), kind);
        return appearance.form ? appearance.form->GetObjectNumber() : 0;
    };
    EXPECT_EQ(get_form(0, AppearanceKind::Down), 5u);
    EXPECT_EQ(get_form(1, AppearanceKind::Normal), 0u) << "no state";
    EXPECT_EQ(get_form(2, AppearanceKind::Down), 4u);
    EXPECT_EQ(get_form(2, AppearanceKind::Rollover), 5u);
    EXPECT_EQ(get_form(3, AppearanceKind::Normal), 0u) << "a picture is no appearance";
    EXPECT_EQ(get_form(4, AppearanceKind::Normal), 0u);
    EXPECT_EQ(get_info(2).GetAppearance({}).rect, qv_rect(10, 10, 20, 10));

    EXPECT_EQ(get_info(0).GetPageRotation(), 270);
    EXPECT_EQ(get_info(1).GetPageRotation(), 270) << "whatever it says itself";
    EXPECT_TRUE(get_info(0).HasPMD() && !get_info(1).HasPMD());
    EXPECT_TRUE(get_info(0).IsLayerVisible());
    EXPECT_FALSE(get_info(2).IsLayerVisible());
    EXPECT_EQ(QueryInterface<INamedLayer>(get_info(2).GetOptionalContent().Get())->GetName(), u"A");
    EXPECT_EQ(get_info(5).GetRect(page->GetBoxRect()), qv_rect(300, 200, 50, 100));
}

TEST(AnnotInfo, ButtonsWithoutALookForTheirStateShowTheirFrame)
{
    const std::pair<const char*, bool> cases[] = {
        {"/AS/Off/MK<</BC[1 0 0]>>/AP<</N<</Yes<<>>>>>>", true},
        {"/AS/Off/MK<</CA(4)>>/AP<</N<</Yes 4 0 R>>>>", false},
        {"/AS/Yes/MK<</CA(4)>>/AP<</N<<>>>>", true},
        {"/AS/Off/AP<</N<</Yes 4 0 R>>>>", false},
    };
    for (const auto& [entries, shows] : cases) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             std::string("<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Widget/FT/Btn/Rect[0 0 9 9]") + entries + ">>]>>",
             "<</Subtype/Form/BBox[0 0 9 9]/Length 1>>stream\nn\nendstream"}));
        const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
        const CAnnotInfo info(*page->GetDictionary().GetArray("Annots")->GetDictionary(0));
        EXPECT_EQ(info.GetAppearance({}).form != nullptr, shows) << entries;
    }
}

TEST(AnnotInfo, AppearancesThatLostAllTheyShowAreDrawnAnew)
{
    struct SCase {
        const char *resources, *content;
        bool is_kept;
        const char* annotation = "/Subtype/Square/C[1 0 0]";
    };
    const SCase cases[] = {
        {"/ProcSet[/PDF]", "/X Do", false},
        {"/ProcSet[/PDF]", "/S sh", false},
        {"/ProcSet[/PDF]", "/Pattern cs /P scn 0 0 9 9 re f", false},
        {"/ProcSet[/PDF]", "/OC /M BDC EMC", false},
        {"/ProcSet[/PDF]", "BT /F 9 Tf (a) Tj ET", false},
        {"/ProcSet[/PDF]", "BT /OfThePage 9 Tf (a) Tj ET", true},
        {"/ProcSet[/PDF]", "/X Do 0 0 9 9 re f", true},
        // Nothing on purpose.
        {"/ProcSet[/PDF]", "/DeviceRGB cs 1 0 0 scn /Pattern CS /Span /M BDC EMC", true},
        {"", "/X Do", true},
        // The frame alone is not enough.
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /F 9 Tf (a) Tj ET", true},
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /F 9 Tf (a) Tj ET", false, "/Subtype/FreeText/Contents(a)"},
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /F 9 Tf (a) Tj ET", false, "/Subtype/Widget/FT/Tx/V(a)"},
        // It would be an empty box, or a bare number.
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /F 9 Tf (a) Tj ET", true, "/Subtype/FreeText"},
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /F 9 Tf (a) Tj ET", true, "/Subtype/Widget/FT/Tx"},
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /F 9 Tf (a) Tj ET", true, "/Subtype/Widget/FT/Tx/V(a)/AA<</F<<>>>>"},
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /F 9 Tf ET", true, "/Subtype/Widget/FT/Tx/V(a)"},
        {"/ProcSet[/PDF]", "0 0 9 9 re f BT /OfThePage 9 Tf (a) Tj ET", true, "/Subtype/Widget/FT/Tx/V(a)"},
    };
    for (const auto& [resources, content, is_kept, annotation] : cases) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/Resources<</Font<</OfThePage<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>"
             "/Annots[<<" +
                 std::string(annotation) + "/Rect[0 0 9 9]/AP<</N 4 0 R>>>>]>>",
             Tools::MakeStreamObject("/Subtype/Form/BBox[0 0 9 9]/Resources<<" + std::string(resources) + ">>",
                                     content)}));
        const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
        const CAnnotInfo info(*page->GetDictionary().GetArray("Annots")->GetDictionary(0));
        const SAppearance shown = info.GetAppearance({});
        ASSERT_TRUE(shown.form) << content;
        EXPECT_EQ(shown.form->GetObjectNumber() == 4, is_kept) << content;
    }
}
