#include "xps/convert/XPStoRC.h"

#include "content/Limits.h"
#include "content/objects/RichComposite.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichRaster.h"
#include "content/objects/RichVector.h"
#include "xps/Values.h"
#include "xps/convert/MarkupValues.h"

namespace QV::XPS {

using Content::CRichComposite;
using Content::CRichGroup;
using Content::CRichRaster;
using Content::CRichVector;

CXPStoRC::CXPStoRC(SObjectReading& reading, const CResourceStack& scope, SMarkup content, bool is_element,
                   const qv_rect& area)
    : CContentWalker(scope, content, is_element),
      reading_(reading),
      runs_(MakeRef<CRunReader>(scope.GetResources())),
      area_(area)
{}

void CXPStoRC::Convert(Content::CRichContent& target)
{
    target_ = &target;
    paints_.emplace(reading_, GetScope(), target);
    Walk();
    Place(target.GetCollection(), states_.front());
}

// What all elements have

CXPStoRC::SElement CXPStoRC::ReadElement(SMarkup markup, const qv_rect& bounds) const
{
    SElement element{markup, bounds, ReadClip(GetScope(), markup), {}};
    element.opacity = std::clamp(ParseNumberText(markup.Get(u"Opacity"), 1), 0.0, 1.0);
    const auto mask = ReadBrush(GetScope(), markup, u"OpacityMask");
    if (mask && mask->kind == BrushKind::Solid)
        element.opacity *= mask->opacity * std::min(mask->color.alpha, 1.f);
    else if (mask)
        element.mask = {*mask, bounds};
    // Office programs write a clip as large as the page around every word.
    qv_rect clip;
    if (element.clip && element.clip.area->IsRectangle(GetTransform(), clip) && clip.ContainsRect(area_))
        element.clip = {};
    return element;
}

CXPStoRC::Look CXPStoRC::MakeLook(const SElement& element, const qv_matrix& space)
{
    Look look;
    if (element.clip) look.clip = &MakePath(*target_, *element.clip.area, space, Figures::Filled);
    if (element.mask) look.mask = MakeMask(*element.mask, GetTransform(), space, states_.size());
    return look;
}

CXPStoRC::CBaseObject* CXPStoRC::MakeMask(const SMask& mask, const qv_matrix& matrix, const qv_matrix& space,
                                          std::size_t canvases)
{
    while (canvases && !states_[canvases - 1].mask) --canvases;
    const SBrush& brush = mask.brush;
    const bool is_whole = brush.kind == BrushKind::Visual && brush.tile_mode == TileMode::None && brush.opacity >= 1;
    if (const auto visual = is_whole && !canvases ? paints_->GetVisual(brush) : nullptr) {
        CRichComposite& object = MakeObject<CRichComposite>();
        object.SetPaint({.content = visual});
        object.InitMatrix(brush.GetTilePlace() * brush.matrix * space);
        return &object;
    }
    CRichVector& object = MakeObject<CRichVector>();
    CRichVector::Paint paint;
    paint.path = &MakePath(*target_, *Drawing::Geometry::CreateRectangle(mask.bounds));
    paint.fill = paints_->MakeBrush(brush, 1, space, mask.bounds);
    object.SetPaint(paint);
    object.InitMatrix(space);
    if (!canvases) return &object;
    // An object's mask takes the place of the one around: that one masks the mask, then.
    const CRCImportState& outer = states_[canvases - 1];
    object.SetObjectMask(MakeMask(*outer.mask, outer.matrix, outer.matrix * matrix.GetInverse(), canvases - 1));
    return &object;
}

// Canvases

void CXPStoRC::OnCanvas(SMarkup canvas)
{
    qv_rect bounds = area_;
    bounds.Transform(GetTransform().GetInverse());
    const SElement element = ReadElement(canvas, bounds);
    CRCImportState state{GetTransform(), MakeLook(element), element.mask};
    state.look.opacity = element.opacity;
    states_.push_back(std::move(state));
}

/// Gives what a canvas has to its only object. False when it needs a group.
bool CXPStoRC::Absorb(const CRCImportState& canvas)
{
    // Far more than pages have, and than editors could show.
    const bool is_too_deep = states_.size() > Content::Limits::NestedGroups;
    if (canvas.objects.size() != 1 && !is_too_deep) return false;
    for (SPlacedObject only : canvas.objects) {
        if (canvas.look.clip || canvas.look.mask) {
            const bool has_own = only.look.clip || only.look.mask ||
                                 !(only.object->GetInnerMatrix() * only.matrix).IsEqual(canvas.matrix, 3, 1e-9);
            if (has_own && !is_too_deep) return false;
            only.look.clip = canvas.look.clip;
            only.look.mask = canvas.look.mask;
        }
        only.look.opacity *= canvas.look.opacity;
        states_.back().objects.push_back(only);
    }
    return true;
}

void CXPStoRC::OnCanvasEnd()
{
    const CRCImportState canvas = std::move(states_.back());
    states_.pop_back();
    if (canvas.objects.empty() || Absorb(canvas)) return;
    CRichGroup& group = MakeObject<CRichGroup>();
    Place(group.GetChildList(), canvas);
    states_.back().objects.push_back({&group, canvas.matrix, canvas.look});
}

void CXPStoRC::Place(Content::CRichCollection& list, const CRCImportState& state) const
{
    const qv_matrix inverse = state.matrix.GetInverse();
    for (const SPlacedObject& placed : state.objects) {
        list.Append(*placed.object);
        const qv_matrix own = placed.matrix == state.matrix ? qv_matrix() : placed.matrix * inverse;
        placed.object->SetState({own, placed.look});
    }
}

// Paths

/// Nobody sees it.
static bool IsClear(const std::optional<SBrush>& brush)
{
    return !brush || brush->opacity <= 0 || (brush->kind == BrushKind::Solid && brush->color.alpha <= 0);
}

static bool IsNamedOnly(SMarkup element)
{
    return element.Has(u"FixedPage.NavigateUri") || element.Has(u"Name");
}

/// Painted by itself the line is no different from one that is painted together with the area.
static bool IsOpaque(const SBrush& brush)
{
    const auto is_opaque = [](const SBrushStop& stop) { return stop.color.alpha >= 1; };
    return brush.opacity >= 1 &&
           (brush.kind == BrushKind::Solid ? brush.color.alpha >= 1
                                           : !brush.stops.empty() && std::ranges::all_of(brush.stops, is_opaque));
}

static bool HasSegments(const Drawing::Geometry& geometry)
{
    return std::ranges::any_of(geometry.GetPath().verbs, [](Drawing::Verb verb) {
        return verb != Drawing::Verb::MoveTo && verb != Drawing::Verb::MoveToHollow;
    });
}

bool CXPStoRC::OnPath(SMarkup markup)
{
    const SGeometry shape = ReadGeometry(GetScope(), markup);
    if (!shape || !HasSegments(*shape.area)) return true;
    const auto fill = ReadBrush(GetScope(), markup, u"Fill"), stroke = ReadBrush(GetScope(), markup, u"Stroke");
    if ((!fill && !stroke) || (IsClear(fill) && IsClear(stroke) && IsNamedOnly(markup))) return true;
    const SPen pen = ReadPen(*markup.node);
    const bool is_stroked = stroke && pen.width > 0;
    qv_rect bounds = shape.area->GetBounds();
    const double reach = pen.width / 2 * std::max(pen.style.GetMiterLimit(), 1.5);
    if (is_stroked) bounds.InflateXY(reach, reach);
    const SElement element = ReadElement(markup, bounds);
    if (fill && !is_stroked && AddTile(element, *fill, *shape.area)) return true;

    const SBrush* area = fill ? &*fill : nullptr;
    const SBrush* line = is_stroked ? &*stroke : nullptr;
    const std::vector<Drawing::Verb>& verbs = shape.area->GetPath().verbs;
    const bool is_same = shape.area == shape.line &&
                         std::ranges::find(verbs, Drawing::Verb::MoveToHollow) == verbs.end() &&
                         (!line || (element.opacity >= 1 && IsOpaque(*line)));
    if (is_same || !area || !line) {
        AddVector(element, shape, area, line, pen);
    } else {
        // Objects have one outline for both, and where they are clear none shows through the other.
        AddVector(element, shape, area, nullptr, pen);
        AddVector(element, shape, nullptr, line, pen);
    }
    return true;
}

void CXPStoRC::AddVector(const SElement& element, const SGeometry& shape, const SBrush* fill, const SBrush* stroke,
                         const SPen& pen)
{
    CRichVector::Paint paint;
    if (fill) paint.fill = paints_->MakeBrush(*fill, element.opacity, GetTransform(), element.bounds);
    if (stroke) paint.stroke = paints_->MakeBrush(*stroke, element.opacity, GetTransform(), element.bounds);
    if (paint.stroke) paint.pen = &paints_->MakePen(pen);
    if (!paint.fill && !paint.stroke) return;
    paint.path = &MakePath(*target_, stroke ? *shape.line : *shape.area, {}, stroke ? Figures::All : Figures::Filled);
    if (paint.path->IsEmpty()) return;
    CRichVector& object = MakeObject<CRichVector>();
    object.SetPaint(paint);
    Add(object, {}, MakeLook(element));
}

/// What cuts a picture that lies in `shown`: nothing, the path that shows it, or the part that shows. Nothing in
/// `is_found` when it would take two clips.
static Drawing::GeometryPtr FindCut(const Drawing::Geometry& area, const SBrush& brush, bool is_whole, bool& is_found)
{
    qv_rect rect, shown = brush.viewport;
    shown.Transform(brush.matrix);
    const bool holds_all = area.IsRectangle({}, rect) && rect.ContainsRect(shown);
    is_found = is_whole || holds_all;
    if (is_whole) return holds_all ? nullptr : Drawing::GeometryPtr(const_cast<Drawing::Geometry*>(&area));
    return holds_all ? Drawing::Geometry::CreateRectangle(brush.viewport)->Transformed(brush.matrix) : nullptr;
}

bool CXPStoRC::AddTile(const SElement& element, const SBrush& fill, const Drawing::Geometry& area)
{
    qv_rect rect;
    const bool is_image = fill.kind == BrushKind::Image;
    const bool is_once =
        fill.tile_mode == TileMode::None ||
        (fill.matrix.IsInvertible() && fill.viewport.ContainsRect(area.GetBounds(fill.matrix.GetInverse())));
    if ((!is_image && fill.kind != BrushKind::Visual) || !is_once || !area.IsRectangle({}, rect)) return false;
    const double opacity = element.opacity * fill.opacity;
    // Composites fade part by part.
    if (!is_image && opacity < 1) return false;

    qv_matrix place = fill.GetTilePlace() * fill.matrix;
    if (!place.IsInvertible()) return true;
    bool is_whole = true;
    CBaseObject* object = nullptr;
    if (is_image) {
        const auto picture = reading_.parts.LoadPicture({fill.image, fill.profile});
        if (!picture) return true;
        // A mask of its own would replace that of the element. Photographs have none.
        if (element.mask && !picture->GetEncodedStream()) return false;
        const qv_size units = GetScope().GetResources().FindImage(fill.image)->GetSize();
        const qv_size pixel(units.width / picture->GetWidth(), units.height / picture->GetHeight());
        place = qv_matrix::Scaling(pixel.width, pixel.height) * place;
        qv_rect inner(0, 0, units);
        inner.InflateXY(-pixel.width / 2, -pixel.height / 2);
        is_whole = fill.viewbox.ContainsRect(inner);
        CRichRaster& raster = MakeObject<CRichRaster>();
        raster.SetPaint({.shared = picture});
        object = &raster;
    } else {
        const auto visual = paints_->GetVisual(fill);
        if (!visual) return true;
        CRichComposite& composite = MakeObject<CRichComposite>();
        composite.SetPaint({.content = visual});
        object = &composite;
    }
    bool has_cut = false;
    const Drawing::GeometryPtr cut = FindCut(area, fill, is_whole, has_cut);
    if (!has_cut || (cut && element.clip)) return false;
    const qv_matrix space = (object->GetInnerMatrix() * place).GetInverse();
    Look look = MakeLook(element, space);
    if (cut) look.clip = &MakePath(*target_, *cut, space);
    look.opacity = opacity;
    Add(*object, place, look);
    return true;
}

} // namespace QV::XPS
