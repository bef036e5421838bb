#include "codecs/images/StreamBitmap.h"
#include "pdf/content/annotations/AnnotsEx.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/text/Fonts.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/RawProps.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

/// Two pages, the second one without a size of its own; notes with a window each on the first.
std::string MakeNotes()
{
    return Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 200 100]>>",
         "<</Type/Page/Parent 2 0 R/Annots[5 0 R 6 0 R 7 0 R 8 0 R]>>",
         "<</Type/Page/Parent 2 0 R/CropBox[50 0 100 100]>>", "<</Subtype/Popup/Parent 6 0 R/Rect[1 2 3 4]/Open true>>",
         "<</Subtype/Text/Rect[10 70 30 90]/P 3 0 R/Popup 5 0 R/NM(one)/Contents(Text)>>",
         "<</Subtype/Text/Rect[10 70 30 90]/IRT 6 0 R>>",
         "<</Subtype/Highlight/Rect[0 0 200 100]/QuadPoints[20 80 60 80 20 60 60 60]>>"});
}

std::string GetOrder(const CAnnotsEx& annotations)
{
    std::string order;
    for (std::uint32_t index = 0; index < annotations.GetCount(); ++index)
        order += std::string(annotations.GetItem(index).GetNameValue("Subtype")).substr(0, 2);
    return order;
}

} // namespace

TEST(PageAttributes, BoxesHoldEachOther)
{
    const struct {
        std::string boxes;
        qv_rect media, crop;
        std::string result;
    } cases[] = {
        {"/MediaBox[0 0 612 792]", {0, 0, 100, 100}, {-10, -10, 60, 60}, "[0 0 100 100][0 0 50 50]"},
        {"/MediaBox[0 0 612 792]", {0, 0, 100, 100}, {0, 0, 500, 500}, "[0 0 100 100]"},
        {"/MediaBox[0 0 9 9]/CropBox[0 0 50 200]", {0, 0, 100, 100}, {0, 0, 10, 10}, "[0 0 100 200][0 0 10 10]"},
    };
    for (const auto& [boxes, media, crop, result] : cases) {
        const auto document =
            Tools::LoadPDF(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                           "<</Type/Page/Parent 2 0 R" + boxes + ">>"}));
        const auto page = document->GetPages()->GetPage(0);
        page->SetMediaBox(media);
        page->SetCropBox(crop);
        std::string written;
        for (const char* key : {"MediaBox", "CropBox"}) {
            IArray* box = page->GetDictionary().GetArray(key);
            for (std::uint32_t index = 0; box && index < 4; ++index)
                written += (index ? " " : "[") + std::to_string(box->GetNumeric(index)->GetInteger());
            if (box) written += "]";
        }
        EXPECT_EQ(written, result);
        EXPECT_EQ(CodeOf([&] { page->SetMediaBox({0, 0, 0, 10}); }), Error::InvalidParam);
        EXPECT_EQ(CodeOf([&] { page->SetCropBox({1000, 1000, 10, 10}); }), Error::InvalidParam);
        EXPECT_EQ(CodeOf([&] { page->SetUserUnit(0.5); }), Error::InvalidParam);
    }
}

TEST(PageAttributes, ThumbnailsKeepWithinTheirSize)
{
    const auto document = Tools::LoadPDF(Tools::MakePageFile());
    const auto page = document->GetPages()->GetPage(0);
    page->SetMediaBox({0, 0, 200, 400});
    page->SetUserUnit(10);
    page->SetRotate(90);
    page->CreateThumbnail(100, 100);
    const auto thumbnail = page->GetThumbnail();
    ASSERT_TRUE(thumbnail);
    EXPECT_EQ(thumbnail->GetWidth(), 100);
    EXPECT_EQ(thumbnail->GetHeight(), 50);
    EXPECT_TRUE(thumbnail->GetBitmap());
    page->SetMediaBox({0, 0, 1, 14400});
    page->CreateThumbnail(100, 100);
    EXPECT_EQ(page->GetThumbnail()->GetHeight(), 1);
    page->CreateThumbnail(9, 100);
    EXPECT_FALSE(page->GetThumbnail());
}

TEST(PageAttributes, OtherProgramsFindWhatIsKeptWithAPage)
{
    const auto document = Tools::LoadPDF(Tools::MakePageFile());
    const auto page = document->GetPages()->GetPage(0);
    EXPECT_EQ(page->GetPieceInfo(u"Prógram", false), nullptr);
    page->GetPieceInfo(u"Prógram", true)->SetText(u"Key", u"value", false);
    EXPECT_EQ(page->GetPieceInfo(u"Prógram", false)->GetText(u"Key"), u"value");
    EXPECT_EQ(page->GetMetadata(), std::nullopt);
    page->SetMetadata(u"<x>ä</x>");
    EXPECT_EQ(page->GetMetadata(), u"<x>ä</x>");
    page->SetMetadata(std::nullopt);
    EXPECT_EQ(page->GetMetadata(), std::nullopt);
    EXPECT_EQ(page->GetLabel(), u"1");
    EXPECT_EQ(page->GetFonts(false)->GetCount(), 1u);
    page->SetStructParents(5);
    EXPECT_EQ(page->GetStructParents(), 5);
}

TEST(PageAnnotations, TheListKeepsItsOrder)
{
    const auto document = Tools::LoadPDF(MakeNotes());
    const auto first = document->GetPages()->GetPage(0), second = document->GetPages()->GetPage(1);
    CAnnotsEx annotations(first->GetDictionary());
    IDictionary& note = annotations.GetItem(1);
    IDictionary& mark = annotations.GetItem(3);
    EXPECT_EQ(annotations.HitTest({25, 75}, 0xFFFFFFFF), &mark);
    EXPECT_EQ(annotations.HitTest({25, 75}, 0x1), &note);
    EXPECT_EQ(annotations.HitTest({25, 75}, 0xFFFFFFFF, &note), nullptr);
    EXPECT_EQ(annotations.HitTest({100, 10}, 0xFFFFFFFF), nullptr);
    EXPECT_TRUE(annotations.HasName(u"one"));

    annotations.MoveItem(mark, &note);
    EXPECT_EQ(GetOrder(annotations), "PoHiTeTe");
    annotations.MoveItem(mark);
    EXPECT_EQ(GetOrder(annotations), "PoTeTeHi");
    IDictionary& copy = CAnnotsEx(second->GetDictionary()).CopyItem(note);
    EXPECT_EQ(GetOrder(CAnnotsEx(second->GetDictionary())), "PoTe");
    EXPECT_FALSE(CAnnotsEx(second->GetDictionary()).HasName(u"one"));
    EXPECT_EQ(copy.GetArray("Rect")->GetNumeric(0)->GetValue(), 60);
    EXPECT_TRUE(copy.GetDictionary("Popup")->GetBoolean("Open")->GetValue());
    // Its window and the answer to it go, too.
    annotations.RemoveItem(note);
    EXPECT_EQ(GetOrder(annotations), "Hi");
    annotations.RemoveItems(0x8000);
    EXPECT_EQ(annotations.GetCount(), 1u);
    annotations.InsertItem(note, &mark);
    EXPECT_EQ(GetOrder(annotations), "TeHi");
    EXPECT_EQ(note.Get("P"), nullptr);
    EXPECT_EQ(CodeOf([&] { annotations.InsertItem(note); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { annotations.CreateItem(0x8000); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { annotations.RemoveItem(copy); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { annotations.GetItem(2); }), Error::OutOfRange);
}

TEST(PageAnnotations, TheFirstOneCanBeUndone)
{
    const auto document = Tools::LoadPDF(Tools::MakePageFile());
    const auto page = document->GetPages()->GetPage(0);
    Tools::CUndoStack stack(document->GetDOMService());
    {
        const auto transaction = stack.BeginPDFTransaction();
        CAnnotsEx(page->GetDictionary()).CreateItem(0x1);
    }
    stack.Undo();
    EXPECT_EQ(CAnnotsEx(page->GetDictionary()).GetCount(), 0u);
    EXPECT_EQ(CAnnotsEx(page->GetDictionary()).CreateItem(0x10).GetNumeric("F")->GetInteger(), 4);
    EXPECT_EQ(page->GetDictionary().GetArray("Annots")->GetCount(), 1u);
}
