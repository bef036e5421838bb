// Where the file keeps its objects: cross-reference sections as read, and what a repair scan found.
#pragma once

#include "pdf/core/reading/StreamReader.h"

#include <map>
#include <memory>
#include <set>
#include <span>

namespace QV::PDF {

enum class XRefKind : std::uint8_t { Free = 0, InUse = 1, Compressed = 2 };

struct XRefEntry {
    XRefKind kind = XRefKind::Free;
    /// Being loaded: a nested request for it finds nothing.
    bool is_loading = false;
    /// Its object is nowhere in the file, or beyond repair: nobody need look again.
    bool is_missing = false;
    std::uint16_t generation = 0;
    /// Compressed: position inside the object stream.
    std::uint32_t index = 0;
    /// In use: offset in the file. Compressed: number of the object stream. Free: next free number.
    std::uint64_t place = 0;
    IObject* object = nullptr;
};

/// Rows for `first` and the numbers behind it.
struct XRefSubsection {
    std::uint32_t first = 0;
    std::vector<XRefEntry> entries;
};

struct XRefRevision {
    std::uint64_t offset = 0;
    IDictionary* trailer = nullptr;
    std::vector<XRefSubsection> subsections;
};

enum class XRefForm : std::uint8_t { None = 0, Tables, Streams };

/// What a writer asks about objects that stay where they are.
class IXrefHelper {
public:
    /// Of an object that the file already has, else 0.
    virtual std::uint32_t GetGeneration(IObject* object) = 0;

protected:
    ~IXrefHelper() = default;
};

/// For all object streams of a file together: a few kilobytes can hold gigabytes of nothing.
struct SObjectStreamBudget {
    explicit SObjectStreamBudget(std::uint64_t file_size)
        : bytes(Limits::PackedBytes + Limits::PackedBytesPerByte * file_size),
          objects(Limits::PackedObjects + Limits::PackedObjectsPerByte * file_size)
    {}
    COutputBudget bytes;
    /// Each takes one for its place in the stream, and one more for itself and whatever is in it.
    CStepBudget objects;
};

class CXRefTable final : public IXrefHelper {
public:
    explicit CXRefTable(std::uint64_t file_size = 0)
        : row_budget_(Limits::XRefRows + file_size),
          object_stream_budget_(file_size)
    {}

    /// Where the end of the file says that the last section stands; 0 when it says nothing.
    static std::uint64_t FindStartXref(CStreamReader& reader);
    /// Reads the whole chain. Answers the number of sections, 0 when the chain is damaged and the file must be scanned.
    std::uint32_t Read(CStreamReader& reader);
    /// One section at the reader's position, for a file of which only the beginning has arrived.
    bool ReadSectionHere(CStreamReader& reader);
    /// Takes the objects from the file's body instead. True when there are objects and a trailer that names the
    /// catalog. For a protected file there is a section afterwards that says where they stand.
    bool ScanObjects(CStreamReader& reader, std::uint64_t start);
    /// Rows for numbers that a scanned file has nowhere else. Pointers to other rows stay valid.
    void AddRows(const std::map<std::uint32_t, XRefEntry>& rows);
    /// Object streams that a scan could not open without the key, in the order of the file. The list is empty
    /// afterwards.
    std::vector<std::uint32_t> TakeSealedStreams() { return std::exchange(sealed_streams_, {}); }
    bool HasSealedStreams() const { return !sealed_streams_.empty(); }

    /// Seen from the selected revision; null when there is no row. The row may be a free one.
    XRefEntry* FindEntry(std::uint32_t number, std::uint32_t generation);
    /// Those for which `FindEntry` has gone back to an older row, since the newest is of another generation.
    const std::set<std::uint32_t>& GetOutdatedNumbers() const { return outdated_; }
    IObject* FindScanned(std::uint32_t number, std::uint32_t generation) const;
    /// The nearest place behind `place` where an object stands by any row; the largest number when there is none.
    std::uint64_t FindNextPlace(std::uint64_t place);
    IDictionary* GetTrailer() const;
    /// 0 is the oldest.
    void SelectRevision(std::uint32_t revision);
    /// Whether the oldest section goes on behind the next one, as in files made to show their first page early: updates
    /// stand behind what they change.
    bool BeginsWithFirstPage() const;
    std::uint32_t GetRevisionCount() const { return std::uint32_t(revisions_.size()); }
    void ClearSections();

    std::uint32_t GetGeneration(IObject* object) override;
    SObjectStreamBudget& GetObjectStreamBudget() { return object_stream_budget_; }

    /// The next free object number.
    std::uint32_t GetObjectCount() const { return object_count_; }
    std::uint64_t GetLastSectionOffset() const { return last_section_offset_; }
    /// Of the newest section, which updates go on with.
    XRefForm GetForm() const { return form_; }

private:
    friend class CRepairScan;

    bool ReadSection(CStreamReader& reader, std::uint64_t& offset);
    void AppendSection(XRefRevision&& revision, XRefForm form);
    void AddToIndex(XRefRevision& revision, bool takes_free);
    void BuildIndex();
    struct SOlderRow {
        std::uint32_t number;
        XRefEntry* entry;
    };
    std::span<const SOlderRow> FindRows(std::uint32_t number);

    std::vector<XRefRevision> revisions_;
    std::size_t current_ = 0;
    /// The row that counts for each number, seen from the current section; made when first needed.
    std::vector<XRefEntry*> index_;
    bool index_is_built_ = false;
    /// All rows seen from the current section, by number and generation; of those with the same the newest. Made when
    /// the index gives another generation than the one asked for.
    std::vector<SOlderRow> rows_;
    std::set<std::uint32_t> outdated_;
    std::vector<std::uint64_t> places_;

    CStepBudget row_budget_;
    SObjectStreamBudget object_stream_budget_;

    IDictionary* scanned_trailer_ = nullptr;
    std::map<std::pair<std::uint32_t, std::uint32_t>, IObject*> scanned_;
    std::vector<std::uint32_t> sealed_streams_;

    std::uint64_t last_section_offset_ = 0;
    std::uint32_t object_count_ = 0;
    XRefForm form_ = XRefForm::None;
};

/// Rows and trailer of a classic table, the reader standing behind "xref". Answers the largest first + count. Each row
/// takes one from the budget.
std::uint32_t ReadClassicSection(CStreamReader& reader, XRefRevision& revision, CStepBudget& rows);
/// The same from a cross-reference stream, whose data are dropped afterwards.
std::uint32_t ReadStreamSection(IStreamObject& stream, XRefRevision& revision, CStepBudget& rows);

} // namespace QV::PDF
