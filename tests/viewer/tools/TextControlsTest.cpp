// Texts that stand on pages, written and moved as a person does it.
#include "graphics/contexts/BitmapContext.h"
#include "pdf/annots/building/RichValue.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "platform/App.h"
#include "viewer/CreateControl.h"
#include "viewer/tools/controls/FreeTextControl.h"
#include "viewer/tools/controls/PageTextControl.h"
#include "viewer/tools/controls/RichTextBoxControl.h"

#include "content/ContentTools.h"
#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::Controls;
namespace Key = Viewer::Key;
namespace KeyFlag = Viewer::KeyFlag;
namespace Pointer = Viewer::Pointer;

namespace {

// Rounds to the nearest pixel. A bare cast would cut off the fraction and could land one pixel
// beside the wanted point.
InputResult Mouse(IControl& control, const qv_point& point, std::uint32_t kind)
{
    return control.OnMouse(std::int32_t(std::lround(point.x)), std::int32_t(std::lround(point.y)), kind);
}

// The fixture is also the control's listener, but only after a test passes it to SetEvents. The
// member accepts then decides whether a changed text may be written.
class FreeTexts : public testing::Test, protected IFreeTextEvents {
protected:
    // The entries are added to the dictionary of the page's one annotation, so a test sets its
    // text or rotation there. A further call replaces document, annotation and control.
    void Open(const std::string& entries)
    {
        document = Tools::LoadPDF(
            Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
                            "<</Subtype/FreeText/Rect[50 50 250 150]/DA(/Helv 12 Tf 0 0 1 rg)" + entries + ">>"}));
        annotation = QueryInterface<PDF::IFreeText>(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
        control = CreateControl(annotation);
        control->SetVisible(true);
        Place();
    }
    // Doubles the page and turns its y axis over: (x, y) becomes (2x, 600 - 2y). The annotation,
    // 50 to 250 by 50 to 150, stands on the screen at 100 to 500 by 300 to 500.
    void Place() { control->SetPlacement({2, 0, 0, -2, 0, 600}, {0, 0, 600, 600}, look); }
    CTextEditor& Editor() { return static_cast<CFreeTextControl&>(*control).GetTextEditor(); }
    bool IsModified() const { return document->GetDOMService().GetDocProps().IsModified(); }
    bool OnTextChanged() override { return accepts; }

    ISmartPtr<PDF::CDoc> document;
    ISmartPtr<PDF::IFreeText> annotation;
    ControlPtr control;
    ControlLook look;
    bool accepts = true;
};

TEST_F(FreeTexts, AreWrittenWithTheirFormatting)
{
    Open("/Contents(old)");
    control->SetFocus(true, nullptr);
    // A commit without an edit must leave the document unmodified; merely having had the focus is
    // no change.
    control->Commit(false);
    EXPECT_FALSE(IsModified());
    Editor().SetCaretPos(3);
    Editor().InsertText(u" text");
    control->Commit(false);
    EXPECT_EQ(annotation->GetContents(), u"old text");
    EXPECT_FALSE(annotation->HasRichText()) << "there is nothing that plain text can't say";
    EXPECT_TRUE(annotation->GetAppearance());

    XHTML::IRichText& text = *Editor().GetRichText();
    const XHTML::RichTextStylePtr bold = text.GetStyleAt(0)->Clone();
    bold->SetWeight(700);
    // Covers characters 0 to 2, the word "old". Below, character 1 is therefore bold and character
    // 5, in "text", is not.
    text.SetStyle(0, 3, bold);
    control->Commit(false);
    EXPECT_EQ(annotation->GetContents(), u"old text");
    EXPECT_EQ(annotation->GetRichText()->CreateRichText()->GetStyleAt(1)->GetWeight(), 700u);
    EXPECT_EQ(annotation->GetRichText()->CreateRichText()->GetStyleAt(5)->GetWeight(), 400u);

    static_cast<CFreeTextControl&>(*control).SetEvents(this);
    // The host now says no. The "!" has been typed into the editor, but the commit must not carry
    // it into the annotation.
    accepts = false;
    Editor().InsertText(u"!");
    control->Commit(false);
    EXPECT_EQ(annotation->GetContents(), u"old text");
}

TEST_F(FreeTexts, TheCaretStandsInTurnedText)
{
    for (const int rotation : {0, 90, 180, 270}) {
        Open("/Contents(abcdef)/Rotate " + std::to_string(rotation));
        control->SetFocus(true, nullptr);
        auto& box = static_cast<IControlFreeText&>(*control);
        const CaretPlace place = *box.GetTextLayout()->GetCaretRect(3);
        // The left edge of the caret before the fourth letter, at half its height, taken from the
        // layout to the screen by the control's text matrix. A press there has to find the way
        // back to position 3 at every rotation.
        const qv_point spot = qv_point(place.box.x, place.box.GetCenter().y).Transformed(box.GetTextMatrix());
        EXPECT_TRUE(control->HitTest(std::int32_t(spot.x), std::int32_t(spot.y)));
        Mouse(*control, spot, Pointer::LeftPress);
        EXPECT_EQ(Editor().GetCaretPos(), 3u);
    }
}

TEST(RedactionControls, ShowWhatWillStandThere)
{
    // The box runs from x 10 to 110, but the marked piece covers only its left half, up to 60.
    const auto document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
         "<</Subtype/Redact/Rect[10 10 110 60]/QuadPoints[10 60 60 60 10 10 60 10]/IC[0 0 0]/OC[1 0 0]>>"}));
    const ControlPtr control = CreateRedactionControl(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
    ASSERT_TRUE(control);
    control->SetPlacement({1, 0, 0, -1, 0, 300}, {0, 0, 300, 300}, {});
    // The placement turns y over: (30, 270) on the screen is (30, 30) on the page, inside of the
    // marked piece. The second move stays in it, so it is handled but changes nothing. At x 90 the
    // pointer is still in the box, though not in the piece.
    EXPECT_EQ(Mouse(*control, {30, 270}, Pointer::Move), InputResult::Changed);
    EXPECT_TRUE(control->IsHot());
    EXPECT_EQ(Mouse(*control, {30, 275}, Pointer::Move), InputResult::Handled);
    EXPECT_EQ(Mouse(*control, {90, 270}, Pointer::Move), InputResult::Changed) << "inside of the box, but not marked";
    EXPECT_FALSE(control->IsHot());
}

TEST(PageTexts, AreDraggedWithinTheirLimits)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(300, 300, 0);
    auto& object = Tools::Add<QV::Content::CRichText>(content->GetObjects());
    object.InsertText(0, u"text", nullptr);
    const ISmartPtr<QV::Content::IObjectTrunk> trunk = object.CreateTrunk();
    trunk->Transform(qv_matrix::Translation(100, 100));
    const Viewer::CTracker tracker(true, Viewer::TrackerEdit::Move);
    const auto control = MakeRef<CPageTextControl>(trunk, tracker);
    control->SetVisible(true);
    // The limits for dragging, in content units. The placement below doubles them to 600 by 600
    // pixels.
    control->SetBoundsRect({0, 0, 300, 300});
    const ControlLook look;
    const auto place = [&] { control->SetPlacement(qv_matrix::Scaling(2, 2), {0, 0, 600, 600}, look); };
    place();
    control->SetFocus(true, nullptr);
    control->GetTextEditor().InsertText(u"A ");
    EXPECT_EQ(object.GetText(), u"A text");
    place();

    control->GetTextEditor().SetOwnerFlag(true);
    const auto context = Graphics::CBitmapContext::Create(600, 600, {96, 96}, false);
    const qv_point handle(190, 190);
    // This is the call that gives the control the place of its handle, so it comes before the
    // drags, which press at the same point.
    control->DrawMoveHandle(*context, handle, 0);
    // Goes through the trunk's current matrix each time, because dragging moves the trunk.
    const auto get_bounds = [&] { return object.GetBounds(trunk->GetMatrix()); };
    const qv_rect before = get_bounds();
    // Returns the result of letting go, which tells a drag that moved something from one that
    // didn't.
    const auto drag = [&](const qv_point& way) {
        Mouse(*control, handle, Pointer::LeftPress);
        Mouse(*control, handle + way, Pointer::Move);
        return Mouse(*control, handle + way, Pointer::LeftRelease);
    };
    EXPECT_EQ(drag({}), InputResult::Handled);
    // 20 and 40 pixels at double size are 10 and 20 units. There is no turned y axis here, so down
    // on the screen adds to y.
    EXPECT_EQ(drag({20, 40}), InputResult::Changed);
    EXPECT_NEAR(get_bounds().x, before.x + 10, 1e-6);
    EXPECT_NEAR(get_bounds().y, before.y + 20, 1e-6);
    // 5000 pixels would be 2500 units. The text stops with its right edge at the limit of 300.
    drag({5000, 0});
    EXPECT_NEAR(get_bounds().GetMaxX(), 300, 1e-6);
}

TEST(TextBoxes, AreEditedThemselves)
{
    const ISmartPtr<XHTML::ITextBox> box = CApp::Instance().GetFactory().CreateXHTMLTextBox();
    box->SetBorderColor(CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 0}));
    box->SetBorderWidth(2);
    box->SetMargins({3, 4, 5, 6});
    const auto control = MakeRef<CRichTextBoxControl>(box);
    control->SetBoxRect({10, 100, 100, 50});
    const ControlLook look;
    control->SetPlacement({2, 0, 0, -2, 0, 600}, {0, 0, 600, 600}, look);
    const qv_rect text = control->GetPartRect(RichTextBoxPart::Text);
    // The box spans 10 to 110 by 100 to 150. Border 2 and margin 3 on the left give 2 * 15 = 30.
    // From the top, border 2 and margin 6 leave 142, so y is 600 - 284 = 316. The right edge is 2
    // * 103 = 206. The margins thus begin with the left one and end with the top one.
    EXPECT_EQ(text.x, 2 * (10 + 2 + 3));
    EXPECT_EQ(text.y, 600 - 2 * (150 - 2 - 6));
    EXPECT_EQ(text.GetMaxX(), 2 * (110 - 2 - 5));
    EXPECT_EQ(control->OnKey('A', KeyFlag::Pressed), InputResult::NotHandled) << "without the focus";
    control->SetFocus(true, nullptr);
    control->GetTextEditor().InsertText(u"Words");
    control->OnKey(Key::Enter, KeyFlag::Pressed);
    // The text arrives in the box itself, without a commit, and Enter adds a carriage return.
    EXPECT_EQ(box->GetRichText()->GetText(), u"Words\r");
}

} // namespace
