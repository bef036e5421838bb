/*
 * Packs an image into bytes that the reader of ink files takes back. PackBody first walks the
 * strokes to collect their distinct attributes and matrices, because these tables stand ahead of
 * the strokes, which refer to them by index. Then it appends the bounds, both tables and the
 * strokes. Whatever starts with its length is built in a string of its own first. That goes for
 * the whole body too, so nothing reaches the target until packing has succeeded.
 */
#include "base/Numbers.h"
#include "media/InkColumns.h"
#include "media/InkFormat.h"
#include "media/InkNumbers.h"
#include "media/InkRecords.h"
#include "platform/graphics/GeometryFunctions.h"

#include <array>
#include <bit>
#include <map>

namespace QV::ISF {

namespace {

/// Each entry once, in the order of the strokes that need them.
template<class T>
class CIndexed {
public:
    // An entry's index is its place in entries_, so both must grow together: A, B, A gives 0, 1,
    // 0. The map needs an order on T, for which SAttributes has its comparison operator.
    std::uint32_t FindOrAdd(const T& entry)
    {
        const auto [place, is_new] = indexes_.try_emplace(entry, std::uint32_t(entries_.size()));
        if (is_new) entries_.push_back(entry);
        return place->second;
    }
    const std::vector<T>& GetEntries() const { return entries_; }

private:
    std::map<T, std::uint32_t> indexes_;
    std::vector<T> entries_;
};

/// Files hold floats: matrices that are equal there count as one.
using Transform = std::array<float, 6>;

// Points to the vector inside the image's stroke instead of copying it; good while the image is
// unchanged. The two numbers are indexes into the tables.
struct SStroke {
    const std::vector<qv_point>* points;
    std::uint32_t attributes, transform;
};

} // namespace

static SAttributes GetAttributes(const CInkStroke& stroke)
{
    SAttributes attributes;
    const CColorValue color = stroke.GetColor();
    // Colour parts outside 0 to 1 are clamped to a byte, so they cannot spill into their
    // neighbours when shifted together.
    const auto get_byte = [&](std::size_t index) { return ClampTo<std::uint8_t>(color.GetFloats()[index] * 255); };
    attributes.color = std::uint32_t(get_byte(0) << 16 | get_byte(1) << 8 | get_byte(2));
    attributes.alpha = get_byte(3);
    attributes.flags = stroke.GetFlags();
    // Both sides get the stroke's one width, as the reader takes the smaller of them.
    attributes.width = attributes.height = float(stroke.GetWidth());
    return attributes;
}

static void WriteTag(std::string& target, Tag tag)
{
    WriteMultiByte(target, std::uint32_t(tag));
}

static void WriteBlock(std::string& target, std::string_view block)
{
    WriteMultiByte(target, std::uint32_t(block.size()));
    target += block;
}

/// Entries of tables must not be empty, so these always have their width.
static std::string PackAttributes(const SAttributes& attributes, bool is_in_table)
{
    // What equals the defaults of SAttributes is left out, since the reader starts from the same
    // ones. An opaque black stroke of width 8 without flags becomes 69, 8, 70, 8.
    std::string pairs;
    const auto write = [&](std::uint32_t property, std::uint32_t value) {
        WriteMultiByte(pairs, property);
        WriteMultiByte(pairs, value);
    };
    if (attributes.color) write(Property::Color, attributes.color);
    if (attributes.alpha != 255) write(Property::Alpha, attributes.alpha);
    // Only the low byte of the flags is written; the bit for a rectangular tip has a property of
    // its own.
    if (const std::uint32_t flags = attributes.flags & 0xFF) write(Property::Flags, flags);
    if (attributes.flags & SAttributes::RectangularTip) write(Property::PenTip, 1);
    const bool has_size = attributes.width != 1 || attributes.height != 1;
    if (has_size || is_in_table) write(Property::Width, ClampTo<std::uint32_t>(attributes.width));
    if (has_size) write(Property::Height, ClampTo<std::uint32_t>(attributes.height));
    return pairs;
}

static void WriteAttributes(std::string& body, const std::vector<SAttributes>& table)
{
    // A single entry needs no table. If it is all defaults nothing is written, and the reader's
    // empty table supplies the same values.
    if (table.size() == 1) {
        const std::string pairs = PackAttributes(table[0], false);
        if (pairs.empty()) return;
        WriteTag(body, Tag::AttributesBlock);
        return WriteBlock(body, pairs);
    }
    std::string blocks;
    for (const SAttributes& attributes : table) WriteBlock(blocks, PackAttributes(attributes, true));
    // Happens only without strokes, as each entry has at least its length. The reader refuses
    // empty blocks.
    if (blocks.empty()) return;
    WriteTag(body, Tag::AttributesTable);
    WriteBlock(body, blocks);
}

// Proposes a short form; WriteTransform checks whether it suffices. Scaling, moving and turning
// each count only when both of their numbers deviate: a = 2, d = 3 gives Scale, but a = 2, d = 1
// does not count as scaling and gets the general form. So do the identity and turning combined
// with something else.
static Tag ChooseTransformTag(const qv_matrix& matrix)
{
    const auto is_one = [](double value) { return IsNearZero(value - 1); };
    const bool scales = !is_one(matrix.a) && !is_one(matrix.d);
    const bool moves = !IsNearZero(matrix.e) && !IsNearZero(matrix.f);
    const bool turns = !IsNearZero(matrix.b) && !IsNearZero(matrix.c);
    if (turns == (scales || moves)) return Tag::GeneralTransform;
    if (moves) return scales ? Tag::ScaleAndTranslation : Tag::Translation;
    if (scales) return matrix.a == matrix.d ? Tag::UniformScale : Tag::Scale;
    return Tag::Rotation;
}

// The counterpart of MakeTransform: count and order must match what it and GetTransformSize
// expect. The factor of 100 for rotations is divided out there.
static std::vector<double> GetTransformNumbers(Tag tag, const qv_matrix& matrix)
{
    switch (tag) {
    case Tag::UniformScale: return {matrix.a};
    case Tag::Scale: return {matrix.a, matrix.d};
    case Tag::Rotation: return {Graphics::GetMatrixRotationAngle(matrix) * 100};
    case Tag::Translation: return {matrix.e, matrix.f};
    case Tag::ScaleAndTranslation: return {matrix.a, matrix.d, matrix.e, matrix.f};
    default: return {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f};
    }
}

static void WriteTransform(std::string& target, const Transform& transform)
{
    const qv_matrix matrix(transform[0], transform[1], transform[2], transform[3], transform[4], transform[5]);
    Tag tag = ChooseTransformTag(matrix);
    std::vector<double> numbers = GetTransformNumbers(tag, matrix);
    // Points lie far from the origin: a thousandth less in the scale would move them.
    if (!MakeTransform(tag, numbers.data()).IsEqual(matrix, 3, 1e-6)) {
        // With a = d = 2, e = 5 and f = 0 the move does not count, so UniformScale is proposed and
        // would lose e. The rebuilt matrix shows the difference, and all six numbers are written.
        tag = Tag::GeneralTransform;
        numbers = GetTransformNumbers(tag, matrix);
    }
    WriteTag(target, tag);
    // Four bytes for each number, lowest first, as ReadFloat collects them: 1 becomes 00 00 80 3F.
    for (const double number : numbers)
        for (std::uint32_t bits = std::bit_cast<std::uint32_t>(float(number)), byte = 0; byte < 4; ++byte)
            target += char(bits >> 8 * byte);
}

static void WriteTransforms(std::string& body, const std::vector<Transform>& table)
{
    std::string transforms;
    for (const Transform& transform : table) WriteTransform(transforms, transform);
    // A single transform stands in the body with its own tag, and without strokes nothing is
    // written. Entries look the same inside the table, whose tag tells the reader that the numbers
    // are floats.
    if (table.size() < 2) {
        body += transforms;
        return;
    }
    WriteTag(body, Tag::TransformTable);
    WriteBlock(body, transforms);
}

static void WriteStroke(std::string& body, const std::vector<qv_point>& points)
{
    // The stroke is built apart from the body because EncodePacketColumn goes by the length of
    // what it gets. The count must therefore be in it before the columns, and x before y.
    std::string stroke;
    WriteMultiByte(stroke, std::uint32_t(points.size()));
    std::vector<std::int32_t> column(points.size());
    for (double qv_point::*coordinate : {&qv_point::x, &qv_point::y}) {
        // Values beyond 32 bits are clamped to the nearest limit.
        for (std::size_t index = 0; index < points.size(); ++index)
            column[index] = ClampTo<std::int32_t>(points[index].*coordinate);
        EncodePacketColumn(stroke, column);
    }
    WriteTag(body, Tag::Stroke);
    WriteBlock(body, stroke);
}

static std::string PackBody(const CInkImage& image)
{
    CIndexed<SAttributes> attributes;
    CIndexed<Transform> transforms;
    std::vector<SStroke> strokes;
    for (const ISmartPtr<CInkStroke>& stroke : image.GetStrokes()) {
        // Skipped before the tables are filled, so these have no entries that no stroke uses.
        if (stroke->GetPoints().empty()) continue;
        const qv_matrix m = stroke->GetTransform();
        const Transform transform{float(m.a), float(m.b), float(m.c), float(m.d), float(m.e), float(m.f)};
        strokes.push_back(
            {&stroke->GetPoints(), attributes.FindOrAdd(GetAttributes(*stroke)), transforms.FindOrAdd(transform)});
    }

    std::string body;
    // The edges are written as left, top, right and bottom, which ReadInkSpace turns back into a
    // size.
    if (qv_rect bounds; image.GetBounds(bounds)) {
        WriteTag(body, Tag::InkSpace);
        for (const double edge : {bounds.x, bounds.y, bounds.GetMaxX(), bounds.GetMaxY()})
            WriteSignedMultiByte(body, ClampTo<std::int32_t>(edge));
    }
    WriteAttributes(body, attributes.GetEntries());
    WriteTransforms(body, transforms.GetEntries());
    const SStroke* last = nullptr;
    // Writes an index only when it differs from that of the stroke before, as the reader keeps its
    // choice: 0, 0, 1 names the entry for the first and third stroke. The first stroke gets both
    // indexes since nothing precedes it.
    const auto write_index = [&](Tag tag, std::uint32_t SStroke::*index, const SStroke& stroke) {
        if (last && last->*index == stroke.*index) return;
        WriteTag(body, tag);
        WriteMultiByte(body, stroke.*index);
    };
    for (const SStroke& stroke : strokes) {
        write_index(Tag::AttributesIndex, &SStroke::attributes, stroke);
        write_index(Tag::TransformIndex, &SStroke::transform, stroke);
        WriteStroke(body, *stroke.points);
        // Stays valid because strokes no longer grows here.
        last = &stroke;
    }
    return body;
}

void EncodeInk(const CInkImage& image, ISequentialStream& target)
{
    const std::string body = PackBody(image);
    // The length in the header and the count for Write have 32 bits.
    if (body.size() > 0xFFFFFFFF) ThrowError(Error::OutOfMemory);
    // The leading 0 that the reader demands, then the length: a body of 300 bytes gets the header
    // 00 AC 02.
    std::string header(1, '\0');
    WriteMultiByte(header, std::uint32_t(body.size()));
    target.Write(header.data(), std::uint32_t(header.size()));
    if (!body.empty()) target.Write(body.data(), std::uint32_t(body.size()));
}

} // namespace QV::ISF
