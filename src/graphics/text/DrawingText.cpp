// Text in a rectangle, as the drawing context shows it.
#include "graphics/contexts/DrawingContext.h"
#include "graphics/text/TextDrawer.h"

namespace QV::Graphics {

/// Where a text of that size stands in the rectangle.
static qv_rect PlaceText(const TextDrawStyle& style, const qv_rect& rect, qv_size size)
{
    size.height = std::min(size.height, rect.height);
    if (style.horizontal_placement == 2) size.width = std::min(size.width, rect.width);
    const double free_width = rect.width - size.width, free_height = rect.height - size.height;
    const bool is_centered = style.horizontal_placement == 1 || style.horizontal_placement == 2;
    const double x = is_centered ? free_width / 2 : style.horizontal_placement == 3 ? free_width : 0;
    const double y = style.vertical_placement == 5 ? free_height / 2 : style.vertical_placement == 6 ? free_height : 0;
    return {rect.x + x, rect.y + y, size};
}

void IDrawingContextEx::DrawText(const TextDrawStyle& style, const qv_rect& rect, std::u16string_view text,
                                 const CColorValue& color, const CColorValue* background, double margin)
{
    Drawing::Target& target = GetTarget();
    const ISmartPtr<CTextDrawer> drawer = MakeRef<CTextDrawer>();
    qv_rect measured;
    if (!drawer->Measure(text, {rect.width - margin, rect.height}, style, measured)) return;
    const qv_rect place = PlaceText(style, rect, {measured.width + margin, measured.height});
    if (background) DrawRectangle(place, {.color = *background}, true);
    std::optional<Drawing::ClipGuard> clip;
    if (!(style.flags & TextFlag::NoClipping)) clip.emplace(target, *Drawing::Geometry::CreateRectangle(place));
    const bool was_aliased = std::exchange(target.GetState().is_text_aliased, options_.text_antialias_mode == 0);
    drawer->Draw(target, {place.x + margin / 2, place.y}, ToDrawingColor(color));
    target.GetState().is_text_aliased = was_aliased;
}

} // namespace QV::Graphics
