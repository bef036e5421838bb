// Pictures of any size, as the drawing context shows them.
#include "codecs/images/BlockMeans.h"
#include "graphics/Limits.h"
#include "graphics/contexts/DrawingContext.h"

namespace QV::Graphics {

namespace {

/// A picture made small enough for its place. A pixel of the bitmap stands for `step` pixels of the picture.
struct ReducedPicture {
    ISmartPtr<Drawing::Bitmap> bitmap;
    std::uint32_t step_x = 1, step_y = 1;
};

/// Reads bands of rows, so that only the reduced picture is ever in memory as a whole. `read` (y, rows, out) gives
/// `channels` bytes a pixel, `write` (means, pixels) one finished row.
template<class Read, class Write>
ReducedPicture Reduce(const IBitmapDataEx& picture, const qv_point& wanted, std::uint32_t channels, Read&& read,
                      Write&& write)
{
    const std::uint32_t width = picture.GetWidth(), height = picture.GetHeight();
    ReducedPicture reduced;
    reduced.step_x = CBlockMeans::ChooseStep(width, wanted.x, CBlockMeans::LongestStep);
    reduced.step_y = CBlockMeans::ChooseStep(height, wanted.y, CBlockMeans::LongestStep);
    const Drawing::PixelSize size{std::int32_t((width + reduced.step_x - 1) / reduced.step_x),
                                  std::int32_t((height + reduced.step_y - 1) / reduced.step_y)};
    reduced.bitmap = Drawing::Bitmap::Create(size);
    std::int32_t next_row = 0;
    CBlockMeans means({width, channels, 8, reduced.step_x, reduced.step_y}, [&](const std::uint8_t* row) {
        if (next_row < size.height) write(row, reduced.bitmap->GetRow(next_row++), size.width);
    });
    const std::uint32_t band = std::clamp(Limits::PictureBand / std::max(width, 1u), 1u, height);
    std::vector<std::uint8_t> rows(std::size_t(width) * channels * band);
    for (std::uint32_t y = 0; y < height; y += band) {
        const std::uint32_t count = std::min(band, height - y);
        read(y, count, std::span(rows.data(), std::size_t(width) * channels * count));
        for (std::uint32_t row = 0; row < count; ++row) means.AddRow(rows.data() + std::size_t(row) * width * channels);
    }
    means.Finish();
    return reduced;
}

ReducedPicture ReadColors(IBitmapDataEx& picture, const qv_point& wanted)
{
    return Reduce(
        picture, wanted, 4,
        [&](std::uint32_t y, std::uint32_t rows, std::span<std::uint8_t> out) {
            picture.ReadBGRA(0, y, picture.GetWidth(), rows, out);
        },
        [](const std::uint8_t* row, std::uint8_t* out, std::int32_t width) {
            std::copy_n(row, std::size_t(width) * 4, out);
        });
}

ReducedPicture ReadMask(IBitmapDataEx& mask, const qv_point& wanted)
{
    return Reduce(
        mask, wanted, 1,
        [&](std::uint32_t y, std::uint32_t rows, std::span<std::uint8_t> out) {
            mask.ReadGrey(0, y, mask.GetWidth(), rows, out);
        },
        [](const std::uint8_t* row, std::uint8_t* out, std::int32_t width) {
            for (std::int32_t x = 0; x < width; ++x) out[4 * x + 3] = row[x];
        });
}

Drawing::BrushPtr MakeBrush(const ReducedPicture& picture, Drawing::Sampling sampling, const qv_matrix& matrix)
{
    const Drawing::BrushPtr brush =
        Drawing::Brush::CreateBitmap(picture.bitmap, Drawing::Extend::Clamp, Drawing::Extend::Clamp, sampling);
    brush->SetTransform(qv_matrix::Scaling(picture.step_x, picture.step_y) * matrix);
    return brush;
}

} // namespace

void IDrawingContextEx::DrawImage(IBitmapDataEx& picture, const qv_matrix& matrix, IBitmapDataEx* mask, double opacity)
{
    Drawing::Target& target = GetTarget();
    const double width = picture.GetWidth(), height = picture.GetHeight();
    const qv_point scale = (matrix * target.GetDeviceMatrix()).GetScaleFactors();
    const qv_point pixels(width * scale.x, height * scale.y);
    if (!(pixels.x > 0) || !(pixels.y > 0)) return;
    const Drawing::Sampling sampling =
        options_.resample_filter == 1 ? Drawing::Sampling::Nearest : Drawing::Sampling::Linear;
    const Drawing::BrushPtr colors = MakeBrush(ReadColors(picture, pixels), sampling, matrix);
    colors->SetOpacity(float(opacity));
    Drawing::BrushPtr alpha;
    if (mask)
        alpha = MakeBrush(ReadMask(*mask, pixels), sampling,
                          qv_matrix::Scaling(width / mask->GetWidth(), height / mask->GetHeight()) * matrix);
    const Drawing::Target::State state = target.GetState();
    // Hard edges, so that neighbours meet without a seam.
    target.GetState().is_aliased = true;
    target.FillGeometry(*Drawing::Geometry::CreateRectangle({0, 0, width, height})->Transformed(matrix), *colors,
                        alpha.Get());
    target.GetState() = state;
}

} // namespace QV::Graphics
