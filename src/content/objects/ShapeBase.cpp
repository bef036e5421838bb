#include "content/objects/ShapeBase.h"

#include "base/Numbers.h"

namespace QV::Content {

CBaseShape* CBaseShape::Create(CRichGroup& group, std::uint32_t kind)
{
    switch (ShapeKind(kind)) {
    case ShapeKind::Line:
    case ShapeKind::Elbow:
    case ShapeKind::Curve: return &MakeLine(group, ShapeKind(kind));
    case ShapeKind::Circle:
    case ShapeKind::Rectangle:
    case ShapeKind::Triangle: return &MakeBox(group, ShapeKind(kind));
    }
    return nullptr;
}

void CBaseShape::InitNew()
{
    state_.size = GetNewSize();
    group_.GetChildList().Append<CRichVector>();
    Save();
}

static double ReadNumber(const IMarkPropertiesEx& properties, std::u16string_view key)
{
    const double value = properties.GetType(key) == PDF::PropertyType::Number ? properties.GetNumber(key) : 0;
    return std::isfinite(value) ? value : 0;
}

void CBaseShape::Load()
{
    const CMarkInfo* mark = group_.GetLook().mark;
    const ISmartPtr<IMarkPropertiesEx> properties = mark ? mark->GetProperties() : nullptr;
    if (!properties) return;
    state_.origin = {ReadNumber(*properties, u"Ox"), ReadNumber(*properties, u"Oy")};
    state_.size = {ReadNumber(*properties, u"Sw"), ReadNumber(*properties, u"Sh")};
    state_.angle = ReadNumber(*properties, u"Ag");
    LoadExtra(*properties);
}

void CBaseShape::Save()
{
    const CMarkInfo* mark = group_.GetLook().mark;
    if (const ISmartPtr<IMarkPropertiesEx> properties = mark ? mark->GetProperties() : nullptr) {
        properties->SetNumber(u"Ox", state_.origin.x);
        properties->SetNumber(u"Oy", state_.origin.y);
        properties->SetNumber(u"Sw", state_.size.width);
        properties->SetNumber(u"Sh", state_.size.height);
        properties->SetNumber(u"Ag", state_.angle);
        SaveExtra(*properties);
    }
    CRichVector* child = GetFirstChild();
    if (!child) return;
    if (!outline_) outline_ = &CPath::Create(GetRootContent());
    outline_->SetShown(false);
    outline_->Clear();
    AddOutline(*outline_);
    outline_->Transform(GetMatrix(true));
    CRichVector::Paint paint = child->GetPaint();
    paint.path = outline_;
    child->SetPaint(paint);
}

CRichVector* CBaseShape::GetFirstChild() const
{
    const auto& children = group_.GetChildList().GetList();
    const bool is_vector = !children.empty() && children.front()->GetObjectType() == ObjectType::Vector;
    return is_vector ? static_cast<CRichVector*>(children.front()) : nullptr;
}

void CBaseShape::SetState(const State& state)
{
    state_ = state;
    NotifyChanged();
}

void CBaseShape::NotifyChanged()
{
    Save();
    group_.NotifyChanged();
}

double CBaseShape::GetLineWidth() const
{
    const CRichVector* child = GetFirstChild();
    return child && child->GetPaint().pen ? child->GetPaint().pen->GetWidth() : 0;
}

/// In units of the shape.
static double GetRotationDistance(const qv_matrix& view, const IHandleStyle& style)
{
    const double pixels = style.GetHandleSize(HandleKind::Rotation) + style.GetHandleDistance();
    return view.GetInverse().TransformLength(pixels);
}

void CBaseShape::Draw(Graphics::IDrawingContextEx& context, const qv_matrix& view, const IHandleStyle& style,
                      bool with_handles) const
{
    const CRichVector* child = GetFirstChild();
    if (const CPath* outline = child ? child->GetPaint().path : nullptr)
        context.StrokePath([=](Graphics::IPathDrawer& drawer) { outline->Draw(drawer); }, view, style.GetFrameStyle());
    if (!with_handles) return;
    const qv_matrix matrix = GetMatrix(true) * view;
    for (const Handle& handle : GetHandles(GetRotationDistance(view, style))) {
        if (handle.kind == HandleKind::None || handle.kind == HandleKind::Body) continue;
        const qv_point center = handle.position.Transformed(matrix);
        if (handle.kind == HandleKind::Rotation)
            context.DrawLine(center, GetRotationAnchor().Transformed(matrix), style.GetConnectorStyle());
        style.DrawHandle(context, center, handle.kind);
    }
}

std::int32_t CBaseShape::HitTestHandles(const qv_matrix& view, const qv_point& point, const IHandleStyle& style) const
{
    const qv_matrix matrix = GetMatrix(true) * view;
    const std::vector<Handle> handles = GetHandles(GetRotationDistance(view, style));
    std::int32_t body = -1;
    // Of handles that overlap the last one lies on top.
    for (auto index = std::int32_t(handles.size()); index-- > 0;) {
        const Handle& handle = handles[index];
        if (handle.kind == HandleKind::None) continue;
        if (handle.kind == HandleKind::Body)
            body = index;
        else if ((handle.position.Transformed(matrix) - point).GetLength() <
                 style.GetHitMargin() + style.GetHandleSize(handle.kind))
            return index;
    }
    return body >= 0 && HitTest(view, point, style.GetHitMargin()) ? body : -1;
}

HandleKind CBaseShape::GetHandleKind(std::uint32_t index) const
{
    const std::vector<Handle> handles = GetHandles(0);
    return index < handles.size() ? handles[index].kind : HandleKind::None;
}

void CBaseShape::BeginMove(const qv_matrix& view, const qv_point& point)
{
    grip_ = point.Transformed((GetMatrix(false) * view).GetInverse());
}

bool CBaseShape::MoveHandle(std::uint32_t index, const qv_matrix& view, const qv_point& point)
{
    const HandleKind kind = GetHandleKind(index);
    const qv_matrix matrix = GetMatrix(kind != HandleKind::Body) * view;
    if (kind == HandleKind::None || !matrix.IsInvertible()) return false;
    return DragHandle(index, kind, point.Transformed(matrix.GetInverse()));
}

// What groups do with shapes.

CBaseShape* CRichGroup::GetShapeObject()
{
    if (!IsShape()) return nullptr;
    if (shape_) return shape_;
    const ISmartPtr<IMarkPropertiesEx> properties = GetLook().mark->GetProperties();
    if (!properties) return nullptr;
    shape_ = CBaseShape::Create(*this, ClampTo<std::uint32_t>(ReadNumber(*properties, u"T")));
    if (shape_) shape_->Load();
    return shape_;
}

void CRichGroup::OwnShape(const CBaseShape& source)
{
    Look look = GetLook();
    look.mark = &look.mark->Copy(GetRootContent());
    SetState({GetOwnMatrix(), look});
    if (CBaseShape* shape = GetShapeObject()) shape->SetState(source.GetState());
}

IShapeObject* CRichGroup::GetShape()
{
    CBaseShape* shape = GetShapeObject();
    return shape ? &shape->GetInterface() : nullptr;
}

bool CRichGroup::MakeShape(std::uint32_t kind)
{
    CBaseShape* shape = CBaseShape::Create(*this, kind);
    if (!shape) return false;
    CMarkInfo& mark = CMarkInfo::Create(GetRootContent(), MarkTag::Shape);
    mark.CreateProperties(false);
    mark.GetProperties()->SetNumber(u"T", kind);
    // Shapes count in the units of the view.
    const qv_matrix parent = GetParentMatrix();
    SetState({GetRootContent().IsYUp() ? parent.GetInverse() : qv_matrix(), {.mark = &mark}});
    shape_ = shape;
    shape_->InitNew();
    return true;
}

} // namespace QV::Content
