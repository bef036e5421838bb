/*
 * Draws new shape annotations and edits existing ones with the pointer. A press that hits nothing
 * asks the host for an annotation, which it supplies through SetAnnot while Wanted is announced.
 * Moves then update the tracker or current_, and Write puts the result into the annotation when a
 * step ends. Until then the annotation is unchanged, and the tool draws the preview itself.
 * Polygons and polylines stay in creation over several clicks, until CommitShape ends them.
 */
#include "viewer/tools/ToolShape.h"

#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/graphics/GeometryFunctions.h"

namespace QV::Viewer {

using namespace PDF;
using namespace AnnotationType;

CToolShape::CToolShape(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
    : CAnnotToolState(ToolKind::Shape, canvas, config, controller),
      tracker_(false, TrackerEdit::Move | TrackerEdit::Resize)
{
    tracker_.SetEditFlags(TrackerEdit::Move | TrackerEdit::Resize);
}

// The annotation

bool CToolShape::Is(std::uint32_t types) const
{
    // The types are bits, so several can be asked for at once. False without an annotation.
    return annotation_ && annotation_->GetType() & types;
}

bool CToolShape::IsBox() const
{
    return Is(Square | Circle);
}

void CToolShape::DropAnnot()
{
    annotation_ = nullptr;
    is_creating_ = is_hit_ = false;
    points_.clear();
    handles_.clear();
    tracker_.EndTracking();
    tracker_.SetCreating(false);
    tracker_.Reset();
    // The guard is gone by the time the document is refreshed, so the refresh already sees the
    // annotation without it.
    if (std::exchange(guard_, nullptr)) RefreshDocument();
}

void CToolShape::Reset()
{
    DropAnnot();
    CAnnotToolState::Reset();
}

void CToolShape::SetAnnot(IAnnot* annotation)
{
    const ToolPtr hold(this);
    if (!annotation) return Reset();
    // Everything is checked before the present annotation is dropped, so a refused one leaves the
    // tool as it was.
    const ISmartPtr<IAnnot> next(annotation);
    CheckAnnot(*next);
    if (!(next->GetType() & (Line | Square | Circle | Polygon | PolyLine))) ThrowError(Error::InvalidUse);
    if (next == annotation_) return;
    DropAnnot();
    annotation_ = next;
    points_ = ReadPoints();
    RedrawOverlay();
}

/// Nothing for lines that are yet to be drawn.
CToolShape::Points CToolShape::ReadPoints() const
{
    const IDictionary& dictionary = dynamic_cast<const IDocObject&>(*annotation_).GetObject();
    Points points = ArrayToPoints(dictionary.GetArray(Is(Line) ? "L" : "Vertices"));
    // A line whose ends coincide counts as not drawn yet: 10 10 10 10 gives no points.
    if (points.size() < 2 || (Is(Line) && points[0] == points[1])) points.clear();
    if (Is(Line) && !points.empty()) points.resize(2);
    return points;
}

/// The middle of the border.
qv_rect CToolShape::GetBox() const
{
    // Takes off the margins first, then half the border. A rectangle 100 wide with a border of 4
    // and no margins gives 96, and WriteBox adds the 4 again.
    const auto& box = dynamic_cast<const ISquareOrCircle&>(*annotation_);
    qv_rect rect = annotation_->GetRect().value_or(qv_rect());
    double left = 0, top = 0, right = 0, bottom = 0;
    box.GetRectDifferences(left, top, right, bottom);
    rect.InflateByMargins(-left, -top, -right, -bottom);
    rect.Deflate(box.GetBorderWidth() / 2, box.GetBorderWidth() / 2);
    return rect;
}

// The pointer

qv_point CToolShape::Constrain(const qv_point& point, std::uint32_t message) const
{
    if (!(message & Pointer::Control) || points_.empty() || IsBox()) return point;
    // A new point is aligned with the last one, a dragged vertex with the one before it. Vertex 0
    // has none before it, and for an edge vertex_ is None, so both move freely.
    if (!is_creating_ && vertex_ <= 0) return point;
    const qv_point& anchor = is_creating_ ? points_.back() : points_[std::size_t(vertex_ - 1)];
    return Graphics::SnapLineToAngleStep(anchor.Transformed(place_.display), point, LineAngleStep);
}

// Besides answering, this records what was hit in vertex_ or edge_. Handles are tried before
// edges, as an edge also runs through the handles at its ends.
bool CToolShape::FindHit(const qv_point& point)
{
    if (IsBox()) return tracker_.HitTest(point) != TrackerHit::None;
    const auto handle = std::find_if(handles_.begin(), handles_.end(),
                                     [&](const qv_rect& place) { return place.ContainsPoint(point); });
    if (handle != handles_.end()) {
        vertex_ = std::int32_t(handle - handles_.begin());
    } else if (!points_.empty()) {
        // The margin is measured in the view and the points in annotation units. Dividing by the
        // scale keeps the reach equal on the screen: a margin of 4 at scale 2 gives a width of 4
        // units.
        const double width = 2 * tracker_.GetHitMargin() / GetUserScale();
        edge_ = Graphics::HitTestPolylineSegment(place_.ToUser(press_), points_, width, Is(Polygon));
    }
    return vertex_ != None || edge_ != None;
}

bool CToolShape::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    qv_point point;
    const std::int32_t page = GetPageAt(x, y, point);
    // A shape that is begun cannot go on to another page.
    if (page < 0 || (is_creating_ && page != page_)) return false;
    // It may have been deleted meanwhile.
    if (annotation_ && !place_.HasAnnot(*annotation_)) DropAnnot();
    SetPageIndex(page);
    press_ = current_ = Constrain(point, message);
    vertex_ = edge_ = None;
    is_hit_ = !is_creating_ && annotation_ && FindHit(qv_point(x, y));
    // Kept to notice a host that sets another annotation when told of Begun. The press was tested
    // against the old one, so it is used up without starting a drag.
    const ISmartPtr<IAnnot> annotation = annotation_;
    if (!is_creating_ && Announce(Begun) != ToolAnswer::GoOn) return false;
    if (annotation_ && annotation != annotation_) return true;
    if (!annotation_ || !(is_hit_ || is_creating_)) {
        // Dropped before Wanted is announced, so that whatever annotation_ holds afterwards comes
        // from the host's answer.
        DropAnnot();
        return BeginShape(x, y);
    }
    is_busy_ = true;
    return !IsBox() || Take(tracker_.OnMouseEvent(x, y, message));
}

bool CToolShape::BeginShape(std::int32_t x, std::int32_t y)
{
    if (Announce(Wanted) != ToolAnswer::GoOn || !annotation_) return false;
    is_creating_ = is_busy_ = true;
    // The guard has to exist before the refresh, so that the document is drawn with it in force.
    guard_ = std::make_unique<DrawnByToolGuard>(*annotation_);
    RefreshDocument();
    // What is drawn now takes the place of what it had.
    points_.clear();
    AddPoint();
    if (!IsBox()) return true;
    tracker_.SetReferenceRect(place_.box);
    tracker_.SetViewMatrix(GetUserMatrix());
    tracker_.SetCreating(true);
    // The tracker gets a plain left press, whatever message began the shape.
    return Take(tracker_.OnMouseEvent(x, y, Pointer::LeftPress));
}

void CToolShape::AddPoint()
{
    const qv_point point = place_.ToUser(current_);
    // A click without movement gives the same point on press and release, and it is kept once.
    if (points_.empty() || points_.back() != point) points_.push_back(point);
}

bool CToolShape::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    // Between the clicks of a polygon nothing is pressed, yet the line to the pointer must follow.
    if (!is_busy_ && !is_creating_) return false;
    if (IsOutOfReach(x, y, message)) return true;
    current_ = Constrain(ToPage(page_, x, y), message);
    // Comes after the snapping, so at the border staying on the page matters more than the angle.
    place_.area.ClampPoint(current_);
    tracker_.SetViewMatrix(GetUserMatrix());
    if (tracker_.IsTracking()) return Take(tracker_.OnMouseEvent(x, y, message));
    RedrawOverlay();
    return is_busy_;
}

bool CToolShape::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    // Cleared first, so that whatever the host does when told finds the drag ended.
    if (std::exchange(is_busy_, false)) {
        if (tracker_.IsTracking()) tracker_.OnMouseEvent(x, y, message);
        if (is_creating_) {
            // If the host set another annotation during the drag, is_hit_ is false and nothing is
            // written to it.
            EndStep();
        } else if (is_hit_) {
            // WritePoints writes points_, so the drag must be taken into them before Write.
            points_ = GetDraggedPoints();
            Write();
            Announce(Edited);
        } else if (annotation_) {
            Finish();
        }
    }
    is_hit_ = false;
    // If an edge were kept, GetDraggedPoints would add the same movement to the new points again.
    vertex_ = edge_ = None;
    RedrawOverlay();
    return false;
}

/// Polygons wait for their next point.
void CToolShape::EndStep()
{
    // Gives a line its second point. Boxes take their result from the tracker instead.
    AddPoint();
    if (!Is(Polygon | PolyLine)) CommitShape();
}

CToolShape::Points CToolShape::GetDraggedPoints() const
{
    Points points = points_;
    const qv_point to = place_.ToUser(current_);
    if (vertex_ != None && std::size_t(vertex_) < points.size()) points[std::size_t(vertex_)] = to;
    if (edge_ == None || points.empty()) return points;
    const qv_point way = to - place_.ToUser(press_);
    points[std::size_t(edge_)] += way;
    // The remainder closes polygons: in a triangle, edge 2 moves point 2 and point (2 + 1) % 3 =
    // 0.
    points[std::size_t(edge_ + 1) % points.size()] += way;
    return points;
}

// Writing

bool CToolShape::CommitShape()
{
    const ToolPtr hold(this);
    // Write clears is_creating_, so it is read beforehand.
    const bool was_creating = is_creating_;
    const bool is_written = Write();
    if (is_written && Announce(Completed) == ToolAnswer::GoOn) return true;
    // The annotation stays for editing only if it was written and the host lets it go on. TooSmall
    // is announced just for a new shape that could not be written.
    if (is_written || !was_creating || Announce(TooSmall) != ToolAnswer::Gone) Reset();
    return false;
}

/// What is begun ends where it is.
void CToolShape::Commit()
{
    if (is_creating_ && telling_ == 0) CommitShape();
}

bool CToolShape::Write()
{
    // A failure leaves creation and guard untouched, so CommitShape can still decide what to do.
    if (!annotation_ || !(IsBox() ? WriteBox() : WritePoints())) return false;
    annotation_->UpdateAppearance();
    is_creating_ = false;
    guard_ = nullptr;
    RefreshDocument();
    return true;
}

bool CToolShape::WriteBox()
{
    qv_rect rect = is_creating_ ? tracker_.GetTrackedRect(false) : tracker_.GetRect();
    if (rect.IsEmpty()) return false;
    auto& box = dynamic_cast<ISquareOrCircle&>(*annotation_);
    rect.Normalize();
    // The tracked rectangle runs along the middle of the border, while the annotation's includes
    // all of it. Existing margins are set to zero, or GetBox would take them off the new
    // rectangle.
    rect.InflateXY(box.GetBorderWidth() / 2, box.GetBorderWidth() / 2);
    // New ones have no place yet, and no margins either.
    if (box.GetRect()) box.SetRectDifferences(0, 0, 0, 0);
    box.SetRect(rect);
    return true;
}

bool CToolShape::WritePoints()
{
    if (points_.size() < (Is(Polygon) ? 3 : 2)) return false;
    if (auto* line = QueryInterface<ILine>(annotation_.Get())) {
        line->SetStartPoint(points_[0]);
        line->SetEndPoint(points_[1]);
        return true;
    }
    // Surplus vertices go from the end, so the remaining indexes hold: with 5 stored and 3 wanted,
    // 4 and then 3 are removed.
    auto& vertices = dynamic_cast<IPolygonOrPolyline&>(*annotation_);
    while (vertices.GetCount() > points_.size()) vertices.RemovePoint(vertices.GetCount() - 1);
    // Vertices that are equal already are not touched, so dragging one of ten sets just that one.
    for (std::uint32_t index = 0; index < points_.size(); ++index) {
        if (index == vertices.GetCount())
            vertices.InsertPoint(index, points_[index]);
        else if (vertices.GetPoint(index) != points_[index])
            vertices.SetPoint(index, points_[index]);
    }
    return true;
}

// Drawing

void CToolShape::DrawTool(Graphics::IDrawingContextEx& context)
{
    // FindHit tests the handles last drawn, so old ones must not outlive what they belong to.
    // During a drag they stay.
    if (!is_busy_) handles_.clear();
    if (!annotation_ || page_ < 0) return;
    // Undo may have changed it, or taken it away.
    if (!is_busy_ && !is_creating_) {
        if (!place_.HasAnnot(*annotation_)) return DropAnnot();
        if (!IsBox()) points_ = ReadPoints();
    }
    IsBox() ? DrawBox(context) : DrawPoints(context);
}

void CToolShape::DrawPoints(Graphics::IDrawingContextEx& context)
{
    Points points = GetDraggedPoints();
    // The pointer serves as a provisional last point, which is not stored in points_.
    if (is_creating_) points.push_back(place_.ToUser(current_));
    if (points.size() < 2) return;
    const qv_matrix matrix = GetUserMatrix();
    context.DrawPolyline(points, matrix, Is(Polygon), ToShapeStyle(tracker_.GetLook().editing_frame));
    if (is_creating_) return;
    handles_.clear();
    // One handle for each point in the same order, as FindHit uses the handle's index as vertex_.
    for (const qv_point& point : points)
        handles_.push_back(tracker_.DrawHandle(context, point.Transformed(matrix), TrackerHit::None));
}

void CToolShape::DrawBox(Graphics::IDrawingContextEx& context)
{
    tracker_.SetReferenceRect(place_.box);
    tracker_.SetViewMatrix(GetUserMatrix());
    // During a drag the tracker holds the newest rectangle, and reading the annotation again would
    // undo the movement.
    if (!tracker_.IsTracking()) {
        tracker_.Reset();
        tracker_.SetCreating(is_creating_);
        if (!is_creating_) tracker_.SetRect(GetBox());
    }
    const bool is_circle = Is(Circle);
    // A new ellipse is shown without the tracker's frame. An existing one gets both, for the
    // handles.
    if (!is_circle || !is_creating_) tracker_.Draw(context);
    if (!is_circle) return;
    qv_rect rect = is_creating_ ? tracker_.GetTrackedRect(false) : tracker_.GetRect();
    rect.Transform(GetUserMatrix());
    const LineLook& look = tracker_.GetLook().editing_frame;
    // Takes the centre and the radii: a box of 100 by 60 gives 50 and 30.
    context.DrawEllipse(rect.GetCenter(), {rect.width / 2, rect.height / 2},
                        {.color = look.color, .strokes = true, .width = look.width});
}

} // namespace QV::Viewer
