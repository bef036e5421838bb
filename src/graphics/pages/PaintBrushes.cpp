#include "graphics/pages/PaintBrushes.h"

#include "graphics/pages/CoveringPicture.h"
#include "pdf/content/colors/Function.h"
#include "pdf/content/colors/Shading.h"
#include "pdf/content/colors/ShadingPicture.h"
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;
using PDF::Content::ColorState;

static Drawing::Color ToColor(const ColorState& color, RenderingIntent intent)
{
    float rgb[3];
    color.Convert(rgb, intent);
    return {rgb[0], rgb[1], rgb[2], 1};
}

static bool AreEqual(const ColorState& a, const ColorState& b)
{
    return a.pattern == b.pattern && a.space == b.space &&
           std::equal(a.components, a.components + a.count, b.components, b.components + b.count);
}

Drawing::BrushPtr CPaintBrushes::MakeBrush(const GraphicsState& state, const ColorState& color, float alpha)
{
    SolidPaint& last = last_solid_;
    if (last.brush && last.alpha == alpha && last.intent == state.intent && AreEqual(last.color, color))
        return last.brush;
    if (color.space && color.space->LeavesNoMarks()) return nullptr;
    if (color.space && color.space->GetFamily() == ColorSpaceFamily::Pattern)
        return MakePatternBrush(state, color, alpha);
    const Drawing::BrushPtr brush = Drawing::Brush::CreateSolid(ToColor(color, state.intent));
    brush->SetOpacity(alpha);
    last = {color, state.intent, alpha, brush};
    return brush;
}

qv_matrix CPaintBrushes::GetPatternMatrix(const ColorState& color) const
{
    const CObjectPaint* own = CObjectPaint::Find(color);
    return (own ? own->matrix : ArrayToMatrix(color.pattern->GetArray("Matrix"))) * pattern_bases_.back();
}

Drawing::BrushPtr CPaintBrushes::MakePattern(const GraphicsState& state, const ColorState& color,
                                             const qv_matrix& matrix)
{
    const CObjectPaint* own = CObjectPaint::Find(color);
    if (own && own->brush) {
        own->brush->SetTransform(matrix);
        return own->brush;
    }
    if (own && own->shading) return MakeShadingBrush(state, *own->shading, matrix, false);
    const CellGrid cells = ReadCells(color, matrix);
    if (cells.IsPainted()) return CanDrawCells(color) ? MakeCellBrush(target_, cells, MakeCellContent(color)) : nullptr;
    IDictionary* shading = color.pattern ? AsDictionary(color.pattern->Get("Shading")) : nullptr;
    return shading ? MakeShadingBrush(state, *shading, matrix, true) : nullptr;
}

Drawing::BrushPtr CPaintBrushes::MakePatternBrush(const GraphicsState& state, const ColorState& color, float alpha)
{
    constexpr std::size_t most = 32;
    if (!color.pattern && !CObjectPaint::Find(color)) return nullptr;
    const qv_matrix matrix = GetPatternMatrix(color);
    const auto is_same = [&](const Pattern& pattern) {
        return pattern.matrix == matrix && AreEqual(pattern.color, color);
    };
    auto known = std::find_if(patterns_.begin(), patterns_.end(), is_same);
    if (known == patterns_.end()) {
        const Drawing::BrushPtr brush = MakePattern(state, color, matrix);
        if (patterns_.size() == most) patterns_.erase(patterns_.begin());
        patterns_.push_back({color, matrix, brush, brush ? brush->GetTransform() : qv_matrix()});
        known = patterns_.end() - 1;
    }
    // The brush counts in the target's units, but what it fills is drawn under user space.
    qv_matrix user = target_.GetTransform();
    if (!known->brush || !user.Invert()) return nullptr;
    known->brush->SetTransform(known->transform * user);
    known->brush->SetOpacity(alpha);
    return known->brush;
}

const std::vector<Drawing::GradientStop>& CPaintBrushes::GetStops(IDictionary& shading, const ColorSpacePtr& space,
                                                                  RenderingIntent intent)
{
    Gradient& last = last_gradient_;
    if (last.shading == &shading && last.space == space && last.intent == intent) return last.stops;
    last = {&shading, space, intent, {}};
    for (const GradientColorStop& stop : ReadShadingColorStops(shading, *space, intent, 64))
        last.stops.push_back({stop.position, {stop.rgb[0], stop.rgb[1], stop.rgb[2], 1}});
    return last.stops;
}

/// Where a gradient isn't extended the background shows.
static void AddBackground(std::vector<Drawing::GradientStop>& stops, const Drawing::Color& background, bool at_start,
                          bool at_end)
{
    constexpr float edge = 0.0005f;
    if (at_start) {
        stops.front().position = std::max(stops.front().position, edge);
        stops.insert(stops.begin(), {0, background});
    }
    if (at_end) {
        stops.back().position = std::min(stops.back().position, 1 - edge);
        stops.push_back({1, background});
    }
}

Drawing::BrushPtr CPaintBrushes::MakeShadingBrush(const GraphicsState& state, IDictionary& shading,
                                                  const qv_matrix& matrix, bool shows_background)
{
    const ColorSpacePtr space =
        state.device_spaces
            ? state.device_spaces->Get(context_.GetService(), shading.Get("ColorSpace"))
            : context_.GetService().GetColorSpace(ColorSpaceFamily::DeviceGray, shading.Get("ColorSpace"));
    const FunctionNumbers coords = ReadNumbers(shading.GetArray("Coords"));
    const std::int32_t type = std::int32_t(shading.GetNumber("ShadingType", 0));
    if (!space || space->LeavesNoMarks()) return nullptr;
    if (IsDrawnShading(type)) return DrawShadingBrush(state, shading, *space, matrix, shows_background);
    if ((type != 2 && type != 3) || coords.size() < (type == 2 ? 4u : 6u)) return nullptr;
    std::vector<Drawing::GradientStop> stops = GetStops(shading, space, state.intent);
    if (stops.empty()) return nullptr;
    IArray* extend = shading.GetArray("Extend");
    const auto extends = [&](std::uint32_t index) {
        const IBoolean* value = extend && index < extend->GetCount() ? extend->GetBoolean(index) : nullptr;
        return value && value->GetValue();
    };
    bool extends_start = extends(0), extends_end = extends(1);
    const FunctionNumbers background = ReadNumbers(shading.GetArray("Background"));
    std::optional<Drawing::Color> behind;
    if (shows_background && !background.empty()) {
        float rgb[3];
        space->Convert(background, rgb, state.intent);
        behind = {rgb[0], rgb[1], rgb[2], 1};
    }
    // An axis without length has no sides.
    if (type == 2 && coords[0] == coords[2] && coords[1] == coords[3])
        return behind ? Drawing::Brush::CreateSolid(*behind) : nullptr;
    if (type == 2 && behind) {
        AddBackground(stops, *behind, !extends_start, !extends_end);
        extends_start = extends_end = true;
    }
    const Drawing::BrushPtr brush =
        type == 2 ? Drawing::Brush::CreateLinear({coords[0], coords[1]}, {coords[2], coords[3]}, std::move(stops),
                                                 Drawing::Extend::Clamp)
                  : Drawing::Brush::CreateRadial({coords[0], coords[1]}, coords[2], {coords[3], coords[4]}, coords[5],
                                                 std::move(stops), Drawing::Extend::Clamp);
    brush->SetExtends(extends_start, extends_end);
    brush->SetTransform(matrix);
    // Circles beside each other leave a part of the plane out, however far they are extended.
    return type == 3 && behind ? PutBefore(*behind, *brush) : brush;
}

/// As a picture of the page, since brushes have no background.
Drawing::BrushPtr CPaintBrushes::PutBefore(const Drawing::Color& background, const Drawing::Brush& brush)
{
    const Drawing::PixelSize size = target_.GetPixelSize();
    CCoveringPicture picture(target_, {0, 0, size.width, size.height}, Limits::MeshSide);
    picture.GetTarget().Clear(background);
    picture.Draw(
        [&](Drawing::Target& bitmap, const qv_matrix& matrix) {
            qv_rect page(0, 0, size.width, size.height);
            page.Transform(target_.GetScale().GetInverse());
            bitmap.SetTransform(matrix);
            bitmap.FillGeometry(*Drawing::Geometry::CreateRectangle(page), brush);
        },
        target_.GetScale());
    return picture.MakeBrush();
}

Drawing::BrushPtr CPaintBrushes::DrawShadingBrush(const GraphicsState& state, IDictionary& shading,
                                                  const ICSTransformer& space, const qv_matrix& matrix, bool is_pattern)
{
    const qv_matrix to_pixels = matrix * target_.GetScale();
    // Patterns are kept for shapes elsewhere.
    const Drawing::PixelSize all = target_.GetPixelSize();
    Drawing::PixelRect area = is_pattern ? Drawing::PixelRect{0, 0, all.width, all.height} : target_.GetClipBox();
    const FunctionNumbers background = ReadNumbers(shading.GetArray("Background"));
    const bool shows_background = is_pattern && !background.empty();
    if (!shows_background) area = area.Intersected(GetPixels(GetShadingBounds(shading, space), to_pixels));
    if (area.IsEmpty()) return nullptr;
    const bool is_function = shading.GetNumber("ShadingType", 0) == 1;
    CCoveringPicture picture(target_, area, is_function ? Limits::FunctionSide : Limits::MeshSide);
    if (shows_background) {
        float rgb[3] = {};
        space.Convert(background, rgb, state.intent);
        picture.GetTarget().Clear({rgb[0], rgb[1], rgb[2], 1});
    }
    CStepBudget pixels(Limits::ShadingPixels);
    DrawShading(shading, space, state.intent, to_pixels * picture.GetMatrix(), !shows_background, picture.GetBitmap(),
                pixels);
    const std::uint64_t painted = Limits::ShadingPixels - pixels.GetLeft();
    if (!PDF::Content::CContentWalker::TakeRunningSteps(painted / Limits::ShadingPixelsOfStep)) return nullptr;
    return picture.MakeBrush();
}

Drawing::GeometryPtr GetShadingArea(IDictionary& shading, bool is_pattern)
{
    if (IArray* box = shading.GetArray("BBox")) return Drawing::Geometry::CreateRectangle(ArrayToRect(box));
    if (shading.GetNumber("ShadingType", 0) != 1 || (is_pattern && shading.GetArray("Background"))) return nullptr;
    const FunctionNumbers domain = ReadNumbers(shading.GetArray("Domain"));
    const qv_rect area = domain.size() < 4
                             ? qv_rect(0, 0, 1, 1)
                             : qv_rect(domain[0], domain[2], domain[1] - domain[0], domain[3] - domain[2]);
    return Drawing::Geometry::CreateRectangle(area)->Transformed(ArrayToMatrix(shading.GetArray("Matrix")));
}

CPatternArea::CPatternArea(Drawing::Target& target, const CPaintBrushes& brushes, const ColorState& color)
{
    const CObjectPaint* own = CObjectPaint::Find(color);
    IDictionary* shading = own ? own->shading : nullptr;
    if (color.pattern && !As<IStreamObject>(color.pattern)) shading = AsDictionary(color.pattern->Get("Shading"));
    const Drawing::GeometryPtr area = shading ? GetShadingArea(*shading, color.pattern != nullptr) : nullptr;
    if (!area) return;
    const qv_matrix user = target.GetTransform();
    target.SetTransform(brushes.GetPatternMatrix(color));
    clip_.emplace(target, *area);
    target.SetTransform(user);
}

} // namespace QV::Graphics
