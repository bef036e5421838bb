#include "pdf/core/reading/XRefTable.h"

#include "base/Guards.h"
#include "base/Numbers.h"
#include "pdf/core/Limits.h"
#include "pdf/core/reading/ObjectSearch.h"

namespace QV::PDF {

/// How far before the end of the file "startxref" is looked for: nearly always it stands in the last lines.
constexpr std::uint64_t StartXrefWindows[] = {1024, 131072};

static bool HasObject(std::string_view text)
{
    constexpr std::string_view keyword = " obj";
    for (std::size_t at = text.find(keyword); at != std::string_view::npos; at = text.find(keyword, at + 1)) {
        const std::size_t behind = at + keyword.size();
        if (at != 0 && IsDigit(text[at - 1]) && (behind == text.size() || !std::isalpha(std::uint8_t(text[behind]))))
            return true;
    }
    return false;
}

std::uint64_t CXRefTable::FindStartXref(CStreamReader& reader)
{
    constexpr std::string_view keyword = "startxref";
    const std::uint64_t size = reader.GetStreamSize();
    std::string tail;
    std::uint64_t start = 0;
    std::size_t found = tail.npos;
    for (const std::uint64_t window : StartXrefWindows) {
        start = size - std::min(size, window);
        tail = ReadStreamPart(*reader.GetStream(), start, window);
        found = tail.rfind(keyword);
        if (found != tail.npos) break;
    }
    if (found == tail.npos) return 0;
    // Objects behind it belong to an update whose end is cut off: the last changes would silently be missing.
    if (HasObject(std::string_view(tail).substr(found))) return 0;
    reader.SetPosition(start + found + keyword.size());
    std::uint64_t offset;
    reader.ReadUnsigned64(offset);
    return offset;
}

std::uint32_t CXRefTable::Read(CStreamReader& reader)
{
    ClearSections();
    last_section_offset_ = FindStartXref(reader);
    try {
        CVisitedSet<std::uint64_t> visited;
        std::uint64_t offset = last_section_offset_;
        while (visited.Enter(offset) && ReadSection(reader, offset)) {
        }
    } catch (const CException& error) {
        // Whatever is wrong with a section, the objects themselves may be whole.
        if (!IsDamage(error)) throw;
        ClearSections();
    }
    return GetRevisionCount();
}

/// A cross-reference stream at an offset, or null when something else stands there.
static IStreamObject* FindXRefStream(CStreamReader& reader, std::uint64_t offset)
{
    IStreamObject* stream = As<IStreamObject>(reader.ReadObjectAt(offset, 0, 0));
    return stream && stream->GetNameValue("Type") == "XRef" ? stream : nullptr;
}

static std::uint64_t GetOffset(IDictionary& dictionary, std::string_view key)
{
    const INumeric* offset = dictionary.GetNumeric(key);
    return offset ? ClampTo<std::uint64_t>(offset->GetValue()) : 0;
}

bool CXRefTable::ReadSection(CStreamReader& reader, std::uint64_t& offset)
{
    if (offset == 0 || offset >= reader.GetStreamSize() - std::min(reader.GetStreamSize(), reader.GetBaseOffset()))
        return false;
    reader.SetPosition(reader.GetBaseOffset() + offset);
    XRefRevision revision;
    revision.offset = offset;
    XRefForm form = XRefForm::Tables;
    std::uint32_t count = 0;
    if (reader.ExpectKeyword("xref")) {
        count = ReadClassicSection(reader, revision, row_budget_);
        // A file for old and new programs: its compressed objects are listed in a stream beside the table.
        if (const std::uint64_t hybrid = GetOffset(*revision.trailer, "XRefStm")) {
            try {
                if (IStreamObject* stream = FindXRefStream(reader, hybrid))
                    count = std::max(count, ReadStreamSection(*stream, revision, row_budget_));
            } catch (const CException& error) {
                if (!IsDamage(error)) throw;
            }
        }
    } else if (IStreamObject* stream = FindXRefStream(reader, offset)) {
        form = XRefForm::Streams;
        count = ReadStreamSection(*stream, revision, row_budget_);
    }
    if (!revision.trailer) ThrowError(Error::InvalidFormat);
    offset = GetOffset(*revision.trailer, "Prev");
    object_count_ = std::max(object_count_, count);
    AppendSection(std::move(revision), form);
    return offset != 0;
}

bool CXRefTable::BeginsWithFirstPage() const
{
    const std::size_t count = revisions_.size();
    return count > 1 && revisions_[count - 2].offset < revisions_[count - 1].offset;
}

void CXRefTable::AppendSection(XRefRevision&& revision, XRefForm form)
{
    revisions_.push_back(std::move(revision));
    if (form_ == XRefForm::None) form_ = form;
    index_is_built_ = false;
}

bool CXRefTable::ReadSectionHere(CStreamReader& reader)
{
    reader.SkipWhitespace();
    std::uint64_t offset = reader.GetPosition() - reader.GetBaseOffset();
    ReadSection(reader, offset);
    current_ = 0;
    return !revisions_.empty();
}

void CXRefTable::AddRows(const std::map<std::uint32_t, XRefEntry>& rows)
{
    std::vector<XRefSubsection>& subsections = revisions_.front().subsections;
    std::uint32_t next = 0;
    for (const auto& [number, row] : rows) {
        if (number >= Limits::ObjectNumber) break;
        if (next == 0 || next != number) subsections.push_back({number, {}});
        subsections.back().entries.push_back(row);
        next = number + 1;
    }
    object_count_ = std::max(object_count_, next);
    index_is_built_ = false;
}

void CXRefTable::ClearSections()
{
    revisions_.clear();
    current_ = 0;
    index_.clear();
    index_is_built_ = false;
    form_ = XRefForm::None;
}

void CXRefTable::SelectRevision(std::uint32_t revision)
{
    if (revision >= revisions_.size()) ThrowError(Error::OutOfRange);
    current_ = revisions_.size() - 1 - revision;
    index_is_built_ = false;
}

IDictionary* CXRefTable::GetTrailer() const
{
    return revisions_.empty() ? scanned_trailer_ : revisions_[current_].trailer;
}

/// Takes the rows for numbers that newer sections don't have.
void CXRefTable::AddToIndex(XRefRevision& revision, bool takes_free)
{
    for (XRefSubsection& subsection : revision.subsections) {
        const std::size_t end =
            std::min<std::size_t>(subsection.entries.size(), object_count_ - std::min(object_count_, subsection.first));
        for (std::size_t row = 0; row < end; ++row) {
            XRefEntry& entry = subsection.entries[row];
            if (!index_[subsection.first + row] && (entry.kind == XRefKind::Free) == takes_free)
                index_[subsection.first + row] = &entry;
        }
    }
}

void CXRefTable::BuildIndex()
{
    index_.assign(object_count_, nullptr);
    rows_.clear();
    places_.clear();
    for (std::size_t section = current_; section < revisions_.size(); ++section) {
        // What a table calls free for the sake of old programs stands in the stream beside it.
        AddToIndex(revisions_[section], false);
        AddToIndex(revisions_[section], true);
    }
    index_is_built_ = true;
}

XRefEntry* CXRefTable::FindEntry(std::uint32_t number, std::uint32_t generation)
{
    if (!index_is_built_) BuildIndex();
    if (number >= index_.size() || !index_[number]) return nullptr;
    if (index_[number]->generation == generation) return index_[number];
    // Rare: the newest row has another generation, an older one may have this.
    const std::span<const SOlderRow> rows = FindRows(number);
    const auto found =
        std::lower_bound(rows.begin(), rows.end(), generation,
                         [](const SOlderRow& row, std::uint32_t wanted) { return row.entry->generation < wanted; });
    if (found == rows.end() || found->entry->generation != generation) return nullptr;
    outdated_.insert(number);
    return found->entry;
}

std::span<const CXRefTable::SOlderRow> CXRefTable::FindRows(std::uint32_t number)
{
    if (rows_.empty()) {
        for (std::size_t section = current_; section < revisions_.size(); ++section)
            for (XRefSubsection& subsection : revisions_[section].subsections)
                for (std::size_t row = 0; row < subsection.entries.size(); ++row)
                    rows_.push_back({std::uint32_t(subsection.first + row), &subsection.entries[row]});
        const auto get_key = [](const SOlderRow& row) { return std::pair(row.number, row.entry->generation); };
        std::stable_sort(rows_.begin(), rows_.end(),
                         [&](const SOlderRow& a, const SOlderRow& b) { return get_key(a) < get_key(b); });
        const auto is_same = [&](const SOlderRow& a, const SOlderRow& b) { return get_key(a) == get_key(b); };
        rows_.erase(std::unique(rows_.begin(), rows_.end(), is_same), rows_.end());
    }
    const auto [first, end] = std::ranges::equal_range(rows_, number, {}, &SOlderRow::number);
    return {first, end};
}

std::uint64_t CXRefTable::FindNextPlace(std::uint64_t place)
{
    if (places_.empty()) {
        for (const XRefRevision& revision : revisions_)
            for (const XRefSubsection& subsection : revision.subsections)
                for (const XRefEntry& entry : subsection.entries)
                    if (entry.kind == XRefKind::InUse) places_.push_back(entry.place);
        std::sort(places_.begin(), places_.end());
    }
    const auto next = std::upper_bound(places_.begin(), places_.end(), place);
    return next == places_.end() ? CStreamIterator::NoEnd : *next;
}

IObject* CXRefTable::FindScanned(std::uint32_t number, std::uint32_t generation) const
{
    const auto found = FindObjectNumber(scanned_, number, generation);
    return found == scanned_.end() ? nullptr : found->second;
}

std::uint32_t CXRefTable::GetGeneration(IObject* object)
{
    if (!object || !object->IsIndirect()) return 0;
    if (!index_is_built_) BuildIndex();
    const std::uint32_t number = object->GetObjectNumber();
    if (number >= index_.size() || !index_[number]) return 0;
    if (index_[number]->object == object) return index_[number]->generation;
    for (const SOlderRow& row : FindRows(number))
        if (row.entry->object == object) return row.entry->generation;
    return 0;
}

} // namespace QV::PDF
