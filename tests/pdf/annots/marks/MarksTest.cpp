// Marks on text, links, watermarks and answers.
#include "pdf/annots/marks/Marks.h"
#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/marks/Replies.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/navigation/actions/Dest.h"
#include "platform/graphics/BitmapData.h"

#include "pdf/UndoStacks.h"
#include "pdf/annots/AnnotatedPage.h"

using namespace QV;
using namespace QV::PDF;
using Tools::LoadPage;

namespace {

IDictionary& GetDictionary(const IAnnot& annotation)
{
    return QueryInterface<const IDocObject>(&annotation)->GetObject();
}

ISmartPtr<IXOFormEx> Draw(IAnnot& annotation)
{
    return CXOForm::FromObject(QueryInterface<IAnnotEx>(&annotation)->DrawAppearance(AppearanceKind::Normal));
}

} // namespace

TEST(TextMarks, LieOnTheirTextWhateverTheOrderOfCorners)
{
    // 100 wide and 12 high; as most programs write it, clockwise, and counter-clockwise from the lower left corner.
    for (const std::string corners :
         {"100 712 200 712 100 700 200 700", "100 712 200 712 200 700 100 700", "100 700 200 700 200 712 100 712"}) {
        const std::string text = "/Rect[0 0 1 1]/QuadPoints[" + corners + "]>>";
        const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Highlight/CA .3" + text + "<</Subtype/Underline" + text +
                                                  "<</Subtype/StrikeOut" + text + "<</Subtype/Squiggly" + text);
        const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
        const auto highlight = QueryInterface<ITextMarkup>(annotations->GetItem(0));
        EXPECT_TRUE(Draw(*highlight)->GetBBox().IsEqual({98.2, 700, 103.6, 12}, 0.001)) << corners;
        highlight->SetQuadPoints(*highlight->GetQuadPoints());
        EXPECT_FALSE(document->GetProperties().IsModified());
        for (std::uint32_t index = 0; index < 4; ++index)
            EXPECT_TRUE(annotations->HitTest({150, 706}, AnnotationType::Highlight << index)) << index;
    }
}

TEST(TextMarks, AreDrawnAnewWithTheirText)
{
    const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Highlight/Rect[0 0 1 1]/AP<</R 3 0 R>>>>");
    const auto mark = QueryInterface<ITextMarkup>(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
    EXPECT_THROW(mark->SetQuadPoints({}), CException);
    mark->SetRect({5, 5, 5, 5});
    EXPECT_EQ(mark->GetRect(), qv_rect(5, 5, 5, 5));
    mark->SetQuadPoints({qv_quad({100, 700, 50, 10}, false), qv_quad({100, 680, 80, 10}, false)});
    EXPECT_TRUE(mark->GetRect()->IsEqual({98.5, 680, 83, 30}, 0.001));
    EXPECT_FALSE(GetDictionary(*mark).GetDictionary("AP")->Get("R"));
    const qv_rect place = *mark->GetRect();
    mark->SetRect({5, 5, 5, 5});
    EXPECT_EQ(mark->GetRect(), place);
    mark->TransformRect(qv_matrix::Translation(10, 0));
    EXPECT_EQ(mark->GetQuadPoints()->at(1).p2, qv_point(110, 680));
}

TEST(TextMarks, LookTheSameOnceTheirPictureIsStored)
{
    const ISmartPtr<CDoc> document =
        LoadPage("<</Subtype/Highlight/CA .5/Rect[0 0 1 1]/QuadPoints[100 712 200 712 100 700 200 700]>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const auto get_color = [&] {
        const ISmartPtr<Graphics::IBitmapData> picture =
            page->RenderToBitmap({200, 100, 200, 255}, nullptr, 0, IPage::AllAnnotations);
        const std::uint8_t* pixel = picture->GetRow(94) + 150 * 3;
        return std::array{pixel[0], pixel[1], pixel[2]};
    };
    const auto drawn = get_color();
    page->GetAnnots()->GetItem(0)->UpdateAppearance();
    EXPECT_EQ(get_color(), drawn);
}

// Browsers write a piece for each element of a line, and these lie on each other.
TEST(TextMarks, HighlightsAreAsStrongWhereTheirPiecesOverlap)
{
    const ISmartPtr<CDoc> document =
        LoadPage("<</Subtype/Highlight/CA .5/Rect[0 0 1 1]/QuadPoints[100 712 200 712 100 700 200 700 "
                 "140 712 160 712 140 700 160 700 190 712 170 712 190 700 170 700]>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    page->GetAnnots()->GetItem(0)->UpdateAppearance();
    const ISmartPtr<Graphics::IBitmapData> picture =
        page->RenderToBitmap({200, 100, 200, 255}, nullptr, 0, IPage::AllAnnotations);
    const std::uint8_t* row = picture->GetRow(94);
    for (const int x : {150, 180})
        for (int component = 0; component < 3; ++component)
            EXPECT_EQ(row[x * 3 + component], row[120 * 3 + component]) << x;
}

TEST(TextMarks, StartFromTheirOldPlaceAfterUndo)
{
    const std::string text = "/Rect[100 700 200 712]/QuadPoints[100 712 200 712 100 700 200 700]>>";
    const ISmartPtr<CDoc> document =
        LoadPage("<</Subtype/Highlight" + text + "<</Subtype/Link" + text + "<</Subtype/Redact/IC[0]" + text);
    const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
    for (std::uint32_t index = 0; index < 3; ++index) {
        const auto annotation = annotations->GetItem(index);
        Tools::CUndoStack stack(document->GetDOMService());
        const auto move = [&] {
            const auto transaction = stack.BeginPDFTransaction();
            annotation->TransformRect(qv_matrix::Translation(10, 0));
        };
        move();
        stack.Undo();
        move();
        const IArray& points = *GetDictionary(*annotation).GetArray("QuadPoints");
        EXPECT_EQ(points.GetNumeric(0)->GetValue(), 110) << index;
        EXPECT_NEAR(annotation->GetRect()->x, 110, 2) << index;
    }
}

TEST(TextMarks, CaretsTurnWithTheText)
{
    const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Caret/Rect[0 0 20 10]/RD[1 2 3 4]>>");
    const auto caret = QueryInterface<ICaret>(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
    double left, top, right, bottom;
    caret->GetRectDifferences(left, top, right, bottom);
    EXPECT_EQ(top, 2);
    EXPECT_THROW(caret->SetRectDifferences(9, 0, 11, 0), CException);
    caret->SetRectDifferences(0, 0, 0, 0);
    struct SCase {
        double degrees;
        std::int32_t rotation;
    };
    for (const auto& [degrees, rotation] :
         {SCase{0, 0}, SCase{-1, 0}, SCase{90, 90}, SCase{180, 180}, SCase{-95, 270}}) {
        qv_quad text({0, 0, 100, 12}, false);
        text.Transform(qv_matrix::Rotation(degrees) * qv_matrix::Translation(300, 300));
        caret->PlaceAtText({text}, true, false);
        EXPECT_TRUE(caret->IsParagraph());
        EXPECT_NEAR(caret->GetRect()->width, 12, 0.01) << degrees;
        EXPECT_EQ(CAnnotDesign(GetDictionary(*caret)).GetRotation(), rotation) << degrees;
    }
}

TEST(TextMarks, EndSoonWhateverTheFileSays)
{
    std::string marks;
    for (const std::string kind : {"Squiggly", "Highlight", "StrikeOut"})
        for (const std::string corners :
             {"0 10 1e9 10 0 10 1e9 10", "0 1 1e9 1 0 0 1e9 0", "1 1 1 1 1 1 1 1", "1 2 3", ""})
            marks += "<</Subtype/" + kind + "/Rect[0 0 600 800]/QuadPoints[" + corners + "]>>";
    const ISmartPtr<CDoc> document = LoadPage(marks + "<</Subtype/Caret/RD[9 9 9 9]/Rect[0 0 5 5]>>");
    document->GetPages()->GetPage(0)->RenderToBitmap({}, nullptr, 0, IPage::AllAnnotations);
    EXPECT_FALSE(document->GetProperties().IsModified());
}

TEST(Links, LeadToNamesPlacesAndAddresses)
{
    const ISmartPtr<CDoc> document =
        LoadPage("<</Subtype/Link/Rect[0 0 10 10]/PA<</S/GoTo>>>>", "", "/Dests<</Old[3 0 R/Fit]>>");
    const auto link = QueryInterface<ILink>(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
    EXPECT_FALSE(link->GetDest());
    EXPECT_THROW(link->SetDestName(u"New"), CException);
    link->SetDestName(u"Old");
    EXPECT_EQ(link->GetDestName(), u"Old");
    EXPECT_TRUE(GetDictionary(*link).GetName("Dest"));
    link->CreateDest()->SetPage(*document->GetPages()->GetPage(0));
    EXPECT_TRUE(link->GetDest()->GetPage());
    EXPECT_FALSE(link->GetDestName());

    EXPECT_FALSE(link->GetPreviousURI());
    EXPECT_THROW(link->SetPreviousURI(u""), CException);
    EXPECT_EQ(GetDictionary(*link).GetDictionary("PA")->GetNameValue("S"), "GoTo");
    link->SetPreviousURI(u"http://example.org/a");
    EXPECT_EQ(link->GetPreviousURI(), u"http://example.org/a");

    link->SetQuadPoints(qv_quad_list{qv_quad({20, 20, 5, 5}, false)});
    EXPECT_EQ(link->GetRect(), qv_rect(20, 20, 5, 5));
    link->SetQuadPoints({});
    EXPECT_FALSE(link->GetQuadPoints());
    EXPECT_EQ(link->GetBorderWidth(), 1);
}

TEST(Watermarks, KeepTheirPlaceOnPaper)
{
    const ISmartPtr<CDoc> document =
        LoadPage("<</Subtype/Watermark/Rect[150 0 250 50]/FixedPrint<</H .25/V -3>>>><</Subtype/Watermark>>");
    const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
    const auto mark = QueryInterface<IWatermark>(annotations->GetItem(0));
    EXPECT_EQ(mark->GetVerticalOffset(), 0);
    mark->SetHorizontalOffset(0.5);
    EXPECT_EQ(mark->GetRect(), qv_rect(300, 0, 100, 50));
    mark->TransformRect(qv_matrix::Translation(60, 0));
    EXPECT_NEAR(mark->GetHorizontalOffset(), 0.6, 1e-9);
    const auto other = QueryInterface<IWatermark>(annotations->GetItem(1));
    other->SetMatrix(qv_matrix::Scaling(2, 2));
    EXPECT_TRUE(other->HasFixedPrint());
    EXPECT_EQ(other->GetMatrix().a, 2);

    mark->SetMatrix(qv_matrix::Scaling(2, 2));
    annotations->RemoveItem(*mark);
    mark->TransformRect(qv_matrix::Translation(60, 0));
    EXPECT_EQ(mark->GetRect()->width, 100) << "on no page";
}

TEST(Replies, FormThreads)
{
    const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Text/NM(a)>><</Subtype/Link>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const auto annotations = page->GetAnnots();
    const auto replies = page->GetReplies();
    const auto note = annotations->GetItem(0);
    EXPECT_THROW(replies->AddReply(*annotations->GetItem(1)), CException);
    const auto first = QueryInterface<IReply>(replies->AddReply(*note));
    first->SetAuthor(u"Ann");
    const auto second = QueryInterface<IReply>(replies->AddReply(*first));
    second->SetAuthor(u"J\u00fcrgen");
    const auto part = QueryInterface<IReply>(replies->AddReply(*note));
    part->SetGroup(true);
    EXPECT_EQ(first->GetInReplyTo(), note);
    EXPECT_EQ(replies->GetReply(*note), first);
    EXPECT_EQ(replies->GetReply(*note, first.Get()), part);
    EXPECT_FALSE(replies->GetReply(*note, part.Get()));
    EXPECT_EQ(replies->GetReply(*first), second);

    replies->SetReviewState(*note, u"J\u00fcrgen", ReviewState::Accepted);
    replies->SetReviewState(*note, u"J\u00fcrgen", ReviewState::Completed);
    EXPECT_EQ(replies->GetReviewState(*note, u"J\u00fcrgen"), ReviewState::Completed);
    EXPECT_EQ(replies->GetReviewState(*first, u"J\u00fcrgen"), ReviewState::None);
    replies->SetMarked(*note, u"Ann", true);
    EXPECT_TRUE(replies->IsMarked(*note, u"Ann"));
    replies->SetMarked(*note, u"Ann", false);
    EXPECT_FALSE(replies->IsMarked(*note, u"Ann"));
    EXPECT_EQ(replies->GetNextAuthor(*note, {}), u"Ann");
    EXPECT_EQ(replies->GetNextAuthor(*note, u"Ann"), u"J\u00fcrgen");
    EXPECT_FALSE(replies->GetNextAuthor(*note, u"J\u00fcrgen"));

    replies->RemoveReplies(*note);
    EXPECT_EQ(annotations->GetCount(), 3u) << "the note, the link and the part of its group";
}

TEST(Replies, EndWhereFilesReferInCircles)
{
    // Written by a program that stores names as plain UTF-8.
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Annots[4 0 R 5 0 R 6 0 R]>>",
                        "<</Subtype/Text/IRT 5 0 R/Rect[0 0 9 9]>>", "<</Subtype/Text/IRT 4 0 R/T(A)/Rect[0 0 9 9]>>",
                        "<</Subtype/Text/IRT 4 0 R/T(J\xC3\xBCrgen)/State<FEFF00520065006A00650063007400650064>"
                        "/StateModel<FEFF005200650076006900650077>>>"}));
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const auto first = page->GetAnnots()->GetItem(0);
    const auto replies = page->GetReplies();
    EXPECT_EQ(replies->GetReviewState(*first, u"J\u00fcrgen"), ReviewState::Rejected);
    EXPECT_EQ(replies->GetNextAuthor(*first, {}), u"A");
    replies->RemoveReplies(*first);
    EXPECT_EQ(page->GetAnnots()->GetCount(), 2u) << "what answers in a circle stays";
}
