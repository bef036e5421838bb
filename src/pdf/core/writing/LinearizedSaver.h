// Writes a file that shows its first page before the rest has arrived.
#pragma once

#include "pdf/core/writing/HintStream.h"
#include "pdf/core/writing/LinearizedLayout.h"
#include "pdf/core/writing/ObjectWriter.h"
#include "pdf/core/writing/XRefRows.h"
#include "pdf/core/writing/XRefWriter.h"

namespace QV::PDF {

/// The front of the file holds what opens the document, the first page, and the tables that lead to all others. Behind
/// them come these pages, what they share, and the rest. The objects of the front have the higher numbers.
class CLinearizedSaver {
public:
    /// The header is written, and `objects` has run for a full save. `tail` names the form of the cross-references and
    /// is brought up to date.
    CLinearizedSaver(IStreamWriter& output, CSaveWalker& objects, IDictionary& trailer, SFileTail& tail);

    void Write(const std::vector<IDictionary*>& pages);

private:
    /// Positions in the list of all objects.
    using Indexes = std::vector<std::uint32_t>;
    /// What stands for itself in the file: an object, or an object stream with its members.
    struct SUnit {
        std::uint32_t index;
        Indexes members;
        std::uint64_t length = 0;
    };
    struct SRange {
        std::size_t first = 0;
        std::size_t end = 0;
    };
    /// One of the two halves of the file.
    struct SHalf {
        std::vector<SUnit> units;
        /// All objects in the order of their numbers.
        Indexes numbered;
    };
    /// Space for a text whose numbers are known only when all is written.
    struct SRoom {
        std::uint64_t offset;
        std::size_t size;
    };

    SaveObjectEntry& Get(std::uint32_t index) { return objects_.GetObjects()[index]; }
    std::uint32_t Add(IObject* object);
    IStreamObject* MakeStream();

    void PlanHalves(const SLinearizedLayout& layout);
    SRange PlanPart(SHalf& half, const SLinearizedLayout::Part& part);
    bool StandsAlone(const IObject& object) const;
    void AssignNumbers();
    void NumberHalf(SHalf& half, const Indexes& before, const Indexes& after);

    void WriteHalf(IStreamWriter& writer, SHalf& half);
    void WriteUnit(CObjectWriter& writer, SUnit& unit);
    void FillHintStream(const SLinearizedLayout& layout, std::uint64_t front_end);
    SHintObject MakeHint(const SUnit& unit);
    Indexes FindShared(const SLinearizedLayout::Part& borrowed);

    std::string MakeLinearizationText(std::uint64_t file_length, std::uint64_t front_end, std::uint64_t hint_length,
                                      std::uint64_t back_rows);
    std::string MakeFrontSection(std::uint64_t back_section);
    /// Answers where the section begins; `rows` gets the place before its first row.
    std::uint64_t WriteBackSection(std::uint64_t& rows);
    SRoom Reserve(const std::string& widest);
    void Fill(const SRoom& room, const std::string& text);
    XRefRows GetRows(const SHalf& half);

    IStreamWriter& output_;
    CSaveWalker& objects_;
    IDictionary& trailer_;
    CObjectStorage& storage_;
    SFileTail& tail_;
    const bool compresses_;

    std::uint32_t linearization_;
    std::uint32_t hint_stream_;
    std::uint32_t front_xref_ = 0;
    std::uint32_t back_xref_ = 0;
    std::uint32_t encryption_ = 0;
    const IObject* catalog_;
    const IObject* outline_root_;
    std::unordered_set<const IObject*> page_objects_;

    SHalf front_;
    SHalf back_;
    /// The first page's range is in the front, all others are behind.
    std::vector<SRange> pages_;
    SRange shared_;
    /// In the front when the first page includes it.
    SRange outlines_;
    /// For each object of the first page and of the shared ones, its place in the list that readers get.
    std::unordered_map<std::uint32_t, std::uint32_t> shared_positions_;
};

} // namespace QV::PDF
