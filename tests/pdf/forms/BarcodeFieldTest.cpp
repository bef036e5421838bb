// Printed forms bring their values back through a scanner.
#include "pdf/forms/BarcodeSettings.h"

#include "codecs/barcodes/Barcode.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/forms/Forms.h"
#include "platform/App.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

struct SForm {
    explicit SForm(const std::string& widget)
    {
        document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 5 0 R]>>",
             "<</Type/Annot/Subtype/Widget/FT/Tx/T(code)/F 4/Rect[50 50 250 150]" + widget + ">>",
             "<</Type/Annot/Subtype/Widget/FT/Btn/T(box)/F 4/Rect[0 0 9 9]>>"}));
    }
    ISmartPtr<IFormField> Get(std::u16string_view name)
    {
        return QueryInterface<IFormField>(document->GetFormFields()->FindNode(name));
    }
    /// As another program prints the page.
    void Print(const Tools::CTempFolder& folder)
    {
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        folder.Write("a.pdf", Tools::ReadAll(*file));
        EXPECT_TRUE(folder.Run("mutool draw -q -r 300 -o a.png a.pdf")) << folder.output;
    }

    ISmartPtr<CDoc> document;
};

} // namespace

TEST(BarcodeField, IsReadFromTheRenderedPage)
{
    const Tools::CTempFolder folder;
    const char* commands[] = {"ZXingReader -format PDF417 a.png", "zbarimg -q --raw a.png", "dmtxread -N1 a.png"};
    for (const char* turned : {"", "/MK<</R 90>>"}) {
        for (std::int32_t symbology = 1; symbology <= 3; ++symbology) {
            SForm form(turned);
            const ISmartPtr<IWidget> widget = form.Get(u"code")->GetFirstWidget();
            widget->SetPaperMetaData(symbology);
            const ISmartPtr<IBarcodeImage> settings = widget->GetPaperMetaData();
            EXPECT_EQ(settings->GetSymbology(), symbology);
            settings->SetXSymWidth(8);
            settings->SetECC(2);
            QueryInterface<IFieldText>(form.Get(u"code"))->SetValue(u"Müller\nKöln");
            widget->BuildFieldAppearance(false);
            EXPECT_NEAR(settings->GetWidth(), 200.0 / 72, 1e-6);
            form.Print(folder);
            EXPECT_TRUE(folder.Run(commands[symbology - 1]));
            EXPECT_NE(folder.output.find("Müller"), std::string::npos) << symbology << turned << folder.output;
        }
    }
    // What a quarter may be lost of is called "Q".
    SForm form("/V(a)/PMD<</Symbology/QRCode/ECC 2/XSymWidth 8>>");
    form.document->GetFormFields()->BuildAppearances(false);
    form.Print(folder);
    EXPECT_TRUE(folder.Run("ZXingReader a.png"));
    EXPECT_NE(folder.output.find("Q\n"), std::string::npos) << folder.output;
}

TEST(BarcodeField, ShowsACrossForWhatItCantHold)
{
    const Tools::CTempFolder folder;
    const char* cases[] = {"/PMD<</Symbology/QRCode/XSymWidth 8>>", "/V(a)/PMD<</Symbology/Code39>>",
                           "/V(a)/PMD<</Symbology/QRCode/XSymWidth 4000000000>>",
                           "/V(a)/PMD<</Symbology/PDF417/Resolution 1e9/XSymWidth 1/XSymHeight 1>>",
                           "/V(a)/PMD<</Symbology/PDF417/Resolution -5>>"};
    for (const char* widget : cases) {
        SForm form(widget);
        form.document->GetFormFields()->BuildAppearances(false);
        form.Print(folder);
        const ISmartPtr<Graphics::IBitmapDataEx> page =
            CApp::Instance().GetFactory().CreateWICObject(Tools::MakeStream(folder.Read("a.png")));
        const ISmartPtr<Graphics::IBitmapData> colors = page->ConvertTo(Graphics::PixelRGB24);
        // The middle of the widget, at 300 dots per inch.
        const std::uint8_t* middle =
            colors->GetRow(std::uint32_t(200 / 72. * 300)) + 3 * std::uint32_t(150 / 72. * 300);
        EXPECT_TRUE(middle[0] == 255 && middle[1] == 0) << widget;
    }
}

TEST(BarcodeField, RefusedSettingsLeaveTheOldOnes)
{
    SForm form("/PMD<</Caption(x)/XSymWidth 2.9>>");
    const ISmartPtr<IWidget> box = form.Get(u"box")->GetFirstWidget();
    EXPECT_EQ(CodeOf([&] { box->SetPaperMetaData(1); }), Error::InvalidUse);
    box->SetPaperMetaData(0);
    const ISmartPtr<IWidget> code = form.Get(u"code")->GetFirstWidget();
    EXPECT_EQ(code->GetPaperMetaData()->GetCaption(), u"x");
    EXPECT_EQ(code->GetPaperMetaData()->GetXSymWidth(), 2u);
    EXPECT_EQ(code->GetPaperMetaData()->GetResolution(), 300);
    code->SetPaperMetaData(0);
    EXPECT_FALSE(code->GetPaperMetaData());
}
