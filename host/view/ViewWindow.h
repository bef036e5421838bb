// The window: a bar with fields for the page and for searching, and the pages below.
#pragma once

#include "../Commands.h"
#include "DocumentSearch.h"
#include "MediaHost.h"
#include "PageCursor.h"
#include "ToolHost.h"
#include "platform/documents/Undo.h"
#include "viewer/window/ViewerWindow.h"

#include <gtk/gtk.h>

#include <optional>

namespace Host {

class CViewWindow final : private QV::Viewer::IViewerEvents {
public:
    explicit CViewWindow(const CArguments& arguments);
    ~CViewWindow();
    CViewWindow(const CViewWindow&) = delete;
    CViewWindow& operator=(const CViewWindow&) = delete;

private:
    void OnEvent(QV::Viewer::ViewerEvent& event) override;

    /// Shows what has gone wrong in the bar.
    template<class Action>
    void Try(Action action);
    template<auto Member>
    void Connect(GtkWidget* widget, const char* signal);

    bool MayClose();
    void OnClosed();
    void EndIdleWork();
    void BuildBar(GtkWidget* bar);
    GtkWidget* BuildMenu();
    void CreateViewer();
    void ShowDocument();

    void GoToTypedPage();
    void Find(bool back);
    bool SearchPage();
    void FindNext();
    void FindPrevious();
    void GoBack();
    void GoForward();
    void UpdateBar();

    void ChooseTool(const MenuTool& tool);
    bool Save();
    void Undo(bool again);
    void BeginStep();
    bool PressDelete(const QV::Viewer::KeyEvent& event);
    void AnswerKey(QV::Viewer::KeyEvent& event);
    void AnswerTool(QV::Viewer::IToolState& tool);
    void AnswerClick(QV::Viewer::ViewerEvent& event);

    bool ShowLinkAt(const QV::Viewer::PointerEvent& event);
    bool HasOtherPages() const;
    void ReadPagesLater(bool has_other_pages);
    void ReadPages();

    QV::ISmartPtr<QV::PDF::IDocumentEx> document_;
    QV::ISmartPtr<QV::Viewer::IWinViewer> window_;
    QV::ISmartPtr<QV::Viewer::IViewer> viewer_;

    std::string file_;
    CToolHost tool_host_;
    CMediaHost media_host_;
    CDocumentSearch search_;
    unsigned searching_ = 0;
    /// Null while there is none. It lives until the viewer gets another one.
    QV::Viewer::IToolState* tool_ = nullptr;
    /// What one gesture or key changes is undone together.
    QV::ISmartPtr<QV::Viewer::IUndoTransaction> step_;
    unsigned ending_step_ = 0;

    GtkWidget* frame_ = nullptr;
    GtkWidget* socket_ = nullptr;
    GtkWidget* back_ = nullptr;
    GtkWidget* forward_ = nullptr;
    GtkWidget* page_ = nullptr;
    GtkWidget* page_count_ = nullptr;
    GtkWidget* find_ = nullptr;
    GtkWidget* tools_ = nullptr;
    /// Where the link under the pointer leads, and what a search has found.
    GtkWidget* message_ = nullptr;
    std::optional<CPageCursor> cursor_;

    unsigned reading_ = 0;
    bool has_other_pages_ = false;
};

} // namespace Host
