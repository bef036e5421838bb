#include "ooxml/layout/ColumnContent.h"

#include "ooxml/Limits.h"
#include "ooxml/layout/DrawingContext.h"

#include <algorithm>

namespace QV::OOXML {

void CColumnContent::Paint(CDrawingContext& context, const qv_point& origin) const
{
    const auto get_place = [&](const qv_point& place) {
        return qv_point{origin.x + place.x, origin.y + place.y - top};
    };
    const auto paint_drawings = [&](bool is_behind) {
        for (const SDrawing& item : drawings)
            if ((item.drawing->wrap_type == Word::WrapType::BehindText) == is_behind)
                context.DrawImage(*item.drawing, get_place(item.place));
    };
    paint_drawings(true);
    for (const RenderObjectPtr& object : objects) object->Paint(context, get_place(object->GetPosition()));
    for (const SBookmark& bookmark : bookmarks) context.AddBookmark(bookmark.name, get_place(bookmark.place));
    paint_drawings(false);
}

double CColumnContent::GetLowest() const
{
    double lowest = GetBottom();
    for (const auto& [drawing, place] : drawings)
        if (MovesWithText(*drawing) && GetWrapExclusion(*drawing, place, Limits::PageSide))
            lowest = std::max(lowest, place.y + drawing->GetTurnedArea().GetMaxY() - top);
    return lowest;
}

CColumnContent CColumnContent::SplitOff(double height, bool force)
{
    CColumnContent rest;
    const double bottom = top + height;
    const auto ends_below = [&](const RenderObjectPtr& object) { return object->GetBottom() > bottom; };
    const auto first = std::ranges::find_if(objects, ends_below);
    if (first == objects.end()) return rest;
    const double end = (*first)->GetBottom();
    // This content is cut because it is higher than a page; tables in it may be, too.
    auto [upper, lower] = (*first)->Split(bottom - (*first)->GetPosition().y, force && first == objects.begin(), true);
    if (lower) {
        // What follows stays where it is.
        lower->SetPosition({lower->GetPosition().x, end - lower->GetHeight()});
        rest.objects.push_back(std::move(lower));
    }
    rest.objects.insert(rest.objects.end(), first + 1, objects.end());
    objects.erase(first, objects.end());
    if (upper) objects.push_back(std::move(upper));
    rest.top = rest.objects.empty() ? end : rest.objects.front()->GetPosition().y;
    const auto stays = [&](const auto& item) { return item.place.y < rest.top; };
    const auto move_rest = [&](auto& from, auto& to) {
        const auto moved = std::stable_partition(from.begin(), from.end(), stays);
        to.assign(moved, from.end());
        from.erase(moved, from.end());
    };
    move_rest(drawings, rest.drawings);
    move_rest(bookmarks, rest.bookmarks);
    return rest;
}

} // namespace QV::OOXML
