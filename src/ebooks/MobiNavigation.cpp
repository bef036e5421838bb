// The contents of a book, and its guide.
#include "ebooks/Limits.h"
#include "ebooks/MobiReader.h"
#include "platform/Log.h"

#include <algorithm>

namespace QV::PALM {

namespace {

// The label is an offset into the string records. An entry without one passes NoNumber, for which
// ReadCncxString finds no record and throws. Tag 6 can carry a second value, the offset; other
// position tags leave that at 0.
NavNode MakeNode(const IndexTable& table, const IndexEntry& entry, std::uint8_t label_tag, std::uint8_t position_tag)
{
    const std::uint32_t label = entry.GetTagValue(label_tag).value_or(NoNumber);
    return {table.ReadCncxString(label),
            entry.GetTagValue(position_tag).value_or(NoNumber),
            position_tag == 6 ? entry.GetTagValue(position_tag, 1).value_or(0) : 0,
            {}};
}

/// The entries name their parent and their first and last child.
class CContentsBuilder {
public:
    CContentsBuilder(const IndexTable& table, std::uint32_t version) : table_(table), has_fragments_(version >= 8) {}

    // Walks each tree depth first, starting from the entries without a parent. Entries whose
    // parents form a ring are never reached and so are left out. The result is moved out, so a
    // builder serves for one call.
    std::vector<NavNode> Build()
    {
        const std::uint32_t count = std::uint32_t(table_.GetEntries().size());
        for (std::uint32_t number = 0; number < count; ++number) {
            if (GetParent(number) != NoNumber) continue;
            // Not by calling itself: a chain of parents may be as long as the table.
            std::vector<Waiting> waiting{{number, NoNumber, 0}};
            while (!waiting.empty()) {
                const Waiting next = waiting.back();
                waiting.pop_back();
                Add(next);
                AddChildren(next, waiting);
            }
        }
        return std::move(top_);
    }

private:
    struct Waiting {
        std::uint32_t number, parent, depth;
    };

    std::uint32_t GetParent(std::uint32_t number) const
    {
        return table_.GetEntries()[number].GetTagValue(21).value_or(NoNumber);
    }

    // Nodes must arrive parent first and siblings in order, since path_ alone decides where a node
    // is hung.
    void Add(const Waiting& entry)
    {
        // Deeper entries are kept, but flattened: with a limit of 3, entries of depth 3, 4 and 5
        // all become children of the same node of depth 2.
        const std::uint32_t depth = std::min(entry.depth, Limits::OutlineDepth);
        // Must come before the push_back below. That may move the siblings in memory, and the cut
        // has just dropped the pointers to them and to what is under them; the pointers that
        // remain are to ancestors, which stay where they are.
        path_.resize(depth);
        std::vector<NavNode>& level = path_.empty() ? top_ : path_.back()->children;
        level.push_back(MakeNode(table_, table_.GetEntries()[entry.number], 3, has_fragments_ ? 6 : 1));
        path_.push_back(&level.back());
    }

    void AddChildren(const Waiting& entry, std::vector<Waiting>& waiting) const
    {
        const IndexEntry& values = table_.GetEntries()[entry.number];
        const std::uint32_t first = values.GetTagValue(22).value_or(NoNumber);
        const std::uint32_t last = values.GetTagValue(23).value_or(NoNumber);
        // An entry with neither number is a leaf. With just one of them, the other is NoNumber and
        // fails the range check below.
        if (first == NoNumber && last == NoNumber) return;
        const std::uint32_t count = std::uint32_t(table_.GetEntries().size());
        if (first >= count || last >= count) ThrowError(Error::InvalidFormat);
        // Pushed from last to first, because the stack gives back the newest: children 4 to 6 go
        // in as 6, 5, 4 and come out as 4, 5, 6. Counting one too high lets the loop end when
        // first is 0.
        for (std::uint32_t child = last + 1; child > first; --child) {
            // Each entry has one parent, so none is visited twice.
            if (GetParent(child - 1) != entry.number) ThrowError(Error::InvalidFormat);
            waiting.push_back({child - 1, entry.number, entry.depth + 1});
        }
    }

    const IndexTable& table_;
    bool has_fragments_;
    std::vector<NavNode> top_;
    /// From the top to the node that was added last.
    std::vector<NavNode*> path_;
};

} // namespace

// Any CException on the way, from a missing record to a bad entry, gives nothing instead of a
// partial table.
std::optional<IndexTable> CMobiReader::LoadIndex(std::uint32_t first_record) const
{
    try {
        IndexTable table;
        Log::WriteLine(6, "index!: ", first_record);
        table.ReadHead(ReadRecord(first_record));
        // Entry records follow the head directly, and the string records follow them: a head at 10
        // with 3 entry records puts the strings at 14.
        const std::uint32_t strings = first_record + 1 + table.GetRecordCount();
        for (std::uint32_t record = first_record + 1; record < strings; ++record) {
            Log::WriteLine(6, "index: ", record);
            table.ReadEntries(ReadRecord(record));
        }
        // ReadEntries refuses too many entries; this finds too few.
        if (table.GetEntries().size() != table.GetTotal()) ThrowError(Error::InvalidFormat);
        for (std::uint32_t record = 0; record < table.GetStringRecordCount(); ++record) {
            Log::WriteLine(6, "cncx: ", strings + record);
            table.AddStrings(ReadRecord(strings + record));
        }
        return table;
    } catch (const CException&) {
        return std::nullopt;
    }
}

std::vector<NavNode> CMobiReader::GetNavigation(Navigation which, bool kf8) const
{
    RequireBook();
    const Header& header = GetHeader(kf8);
    const bool is_contents = which == Navigation::Contents;
    const auto record = header.GetRecord(is_contents ? 244 : 260);
    if (!record) return {};
    Log::WriteLine(5, is_contents ? "mobi ncx: " : "mobi guide: ", *record);
    const auto table = LoadIndex(*record);
    // Labels live in the string records, so without these there is nothing to show. Unlike a table
    // that fails to load, bad entries found while building the nodes do throw to the caller.
    if (!table || table->GetStringRecordCount() == 0) return {};
    if (is_contents) return CContentsBuilder(*table, header.GetVersion()).Build();
    std::vector<NavNode> nodes;
    for (const IndexEntry& entry : table->GetEntries()) {
        nodes.push_back(MakeNode(*table, entry, 1, 6));
        // A guide is a flat list that keeps the first value of tag 6; MakeNode has put the second
        // one here.
        nodes.back().offset = 0;
    }
    return nodes;
}

} // namespace QV::PALM
