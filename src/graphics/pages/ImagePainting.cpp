// Pictures and stencils.
#include "base/Numbers.h"
#include "codecs/images/ImageFiles.h"
#include "graphics/Limits.h"
#include "graphics/pages/ContentPainter.h"
#include "graphics/shapes/PixelSnapping.h"
#include "pdf/content/Limits.h"
#include "pdf/content/images/ImageRaster.h"
#include "pdf/content/images/ImageReader.h"
#include "pdf/core/DOMService.h"
#include "platform/streams/ByteStreams.h"

namespace QV::Graphics {

using namespace PDF;

/// The unit square that a picture fills; along the axes it is widened to whole pixels, so that strips of one picture
/// meet.
static Drawing::GeometryPtr MakeImageSquare(const qv_matrix& device, bool snaps, qv_matrix& picture)
{
    const qv_rect unit(0, 0, 1, 1);
    picture = {};
    // Unsnapped, the square stays as it is and `picture` is the identity.
    if (!snaps) return Drawing::Geometry::CreateRectangle(unit);
    const qv_rect whole = SnapRect(device, unit);
    // Takes the unit square to the widened one. Brushes get it as well, so the picture is
    // stretched along with its square and leaves no gap at the rim.
    picture = qv_matrix::Scaling(whole.width, whole.height) * qv_matrix::Translation(whole.x, whole.y);
    return Drawing::Geometry::CreateRectangle(whole);
}

/// From how many pixels for one of the picture on these stay sharp.
static double GetSharpScale(IStreamObject& image, const PDFRenderOptions& options)
{
    // With 1, pixels stay sharp as soon as the picture isn't reduced. Infinity is never reached,
    // so interpolated pictures are smoothed at any size.
    if (options.has_hard_pictures) return 1;
    const IBoolean* interpolate = image.GetBoolean("Interpolate");
    return interpolate && interpolate->GetValue() ? INFINITY : 4;
}

// `pixels` is the size of the whole unit square on the device, of which the part covers `region`.
// A full picture of 100 x 100 with a scale of 4 is sharp from 400 x 400 device pixels on; at 399
// in either direction it is smoothed.
static Drawing::BrushPtr MakeImageBrush(const ImagePart& part, const qv_matrix& picture, const qv_point& pixels,
                                        double sharp_scale)
{
    const qv_rect& region = part.region;
    const Drawing::PixelSize size = part.bitmap->GetSize();
    const bool is_enlarged =
        pixels.x * region.width >= sharp_scale * size.width && pixels.y * region.height >= sharp_scale * size.height;
    const Drawing::BrushPtr brush =
        Drawing::Brush::CreateBitmap(part.bitmap, Drawing::Extend::Clamp, Drawing::Extend::Clamp,
                                     is_enlarged ? Drawing::Sampling::Nearest : Drawing::Sampling::Linear);
    // Bitmap rows run down while the unit square runs up, hence the negative height. With region.y
    // = 0.25, a height of 0.5 and 100 rows, row 0 lies at 0.75 and the end of the last row at
    // 0.25.
    brush->SetTransform(
        qv_matrix(region.width / size.width, 0, 0, -region.height / size.height, region.x, 1 - region.y) * picture);
    return brush;
}

// Tries the ways to paint in turn: the file as it stands, then the decoded picture packed anew,
// then brushes. The steps before decoding can each end the work, so that hidden or too costly
// pictures are never unpacked here.
void CContentPainter::PaintImage(const GraphicsState& state, IStreamObject& image)
{
    if (IsBlendedAway(state) || !IsLayerShown(image.GetDictionary("OC"))) return;
    // Must come before the device matrix is read, and PaintFile relies on it, too.
    target_.SetTransform(GetMatrix(state));
    const qv_matrix device = target_.GetDeviceMatrix();
    if (!device.IsInvertible()) return;
    PicturePaint picture{{}, GetSharpScale(image, options_)};
    try {
        if (PaintPhotograph(state, image)) return;
        if (!PayForPixels(image)) return;
        // The matrix and the clip go along, so the raster may hold just a part of the picture; its
        // regions tell which.
        picture.raster = DecodeImage(image, service_, device, target_.GetClipBox(), state.device_spaces);
        if (PaintConverted(state, image, picture.raster)) return;
    } catch (const CException& error) {
        // Lack of memory concerns more than this picture and goes on to the caller. Other errors
        // cost the page one picture and are noted in the result.
        if (error.GetCode() == Error::OutOfMemory) throw;
        AddFailure(RenderFailure::Image);
        return;
    }
    PaintPicture(state, picture);
}

/// Of the samples that it unpacks to; its masks not counted.
static std::uint64_t GetUnpackedSize(IStreamObject& image, IDOMService& service)
{
    // Each factor is limited before they are multiplied, so negative numbers count as 0 and absurd
    // ones can't make the product overflow a double.
    const auto get = [&](std::string_view key, double usual) {
        return std::clamp(image.GetNumber(key, usual), 0., double(PDF::Content::Limits::ImagePixels));
    };
    const bool is_stencil = IsStencil(image);
    const ColorSpacePtr space =
        is_stencil ? nullptr : service.GetColorSpace(ColorSpaceFamily::Unknown, image.Get("ColorSpace"));
    // 1000 x 1000 pixels with 8 bits and 3 components make 3,000,000 bytes; a stencil of that size
    // has one bit each and makes 125,000. Without a colour space one component is counted.
    return ClampTo<std::uint64_t>(get("Width", 0) * get("Height", 0) * (is_stencil ? 1 : get("BitsPerComponent", 8)) *
                                  (space ? double(space->GetComponentCount()) : 1) / 8);
}

/// A few bytes that were packed twice can hold a picture of a thousand million pixels, and a page a hundred of them.
/// What photographs unpack to is in proportion to their files.
bool CContentPainter::PayForPixels(IStreamObject& image)
{
    // An image is charged when it is first met; painting it again, as a logo may be, costs nothing
    // here.
    if (!paid_images_.insert(&image).second) return true;
    std::uint64_t bytes = 0, packed = 0;
    // Masks are unpacked along with their picture, so both their samples and their packed bytes
    // enter the sums.
    for (IStreamObject* part : {&image, image.GetStream("SMask"), image.GetStream("Mask")}) {
        if (!part) continue;
        bytes += GetUnpackedSize(*part, service_);
        if (const StreamPtr& data = part->GetDataSlot()) packed += data->GetSize();
    }
    const std::uint64_t free = packed * Limits::FreeImageBytesOfByte;
    // The subtraction is reached only when bytes exceed the free ones, so it can't wrap around. An
    // excess smaller than one step's worth is rounded down to 0 steps.
    return bytes <= free || PDF::Content::CContentWalker::TakeRunningSteps((bytes - free) / Limits::ImageBytesOfStep);
}

// Sets the transform and repeats the checks itself, so it needs only a filled PicturePaint from
// its caller.
void CContentPainter::PaintPicture(const GraphicsState& state, const PicturePaint& paint)
{
    if (IsBlendedAway(state)) return;
    target_.SetTransform(GetMatrix(state));
    const qv_matrix device = target_.GetDeviceMatrix();
    if (!device.IsInvertible()) return;
    const qv_point size = device.GetScaleFactors();
    const auto& [raster, sharp_scale] = paint;
    qv_matrix picture;
    const Drawing::GeometryPtr square = MakeImageSquare(device, SnapsToPixels(state), picture);
    const Drawing::BrushPtr mask =
        raster.mask.bitmap ? MakeImageBrush(raster.mask, picture, size, sharp_scale) : nullptr;
    // Neither colours nor a mask: nothing to paint. A mask alone is a stencil, through which the
    // fill colour goes. With both, the mask becomes the alpha of the colours.
    if (!raster.colors.bitmap && !mask) return;
    if (!raster.colors.bitmap) return FillStencil(state, *square, *mask);
    const Drawing::BrushPtr colors = MakeImageBrush(raster.colors, picture, size, sharp_scale);
    // The fill alpha is put on the colours only; FillStencil gives it to the brush that it makes.
    colors->SetOpacity(GetFillAlpha(state));
    FillSquare(state, *square, *colors, mask.Get(), raster.has_own_alpha);
}

/// Paper gets the file as it is: decoded and packed again it would be larger and take its time.
bool CContentPainter::PaintPhotograph(const GraphicsState& state, IStreamObject& image)
{
    // A null file leaves the picture to the other ways, and false tells PaintImage so.
    const StreamPtr file = target_.TakesPhotographs() ? GetPhotograph(image, service_, state.device_spaces) : nullptr;
    if (file) PaintFile(state, file, {0, 0, 1, 1});
    return file != nullptr;
}

/// The same for those whose inks or profile the file for the printer can't have: in usual colours they stay small, too.
bool CContentPainter::PaintConverted(const GraphicsState& state, IStreamObject& image, const ImageRaster& raster)
{
    // JPEG has no alpha, so a picture with a mask or an alpha of its own has to take the way
    // through brushes.
    const bool is_opaque = raster.colors.bitmap && !raster.mask.bitmap && !raster.has_own_alpha;
    if (!target_.TakesPhotographs() || !is_opaque || !HoldsJpeg(image)) return false;
    const StreamPtr file = CreateMemoryStream();
    CreateBitmapFromPBGRA(*raster.colors.bitmap, true, false)
        ->SaveToStream(file, ImageContainer::JPEG, UnseenLossQuality);
    // The new file holds only what was decoded, so it is placed on that region and not on the
    // whole square.
    PaintFile(state, file, raster.colors.region);
    return true;
}

// The target's transform must already be that of the state, since the square is snapped by the
// device matrix.
void CContentPainter::PaintFile(const GraphicsState& state, const StreamPtr& jpeg, const qv_rect& region)
{
    qv_matrix picture;
    const Drawing::GeometryPtr square = MakeImageSquare(target_.GetDeviceMatrix(), SnapsToPixels(state), picture);
    // The layer lasts to the end of the block and so encloses the drawing. It needs a name: a
    // temporary would be gone before the next line.
    const CObjectLayer layer(*this, state, *square, {.shows_picture = true});
    CStreamSource source(jpeg);
    // Unlike in MakeImageBrush nothing is divided by the bitmap's size, as the photograph comes as
    // a unit square with its top at 0.
    target_.DrawPhotograph(source, qv_matrix(region.width, 0, 0, -region.height, region.x, 1 - region.y) * picture,
                           GetFillAlpha(state));
}

// Pictures with brushes and stencils both end here. A null `alpha` means that the colours alone
// decide.
void CContentPainter::FillSquare(const GraphicsState& state, const Drawing::Geometry& square,
                                 const Drawing::Brush& colors, const Drawing::Brush* alpha, bool has_own_mask)
{
    const CObjectLayer layer(*this, state, square, {.has_own_mask = has_own_mask, .shows_picture = true});
    target_.FillGeometry(square, colors, alpha);
}

// The stencil serves as alpha for whatever the fill colour paints, be it plain or a pattern.
void CContentPainter::FillStencil(const GraphicsState& state, const Drawing::Geometry& square,
                                  const Drawing::Brush& stencil)
{
    // Has to stand before the brush is made and until the square is filled.
    const CPatternArea area(target_, brushes_, state.fill_color);
    // No brush means that the colour paints nothing, and the stencil is left out.
    if (const Drawing::BrushPtr brush = brushes_.MakeBrush(state, state.fill_color, GetFillAlpha(state)))
        FillSquare(state, square, *brush, &stencil);
}

} // namespace QV::Graphics
