// A viewer's window on a screen, used by pointer and keys.
#pragma once

#include "viewer/window/WinViewer.h"

#include "platform/Application.h"

#include "Screen.h"
#include "system/Timer.h"
#include "viewer/ViewerTools.h"

#include <glib.h>

#include <functional>

namespace Tools {

using namespace QV;
using namespace QV::Viewer;

// Puts a viewer window inside a host window for one test. The fixture is itself the sink of that
// window's events, so a test can read afterwards what input arrived.
class WindowTest : public ::testing::Test, protected IViewerEvents {
protected:
    void SetUp() override
    {
        screen_ = Tools::CScreen::Get();
        // Skipping here leaves host_ at 0 and window_ null. Googletest still calls TearDown, which
        // is why that checks both.
        if (!screen_) GTEST_SKIP() << "no server for screens";
        host_ = screen_->CreateHost(900, 700);
        // Below the host's own place.
        window_ = EntryPoint()->GetFactory().CreateViewerWindow({0, 100, 800, 600}, host_, style_);
        ASSERT_TRUE(window_);
        window_->SetEventSink(this);
        viewer_ = window_->GetViewer();
    }
    void TearDown() override
    {
        // Members go in reverse order, so answer_, keys_ and pointers_ are gone before window_ is
        // released. An event that came then would still use them.
        if (window_) window_->SetEventSink(nullptr);
        if (!host_) return;
        xcb_destroy_window(screen_->GetServer(), host_);
        screen_->GetFocused();
        screen_->HandleEvents();
    }
    void Show(PDF::CDoc& document)
    {
        viewer_->SetDocument(document.CreateViewable().Get());
        screen_->HandleEvents();
    }
    void OnEvent(ViewerEvent& event) override
    {
        if (event.GetCode() == EventCode::Pointer) {
            const auto& pointer = static_cast<PointerEvent&>(event);
            pointers_.push_back(pointer);
        } else if (event.GetCode() == EventCode::Key) {
            keys_.push_back(static_cast<KeyEvent&>(event));
        }
        // Comes after the event is recorded, because an answer may close the window.
        if (answer_) answer_(event);
    }

    Tools::CScreen* screen_ = nullptr;
    std::uint32_t style_ = 0;
    xcb_window_t host_ = 0;
    ISmartPtr<IWinViewer> window_;
    ISmartPtr<IViewer> viewer_;
    std::vector<PointerEvent> pointers_;
    std::vector<KeyEvent> keys_;
    std::function<void(ViewerEvent&)> answer_;
};

/// One line field, a password, and a button.
inline ISmartPtr<PDF::CDoc> MakeTextForm()
{
    // The objects are numbered by their order, so 3 0 R is the page and 4 and 5 are its fields. Ff
    // 8192 is bit 14, which makes a text field a password.
    return LoadPDF(MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]/DA(/Helv 12 Tf 0 g)>>>>",
                            "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[4 0 R 5 0 R]>>",
                            "<</Subtype/Widget/P 3 0 R/FT/Tx/T(name)/Rect[10 240 390 280]>>",
                            "<</Subtype/Widget/P 3 0 R/FT/Tx/T(secret)/Ff 8192/V(hidden)/Rect[10 180 390 220]>>"}));
}

class FormWindowTest : public WindowTest {
protected:
    void SetUp() override
    {
        WindowTest::SetUp();
        // A skip or a failed ASSERT in the base returns from that function alone. Without this
        // check the lines below would use a null window.
        if (!window_) return;
        viewer_->GetConfig().GetConfigPDF().SetWidgetFlag(true);
        window_->GetClipboard().SetEnabled(true);
        document_ = MakeTextForm();
        Show(*document_);
        viewer_->GetCanvas().SetScrollPosition(0, 0);
        screen_->HandleEvents();
    }
    // Goes from the page to the document, then to the window, and at last to the screen, where the
    // window starts 100 lower: y 50 in the window is 150 there.
    void ClickAt(const qv_point& place)
    {
        IViewerCanvas& canvas = viewer_->GetCanvas();
        const qv_point point = canvas.PageToDocument(0, place) + canvas.GetDocumentOrigin();
        screen_->Use("mousemove " + std::to_string(int(point.x)) + " " + std::to_string(int(point.y) + 100) +
                     " click 1");
    }
    /// What another program pastes.
    std::string Paste()
    {
        const CTempFolder folder;
        CProgram program(folder, "xclip -o -selection clipboard");
        // The owner of an X selection has to answer xclip while it runs, so a wait that blocked
        // this process would hang when the window owns the clipboard.
        EXPECT_TRUE(screen_->WaitFor([&] { return program.HasEnded(); }));
        return folder.Read("log");
    }

    ISmartPtr<PDF::CDoc> document_;
};

} // namespace Tools
