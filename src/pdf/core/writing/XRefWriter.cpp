/*
 * Writes the end of a saved file: the cross-reference section as a table or a stream, the trailer
 * entries, and the offset by which readers find the section. The rows take their offsets from the
 * walker's entries, so the objects have to be written first. `SFileTail` carries the state from
 * one save to the next: the previous section's offset goes into "Prev" before the new one replaces
 * it. It also remembers the last bytes of the file, by which a later check tells whether that file
 * is still the same.
 */
#include "pdf/core/writing/XRefWriter.h"

#include "pdf/core/writing/XRefRows.h"
#include "platform/Log.h"

namespace QV::PDF {

/// Where a file says how long it is, so that no other one has the same there.
static std::string ReadEnd(const SFileTail& tail)
{
    constexpr std::uint64_t enough = 64;
    std::string bytes(std::min(tail.size, enough), '\0');
    const std::uint64_t position = tail.file->GetPosition();
    // Counts back from the remembered size, not the current one, so bytes appended since then are
    // not read. A file of 20 bytes is read from 0, one of 1000 from 936.
    tail.file->Seek(tail.size - bytes.size(), SeekOrigin::Start);
    // A short read leaves a shorter string, which then differs from the remembered one.
    bytes.resize(ReadFully(*tail.file, bytes.data(), std::uint32_t(bytes.size())));
    // Others use the same stream, so its position is put back.
    tail.file->Seek(position, SeekOrigin::Start);
    return bytes;
}

void SFileTail::NoteEnd()
{
    // The size has to be set first, as `ReadEnd` works from it.
    size = file->GetSize();
    last_bytes = ReadEnd(*this);
}

bool SFileTail::HasSameEnd() const
{
    // The size is compared first: in a file that has shrunk, the remembered end no longer exists.
    return file->GetSize() >= size && ReadEnd(*this) == last_bytes;
}

void SetNumber(IDictionary& dictionary, std::string_view key, std::uint64_t value)
{
    CObjectStorage& storage = dictionary.GetFactory();
    dictionary.GetEntries().Set(storage, key, storage.MakeNumber(double(value)));
}

static XRefRows SortByNumber(CSaveWalker& objects)
{
    XRefRows rows;
    // The rows point at the walker's own entries, which must outlive them.
    for (const SaveObjectEntry& saved : objects.GetObjects()) rows.push_back(&saved);
    std::sort(rows.begin(), rows.end(), [](const auto* a, const auto* b) { return a->number < b->number; });
    return rows;
}

static void WriteTable(IStreamWriter& output, CSaveWalker& objects, IDictionary& source, SaveKind kind, SFileTail& tail)
{
    Log::WriteLine(3, "Write XRef section.");
    output.WriteChar('\n');
    // Taken after the line feed, so that it leads to the "x" of "xref". With 10 bytes in front of
    // the header, position 510 is noted as 500.
    const std::uint64_t section = output.GetPosition() - tail.base_offset;
    WriteXRefTable(output, SortByNumber(objects), kind);
    IDictionary& trailer = *source.GetFactory().MakeDictionary();
    CopyTrailer(source, trailer);
    // Must come before `last_section` is replaced below, or the section would name itself as its
    // predecessor. A full save has no predecessor.
    if (kind == SaveKind::Update) SetNumber(trailer, "Prev", tail.last_section);
    tail.next_number = objects.GetNextNumber();
    tail.last_section = section;
    SetNumber(trailer, "Size", tail.next_number);
    WriteTrailer(output, trailer);
}

/// The stream lists itself, too.
static void WriteStream(IStreamWriter& output, CSaveWalker& objects, IDictionary& source, SaveKind kind,
                        SFileTail& tail)
{
    Log::WriteLine(3, "Write compressed XRef section.");
    IStreamObject& stream = *source.GetFactory().MakeStream(nullptr);
    stream.AddFlags(ObjectFlag::Indirect);
    CopyTrailer(source, stream);
    // Added before the rows are sorted, so that the stream gets a row, and given its place before
    // they are packed, since that row holds it. At position 1000 with no bytes in front of the
    // header, the place is 1001.
    SaveObjectEntry& own = objects.Add(&stream);
    own.entry.kind = XRefKind::InUse;
    // A line feed comes first.
    own.entry.place = output.GetPosition() + 1 - tail.base_offset;
    FillXRefStream(stream, SortByNumber(objects), kind);
    if (kind == SaveKind::Update) SetNumber(stream, "Prev", tail.last_section);
    tail.next_number = objects.GetNextNumber();
    tail.last_section = own.entry.place;
    SetNumber(stream, "Size", tail.next_number);
    CObjectWriter(output, objects, tail.base_offset).WriteObject(own);
    // The object stays in the document's storage, but its packed rows are of no use once written.
    stream.GetDataSlot() = nullptr;
}

void WriteTrailer(IStreamWriter& output, IDictionary& trailer)
{
    output.WriteBytes("trailer\n");
    output.Glue();
    trailer.Serialize(output);
}

void CopyTrailer(IDictionary& source, IDictionary& target)
{
    CObjectStorage& storage = source.GetFactory();
    for (const std::string_view key : {"Encrypt", "ID", "Info", "Root"}) {
        // The encryption dictionary stays as it is: an update must not touch it.
        IObject* value = key == "ID" ? source.Get(key) : source.GetRaw(key);
        // Readers need the identifier before they can follow references.
        if (value && key == "ID" && value->IsIndirect()) value = value->Clone(storage);
        // An entry that the document lacks is left out.
        if (value) target.GetEntries().Set(storage, key, value);
    }
}

void WriteXRefSection(IStreamWriter& output, CSaveWalker& objects, IDictionary& trailer, SaveKind kind, SFileTail& tail)
{
    // What belongs to the end of the file can't be read by those who don't have the key yet.
    output.SetSecurityHandler(nullptr);
    // A tail without a form ends in the error before any byte of the section is written.
    if (tail.form == XRefForm::Tables)
        WriteTable(output, objects, trailer, kind, tail);
    else if (tail.form == XRefForm::Streams)
        WriteStream(output, objects, trailer, kind, tail);
    else
        ThrowError(Error::InvalidFormat);
    // Both branches have put the new section's offset into `last_section` by now, so this line has
    // to follow them.
    output.WriteBytes("\nstartxref " + std::to_string(tail.last_section) + "\n%%EOF\n");
}

void WriteFDFTrailer(IStreamWriter& output, IDictionary& source)
{
    // There is no section here, hence neither "Size" nor "Prev".
    IDictionary& trailer = *source.GetFactory().MakeDictionary();
    CopyTrailer(source, trailer);
    output.WriteChar('\n');
    WriteTrailer(output, trailer);
    output.WriteBytes("\n%%EOF\n");
}

} // namespace QV::PDF
