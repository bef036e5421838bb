#include "import/metafile/GDIPlusObjects.h"

#include "import/metafile/GDIPlusBrushes.h"

namespace QV::GDIPlus {

using Drawing::GeometryBuilder;
using Metafile::CArea;

Object CObjectReader::ReadObject(const CRecordData& record)
{
    enum : std::uint32_t { Brush = 1, Pen, Path, Region, Image, Font, StringFormat, ImageAttributes };
    constexpr std::uint64_t least_sizes[] = {0, 20, 32, 24, 20, 20, 36, 72, 36};
    const std::uint32_t kind = GetFlags(record) >> 8 & 0x7F;
    if (kind < Brush || kind > ImageAttributes) return {};
    record.Require(0, least_sizes[kind]);
    CDataCursor cursor(record.GetRest(HeaderSize));
    switch (kind) {
    case Brush:
        if (BrushPtr brush = ReadBrush(cursor)) return brush;
        return {};
    case Pen: return ReadPen(cursor);
    case Path: return ReadPath(cursor);
    case Region:
        // Version and number of nodes.
        cursor.TakePart(8);
        if (const std::optional<CArea> area = ReadRegion(cursor)) return *area;
        return {};
    case Image: return std::make_shared<CGDIPlusImage>(cursor.TakeRest());
    case Font: return ReadFont(cursor);
    case StringFormat: return ReadStringFormat(cursor);
    default: return CGDIPlusImageAttributes{record.Get<std::uint32_t>(20), record.Get<std::uint32_t>(24)};
    }
}

PathPtr CObjectReader::ReadPath(CDataCursor& cursor)
{
    enum : std::uint8_t { Kind = 7, Start = 0, Line = 1, Curve = 3, Close = 0x80 };
    constexpr std::uint16_t packed_types = 0x1000;
    cursor.Take<std::uint32_t>();
    const auto count = cursor.Take<std::uint32_t>();
    const auto flags = std::uint16_t(cursor.Take<std::uint32_t>());
    const std::vector<qv_point> points = TakePoints(cursor, count, flags);
    if (flags & packed_types) ThrowError(Error::InvalidFormat);
    const std::span<const std::uint8_t> types = cursor.TakePart(count).GetBytes();
    GeometryBuilder builder;
    for (std::size_t index = 0; index < count; ++index) {
        const qv_point& point = points[index];
        const std::uint8_t kind = types[index] & Kind;
        if (kind == Start || index == 0) {
            builder.MoveTo(point.x, point.y);
        } else if (kind == Line) {
            builder.LineTo(point.x, point.y);
        } else if (kind == Curve && index + 2 < count) {
            index += 2;
            builder.CubicTo(point.x, point.y, points[index - 1].x, points[index - 1].y, points[index].x,
                            points[index].y);
        }
        if (types[index] & Close) builder.Close();
    }
    return builder.Finish(flags & RecordFlag::Special ? Drawing::FillRule::NonZero : Drawing::FillRule::EvenOdd);
}

// Pens

/// Ends that are wider than the line have no place in PDF. Null for all others.
static LineCapPtr MakeAnchor(std::uint32_t kind)
{
    enum : std::uint32_t { Triangle = 3, Square = 0x11, Round, Diamond, Arrow };
    constexpr double half_square = 0.7071067811865476, arrow_length = 1.7320508075688772;
    SLineCap cap;
    GeometryBuilder builder;
    const auto add = [&](std::initializer_list<qv_point> corners) {
        for (const qv_point& corner : corners)
            &corner == corners.begin() ? builder.MoveTo(corner.x, corner.y) : builder.LineTo(corner.x, corner.y);
        builder.Close();
    };
    switch (kind) {
    case Triangle: add({{-0.5, 0}, {0, 0.5}, {0.5, 0}}); break;
    case Square:
        cap.area = Drawing::Geometry::CreateRectangle({-half_square, -half_square, 2 * half_square, 2 * half_square});
        break;
    case Round: cap.area = Drawing::Geometry::CreateEllipse({-1, -1, 2, 2}); break;
    case Diamond: add({{-1, 0}, {0, 1}, {1, 0}, {0, -1}}); break;
    case Arrow:
        add({{-1, -arrow_length}, {0, 0}, {1, -arrow_length}});
        cap.inset = 1;
        break;
    default: return nullptr;
    }
    if (!cap.area) cap.area = builder.Finish();
    return std::make_shared<const SLineCap>(std::move(cap));
}

std::shared_ptr<const CGDIPlusPen> CObjectReader::ReadPen(CDataCursor& cursor)
{
    CGDIPlusPen pen;
    cursor.TakePart(8);
    const auto flags = cursor.Take<std::uint32_t>();
    cursor.Take<std::uint32_t>();
    pen.width = std::fabs(cursor.Take<float>());
    const auto take = [&](std::uint32_t flag, auto& value) {
        if (flags & flag) value = cursor.Take<std::decay_t<decltype(value)>>();
    };
    std::uint32_t alignment = 0;
    constexpr std::uint32_t inset = 1, custom_dashes = 5;
    if (flags & 0x0001) cursor.TakePart(24);
    take(0x0002, pen.start_cap);
    take(0x0004, pen.end_cap);
    take(0x0008, pen.join);
    take(0x0010, pen.miter_limit);
    take(0x0020, pen.line_style);
    take(0x0040, pen.dash_cap);
    take(0x0080, pen.dash_offset);
    if (flags & 0x0100) {
        pen.dashes = cursor.TakeArray<float>(cursor.Take<std::uint32_t>());
        pen.line_style = custom_dashes;
    }
    take(0x0200, alignment);
    pen.is_inset = alignment == inset;
    if (flags & 0x0400) cursor.TakeArray<float>(cursor.Take<std::uint32_t>());
    if (flags & 0x0800) pen.start = ReadLineCap(CDataCursor(cursor.TakeSizedPart()));
    if (flags & 0x1000) pen.end = ReadLineCap(CDataCursor(cursor.TakeSizedPart()));
    if (!pen.start) pen.start = MakeAnchor(pen.start_cap);
    if (!pen.end) pen.end = MakeAnchor(pen.end_cap);
    pen.brush = ReadBrush(cursor);
    if (!pen.brush) ThrowError(Error::InvalidFormat);
    return std::make_shared<const CGDIPlusPen>(std::move(pen));
}

LineCapPtr CObjectReader::ReadLineCap(CDataCursor cursor)
{
    enum : std::uint32_t { Drawn, Arrow };
    cursor.Take<std::uint32_t>();
    const auto kind = cursor.Take<std::uint32_t>();
    if (kind == Arrow) return ReadArrowCap(cursor);
    if (kind != Drawn) return nullptr;
    SLineCap cap;
    const auto flags = cursor.Take<std::uint32_t>();
    cursor.Take<std::uint32_t>();
    cap.inset = cursor.Take<float>();
    cursor.TakePart(8);
    cap.join = cursor.Take<std::uint32_t>();
    cap.miter_limit = cursor.Take<float>();
    cap.line_width = cursor.Take<float>();
    cursor.TakePart(16);
    const auto take_path = [&] {
        CDataCursor part(cursor.TakeSizedPart());
        return ReadPath(part);
    };
    if (flags & 1) cap.area = take_path();
    if (flags & 2) cap.line = take_path();
    return std::make_shared<const SLineCap>(std::move(cap));
}

LineCapPtr CObjectReader::ReadArrowCap(CDataCursor& cursor)
{
    SLineCap cap;
    const double width = cursor.Take<float>(), height = cursor.Take<float>(), inset = cursor.Take<float>();
    const bool is_filled = cursor.Take<std::uint32_t>();
    cursor.TakePart(8);
    cap.join = cursor.Take<std::uint32_t>();
    cap.miter_limit = cursor.Take<float>();
    cap.line_width = cursor.Take<float>();
    cursor.TakePart(16);
    GeometryBuilder builder;
    builder.MoveTo(-width / 2, -height);
    builder.LineTo(0, 0);
    builder.LineTo(width / 2, -height);
    if (is_filled) {
        builder.LineTo(0, inset - height);
        builder.Close();
    }
    (is_filled ? cap.area : cap.line) = builder.Finish();
    cap.inset = is_filled ? height - inset : 0;
    return std::make_shared<const SLineCap>(std::move(cap));
}

// Regions

std::optional<CArea> CObjectReader::ReadRegion(CDataCursor& cursor)
{
    enum : std::uint32_t { Rectangle = 0x10000000, Path, Empty, Infinite };
    // Nobody knows yet how large the drawing will show it.
    constexpr double tolerance = 0.01;
    const CDepthGuard guard(region_depth_, Metafile::Limits::RegionDepth);
    const auto kind = cursor.Take<std::uint32_t>();
    if (kind >= 1 && kind <= 5) {
        const std::optional<CArea> left = ReadRegion(cursor), right = ReadRegion(cursor);
        if (!left || !right) ThrowError(Error::InvalidFormat);
        return CArea::Combine(*left, *right, CArea::Mode(kind), import_.GetPoints(), tolerance);
    }
    switch (kind) {
    case Rectangle: {
        const qv_rect box = cursor.TakeRect();
        return box.width == 0 && box.height == 0 ? CArea::CreateEmpty()
                                                 : CArea(Drawing::Geometry::CreateRectangle(box));
    }
    case Path: {
        CDataCursor part(cursor.TakeSizedPart());
        return CArea(ReadPath(part));
    }
    case Empty: return CArea::CreateEmpty();
    case Infinite: return CArea();
    default: return std::nullopt;
    }
}

// Texts

static std::u16string TakeText(CDataCursor& cursor, std::uint64_t length)
{
    const std::vector<char16_t> units = cursor.TakeArray<char16_t>(length);
    return {units.begin(), units.end()};
}

CGDIPlusFont CObjectReader::ReadFont(CDataCursor& cursor)
{
    CGDIPlusFont font;
    cursor.Take<std::uint32_t>();
    font.size = cursor.Take<float>();
    font.unit = cursor.Take<std::uint32_t>();
    const auto style = cursor.Take<std::uint32_t>();
    font.is_bold = style & 1;
    font.is_italic = style & 2;
    font.is_underlined = style & 4;
    font.is_struck_out = style & 8;
    cursor.Take<std::uint32_t>();
    font.family = TakeText(cursor, cursor.Take<std::uint32_t>());
    return font;
}

CGDIPlusStringFormat CObjectReader::ReadStringFormat(CDataCursor& cursor)
{
    CGDIPlusStringFormat format;
    cursor.Take<std::uint32_t>();
    format.flags = cursor.Take<std::uint32_t>();
    cursor.Take<std::uint32_t>();
    format.alignment = cursor.Take<std::uint32_t>();
    format.line_alignment = cursor.Take<std::uint32_t>();
    // Digits, the offset of the first tab, keys.
    cursor.TakePart(16);
    format.leading_margin = cursor.Take<float>();
    format.trailing_margin = cursor.Take<float>();
    format.tracking = cursor.Take<float>();
    format.trimming = cursor.Take<std::uint32_t>();
    const auto tabs = cursor.Take<std::uint32_t>(), ranges = cursor.Take<std::uint32_t>();
    format.tab_stops = cursor.TakeArray<float>(tabs);
    cursor.TakeArray<std::uint64_t>(ranges);
    return format;
}

} // namespace QV::GDIPlus
