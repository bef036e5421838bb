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

/// Inks say by their numbers how light they are.
ColorSpacePtr GetGroupSpace(IStreamObject* group, IDOMService& service)
{
    IDictionary* attributes = group ? group->GetDictionary("Group") : nullptr;
    IObject* space = attributes ? attributes->Get("CS") : nullptr;
    const ColorSpacePtr found = space ? service.GetColorSpace(ColorSpaceFamily::Unknown, space) : nullptr;
    if (!found) return GetDeviceColorSpace(ColorSpaceFamily::DeviceGray);
    return found->GetComponentCount() == 4 ? GetPlainInkSpace() : found;
}

/// Black, and thus no light, unless the mask says otherwise.
Drawing::Color ReadBackdrop(IDictionary& mask, const ICSTransformer& space, RenderingIntent intent)
{
    const FunctionNumbers stated = ReadNumbers(mask.GetArray("BC"));
    if (stated.empty()) return {0, 0, 0, 1};
    float rgb[3] = {};
    space.Convert(stated, rgb, intent);
    return {rgb[0], rgb[1], rgb[2], 1};
}

bool Contains(const Drawing::PixelRect& outer, const Drawing::PixelRect& inner)
{
    return inner.IsEmpty() || inner.Intersected(outer) == inner;
}

} // namespace

Drawing::BrushPtr CPaintBrushes::GetSoftMask(const GraphicsState& state, const qv_rect& bounds)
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

void CPaintBrushes::SetMaskContent(const IDictionary& mask, const qv_rect& box, DrawMask draw)
{
    mask_drawings_.insert_or_assign(&mask, MaskDrawing{box, std::move(draw)});
}

/// None for a mask that can't be drawn: it hides nothing.
void CPaintBrushes::MakeSoftMask(SoftMask& mask, RenderingIntent intent)
{
    mask.brush = nullptr;
    IStreamObject* group = mask.dictionary->GetStream("G");
    const auto drawing = mask_drawings_.find(mask.dictionary);
    const bool is_drawn = drawing != mask_drawings_.end();
    if (!group && !is_drawn) return;
    // Some files name a picture, which is no group.
    if (group && group->GetNameValue("Subtype") == "Image") return;
    if (group ? !context_.CanEnter(*group) : !context_.CanGoDeeper()) return;
    MaskContent content;
    GraphicsState initial;
    content.matrix = mask.matrix * context_.GetMatrix() * target_.GetScale();
    content.by_luminosity = mask.dictionary->GetNameValue("S") != "Alpha";
    content.transfer = ReadTransfer(mask.dictionary->Get("TR"));
    if (content.by_luminosity) {
        const ColorSpacePtr space = GetGroupSpace(group, context_.GetService());
        content.backdrop = ReadBackdrop(*mask.dictionary, *space, intent);
        if (space == GetPlainInkSpace())
            initial.device_spaces = std::make_shared<const DeviceSpaces>(DeviceSpaces{nullptr, nullptr, space});
    }
    if (is_drawn) {
        content.reach = GetPixels(drawing->second.box, content.matrix);
        mask.brush = MakeMaskBrush(target_, mask.area, content, [&](Drawing::Target& target, const qv_matrix& matrix) {
            drawing->second.draw(target, matrix, initial);
        });
        return;
    }
    if (IArray* box = group->GetArray("BBox"))
        content.reach = GetPixels(ArrayToRect(box), ArrayToMatrix(group->GetArray("Matrix")) * content.matrix);
    mask.brush = MakeMaskBrush(target_, mask.area, content, [&](Drawing::Target& target, const qv_matrix& matrix) {
        context_.DrawNested(target, matrix, initial, [&](CPageRenderer& renderer) { renderer.StartForm(*group); });
    });
}

} // namespace QV::Graphics
