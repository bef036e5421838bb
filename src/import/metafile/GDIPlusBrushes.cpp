/*
 * Turns EMF+ brushes into the colour or pattern, and the opacity, with which areas or lines of a
 * form are painted. Apply sets these on the canvas, and its result tells whether anything would
 * show. A hatch is looked up in two tables, drawn once as a small cell and kept by the canvas,
 * with its alpha inside the cell. Textures and linear gradients go through CPatternBrush::Apply,
 * which calls MakePattern for a matrix it hasn't met and keeps the result in the brush; an opacity
 * for the whole pattern is set beside it.
 */
#include "import/metafile/GDIPlusBrushes.h"

#include "pdf/content/xoforms/FormPatterns.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::GDIPlus {

using Graphics::PathEnd;
using Metafile::CFormCanvas;

namespace {

// Only the chosen kind of painting gets `alpha`; the other gets -1, which is outside the range of
// opacities.
void SetOpacity(CFormCanvas& canvas, float alpha, bool stroking)
{
    canvas->SetOpacity(stroking ? -1 : alpha, stroking ? alpha : -1);
}

/// The opacity that all stops have; they are opaque afterwards. Nothing when they differ.
std::optional<float> TakeOpacity(PDF::GradientStops& stops)
{
    // The list must not be empty. Alphas are compared exactly: 0.5 and 0.5 give 0.5 and two opaque
    // stops, while 0.5 and 1 give nothing and stay as they are.
    const float alpha = stops.front().alpha;
    if (!std::ranges::all_of(stops, [&](const auto& stop) { return stop.alpha == alpha; })) return std::nullopt;
    for (PDF::GradientColorStop& stop : stops) stop.alpha = 1;
    return alpha;
}

} // namespace

bool ApplyArgbColor(CFormCanvas& canvas, ArgbColor color, bool stroking)
{
    canvas->SetColor(ToColorValue(color), stroking);
    SetOpacity(canvas, GetAlpha(color), stroking);
    // Any alpha but 0 counts as visible: 0x01000000 gives true, 0x00FF0000 false. Colour and
    // opacity are set in either case.
    return color >> 24;
}

// Hatches

namespace {

// A square cell with a line along its lower side, its left side or both, which makes the hatch
// when repeated.
struct SHatchLines {
    std::uint32_t style;
    bool has_horizontal, has_vertical;
    /// In points; slanted ones are turned by 45 degrees.
    double cell, width;
    int turn;
};
// The sine of 45 degrees. A turned cell of 8 * Slant, about 5.66, repeats every 8 points along a
// horizontal, and a line of width Slant measures 1 point there, so slanted hatches keep step with
// upright ones.
constexpr double Slant = 0.7071067811865476;
constexpr SHatchLines hatch_lines[] = {{0, true, false, 8, 1, 0},
                                       {1, false, true, 8, 1, 0},
                                       {2, false, true, 8 * Slant, Slant, 45},
                                       {3, false, true, 8 * Slant, Slant, -45},
                                       {4, true, true, 8, 1, 0},
                                       {5, true, true, 8 * Slant, Slant, -45},
                                       {18, false, true, 4 * Slant, Slant, 45},
                                       {19, false, true, 4 * Slant, Slant, -45},
                                       {20, false, true, 4 * Slant, 2 * Slant, 45},
                                       {21, false, true, 4 * Slant, 2 * Slant, -45},
                                       {22, false, true, 8 * Slant, 3 * Slant, 45},
                                       {23, false, true, 8 * Slant, 3 * Slant, -45},
                                       {24, false, true, 4, 1, 0},
                                       {25, true, false, 4, 1, 0},
                                       {26, false, true, 2, 1, 0},
                                       {27, true, false, 2, 1, 0},
                                       {28, false, true, 4, 2, 0},
                                       {29, true, false, 4, 2, 0},
                                       {48, true, true, 4, 1, 0}};

// Eight rows of eight pixels, the top row first and the leftmost pixel in the highest bit. A set
// bit takes the front colour.
struct SHatchBitmap {
    std::uint32_t style;
    std::uint8_t rows[8];
};
constexpr SHatchBitmap hatch_bitmaps[] = {
#include "import/metafile/HatchBitmaps.inc"
};

void SetCellColor(PDF::CFormDrawing& cell, ArgbColor color, bool stroking)
{
    cell->SetColor(ToColorValue(color), stroking);
    cell->SetOpacity(stroking ? -1 : GetAlpha(color), stroking ? GetAlpha(color) : -1);
}

void DrawLineCell(PDF::CFormDrawing& cell, const SHatchLines& lines, ArgbColor front, ArgbColor back)
{
    // The background leaves out the lines, so that clear colours don't lie on each other.
    const double size = lines.cell, width = lines.width;
    // With both lines, a cell of 8 and a width of 1, the background is the square from 1 to 8 in
    // both directions.
    const double left = lines.has_vertical ? width : 0, low = lines.has_horizontal ? width : 0;
    SetCellColor(cell, back, false);
    cell->BeginPath(true);
    cell->AddRectangle({left, low, size - left, size - low});
    cell->EndPath(PathEnd::Fill);
    SetCellColor(cell, front, true);
    cell->SetLineWidth(float(width));
    const auto draw = [&](const qv_point& from, const qv_point& to) {
        cell->MoveTo(from);
        cell->LineTo({&to, 1});
    };
    // A stroke lies half on each side of its path, so a path at width / 2 covers 0 to `width`. The
    // horizontal line begins where the vertical one ends and leaves the corner to it.
    if (lines.has_horizontal) draw({left, width / 2}, {size, width / 2});
    if (lines.has_vertical) draw({width / 2, 0}, {width / 2, size});
    cell->EndPath(PathEnd::Stroke);
}

void DrawBitmapCell(PDF::CFormDrawing& cell, const SHatchBitmap& bitmap, ArgbColor front, ArgbColor back)
{
    // One path for each colour: single squares would show seams.
    for (const bool is_front : {false, true}) {
        SetCellColor(cell, is_front ? front : back, false);
        cell->BeginPath(false);
        // Rows count upwards in the cell but downwards in the bitmap, so row 0 reads the last
        // byte. Each pixel joins just one of the two paths.
        for (int row = 0; row < 8; ++row)
            for (int column = 0; column < 8; ++column)
                if (bool(bitmap.rows[7 - row] >> (7 - column) & 1) == is_front)
                    cell->AddRectangle({double(column), double(row), 1, 1});
        cell->EndPath(PathEnd::Fill);
    }
}

} // namespace

bool CHatchBrush::Apply(CFormCanvas& canvas, const qv_matrix&, bool stroking)
{
    const auto lines = std::ranges::find(hatch_lines, style_, &SHatchLines::style);
    const auto bitmap = std::ranges::find(hatch_bitmaps, style_, &SHatchBitmap::style);
    const bool has_lines = lines != std::end(hatch_lines);
    // A style in neither table leaves the canvas as it was.
    if (!has_lines && bitmap == std::end(hatch_bitmaps)) return false;
    // This refers to the canvas's own slot, so the pattern stored below serves later brushes of
    // the same style and colours. It is filled only once the cell is finished.
    PDF::IObject*& pattern = canvas.GetHatch({style_, front_, back_});
    if (!pattern) {
        const double size = has_lines ? lines->cell : 8;
        PDF::CFormDrawing cell(canvas.GetDocument(), {0, 0, size, size});
        if (has_lines)
            DrawLineCell(cell, *lines, front_, back_);
        else
            DrawBitmapCell(cell, *bitmap, front_, back_);
        cell.Finish();
        // Cells are drawn upright; slanted lines get their direction here, from the matrix of the
        // tiles.
        PDF::MakeTiles(cell.GetStream(), {size, size}, true, qv_matrix::Rotation(has_lines ? lines->turn : 0));
        pattern = &cell.GetStream();
    }
    canvas->SetPattern(*pattern, stroking);
    // The cell already holds the alpha of both colours, so an opacity left by an earlier brush
    // must not come on top.
    SetOpacity(canvas, 1, stroking);
    return true;
}

// Textures

bool CPatternBrush::Apply(CFormCanvas& canvas, const qv_matrix& matrix, bool stroking)
{
    const qv_matrix place = transform_ * matrix;
    // Matrices are compared number by number, so the least difference makes another pattern. A
    // null result is kept too, and MakePattern isn't tried again for that matrix.
    const auto [known, is_new] = patterns_.try_emplace({place.a, place.b, place.c, place.d, place.e, place.f}, nullptr);
    if (is_new) known->second = MakePattern(canvas, place);
    if (!known->second) return false;
    canvas->SetPattern(*known->second, stroking);
    SetOpacity(canvas, opacity_, stroking);
    return opacity_ > 0;
}

// Builds one tile from the picture and, where the wrap mode flips, its mirrored copies, so that
// plain repetition gives the flipped look.
PDF::IDictionary* CTextureBrush::MakePattern(CFormCanvas& canvas, const qv_matrix& matrix)
{
    if (!image_) return nullptr;
    const CGDIPlusImage::SImage& image = image_->Get(import_);
    if (!image.object) return nullptr;
    const double width = image.frame.width, height = image.frame.height;
    const bool flips_x = wrap_mode_ == WrapMode::FlipX || wrap_mode_ == WrapMode::FlipXY;
    const bool flips_y = wrap_mode_ == WrapMode::FlipY || wrap_mode_ == WrapMode::FlipXY;
    const qv_rect box(image.frame.GetOrigin(), flips_x ? 2 * width : width, flips_y ? 2 * height : height);
    PDF::CFormDrawing cell(canvas.GetDocument(), box);
    for (int copy = 0; copy < 4; ++copy) {
        // Bit 0 of `copy` means the right half, bit 1 the lower one. FlipX draws copies 0 and 1,
        // FlipXY all four, Tile and Clamp just copy 0.
        const bool is_right = copy & 1, is_below = copy & 2;
        if ((is_right && !flips_x) || (is_below && !flips_y)) continue;
        // Mirrors at the edge between the halves. With box.x 0 and width 10, x becomes 20 - x: 10
        // stays, 0 goes to 20, and the copy fills 10 to 20.
        const qv_matrix mirror(is_right ? -1 : 1, 0, 0, is_below ? -1 : 1, is_right ? 2 * (box.x + width) : 0,
                               is_below ? 2 * (box.y + height) : 0);
        const qv_matrix place = image.matrix * mirror;
        cell->DrawXObject(*image.object, &place, nullptr, true);
    }
    cell.Finish();
    PDF::MakeTiles(cell.GetStream(), box.GetSize(), wrap_mode_ != WrapMode::Clamp, matrix);
    return &cell.GetStream();
}

// Gradients

CLinearGradientBrush::CLinearGradientBrush(const qv_rect& box, PDF::GradientStops stops, WrapMode wrap_mode,
                                           const qv_matrix& transform)
    : CPatternBrush(transform),
      box_(box),
      stops_(std::move(stops)),
      wrap_mode_(wrap_mode)
{
    // A common opacity moves from the stops to the whole pattern; left in both places, it would
    // count twice. Stops that differ keep their alpha, and opacity_ stays 1.
    if (const std::optional<float> opacity = TakeOpacity(stops_)) opacity_ = *opacity;
}

PDF::IDictionary* CLinearGradientBrush::MakePattern(CFormCanvas& canvas, const qv_matrix& matrix)
{
    if (!matrix.IsInvertible()) return nullptr;
    PDF::GradientStops stops = stops_;
    double start = box_.x, end = box_.x + box_.width;
    // Without a width there is no period to divide by. The first stop's colour then runs over a
    // length of 1.
    if (IsNearZero(box_.width, 1e-9)) {
        stops.back() = stops.front();
        stops.back().position = 1;
        stops = {stops.front(), stops.back()};
        end = start + 1;
    } else if (wrap_mode_ != WrapMode::Clamp) {
        // One gradient runs through all periods that can be seen.
        const bool flips = wrap_mode_ == WrapMode::FlipX || wrap_mode_ == WrapMode::FlipXY;
        // Colours change along x alone, so FlipY repeats just like Tile. A flipped period holds
        // the stops forwards, then backwards: 0, 0.25, 1 become 0, 0.125, 0.5, 0.5, 0.875, 1.
        if (flips) {
            const PDF::GradientStops forward = stops;
            for (PDF::GradientColorStop& stop : stops) stop.position /= 2;
            for (auto stop = forward.rbegin(); stop != forward.rend(); ++stop) {
                stops.push_back(*stop);
                stops.back().position = 1 - stop->position / 2;
            }
        }
        // Limits the periods on each side, and with them the stops: 100 stops allow 200 periods, 6
        // stops the full 500.
        const double most = std::clamp(20'000. / double(stops.size()), 1., 500.);
        const double period = box_.width * (flips ? 2 : 1);
        qv_rect shown = canvas.GetBox();
        shown.Transform(matrix.GetInverse());
        // Counted in periods from the start of the box. A negative width makes the period negative
        // and swaps the two, hence the minimum and maximum below.
        const double to_left = (shown.x - start) / period, to_right = (shown.GetMaxX() - start) / period;
        // The box's own period is always included. With start 0, period 100 and a view from -150
        // to 250, `first` is -2 and `last` is 3: five periods, four of them repeats, from -200 to
        // 300.
        const double first = std::clamp(std::floor(std::min(to_left, to_right)), -most, 0.);
        const double last = std::clamp(std::ceil(std::max(to_left, to_right)), 1., most);
        PDF::RepeatGradientStops(stops, std::uint32_t(last - first) - 1);
        // `end` must be worked out before `start` moves.
        end = start + last * period;
        start += first * period;
    }
    // Stops are charged to the canvas's points after repeating, when their number is final.
    canvas.GetPoints().Take(stops.size());
    const double coords[] = {start, 0, end, 0};
    return PDF::MakeGradient(canvas->GetFactory(), stops, 2, true, coords, matrix, canvas.GetBox());
}

} // namespace QV::GDIPlus
