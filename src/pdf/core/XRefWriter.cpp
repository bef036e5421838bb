/*
 * Writes the end of a saved file: the cross-reference section, as a table or a compressed stream,
 * the trailer entries and the final "startxref". Both forms sort the saved objects by number and
 * split them into runs without gaps, and both take the places that writing the objects has left in
 * the entries. The tail carries state from one save to the next: its last section becomes "Prev"
 * of an update and is then replaced by the new one. FDF output gets a trailer alone.
 */
#include "pdf/core/XRefWriter.h"

#include "codecs/FlateFilter.h"
#include "platform/Log.h"

#include <bit>

namespace QV::PDF {

namespace {

using Rows = std::vector<const SaveObjectEntry*>;

// The rows point into the list of saved objects, so nothing may be added to it while they are in
// use.
Rows SortByNumber(CSaveWalker& objects)
{
    Rows rows;
    for (const SaveObjectEntry& saved : objects.GetObjects()) rows.push_back(&saved);
    std::sort(rows.begin(), rows.end(), [](const auto* a, const auto* b) { return a->number < b->number; });
    return rows;
}

/// Calls `write` with the first and the last row of each run of numbers without gaps.
template<class Write>
void ForEachRun(const Rows& rows, Write write)
{
    // Works on sorted rows and passes an end index one behind the run: the numbers 3, 4, 5, 9 give
    // (0, 3) and (3, 4).
    for (std::size_t first = 0, next; first < rows.size(); first = next) {
        next = first + 1;
        while (next < rows.size() && rows[next]->number == rows[next - 1]->number + 1) ++next;
        write(first, next);
    }
}

std::string MakeDigits(std::uint64_t value, std::size_t width)
{
    std::string digits = std::to_string(value);
    return digits.size() < width ? std::string(width - digits.size(), '0') + digits : digits;
}

// A row such as "0000000017 00000 n" with its two-byte line end takes 20 bytes. The format wants
// this fixed size, so that readers can compute where a row is.
void WriteRow(IStreamWriter& output, std::uint64_t offset, std::uint32_t generation, char kind)
{
    output.WriteBytes(MakeDigits(offset, 10) + ' ' + MakeDigits(generation, 5) + ' ' + kind + "\r\n");
}

void WriteRunHeader(IStreamWriter& output, std::uint64_t first, std::uint64_t count)
{
    output.WriteBytes(std::to_string(first) + ' ' + std::to_string(count) + '\n');
}

void SetNumber(IDictionary& dictionary, std::string_view key, std::uint64_t value)
{
    CObjectStorage& storage = dictionary.GetFactory();
    dictionary.GetEntries().Set(storage, key, storage.MakeNumber(double(value)));
}

void WriteTrailer(IStreamWriter& output, IDictionary& trailer)
{
    output.WriteBytes("trailer\n");
    output.Glue();
    trailer.Serialize(output);
}

void WriteTable(IStreamWriter& output, CSaveWalker& objects, IDictionary& source, SaveKind kind, SFileTail& tail)
{
    Log::WriteLine(3, "Write XRef section.");
    const Rows rows = SortByNumber(objects);
    output.WriteChar('\n');
    // Measured behind the line feed, so that it points at the word "xref" itself.
    const std::uint64_t section = output.GetPosition() - tail.base_offset;
    output.WriteBytes("xref\n");
    if (kind == SaveKind::Full) {
        // One header covers the whole table of a full save, which needs the objects to be numbered
        // from 1 without gaps. The added row is number 0, the head of the list of free objects.
        WriteRunHeader(output, 0, rows.size() + 1);
        WriteRow(output, 0, 65535, 'f');
    }
    ForEachRun(rows, [&](std::size_t first, std::size_t end) {
        if (kind == SaveKind::Update) WriteRunHeader(output, rows[first]->number, end - first);
        for (std::size_t row = first; row < end; ++row)
            WriteRow(output, rows[row]->entry.place, rows[row]->entry.generation, 'n');
    });
    // The entries go into a new dictionary, so the document's own trailer stays as it is.
    IDictionary& trailer = *source.GetFactory().MakeDictionary();
    CopyTrailer(source, trailer);
    // Must come before last_section is replaced below, or the section would name itself as its
    // predecessor.
    if (kind == SaveKind::Update) SetNumber(trailer, "Prev", tail.last_section);
    tail.next_number = objects.GetNextNumber();
    tail.last_section = section;
    SetNumber(trailer, "Size", tail.next_number);
    WriteTrailer(output, trailer);
}

/// Bytes that a number takes, at least one.
std::uint32_t GetWidth(std::uint64_t value)
{
    // Rounds the bits up to whole bytes: 255 has 8 bits and takes one byte, 256 has 9 and takes
    // two. Zero has no bits, so the minimum of one applies.
    return std::max(1u, std::uint32_t(std::bit_width(value) + 7) / 8);
}

class CXRefRows {
public:
    // All rows share the same column widths, so the largest values must be known before the first
    // row is added. The kind keeps its single byte.
    explicit CXRefRows(const Rows& rows)
    {
        std::uint64_t largest_place = 0, largest_third = 0;
        for (const SaveObjectEntry* row : rows) {
            largest_place = std::max(largest_place, row->entry.place);
            largest_third = std::max(largest_third, GetThird(row->entry));
        }
        widths_[1] = GetWidth(largest_place);
        widths_[2] = GetWidth(largest_third);
    }

    void Add(const XRefEntry& entry)
    {
        Append(std::uint64_t(entry.kind), widths_[0]);
        Append(entry.place, widths_[1]);
        Append(GetThird(entry), widths_[2]);
    }

    const std::string& GetBytes() const { return bytes_; }
    const std::uint32_t (&GetWidths() const)[3] { return widths_; }

private:
    static std::uint64_t GetThird(const XRefEntry& entry)
    {
        // The third column means the index within the object stream for a compressed object and
        // the generation for others.
        return entry.kind == XRefKind::Compressed ? entry.index : entry.generation;
    }
    // Highest byte first, as the format wants: 0x1234 in two bytes gives 0x12, 0x34.
    void Append(std::uint64_t value, std::uint32_t width)
    {
        while (width--) bytes_ += char(value >> (8 * width));
    }

    std::uint32_t widths_[3] = {1, 1, 1};
    std::string bytes_;
};

// Expects every entry to be final, that of the stream itself included, since the rows are packed
// here and can't be changed afterwards.
void FillXRefStream(IStreamObject& stream, const Rows& rows, SaveKind kind)
{
    CObjectStorage& storage = stream.GetFactory();
    CXRefRows bytes(rows);
    IArray* index = storage.MakeArray();
    // "Index" is a flat list of pairs, first number and count: runs 3 to 5 and 9 give 3 3 9 1.
    const auto add_run = [&](std::uint64_t first, std::uint64_t count) {
        for (const std::uint64_t number : {first, count})
            index->GetElements().Add(storage.GetHeap(), storage.MakeNumber(double(number)));
    };
    if (kind == SaveKind::Full) {
        add_run(0, rows.size() + 1);
        bytes.Add({});
    }
    ForEachRun(rows, [&](std::size_t first, std::size_t end) {
        if (kind == SaveKind::Update) add_run(rows[first]->number, end - first);
        for (std::size_t row = first; row < end; ++row) bytes.Add(rows[row]->entry);
    });
    IArray* widths = storage.MakeArray();
    for (const std::uint32_t width : bytes.GetWidths())
        widths->GetElements().Add(storage.GetHeap(), storage.MakeNumber(width));

    const StreamPtr packed = CreateMemoryStream();
    Filters::CFlateFilter().Encode(CreateMemoryStream(bytes.GetBytes().data(), bytes.GetBytes().size()), *packed);
    stream.GetDataSlot() = packed;
    IDictEntries& entries = stream.GetEntries();
    entries.Set(storage, "Type", storage.MakeName("XRef"));
    entries.Set(storage, "Filter", storage.MakeName("FlateDecode"));
    entries.Set(storage, "Index", index);
    entries.Set(storage, "W", widths);
}

/// The stream lists itself, too.
void WriteStream(IStreamWriter& output, CSaveWalker& objects, IDictionary& source, SaveKind kind, SFileTail& tail)
{
    Log::WriteLine(3, "Write compressed XRef section.");
    IStreamObject& stream = *source.GetFactory().MakeStream(nullptr);
    stream.AddFlags(ObjectFlag::Indirect);
    CopyTrailer(source, stream);
    // Added before the rows are sorted, so that the stream gets a number and a row, and "Size"
    // below counts it.
    SaveObjectEntry& own = objects.Add(&stream);
    // WriteObject sets kind and place as well, but only after the rows have been packed, so both
    // are worked out in advance. With the output at 999 and the header at 0, the place is 1000.
    own.entry.kind = XRefKind::InUse;
    // A line feed comes first.
    own.entry.place = output.GetPosition() + 1 - tail.base_offset;
    FillXRefStream(stream, SortByNumber(objects), kind);
    if (kind == SaveKind::Update) SetNumber(stream, "Prev", tail.last_section);
    tail.next_number = objects.GetNextNumber();
    tail.last_section = own.entry.place;
    SetNumber(stream, "Size", tail.next_number);
    CObjectWriter(output, objects, tail.base_offset).WriteObject(own);
    // The packed rows have been written and needn't stay in memory.
    stream.GetDataSlot() = nullptr;
}

} // namespace

// Takes over only the entries that outlive a save and leaves out those the source lacks. "Prev"
// and "Size" belong to one section and are set by its writer. The ID is looked up with Get, the
// others are taken raw.
void CopyTrailer(IDictionary& source, IDictionary& target)
{
    CObjectStorage& storage = source.GetFactory();
    for (const std::string_view key : {"Encrypt", "ID", "Info", "Root"}) {
        // The encryption dictionary stays as it is: an update must not touch it.
        IObject* value = key == "ID" ? source.Get(key) : source.GetRaw(key);
        if (value) target.GetEntries().Set(storage, key, value);
    }
}

// The objects must have been written before, as the rows use the places noted then. Afterwards the
// tail holds the new section and the next free number, ready for another update.
void WriteXRefSection(IStreamWriter& output, CSaveWalker& objects, IDictionary& trailer, SaveKind kind, SFileTail& tail)
{
    // What belongs to the end of the file can't be read by those who don't have the key yet.
    output.SetSecurityHandler(nullptr);
    if (tail.form == XRefForm::Tables)
        WriteTable(output, objects, trailer, kind, tail);
    else if (tail.form == XRefForm::Streams)
        WriteStream(output, objects, trailer, kind, tail);
    else
        ThrowError(Error::InvalidFormat);
    // Both writers have set last_section by now to the start of the section just written, which is
    // where a reader begins.
    output.WriteBytes("\nstartxref " + std::to_string(tail.last_section) + "\n%%EOF\n");
}

// There is no cross-reference section here, so the trailer has neither "Size" nor "Prev", and no
// "startxref" follows.
void WriteFDFTrailer(IStreamWriter& output, IDictionary& source)
{
    IDictionary& trailer = *source.GetFactory().MakeDictionary();
    CopyTrailer(source, trailer);
    output.WriteChar('\n');
    WriteTrailer(output, trailer);
    output.WriteBytes("\n%%EOF\n");
}

} // namespace QV::PDF
