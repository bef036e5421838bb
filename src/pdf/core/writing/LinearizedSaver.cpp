/*
 * Writes a PDF whose first page can be shown before the rest arrives: a front half, a hint stream,
 * a back half, and a cross-reference section for each half. Write() sets a strict order: group the
 * objects into units, number them, reserve blank rooms for two texts near the top, write both
 * halves, then return and fill the rooms. The steps name objects by their position in the walker's
 * list, whose entries carry numbers and places from one step to the next. The back half is written
 * apart, so its places are moved twice before they are final.
 */
#include "pdf/core/writing/LinearizedSaver.h"

#include "pdf/core/objects/StreamData.h"
#include "platform/Log.h"

namespace QV::PDF {

/// As wide as any number that will stand in its place.
constexpr std::uint64_t WidestNumber = 999'999'999'999;
// A fixed width keeps the front section's rows the same size before and after their offsets are
// known. Five bytes reach 1,099,511,627,775, just above WidestNumber.
constexpr std::uint32_t OffsetWidth = 5;

CLinearizedSaver::CLinearizedSaver(IStreamWriter& output, CSaveWalker& objects, IDictionary& trailer, SFileTail& tail)
    : output_(output),
      objects_(objects),
      trailer_(trailer),
      storage_(trailer.GetFactory()),
      tail_(tail),
      compresses_(tail.form == XRefForm::Streams),
      catalog_(trailer.GetDictionary("Root")),
      outline_root_(trailer.GetDictionary("Root")->GetDictionary("Outlines"))
{}

std::uint32_t CLinearizedSaver::Add(IObject* object)
{
    object->AddFlags(ObjectFlag::Indirect);
    objects_.Add(object);
    return std::uint32_t(objects_.GetObjects().size() - 1);
}

IStreamObject* CLinearizedSaver::MakeStream()
{
    return storage_.MakeStream(nullptr);
}

// PDF allows no stream inside an object stream, and in a linearized file no catalog or page object
// either. Without compression each object is a unit of its own.
bool CLinearizedSaver::StandsAlone(const IObject& object) const
{
    return !compresses_ || object.GetType() == ObjectType::Stream || &object == catalog_ || &object == outline_root_ ||
           page_objects_.contains(&object);
}

/// The object streams of a part follow what stands alone in it.
CLinearizedSaver::SRange CLinearizedSaver::PlanPart(SHalf& half, const SLinearizedLayout::Part& part)
{
    // The range counts units, not objects, and `end` is one past the last. With compression, a
    // page and 600 small objects make four units: the page, then object streams of 255, 255 and 90
    // members.
    SRange range{half.units.size(), 0};
    Indexes members;
    const auto finish = [&] {
        if (!members.empty()) half.units.push_back({Add(MakeStream()), std::exchange(members, {})});
    };
    // This pass comes first so that a page, which stands alone, is the first unit of its range.
    // MakeLinearizationText takes the first page's number from there.
    for (const std::uint32_t index : part)
        if (StandsAlone(*Get(index).entry.object)) half.units.push_back({index, {}});
    for (const std::uint32_t index : part) {
        if (StandsAlone(*Get(index).entry.object)) continue;
        members.push_back(index);
        if (members.size() == CObjectStreamWriter::Capacity) finish();
    }
    finish();
    range.end = half.units.size();
    return range;
}

void CLinearizedSaver::PlanHalves(const SLinearizedLayout& layout)
{
    // The objects added here belong to no unit and are handed to the numbering separately. Because
    // this one precedes it, `encryption_` can't be 0 for an encrypted file, and 0 can mean that
    // there is no encryption.
    linearization_ = Add(storage_.MakeDictionary());
    hint_stream_ = Add(MakeStream());
    if (compresses_) {
        front_xref_ = Add(MakeStream());
        back_xref_ = Add(MakeStream());
    }
    if (IDictionary* encryption = trailer_.GetDictionary("Encrypt")) encryption_ = Add(encryption);

    PlanPart(front_, layout.document);
    for (std::size_t page = 0; page < layout.pages.size(); ++page)
        pages_.push_back(PlanPart(page == 0 ? front_ : back_, layout.pages[page]));
    shared_ = PlanPart(back_, layout.shared);
    outlines_ = PlanPart(layout.shows_outlines ? front_ : back_, layout.outlines);
    // Nothing else has gone into the front since the first page, so the outlines follow it
    // directly and one range covers both.
    if (layout.shows_outlines) pages_.front().end = outlines_.end;
    for (const SLinearizedLayout::Part& tied : layout.tied) PlanPart(back_, tied);
    PlanPart(back_, layout.others);
}

// Members come last, so that the units of a half have consecutive numbers. A compressed back of
// two units, the second with three members, gets 1 and 2 for the units, 3 for its cross-reference
// stream and 4 to 6 for the members.
void CLinearizedSaver::NumberHalf(SHalf& half, const Indexes& before, const Indexes& after)
{
    half.numbered = before;
    for (const SUnit& unit : half.units) half.numbered.push_back(unit.index);
    half.numbered.insert(half.numbered.end(), after.begin(), after.end());
    for (const SUnit& unit : half.units)
        half.numbered.insert(half.numbered.end(), unit.members.begin(), unit.members.end());
    for (const std::uint32_t index : half.numbered) {
        Get(index).number = tail_.next_number;
        Get(index).entry.object->SetObjectNumber(tail_.next_number++);
    }
}

// The back starts at 1, so its section covers a run from 0 and the front's section the numbers
// above. This must precede all writing: object streams record the numbers of their members, and
// the size of the rooms depends on the digits.
void CLinearizedSaver::AssignNumbers()
{
    tail_.next_number = 1;
    Indexes before = {linearization_};
    if (compresses_) before.push_back(front_xref_);
    if (encryption_) before.push_back(encryption_);
    NumberHalf(back_, {}, compresses_ ? Indexes{back_xref_} : Indexes{});
    NumberHalf(front_, before, {hint_stream_});
}

// An object stream has its packed data only while it is written, so that not all of them stay in
// memory at once. Its members note its number as their place.
void CLinearizedSaver::WriteUnit(CObjectWriter& writer, SUnit& unit)
{
    SaveObjectEntry& saved = Get(unit.index);
    if (unit.members.empty()) {
        writer.WriteObject(saved);
        return;
    }
    CObjectStreamWriter members(saved.number, nullptr);
    for (const std::uint32_t member : unit.members) members.Add(Get(member));
    auto& stream = *static_cast<IStreamObject*>(saved.entry.object);
    members.Finish(stream);
    writer.WriteObject(saved);
    stream.GetDataSlot() = nullptr;
}

void CLinearizedSaver::WriteHalf(IStreamWriter& writer, SHalf& half)
{
    CObjectWriter objects(writer, objects_, 0);
    for (SUnit& unit : half.units) WriteUnit(objects, unit);
    // A line feed stands in front of whatever follows.
    std::uint64_t next = writer.GetPosition() + 1;
    // Backwards, since a unit ends where the next one begins. Places 101 and 151 with the writer
    // at 180 give 181 - 151 = 30 and 151 - 101 = 50, each with the line feed behind the object.
    for (std::size_t index = half.units.size(); index-- > 0;) {
        const std::uint64_t place = Get(half.units[index].index).entry.place;
        half.units[index].length = next - place;
        next = place;
    }
    Log::WriteLine(3, half.numbered.size(), " indirect objects successfully saved.");
}

SHintObject CLinearizedSaver::MakeHint(const SUnit& unit)
{
    const SaveObjectEntry& saved = Get(unit.index);
    return {saved.number, saved.entry.place, unit.length};
}

/// Positions of what a page borrows in the list of shared objects. Several members of one object stream count once.
CLinearizedSaver::Indexes CLinearizedSaver::FindShared(const SLinearizedLayout::Part& borrowed)
{
    // Filled by the first call. The order, first page and then shared part, must match the list
    // that FillHintStream builds, or pages would point at the wrong entries.
    if (shared_positions_.empty()) {
        std::uint32_t position = 0;
        const auto note = [&](const SHalf& half, const SRange& range) {
            for (std::size_t index = range.first; index < range.end; ++index, ++position) {
                shared_positions_[half.units[index].index] = position;
                for (const std::uint32_t member : half.units[index].members) shared_positions_[member] = position;
            }
        };
        note(front_, pages_.front());
        note(back_, shared_);
    }
    Indexes positions;
    // An object in neither range makes at() throw. Two members of the object stream at position 7
    // give 7 twice, of which one remains below.
    for (const std::uint32_t index : borrowed) positions.push_back(shared_positions_.at(index));
    std::sort(positions.begin(), positions.end());
    positions.erase(std::unique(positions.begin(), positions.end()), positions.end());
    return positions;
}

/// The back is written into a stream of its own so far: its places count from the end of the front.
void CLinearizedSaver::FillHintStream(const SLinearizedLayout& layout, std::uint64_t front_end)
{
    // This changes the entries themselves, so it may run only once. Hint tables count offsets as
    // if the hint stream weren't there; Write adds its length afterwards. Only units move, as the
    // place of a member is the number of its object stream.
    for (const SUnit& unit : back_.units) Get(unit.index).entry.place += front_end;
    SLinearizationHints hints;
    const auto add = [&](std::vector<SHintObject>& list, const SHalf& half, const SRange& range) {
        for (std::size_t index = range.first; index < range.end; ++index) list.push_back(MakeHint(half.units[index]));
    };
    for (std::size_t page = 0; page < pages_.size(); ++page) {
        const SHalf& half = page == 0 ? front_ : back_;
        SPageHints hint;
        hint.object_count = std::uint32_t(pages_[page].end - pages_[page].first);
        hint.offset = MakeHint(half.units[pages_[page].first]).offset;
        for (std::size_t index = pages_[page].first; index < pages_[page].end; ++index)
            hint.length += half.units[index].length;
        if (page) hint.shared = FindShared(layout.borrowed[page]);
        hints.pages.push_back(std::move(hint));
    }
    add(hints.shared, front_, pages_.front());
    hints.first_page_count = std::uint32_t(hints.shared.size());
    add(hints.shared, back_, shared_);
    add(hints.outlines, layout.shows_outlines ? front_ : back_, outlines_);

    std::uint64_t shared_table, outline_table;
    const StreamPtr tables = MakeHintTables(hints, shared_table, outline_table);
    auto& stream = *static_cast<IStreamObject*>(Get(hint_stream_).entry.object);
    stream.GetDataSlot() = PackData(tables);
    stream.GetEntries().Set(storage_, "Filter", storage_.MakeName("FlateDecode"));
    SetNumber(stream, "S", shared_table);
    if (outline_table) SetNumber(stream, "O", outline_table);
}

// One byte more than the widest text, for the line feed that Fill appends. A text of 200
// characters reserves 201 bytes; Fill accepts up to 200 and throws at 201, before anything behind
// the room is overwritten.
CLinearizedSaver::SRoom CLinearizedSaver::Reserve(const std::string& widest)
{
    const SRoom room{output_.GetPosition(), widest.size() + 1};
    output_.WriteBytes(std::string(room.size - 1, ' ') + '\n');
    return room;
}

void CLinearizedSaver::Fill(const SRoom& room, const std::string& text)
{
    if (text.size() >= room.size) ThrowError(Error::OutOfRange);
    output_.SeekTo(room.offset);
    // Archives want the line to end right behind "endobj"; blanks follow.
    output_.WriteBytes(text + '\n');
}

/// Writes into a text what belongs to a room.
template<class Write>
static std::string MakeText(Write write)
{
    // Places that WriteObject notes meanwhile count from the start of this text, not of the file,
    // so callers have to see to the true ones.
    const StreamPtr memory = CreateMemoryStream();
    IStreamWriter writer(memory);
    write(writer);
    writer.Flush();
    return ReadWholeStream(*memory);
}

// Runs once with the widest numbers to size the room and once with the real ones, on the same
// dictionary. Each run leaves the dictionary's own place at 1, where it stands in the text.
std::string CLinearizedSaver::MakeLinearizationText(std::uint64_t file_length, std::uint64_t front_end,
                                                    std::uint64_t hint_length, std::uint64_t back_rows)
{
    auto& dictionary = *static_cast<IDictionary*>(Get(linearization_).entry.object);
    IArray* hint = storage_.MakeArray();
    for (const std::uint64_t number : {front_end, hint_length})
        hint->GetElements().Add(storage_.GetHeap(), storage_.MakeNumber(double(number)));
    dictionary.GetEntries().Set(storage_, "H", hint);
    SetNumber(dictionary, "Linearized", 1);
    SetNumber(dictionary, "L", file_length);
    SetNumber(dictionary, "O", Get(front_.units[pages_.front().first].index).number);
    SetNumber(dictionary, "N", pages_.size());
    SetNumber(dictionary, "E", front_end);
    SetNumber(dictionary, "T", back_rows);
    return MakeText(
        [&](IStreamWriter& writer) { CObjectWriter(writer, objects_, 0).WriteObject(Get(linearization_)); });
}

XRefRows CLinearizedSaver::GetRows(const SHalf& half)
{
    XRefRows rows;
    for (const std::uint32_t index : half.numbered) rows.push_back(&Get(index));
    return rows;
}

std::string CLinearizedSaver::MakeFrontSection(std::uint64_t back_section)
{
    IDictionary& trailer =
        compresses_ ? *static_cast<IDictionary*>(Get(front_xref_).entry.object) : *storage_.MakeDictionary();
    CopyTrailer(trailer_, trailer);
    SetNumber(trailer, "Prev", back_section);
    SetNumber(trailer, "Size", tail_.next_number);
    return MakeText([&](IStreamWriter& writer) {
        if (compresses_) {
            // The stream lists itself, so its place must be in the entry before the rows are made.
            // WriteObject then replaces it with the place inside the text, which is why each call
            // sets it anew.
            SaveObjectEntry& own = Get(front_xref_);
            own.entry.kind = XRefKind::InUse;
            own.entry.place = tail_.last_section;
            FillPlainXRefStream(static_cast<IStreamObject&>(trailer), GetRows(front_), OffsetWidth);
            CObjectWriter(writer, objects_, 0).WriteObject(own);
        } else {
            writer.WriteChar('\n');
            WriteXRefTable(writer, GetRows(front_), SaveKind::Update);
            WriteTrailer(writer, trailer);
        }
        writer.WriteBytes("\nstartxref\n0\n%%EOF\n");
    });
}

std::uint64_t CLinearizedSaver::WriteBackSection(std::uint64_t& rows)
{
    // Cross-reference streams and trailers are never encrypted, even in an encrypted file.
    output_.SetSecurityHandler(nullptr);
    std::uint64_t section = output_.GetPosition() + 1;
    if (compresses_) {
        SaveObjectEntry& own = Get(back_xref_);
        own.entry.kind = XRefKind::InUse;
        own.entry.place = section;
        auto& stream = *static_cast<IStreamObject*>(own.entry.object);
        FillXRefStream(stream, GetRows(back_), SaveKind::Full);
        SetNumber(stream, "Size", back_.numbered.size() + 1);
        CObjectWriter(output_, objects_, 0).WriteObject(own);
        rows = section;
    } else {
        output_.WriteChar('\n');
        // With the section at 5000 and 12 objects, "xref", a line feed and "0 13" take 7
        // characters and 2 digits, so `rows` becomes 5009. The thirteenth row is that of object 0.
        const XRefRows all = GetRows(back_);
        // Readers expect the place of the line end in front of the first row.
        rows = section + std::string_view("xref\n0 ").size() + std::to_string(all.size() + 1).size();
        WriteXRefTable(output_, all, SaveKind::Full);
        IDictionary& trailer = *storage_.MakeDictionary();
        SetNumber(trailer, "Size", all.size() + 1);
        WriteTrailer(output_, trailer);
    }
    // A reader that starts at the end is sent to the front section, whose "Prev" leads to this
    // one.
    output_.WriteBytes("\nstartxref\n" + std::to_string(tail_.last_section) + "\n%%EOF\n");
    return section;
}

void CLinearizedSaver::Write(const std::vector<IDictionary*>& pages)
{
    page_objects_.insert(pages.begin(), pages.end());
    const SLinearizedLayout layout = MakeLinearizedLayout(objects_, trailer_, pages);
    PlanHalves(layout);
    AssignNumbers();

    IStandardSecurityHandler* security = output_.GetSecurityHandler();
    const SRoom first = Reserve(MakeLinearizationText(WidestNumber, WidestNumber, WidestNumber, WidestNumber));
    // One past the line feed that opens the text. Set only now, because sizing the room has left 1
    // here.
    Get(linearization_).entry.place = first.offset + 1;
    const SRoom second = Reserve(MakeFrontSection(WidestNumber));
    tail_.last_section = second.offset + 1;
    // A reader needs this dictionary to decrypt the others, so it is written plain; the front half
    // then gets the handler back.
    if (encryption_) {
        output_.SetSecurityHandler(nullptr);
        CObjectWriter(output_, objects_, 0).WriteObject(Get(encryption_));
        output_.SetSecurityHandler(security);
    }
    WriteHalf(output_, front_);
    const std::uint64_t front_end = output_.GetPosition();

    // The rest of the document may be as large as a disk allows.
    const ISmartPtr<ISmartStream> back = CreateMemoryStream();
    back->SetMemoryLimit(1 << 20);
    IStreamWriter back_writer(back);
    back_writer.SetSecurityHandler(security);
    WriteHalf(back_writer, back_);
    back_writer.Flush();

    FillHintStream(layout, front_end);
    CObjectWriter(output_, objects_, 0).WriteObject(Get(hint_stream_));
    // Counts the line feed in front of the hint stream too. If the front ends at 20000 and this is
    // 500, an object at 1 in the back stands at 20001 in the hints and at 20501 in the
    // cross-references.
    const std::uint64_t hint_length = output_.GetPosition() - front_end;
    for (const SUnit& unit : back_.units) Get(unit.index).entry.place += hint_length;
    output_.CopyFrom(*back, back->GetSize());

    std::uint64_t back_rows;
    const std::uint64_t back_section = WriteBackSection(back_rows);
    const std::uint64_t file_length = output_.GetPosition();
    // This room must be filled first: its rows hold the place of the linearization dictionary,
    // which making the other text resets to 1. The hint stream begins at `front_end + 1`, behind
    // its line feed.
    Fill(second, MakeFrontSection(back_section));
    Fill(first, MakeLinearizationText(file_length, front_end + 1, hint_length, back_rows));
    output_.SeekTo(file_length);
}

} // namespace QV::PDF
