// Colours, patterns, shadings and soft masks as brushes.
#include "base/Guards.h"
#include "base/Numbers.h"
#include "graphics/Limits.h"
#include "graphics/PageRenderer.h"
#include "pdf/content/Function.h"
#include "pdf/content/Shading.h"
#include "pdf/core/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;

namespace {

thread_local std::uint32_t nested_renderers = 0;

Drawing::Color ToColor(const PDF::Content::ColorState& color, RenderingIntent intent)
{
    float rgb[3];
    color.Convert(rgb, intent);
    return {rgb[0], rgb[1], rgb[2], 1};
}

} // namespace

Drawing::BrushPtr CPageRenderer::MakePaintBrush(const PDF::Content::ColorState& color, float alpha)
{
    if (color.space && color.space->GetFamily() == ColorSpaceFamily::Pattern) return MakePatternBrush(color, alpha);
    const Drawing::BrushPtr brush = Drawing::Brush::CreateSolid(ToColor(color, GetState().intent));
    brush->SetOpacity(alpha);
    return brush;
}

Drawing::BrushPtr CPageRenderer::MakePatternBrush(const PDF::Content::ColorState& color, float alpha)
{
    if (!color.pattern) return nullptr;
    const qv_matrix matrix = ArrayToMatrix(color.pattern->GetArray("Matrix")) * pattern_bases_.back();
    Drawing::BrushPtr brush;
    if (IStreamObject* cell = As<IStreamObject>(color.pattern)) {
        brush = MakeTilingBrush(*cell, color);
    } else if (IDictionary* shading = AsDictionary(color.pattern->Get("Shading"))) {
        brush = MakeShadingBrush(*shading, matrix);
    }
    if (!brush) return nullptr;
    // The brush counts in the target's units, but what it fills is drawn under user space.
    qv_matrix user = target_.GetTransform();
    if (!user.Invert()) return nullptr;
    brush->SetTransform(brush->GetTransform() * user);
    brush->SetOpacity(brush->GetOpacity() * alpha);
    return brush;
}

Drawing::BrushPtr CPageRenderer::MakeTilingBrush(IStreamObject& pattern, const PDF::Content::ColorState& color)
{
    const qv_rect box = ArrayToRect(pattern.GetArray("BBox"));
    double step_x = std::fabs(pattern.GetNumber("XStep", 0)), step_y = std::fabs(pattern.GetNumber("YStep", 0));
    if (step_x == 0 || step_y == 0 || box.IsEmpty() || nested_renderers >= Limits::NestedRenderers ||
        walker_.IsEntered(pattern))
        return nullptr;
    const qv_matrix matrix = ArrayToMatrix(pattern.GetArray("Matrix")) * pattern_bases_.back();
    const qv_point scale = (matrix * target_.GetScale()).GetScaleFactors();
    // Steps far beyond the cell would make a picture of nothing.
    const auto count_pixels = [](double length) {
        return std::int32_t(std::clamp(std::round(length), 1.0, double(Limits::PatternSide)));
    };
    const Drawing::PixelSize size{count_pixels(step_x * scale.x), count_pixels(step_y * scale.y)};
    const ISmartPtr<Drawing::Bitmap> cell = Drawing::Bitmap::Create(size);
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(cell);

    PDF::Content::GraphicsState initial;
    if (pattern.GetNumber("PaintType", 1) == 2 && color.space->GetAlternate()) {
        initial.fill_color = color;
        initial.fill_color.space = ColorSpacePtr(color.space->GetAlternate());
        initial.fill_color.pattern = nullptr;
        initial.stroke_color = initial.fill_color;
        initial.are_colors_locked = true;
    }
    const CDepthGuard guard(nested_renderers, Limits::NestedRenderers + 1);
    const qv_matrix to_cell =
        qv_matrix::Translation(-box.x, -box.y) * qv_matrix::Scaling(size.width / step_x, size.height / step_y);
    // What the box has beyond one step reaches into the next cells.
    const std::int32_t across = std::int32_t(std::clamp(std::ceil(box.width / step_x - 0.001), 1.0, 5.0));
    const std::int32_t along = std::int32_t(std::clamp(std::ceil(box.height / step_y - 0.001), 1.0, 5.0));
    for (std::int32_t y = along; y-- > 0;) {
        for (std::int32_t x = across; x-- > 0;) {
            const qv_matrix shifted = qv_matrix::Translation(-x * step_x, -y * step_y) * to_cell;
            target->SetTransform(shifted);
            const Drawing::ClipGuard clip(*target, *Drawing::Geometry::CreateRectangle(box));
            CPageRenderer renderer(*target, service_, shifted, initial, options_);
            renderer.StartContent(pattern, pattern.GetDictionary("Resources"));
            renderer.RenderNextBlock();
        }
    }
    const Drawing::BrushPtr brush =
        Drawing::Brush::CreateBitmap(cell, Drawing::Extend::Wrap, Drawing::Extend::Wrap, Drawing::Sampling::Linear);
    brush->SetTransform(to_cell.GetInverse() * matrix);
    return brush;
}

Drawing::BrushPtr CPageRenderer::MakeShadingBrush(IDictionary& shading, const qv_matrix& matrix)
{
    const ColorSpacePtr space = service_.GetColorSpace(ColorSpaceFamily::DeviceGray, shading.Get("ColorSpace"));
    const FunctionNumbers coords = ReadNumbers(shading.GetArray("Coords"));
    const std::int32_t type = std::int32_t(shading.GetNumber("ShadingType", 0));
    if (!space || (type != 2 && type != 3) || coords.size() < (type == 2 ? 4u : 6u)) return nullptr;
    std::vector<Drawing::GradientStop> stops;
    for (const GradientColorStop& stop : ReadShadingColorStops(shading, *space, GetState().intent, 64))
        stops.push_back({stop.position, {stop.rgb[0], stop.rgb[1], stop.rgb[2], 1}});
    if (stops.empty()) return nullptr;
    const Drawing::BrushPtr brush =
        type == 2 ? Drawing::Brush::CreateLinear({coords[0], coords[1]}, {coords[2], coords[3]}, std::move(stops),
                                                 Drawing::Extend::Clamp)
                  : Drawing::Brush::CreateRadial({coords[0], coords[1]}, coords[2], {coords[3], coords[4]}, coords[5],
                                                 std::move(stops), Drawing::Extend::Clamp);
    IArray* extend = shading.GetArray("Extend");
    const auto extends = [&](std::uint32_t index) {
        const IBoolean* value = extend && index < extend->GetCount() ? extend->GetBoolean(index) : nullptr;
        return value && value->GetValue();
    };
    brush->SetExtends(extends(0), extends(1));
    brush->SetTransform(matrix);
    return brush;
}

void CPageRenderer::PaintShading(IDictionary& shading)
{
    if (!IsVisible()) return;
    const Drawing::BrushPtr brush = MakeShadingBrush(shading, GetMatrix());
    if (!brush) return;
    brush->SetOpacity(GetState().fill_alpha);
    // Everything that the clip leaves, or the shading's own box.
    target_.SetTransform({});
    const Drawing::PixelRect open = target_.GetClipBox();
    qv_rect area(open.left, open.top, open.GetWidth(), open.GetHeight());
    area.Transform(target_.GetScale().GetInverse());
    Drawing::GeometryPtr shape = Drawing::Geometry::CreateRectangle(area);
    if (IArray* box = shading.GetArray("BBox"))
        shape = Drawing::Geometry::CreateRectangle(ArrayToRect(box))->Transformed(GetMatrix());
    const CObjectLayer layer(*this, area);
    target_.FillGeometry(*shape, *brush);
}

Drawing::BrushPtr CPageRenderer::GetSoftMask()
{
    const GraphicsState& state = GetState();
    if (soft_mask_.dictionary != state.soft_mask || !(soft_mask_.matrix == state.soft_mask_matrix))
        soft_mask_ = {state.soft_mask, state.soft_mask_matrix,
                      MakeSoftMask(*state.soft_mask, state.soft_mask_matrix * matrix_)};
    return soft_mask_.brush;
}

/// Alpha or luminosity of a group, as the alpha of a picture of the whole target.
Drawing::BrushPtr CPageRenderer::MakeSoftMask(IDictionary& mask, const qv_matrix& matrix)
{
    IStreamObject* group = mask.GetStream("G");
    if (!group || nested_renderers >= Limits::NestedRenderers || walker_.IsEntered(*group)) return nullptr;
    const CDepthGuard guard(nested_renderers, Limits::NestedRenderers + 1);
    const Drawing::PixelSize size = target_.GetPixelSize();
    const ISmartPtr<Drawing::Bitmap> picture = Drawing::Bitmap::Create(size);
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(picture);
    const bool is_luminosity = mask.GetNameValue("S") != "Alpha";
    if (is_luminosity) {
        PDF::Content::ColorState backdrop;
        IDictionary* attributes = group->GetDictionary("Group");
        if (IObject* space = attributes ? attributes->Get("CS") : nullptr)
            if (const ColorSpacePtr found = service_.GetColorSpace(ColorSpaceFamily::Unknown, space))
                backdrop.space = found;
        backdrop.count = backdrop.space->GetComponentCount();
        backdrop.space->GetInitialColor({backdrop.components, backdrop.count});
        const FunctionNumbers stated = ReadNumbers(mask.GetArray("BC"));
        std::copy_n(stated.begin(), std::min<std::size_t>(stated.size(), backdrop.count), backdrop.components);
        target->Clear(ToColor(backdrop, GetState().intent));
    }
    // Pixels of the mask are pixels of the target.
    target->SetTransform({});
    const qv_matrix device = matrix * target_.GetScale();
    PDF::Content::GraphicsState initial;
    CPageRenderer renderer(*target, service_, device, initial, options_);
    renderer.StartForm(*group);
    renderer.RenderNextBlock();

    const std::unique_ptr<CPDFFunction> transfer = CPDFFunction::Create(mask.Get("TR"));
    std::uint8_t table[256];
    FunctionNumbers output;
    for (std::size_t value = 0; value < 256; ++value) {
        const float input = float(value) / 255;
        const bool is_changed = transfer && transfer->Evaluate({&input, 1}, output) && !output.empty();
        table[value] = is_changed ? ClampTo<std::uint8_t>(output[0] * 255 + 0.5f) : std::uint8_t(value);
    }
    for (std::int32_t y = 0; y < size.height; ++y) {
        Drawing::Pixel* pixels = picture->GetPixels(y);
        for (std::int32_t x = 0; x < size.width; ++x) {
            const Drawing::Pixel pixel = pixels[x];
            const std::uint32_t grey =
                (30 * (pixel >> 16 & 255) + 59 * (pixel >> 8 & 255) + 11 * (pixel & 255) + 50) / 100;
            pixels[x] = Drawing::Pixel(table[is_luminosity ? grey : pixel >> 24]) << 24;
        }
    }
    const Drawing::BrushPtr brush = Drawing::Brush::CreateBitmap(picture, Drawing::Extend::Clamp,
                                                                 Drawing::Extend::Clamp, Drawing::Sampling::Nearest);
    brush->SetTransform(target_.GetScale().GetInverse());
    return brush;
}

} // namespace QV::Graphics
