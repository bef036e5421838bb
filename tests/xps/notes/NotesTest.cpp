#include "xps/TestPackages.h"

#include "xps/ViewableXPS.h"
#include "xps/notes/Annots.h"

#include "graphics/PDFRenderOptions.h"
#include "graphics/contexts/DrawingContext.h"

using namespace QV;
using namespace QV::XPS;

namespace {

constexpr const char* line = "<Glyphs FontUri='/gone.ttf' FontRenderingEmSize='20' OriginX='10' OriginY='40' "
                             "UnicodeString='abcdef' Fill='#000000'/>";

StreamPtr SaveAgain(CPackage& package)
{
    const StreamPtr file = CreateMemoryStream();
    package.Save(file);
    file->Rewind();
    return file;
}

} // namespace

TEST(XPSNotes, FollowTheirPages)
{
    auto package = MakePackage({line, "", ""});
    IAnnots& notes = package->GetAnnotations();
    EXPECT_FALSE(notes.CreateAnnotation(0, 2));
    EXPECT_THROW(notes.CreateAnnotation(3, NoteKind::Text), CException);
    const auto text = QueryInterface<IStickyNote>(notes.CreateAnnotation(2, NoteKind::Text));
    text->SetText(u"σημείωση");
    text->SetPopupRect({1, 2, 30, 40});
    text->SetExpanded(true);
    const auto marked = QueryInterface<ITextMarkup>(notes.CreateAnnotation(0, NoteKind::Highlight));
    marked->SetColor(CColorValue(ColorKind::RGB, {1, 0, 0}));
    const ISmartPtr<CTextRegion> letters = GetPage(*package, 0)->GetTextRegion(0);
    marked->SetAnchorRegion(MakeRef<Graphics::CRegion>(letters->GetQuads(1, 4)));
    const auto ink = QueryInterface<IInkNote>(notes.CreateAnnotation(1, NoteKind::Ink));
    const auto stroke = ink->GetInk()->CreateStroke(0);
    stroke->InsertPoint(0, {1, 1});
    stroke->InsertPoint(1, {50, 90});
    ink->CommitInk(false);

    // A host that never asks for notes puts a page in front. Those that only others know move along.
    notes.CreateAnnotation(1, NoteKind::Ink)->SetId(u"foreign");
    package->GetNotes().UpdatePageNumbers();
    const auto part = package->GetOPCPackage().GetXmlPart("Annotations.xml");
    part->GetXmlDocument()->GetRoot()->GetLastChild()->SetAttribute(u"Type", u"anb:Voice");
    package = Load(SaveAgain(*package));
    package->GetDocumentSequence().GetDocument(0)->InsertNewPage(0)->SetSize({50, 50});
    package = Load(SaveAgain(*package));
    IAnnots& loaded = package->GetAnnotations();
    ASSERT_EQ(loaded.GetCount(), 3u);
    const auto saved = package->GetOPCPackage().GetXmlPart("Annotations.xml");
    XML::Node* const foreign = saved->GetXmlDocument()->GetRoot()->GetLastChild();
    EXPECT_EQ(CNoteMarkup(saved, *foreign).GetPageNumber(), 2u);
    const auto found = QueryInterface<IStickyNote>(loaded.FindNextOnPage(3, nullptr));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->GetText(), u"σημείωση");
    qv_rect popup;
    EXPECT_TRUE(found->GetPopupRect(popup) && found->IsExpanded());
    EXPECT_EQ(popup, qv_rect(1, 2, 30, 40));
    const auto highlight = QueryInterface<ITextMarkup>(loaded.FindNextOnPage(1, nullptr));
    EXPECT_EQ(highlight->GetAnchorRegion()->GetQuads(), letters->GetQuads(1, 4));
    EXPECT_EQ(highlight->GetColor().GetFloats()[0], 1);
    EXPECT_TRUE(loaded.FindNextOnPageAtPoint(1, {35, 35}, nullptr));
    EXPECT_FALSE(loaded.FindNextOnPageAtPoint(1, {15, 35}, nullptr));
    EXPECT_EQ(QueryInterface<IInkNote>(loaded.FindNextOnPage(2, nullptr))->GetInk()->GetStrokeCount(), 1u);

    package->GetDocumentSequence().GetDocument(0)->RemovePage(1);
    EXPECT_EQ(loaded.GetCount(), 2u);
    EXPECT_THROW(highlight->GetPage(), CException);
}

TEST(XPSNotes, ShowOnlyWhereTheyAreAskedFor)
{
    const auto package = MakePackage({line});
    const auto marked = QueryInterface<ITextMarkup>(package->GetAnnotations().CreateAnnotation(0, NoteKind::Highlight));
    marked->SetColor(CColorValue(ColorKind::RGB, {1, 0, 0}));
    marked->SetAnchorRegion(MakeRef<Graphics::CRegion>(GetPage(*package, 0)->GetTextRegion(0)->GetQuads()));
    const auto draw = [&](std::uint32_t flags, std::uint32_t mask) {
        const auto picture = Drawing::Bitmap::Create({100, 100});
        const auto target = Drawing::Target::CreateForBitmap(picture);
        target->Clear({1, 1, 1, 1});
        const auto context = MakeRef<Graphics::IDrawingContextEx>(target);
        package->CreateViewable()->DrawPageEx(0, *context, {}, flags, mask);
        return picture->GetRow(35)[30 * 4];
    };
    EXPECT_EQ(draw(0, 0), 255);
    EXPECT_NEAR(draw(0, 0x4101), 255 * 0.7, 2);
    EXPECT_EQ(draw(Graphics::PDFRenderFlag::Printing, 0x4101), 255);
}
