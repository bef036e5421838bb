// The cursor over the pages.
#pragma once

#include "viewer/window/ViewerWindow.h"

#include <gtk/gtk.h>

#include <optional>
#include <string>

namespace Host {

/// Shows a hand over links. Tools have cursors of their own.
class CPageCursor {
public:
    /// The window lies in the widget. Both live as long.
    CPageCursor(QV::Viewer::IWinViewer& window, GtkWidget* around) : window_(window), around_(around) {}

    /// False when the view is to show its own cursor. The tool may be null.
    bool Show(const QV::Viewer::PointerEvent& event, QV::Viewer::IToolState* tool);
    /// Where the link under the pointer leads, if it leaves the document.
    const std::string& GetTarget() const { return target_; }

private:
    bool Set(std::optional<GdkCursorType> type);

    QV::Viewer::IWinViewer& window_;
    GtkWidget* around_;
    std::optional<GdkCursorType> type_;
    std::string target_;
};

} // namespace Host
