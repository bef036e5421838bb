// Brushes as object records have them.
#include "import/metafile/GDIPlusBrushes.h"
#include "system/drawing/Flatten.h"

namespace QV::GDIPlus {

namespace {

enum BrushFlag : std::uint32_t {
    IsPath = 0x01,
    HasTransform = 0x02,
    HasColors = 0x04,
    HasFactors = 0x08,
    HasFocus = 0x40
};

// Without the flag nothing is read, so the cursor stays in front of what follows.
qv_matrix TakeTransform(CDataCursor& cursor, std::uint32_t flags)
{
    return flags & HasTransform ? Metafile::ReadMatrix(cursor.TakePart(24), 0) : qv_matrix();
}

/// What both kinds of gradients say of the way between their two colours.
struct SBlend {
    std::vector<float> positions;
    std::vector<ArgbColor> colors;
    /// In place of colours: the share of the second one.
    std::vector<float> factors;
};

// Colours win when both flags are set, and factors aren't read then. With fewer than two positions
// the result is a plain way from the first colour to the second. Callers go by whether colors is
// empty.
SBlend TakeBlend(CDataCursor& cursor, std::uint32_t flags)
{
    SBlend blend;
    if (flags & (HasColors | HasFactors)) {
        const auto count = cursor.Take<std::uint32_t>();
        blend.positions = cursor.TakeArray<float>(count);
        if (flags & HasColors)
            blend.colors = cursor.TakeArray<ArgbColor>(count);
        else
            blend.factors = cursor.TakeArray<float>(count);
    }
    for (float& position : blend.positions) position = std::clamp(position, 0.f, 1.f);
    if (blend.positions.size() < 2) return {{0, 1}, {}, {0, 1}};
    return blend;
}

BrushPtr ReadLinearGradient(CDataCursor& cursor)
{
    const auto flags = cursor.Take<std::uint32_t>();
    const auto wrap_mode = WrapMode(cursor.Take<std::uint32_t>());
    const qv_rect box = cursor.TakeRect();
    const auto start = cursor.Take<ArgbColor>(), end = cursor.Take<ArgbColor>();
    cursor.TakePart(8);
    const qv_matrix transform = TakeTransform(cursor, flags);
    const SBlend blend = TakeBlend(cursor, flags);
    PDF::GradientStops stops;
    // A share of 0.25 between the bytes 0 and 255 gives 63.75, which Blend rounds to 64. Alpha
    // goes the same way.
    for (std::size_t index = 0; index < blend.positions.size(); ++index)
        stops.push_back(MakeStop(blend.positions[index],
                                 blend.colors.empty() ? Blend(start, end, blend.factors[index]) : blend.colors[index]));
    return std::make_shared<CLinearGradientBrush>(box, std::move(stops), wrap_mode, transform);
}

/// The first figure of a path, in lines.
class CFirstFigure final : public Drawing::LineSink {
public:
    void BeginFigure(const qv_point& start, bool) override
    {
        ++figures_;
        AddLine(start);
    }
    void AddLine(const qv_point& end) override
    {
        // The start counts as a point as well, because BeginFigure raises the number before it
        // calls this. Further figures are counted but leave no points.
        if (figures_ == 1) points.push_back(end);
    }
    void EndFigure(bool) override {}

    std::vector<qv_point> points;

private:
    std::size_t figures_ = 0;
};

BrushPtr ReadPathGradient(CDataCursor& cursor, CObjectReader& reader)
{
    CPathGradientBrush::SShape shape;
    const auto flags = cursor.Take<std::uint32_t>();
    cursor.Take<std::uint32_t>();
    shape.center_color = cursor.Take<ArgbColor>();
    shape.center = cursor.TakePoint();
    shape.colors = cursor.TakeArray<ArgbColor>(cursor.Take<std::uint32_t>());
    if (flags & IsPath) {
        // The path gets a cursor of its own, so the outer one goes on behind the whole part,
        // however much ReadPath takes.
        CDataCursor part(cursor.TakeSizedPart());
        const PathPtr path = reader.ReadPath(part);
        const qv_rect bounds = path->GetBounds();
        CFirstFigure figure;
        // The last number follows the size of the path: one of 1000 by 400 gets 2.
        Drawing::Flatten(*path, {}, std::max(bounds.width, bounds.height) / 500, figure);
        shape.outline = std::move(figure.points);
    } else {
        shape.outline = TakePoints(cursor, cursor.Take<std::uint32_t>(), 0);
    }
    const qv_matrix transform = TakeTransform(cursor, flags);
    const SBlend blend = TakeBlend(cursor, flags);
    for (std::size_t index = 0; index < blend.positions.size(); ++index) {
        // A ring has either a colour or a share. Its colour starts out empty, and its share stays
        // 0 where a colour is set.
        CPathGradientBrush::SRing ring{blend.positions[index], 0, std::nullopt};
        if (blend.colors.empty())
            ring.share = blend.factors[index];
        else
            ring.color = blend.colors[index];
        shape.rings.push_back(ring);
    }
    // The focus comes last in the record, so transform and blend have to be taken before it.
    if (flags & HasFocus) {
        cursor.Take<std::uint32_t>();
        shape.focus = cursor.TakePoint();
    }
    return std::make_shared<CPathGradientBrush>(std::move(shape), transform);
}

} // namespace

// The first value is passed over and the second picks the kind, by the numbers of the enum from 0.
// Other kinds give null, so callers have to expect that.
BrushPtr CObjectReader::ReadBrush(CDataCursor& cursor)
{
    enum : std::uint32_t { Solid, Hatch, Texture, PathGradient, LinearGradient };
    cursor.Take<std::uint32_t>();
    switch (cursor.Take<std::uint32_t>()) {
    case Solid: return std::make_shared<CSolidBrush>(cursor.Take<ArgbColor>());
    case Hatch: {
        const auto style = cursor.Take<std::uint32_t>();
        const auto front = cursor.Take<ArgbColor>();
        // The front colour is taken in a statement of its own, since the order of arguments isn't
        // fixed and two reads in one call could swap the colours.
        return std::make_shared<CHatchBrush>(style, front, cursor.Take<ArgbColor>());
    }
    case Texture: {
        const auto flags = cursor.Take<std::uint32_t>();
        const auto wrap_mode = WrapMode(cursor.Take<std::uint32_t>());
        const qv_matrix transform = TakeTransform(cursor, flags);
        // The image takes the rest of the data, so the transform has to be read first.
        return std::make_shared<CTextureBrush>(import_, std::make_shared<CGDIPlusImage>(cursor.TakeRest()), wrap_mode,
                                               transform);
    }
    case PathGradient: return ReadPathGradient(cursor, *this);
    case LinearGradient: return ReadLinearGradient(cursor);
    default: return nullptr;
    }
}

} // namespace QV::GDIPlus
