/*
 * Fits annotations to the view that draws them, and makes coloured or translucent variants of
 * their icons. The placement functions only change the rectangle they are given, and leave the
 * document alone. `RecolorAppearance` describes the wanted look, asks the cache of the document's
 * service for it, and lets `ColorAnew` build a form only when none is found. The cached forms
 * carry the change stamp they had when they were kept, so one that was edited later is no longer
 * handed out.
 */
#include "pdf/annots/AnnotPlacement.h"

#include "pdf/annots/Annots.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"

#include <map>

namespace QV::PDF {

using namespace Content;

// `rect` goes both ways: the annotation's own place replaces it when there is one, else the
// caller's value is adjusted.
void AdjustAnnotMatrix(const IAnnot& annotation, const qv_matrix& view, qv_rect& rect, std::uint32_t resolution)
{
    if (const std::optional<qv_rect> own = annotation.GetRect()) rect = *own;
    AdjustRectToView(annotation.GetFlags(), view, rect, resolution);
}

void AdjustRectToView(std::uint32_t flags, const qv_matrix& view, qv_rect& rect, std::uint32_t resolution)
{
    // The upper left corner stays, whatever else changes.
    const qv_point corner = rect.GetTopLeft();
    // The length of the page's vertical unit on the device, relative to natural size, whatever the
    // turn of the view. With `d` = 3, `c` = 0 and a resolution of 144 it is 3 * 72 / 144 = 1.5.
    // The lower bound of 1 keeps a resolution of 0 from dividing by zero.
    const double zoom = std::hypot(view.c, view.d) * 72 / std::max(resolution, 1u);
    // Only enlargement is undone; in a view below natural size the annotation shrinks with the
    // page.
    if (flags & AnnotFlag::NoZoom && zoom > 1) {
        rect.width /= zoom, rect.height /= zoom;
        // The y axis points up and `y` is the lower edge, so it must follow the new height to keep
        // the top in place. With `y` 100, height 20 and zoom 2 the height becomes 10 and `y` 110;
        // the top stays at 120.
        rect.y = corner.y - rect.height;
    }
    // Turns about the same corner, which the resizing above has left where it was, so both flags
    // work together.
    if (flags & AnnotFlag::NoRotate) rect.Transform(qv_matrix().RotateAt(corner, GetPageTurn(view), true));
}

namespace {

/// The first one that isn't black.
template<class Operator>
bool ReplaceColor(CContentStream& content, std::span<const float> rgb)
{
    // Stops after one operator, so later colours in the icon stay. The cast to `Operator` is valid
    // only because the ids were compared before. False means that nothing was changed.
    for (IOperator* op : content.GetOperators()) {
        if (op->GetId() != Operator().GetId()) continue;
        auto& old = static_cast<Operator&>(*op);
        if (old.r == 0 && old.g == 0 && old.b == 0) continue;
        old.r = rgb[0], old.g = rgb[1], old.b = rgb[2];
        return true;
    }
    return false;
}

/// Pages have thousands of notes that look the same.
class CColoredIcons final : public CBaseMemObject {
public:
    // The key of the cache. The icon counts by its address, not its content, and an empty `color`
    // means the icon's own colours. The default comparison takes in each field, so a new field
    // separates looks without further code.
    struct SLook {
        const IStreamObject* icon;
        std::vector<float> color;
        double opacity;
        bool strokes;
        /// What was made for a look only is no part of the document.
        bool is_quiet;
        auto operator<=>(const SLook&) const = default;
    };
    // A form whose stamp differs from the kept one has been changed since, and counts as missing.
    // The caller then makes another, and `Keep` overwrites the old entry.
    IStreamObject* Find(const SLook& look) const
    {
        const auto found = forms_.find(look);
        const bool is_there = found != forms_.end() && found->second.first->GetChangeStamp() == found->second.second;
        return is_there ? found->second.first : nullptr;
    }
    void Keep(const SLook& look, IStreamObject& form) { forms_[look] = {&form, form.GetChangeStamp()}; }

private:
    std::map<SLook, std::pair<IStreamObject*, std::uint64_t>> forms_;
};

// Answers null for data that can't be decoded, and the icon itself when neither colour nor opacity
// changes anything. Otherwise the result is a new form, and the icon's own stream is left as it
// was.
IStreamObject* ColorAnew(IStreamObject& icon, const CColorValue& color, double opacity, bool strokes)
{
    const StreamPtr data = icon.GetDecodedData();
    if (!data) return nullptr;
    const auto content = MakeRef<CContentStream>(data, icon.GetDictionary("Resources"));
    const CColorValue rgb = color.ToRGB();
    const bool is_colored = color.GetCount() && (strokes ? ReplaceColor<Operator_RG>(*content, rgb.GetFloats())
                                                         : ReplaceColor<Operator_rg>(*content, rgb.GetFloats()));
    constexpr double opaque = 0.99;
    // An opacity from 0.99 on counts as full, so rounding in the file doesn't cause a copy. A
    // colour that found no operator to change doesn't either.
    if (!is_colored && opacity >= opaque) return &icon;

    IDOMService& service = icon.GetOwner();
    IStreamObject& copy = CreateFormXObject(service, ArrayToRect(icon.GetArray("BBox")))->GetStream();
    // Copies, since other annotations show the same icon.
    for (const std::string_view key : {"Matrix", "Resources"})
        if (IObject* value = icon.Get(key)) copy.Set(key, value->Clone(service.GetObjectStorage()));
    // Comes after the resources were cloned: setting them later would replace what the graphics
    // may have added to the copy.
    if (opacity < opaque) {
        const auto graphics = MakeRef<CPDFGraphics>(copy);
        graphics->SetOpacity(float(opacity), float(opacity));
        graphics->GetContent().MoveOperatorsTo(*content, true);
    }
    return WriteStreamData(service, content->Write(), &copy);
}

} // namespace

IStreamObject* RecolorAppearance(IStreamObject& icon, const CColorValue& color, double opacity, bool strokes)
{
    IDOMService& service = icon.GetOwner();
    CColoredIcons& known = service.GetCache<CColoredIcons>();
    CColoredIcons::SLook look{&icon, {}, opacity, strokes, service.IsEditingQuietly()};
    if (color.GetCount()) {
        // Converted first, so that the same colour given as Gray or as RGB leads to the same key.
        const CColorValue rgb = color.ToRGB();
        look.color.assign(rgb.GetFloats().begin(), rgb.GetFloats().end());
    }
    if (IStreamObject* form = known.Find(look)) return form;
    IStreamObject* form = ColorAnew(icon, color, opacity, strokes);
    // An unchanged icon is kept too, which spares reading it again. A failure isn't kept, so the
    // next call tries anew.
    if (form) known.Keep(look, *form);
    return form;
}

} // namespace QV::PDF
