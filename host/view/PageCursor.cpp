#include "PageCursor.h"

#include "base/Unicode.h"
#include "platform/documents/HotSpot.h"
#include "viewer/Tools.h"

#include <gdk/gdkx.h>

namespace Host {

using namespace QV;
using namespace QV::Viewer;

bool CPageCursor::Show(const PointerEvent& event, IToolState* tool)
{
    IViewer& viewer = *window_.GetViewer();
    if (viewer.GetToolKind()) {
        constexpr GdkCursorType cursors[] = {
            GDK_TOP_LEFT_CORNER, GDK_TOP_RIGHT_CORNER, GDK_BOTTOM_LEFT_CORNER, GDK_BOTTOM_RIGHT_CORNER,
            GDK_LEFT_SIDE,       GDK_TOP_SIDE,         GDK_RIGHT_SIDE,         GDK_BOTTOM_SIDE,
            GDK_FLEUR,           GDK_EXCHANGE};
        constexpr std::uint32_t first = 3;
        const std::uint32_t cursor = tool ? tool->GetCursor(event.x, event.y) : 0;
        const bool has_own = cursor >= first && cursor - first < std::size(cursors);
        return Set(has_own ? std::optional(cursors[cursor - first]) : std::nullopt);
    }
    IViewerCanvas& canvas = viewer.GetCanvas();
    const qv_point place = qv_point(event.x, event.y) - canvas.GetDocumentOrigin();
    const std::int32_t page = canvas.GetPageAtPoint(place);
    const ISmartPtr<IDocumentProvider> pages = viewer.GetDocument();
    const ISmartPtr<IHotSpot> link =
        page < 0 ? nullptr : pages->GetHotSpots(canvas.DocumentToPage(page, place), std::uint32_t(page), nullptr);
    const auto* external = QueryInterface<IHotSpotExtLink>(link.Get());
    target_ = external ? ToUtf8(external->GetTarget()) : std::string();
    return Set(link ? std::optional(GDK_HAND2) : std::nullopt);
}

bool CPageCursor::Set(std::optional<GdkCursorType> type)
{
    if (type && type != type_) {
        GdkDisplay* display = gtk_widget_get_display(around_);
        GdkCursor* cursor = gdk_cursor_new_for_display(display, *type);
        XDefineCursor(GDK_DISPLAY_XDISPLAY(display), window_.GetHandle(), gdk_x11_cursor_get_xcursor(cursor));
        XFlush(GDK_DISPLAY_XDISPLAY(display));
        g_object_unref(cursor);
    }
    type_ = type;
    return type.has_value();
}

} // namespace Host
