#include "xps/convert/PaintToObjects.h"

#include "content/convert/PaintReader.h"
#include "content/objects/RichCollection.h"
#include "content/objects/RichComposite.h"
#include "xps/Limits.h"
#include "xps/convert/MarkupValues.h"
#include "xps/convert/XPStoRC.h"

namespace QV::XPS {

using Content::CBaseBrush;
using Content::CRichContent;

// Shapes

Content::CPath& MakePath(CRichContent& target, const Drawing::Geometry& geometry, const qv_matrix& matrix,
                         Figures figures)
{
    using Content::SegmentKind;
    const qv_matrix whole = geometry.GetMatrix() * matrix;
    const Drawing::PathData& data = geometry.GetPath();
    Content::CPath& path = Content::CPath::Create(target);
    path.Reserve(std::uint32_t(data.verbs.size()), std::uint32_t(data.points.size() * 2));
    const qv_pointf* next = data.points.data();
    const auto take = [&] {
        const qv_point point = qv_point(next->x, next->y).Transformed(whole);
        ++next;
        return point;
    };
    bool is_left_out = false;
    const auto add = [&](SegmentKind kind, std::initializer_list<qv_point> points) {
        if (!is_left_out) path.AddSegment(Content::MakeSegment(kind, points));
    };
    for (const Drawing::Verb verb : data.verbs) {
        switch (verb) {
        case Drawing::Verb::MoveTo:
        case Drawing::Verb::MoveToHollow: {
            const bool is_filled = verb == Drawing::Verb::MoveTo;
            is_left_out = !is_filled && figures == Figures::Filled;
            const qv_point start = take();
            if (!is_left_out) path.BeginFigure({start, false, is_filled});
            break;
        }
        case Drawing::Verb::LineTo: add(SegmentKind::Line, {take()}); break;
        case Drawing::Verb::CubicTo: {
            const qv_point first = take(), second = take();
            add(SegmentKind::Curve, {first, second, take()});
            break;
        }
        case Drawing::Verb::Close:
            if (!is_left_out) path.CloseFigure();
            break;
        }
    }
    path.SetNonZero(geometry.GetFillRule() == Drawing::FillRule::NonZero);
    return path;
}

Content::CRichPen& CPaintToObjects::MakePen(const SPen& pen)
{
    PDF::IDOMService& service = reading_.parts.GetHolder().GetDocument().GetDOMService();
    return *Content::CPaintReader(target_, service).GetPen(MakeStroke(pen));
}

// Visuals

ISmartPtr<CRichContent> CVisualBrushProvider::Create(SObjectReading& reading, const qv_rect& box, const Fill& fill)
{
    CRCHolder& holder = reading.parts.GetHolder();
    const auto content = MakeRef<CRichContent>(reading.options, nullptr);
    const auto provider = MakeRef<CVisualBrushProvider>(holder, content, qv_size());
    provider->Resize(box.width, box.height, box.x, box.y);
    provider->fill_ = fill;
    holder.Add(provider);
    content->GetCollection();
    return content;
}

void CVisualBrushProvider::ConvertContent(Content::IRichContentEx& content)
{
    if (const Fill fill = std::exchange(fill_, nullptr)) fill(*QueryInterface<CRichContent>(&content));
}

ISmartPtr<CRichContent> CPaintToObjects::GetVisual(const SBrush& brush)
{
    return reading_.visuals.Get(scope_.GetResources(), brush, [&] {
        return CVisualBrushProvider::Create(reading_, brush.viewbox, [&](CRichContent& content) {
            CXPStoRC(reading_, scope_, brush.visual, brush.is_visual_element, brush.viewbox).Convert(content);
        });
    });
}

// Brushes

CBaseBrush* CPaintToObjects::MakeBrush(const SBrush& brush, double opacity, const qv_matrix& matrix,
                                       const qv_rect& bounds)
{
    const auto make = [&]() -> CBaseBrush* {
        switch (brush.kind) {
        case BrushKind::Solid: opacity *= std::min(brush.color.alpha, 1.f); return &MakeSolid(brush.color);
        case BrushKind::Linear:
        case BrushKind::Radial:
            if (CBaseBrush* gradient = MakeGradient(brush, matrix, bounds)) return gradient;
            opacity *= std::min(brush.stops.back().color.alpha, 1.f);
            return &MakeSolid(brush.stops.back().color);
        case BrushKind::Image: return MakeImage(brush, brush.matrix * matrix);
        case BrushKind::Visual: return MakePattern(brush, brush.matrix * matrix);
        }
        return nullptr;
    };
    CBaseBrush* made = make();
    if (made) made->GetInterface().SetOpacity(std::clamp(opacity * brush.opacity, 0.0, 1.0));
    return made;
}

CBaseBrush& CPaintToObjects::MakeSolid(const SColor& color)
{
    Content::CSolidBrush& brush = Content::CSolidBrush::Create(target_, color.ToRGB());
    if (PDF::IObject* space = reading_.parts.GetProfileSpace(color))
        brush.SetOriginalColor({Content::CStoredColor(color.value, target_.GetHeap()), space, nullptr});
    return brush;
}

CBaseBrush* CPaintToObjects::MakeGradient(const SBrush& brush, const qv_matrix& matrix, const qv_rect& bounds)
{
    const std::optional<SPlacedGradient> placed = PlaceGradient(brush, bounds);
    if (!placed) return nullptr;
    Content::CColorStops& stops = Content::CColorStops::Create(target_);
    for (const PDF::GradientColorStop& stop : placed->stops)
        stops.AddStop(std::clamp(stop.position, 0.f, 1.f),
                      CColorValue(ColorKind::RGB, {stop.rgb[0], stop.rgb[1], stop.rgb[2]}), stop.alpha);
    const auto finish = [&](Content::IGradientBrush& made) {
        made.SetColorStops(stops);
        made.SetMatrix(placed->matrix * matrix);
    };
    if (placed->is_radial) {
        auto& made = *target_.GetHeap().New<Content::CRadialGradientBrush>(target_);
        made.SetFirstCircle({placed->first.center, placed->first.radius});
        made.SetSecondCircle({placed->last.center, placed->last.radius});
        finish(made);
        return &made;
    }
    auto& made = *target_.GetHeap().New<Content::CLinearGradientBrush>(target_);
    made.SetStartPoint(placed->first.center);
    made.SetEndPoint(placed->last.center);
    finish(made);
    return &made;
}

static Content::TileMode GetTileMode(TileMode mode)
{
    switch (mode) {
    case TileMode::None: break;
    case TileMode::Tile: return Content::TileMode::Tile;
    case TileMode::FlipX: return Content::TileMode::FlipX;
    case TileMode::FlipY: return Content::TileMode::FlipY;
    case TileMode::FlipXY: return Content::TileMode::FlipXY;
    }
    return Content::TileMode::None;
}

CBaseBrush* CPaintToObjects::MakeImage(const SBrush& brush, const qv_matrix& matrix)
{
    const ISmartPtr<Content::ISharedBitmap> picture = reading_.parts.LoadPicture({brush.image, brush.profile});
    if (!picture) return nullptr;
    const qv_size units = scope_.GetResources().FindImage(brush.image)->GetSize();
    if (!(units.width > 0 && units.height > 0)) return nullptr;
    Content::CImageBrush& made = *target_.GetHeap().New<Content::CImageBrush>(target_);
    made.SetSharedBitmap(picture);
    // Shared pictures count pixels.
    qv_rect part = brush.viewbox;
    part.Scale(picture->GetWidth() / units.width, picture->GetHeight() / units.height);
    made.SetViewbox(part);
    made.SetViewport(brush.viewport);
    made.SetTileMode(GetTileMode(brush.tile_mode));
    made.SetMatrix(matrix);
    return &made;
}

CBaseBrush* CPaintToObjects::MakePattern(const SBrush& brush, const qv_matrix& matrix)
{
    const ISmartPtr<CRichContent> visual = GetVisual(brush);
    if (!visual) return nullptr;
    const qv_rect& box = brush.viewbox;
    const bool flips_x = brush.tile_mode == TileMode::FlipX || brush.tile_mode == TileMode::FlipXY;
    const bool flips_y = brush.tile_mode == TileMode::FlipY || brush.tile_mode == TileMode::FlipXY;
    const qv_rect cell(box.x, box.y, box.width * (flips_x ? 2 : 1), box.height * (flips_y ? 2 : 1));
    // Patterns only repeat: a cell that is to be turned round has its mirror images beside it.
    const ISmartPtr<CRichContent> content =
        !flips_x && !flips_y ? visual : CVisualBrushProvider::Create(reading_, cell, [&](CRichContent& whole) {
            for (const bool is_mirrored_y : {false, true}) {
                for (const bool is_mirrored_x : {false, true}) {
                    if ((is_mirrored_x && !flips_x) || (is_mirrored_y && !flips_y)) continue;
                    auto& copy = whole.GetCollection().Append<Content::CRichComposite>();
                    copy.SetPaint({.content = visual});
                    copy.InitMatrix(qv_matrix::ScalingAt({box.GetMaxX(), box.GetMaxY()}, is_mirrored_x ? -1 : 1,
                                                         is_mirrored_y ? -1 : 1));
                }
            }
        });
    Content::CPatternBrush& made = *target_.GetHeap().New<Content::CPatternBrush>(target_);
    Content::CPatternBrush::State state;
    state.matrix = brush.GetTilePlace() * matrix;
    state.content = content;
    state.tile_size = cell.GetSize();
    state.mode = brush.tile_mode == TileMode::None ? Content::TileMode::None : Content::TileMode::Tile;
    made.SetState(state);
    return &made;
}

} // namespace QV::XPS
