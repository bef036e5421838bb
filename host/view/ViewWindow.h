// The window: a bar with fields for the page and for searching, and the pages below.
#pragma once

#include "../Commands.h"
#include "platform/documents/SearchProvider.h"
#include "viewer/ViewerWindow.h"

#include <gtk/gtk.h>

namespace Host {

class CViewWindow final : private QV::Viewer::IViewerEvents {
public:
    explicit CViewWindow(const CArguments& arguments);
    ~CViewWindow();
    CViewWindow(const CViewWindow&) = delete;
    CViewWindow& operator=(const CViewWindow&) = delete;

private:
    void OnEvent(QV::Viewer::ViewerEvent& event) override;

    void OnClosed();
    void BuildBar(GtkWidget* bar);
    void CreateViewer();
    void ShowDocument();
    void OpenAtDestination();

    void GoToTypedPage();
    void Find(bool back);
    void FindNext();
    void FindPrevious();
    void GoBack();
    void GoForward();
    void UpdateBar();
    bool ShowLinkAt(const QV::Viewer::PointerEvent& event);
    void ReadPagesLater(bool has_other_pages);
    void ReadPages();

    QV::ISmartPtr<QV::PDF::IDocumentEx> document_;
    QV::ISmartPtr<QV::Viewer::IWinViewer> window_;
    QV::ISmartPtr<QV::Viewer::IViewer> viewer_;
    QV::ISmartPtr<QV::ISearchProvider> search_;
    std::string term_;

    GtkWidget* frame_ = nullptr;
    GtkWidget* socket_ = nullptr;
    GtkWidget* back_ = nullptr;
    GtkWidget* forward_ = nullptr;
    GtkWidget* page_ = nullptr;
    GtkWidget* page_count_ = nullptr;
    GtkWidget* find_ = nullptr;
    /// Where the link under the pointer leads, and what a search has found.
    GtkWidget* message_ = nullptr;
    GdkCursor* hand_ = nullptr;
    bool shows_hand_ = false;
    std::string target_;

    unsigned reading_ = 0;
    bool has_other_pages_ = false;
};

} // namespace Host
