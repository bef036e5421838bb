// Soft masks of the graphics state: groups whose alpha or luminosity says how opaque other things are.
#include "base/Numbers.h"
#include "graphics/pages/PageRenderer.h"
#include "pdf/content/colors/Function.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;

namespace {

std::array<std::uint8_t, 256> ReadTransfer(IObject* function)
{
    const std::unique_ptr<CPDFFunction> transfer = CPDFFunction::Create(function);
    std::array<std::uint8_t, 256> table;
    FunctionNumbers output;
    for (std::size_t value = 0; value < 256; ++value) {
        const float input = float(value) / 255;
        const bool is_changed = transfer && transfer->Evaluate({&input, 1}, output) && !output.empty();
        table[value] = is_changed ? ClampTo<std::uint8_t>(output[0] * 255 + 0.5f) : std::uint8_t(value);
    }
    return table;
}

Drawing::Color GetBackdrop(IDictionary& mask, IDictionary& group, IDOMService& service, RenderingIntent intent)
{
    PDF::Content::ColorState backdrop;
    IDictionary* attributes = group.GetDictionary("Group");
    if (IObject* space = attributes ? attributes->Get("CS") : nullptr)
        if (const ColorSpacePtr found = service.GetColorSpace(ColorSpaceFamily::Unknown, space)) backdrop.space = found;
    backdrop.count = backdrop.space->GetComponentCount();
    backdrop.space->GetInitialColor({backdrop.components, backdrop.count});
    const FunctionNumbers stated = ReadNumbers(mask.GetArray("BC"));
    std::copy_n(stated.begin(), std::min<std::size_t>(stated.size(), backdrop.count), backdrop.components);
    float rgb[3];
    backdrop.Convert(rgb, intent);
    return {rgb[0], rgb[1], rgb[2], 1};
}

bool Contains(const Drawing::PixelRect& outer, const Drawing::PixelRect& inner)
{
    return inner.IsEmpty() || inner.Intersected(outer) == inner;
}

/// The pixels that a box may touch.
Drawing::PixelRect GetPixels(qv_rect box, const qv_matrix& device)
{
    constexpr double frame = 2;
    box.Transform(device);
    return {ClampTo<std::int32_t>(std::floor(box.x - frame)), ClampTo<std::int32_t>(std::floor(box.y - frame)),
            ClampTo<std::int32_t>(std::ceil(box.GetMaxX() + frame)),
            ClampTo<std::int32_t>(std::ceil(box.GetMaxY() + frame))};
}

} // namespace

Drawing::BrushPtr CContentPainter::GetSoftMask(const GraphicsState& state, const qv_rect& bounds)
{
    constexpr std::size_t most = 8;
    const Drawing::PixelRect visible = GetPixels(bounds, target_.GetScale()).Intersected(target_.GetClipBox());
    const auto known = std::find_if(soft_masks_.begin(), soft_masks_.end(), [&](const SoftMask& mask) {
        return mask.dictionary == state.soft_mask && mask.matrix == state.soft_mask_matrix;
    });
    if (known != soft_masks_.end()) {
        if (Contains(known->area, visible)) return known->brush;
        // It serves several objects: the next one should find it, too.
        const Drawing::PixelSize size = target_.GetPixelSize();
        known->area = {0, 0, size.width, size.height};
        MakeSoftMask(*known, state.intent);
        return known->brush;
    }
    if (soft_masks_.size() == most) soft_masks_.erase(soft_masks_.begin());
    SoftMask& mask = soft_masks_.emplace_back();
    mask = {state.soft_mask, state.soft_mask_matrix, visible, nullptr};
    MakeSoftMask(mask, state.intent);
    return mask.brush;
}

/// None for a mask that can't be drawn: it hides nothing.
void CContentPainter::MakeSoftMask(SoftMask& mask, RenderingIntent intent)
{
    mask.brush = nullptr;
    IStreamObject* group = mask.dictionary->GetStream("G");
    if (!group || !CanEnter(*group)) return;
    MaskContent content;
    content.matrix = mask.matrix * matrix_ * target_.GetScale();
    content.by_luminosity = mask.dictionary->GetNameValue("S") != "Alpha";
    content.transfer = ReadTransfer(mask.dictionary->Get("TR"));
    if (content.by_luminosity) content.backdrop = GetBackdrop(*mask.dictionary, *group, service_, intent);
    if (IArray* box = group->GetArray("BBox"))
        content.reach = GetPixels(ArrayToRect(box), ArrayToMatrix(group->GetArray("Matrix")) * content.matrix);
    mask.brush = MakeMaskBrush(target_, mask.area, content, [&](Drawing::Target& target, const qv_matrix& matrix) {
        DrawNested(target, matrix, {}, [&](CPageRenderer& renderer) { renderer.StartForm(*group); });
    });
}

} // namespace QV::Graphics
