#include "ooxml/layout/FloatingObjects.h"

#include "base/Matrix.h"

#include <algorithm>

namespace QV::OOXML {

using namespace Word;

namespace {

/// Along one axis.
struct SFrame {
    double start, end;
};

enum class Place { Offset, Start, Center, End };

SFrame GetHorizontalFrame(HorizontalFrame frame, const SPageFrames& frames, const SAnchor& anchor)
{
    const SFrame left{frames.page.x, frames.body.x}, right{frames.body.GetMaxX(), frames.page.GetMaxX()};
    switch (frame) {
    case HorizontalFrame::Page: return {frames.page.x, frames.page.GetMaxX()};
    case HorizontalFrame::Margin: return {frames.body.x, frames.body.GetMaxX()};
    case HorizontalFrame::LeftMargin: return left;
    case HorizontalFrame::RightMargin: return right;
    case HorizontalFrame::InsideMargin: return frames.is_even ? right : left;
    case HorizontalFrame::OutsideMargin: return frames.is_even ? left : right;
    case HorizontalFrame::Character: return {anchor.character, anchor.character};
    default: return {anchor.column.x, anchor.column.GetMaxX()};
    }
}

SFrame GetVerticalFrame(VerticalFrame frame, const SPageFrames& frames, const SAnchor& anchor)
{
    switch (frame) {
    case VerticalFrame::Page: return {frames.page.y, frames.page.GetMaxY()};
    case VerticalFrame::Margin: return {frames.body.y, frames.body.GetMaxY()};
    case VerticalFrame::TopMargin:
    case VerticalFrame::InsideMargin: return {frames.page.y, frames.body.y};
    case VerticalFrame::BottomMargin:
    case VerticalFrame::OutsideMargin: return {frames.body.GetMaxY(), frames.page.GetMaxY()};
    case VerticalFrame::Line: return {anchor.line.y, anchor.line.GetMaxY()};
    default: return {anchor.paragraph.y, anchor.paragraph.GetMaxY()};
    }
}

Place GetPlace(HorizontalAlign align)
{
    switch (align) {
    case HorizontalAlign::None: return Place::Offset;
    case HorizontalAlign::Center: return Place::Center;
    case HorizontalAlign::Right:
    case HorizontalAlign::Outside: return Place::End;
    default: return Place::Start;
    }
}

Place GetPlace(VerticalAlign align)
{
    switch (align) {
    case VerticalAlign::None: return Place::Offset;
    case VerticalAlign::Center: return Place::Center;
    case VerticalAlign::Bottom:
    case VerticalAlign::Outside: return Place::End;
    default: return Place::Start;
    }
}

double GetStart(Place place, const SFrame& frame, double offset, double extent)
{
    switch (place) {
    case Place::Offset: return frame.start + offset;
    case Place::Center: return (frame.start + frame.end - extent) / 2;
    case Place::End: return frame.end - extent;
    default: return frame.start;
    }
}

} // namespace

bool MovesWithText(const CDrawing& drawing)
{
    return !drawing.simple_position &&
           (drawing.vertical_frame == VerticalFrame::Paragraph || drawing.vertical_frame == VerticalFrame::Line);
}

qv_point PositionFloatingObject(const CDrawing& drawing, const SPageFrames& frames, const SAnchor& anchor)
{
    if (drawing.simple_position)
        return {frames.page.x + drawing.simple_position->x, frames.page.y + drawing.simple_position->y};
    Place across = GetPlace(drawing.horizontal_align);
    // At the left of a letter it ends there, at its right it begins.
    if (drawing.horizontal_frame == HorizontalFrame::Character) {
        if (across == Place::Start)
            across = Place::End;
        else if (across == Place::End)
            across = Place::Start;
    }
    const SFrame horizontal = GetHorizontalFrame(drawing.horizontal_frame, frames, anchor);
    const SFrame vertical = GetVerticalFrame(drawing.vertical_frame, frames, anchor);
    qv_point place{GetStart(across, horizontal, drawing.offset.x, drawing.extent.width),
                   GetStart(GetPlace(drawing.vertical_align), vertical, drawing.offset.y, drawing.extent.height)};
    // What would hang out of the page moves up.
    const double lowest = frames.page.GetMaxY() - drawing.extent.height;
    if (MovesWithText(drawing) && place.y > lowest) place.y = std::max(frames.page.y, lowest);
    return place;
}

std::optional<qv_rect> GetWrapExclusion(const CDrawing& drawing, const qv_point& place, double page_width)
{
    constexpr double most_distance = 72;
    qv_rect own = drawing.GetTurnedArea();
    if (own.IsEmpty()) return {};
    own.x += place.x;
    own.y += place.y;
    // Letters beside it don't touch it.
    const double left = std::clamp(std::max(drawing.distances.left, drawing.wrap_distances.left), 0.0, most_distance);
    const double right =
        std::clamp(std::max(drawing.distances.right, drawing.wrap_distances.right), 0.0, most_distance);
    own.x -= left;
    own.width += left + right;
    const qv_rect to_right{own.x, own.y, page_width - own.x, own.height}, to_left{0, own.y, own.GetMaxX(), own.height};
    switch (drawing.wrap_type) {
    case WrapType::TopAndBottom: return qv_rect{0, own.y, page_width, own.height};
    case WrapType::Square:
    case WrapType::Tight:
    case WrapType::Through: break;
    default: return {};
    }
    switch (drawing.wrap_text) {
    case WrapText::Left: return to_right;
    case WrapText::Right: return to_left;
    case WrapText::Largest: return page_width - own.GetMaxX() < own.x ? to_right : to_left;
    default: return own;
    }
}

} // namespace QV::OOXML
