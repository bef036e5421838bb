// Colours, gradients, masks and pictures of content as markup.
#include "pdf/content/colors/Function.h"
#include "pdf/content/colors/ShadingPicture.h"
#include "pdf/core/objects/ValueConversions.h"
#include "xps/convert/ContentToMarkup.h"

namespace QV::XPS {

using namespace PDF;

// Decides how a colour can be painted: not at all, as markup with `paint` filled in, or in another
// way that the caller has to follow, such as a picture. Alpha is set first, so that it holds for
// each outcome.
CContentToMarkup::PaintKind CContentToMarkup::MakePaint(const ColorState& color, float alpha, SMarkupPaint& paint)
{
    paint.color.alpha = alpha;
    if (color.space && color.space->LeavesNoMarks()) return PaintKind::Nothing;
    if (!color.pattern) {
        // The pattern space without a chosen pattern has no colour to convert.
        if (color.space && color.space->GetFamily() == ColorSpaceFamily::Pattern) return PaintKind::Nothing;
        color.Convert(paint.color.rgb, walker_.GetState().intent);
        // The RGB value is there in any case; the original components are added only where a
        // profile gives them a meaning.
        paint.color.profile = parts_.GetProfile(color.source);
        if (!paint.color.profile.empty())
            paint.color.components.assign(color.components, color.components + color.count);
        return PaintKind::Markup;
    }
    // Tiling patterns are streams, shading patterns are plain dictionaries.
    if (IStreamObject* cell = As<IStreamObject>(color.pattern)) return MakeTiles(*cell, color, paint);
    IDictionary* shading = AsDictionary(color.pattern->Get("Shading"));
    if (!shading) return PaintKind::Nothing;
    // A pattern hangs on the space its content began with and not on the current matrix, so later
    // transformations of a shape don't move it.
    const qv_matrix matrix = ArrayToMatrix(color.pattern->GetArray("Matrix")) * pattern_bases_.back();
    return MakeGradient(*shading, matrix, true, paint);
}

// Gradients

namespace {

/// Of a shading whose colours run between two points or circles.
struct SShading {
    bool extends_start = false, extends_end = false;
    GradientStops stops;
    // x and y of both points, 4 numbers, or x, y and radius of both circles, 6 numbers.
    FunctionNumbers coords;
};

/// Leaves out stops that lie between their neighbours, as most do that were taken from a function: each time a page is
/// written there would be more.
void DropMiddleStops(GradientStops& stops)
{
    // Less than half a step of an 8-bit colour.
    constexpr float tolerance = 0.4f / 255;
    if (stops.size() < 3) return;
    GradientStops kept{stops.front()};
    // How steeply each colour may rise so that it passes all stops since the last one that is kept.
    constexpr int parts = 4;
    float low[parts], high[parts];
    const auto get_part = [](const GradientColorStop& stop, int part) {
        return part < 3 ? stop.rgb[part] : stop.alpha;
    };
    // Tests whether a straight line from the last kept stop to this one passes all between, then
    // narrows the range for the next. Grey 0 at 0 and 0.5 at 0.5 allow rises of about 0.997 to
    // 1.003; grey 1 at 1 rises by 1, so the middle stop can go.
    const auto narrow = [&](const GradientColorStop& stop) {
        const GradientColorStop& from = kept.back();
        const float way = stop.position - from.position;
        // Two stops in one place have no rise, and dividing by `way` would fail.
        bool is_on_line = way > 0;
        for (int part = 0; part < parts && is_on_line; ++part) {
            const float rise = get_part(stop, part) - get_part(from, part);
            is_on_line = rise / way >= low[part] && rise / way <= high[part];
            low[part] = std::max(low[part], (rise - tolerance) / way);
            high[part] = std::min(high[part], (rise + tolerance) / way);
        }
        return is_on_line;
    };
    const auto begin = [&] {
        std::ranges::fill(low, -std::numeric_limits<float>::infinity());
        std::ranges::fill(high, std::numeric_limits<float>::infinity());
    };
    std::size_t last = 0;
    const auto keep = [&](std::size_t index) {
        // The first stop is in the list from the beginning, and the last may have been kept by the
        // loop; neither must come twice.
        if (index != last) kept.push_back(stops[index]);
        last = index;
        begin();
    };
    begin();
    for (std::size_t index = 1; index < stops.size(); ++index) {
        if (narrow(stops[index])) continue;
        // The line broke at this stop, so the one before it has to stay, and the range starts
        // again from there.
        keep(index - 1);
        // Where the colour jumps, two lie in one place.
        if (!narrow(stops[index])) keep(index);
    }
    keep(stops.size() - 1);
    stops = std::move(kept);
}

/// False unless both say the same but for their colours.
bool AddOpacity(SShading& shading, IDictionary& opacity, RenderingIntent intent, std::uint32_t steps)
{
    const ColorSpacePtr space =
        opacity.GetOwner().GetColorSpace(ColorSpaceFamily::DeviceGray, opacity.Get("ColorSpace"));
    if (!space || ReadNumbers(opacity.GetArray("Coords")) != shading.coords) return false;
    const GradientStops light = ReadShadingColorStops(opacity, *space, intent, steps);
    if (light.size() != shading.stops.size()) return false;
    for (std::size_t index = 0; index < light.size(); ++index) {
        if (light[index].position != shading.stops[index].position) return false;
        shading.stops[index].alpha = light[index].rgb[0];
    }
    return true;
}

/// Beyond an end that doesn't go on, there is nothing, or the background. Readers paint on where two stops lie in the
/// same place.
void EndGradient(SShading& shading, const float* background)
{
    constexpr float edge = 0.00001f;
    // Takes a copy of the end stop: without a background it keeps the colour and only loses its
    // alpha, so that no other colour shines through in between.
    const auto make_end = [&](GradientColorStop beyond, float position) {
        beyond.position = position;
        if (background)
            std::copy_n(background, 3, beyond.rgb);
        else
            beyond.alpha = 0;
        return beyond;
    };
    // There must be at least one stop. For a last stop at 1 the end moves to 0.99999 and the new
    // one goes to 1; the limits make this room, so that positions stay within 0 to 1.
    GradientStops& stops = shading.stops;
    if (!shading.extends_start) {
        GradientColorStop& first = stops.front();
        first.position = std::max(first.position, edge);
        stops.insert(stops.begin(), make_end(first, first.position - edge));
    }
    if (!shading.extends_end) {
        GradientColorStop& last = stops.back();
        last.position = std::min(last.position, 1 - edge);
        stops.push_back(make_end(last, last.position + edge));
    }
}

/// The larger circle lies around, and the colours begin where the cone between the two has its tip. False where neither
/// lies in the other.
bool PlaceCircles(SShading& shading, SMarkupGradient& gradient)
{
    const FunctionNumbers& coords = shading.coords;
    qv_point inner(coords[0], coords[1]), outer(coords[3], coords[4]);
    double inner_radius = coords[2], outer_radius = coords[5];
    // Swapping the circles turns the direction round, so ends and stops must follow: a stop at 0.2
    // goes to 0.8.
    if (inner_radius > outer_radius) {
        std::swap(inner, outer);
        std::swap(inner_radius, outer_radius);
        std::swap(shading.extends_start, shading.extends_end);
        std::reverse(shading.stops.begin(), shading.stops.end());
        for (GradientColorStop& stop : shading.stops) stop.position = 1 - stop.position;
    }
    const double distance = std::hypot(outer.x - inner.x, outer.y - inner.y);
    // The margin keeps the difference of the radii above zero for the division below. Written as a
    // negation, it also refuses coordinates that are no numbers.
    if (inner_radius < 0 || !(distance + inner_radius < outer_radius * 0.999)) return false;
    // Stops are moved so that 0 is the tip and not the inner circle. With radii 2 and 10 `start`
    // is 0.2, and a stop at 0.5 goes to 0.6, which is radius 6, halfway between the two.
    const double start = inner_radius / outer_radius, way = inner_radius / (outer_radius - inner_radius);
    for (GradientColorStop& stop : shading.stops) stop.position = float(start + stop.position * (1 - start));
    // The line through the centres is prolonged to where the radius is 0: with the inner centre at
    // 4, the outer at 0 and radii 2 and 10, `way` is 0.25 and the tip lies at 5.
    gradient.start = {inner.x + (inner.x - outer.x) * way, inner.y + (inner.y - outer.y) * way};
    gradient.end = outer;
    gradient.radius = outer_radius;
    return true;
}

} // namespace

// Makes a markup gradient of a shading, if it can be expressed as one. Picture means that the
// caller has to draw it instead, Nothing that there is nothing to show. With `opacity`, a second
// shading, the alpha runs along with the colours.
CContentToMarkup::PaintKind CContentToMarkup::MakeGradient(IDictionary& shading, const qv_matrix& matrix,
                                                           bool is_pattern, SMarkupPaint& paint, IDictionary* opacity)
{
    // The last result is kept, failures included, so that a run of shapes with the same paint
    // reads its shading once and shares one gradient.
    if (gradient_.shading == &shading && gradient_.matrix == matrix && gradient_.is_pattern == is_pattern &&
        gradient_.opacity == opacity) {
        paint.gradient = gradient_.gradient;
        return gradient_.kind;
    }
    // Picture is entered in advance: a plain "return gradient_.kind" further down gives up on
    // markup, and the next call finds that answer.
    gradient_ = {&shading, matrix, is_pattern, opacity, PaintKind::Picture, nullptr};
    const GraphicsState& state = walker_.GetState();
    IDOMService& service = parts_.GetService();
    const ColorSpacePtr space = state.device_spaces
                                    ? state.device_spaces->Get(service, shading.Get("ColorSpace"))
                                    : service.GetColorSpace(ColorSpaceFamily::DeviceGray, shading.Get("ColorSpace"));
    const std::int32_t type = std::int32_t(shading.GetNumber("ShadingType", 0));
    if (!space || space->LeavesNoMarks()) return gradient_.kind = PaintKind::Nothing;
    SShading read;
    read.coords = ReadNumbers(shading.GetArray("Coords"));
    const bool is_radial = type == 3;
    // Only axial (2) and radial (3) shadings have a counterpart in markup. A pattern's box would
    // have to clip as well; without a pattern, PaintShading has already cut the area to it.
    if ((type != 2 && !is_radial) || (is_pattern && shading.GetArray("BBox"))) return gradient_.kind;
    constexpr std::uint32_t steps = 20;
    read.stops = ReadShadingColorStops(shading, *space, state.intent, steps);
    if (opacity && !AddOpacity(read, *opacity, state.intent, steps)) return gradient_.kind;
    // Only after AddOpacity, which needs the stops of both shadings in step, and so that a bend in
    // the alpha keeps its stop.
    DropMiddleStops(read.stops);
    // Guards the access to the coordinates and to the first and last stop below.
    if (read.coords.size() < (is_radial ? 6u : 4u) || read.stops.empty() || !matrix.IsInvertible())
        return gradient_.kind = PaintKind::Nothing;
    // Without the array, or where an entry is missing or no boolean, the gradient ends there.
    if (IArray* extend = shading.GetArray("Extend")) {
        const auto extends = [&](std::uint32_t index) {
            const IBoolean* value = index < extend->GetCount() ? extend->GetBoolean(index) : nullptr;
            return value && value->GetValue();
        };
        read.extends_start = extends(0), read.extends_end = extends(1);
    }
    const auto gradient = std::make_shared<SMarkupGradient>();
    gradient->is_radial = is_radial;
    gradient->matrix = matrix;
    // Before the ends are closed, as this may swap them and moves all stops.
    if (is_radial && !PlaceCircles(read, *gradient)) return gradient_.kind;
    if (!is_radial) {
        gradient->start = {read.coords[0], read.coords[1]};
        gradient->end = {read.coords[2], read.coords[3]};
        // The standard lets nothing show then, but for the background.
        if (gradient->start == gradient->end) return gradient_.kind;
    }
    float rgb[3] = {};
    // The background belongs to patterns; the operator that paints a shading directly ignores it.
    const FunctionNumbers background = is_pattern ? ReadNumbers(shading.GetArray("Background")) : FunctionNumbers();
    if (!background.empty()) space->Convert(background, rgb, state.intent);
    EndGradient(read, background.empty() ? nullptr : rgb);
    gradient->stops = std::move(read.stops);
    paint.gradient = gradient_.gradient = gradient;
    return gradient_.kind = PaintKind::Markup;
}

// Fills all that is visible with a shading. The area is kept in user space, where the shading has
// its box and its coordinates, and goes to the page only when it is drawn.
void CContentToMarkup::PaintShading(IDictionary& shading)
{
    if (!IsVisible() || !GetMatrix().IsInvertible()) return;
    const qv_matrix to_user = GetMatrix().GetInverse();
    qv_rect area = markup_.GetVisibleArea();
    area.Transform(to_user);
    if (IArray* box = shading.GetArray("BBox")) area.Intersect(ArrayToRect(box));
    if (area.IsEmpty()) return;
    if (IsBlended()) return Miss(area);
    const float alpha = walker_.GetState().fill_alpha;
    SMarkupPaint paint;
    paint.color.alpha = alpha;
    const PaintKind kind = MakeGradient(shading, GetMatrix(), false, paint);
    if (kind == PaintKind::Nothing) return;
    // Comes before both ways of drawing, as gradient and picture alike have to be masked.
    SetMask(area);
    if (kind == PaintKind::Markup)
        return markup_.Fill(*Drawing::Geometry::CreateRectangle(area)->Transformed(GetMatrix()), paint);
    const ColorSpacePtr space =
        parts_.GetService().GetColorSpace(ColorSpaceFamily::DeviceGray, shading.Get("ColorSpace"));
    // Such a shading may cover only a part of the area, and the picture needs to be no larger than
    // that.
    if (space && IsDrawnShading(std::int32_t(shading.GetNumber("ShadingType", 0))))
        area.Intersect(GetShadingBounds(shading, *space));
    AddPicture(area, alpha, [&](Graphics::CContentPainter& painter, const GraphicsState& own) {
        painter.PaintShading(own, shading);
    });
}

// Pictures

std::optional<SMarkupPicture> CContentToMarkup::DrawPicture(const qv_rect& area, const DrawContent& draw)
{
    const qv_matrix& base = pattern_bases_.back();
    if (!base.IsInvertible()) return std::nullopt;
    // The painter takes what it begins with for the place of patterns.
    const qv_matrix to_base = base.GetInverse();
    // A copy, rebased for the painter, while the walker's own state stays as it is. With a base
    // that scales by 2 and a matrix that scales by 6, the painter gets 3, and both together give 6
    // again.
    GraphicsState state = walker_.GetState();
    state.matrix = state.matrix * to_base;
    state.soft_mask_matrix = state.soft_mask_matrix * to_base;
    return parts_.DrawPicture(area, base, pixels_, [&](Graphics::CContentPainter& painter) { draw(painter, state); });
}

// For content that markup can't express. `bounds` is in user space and is turned into the part of
// the page that the picture has to cover; if nothing of it remains, nothing is drawn.
void CContentToMarkup::AddPicture(const qv_rect& bounds, float alpha, const DrawContent& draw)
{
    qv_rect area = bounds;
    area.Transform(GetMatrix());
    area = markup_.GetPictureArea(area);
    if (area.IsEmpty()) return;
    const std::optional<SMarkupPicture> picture =
        DrawPicture(area, [&](Graphics::CContentPainter& painter, GraphicsState state) {
            // Mask and alpha are applied to the finished picture in the markup. Left in here they
            // would count twice, and an alpha of 0.5 would look like 0.25.
            state.soft_mask = nullptr;
            state.fill_alpha = state.stroke_alpha = 1;
            draw(painter, state);
        });
    if (picture)
        markup_.AddPicture(*picture, alpha);
    else
        Miss(bounds);
}

static bool Contains(const qv_rect& outer, const qv_rect& inner)
{
    return inner.x >= outer.x && inner.y >= outer.y && inner.GetMaxX() <= outer.GetMaxX() &&
           inner.GetMaxY() <= outer.GetMaxY();
}

// Has to be called before an object is drawn, with its bounds in user space, also when there is no
// mask: the one of the object before is taken away then. The last mask is kept in mask_ with the
// area it covers, and serves again while dictionary and matrix are the same.
void CContentToMarkup::SetMask(const qv_rect& bounds)
{
    const GraphicsState& state = walker_.GetState();
    if (!state.soft_mask) return markup_.SetMask(nullptr);
    qv_rect area = bounds;
    area.Transform(GetMatrix());
    // The edges of letters and lines.
    area.InflateXY(1, 1);
    area = markup_.GetPictureArea(area);
    if (area.IsEmpty()) return markup_.SetMask(nullptr);
    const bool is_known = mask_.dictionary == state.soft_mask && mask_.matrix == state.soft_mask_matrix;
    if (!is_known)
        if (const auto picture = parts_.FindMask(*state.soft_mask)) {
            // A ready picture needs no drawing for an area. The huge one entered here lets later
            // objects with this mask pass the test below.
            constexpr double far = 1e9;
            SMarkupPicture placed = *picture;
            placed.matrix *= state.soft_mask_matrix;
            mask_ = {state.soft_mask,
                     state.soft_mask_matrix,
                     {-far, -far, 2 * far, 2 * far},
                     std::make_shared<const SMarkupPicture>(std::move(placed))};
            return markup_.SetMask(mask_.picture);
        }
    // The first object gets a mask for its own area only. If a second one with the same mask
    // reaches beyond that, the whole visible area is drawn, and those that follow find it.
    if (!is_known || !Contains(mask_.area, area)) {
        // It serves several objects: the next one should find it, too.
        if (const qv_rect all = markup_.GetPictureArea(markup_.GetVisibleArea()); is_known && Contains(all, area))
            area = all;
        const auto picture = DrawPicture(area, [&](Graphics::CContentPainter& painter, const GraphicsState& own) {
            // A fresh state, so that colour, alpha and blending of the object stay out of it.
            // Black seen through the mask leaves its strength as the alpha of the picture. The
            // matrix undoes the painter's base, because `area` is already in page space.
            GraphicsState black;
            black.matrix = pattern_bases_.back().GetInverse();
            black.soft_mask = own.soft_mask;
            black.soft_mask_matrix = own.soft_mask_matrix;
            painter.PaintShape(black, *Drawing::Geometry::CreateRectangle(area), {true, false});
        });
        // A failed drawing is entered as well, so that it isn't tried again for each object within
        // this area. Those objects are reported as missed below and get no mask.
        mask_ = {state.soft_mask, state.soft_mask_matrix, area,
                 picture ? std::make_shared<const SMarkupPicture>(*picture) : nullptr};
    }
    if (!mask_.picture) Miss(bounds);
    markup_.SetMask(mask_.picture);
}

} // namespace QV::XPS
