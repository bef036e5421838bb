#include "pdf/core/writing/HintStream.h"

#include "platform/streams/BitStreams.h"

#include <bit>

namespace QV::PDF {

namespace {

/// The least of some numbers, and the bits that the others need above it.
class CRange {
public:
    void Add(std::uint64_t value)
    {
        least_ = std::min(least_, value);
        greatest_ = std::max(greatest_, value);
    }
    std::uint32_t GetLeast() const { return is_empty() ? 0 : std::uint32_t(least_); }
    unsigned GetBits() const { return is_empty() ? 0 : unsigned(std::bit_width(greatest_ - least_)); }
    std::uint32_t GetDifference(std::uint64_t value) const { return std::uint32_t(value - least_); }

private:
    bool is_empty() const { return least_ > greatest_; }

    std::uint64_t least_ = ~std::uint64_t(0);
    std::uint64_t greatest_ = 0;
};

class CHintTables {
public:
    explicit CHintTables(const SLinearizationHints& hints) : hints_(hints)
    {
        for (const SPageHints& page : hints.pages) {
            counts_.Add(page.object_count);
            lengths_.Add(page.length);
            most_shared_ = std::max(most_shared_, page.shared.size());
        }
        for (const SHintObject& object : hints.shared) shared_lengths_.Add(object.length);
    }

    void WritePages()
    {
        const unsigned shared_count_bits = unsigned(std::bit_width(most_shared_));
        const unsigned shared_bits = unsigned(std::bit_width(hints_.shared.size()));
        Put(32, counts_.GetLeast());
        Put(32, hints_.pages.front().offset);
        Put(16, counts_.GetBits());
        Put(32, lengths_.GetLeast());
        Put(16, lengths_.GetBits());
        // Where in a page its content stands is not told: the page as a whole is short enough.
        Put(32, 0);
        Put(16, 0);
        Put(32, lengths_.GetLeast());
        Put(16, lengths_.GetBits());
        Put(16, shared_count_bits);
        Put(16, shared_bits);
        Put(16, 0);
        Put(16, 8);
        Align();

        ForEachPage([&](const SPageHints& page) { Put(counts_.GetBits(), counts_.GetDifference(page.object_count)); });
        ForEachPage([&](const SPageHints& page) { Put(lengths_.GetBits(), lengths_.GetDifference(page.length)); });
        ForEachPage([&](const SPageHints& page) { Put(shared_count_bits, page.shared.size()); });
        ForEachPage([&](const SPageHints& page) {
            for (const std::uint32_t shared : page.shared) Put(shared_bits, shared);
        });
        ForEachPage([&](const SPageHints& page) { Put(lengths_.GetBits(), lengths_.GetDifference(page.length)); });
    }

    void WriteShared()
    {
        const bool has_later = hints_.shared.size() > hints_.first_page_count;
        const SHintObject first = has_later ? hints_.shared[hints_.first_page_count] : SHintObject();
        Put(32, first.number);
        Put(32, first.offset);
        Put(32, hints_.first_page_count);
        Put(32, hints_.shared.size());
        Put(16, 0);
        Put(32, shared_lengths_.GetLeast());
        Put(16, shared_lengths_.GetBits());
        Align();
        for (const SHintObject& object : hints_.shared)
            Put(shared_lengths_.GetBits(), shared_lengths_.GetDifference(object.length));
        Align();
        // None has a signature.
        for (std::size_t index = 0; index < hints_.shared.size(); ++index) Put(1, 0);
        Align();
    }

    void WriteOutlines()
    {
        std::uint64_t length = 0;
        for (const SHintObject& object : hints_.outlines) length += object.length;
        Put(32, hints_.outlines.front().number);
        Put(32, hints_.outlines.front().offset);
        Put(32, hints_.outlines.size());
        Put(32, length);
    }

    std::uint64_t GetSize() const { return bit_count_ / 8; }
    StreamPtr Finish() { return bits_.DetachStream(); }

private:
    void Put(unsigned bits, std::uint64_t value)
    {
        bits_.WriteBits(bits, std::uint32_t(value));
        bit_count_ += bits;
    }
    template<class Write>
    void ForEachPage(Write write)
    {
        for (const SPageHints& page : hints_.pages) write(page);
        Align();
    }
    void Align()
    {
        bits_.AlignToByte();
        bit_count_ = (bit_count_ + 7) / 8 * 8;
    }

    const SLinearizationHints& hints_;
    CBitWriter bits_;
    std::uint64_t bit_count_ = 0;
    CRange counts_;
    CRange lengths_;
    CRange shared_lengths_;
    std::size_t most_shared_ = 0;
};

} // namespace

StreamPtr MakeHintTables(const SLinearizationHints& hints, std::uint64_t& shared_table, std::uint64_t& outline_table)
{
    CHintTables tables(hints);
    tables.WritePages();
    shared_table = tables.GetSize();
    tables.WriteShared();
    outline_table = hints.outlines.empty() ? 0 : tables.GetSize();
    if (outline_table) tables.WriteOutlines();
    return tables.Finish();
}

} // namespace QV::PDF
