/*
 * Turns rows into the body of a cross-reference section, either as text lines or as packed binary
 * fields. The rows must be sorted by number, because both forms find the gaps by comparing
 * neighbours. An update names each run of consecutive numbers, while a full save declares a single
 * run that begins with a row for object 0 and so relies on the rows being 1 to n without a gap.
 * For the binary form, the packing step also sets the entries that describe the columns, and its
 * two callers differ in whether the bytes are then compressed.
 */
#include "pdf/core/writing/XRefRows.h"

#include "base/Numbers.h"
#include "pdf/core/objects/StreamData.h"

#include <bit>

namespace QV::PDF {

/// Calls `write` with the first row of each run of numbers without gaps, and the end of the run.
template<class Write>
static void ForEachRun(const XRefRows& rows, Write write)
{
    // Numbers 4, 5, 9 give the calls (0, 2) and (2, 3): positions in `rows`, not object numbers.
    // Without rows there is no call.
    for (std::size_t first = 0, next; first < rows.size(); first = next) {
        next = first + 1;
        while (next < rows.size() && rows[next]->number == rows[next - 1]->number + 1) ++next;
        write(first, next);
    }
}

namespace {

void WriteRow(IStreamWriter& output, std::uint64_t offset, std::uint32_t generation, char kind)
{
    // Ten digits, five digits, the letter, two blanks and the two-byte line end make 20 bytes.
    // Readers compute where a row stands from that length, so it must not vary.
    output.WriteBytes(FormatPadded(offset, 10) + ' ' + FormatPadded(generation, 5) + ' ' + kind + "\r\n");
}

void WriteRunHeader(IStreamWriter& output, std::uint64_t first, std::uint64_t count)
{
    output.WriteBytes(std::to_string(first) + ' ' + std::to_string(count) + '\n');
}

std::uint64_t GetThirdField(const XRefEntry& entry)
{
    return entry.kind == XRefKind::Compressed ? entry.index : entry.generation;
}

/// Bytes that a number takes, at least one.
std::uint32_t GetWidth(std::uint64_t value)
{
    // 255 has 8 bits and takes (8 + 7) / 8 = 1 byte, 256 has 9 and takes 2. Zero has no bits,
    // hence the lower limit.
    return std::max(1u, std::uint32_t(std::bit_width(value) + 7) / 8);
}

// Highest byte first: 0x1234 in three bytes becomes 00 12 34. A width that is too small would drop
// the upper bytes.
void Append(std::string& bytes, std::uint64_t value, std::uint32_t width)
{
    while (width--) bytes += char(value >> (8 * width));
}

IArray* MakeNumbers(CObjectStorage& storage, const std::vector<std::uint32_t>& numbers)
{
    IArray* array = storage.MakeArray();
    for (const std::uint32_t number : numbers) array->GetElements().Add(storage.GetHeap(), storage.MakeNumber(number));
    return array;
}

/// Answers the packed rows; "Index" and "W" describe them.
std::string PackRows(IStreamObject& stream, const XRefRows& rows, SaveKind kind, std::uint32_t offset_width)
{
    std::uint32_t third_width = 1;
    // All rows share their column widths, so the widest value decides before the first byte is
    // packed. The width passed in is a lower limit: a larger offset still widens the column.
    for (const SaveObjectEntry* row : rows) {
        offset_width = std::max(offset_width, GetWidth(row->entry.place));
        third_width = std::max(third_width, GetWidth(GetThirdField(row->entry)));
    }
    std::string bytes;
    std::vector<std::uint32_t> index;
    const auto add = [&](const XRefEntry& entry) {
        Append(bytes, std::uint64_t(entry.kind), 1);
        Append(bytes, entry.place, offset_width);
        Append(bytes, GetThirdField(entry), third_width);
    };
    if (kind == SaveKind::Full) {
        index = {0, std::uint32_t(rows.size() + 1)};
        add({});
    }
    ForEachRun(rows, [&](std::size_t first, std::size_t end) {
        // Numbers 4, 5, 9 add "4 2 9 1". A full save has its one pair already, and the runs just
        // supply the rows.
        if (kind == SaveKind::Update) index.insert(index.end(), {rows[first]->number, std::uint32_t(end - first)});
        for (std::size_t row = first; row < end; ++row) add(rows[row]->entry);
    });
    CObjectStorage& storage = stream.GetFactory();
    stream.GetEntries().Set(storage, "Type", storage.MakeName("XRef"));
    stream.GetEntries().Set(storage, "Index", MakeNumbers(storage, index));
    // These widths must agree with the three `Append` calls above, or readers split the rows at
    // the wrong places.
    stream.GetEntries().Set(storage, "W", MakeNumbers(storage, {1, offset_width, third_width}));
    return bytes;
}

} // namespace

void WriteXRefTable(IStreamWriter& output, const XRefRows& rows, SaveKind kind)
{
    output.WriteBytes("xref\n");
    if (kind == SaveKind::Full) {
        WriteRunHeader(output, 0, rows.size() + 1);
        WriteRow(output, 0, 65535, 'f');
    }
    ForEachRun(rows, [&](std::size_t first, std::size_t end) {
        // In a full save the header above already counts these rows; another one would end its run
        // too early.
        if (kind == SaveKind::Update) WriteRunHeader(output, rows[first]->number, end - first);
        for (std::size_t row = first; row < end; ++row)
            WriteRow(output, rows[row]->entry.place, rows[row]->entry.generation, 'n');
    });
}

void FillXRefStream(IStreamObject& stream, const XRefRows& rows, SaveKind kind)
{
    const std::string bytes = PackRows(stream, rows, kind, 1);
    stream.GetDataSlot() = PackData(CreateMemoryStream(bytes.data(), bytes.size()));
    CObjectStorage& storage = stream.GetFactory();
    stream.GetEntries().Set(storage, "Filter", storage.MakeName("FlateDecode"));
}

void FillPlainXRefStream(IStreamObject& stream, const XRefRows& rows, std::uint32_t offset_width)
{
    // Packed as an update, so that "Index" lists the runs as they are and no row for object 0 is
    // added.
    const std::string bytes = PackRows(stream, rows, SaveKind::Update, offset_width);
    stream.GetDataSlot() = CreateMemoryStream(bytes.data(), bytes.size());
}

} // namespace QV::PDF
