#include "viewer/tracking/RichShapeTool.h"

#include "platform/graphics/GeometryFunctions.h"

namespace QV::Viewer {

using namespace Content;

namespace {

std::size_t GetNext(std::size_t index, const std::vector<qv_point>& points)
{
    return (index + 1) % points.size();
}

} // namespace

CRichShapeTool::CRichShapeTool(IShapeToolOwner& owner, CTracker& tracker, CCanvas& canvas, std::int32_t page,
                               const qv_matrix& content_matrix, const TrunkPtr& object)
    : owner_(owner),
      tracker_(tracker),
      canvas_(canvas),
      page_(page),
      page_rect_({0, 0}, canvas.GetPageSize(page)),
      content_matrix_(content_matrix),
      had_modifiers_(tracker.GetModifiersEnabled()),
      is_creating_(!object)
{
    if (object) AttachObject(object);
    tracker_.EnableModifiers(true);
    tracker_.SetShapeMode(!is_part_);
}

CRichShapeTool::~CRichShapeTool()
{
    tracker_.SetShapeMode(false);
    tracker_.EnableModifiers(had_modifiers_);
}

void CRichShapeTool::AttachObject(const TrunkPtr& object)
{
    object_ = object;
    IRichObject* target = object ? object->GetObject() : nullptr;
    CBaseObject* base = target ? CBaseObject::FromInterface(target) : nullptr;
    is_part_ = base && base->IsInShape();
    vector_ = dynamic_cast<CRichVector*>(base);
    auto* group = dynamic_cast<CRichGroup*>(base);
    shape_ = group ? group->GetShapeObject() : nullptr;
    ReadFigure();
}

void CRichShapeTool::ReadFigure()
{
    IPath* path = vector_ ? vector_->GetPath() : nullptr;
    const bool is_single = path && path->GetFigureCount() == 1;
    kind_ = is_single ? ClassifyFigure(*path->GetFigure(0)) : path ? FigureShape::Other : FigureShape::Empty;
}

bool CRichShapeTool::HasVertices() const
{
    const bool has_lines =
        kind_ == FigureShape::Line || kind_ == FigureShape::Polyline || kind_ == FigureShape::Polygon;
    return has_lines && !is_part_;
}

/// A polygon that is closed twice, by a line and by itself, has one vertex there.
std::vector<qv_point> CRichShapeTool::ReadVertices() const
{
    const ISmartPtr<IFigure> figure = vector_->GetPath()->GetFigure(0);
    std::vector<qv_point> vertices{figure->GetStartPoint()};
    const std::uint32_t count = figure->GetSegmentCount();
    for (std::uint32_t index = 0; index < count; ++index) vertices.push_back(figure->GetSegment(index).GetEnd());
    if (IsClosed() && vertices.size() > 2 && AreNear(vertices.front(), vertices.back())) vertices.pop_back();
    return vertices;
}

qv_matrix CRichShapeTool::GetContentView() const
{
    return content_matrix_ * canvas_.GetPageViewMatrix(page_);
}

CRichShapeTool::Frame CRichShapeTool::ComputeFrame(IObjectTrunk& object, bool seen_only)
{
    const qv_matrix place = object.GetMatrix();
    const auto get_bounds = [&](const qv_matrix& turn) {
        return seen_only ? static_cast<CRichTrunk&>(object).GetSeenBounds(turn)
                         : object.GetObject()->GetBounds(place * turn);
    };
    Frame frame;
    frame.angle = Graphics::GetMatrixRotationAngle(place);
    const qv_matrix turn = qv_matrix().RotateAt(get_bounds({}).GetCenter(), -frame.angle, true);
    frame.matrix = place * turn;
    frame.rect = get_bounds(turn);
    return frame;
}

// Drawing

std::vector<qv_point> CRichShapeTool::GetDraggedVertices() const
{
    std::vector<qv_point> vertices = ReadVertices();
    if (drag_ == Drag::None || std::size_t(active_) >= vertices.size()) return vertices;
    const std::size_t active = std::size_t(active_);
    if (drag_ == Drag::Vertex) {
        vertices[active] = current_;
    } else {
        vertices[active] += current_ - pressed_;
        vertices[GetNext(active, vertices)] += current_ - pressed_;
    }
    return vertices;
}

void CRichShapeTool::Draw(Graphics::IDrawingContextEx& context)
{
    if (!IsAlive()) return;
    if (shape_) {
        if (!is_creating_ || has_moved_) shape_->Draw(context, GetObjectView(), tracker_, !is_creating_);
    } else if (HasVertices()) {
        DrawVertices(context);
    } else if (kind_ != FigureShape::Empty) {
        DrawFrame(context);
    }
}

void CRichShapeTool::DrawVertices(Graphics::IDrawingContextEx& context)
{
    seen_vertices_ = GetDraggedVertices();
    const qv_matrix view = GetObjectView();
    for (qv_point& vertex : seen_vertices_) view.TransformPoint(vertex);
    const LineLook& line = tracker_.GetLook().curve_lines;
    context.DrawPolyline(seen_vertices_, {}, IsClosed(), {.color = line.color, .strokes = true, .width = line.width});
    handles_.clear();
    for (const qv_point& vertex : seen_vertices_)
        handles_.push_back(tracker_.DrawHandle(context, vertex, TrackerHit::None));
}

void CRichShapeTool::DrawFrame(Graphics::IDrawingContextEx& context)
{
    const qv_matrix view = GetContentView();
    tracker_.SetViewMatrix(view);
    qv_rect reference = page_rect_;
    reference.Transform(content_matrix_.GetInverse());
    tracker_.SetReferenceRect(reference);
    const Frame frame = ComputeFrame(*object_);
    tracker_.SetEditFlags(is_part_ ? 0 : TrackerEdit::Move | TrackerEdit::Resize | TrackerEdit::Rotate);
    qv_matrix matrix = frame.matrix;
    if (!tracker_.IsTracking()) {
        tracker_.Reset();
        tracker_.SetObjectAngle(frame.angle);
        tracker_.SetRect(frame.rect);
    } else if (tracker_.GetActiveHit() != TrackerHit::Rotation) {
        matrix *= tracker_.GetMatrix();
    }
    const qv_point center = (tracker_.IsMoving() ? tracker_.GetRect() : frame.rect).GetCenter().Transformed(view);
    const qv_matrix turn = qv_matrix().RotateAt(center, tracker_.GetTotalAngle(), true);
    if (tracker_.IsTracking()) {
        const CPath& path = *static_cast<CPath*>(vector_->GetPath());
        context.StrokePath([&](Graphics::IPathDrawer& drawer) { path.Draw(drawer); }, matrix * view * turn,
                           ToShapeStyle(tracker_.GetLook().curve_lines));
    }
    tracker_.Draw(context, &turn);
}

// Pointer

bool CRichShapeTool::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!IsAlive()) return false;
    const qv_point point(x, y);
    if (shape_) return SendToShape(point, message);
    if (HasVertices()) return SendToVertices(point, message);
    return kind_ != FigureShape::Empty && SendToFrame(point, message);
}

bool CRichShapeTool::SendToVertices(const qv_point& point, std::uint32_t message)
{
    const std::uint32_t kind = Pointer::GetKind(message);
    if (kind == Pointer::LeftPress) {
        active_ = FindVertex(point);
        drag_ = active_ >= 0 ? Drag::Vertex : Drag::None;
        if (drag_ == Drag::None && (active_ = FindEdge(point)) >= 0) drag_ = Drag::Edge;
        pressed_ = current_ = ToFigure(point, false);
        return true;
    }
    if (drag_ == Drag::None) return false;
    const bool is_wheel = kind == Pointer::Wheel || kind == Pointer::HorizontalWheel;
    if (kind == Pointer::Move || is_wheel) {
        current_ = ToFigure(point, drag_ == Drag::Vertex && message & Pointer::Control);
        owner_.Invalidate(false);
        return !is_wheel;
    }
    if (kind != Pointer::LeftRelease) return false;
    const std::vector<qv_point> vertices = GetDraggedVertices();
    const bool has_changed = !AreNear(current_, pressed_);
    drag_ = Drag::None;
    if (has_changed) WriteVertices(vertices);
    return true;
}

void CRichShapeTool::MoveVertices(CRichVector& vector, const std::vector<qv_point>& vertices, bool closed)
{
    const ISmartPtr<IFigure> old = vector.GetPath()->GetFigure(0);
    CPath& path = CPath::Create(vector.GetRootContent());
    path.SetNonZero(vector.GetPath()->IsNonZero());
    path.BeginFigure({vertices[0], closed, old->IsFilled()});
    for (std::size_t index = 1; index < vertices.size(); ++index) {
        SSegment segment = old->GetSegment(std::uint32_t(index - 1));
        segment.points[0] = vertices[index];
        path.AddSegment(segment);
    }
    vector.SetPath(path);
}

void CRichShapeTool::WriteVertices(const std::vector<qv_point>& vertices)
{
    MoveVertices(*vector_, vertices, IsClosed());
    owner_.Invalidate(true);
    owner_.NotifyFigureChanged();
}

bool CRichShapeTool::SendToFrame(const qv_point& point, std::uint32_t message)
{
    const std::uint32_t kind = Pointer::GetKind(message);
    const auto send = [&] { tracker_.OnMouseEvent(std::int32_t(point.x), std::int32_t(point.y), message); };
    if (kind == Pointer::LeftPress) {
        if (tracker_.HitTest(point) == TrackerHit::None) return false;
        pressed_ = point;
        send();
        return true;
    }
    if (!tracker_.IsTracking()) return false;
    if (kind == Pointer::Move) {
        tracker_.SetViewMatrix(GetContentView());
        send();
        owner_.Invalidate(false);
        return true;
    }
    if (kind != Pointer::LeftRelease) return false;
    const std::uint32_t hit = tracker_.GetActiveHit();
    send();
    if (point == pressed_) return false;
    ApplyFrame(hit);
    return true;
}

void CRichShapeTool::MoveObject(const qv_matrix& matrix)
{
    static_cast<CRichTrunk&>(*object_).TransformWithPaint(matrix);
}

void CRichShapeTool::ApplyFrame(std::uint32_t hit)
{
    const Frame frame = ComputeFrame(*object_);
    if (hit == TrackerHit::Inside) {
        MoveObject(tracker_.GetMatrix());
    } else if (hit == TrackerHit::Rotation) {
        const double angle = tracker_.GetTotalAngle() - frame.angle;
        MoveObject(qv_matrix().RotateAt(frame.rect.GetCenter(), angle, true));
    } else {
        // Its own points move, so that it stays turned as it is.
        CPath& path = CPath::Create(vector_->GetRootContent());
        const CPath& old = *static_cast<CPath*>(vector_->GetPath());
        path.SetNonZero(old.IsNonZero());
        old.Walk([&](const CPath::FigureStart& start) { path.BeginFigure(start); },
                 [&](const SSegment& segment) { path.AddSegment(segment); });
        path.Transform(frame.matrix * tracker_.GetMatrix() * frame.matrix.GetInverse());
        vector_->SetPath(path);
    }
    owner_.Invalidate(true);
    owner_.NotifyFigureChanged();
}

qv_point CRichShapeTool::ToFigure(const qv_point& point, bool snaps) const
{
    const qv_matrix page_view = canvas_.GetPageViewMatrix(page_);
    qv_point inside = point.Transformed(page_view.GetInverse());
    page_rect_.ClampPoint(inside);
    inside = inside.Transformed(page_view);
    if (snaps && seen_vertices_.size() > 1 && active_ >= 0) {
        const std::size_t count = seen_vertices_.size();
        const std::size_t neighbour = active_ == 0 && !IsClosed() ? 1 : (std::size_t(active_) + count - 1) % count;
        inside = Graphics::SnapLineToAngleStep(seen_vertices_[neighbour], inside, LineAngleStep);
    }
    return inside.Transformed(GetObjectView().GetInverse());
}

std::int32_t CRichShapeTool::FindVertex(const qv_point& point) const
{
    for (std::size_t index = handles_.size(); index-- > 0;) {
        if (handles_[index].ContainsPoint(point)) return std::int32_t(index);
    }
    return -1;
}

/// By the vertex where it begins.
std::int32_t CRichShapeTool::FindEdge(const qv_point& point) const
{
    const std::size_t edges = seen_vertices_.size() - (IsClosed() || seen_vertices_.empty() ? 0 : 1);
    for (std::size_t index = edges; index-- > 0;) {
        const qv_point& end = seen_vertices_[GetNext(index, seen_vertices_)];
        if (Graphics::IsPointNearSegment(seen_vertices_[index], end, point, GetTolerance())) return std::int32_t(index);
    }
    return -1;
}

std::uint32_t CRichShapeTool::GetCursorAt(const qv_point& point) const
{
    if (!IsAlive()) return 0;
    if (shape_) {
        const std::int32_t handle = handle_ >= 0 ? handle_ : hot_handle_;
        return handle < 0 ? 0 : std::uint32_t(shape_->GetHandleKind(std::uint32_t(handle)));
    }
    const bool moves = drag_ != Drag::None || FindVertex(point) >= 0 || FindEdge(point) >= 0;
    return moves ? std::uint32_t(HandleKind::Body) : 0;
}

bool CRichShapeTool::IsOutside(const qv_point& point) const
{
    if (!IsAlive()) return false;
    const double margin = 2 * tracker_.GetHitMargin();
    if (shape_) return !shape_->HitTest(GetObjectView(), point, margin);
    qv_rect bounds = object_->GetObject()->GetBounds(GetObjectView());
    bounds.InflateXY(margin, margin);
    return !bounds.ContainsPoint(point);
}

// Shapes

bool CRichShapeTool::SendToShape(const qv_point& point, std::uint32_t message)
{
    switch (Pointer::GetKind(message)) {
    case Pointer::LeftPress: return PressShape(point);
    case Pointer::Move: return MoveShape(point, message);
    case Pointer::LeftRelease: return ReleaseShape(point);
    default: return false;
    }
}

bool CRichShapeTool::PressShape(const qv_point& point)
{
    const qv_matrix view = GetObjectView();
    step_ = canvas_.GetUndoStack().BeginTransaction();
    if (is_creating_) {
        has_moved_ = false;
        shape_->GetInterface().SetOrigin(point.Transformed(view.GetInverse()));
        return is_dragging_ = true;
    }
    handle_ = shape_->HitTestHandles(view, point, tracker_);
    is_dragging_ = handle_ >= 0;
    if (!is_dragging_)
        step_ = nullptr;
    else if (shape_->GetHandleKind(std::uint32_t(handle_)) == HandleKind::Body)
        shape_->BeginMove(view, point);
    return is_dragging_;
}

bool CRichShapeTool::MoveShape(const qv_point& point, std::uint32_t message)
{
    const qv_matrix view = GetObjectView();
    const bool is_idle = !is_creating_ && !is_dragging_;
    hot_handle_ = is_idle ? shape_->HitTestHandles(view, point, tracker_) : -1;
    if (!is_dragging_) return false;
    if (scroller_)
        scroller_->CheckAutoScroll(page_, std::int32_t(point.x), std::int32_t(point.y), message);
    else if (!qv_rect({0, 0}, canvas_.GetViewSize()).ContainsPoint(point))
        return true;
    if (is_creating_) {
        has_moved_ = true;
        const qv_point size = point.Transformed(view.GetInverse()) - shape_->GetInterface().GetOrigin();
        shape_->GetInterface().SetSize({size.x, size.y});
    } else {
        shape_->MoveHandle(std::uint32_t(handle_), view, point);
    }
    owner_.Invalidate(false);
    return true;
}

bool CRichShapeTool::ReleaseShape(const qv_point& point)
{
    if (scroller_) scroller_->BreakAutoScroll();
    if (!is_dragging_) return false;
    const qv_matrix view = GetObjectView();
    if (is_creating_) {
        const qv_point size = point.Transformed(view.GetInverse()) - shape_->GetInterface().GetOrigin();
        shape_->GetInterface().SetSize({size.x, size.y});
    } else {
        shape_->MoveHandle(std::uint32_t(handle_), view, point);
    }
    is_dragging_ = has_moved_ = false;
    handle_ = -1;
    step_ = nullptr;
    owner_.Invalidate(true);
    if (is_creating_)
        owner_.NotifyShapeCreated();
    else
        owner_.NotifyShapeChanged();
    return true;
}

} // namespace QV::Viewer
