#include "pdf/content/colors/ShadingPicture.h"

#include "pdf/content/colors/MeshReader.h"
#include "pdf/content/colors/ShadingFunction.h"
#include "pdf/core/objects/ValueConversions.h"
#include "system/drawing/Brush.h"

namespace QV::PDF {

namespace {

using Drawing::Pixel;

Pixel ToPixel(const float (&rgb)[3])
{
    return Drawing::Color{rgb[0], rgb[1], rgb[2], 1}.ToPixel();
}

/// How many pixels of something simple take as long as one answer of a function: some are whole programs.
std::uint64_t GetCost(IObject* function)
{
    constexpr std::uint64_t usual = 8, bytes_of_step = 8;
    const auto count = [](IObject* single) {
        IStreamObject* program = As<IStreamObject>(single);
        return usual + (program ? program->GetDecodedData()->GetSize() / bytes_of_step : 0);
    };
    IArray* several = As<IArray>(function);
    if (!several) return count(function);
    std::uint64_t sum = 0;
    for (std::uint32_t index = 0; index < several->GetCount(); ++index) sum += count(several->Get(index));
    return sum;
}

/// A function of the place in its domain.
struct PlaneFunction {
    explicit PlaneFunction(IDictionary& shading)
        : function(shading.Get("Function")),
          matrix(ArrayToMatrix(shading.GetArray("Matrix")))
    {
        const FunctionNumbers domain = ReadNumbers(shading.GetArray("Domain"));
        if (domain.size() >= 4) area = {domain[0], domain[2], domain[1] - domain[0], domain[3] - domain[2]};
    }

    CShadingFunction function;
    qv_matrix matrix;
    qv_rect area{0, 0, 1, 1};
};

void DrawPlaneFunction(IDictionary& shading, const ICSTransformer& space, RenderingIntent intent,
                       const qv_matrix& matrix, bool spreads, Drawing::Bitmap& bitmap, CStepBudget& steps)
{
    PlaneFunction plane(shading);
    qv_matrix inverse = plane.matrix * matrix;
    if (!plane.function.IsUsable() || !inverse.Invert()) return;
    const double right = plane.area.GetMaxX(), bottom = plane.area.GetMaxY();
    FunctionNumbers components(space.GetComponentCount());
    const auto [width, height] = bitmap.GetSize();
    // Slow functions answer for several pixels at once.
    constexpr std::int32_t most = 64;
    const double cost = double(GetCost(shading.Get("Function"))) * width * height;
    const std::int32_t block =
        std::int32_t(std::clamp(std::ceil(std::sqrt(cost / double(steps.GetLeft() / 2 + 1))), 1.0, double(most) + 1));
    if (block > most || !steps.TryTake(std::uint64_t(cost / block / block))) {
        steps = CStepBudget(0);
        return;
    }
    for (std::int32_t y = 0; y < height; ++y) {
        Pixel* pixels = bitmap.GetPixels(y);
        if (y % block) {
            std::copy_n(bitmap.GetPixels(y - 1), width, pixels);
            continue;
        }
        for (std::int32_t x = 0; x < width; ++x) {
            if (x % block) {
                pixels[x] = pixels[x - 1];
                continue;
            }
            const qv_point place = qv_point(x + 0.5 * block, y + 0.5 * block).Transformed(inverse);
            const qv_point inside(std::clamp(place.x, plane.area.x, right), std::clamp(place.y, plane.area.y, bottom));
            if (!spreads && !(inside == place)) continue;
            const float inputs[] = {float(inside.x), float(inside.y)};
            plane.function.Evaluate(inputs, components);
            float rgb[3] = {};
            space.Convert(components, rgb, intent);
            pixels[x] = ToPixel(rgb);
        }
    }
}

/// What the numbers of a mesh are as colours.
class CMeshColors {
public:
    CMeshColors(IDictionary& shading, const ICSTransformer& space, RenderingIntent intent)
        : space_(space),
          intent_(intent),
          count_(shading.Get("Function") ? 1 : space.GetComponentCount())
    {
        // One number has few colours, and to ask for each of them takes as long as all the rest.
        const FunctionNumbers decode = ReadNumbers(shading.GetArray("Decode"));
        const bool has_function = shading.Get("Function");
        const bool has_steps = !has_function && space.GetFamily() == ColorSpaceFamily::Indexed;
        if (count_ != 1 || has_steps || decode.size() < 6) return;
        CShadingFunction function(shading.Get("Function"));
        if (has_function && !function.IsUsable()) return;
        low_ = decode[4], high_ = decode[5];
        FunctionNumbers components(space.GetComponentCount());
        for (std::size_t index = 0; index <= TableSize; ++index) {
            const float input = low_ + (high_ - low_) * float(index) / TableSize;
            if (has_function)
                function.Evaluate({&input, 1}, components);
            else
                components[0] = input;
            float rgb[3] = {};
            space.Convert(components, rgb, intent);
            table_.push_back(ToPixel(rgb));
        }
    }

    std::uint32_t GetCount() const { return count_; }
    Pixel Get(const float* numbers) const
    {
        if (!table_.empty()) {
            const float share = high_ == low_ ? 0 : (numbers[0] - low_) / (high_ - low_);
            return table_[std::size_t(std::clamp(share, 0.0f, 1.0f) * TableSize + 0.5f)];
        }
        float rgb[3] = {};
        space_.Convert({numbers, count_}, rgb, intent_);
        return ToPixel(rgb);
    }

private:
    static constexpr std::size_t TableSize = 1024;

    const ICSTransformer& space_;
    RenderingIntent intent_;
    std::uint32_t count_;
    float low_ = 0, high_ = 1;
    std::vector<Pixel> table_;
};

class CMeshBounds final : public IMeshReceiver {
public:
    void AddTriangle(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c) override
    {
        for (const MeshVertex* vertex : {&a, &b, &c}) Add(vertex->place);
    }
    void AddPatch(const MeshPatch& patch) override
    {
        for (const auto& row : patch.points)
            for (const qv_point& point : row) Add(point);
    }
    qv_rect Get() const { return is_empty_ ? qv_rect() : qv_rect(low_.x, low_.y, high_.x - low_.x, high_.y - low_.y); }

private:
    void Add(const qv_point& point)
    {
        low_ = is_empty_ ? point : qv_point(std::min(low_.x, point.x), std::min(low_.y, point.y));
        high_ = is_empty_ ? point : qv_point(std::max(high_.x, point.x), std::max(high_.y, point.y));
        is_empty_ = false;
    }

    bool is_empty_ = true;
    qv_point low_, high_;
};

class CMeshPainter final : public IMeshReceiver {
public:
    CMeshPainter(const CMeshColors& colors, const qv_matrix& matrix, Drawing::Bitmap& bitmap, CStepBudget& steps)
        : colors_(colors),
          matrix_(matrix),
          bitmap_(bitmap),
          steps_(steps)
    {}

    void AddTriangle(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c) override
    {
        MeshVertex corners[] = {a, b, c};
        for (MeshVertex& corner : corners) corner.place = corner.place.Transformed(matrix_);
        Fill(corners[0], corners[1], corners[2], 0);
    }

    /// As a net of triangles that are too small to show corners.
    void AddPatch(const MeshPatch& patch) override
    {
        qv_point points[4][4];
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) points[i][j] = patch.points[i][j].Transformed(matrix_);
        double across = 0, along = 0;
        for (int line = 0; line < 4; ++line) {
            double lengths[2] = {};
            for (int piece = 0; piece < 3; ++piece) {
                lengths[0] += (points[piece + 1][line] - points[piece][line]).GetLength();
                lengths[1] += (points[line][piece + 1] - points[line][piece]).GetLength();
            }
            across = std::max(across, lengths[0]);
            along = std::max(along, lengths[1]);
        }
        const int columns = CountPieces(across), rows = CountPieces(along);
        constexpr std::uint64_t steps_of_piece = 16;
        if (!steps_.TryTake(std::uint64_t(columns) * std::uint64_t(rows) * steps_of_piece)) return;
        // Where a patch folds over itself, the part further along lies above: a row after the other, then.
        std::vector<MeshVertex> last, row;
        for (int line = 0; line <= rows; ++line, last.swap(row)) {
            row.clear();
            for (int column = 0; column <= columns; ++column)
                row.push_back(GetVertex(patch, points, double(column) / columns, double(line) / rows));
            for (std::size_t index = 1; index < last.size(); ++index) {
                Fill(last[index - 1], last[index], row[index - 1], Overlap);
                Fill(last[index], row[index - 1], row[index], Overlap);
            }
        }
    }

private:
    /// Pixels that pieces of a patch reach further, since those of its neighbour may have other corners.
    static constexpr double Overlap = 0.1;

    static int CountPieces(double pixels)
    {
        constexpr double longest = 5;
        return int(std::clamp(std::ceil(pixels / longest), 1.0, 256.0));
    }

    MeshVertex GetVertex(const MeshPatch& patch, const qv_point (&points)[4][4], double u, double v) const
    {
        const auto weights = [](double t) {
            const double s = 1 - t;
            return std::array{s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
        };
        const auto across = weights(u), along = weights(v);
        MeshVertex vertex;
        for (std::size_t i = 0; i < 4; ++i)
            for (std::size_t j = 0; j < 4; ++j) {
                const double weight = across[i] * along[j];
                vertex.place += {points[i][j].x * weight, points[i][j].y * weight};
            }
        const double shares[] = {(1 - u) * (1 - v), (1 - u) * v, u * v, u * (1 - v)};
        for (std::size_t index = 0; index < colors_.GetCount(); ++index)
            for (std::size_t corner = 0; corner < 4; ++corner)
                vertex.numbers[index] += float(shares[corner]) * patch.corners[corner][index];
        return vertex;
    }

    /// The pixels whose centres lie inside, or up to `overlap` beside it.
    void Fill(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c, double overlap)
    {
        const qv_point ab = b.place - a.place, ac = c.place - a.place;
        const double area = ab.x * ac.y - ab.y * ac.x;
        if (!std::isfinite(area) || area == 0 || !steps_.TryTake(8)) return;
        const auto [top, bottom] = std::minmax({a.place.y, b.place.y, c.place.y});
        const Drawing::PixelSize size = bitmap_.GetSize();
        const auto first_of = [](double edge, std::int32_t end) {
            return std::int32_t(std::clamp(std::ceil(edge - 0.5), 0.0, double(end)));
        };
        const std::int32_t last = first_of(bottom + overlap, size.height);
        for (std::int32_t y = first_of(top - overlap, size.height); y < last; ++y) {
            double left = INFINITY, right = -INFINITY;
            const double middle = std::clamp(y + 0.5, top, bottom);
            for (const auto& [from, to] : {std::pair(&a, &b), std::pair(&b, &c), std::pair(&c, &a)})
                CrossSide(from->place, to->place, middle, left, right);
            const std::int32_t start = first_of(left - overlap, size.width),
                               end = first_of(right + overlap, size.width);
            if (start >= end) continue;
            if (!steps_.TryTake(std::uint64_t(end - start))) return;
            // The numbers are a plane over the triangle, and go on beside it as they end there.
            const double first = std::clamp(start + 0.5, left, right);
            const double dx = first - a.place.x, dy = middle - a.place.y;
            const double to_b = (dx * ac.y - dy * ac.x) / area, to_c = (dy * ab.x - dx * ab.y) / area;
            float base[MostComponents], slopes[MostComponents], numbers[MostComponents];
            for (std::size_t index = 0; index < colors_.GetCount(); ++index) {
                const double from_a = b.numbers[index] - a.numbers[index],
                             further = c.numbers[index] - a.numbers[index];
                base[index] = float(a.numbers[index] + to_b * from_a + to_c * further);
                slopes[index] = float((ac.y * from_a - ab.y * further) / area);
            }
            Pixel* pixels = bitmap_.GetPixels(y);
            for (std::int32_t x = start; x < end; ++x) {
                const float distance = float(std::clamp(x + 0.5, left, right) - first);
                for (std::size_t index = 0; index < colors_.GetCount(); ++index)
                    numbers[index] = base[index] + slopes[index] * distance;
                pixels[x] = colors_.Get(numbers);
            }
        }
    }

    /// Neighbours share sides, so both have to find the same place there.
    static void CrossSide(qv_point from, qv_point to, double y, double& left, double& right)
    {
        if (from.y > to.y || (from.y == to.y && from.x > to.x)) std::swap(from, to);
        if (y < from.y || y > to.y) return;
        const double x = to.y == from.y ? from.x : from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y);
        left = std::min(left, x);
        right = std::max(right, to.y == from.y ? to.x : x);
    }

    const CMeshColors& colors_;
    qv_matrix matrix_;
    Drawing::Bitmap& bitmap_;
    CStepBudget& steps_;
};

} // namespace

bool IsDrawnShading(std::int32_t type)
{
    return type == 1 || (type >= 4 && type <= 7);
}

qv_rect GetShadingBounds(IDictionary& shading, const ICSTransformer& space)
{
    if (shading.GetNumber("ShadingType", 0) == 1) {
        const PlaneFunction plane(shading);
        qv_rect bounds = plane.area;
        bounds.Transform(plane.matrix);
        return bounds;
    }
    IStreamObject* mesh = As<IStreamObject>(&shading);
    CMeshBounds bounds;
    if (mesh) ReadMesh(*mesh, shading.Get("Function") ? 1 : space.GetComponentCount(), bounds);
    return bounds.Get();
}

void DrawShading(IDictionary& shading, const ICSTransformer& space, RenderingIntent intent, const qv_matrix& matrix,
                 bool spreads, Drawing::Bitmap& bitmap, CStepBudget& steps)
{
    if (shading.GetNumber("ShadingType", 0) == 1)
        return DrawPlaneFunction(shading, space, intent, matrix, spreads, bitmap, steps);
    IStreamObject* mesh = As<IStreamObject>(&shading);
    if (!mesh) return;
    const CMeshColors colors(shading, space, intent);
    CMeshPainter painter(colors, matrix, bitmap, steps);
    ReadMesh(*mesh, colors.GetCount(), painter);
}

} // namespace QV::PDF
