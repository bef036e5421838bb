/*
 * Checks form XObjects through the document they live in, from display to the rewritten stream.
 * The display tests build a small form, render it to a bitmap and read single pixels. The editing
 * tests change the operators of the form's content, mark the content as modified, and then look at
 * a page that draws the form, at the saved file, or at copies. The other tests compare dictionary
 * entries with what the getters return, and expect wrong indexes or repeated calls to end in an
 * error code.
 */
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/content/Page.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/graphics/BitmapData.h"

#include "pdf/ArchiveMessages.h"
#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using PDF::Content::Operator_rg;

namespace {

class XOForm : public ::testing::Test {
protected:
    /// Fills its lower half in red.
    ISmartPtr<IXOFormEx> MakeForm()
    {
        // The box is 50 high and y counts upwards, so the rectangle from 0 to 25 fills the lower
        // half and y = 25 to 50 stays unpainted.
        const ISmartPtr<IXOFormEx> form = CreateFormXObject(dom_, {0, 0, 100, 50});
        WriteStreamData(dom_, Tools::MakeStream("1 0 0 rg 0 0 100 25 re f"), &form->GetStream());
        return form;
    }
    std::string GetPixel(IXOForm& form, std::uint32_t x, std::uint32_t y, const qv_matrix* matrix = nullptr)
    {
        const auto picture = QueryInterface<Graphics::IBitmapDataEx>(form.RenderToBitmap({}, matrix, 0));
        // Three bytes for each pixel are what makes the offset of 3 * x right.
        EXPECT_EQ(picture->GetPixelFormat(), Graphics::PixelRGB24);
        const std::uint8_t* pixel = picture->GetRow(y) + 3 * x;
        // Green is the middle byte whichever of red and blue comes first. White paper has 255
        // there and pure red has 0.
        return pixel[1] ? "white" : "red";
    }

    CDom dom_;
};

} // namespace

TEST_F(XOForm, ShowsItselfUpright)
{
    const ISmartPtr<IXOFormEx> form = MakeForm();
    // Bitmap rows count from the top: row 10 of 50 shows y of about 40, above the rectangle, and
    // row 40 shows y of about 10, inside it.
    EXPECT_EQ(GetPixel(*form, 50, 10), "white");
    EXPECT_EQ(GetPixel(*form, 50, 40), "red");
    // Its own matrix counts for the display, and so does a turn of the view.
    form->SetMatrix({2, 0, 0, 2, 700, 700});
    // Doubled, the form is 200 by 100. Row 80 lies 20 above the bottom, which is y = 10 in the
    // form. The shift by 700 must not push the form out of its own picture.
    EXPECT_EQ(GetPixel(*form, 150, 80), "red");
    const qv_matrix turned = form->GetDisplayMatrix(0.5, 90, 0, 0, 72);
    // Half of 200 by 100, turned by 90 degrees, is 50 wide and 100 high. The lower half has become
    // the left one, so x = 10 is red and x = 40 is white.
    EXPECT_EQ(GetPixel(*form, 10, 50, &turned), "red");
    EXPECT_EQ(GetPixel(*form, 40, 50, &turned), "white");
    form->Resize(10, 20, 5, 10);
    EXPECT_EQ(form->GetBBox(), qv_rect(5, 20, 10, 20));
    // A huge box is accepted when the form is made. It is refused only once a bitmap of that size
    // is asked for.
    EXPECT_EQ(CreateFormXObject(dom_, {0, 0, 1e9, 1e9})->GetBBox().width, 1e9);
    EXPECT_EQ(Tools::CodeOf([&] {
                  CreateFormXObject(dom_, {0, 0, 1e9, 1e9})->RenderToBitmap({}, nullptr, 0);
              }),
              Error::InvalidParam);
}

TEST_F(XOForm, EditsShowAtOnceAndAreWrittenWithOneFilter)
{
    // No old filter or predictor may stay beside new data. A predicted row begins with a byte of its own.
    const EncodingStep flate{"FlateDecode"};
    // The explicit length of 22 is needed because the first character is a zero byte, at which a
    // plain literal would end. It tags the row, and the 21 characters after it match /Columns 21.
    const std::string predicted = {"\0001 0 0 rg 0 0 9 9 re f", 22};
    const std::pair<const char*, std::string> cases[] = {
        {"/Filter/FlateDecode/DecodeParms<</Predictor 12/Columns 21>>",
         Tools::ReadAll(*EncodeData(Tools::MakeStream(predicted), {&flate, 1}))},
        {"/Filter[/ASCIIHexDecode]/DecodeParms[null]", "3120302030207267 20 302030203920392072652066>"}};
    for (const auto& [entries, data] : cases) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources<</XObject<</F 5 0 R>>>>>>",
             "<</Length 5>>stream\n/F Do\nendstream",
             Tools::MakeStreamObject(std::string("/Subtype/Form/BBox[0 0 9 9]") + entries, data)}));
        const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
        IObject* stream = page->GetResourceDictionary()->GetDictionary("XObject")->Get("F");
        const ISmartPtr<IXOFormEx> form = CXOForm::FromObject(stream);
        const auto content = form->GetContentStream();
        // The cast holds only if the first operator is rg. The assertion after it shows that the
        // old filters were undone correctly before anything is edited.
        auto& color = static_cast<Operator_rg&>(*content->GetOperators().at(0));
        ASSERT_EQ(color.r, 1) << entries;
        color.r = 0, color.g = 1;
        // The operator is changed in place, so the flag has to be set by hand.
        content->SetModified(true);
        // The page shows it before anything is written.
        const auto picture =
            QueryInterface<Graphics::IBitmapDataEx>(page->RenderToBitmap({}, nullptr, 0, IPage::AllAnnotations));
        // Bytes 12 to 14 are pixel 4 of the row, the middle of a page 9 wide. Red has gone to 0
        // and green to 255.
        EXPECT_EQ(picture->GetRow(4)[12], 0);
        EXPECT_EQ(picture->GetRow(4)[13], 255);

        const StreamPtr saved = CreateMemoryStream();
        document->SaveToStream(saved);
        EXPECT_EQ(form->GetStream().GetNameValue("Filter"), "FlateDecode");
        // Left in place, the predictor would make a reader take one byte out of every 22 of the
        // new data for a row tag.
        EXPECT_FALSE(form->GetStream().GetRaw("DecodeParms"));
        const ISmartPtr<CDoc> reloaded = Tools::LoadPDF(saved);
        IDictionary* resources = reloaded->GetPages()->GetPage(0)->GetResourceDictionary();
        EXPECT_EQ(Tools::ReadAll(*resources->GetDictionary("XObject")->GetStream("F")->GetDecodedData()),
                  "0 1 0 rg\n0 0 9 9 re\nf\n ");
    }
}

TEST_F(XOForm, CopiesCarryWaitingEdits)
{
    const ISmartPtr<IXOFormEx> form = MakeForm();
    // Only rg is left of rg, re and f. The form's stream still holds all three, so a copy made
    // from the stream alone would show three operators.
    form->GetContentStream()->GetOperators().resize(1);
    form->GetContentStream()->SetModified(true);
    const ISmartPtr<CDoc> other = CDoc::Create();
    for (const ISmartPtr<IXOForm>& copy : {form->Clone(), form->CopyToDocument(*other)}) {
        ASSERT_TRUE(copy && copy != form);
        EXPECT_EQ(copy->GetBBox(), form->GetBBox());
        EXPECT_EQ(QueryInterface<IXOFormEx>(copy)->GetContentStream()->GetOperators().size(), 1u);
    }
}

TEST_F(XOForm, KeepsItsPlaceInTheStructureOnce)
{
    const ISmartPtr<IXOFormEx> form = MakeForm();
    IStreamObject& stream = form->GetStream();
    form->SetStructParents(5);
    // The getter finds the number under either key, while each setter removes the other key, so
    // the two never stand side by side. Setting -1 takes the entry away.
    EXPECT_EQ(form->GetStructParent(), 5);
    form->SetStructParent(5);
    EXPECT_TRUE(stream.GetRaw("StructParent") && !stream.GetRaw("StructParents"));
    form->SetStructParents(-1);
    EXPECT_EQ(form->GetStructParent(), -1);

    // With false the call only looks and returns null when there is nothing; with true it makes
    // the missing entry.
    EXPECT_FALSE(form->GetPieceInfo(u"Editor", false));
    form->GetPieceInfo(u"Editor", true)->SetNumber(u"Version", 3);
    EXPECT_EQ(form->GetPieceInfo(u"Editor", false)->GetNumber(u"Version"), 3);
}

TEST_F(XOForm, AssociatedFiles)
{
    const ISmartPtr<IAssociatedFiles> files = MakeForm()->GetAssociatedFiles();
    IDictionary* dictionary = dom_.GetObjectStorage().MakeDictionary();
    const ISmartPtr<IFileRef> file = GetFileRef(dictionary);
    EXPECT_EQ(files->GetFileCount(), 0u);
    EXPECT_EQ(Tools::CodeOf([&] { files->RemoveFile(0); }), Error::OutOfRange);
    files->AddFile(*file, u"Data");
    // The second call is refused although it names another relationship, and the first one,
    // "Data", stays.
    EXPECT_EQ(Tools::CodeOf([&] { files->AddFile(*file, u"Source"); }), Error::InvalidUse);
    EXPECT_EQ(files->GetFile(0), file);
    EXPECT_EQ(dictionary->GetNameValue("AFRelationship"), "Data");
    EXPECT_EQ(Tools::CodeOf([&] { files->GetFile(1); }), Error::OutOfRange);
    files->RemoveFile(0);
    EXPECT_EQ(files->GetFileCount(), 0u);
    // Removing the file from the list also takes back the entry that adding it wrote into the
    // file's own dictionary.
    EXPECT_FALSE(dictionary->GetRaw("AFRelationship"));
}

TEST_F(XOForm, PDFAForbidsTransparencyInItsFirstPartOnly)
{
    Tools::CArchiveMessages context;
    const ISmartPtr<IXOFormEx> form = MakeForm();
    CObjectStorage& storage = dom_.GetObjectStorage();
    IDictionary* group = storage.MakeDictionary();
    group->Set("S", storage.MakeName("Transparency"));
    form->GetStream().Set("Group", group);
    form->GetStream().Set("PS", storage.MakeNull());
    form->ConvertToPDFA(context);
    context.SetLevel(0x1B);
    form->ConvertToPDFA(context);
    // Both runs add to one list, which is compared whole, so a message that the second run
    // repeated would fail here too.
    EXPECT_EQ(context.messages, (std::vector<std::uint32_t>{0x201F, 0x2022}));
}
