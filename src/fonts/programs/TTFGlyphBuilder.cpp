// TrueType fonts made from the outlines of other fonts.
#include "base/Numbers.h"
#include "fonts/programs/TTFTables.h"

namespace QV {

namespace {

/// Fine enough that two quadratic curves in place of each cubic one don't show.
constexpr std::uint16_t FinestUnitsPerEm = 16384;
// Halving stops here, even when a glyph still doesn't fit.
constexpr std::uint16_t CoarsestUnitsPerEm = 16;

struct Box {
    std::int16_t left = 0, bottom = 0, right = 0, top = 0;
    bool is_empty = true;

    // The first point replaces the zeros, so that a glyph far from the origin doesn't get a box
    // that reaches back to it.
    void Add(std::int16_t x, std::int16_t y)
    {
        if (std::exchange(is_empty, false)) left = right = x, bottom = top = y;
        left = std::min(left, x), right = std::max(right, x);
        bottom = std::min(bottom, y), top = std::max(top, y);
    }
    /// Files name each point by its distance from the one before it.
    bool HasShortDistances() const { return right - left <= 0x7FFF && top - bottom <= 0x7FFF; }
    // Two opposite corners are enough. An empty box is skipped, as its zeros would pull the origin
    // in.
    void Add(const Box& other)
    {
        if (other.is_empty) return;
        Add(other.left, other.bottom);
        Add(other.right, other.top);
    }
    void Put(CFontDataWriter& table) const
    {
        for (const std::int16_t value : {left, bottom, right, top}) table.Put16(std::uint16_t(value));
    }
};

/// Collects one glyph, which comes in em units.
class CTTFGlyphBuilder final : public CRefCounter<IGlyphBuilder> {
public:
    explicit CTTFGlyphBuilder(std::uint16_t units_per_em) : units_per_em_(units_per_em) {}

    void BeginGlyph(std::uint16_t) override {}
    void MoveTo(double x, double y) override
    {
        ClosePath();
        AddPoint(x, y, true);
    }
    void LineTo(double x, double y) override { AddPoint(x, y, true); }
    void QuadTo(double control_x, double control_y, double x, double y) override
    {
        AddPoint(control_x, control_y, false);
        AddPoint(x, y, true);
    }
    // Halves the curve and replaces each half by a quadratic one with the control point (3(c1 +
    // c2) - p0 - p3) / 4: for 0, 1, 2, 3 that is (9 - 0 - 3) / 4 = 1.5. The start is `last_`,
    // copied before QuadTo() moves it on.
    void CubicTo(double x1, double y1, double x2, double y2, double x, double y) override
    {
        const qv_point curve[4] = {last_, {x1, y1}, {x2, y2}, {x, y}};
        qv_point halves[2][4];
        SplitCubicBezier(curve, 0.5, halves[0], halves[1]);
        for (const auto& half : halves)
            QuadTo((3 * (half[1].x + half[2].x) - half[0].x - half[3].x) / 4,
                   (3 * (half[1].y + half[2].y) - half[0].y - half[3].y) / 4, half[3].x, half[3].y);
    }
    void ClosePath() override
    {
        // Wraps around without points, but is not used then. A contour that has already ended is
        // not ended again, so MoveTo(), EndGlyph() and DrawGlyphs() may all call this.
        const std::size_t last = points_.size() - 1;
        if (!points_.empty() && (contour_ends_.empty() || contour_ends_.back() != last))
            contour_ends_.push_back(std::uint16_t(last));
    }
    void EndGlyph() override { ClosePath(); }

    const Box& GetBox() const { return box_; }
    /// False when the units are too small for numbers of 16 bits.
    bool Fits() const { return fits_ && box_.HasShortDistances(); }
    std::size_t GetPointCount() const { return points_.size(); }
    std::size_t GetContourCount() const { return contour_ends_.size(); }

    void Write(CFontDataWriter& glyf) const
    {
        // An empty glyph takes no bytes: its offset in "loca" equals the next one.
        if (points_.empty()) return;
        glyf.Put16(std::uint32_t(contour_ends_.size()));
        box_.Put(glyf);
        for (const std::uint16_t end : contour_ends_) glyf.Put16(end);
        // No instructions.
        glyf.Put16(0);
        // Only the lowest flag bit, on or off the curve, is ever set. Without the bits for short
        // or repeated values, each distance below takes a full 16 bits.
        for (const Point& point : points_) glyf.Put8(point.is_on);
        Point last{};
        // The first distance is measured from 0. A difference beyond 16 signed bits would wrap,
        // which Fits() reports through the size of the box.
        for (const Point& point : points_) glyf.Put16(std::uint16_t(point.x - last.x)), last = point;
        last = {};
        for (const Point& point : points_) glyf.Put16(std::uint16_t(point.y - last.y)), last = point;
    }

private:
    struct Point {
        std::int16_t x, y;
        bool is_on;
    };

    void AddPoint(double x, double y, bool is_on)
    {
        // Kept unrounded, and even when the point is dropped, so that the next cubic curve starts
        // where the font meant it to.
        last_ = {x, y};
        // More than a glyph can count; what is cut off was no letter.
        if (points_.size() >= 0xFFFF) return;
        const Point point{ToUnits(x), ToUnits(y), is_on};
        points_.push_back(point);
        box_.Add(point.x, point.y);
    }

    // A value out of range is clamped and remembered in `fits_`, which stays false for the rest of
    // the glyph. 2.5 em are 40960 units at 16384 per em and don't fit; at 8192 they are 20480 and
    // do.
    std::int16_t ToUnits(double value)
    {
        const double units = std::round(value * units_per_em_);
        fits_ = fits_ && std::abs(units) <= 0x7FFF;
        return ClampTo<std::int16_t>(units);
    }

    const std::uint16_t units_per_em_;
    bool fits_ = true;
    std::vector<Point> points_;
    std::vector<std::uint16_t> contour_ends_;
    Box box_;
    qv_point last_;
};

// Must keep the layout of 54 bytes: MakeOS2Table() reads the box and the style from it. The
// checksum adjustment at offset 8 stays 0 until CTTFTableSet::Write() computes it in its own copy.
std::vector<std::uint8_t> MakeHead(const Box& box, std::uint16_t units_per_em)
{
    CFontDataWriter head;
    head.Put32(0x00010000);
    head.PutZeros(8);
    head.Put32(0x5F0F3CF5);
    head.Put16(0);
    head.Put16(units_per_em);
    head.PutZeros(16);
    box.Put(head);
    head.PutZeros(4);
    head.Put16(0);
    // Long offsets.
    head.Put16(1);
    head.Put16(0);
    return head.Take();
}

// Leaves the widest advance and the number of metrics at 0, for SetHorizontalMetrics() to fill in.
// The descent comes out negative or 0 whichever sign the font gives it, as long as the font states
// an ascent.
std::vector<std::uint8_t> MakeHorizontalHeader(const IFontFile& font, std::uint16_t units_per_em, const Box& box)
{
    std::int16_t ascent = box.top, descent = box.bottom;
    // Where a font says how high its lines are, that doesn't change with the letters that are drawn.
    if (font.GetAscent() > 0) {
        const auto to_units = [&](double value) { return ClampTo<std::int16_t>(std::round(value * units_per_em)); };
        ascent = to_units(font.GetAscent());
        descent = to_units(-std::fabs(font.GetDescent()));
    }
    std::vector<std::uint8_t> hhea(36);
    SetTableValue(hhea, 0, 1);
    SetTableValue(hhea, 4, std::uint16_t(ascent));
    SetTableValue(hhea, 6, std::uint16_t(descent));
    return hhea;
}

// Points and contours are the largest numbers in one glyph, not sums over the font.
std::vector<std::uint8_t> MakeMaximumProfile(std::size_t glyphs, std::size_t points, std::size_t contours)
{
    std::vector<std::uint8_t> maxp(32);
    SetTableValue(maxp, 0, 1);
    SetTableValue(maxp, 4, std::uint32_t(glyphs));
    SetTableValue(maxp, 6, std::uint32_t(points));
    SetTableValue(maxp, 8, std::uint32_t(contours));
    SetTableValue(maxp, 14, 1);
    return maxp;
}

/// False when a glyph is too large for these units. It has been cut off then.
bool DrawGlyphs(const IFontFile& font, const GlyphWidths* widths, const GlyphSet* glyphs, std::uint16_t units_per_em,
                CTTFTableSet& tables)
{
    // Even a font that reports no glyphs gets a glyph 0.
    const std::uint32_t count = std::max<std::uint32_t>(font.GetGlyphCount(), 1);
    CFontDataWriter glyf, loca;
    std::vector<GlyphMetric> metrics;
    Box box;
    std::size_t points = 0, contours = 0;
    bool all_fit = true;
    for (std::uint32_t glyph = 0; glyph < count; ++glyph) {
        // Each offset is noted before its glyph is written; the one behind the loop marks the end
        // of the last glyph, so there is one more offset than glyphs.
        loca.Put32(std::uint32_t(glyf.GetSize()));
        const auto given = widths ? widths->find(std::uint16_t(glyph)) : GlyphWidths::const_iterator();
        const bool is_given = widths && given != widths->end();
        CTTFGlyphBuilder builder(units_per_em);
        // A glyph outside the subset stays empty but keeps its number and its advance, so that the
        // glyph numbers in texts and in the "cmap" remain right.
        if (!glyphs || glyphs->contains(std::uint16_t(glyph)))
            font.GetGlyphOutline(std::uint16_t(glyph), builder, is_given ? given->second : 0);
        builder.ClosePath();
        builder.Write(glyf);
        // Pads to a multiple of four: 13 bytes get 3 zeros, 16 get none.
        glyf.PutZeros(-glyf.GetSize() & 3);
        const double width = is_given ? given->second : font.GetAdvanceWidth(std::uint16_t(glyph));
        const double advance = std::round(width * units_per_em);
        // The loop goes on after a misfit, since the tables of the last attempt are used even if
        // something was cut off.
        all_fit = all_fit && builder.Fits() && advance <= 0xFFFF;
        // Other programs move an outline to its bearing.
        metrics.push_back({ClampTo<std::uint16_t>(advance), builder.GetBox().left});
        box.Add(builder.GetBox());
        points = std::max(points, builder.GetPointCount());
        contours = std::max(contours, builder.GetContourCount());
    }
    loca.Put32(std::uint32_t(glyf.GetSize()));
    tables.Set(MakeTag("glyf"), glyf.Take());
    tables.Set(MakeTag("loca"), loca.Take());
    tables.Set(MakeTag("maxp"), MakeMaximumProfile(count, points, contours));
    tables.Set(MakeTag("head"), MakeHead(box, units_per_em));
    tables.Set(MakeTag("hhea"), MakeHorizontalHeader(font, units_per_em, box));
    // Edits "hhea", so it has to come after that table is set.
    SetHorizontalMetrics(tables, metrics);
    return all_fit;
}

} // namespace

void WriteOutlinesAsTrueType(const IFontFile& font, IStream& target, const GlyphWidths* widths,
                             const CharacterGlyphs* characters, std::u16string_view name_suffix, const GlyphSet* glyphs)
{
    CTTFTableSet tables;
    // Brackets and roots of mathematics are many lines high.
    std::uint16_t units_per_em = FinestUnitsPerEm;
    // Each attempt replaces the tables of the one before. A bracket 3 em high needs 49152 units at
    // 16384 per em, but 24576 at 8192, where the loop ends if all else fits too.
    while (!DrawGlyphs(font, widths, glyphs, units_per_em, tables) && units_per_em > CoarsestUnitsPerEm)
        units_per_em /= 2;
    const auto make_name = [&](std::u16string name) { return (name.empty() ? u"qv" : name).append(name_suffix); };
    tables.Set(MakeTag("name"), MakeNameTable(make_name(font.GetName()), make_name(font.GetFullName())));
    // Takes the box and the style from "head", which therefore has to be there already, in its
    // final units.
    tables.Set(MakeTag("OS/2"), MakeOS2Table(tables.Get(MakeTag("head"))));
    tables.Set(MakeTag("cmap"), MakeUnicodeCMap(characters ? *characters : CharacterGlyphs(), font.GetGlyphCount()));
    // No glyph names.
    std::vector<std::uint8_t> post(32);
    SetTableValue(post, 0, 3);
    tables.Set(MakeTag("post"), std::move(post));
    tables.Write(target);
}

} // namespace QV
