// Soft masks: groups whose alpha or luminosity says how opaque other things are.
#include "base/Numbers.h"
#include "base/PixelFormat.h"
#include "graphics/pages/PageRenderer.h"
#include "pdf/content/colors/Function.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;

namespace {

/// What the mask makes of each alpha or luminosity.
class CTransferTable {
public:
    explicit CTransferTable(IObject* function)
    {
        const std::unique_ptr<CPDFFunction> transfer = CPDFFunction::Create(function);
        FunctionNumbers output;
        for (std::size_t value = 0; value < 256; ++value) {
            const float input = float(value) / 255;
            const bool is_changed = transfer && transfer->Evaluate({&input, 1}, output) && !output.empty();
            table_[value] = is_changed ? ClampTo<std::uint8_t>(output[0] * 255 + 0.5f) : std::uint8_t(value);
        }
    }
    std::uint8_t operator[](std::uint32_t value) const { return table_[value]; }

private:
    std::uint8_t table_[256];
};

std::uint32_t GetLuminosity(Drawing::Pixel pixel)
{
    return GetGrey(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255);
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

Drawing::BrushPtr CPageRenderer::GetSoftMask(const qv_rect& bounds)
{
    constexpr std::size_t most = 8;
    const GraphicsState& state = GetState();
    const Drawing::PixelRect visible = GetPixels(bounds, target_.GetScale()).Intersected(target_.GetClipBox());
    const auto known = std::find_if(soft_masks_.begin(), soft_masks_.end(), [&](const SoftMask& mask) {
        return mask.dictionary == state.soft_mask && mask.matrix == state.soft_mask_matrix;
    });
    if (known != soft_masks_.end()) {
        if (Contains(known->area, visible)) return known->brush;
        // It serves several objects: the next one should find it, too.
        const Drawing::PixelSize size = target_.GetPixelSize();
        known->area = {0, 0, size.width, size.height};
        MakeSoftMask(*known);
        return known->brush;
    }
    if (soft_masks_.size() == most) soft_masks_.erase(soft_masks_.begin());
    SoftMask& mask = soft_masks_.emplace_back();
    mask = {state.soft_mask, state.soft_mask_matrix, visible, nullptr};
    MakeSoftMask(mask);
    return mask.brush;
}

/// A brush whose alpha is the mask, in the target's units. None for a mask that can't be drawn: it hides nothing.
void CPageRenderer::MakeSoftMask(SoftMask& mask)
{
    mask.brush = nullptr;
    IStreamObject* group = mask.dictionary->GetStream("G");
    if (!group || !CanEnter(*group)) return;
    const bool is_luminosity = mask.dictionary->GetNameValue("S") != "Alpha";
    const CTransferTable transfer(mask.dictionary->Get("TR"));
    const Drawing::Color backdrop =
        is_luminosity ? GetBackdrop(*mask.dictionary, *group, service_, GetState().intent) : Drawing::Color{0, 0, 0, 0};

    // Outside of the group's box the mask has one value, mostly 0.
    const qv_matrix device = mask.matrix * matrix_ * target_.GetScale();
    Drawing::PixelRect area = mask.area;
    IArray* box = group->GetArray("BBox");
    if (box && !transfer[is_luminosity ? GetLuminosity(backdrop.ToPixel()) : 0])
        area = area.Intersected(GetPixels(ArrayToRect(box), ArrayToMatrix(group->GetArray("Matrix")) * device));
    if (area.IsEmpty()) {
        mask.brush = Drawing::Brush::CreateSolid({0, 0, 0, 0});
        return;
    }
    const Drawing::PixelSize size{std::min(area.GetWidth(), Limits::MaskSide),
                                  std::min(area.GetHeight(), Limits::MaskSide)};
    const qv_matrix to_picture =
        qv_matrix::Translation(-area.left, -area.top) *
        qv_matrix::Scaling(double(size.width) / area.GetWidth(), double(size.height) / area.GetHeight());
    const ISmartPtr<Drawing::Bitmap> picture = Drawing::Bitmap::Create(size);
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(picture);
    target->GetState().is_text_aliased = target_.GetState().is_text_aliased;
    if (is_luminosity) target->Clear(backdrop);
    CPageRenderer renderer(*target, service_, device * to_picture, {}, GetNestedOptions());
    renderer.StartForm(*group);
    RunNested(renderer);

    for (std::int32_t y = 0; y < size.height; ++y) {
        Drawing::Pixel* pixels = picture->GetPixels(y);
        for (std::int32_t x = 0; x < size.width; ++x) {
            const std::uint32_t value = is_luminosity ? GetLuminosity(pixels[x]) : pixels[x] >> 24;
            pixels[x] = Drawing::Pixel(transfer[value]) << 24;
        }
    }
    const bool is_exact = size.width == area.GetWidth() && size.height == area.GetHeight();
    mask.brush = Drawing::Brush::CreateBitmap(picture, Drawing::Extend::None, Drawing::Extend::None,
                                              is_exact ? Drawing::Sampling::Nearest : Drawing::Sampling::Linear);
    mask.brush->SetTransform(to_picture.GetInverse() * target_.GetScale().GetInverse());
}

} // namespace QV::Graphics
