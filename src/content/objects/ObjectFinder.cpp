#include "content/objects/ObjectFinder.h"

#include "content/Limits.h"
#include "content/objects/RichGroup.h"
#include "content/objects/ShapeBase.h"
#include "graphics/shapes/PathHelper.h"
#include "platform/graphics/GeometryFunctions.h"

namespace QV::Content {

void CObjectFinder::Start(Mode mode, std::uint32_t options)
{
    mode_ = mode;
    options_ = options;
    searched_in_forms_ = 0;
    levels_.clear();
}

void CObjectFinder::FindAtPoint(const qv_point& point, std::uint32_t options)
{
    point_ = point;
    Start(Mode::Point, options);
}

void CObjectFinder::FindInRect(const qv_rect& rect, std::uint32_t options)
{
    rect_ = rect;
    rect_.Normalize();
    Start(Mode::Rectangle, options);
}

void CObjectFinder::FindObject(const IRichObject& object, std::uint32_t options)
{
    object_ = &object;
    Start(Mode::Object, options);
}

void CObjectFinder::FindByMCID(std::int32_t id, std::uint32_t options)
{
    if (id == -1) ThrowError(Error::InvalidParam);
    id_ = id;
    Start(Mode::MCID, options);
}

void CObjectFinder::Enter(const CRichCollection& objects, const qv_matrix& matrix, CBaseObject* holder,
                          bool reports_holder)
{
    Level level;
    level.objects = &objects;
    level.matrix = matrix;
    level.holder = holder;
    level.reports_holder = reports_holder;
    level.can_be_hit = matrix.IsInvertible();
    if (level.can_be_hit && (mode_ == Mode::Point || mode_ == Mode::Rectangle)) {
        const qv_matrix inverse = matrix.GetInverse();
        level.area = qv_quad(mode_ == Mode::Point ? qv_rect(point_, 0, 0) : rect_, true);
        level.area.Transform(inverse);
        level.area_bounds = level.area.GetBounds();
        const double reach = mode_ == Mode::Point ? inverse.TransformLength(tolerance_) : GeometryTolerance;
        level.area_bounds.InflateXY(reach, reach);
    }
    levels_.push_back(std::move(level));
}

CBaseObject* CObjectFinder::GetNextObject(Level& level)
{
    const auto& list = level.objects->GetList();
    if (level.next >= list.size()) return nullptr;
    const std::size_t index = level.next++;
    return list[HasOption(FindOption::TopmostFirst) ? list.size() - 1 - index : index];
}

ISmartPtr<IObjectTrunk> CObjectFinder::FindNext()
{
    if (mode_ == Mode::None) ThrowError(Error::InvalidUse);
    if (levels_.empty()) Enter(content_->GetCollection(), content_->GetViewMatrix(), nullptr, false);
    while (true) {
        if (CBaseObject* object = GetNextObject(levels_.back())) {
            if (Visit(*object)) return Report(*object);
            continue;
        }
        if (levels_.size() == 1) break;
        const Level done = std::move(levels_.back());
        levels_.pop_back();
        if (done.reports_holder && !done.has_found && CanReport(*done.holder)) return Report(*done.holder);
    }
    Start(Mode::None, 0);
    return nullptr;
}

bool CObjectFinder::CanReport(const CBaseObject& object) const
{
    return HasOption(FindOption::HiddenToo) || !(object.GetPublicFlags() & ObjectFlag::Hidden);
}

ISmartPtr<IObjectTrunk> CObjectFinder::Report(CBaseObject& object)
{
    const auto trunk = MakeRef<CRichTrunk>(object);
    for (std::size_t index = levels_.size(); index-- > 0;) {
        Level& level = levels_[index];
        level.has_found = true;
        if (level.content) trunk->AddLevel(static_cast<CRichComposite&>(*level.holder));
    }
    return trunk;
}

bool CObjectFinder::Visit(CBaseObject& object)
{
    const Level& level = levels_.back();
    const bool is_hit = IsHit(object, level);
    // What is meant is the object itself, whatever its kind, and no part of it.
    if (is_hit && (mode_ == Mode::Object || mode_ == Mode::MCID)) return CanReport(object);
    const qv_matrix matrix = object.GetOwnMatrix() * level.matrix;
    switch (object.GetObjectType()) {
    case ObjectType::Point: return false;
    case ObjectType::Group: {
        auto& group = static_cast<CRichGroup&>(object);
        if (is_hit && (HasOption(FindOption::WholeGroups) || group.IsShape())) return CanReport(object);
        // Tags and the object itself may be in a group that has no part in them.
        if (is_hit || mode_ == Mode::Object || mode_ == Mode::MCID)
            Enter(group.GetChildList(), matrix, &object, is_hit && HasOption(FindOption::GroupsToo));
        return false;
    }
    case ObjectType::Composite: {
        // The content of a form counts its tags anew.
        if (mode_ == Mode::MCID || (!is_hit && mode_ != Mode::Object)) return false;
        if (is_hit && HasOption(FindOption::WholeComposites)) return CanReport(object);
        const ISmartPtr<CRichContent> content =
            searched_in_forms_ < Limits::SearchedInForms ? static_cast<CRichComposite&>(object).Enter() : nullptr;
        const bool reports = is_hit && HasOption(FindOption::CompositesToo);
        if (!content) return reports && CanReport(object);
        const CRichCollection& objects = content->GetCollection();
        searched_in_forms_ += objects.GetCount() + 1;
        Enter(objects, content->GetBaseMatrix() * matrix, &object, reports);
        levels_.back().content = content;
        return false;
    }
    default: return is_hit && CanReport(object);
    }
}

bool CObjectFinder::IsHit(CBaseObject& object, const Level& level) const
{
    if (object.GetObjectType() == ObjectType::Point) return false;
    switch (mode_) {
    case Mode::Object: return &object.GetInterface() == object_;
    case Mode::MCID: return object.GetLook().mark && object.GetLook().mark->GetMCID() == id_;
    case Mode::None: return false;
    default: break;
    }
    if (!level.can_be_hit || !object.GetOwnMatrix().IsInvertible()) return false;
    const qv_rect& bounds = object.GetParentBounds();
    if ((!bounds.width && !bounds.height) || !bounds.Intersects(level.area_bounds)) return false;
    return mode_ == Mode::Point ? IsHitByPoint(object, level) : IsHitByRect(object, level);
}

/// The shape that a group is, or null.
static CBaseShape* GetShape(CBaseObject& object)
{
    return object.GetObjectType() == ObjectType::Group ? static_cast<CRichGroup&>(object).GetShapeObject() : nullptr;
}

static Drawing::GeometryPtr MakeGeometry(const CPath& path)
{
    const Graphics::PathHelperPtr helper = Graphics::CreatePathHelper();
    path.Draw(*helper);
    return helper->GetGeometry();
}

/// Whether the object's clip leaves a point of its own space out.
static bool IsClippedAway(const CBaseObject& object, const qv_point& point)
{
    const CPath* clip = object.GetLook().clip;
    const qv_matrix inner = object.GetInnerMatrix();
    return clip && inner.IsInvertible() &&
           !Drawing::FillContainsPoint(*MakeGeometry(*clip), point.Transformed(inner.GetInverse()));
}

bool CObjectFinder::IsOnLine(const CRichVector& object, const qv_matrix& matrix) const
{
    const CRichVector::Paint& paint = object.GetPaint();
    const double pen = paint.pen ? matrix.TransformLength(paint.pen->GetWidth()) : 0;
    const Graphics::PathHelperPtr helper = Graphics::CreatePathHelper();
    paint.path->DrawLines(*helper);
    return Drawing::StrokeContainsPoint(*helper->GetGeometry()->Transformed(matrix), pen + 2 * tolerance_, {}, point_);
}

bool CObjectFinder::IsHitByPoint(CBaseObject& object, const Level& level) const
{
    const qv_matrix inverse = object.GetOwnMatrix().GetInverse();
    const qv_point point = level.area.p0.Transformed(inverse);
    if (IsClippedAway(object, point)) return false;
    if (HasOption(FindOption::Letters) && object.GetObjectType() == ObjectType::Text) {
        const auto letters = static_cast<IRichText&>(object.GetInterface()).CreateTextRegion();
        if (letters) return Graphics::CRegion(letters->GetQuads()).Contains(point.x, point.y);
    }
    if (HasOption(FindOption::Lines) && object.GetObjectType() == ObjectType::Vector) {
        const auto& vector = static_cast<CRichVector&>(object);
        const CRichVector::Paint& paint = vector.GetPaint();
        const qv_matrix matrix = object.GetOwnMatrix() * level.matrix;
        qv_point from, to;
        if (paint.path && paint.path->IsSingleLine(from, to))
            return Graphics::IsPointNearSegment(from.Transformed(matrix), to.Transformed(matrix), point_, tolerance_);
        if (paint.path && !paint.fill) return IsOnLine(vector, matrix);
    }
    if (CBaseShape* shape = GetShape(object))
        return shape->HitTest({}, point, (inverse * level.matrix.GetInverse()).TransformLength(tolerance_));
    return object.GetOwnBounds().ContainsPoint(point);
}

bool CObjectFinder::IsHitByRect(CBaseObject& object, const Level& level) const
{
    qv_rect bounds = object.GetOwnBounds();
    const CPath* clip = object.GetLook().clip;
    qv_rect seen = clip ? clip->GetBounds() : bounds;
    if (clip) seen.Transform(object.GetInnerMatrix());
    if (HasOption(FindOption::Inside)) {
        // Even what is cut away has a place, and lines have no area.
        const qv_rect rest = bounds.Intersect(seen);
        if (!rest.IsEmpty()) bounds = rest;
        bounds.Transform(object.GetOwnMatrix() * level.matrix);
        return rect_.ContainsRect(bounds);
    }
    qv_quad area = level.area;
    area.Transform(object.GetOwnMatrix().GetInverse());
    if (clip && !Graphics::QuadIntersectsRect(area, seen)) return false;
    if (CBaseShape* shape = GetShape(object)) return shape->IntersectsQuad({}, area);
    return Graphics::QuadIntersectsRect(area, bounds);
}

ISmartPtr<IObjectFinder> CRichContent::CreateObjectFinder()
{
    return MakeRef<CObjectFinder>(*this);
}

} // namespace QV::Content
