// What all annotations share: their list, their place, and what archives ask of them.
#include "pdf/annots/AnnotPlacement.h"
#include "pdf/annots/Annots.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/AnnotPages.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/graphics/BitmapData.h"

#include "pdf/navigation/actions/Actions.h"

#include "pdf/ArchiveMessages.h"
#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Object 4 is a form of 100 x 20.
ISmartPtr<CDoc> LoadPages(const std::string& annotations, const std::string& page_entries = {})
{
    // Objects 3 and 5 are the pages. Both inherit a box of 600 x 800 whose lower left corner is at
    // 50, 50 and not at the origin, so code that forgets the offset shows up. The extra entries go
    // to the first page alone, and a MediaBox among them overrides the inherited one. Object 4
    // serves as the content of the first page too.
    return Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 5 0 R]/MediaBox[50 50 650 850]>>",
         "<</Type/Page/Parent 2 0 R/Contents 4 0 R" + page_entries + "/Annots[" + annotations + "]>>",
         "<</Subtype/Form/BBox[0 0 100 20]/Length 10>>stream\n0 0 5 5 re\nendstream", "<</Type/Page/Parent 2 0 R>>"}));
}

// Leads from the interface to the dictionary beneath it, so that tests can check the raw entries
// an edit leaves behind.
IDictionary& GetDictionary(IAnnot& annotation)
{
    return QueryInterface<IDocObject>(&annotation)->GetObject();
}

} // namespace

// Turns the content of a page away and back and compares where the corners of its annotations end
// up. The list mixes annotations with a form, without one, with inner margins, with flags and with
// a print position, as their places are found in different ways.
TEST(Annotations, LookAsBeforeWhenTheirPageIsTurnedBack)
{
    const ISmartPtr<CDoc> document =
        LoadPages("<</Subtype/Stamp/Rect[100 200 200 220]/AP<</N 4 0 R>>>>"
                  "<</Subtype/Square/Rect[100 200 140 250]/RD[1 2 3 4]/AP<</N 4 0 R>>>>"
                  "<</Subtype/Line/Rect[99.5 199.5 200.5 200.5]/L[100 200 200 200]>>"
                  "<</Subtype/Square/Rect[100 200 140 250]>><</Subtype/FreeText/Contents(A)/Rect[100 200 140 250]>>"
                  "<</Subtype/Text/F 28/Rect[100 200 120 220]>>"
                  "<</Subtype/Watermark/Rect[0 0 60 80]/FixedPrint<</H .25/V .5>>/AP<</N 4 0 R>>>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const auto annotations = page->GetAnnots();
    // Gives the four corners at which an annotation is drawn: the box of its form, taken through
    // the form's own matrix and then through the one that fits it into the rectangle. Without a
    // form the rectangle itself has to do. The dictionary is read anew at each call, so the result
    // follows the turns.
    const auto get_corners = [&](std::uint32_t index) {
        const CAnnotInfo info(GetDictionary(*annotations->GetItem(index)));
        const auto [form, rect] = info.GetAppearance(page->GetBoxRect());
        if (!form) return qv_quad(rect, true);
        qv_quad corners(ArrayToRect(form->GetArray("BBox")), true);
        return corners.Transform(ArrayToMatrix(form->GetArray("Matrix")) * info.GetAppearanceMatrix(*form, rect, 0));
    };
    std::vector<qv_quad> before;
    for (std::uint32_t index = 0; index < annotations->GetCount(); ++index) before.push_back(get_corners(index));
    // Either round adds up to nothing or to a full turn: 1 - 1 = 0 and 8 x 45 = 360. A rectangle
    // merely grown to its bounds at each step would not come back: 100 x 20 turned by 45 degrees
    // already needs about 85 x 85.
    for (const std::vector<double>& turns : {std::vector<double>{1, -1}, std::vector<double>(8, 45)}) {
        for (const double degrees : turns) page->RotateContent(degrees, true);
        for (std::uint32_t index = 0; index < annotations->GetCount(); ++index) {
            const qv_quad after = get_corners(index);
            // Compares corner with corner and not just the bounds, so a form that comes back
            // turned or mirrored within the same rectangle fails as well.
            for (const auto corner : {&qv_quad::p0, &qv_quad::p1, &qv_quad::p2, &qv_quad::p3})
                EXPECT_LT((after.*corner - before[index].*corner).GetLength(), 0.01) << index;
        }
    }
    // The margins differ from side to side, so one that ended up at another side after the turns
    // would be noticed here.
    EXPECT_EQ(GetDictionary(*annotations->GetItem(1)).GetArray("RD")->GetNumeric(3)->GetInteger(), 4);
}

// The first stamp names object 5, the second page, as its own but is listed by the first, and the
// other stamp names none. The list decides in both cases. A stamp taken out of its list has no
// page until another page takes it in.
TEST(Annotations, FindTheirPageWhateverTheySay)
{
    const ISmartPtr<CDoc> document = LoadPages("<</Subtype/Stamp/P 5 0 R>><</Subtype/Stamp>>");
    const auto pages = document->GetPages();
    const auto first = pages->GetPage(0)->GetAnnots(), second = pages->GetPage(1)->GetAnnots();
    const auto stamp = first->GetItem(0);
    EXPECT_EQ(FindAnnotationPage(GetDictionary(*stamp)), &pages->GetPage(0)->GetDictionary());
    EXPECT_EQ(FindAnnotationPage(GetDictionary(*first->GetItem(1))), &pages->GetPage(0)->GetDictionary());
    first->RemoveItem(*stamp);
    EXPECT_FALSE(FindAnnotationPage(GetDictionary(*stamp)));
    second->InsertItem(*stamp);
    EXPECT_EQ(FindAnnotationPage(GetDictionary(*stamp)), &pages->GetPage(1)->GetDictionary());
}

TEST(Annotations, HaveOneWindowEachInWhateverOrderTheyGetIt)
{
    const ISmartPtr<CDoc> document = LoadPages("<</Subtype/Text>><</Subtype/Text>><</Subtype/Text>><</Subtype/Text>>");
    const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
    std::vector<ISmartPtr<IAnnot>> notes;
    for (std::uint32_t index = 0; index < 4; ++index) notes.push_back(annotations->GetItem(index));
    // Notes 3 and 0 are asked for twice, which must not give them a second window. The mixed order
    // makes windows go in both before and behind existing ones, so positions in the list shift in
    // between.
    for (const std::size_t index : {3, 0, 3, 2, 1, 0}) annotations->ResetPopup(*notes[index]);
    // With true the window is taken away again. That leaves four notes and the windows of 0, 1 and
    // 3, which makes 7.
    annotations->ResetPopup(*notes[2], true);
    ASSERT_EQ(annotations->GetCount(), 7u);
    for (const std::size_t index : {0, 1, 3}) {
        const auto window = QueryInterface<IMarkupAnnot>(notes[index])->GetPopup();
        ASSERT_TRUE(window && window->GetParent() == notes[index]);
        // The list runs from the bottom to the top, so the window has to come directly before its
        // note.
        EXPECT_EQ(annotations->IndexOf(*window) + 1, annotations->IndexOf(*notes[index])) << "it lies just below";
    }
}

// A copy keeps its distance from the upper left corner of the page, not its coordinates. The line
// at y 300 lies 100 below the top of the first page at 400. The second page has its top at 850, so
// the line goes to 750, and x moves by 50 with the left edge. The points in L have to move
// together with the rectangle.
TEST(Annotations, TakeTheirPointsToOtherPages)
{
    const ISmartPtr<CDoc> document =
        LoadPages("<</Subtype/Line/P 3 0 R/L[100 300 200 300]/Rect[99 299 201 301]>>", "/MediaBox[0 0 300 400]");
    const auto pages = document->GetPages();
    const auto copy = pages->GetPage(1)->GetAnnots()->CopyItem(*pages->GetPage(0)->GetAnnots()->GetItem(0));
    EXPECT_TRUE(copy->GetRect()->IsEqual({149, 749, 102, 2}, 0.001));
    EXPECT_EQ(GetDictionary(*copy).GetArray("L")->GetNumeric(1)->GetValue(), 750);
}

TEST(Annotations, StandUprightOnTurnedPages)
{
    struct SCase {
        int rotation;
        qv_rect place;
    };
    // The corner that is the upper left one on the screen stays, here of a rectangle from 100, 200 to 300, 400.
    for (const auto& [rotation, place] : {SCase{0, {100, 380, 100, 20}}, SCase{90, {100, 200, 20, 100}},
                                          SCase{180, {200, 200, 100, 20}}, SCase{270, {280, 300, 20, 100}}}) {
        const std::string turn = "/Rotate " + std::to_string(rotation);
        const ISmartPtr<CDoc> document = LoadPages("<</Subtype/Stamp/Rect[100 200 300 400]>>", turn);
        const auto stamp = document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0);
        const ISmartPtr<IXOFormEx> form = CreateFormXObject(document->GetDOMService(), {0, 0, 100, 20});
        // A second time, as other stamps with the same form do it, changes nothing.
        for (int time = 0; time < 2; ++time) {
            stamp->SetAppearance(*form, true);
            EXPECT_TRUE(stamp->GetRect()->IsEqual(place, 0.001)) << rotation;
            // This entry of the matrix is the cosine of the turn: 1, 0, -1 and 0. It cannot tell
            // 90 from 270 degrees, but the place checked above can.
            EXPECT_EQ(int(std::lround(stamp->GetAppearance()->GetMatrix().a)), rotation == 0     ? 1
                                                                               : rotation == 180 ? -1
                                                                                                 : 0);
        }
    }
    // The flags 24 are 8 and 16, which ask the viewer neither to zoom nor to turn the note. Its
    // upper left corner at 10, 60 is the point that stays.
    const ISmartPtr<CDoc> document = LoadPages("<</Subtype/Text/F 24/Rect[10 20 40 60]>>");
    const auto note = document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0);
    qv_rect place;
    // This matrix swaps the axes and doubles them, and at 144 dots per inch two pixels per point
    // are the natural size. So nothing is scaled, but the 30 x 40 of the note becomes 40 x 30 on
    // the page to look upright.
    AdjustAnnotMatrix(*note, {0, 2, 2, 0, 0, 0}, place, 144);
    EXPECT_TRUE(place.IsEqual({10, 60, 40, 30}, 0.001));
    // Two pixels per point at 72 dots per inch are a zoom of 200 percent. The note covers half its
    // size on the page, 15 x 20, and its top stays at 40 + 20 = 60.
    AdjustAnnotMatrix(*note, {2, 0, 0, -2, 0, 800}, place, 72);
    EXPECT_TRUE(place.IsEqual({10, 40, 15, 20}, 0.001));
}

namespace {} // namespace

// Converting a page for an archive must not move what is seen on it, at any of the four rotations.
// A note without an appearance is tried as well as one that brings its own.
TEST(Annotations, OfTurnedPagesShowInArchivesAsBefore)
{
    for (const int rotation : {0, 90, 180, 270}) {
        for (const std::string look : {"", "/AP<</N 4 0 R>>"}) {
            const ISmartPtr<CDoc> document =
                LoadPages("<</Subtype/Text/Rect[100 200 160 240]" + look + ">>", "/Rotate " + std::to_string(rotation));
            const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
            // Looks the annotation up in the page again at each call, so it also works if the
            // conversion replaced the entry. The form is used unchecked: a note without AP has to
            // yield one too, even before the conversion.
            const auto get_corners = [&] {
                const CAnnotInfo info(*page->GetDictionary().GetArray("Annots")->GetDictionary(0));
                const auto [form, rect] = info.GetAppearance(page->GetBoxRect());
                qv_quad corners(ArrayToRect(form->GetArray("BBox")), true);
                return corners.Transform(ArrayToMatrix(form->GetArray("Matrix")) *
                                         info.GetAppearanceMatrix(*form, rect, rotation));
            };
            const qv_quad before = get_corners();
            Tools::CArchiveMessages context;
            page->ConvertToPDFA(context);
            const qv_quad after = get_corners();
            EXPECT_LT((after.p0 - before.p0).GetLength(), 0.01) << rotation << look;
            EXPECT_LT((after.p3 - before.p3).GetLength(), 0.01) << rotation << look;
        }
    }
}

// Nine annotations go through the conversion. The first five need exactly one appearance
// afterwards, the popup and the link at 5 and 6 need none, and the last two are a line without a
// rectangle and a square without height.
TEST(Annotations, KeepOneAppearanceInArchives)
{
    const ISmartPtr<CDoc> document =
        LoadPages("<</Subtype/Stamp/Rect[0 0 9 9]/AP<</N 4 0 R/D 4 0 R/R 4 0 R>>>>"
                  "<</Subtype/Stamp/Rect[0 0 9 9]/AS/B/AP<</N<</A 5 0 R/B 4 0 R>>>>>>"
                  "<</Subtype/Square/Rect[0 0 9 9]/C[0 1 0 0]/IC[1 0 0 0]>><</Subtype/Caret/Rect[0 0 9 9]>>"
                  "<</Subtype/Stamp/Rect[0 0 9 9]/F 2/AP<</N 4 0 R>>>><</Subtype/Popup/Rect[0 0 9 "
                  "9]>><</Subtype/Link/Rect[0 0 9 9]>><</Subtype/Line/L[100 100 200 100]>>"
                  "<</Subtype/Square/Rect[10 10 100 10]>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    Tools::CArchiveMessages context;
    page->ConvertToPDFA(context);
    const IArray& annotations = *page->GetDictionary().GetArray("Annots");
    ASSERT_EQ(annotations.GetCount(), 9u);
    EXPECT_TRUE(annotations.GetDictionary(8)->GetDictionary("AP")) << "flat, but not without a place";
    for (std::uint32_t index = 0; index < 7; ++index) {
        const IDictionary& annotation = *annotations.GetDictionary(index);
        const IDictionary* appearances = annotation.GetDictionary("AP");
        const bool needs_one = index < 5;
        ASSERT_EQ(bool(appearances), needs_one) << index;
        if (!appearances) continue;
        EXPECT_EQ(appearances->GetCount(), 1u);
        ASSERT_TRUE(appearances->GetStream("N"));
        // Object 4 may stay with the first stamp, which loses D and R, and with the second, whose
        // state B selects it from the two in N. The square and the caret have none to keep, and
        // the hidden stamp must not show the one it has.
        const bool is_own = appearances->GetStream("N")->GetObjectNumber() == 4;
        EXPECT_EQ(is_own, index < 2) << "hidden ones stay unseen";
        // The flag for printing is the only one left, so the hidden stamp is no longer hidden by
        // its flags but by what its new appearance shows.
        EXPECT_EQ(annotation.GetNumeric("F")->GetInteger(), 4);
    }
    ASSERT_TRUE(annotations.GetDictionary(7)->GetDictionary("AP"));
    // The rectangle is worked out from the points: from 100 to 200 at y 100, with half of a line
    // width of 1 on either side, which gives 99.5, 99.5 and 101 x 1.
    EXPECT_TRUE(ArrayToRect(annotations.GetDictionary(7)->GetArray("Rect")).IsEqual({99.5, 99.5, 101, 1}, 0.001));
    // Both colours had four components, which is CMYK, and come out as RGB with three.
    EXPECT_EQ(annotations.GetDictionary(2)->GetArray("C")->GetCount(), 3u);
    EXPECT_EQ(annotations.GetDictionary(2)->GetArray("IC")->GetCount(), 3u);
}

// An annotation that refers to another one is an answer and is not drawn, unless RT says that the
// two form a group.
TEST(Annotations, ShowAsAGroupButNotAsAnswers)
{
    const ISmartPtr<CDoc> document =
        LoadPages("<</Subtype/Text>><</Subtype/Square/Rect[100 100 200 200]/IC[1 0 0]/IRT 3 0 R>>"
                  "<</Subtype/Stamp/Rect[300 100 400 200]/AP<</N 4 0 R>>/IRT 3 0 R/RT/Group>>"
                  "<</Subtype/Square/Rect[300 100 400 200]/IRT 3 0 R/RT/Group>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    IArray& annotations = *page->GetDictionary().GetArray("Annots");
    // The two ways to ask for a type differ here: the bit used to pick annotations counts the
    // member of a group as a reply, while the info still tells that it is a stamp.
    EXPECT_EQ(GetAnnotTypeBit(*annotations.GetDictionary(2)), AnnotationType::Reply);
    EXPECT_EQ(CAnnotInfo(*annotations.GetDictionary(2)).GetType(), AnnotationType::Stamp);
    // The first of the three has no RT, so it counts as an answer and yields no form although it
    // is a square with a fill. The last has no AP and still yields one, drawn for it.
    for (const std::uint32_t index : {1, 2, 3})
        EXPECT_EQ(bool(CAnnotInfo(*annotations.GetDictionary(index)).GetAppearance({}).form), index != 1) << index;
}

TEST(Annotations, ActOnEvents)
{
    const ISmartPtr<CDoc> document = LoadPages("<</Subtype/Link>><</Subtype/Stamp>>");
    const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
    for (const std::uint32_t index : {0, 1}) {
        const auto annotation = annotations->GetItem(index);
        // The same call stores the action in different entries, A for the link and AA for the
        // stamp. Reading it back by the same trigger has to find it in either.
        annotation->GetActions(ActionTrigger::MouseUp)->AddAction(ActionType::URI);
        const IDictionary& dictionary = GetDictionary(*annotation);
        EXPECT_EQ(bool(dictionary.GetDictionary("A")), index == 0) << "a link keeps its own";
        EXPECT_EQ(bool(dictionary.GetDictionary("AA")), index == 1);
        EXPECT_EQ(annotation->GetActions(ActionTrigger::MouseUp)->GetCount(), 1u);
        // Keystrokes belong to form fields, so asking for them here is an error and not an empty
        // list.
        EXPECT_THROW(annotation->GetActions(ActionTrigger::Keystroke), CException);
    }
}

// Where nothing is to change, the template itself is handed back instead of a copy, so callers
// must not write to the result.
TEST(Annotations, ColourIconsWithoutTouchingTheirTemplate)
{
    const ISmartPtr<CDoc> document = LoadPages("");
    CDom& service = document->GetDOMService();
    // Makes an icon with empty resources, so that whatever is added to them later can be counted.
    const auto draw = [&](const char* text) -> IStreamObject& {
        IStreamObject& icon = CreateFormXObject(service, {0, 0, 20, 20})->GetStream();
        icon.Set("Resources", service.GetObjectStorage().MakeDictionary());
        return *WriteStreamData(service, Tools::MakeStream(text), &icon);
    };
    IStreamObject& icon = draw("0 0 0 rg 0 0 5 5 re f 1 1 0 rg 5 5 5 5 re f");
    const CColorValue blue(ColorKind::RGB, {0, 0, 1});
    EXPECT_EQ(RecolorAppearance(icon, {}, 1, false), &icon) << "its own colours";
    // The icon fills two squares and strokes nothing, so there is nothing for the colour to go to.
    EXPECT_EQ(RecolorAppearance(icon, blue, 1, true), &icon) << "it has no lines";
    // Black stays as it is while the yellow of the second square turns blue. The opacity of one
    // half needs a graphics state, hence the gs operator.
    const std::string content = ReadWholeStream(*RecolorAppearance(icon, blue, 0.5, false)->GetDecodedData());
    EXPECT_NE(content.find("gs"), content.npos);
    EXPECT_NE(content.find("0 0 0 rg"), content.npos);
    EXPECT_NE(content.find("0 0 1 rg"), content.npos);
    // The graphics state needs an entry in the resources, and that must go to those of the copy.
    // Shared resources would show up here as a count above 0.
    EXPECT_EQ(icon.GetDictionary("Resources")->GetCount(), 0u);
}

TEST(Annotations, HandOutListsOfObjects)
{
    class CItem final : public CDocObjectT<IRefObject> {
    public:
        explicit CItem(IDictionary* dictionary) : CDocObjectT(dictionary) {}
    };
    const ISmartPtr<CDoc> document = LoadPages("");
    CObjectStorage& storage = document->GetDOMService().GetObjectStorage();
    IDictionary &owner = *storage.MakeDictionary(), &first = *storage.MakeDictionary(),
                &last = *storage.MakeDictionary();
    // Holds no list of its own: the owner is passed to each call, and the items live in the
    // owner's array of that name.
    constexpr CListEntry<IRefObject, CItem> items{"Items"};
    const auto item = items.Add(owner, first);
    // A number between the two dictionaries is no item. Going on from the first has to step over
    // it and reach the last.
    owner.GetArray("Items")->Add(storage.MakeNumber(1));
    items.Add(owner, last);
    EXPECT_TRUE(items.GetNext(&owner, nullptr) == item);
    EXPECT_EQ(&QueryInterface<IDocObject>(items.GetNext(&owner, &first).Get())->GetObject(), &last);
    EXPECT_FALSE(items.GetNext(&owner, &last));
    items.Remove(owner, first);
    // Places are those of the array, with the number counted in: it now holds the number at 0 and
    // the last dictionary at 1.
    EXPECT_EQ(items.Find(&owner, last), 1);
    EXPECT_THROW(items.Remove(owner, first), CException);
}

// Flattening gives the page a form that shows the annotation. If the two shared it, a new look of
// the square drawn between Undo and Redo would change what Redo brings back.
TEST(Annotations, LeaveThePageWhatItTookOfThem)
{
    const ISmartPtr<CDoc> document = LoadPages("<</Subtype/Square/Rect[60 60 90 90]>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const ISmartPtr<IAnnot> square = page->GetAnnots()->GetItem(0);
    Tools::CUndoStack steps(document->GetDOMService());
    {
        const auto step = steps.BeginPDFTransaction();
        page->Flatten(~0u);
    }
    // Fetched after flattening, as the page comes without resources of its own. The reference is
    // used again after Undo and Redo.
    IDictionary& shown = *page->GetResourceDictionary()->GetDictionary("XObject");
    const qv_rect box = ArrayToRect(shown.GetStream(std::string(shown.GetKey(0)))->GetArray("BBox"));
    steps.Undo();
    square->SetRect({60, 60, 200, 200});
    // Drawing the page makes the square build its appearance for the new size of 200 x 200.
    page->RenderToBitmap({}, nullptr, 0, IPage::AllAnnotations);
    steps.Redo();
    EXPECT_EQ(ArrayToRect(shown.GetStream(std::string(shown.GetKey(0)))->GetArray("BBox")).width, box.width);
}

TEST(Annotations, ThatSeveralPagesListChangeOnOne)
{
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Annots ";
    // Both pages share either the array itself, object 8, or just the annotations in it. Taking
    // the annotations apart is needed in both cases, and the array as well in the first.
    for (const char* const other_list : {"8 0 R>>", "[5 0 R 6 0 R 7 0 R]>>"}) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page + "8 0 R>>",
             page + other_list, "<</Subtype/Square/Rect[10 10 20 20]/P 3 0 R/Contents(old)/Popup 6 0 R>>",
             "<</Subtype/Popup/Rect[30 10 90 50]/Parent 5 0 R>>",
             "<</Subtype/Text/Rect[10 10 20 20]/IRT 5 0 R/Contents(answer)>>", "[5 0 R 6 0 R 7 0 R]"}));
        const auto pages = document->GetPages();
        const auto first = pages->GetPage(0)->GetAnnots(), second = pages->GetPage(1)->GetAnnots();
        const ISmartPtr<IAnnot> changed = first->GetItem(0), kept = second->GetItem(0);
        // The pages get annotations of their own as soon as both lists are asked for, and that
        // alone must not mark the document as changed.
        EXPECT_FALSE(document->GetProperties().IsModified()) << "looking is no edit";
        changed->SetContents(u"new");
        changed->SetRect({100, 100, 50, 50});
        first->RemoveItem(*first->GetItem(2));
        const StreamPtr file = CreateMemoryStream();
        document->SaveIncrementalToStream(file);
        const ISmartPtr<CDoc> saved = Tools::LoadPDF(file);
        const auto left = saved->GetPages()->GetPage(1)->GetAnnots();
        ASSERT_EQ(left->GetCount(), 3u);
        EXPECT_EQ(left->GetItem(0)->GetContents(), u"old");
        EXPECT_EQ(left->GetItem(0)->GetRect(), qv_rect(10, 10, 10, 10));
        // The window shows the text of its parent, so the one on the second page has to belong to
        // the square that was kept, not to the changed one.
        EXPECT_EQ(left->GetItem(1)->GetContents(), u"old") << "its window";
        EXPECT_EQ(saved->GetPages()->GetPage(0)->GetAnnots()->GetItem(0)->GetContents(), u"new");
    }
}

TEST(Annotations, OfARepeatedPageKeepTheirEditsInAnUpdate)
{
    const ISmartPtr<CDoc> document =
        Tools::LoadPDF(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                                       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Annots[5 0 R]>>",
                                       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Annots[5 0 R]>>",
                                       "<</Subtype/Square/Rect[10 10 20 20]/Contents(old)>>"}));
    // The edit goes through the second page while the first has not been asked for its
    // annotations. The update has to carry the separated annotation and the list that names it, or
    // both pages would read the same text.
    document->GetPages()->GetPage(1)->GetAnnots()->GetItem(0)->SetContents(u"new");
    const StreamPtr file = CreateMemoryStream();
    document->SaveIncrementalToStream(file);
    const ISmartPtr<CDoc> saved = Tools::LoadPDF(file);
    EXPECT_EQ(saved->GetPages()->GetPage(0)->GetAnnots()->GetItem(0)->GetContents(), u"old");
    EXPECT_EQ(saved->GetPages()->GetPage(1)->GetAnnots()->GetItem(0)->GetContents(), u"new");
}

TEST(Annotations, ThatManyPagesListBelongToEachAlone)
{
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Annots[",
                      square = "<</Subtype/Square/Rect[10 10 20 20]/Contents(old)>>";
    // The second page has one of its own and one of the first page's.
    for (const std::string second : {"7 0 R", "8 0 R 7 0 R"}) {
        // The last two pages list the first entry of the second page, a reference of five
        // characters. So object 7 is shared by all four pages in one round. In the other, object 8
        // is shared by three and object 7 by the first two.
        const std::string others = page + second.substr(0, 5) + "]>>";
        const ISmartPtr<CDoc> document = Tools::LoadPDF(
            Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 4/Kids[3 0 R 4 0 R 5 0 R 6 0 R]>>",
                            page + "7 0 R]>>", page + second + "]>>", others, others, square, square}));
        const auto pages = document->GetPages();
        // In the first pass the edit comes before the other pages are asked for their annotations,
        // later on after it. Looking at the pages that follow is enough, since those before have
        // been changed already.
        for (std::uint32_t changed = 0; changed < 4; ++changed) {
            pages->GetPage(changed)->GetAnnots()->GetItem(0)->SetContents(u"new");
            for (std::uint32_t other = changed + 1; other < 4; ++other)
                EXPECT_EQ(pages->GetPage(other)->GetAnnots()->GetItem(0)->GetContents(), u"old") << changed << other;
        }
    }
}
