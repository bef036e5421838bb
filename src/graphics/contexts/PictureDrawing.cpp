// Pictures of any size, as the drawing context shows them.
#include "codecs/images/BlockMeans.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/images/PhotographRows.h"
#include "codecs/images/PictureCache.h"
#include "graphics/Limits.h"
#include "graphics/contexts/DrawingContext.h"
#include "graphics/contexts/ReducedPicture.h"
#include "platform/streams/ByteStreams.h"

namespace QV::Graphics {

namespace {

/// Reads bands of rows, so that only the reduced part is ever in memory as a whole. `read` (y, rows, out) gives
/// `channels` bytes a pixel, `write` (means, pixels, width) one finished row.
template<class Read, class Write>
ISmartPtr<Drawing::Bitmap> Reduce(const PicturePart& part, std::uint32_t channels, Read&& read, Write&& write)
{
    const Drawing::PixelSize size = part.GetSize();
    const ISmartPtr<Drawing::Bitmap> reduced = Drawing::Bitmap::Create(size);
    std::int32_t next_row = 0;
    CBlockMeans means({part.width, channels, 8, part.step_x, part.step_y}, [&](const std::uint8_t* row) {
        // A row beyond the bitmap's height is dropped, so the callback can't write past its end.
        if (next_row < size.height) write(row, reduced->GetRow(next_row++), size.width);
    });
    const std::size_t stride = std::size_t(part.width) * channels;
    // At least one row, even where a single one is wider than the whole band allows. The part
    // mustn't be empty, as its width divides here; ReducePicture returns early for such parts.
    const std::uint32_t band = std::clamp(Limits::PictureBand / part.width, 1u, part.height);
    std::vector<std::uint8_t> rows(stride * band);
    for (std::uint32_t y = 0; y < part.height; y += band) {
        // The last band may be shorter: 10 rows in bands of 4 are read as 4, 4 and 2.
        const std::uint32_t count = std::min(band, part.height - y);
        // Rows count from the part's top here, but the reader wants them counted from the
        // picture's.
        read(part.y + y, count, std::span(rows.data(), stride * count));
        for (std::uint32_t row = 0; row < count; ++row) means.AddRow(rows.data() + row * stride);
    }
    // Has to come before the return, as the callback writes into the bitmap and counts rows in a
    // local variable.
    means.Finish();
    return reduced;
}

ISmartPtr<Drawing::Bitmap> ReadColors(IBitmapDataEx& picture, const PicturePart& part)
{
    bool is_opaque = true;
    const ISmartPtr<Drawing::Bitmap> colors = Reduce(
        part, 4,
        [&](std::uint32_t y, std::uint32_t rows, std::span<std::uint8_t> out) {
            picture.ReadBGRA(part.x, y, part.width, rows, out);
        },
        [&](const std::uint8_t* row, std::uint8_t* out, std::int32_t width) {
            std::copy_n(row, std::size_t(width) * 4, out);
            // Judged by the finished means: a single alpha of 254 among them makes the whole
            // bitmap count as not opaque.
            for (std::int32_t x = 0; x < width; ++x) is_opaque &= row[4 * x + 3] == 255;
        });
    colors->SetOpaque(is_opaque);
    return colors;
}

ISmartPtr<Drawing::Bitmap> ReadMask(IBitmapDataEx& mask, const PicturePart& part)
{
    return Reduce(
        part, 1,
        [&](std::uint32_t y, std::uint32_t rows, std::span<std::uint8_t> out) {
            mask.ReadGrey(part.x, y, part.width, rows, out);
        },
        [](const std::uint8_t* row, std::uint8_t* out, std::int32_t width) {
            // Only the alpha byte of each pixel is written, so the mean for x = 2 goes to byte 11
            // of the row.
            for (std::int32_t x = 0; x < width; ++x) out[4 * x + 3] = row[x];
        });
}

} // namespace

ReducedPicture ReducePicture(IBitmapDataEx& picture, const qv_matrix& place, const Drawing::PixelRect& visible,
                             bool is_mask)
{
    ReducedPicture reduced;
    reduced.part = ChoosePicturePart(picture.GetWidth(), picture.GetHeight(), place, visible);
    // The null bitmap tells callers that there is nothing to draw.
    if (reduced.part.IsEmpty()) return reduced;
    CPictureCache& cache = CPictureCache::Instance();
    // The mask flag keeps the alpha made from a picture apart from its colours, and the part's
    // number keeps different cuts and reductions apart. A picture whose number is 0 is neither
    // looked up nor stored, but reduced anew each time.
    const PictureKey key{picture.GetPixelsNumber(), is_mask, reduced.part.GetNumber()};
    ISmartPtr<Drawing::Bitmap>& bitmap = reduced.bitmap;
    if (key.picture) bitmap = cache.FindAs<Drawing::Bitmap>(key);
    if (bitmap) return reduced;
    bitmap = is_mask ? ReadMask(picture, reduced.part) : ReadColors(picture, reduced.part);
    // Widened before multiplying, so that the product of a large bitmap doesn't overflow.
    const std::uint64_t bytes = std::uint64_t(bitmap->GetStride()) * std::uint64_t(bitmap->GetSize().height);
    if (key.picture) cache.Store(key, bitmap, bytes);
    return reduced;
}

/// Null when nothing of the picture shows. `matrix` leads from its pixels to the target's units.
static Drawing::BrushPtr MakeBrush(const Drawing::Target& target, IBitmapDataEx& picture, const qv_matrix& matrix,
                                   Drawing::Sampling sampling, bool is_mask)
{
    // The device matrix is included because the reduction goes by the target's real pixels, not by
    // its units.
    const ReducedPicture reduced =
        ReducePicture(picture, matrix * target.GetDeviceMatrix(), target.GetClipBox(), is_mask);
    if (!reduced.bitmap) return nullptr;
    // Clamping repeats the outermost pixels, so that linear sampling mixes in nothing foreign at
    // the border.
    const Drawing::BrushPtr brush =
        Drawing::Brush::CreateBitmap(reduced.bitmap, Drawing::Extend::Clamp, Drawing::Extend::Clamp, sampling);
    // The brush starts from the pixels of the reduced bitmap. The part's place leads from there
    // back to the full picture's pixels, for which the matrix is meant.
    brush->SetTransform(reduced.part.GetPlace() * matrix);
    return brush;
}

/// Paper gets the file itself where it can. Other colours are made usual ones first; as plain pixels they would take
/// ten times the room. False for what is no photograph.
static bool DrawPhotograph(Drawing::Target& target, IBitmapDataEx& picture, const qv_matrix& matrix, float opacity)
{
    SPhotograph photograph = GetPhotograph(picture);
    if (!photograph.file) return false;
    if (!photograph.has_usual_colors) {
        // Replaces the whole record, so that a turn noted for the old file isn't applied to the
        // new one.
        photograph = {CreateMemoryStream()};
        const ISmartPtr<IBitmapData> colors =
            picture.ConvertTo(IsGrey(picture.GetPixelFormat()) ? PixelGrey8 : PixelRGB24);
        colors->SaveToStream(photograph.file, ImageContainer::JPEG, UnseenLossQuality);
    }
    // About its middle the picture turns into its place.
    const qv_matrix turn =
        qv_matrix::Translation(-0.5, -0.5) * photograph.GetTurn(false) * qv_matrix::Translation(0.5, 0.5);
    CStreamSource source(photograph.file);
    // The turn acts on a unit square, which it maps onto itself: a half turn takes corner (0, 0)
    // over (-0.5, -0.5) and (0.5, 0.5) to (1, 1). Only then is the square stretched to the
    // picture's size and placed.
    target.DrawPhotograph(source, turn * qv_matrix::Scaling(picture.GetWidth(), picture.GetHeight()) * matrix, opacity);
    return true;
}

void IDrawingContextEx::DrawImage(IBitmapDataEx& picture, const qv_matrix& matrix, IBitmapDataEx* mask, double opacity)
{
    Drawing::Target& target = GetTarget();
    const double width = picture.GetWidth(), height = picture.GetHeight();
    // A photograph goes out without a mask only; with one, or when this returns false, the picture
    // is painted with brushes below.
    if (!mask && target.TakesPhotographs() && DrawPhotograph(target, picture, matrix, float(opacity))) return;
    const Drawing::Sampling sampling =
        options_.resample_filter == 1 ? Drawing::Sampling::Nearest : Drawing::Sampling::Linear;
    const Drawing::BrushPtr colors = MakeBrush(target, picture, matrix, sampling, false);
    if (!colors) return;
    colors->SetOpacity(float(opacity));
    Drawing::BrushPtr alpha;
    if (mask) {
        // Brings the mask's pixels onto the picture's: one 50 wide over a picture 200 wide is
        // scaled by 4, so its right edge lands on 200.
        const qv_matrix stretched = qv_matrix::Scaling(width / mask->GetWidth(), height / mask->GetHeight()) * matrix;
        alpha = MakeBrush(target, *mask, stretched, sampling, true);
        // Where nothing of the mask shows, nothing is drawn, rather than the picture without its
        // mask.
        if (!alpha) return;
    }
    // The setting below is meant for this picture alone, not for shapes that follow.
    const Drawing::StateGuard guard(target);
    // Hard edges, so that neighbours meet without a seam.
    target.GetState().is_aliased = true;
    // Covers the whole picture although the brushes may hold only its visible part; what lies
    // beyond that is clipped anyway.
    target.FillGeometry(*Drawing::Geometry::CreateRectangle({0, 0, width, height})->Transformed(matrix), *colors,
                        alpha.Get());
}

} // namespace QV::Graphics
