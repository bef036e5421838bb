/*
 * Works out how an image brush's picture is laid into its viewport and which tile is repeated from
 * there. The size and resolution of the picture turn the viewbox into pixels, and these into one
 * matrix from the picture's unit square to the content. Flipping modes add mirrored copies and
 * widen the tile to hold them. The brush's own matrix is not part of the result.
 */
#include "content/paint/ImageTiles.h"

#include "pdf/content/images/XOImage.h"

namespace QV::Content {

namespace {

constexpr double UnitsPerInch = 96;

struct PictureSize {
    double width = 0, height = 0;
    double resolution = UnitsPerInch;
};

PictureSize GetPictureSize(const CImageBrush& brush)
{
    // A shared bitmap goes before the source. Only a bitmap in memory brings its own resolution;
    // no picture at all gives a size of zero.
    if (const ISmartPtr<ISharedBitmap> shared = brush.GetSharedBitmap())
        return {double(shared->GetWidth()), double(shared->GetHeight())};
    if (const auto* image = QueryInterface<PDF::IXOImage>(brush.GetSource().Get()))
        return {double(image->GetWidth()), double(image->GetHeight())};
    const auto* bitmap = QueryInterface<Graphics::IBitmapData>(brush.GetSource().Get());
    if (!bitmap) return {};
    const double resolution = bitmap->GetResolution();
    return {double(bitmap->GetWidth()), double(bitmap->GetHeight()), resolution > 0 ? resolution : UnitsPerInch};
}

} // namespace

std::optional<SImageTiles> PlaceImageTiles(const CImageBrush& brush)
{
    const auto [width, height, resolution] = GetPictureSize(brush);
    qv_rect part = brush.GetViewbox();
    const qv_rect place = brush.GetViewport();
    // At a resolution of 300, 96 units of the viewbox become 300 pixels.
    part.Scale(resolution / UnitsPerInch, resolution / UnitsPerInch);
    if (part.IsEmpty() || place.IsEmpty() || !(width > 0) || !(height > 0)) return std::nullopt;

    // From the picture's unit square, whose rows run down, to its place.
    qv_matrix placing = qv_matrix::Scaling(width, height) *
                        qv_matrix::Translation(-part.x, part.y + part.height - height) *
                        qv_matrix::Scaling(place.width / part.width, place.height / part.height) *
                        qv_matrix::Translation(place.x, place.y);
    // Upright whatever way the content's y axis points.
    const bool is_y_up = brush.GetRootContent().IsYUp();
    if (!is_y_up) placing *= qv_matrix::ScalingAt(place.GetCenter(), 1, -1);

    const TileMode mode = brush.GetTileMode();
    const bool flips_x = mode == TileMode::FlipX || mode == TileMode::FlipXY;
    const bool flips_y = mode == TileMode::FlipY || mode == TileMode::FlipXY;
    SImageTiles tiles;
    // The mirrored row lies above the place. Where y runs down, that is at smaller values: y 10
    // and height 20 give a box from -10 to 30.
    tiles.box = qv_rect(place.x, flips_y && !is_y_up ? place.y - place.height : place.y,
                        place.width * (flips_x ? 2 : 1), place.height * (flips_y ? 2 : 1));
    tiles.repeats = mode != TileMode::None;
    tiles.shown =
        qv_rect(part.x / width, 1 - (part.y + part.height) / height, part.width / width, part.height / height);
    const qv_rect& shown = tiles.shown;
    // Each copy is mirrored within the shown part, then moved by its size, so that equal edges
    // meet. `FlipXY` gives four copies, modes without a flip one.
    for (int column = 0; column <= int(flips_x); ++column)
        for (int row = 0; row <= int(flips_y); ++row)
            tiles.copies.push_back(qv_matrix::ScalingAt(shown.GetCenter(), column ? -1 : 1, row ? -1 : 1) *
                                   qv_matrix::Translation(column * shown.width, row * shown.height) * placing);
    return tiles;
}

} // namespace QV::Content
