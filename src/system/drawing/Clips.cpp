#include "system/drawing/Clips.h"

#include "system/drawing/Limits.h"
#include "system/drawing/Pixels.h"

#include <atomic>
#include <span>

namespace QV::Drawing {

namespace {

/// Rows that are worked out together at least.
constexpr std::int32_t RowsAtOnce = 16;

std::atomic<std::size_t> used_memory = 0;

/// Pixels from `left` on, up to `right`.
struct Span {
    std::int32_t left, right;
};

struct EdgePixel {
    std::int32_t x;
    std::uint8_t coverage;
    bool is_drawn = false;
    /// What was there when the clip first met it, what it would be if it were covered whole, and what it was made of
    /// both. When it is something else now, somebody else has drawn there.
    Pixel before = 0, inside = 0, shown = 0;
};

Rasterizer& GetRasterizer()
{
    static thread_local Rasterizer rasterizer;
    return rasterizer;
}

} // namespace

/// Which pixels lie inside, all clips around it included.
class ClipShape {
public:
    ClipShape(const PixelRect& box, ClipShape* outer, const Geometry& geometry, const qv_matrix& matrix,
              bool is_aliased)
        : box_(box),
          outer_(outer),
          geometry_(geometry.Transformed(matrix)),
          is_aliased_(is_aliased),
          depth_(outer ? outer->depth_ + 1 : 0),
          smooth_outer_(depth_ > Limits::SmoothClips ? outer->smooth_outer_ : outer)
    {}
    ~ClipShape() { used_memory -= memory_; }
    ClipShape(const ClipShape&) = delete;
    ClipShape& operator=(const ClipShape&) = delete;

    std::uint32_t GetDepth() const { return depth_; }
    void Prepare(std::int32_t top, std::int32_t bottom);
    std::span<const Span> GetSpans(std::int32_t y)
    {
        if (rows_.empty() || !GetRow(y).is_known) Prepare(y, y + 1);
        const Row& row = GetRow(y);
        return {spans_.data() + row.first_span, row.span_count};
    }

    void Open(std::int32_t y, std::int32_t x, std::int32_t count, Pixel* pixels)
    {
        if (smooth_outer_) smooth_outer_->Open(y, x, count, pixels);
        for (EdgePixel& edge : GetEdges(y, x, count)) {
            Pixel& pixel = pixels[edge.x - x];
            if (!edge.is_drawn || pixel != edge.shown) edge.before = edge.inside = pixel;
            edge.is_drawn = true;
            pixel = edge.inside;
        }
    }
    void Close(std::int32_t y, std::int32_t x, std::int32_t count, Pixel* pixels)
    {
        for (EdgePixel& edge : GetEdges(y, x, count)) {
            Pixel& pixel = pixels[edge.x - x];
            edge.inside = pixel;
            if (pixel != edge.before) pixel = MixPixels(edge.before, pixel, edge.coverage);
            edge.shown = pixel;
        }
        if (smooth_outer_) smooth_outer_->Close(y, x, count, pixels);
    }

private:
    struct Row {
        std::uint32_t first_span = 0, first_edge = 0;
        std::uint32_t span_count = 0, edge_count = 0;
        bool is_known = false;
    };
    Row& GetRow(std::int32_t y) { return rows_[std::size_t(y - box_.top)]; }
    std::span<EdgePixel> GetEdges(std::int32_t y, std::int32_t x, std::int32_t count)
    {
        const Row& row = GetRow(y);
        EdgePixel* const first = edges_.data() + row.first_edge;
        const auto find = [&](std::int32_t place) {
            return std::ranges::lower_bound(first, first + row.edge_count, place, {}, &EdgePixel::x);
        };
        return row.edge_count ? std::span(find(x), find(x + count)) : std::span<EdgePixel>();
    }
    void Measure(std::int32_t top, std::int32_t bottom);
    void AddRow(std::int32_t y, std::int32_t x, const std::uint8_t* coverage, std::int32_t count);

    PixelRect box_;
    ClipShape* outer_;
    /// In pixels.
    GeometryPtr geometry_;
    bool is_aliased_;
    std::uint32_t depth_;
    ClipShape* smooth_outer_;
    std::vector<Row> rows_;
    std::int32_t known_rows_ = 0;
    std::vector<Span> spans_;
    std::vector<EdgePixel> edges_;
    std::size_t memory_ = 0;
};

void ClipShape::Prepare(std::int32_t top, std::int32_t bottom)
{
    if (rows_.empty()) rows_.resize(std::size_t(box_.GetHeight()));
    top = std::max(top, box_.top);
    bottom = std::min(bottom, box_.bottom);
    for (std::int32_t y = top; y < bottom; ++y) {
        if (GetRow(y).is_known) continue;
        // More each time, since all lines of the shape are walked for it.
        const std::int32_t most = std::min(std::max(bottom, y + std::max(RowsAtOnce, known_rows_)), box_.bottom);
        std::int32_t end = y + 1;
        while (end < most && !GetRow(end).is_known) ++end;
        Measure(y, end);
        y = end - 1;
    }
}

void ClipShape::Measure(std::int32_t top, std::int32_t bottom)
{
    if (outer_) outer_->Prepare(top, bottom);
    Rasterizer& rasterizer = GetRasterizer();
    rasterizer.Reset({box_.left, top, box_.right, bottom}, GetCoverage(is_aliased_));
    Flatten(*geometry_, {}, PixelTolerance, rasterizer);
    rasterizer.Sweep(geometry_->GetFillRule(), [&](std::int32_t y, std::int32_t x, const std::uint8_t* coverage,
                                                   std::int32_t count) { AddRow(y, x, coverage, count); });
    for (std::int32_t y = top; y < bottom; ++y) GetRow(y).is_known = true;
    known_rows_ += bottom - top;
    used_memory -= memory_;
    memory_ = rows_.size() * sizeof(Row) + spans_.size() * sizeof(Span) + edges_.size() * sizeof(EdgePixel);
    used_memory += memory_;
}

void ClipShape::AddRow(std::int32_t y, std::int32_t x, const std::uint8_t* coverage, std::int32_t count)
{
    Row& row = GetRow(y);
    row.first_span = std::uint32_t(spans_.size());
    row.first_edge = std::uint32_t(edges_.size());
    const Span whole{box_.left, box_.right};
    const std::span<const Span> limits = outer_ ? outer_->GetSpans(y) : std::span(&whole, 1);
    auto limit = limits.begin();
    const auto add = [&](std::int32_t left, std::int32_t right) {
        while (limit != limits.end() && limit->right <= left) ++limit;
        bool is_inside = false;
        for (auto next = limit; next != limits.end() && next->left < right; ++next) {
            const Span part{std::max(left, next->left), std::min(right, next->right)};
            if (spans_.size() > row.first_span && spans_.back().right == part.left)
                spans_.back().right = part.right;
            else
                spans_.push_back(part);
            is_inside = true;
        }
        return is_inside;
    };
    const bool is_smooth =
        depth_ < Limits::SmoothClips && used_memory + edges_.size() * sizeof(EdgePixel) < Limits::ClipMemory;
    ForEachStretch(
        coverage, count, [&](std::int32_t first, std::int32_t length) { add(x + first, x + first + length); },
        [&](std::int32_t index, std::uint8_t share) {
            if (add(x + index, x + index + 1) && is_smooth) edges_.push_back({x + index, share});
        });
    row.span_count = std::uint32_t(spans_.size()) - row.first_span;
    row.edge_count = std::uint32_t(edges_.size()) - row.first_edge;
}

ClipStack ClipStack::CreateSibling() const
{
    ClipStack sibling({});
    sibling.clips_ = clips_;
    sibling.first_own_ = clips_.size();
    return sibling;
}

void ClipStack::Push(const Geometry& geometry, const qv_matrix& matrix, bool is_aliased)
{
    qv_rect rect;
    if (geometry.IsRectangle(matrix, rect) && TryPushBox(rect, is_aliased)) return;
    const Clip& outer = clips_.back();
    Clip clip{ToPixels(geometry.GetBounds(matrix), outer.box), outer.shape};
    if (clip.box.IsEmpty())
        clip = {};
    else if (used_memory < Limits::ClipMemory && (!outer.shape || outer.shape->GetDepth() < Limits::NestedClips))
        clip.shape = std::make_shared<ClipShape>(clip.box, outer.shape.get(), geometry, matrix, is_aliased);
    clips_.push_back(std::move(clip));
}

bool ClipStack::TryPushBox(const qv_rect& rect, bool is_aliased)
{
    // Edges within a hundredth of a pixel are whole ones.
    const auto is_whole = [](double value) { return std::fabs(value - std::round(value)) < 0.01; };
    if (!is_aliased && !(is_whole(rect.x) && is_whole(rect.y) && is_whole(rect.GetMaxX()) && is_whole(rect.GetMaxY())))
        return false;
    const Clip& outer = clips_.back();
    Clip clip{ToPixels(ToWholePixels(rect), outer.box), outer.shape};
    clips_.push_back(clip.box.IsEmpty() ? Clip() : std::move(clip));
    return true;
}

void ClipStack::Pop()
{
    if (clips_.size() > first_own_) clips_.pop_back();
}

void ClipStack::Prepare(const PixelRect& area) const
{
    if (!IsBox()) clips_.back().shape->Prepare(area.top, area.bottom);
}

bool ClipStack::Cut(std::int32_t y, std::int32_t& x, const std::uint8_t*& coverage, std::int32_t& count)
{
    const auto& [box, shape] = clips_.back();
    if (y < box.top || y >= box.bottom) return false;
    const auto narrow = [&](std::int32_t left, std::int32_t right) {
        const std::int32_t end = std::min(x + count, right), skipped = std::max(left - x, 0);
        x += skipped;
        coverage += skipped;
        count = end - x;
        return count > 0;
    };
    if (!narrow(box.left, box.right)) return false;
    if (!shape) return true;
    const std::span<const Span> spans = shape->GetSpans(y);
    const auto first = std::ranges::upper_bound(spans, x, {}, &Span::right);
    if (first == spans.end()) return false;
    const auto last = std::ranges::lower_bound(first, spans.end(), x + count, {}, &Span::left);
    if (last == first) return false;
    if (!narrow(first->left, (last - 1)->right)) return false;
    if (last - first == 1) return true;
    coverage_.assign(std::size_t(count), 0);
    for (auto span = first; span != last; ++span) {
        const std::int32_t left = std::max(span->left, x), right = std::min(span->right, x + count);
        std::copy(coverage + (left - x), coverage + (right - x), coverage_.data() + (left - x));
    }
    coverage = coverage_.data();
    return true;
}

ClippedRow::ClippedRow(const ClipStack& clips, std::int32_t y, std::int32_t x, std::int32_t count, Pixel* pixels)
    : shape_(clips.clips_.back().shape.get()),
      y_(y),
      x_(x),
      count_(count),
      pixels_(pixels)
{
    if (shape_) shape_->Open(y, x, count, pixels);
}

ClippedRow::~ClippedRow()
{
    if (shape_) shape_->Close(y_, x_, count_, pixels_);
}

} // namespace QV::Drawing
