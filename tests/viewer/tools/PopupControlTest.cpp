#include "graphics/appearance/controls/ControlLook.h"
#include "pdf/annots/Annot.h"
#include "pdf/annots/building/RichValue.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "viewer/CreateControl.h"
#include "viewer/ViewerEvents.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::Controls;
using Viewer::PopupActivity;
namespace Pointer = Viewer::Pointer;

namespace {

class PopupControls : public testing::Test, protected Viewer::IViewerEvents {
protected:
    void Open(const std::string& note, const std::string& window = {})
    {
        document = Tools::LoadPDF(
            Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 600]/Annots[4 0 R 5 0 R]>>",
                            "<</Subtype/Text/Rect[50 500 70 520]/Popup 5 0 R/T(Anna)/Subj(Why)" + note + ">>",
                            "<</Subtype/Popup/Parent 4 0 R/Rect[200 300 400 450]" + window + ">>"}));
        const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
        note_ = QueryInterface<PDF::IMarkupAnnot>(annotations->GetItem(0));
        popup = note_->GetPopup();
        made = CreateControl(popup);
        control = QueryInterface<IControlPopup>(made.Get());
        control->Attach(look, true);
        control->SetVisible(true);
        Place();
    }
    void Place() { control->SetPlacement({1, 0, 0, -1, 0, 600}, {0, 0, 600, 600}, look); }
    qv_point Middle(PopupPart part) const { return control->GetPartRect(part).GetCenter(); }
    InputResult Mouse(const qv_point& point, std::uint32_t kind)
    {
        return control->OnMouse(std::int32_t(point.x), std::int32_t(point.y), kind);
    }
    void Drag(PopupPart part, const qv_point& way)
    {
        const qv_point from = Middle(part);
        Mouse(from, Pointer::LeftPress);
        Mouse(from + way, Pointer::Move);
        Mouse(from + way, Pointer::LeftRelease);
    }
    bool IsModified() const { return document->GetDOMService().GetDocProps().IsModified(); }
    void OnEvent(Viewer::ViewerEvent& event) override
    {
        if (event.GetCode() == Viewer::EventCode::Popup)
            activities += char('0' + std::uint32_t(static_cast<Viewer::PopupEvent&>(event).activity));
    }

    ISmartPtr<PDF::CDoc> document;
    ISmartPtr<PDF::IMarkupAnnot> note_;
    ISmartPtr<PDF::IPopup> popup;
    ControlPtr made;
    IControlPopup* control = nullptr;
    ControlLook look;
    std::string activities;
};

TEST_F(PopupControls, WhatIsOnlyLookedAtStays)
{
    for (const char* note : {"/Contents(a\\nb)", "/Contents(x)/RC(<body><p>x</p></body>)", ""}) {
        Open(note, "/Open true");
        control->SetFocus(true, this);
        Drag(PopupPart::TitleZone, {});
        control->SetFocus(false, this);
        // A tool hides all notes.
        control->SetVisible(false);
        control->Commit(false);
        EXPECT_FALSE(IsModified());
    }
}

TEST_F(PopupControls, WordsKeepTheirFormatting)
{
    Open("/Contents(plain bold)/RC(<body xmlns=\"http://www.w3.org/1999/xhtml\"><p>plain <b>bold</b></p></body>)");
    control->SetFocus(true, this);
    Viewer::IRichTextEditor& editor = *control->GetTextEditor();
    editor.SetCaretPos(editor.GetTextLength());
    editor.InsertText(u"er");
    control->Reload();
    EXPECT_EQ(editor.GetText(), u"plain bolder") << "what is typed stays when the note is read again";
    control->Commit(false);
    EXPECT_EQ(note_->GetContents(), u"plain bolder");
    EXPECT_EQ(note_->GetRichText()->CreateRichText()->GetStyleAt(11)->GetWeight(), 700u);
    EXPECT_EQ(activities, "13");
    // As undo does it, while the note is open.
    note_->SetContents(u"plain bold");
    Place();
    EXPECT_EQ(editor.GetText(), u"plain bold");
}

TEST_F(PopupControls, TheWindowIsMovedSizedAndClosed)
{
    Open("/Contents(x)", "/Open true");
    control->SetFocus(true, this);
    const qv_rect before = *popup->GetRect();
    Drag(PopupPart::TitleZone, {30, 40});
    const qv_rect moved = *popup->GetRect();
    EXPECT_NEAR(moved.GetCenter().x, before.GetCenter().x + 30, 1);
    EXPECT_NEAR(moved.GetCenter().y, before.GetCenter().y - 40, 1);
    EXPECT_NEAR(moved.width, before.width, 1);
    Place();
    const qv_rect window = control->GetPartRect(PopupPart::Window);
    Drag(PopupPart::RightGripZone, {-2000, -2000});
    EXPECT_GE(control->GetPartRect(PopupPart::Text).height, 10) << "a line of text always shows";
    EXPECT_LT(control->GetPartRect(PopupPart::Window).width, window.width);
    // As undo does it.
    popup->SetRect(moved);
    Place();
    EXPECT_EQ(control->GetPartRect(PopupPart::Window), window);

    Mouse(Middle(PopupPart::CloseZone), Pointer::LeftPress);
    EXPECT_EQ(Mouse(Middle(PopupPart::CloseZone), Pointer::LeftRelease), InputResult::Finished);
    control->SetVisible(false);
    control->Commit(false);
    EXPECT_FALSE(popup->IsOpen());
}

TEST_F(PopupControls, LongTextsScroll)
{
    std::string text;
    for (int line = 0; line < 50; ++line) text += "line\\r";
    Open("/Contents(" + text + ")");
    const qv_rect track = control->GetPartRect(PopupPart::ScrollTrack);
    ASSERT_FALSE(track.IsEmpty());
    EXPECT_EQ(Mouse(Middle(PopupPart::TextZone), Pointer::Wheel | std::uint16_t(-2)), InputResult::Changed);
    EXPECT_EQ(control->GetScrollOffset(), 30);
    Place();
    EXPECT_EQ(control->GetScrollOffset(), 30);
    Drag(PopupPart::ScrollZone, {0, 2000});
    const qv_rect thumb = control->GetPartRect(PopupPart::ScrollThumb);
    EXPECT_NEAR(thumb.GetMaxY(), track.GetMaxY(), 1e-6);
}

} // namespace
