/*
 * Decodes fax rows into packed pixels by way of lists of the positions where the colour changes.
 * DecodeTo runs the loop: a row is read as edges, either from run lengths alone or relative to the
 * row above, then painted into a buffer, and FinishRow looks for marks and settles the kind of the
 * next row. Codes are looked up in tables indexed by the next bits. The edges of a row must stay
 * in `edges_` until the next one starts, as KeepEdgesAbove takes them from there.
 */
#include "codecs/fax/FaxDecoder.h"

#include <cstring>

namespace QV::Filters {

namespace {

/// What the next bits mean; length 0 where they mean nothing.
struct Meaning {
    std::int16_t value;
    std::uint8_t length;
};

constexpr unsigned RunBits = 13;
constexpr unsigned ModeBits = 7;
// Both lie outside -3 to 3, the values that stand for vertical offsets in the same table.
constexpr std::int16_t PassMode = 100;
constexpr std::int16_t HorizontalMode = 101;

// Fills all entries that begin with the code, so that a lookup needs no length beforehand: code
// 0001 in a table of 7 bits leaves 3 free and takes entries 8 to 15.
constexpr void Enter(Meaning* table, unsigned table_bits, FaxCode code, std::int16_t value)
{
    const unsigned free_bits = table_bits - code.length;
    std::fill_n(table + (std::size_t(code.bits) << free_bits), std::size_t(1) << free_bits,
                Meaning{value, code.length});
}

struct Tables {
    Meaning runs[2][1 << RunBits]{};
    Meaning modes[1 << ModeBits]{};

    constexpr Tables()
    {
        for (std::size_t index = 0; index < FaxRunCodes; ++index) {
            Enter(runs[0], RunBits, WhiteRunCodes[index], std::int16_t(GetFaxRun(index)));
            Enter(runs[1], RunBits, BlackRunCodes[index], std::int16_t(GetFaxRun(index)));
        }
        Enter(modes, ModeBits, PassCode, PassMode);
        Enter(modes, ModeBits, HorizontalCode, HorizontalMode);
        for (int index = 0; index < 7; ++index) Enter(modes, ModeBits, VerticalCodes[index], std::int16_t(index - 3));
    }
};

constexpr Tables AllTables;

// Flips the pixels from `from` up to but not including `to`: 60 to 70 flips the last 4 bits of
// word 0 and the first 6 of word 1. The word at `to / 64` is touched even when `to` is a multiple
// of 64, so it must exist.
void Invert(std::uint64_t* row, std::uint32_t from, std::uint32_t to)
{
    constexpr std::uint64_t all = ~std::uint64_t(0);
    const std::uint32_t first = from / 64, last = to / 64;
    const std::uint64_t head = all >> (from % 64), tail = ~(all >> (to % 64));
    if (first == last) {
        row[first] ^= head & tail;
        return;
    }
    row[first] ^= head;
    for (std::uint32_t word = first + 1; word < last; ++word) row[word] = ~row[word];
    row[last] ^= tail;
}

} // namespace

void CFaxBits::Fill()
{
    if (end_ - next_ >= 8) {
        std::uint64_t ahead;
        std::memcpy(&ahead, next_, sizeof ahead);
        if constexpr (std::endian::native == std::endian::little) ahead = __builtin_bswap64(ahead);
        bits_ |= ahead >> held_;
        // Moves on by the whole bytes that fit: with 5 bits held, 7 bytes are taken, and 5 | 56
        // gives 61. Bits of the byte after them may already be in place; the next filling sets
        // them to the same values.
        next_ += (63 - held_) / 8;
        held_ |= 56;
        return;
    }
    // Near the end of a chunk bytes are taken singly, so that nothing is read beyond it.
    while (held_ <= 56) {
        if (next_ == end_) {
            std::uint32_t length = 0;
            next_ = access_.ReadChunk(length);
            end_ = next_ + length;
            loaded_ += length;
            if (!length) return;
        }
        bits_ |= std::uint64_t(*next_++) << (56 - held_);
        held_ += 8;
    }
}

// `words_` has room to spare because Invert also touches the word behind its range.
CCCITTFaxDecoder::CCCITTFaxDecoder(const StreamPtr& source, const FaxParams& params)
    : params_(params),
      bits_(source),
      edges_(1024),
      words_(params.columns / 64 + 2),
      is_next_2d_(params.k < 0)
{}

void CCCITTFaxDecoder::Start()
{
    while (!bits_.IsAtEnd() && bits_.Look(EndOfLineCode.length) == 0) bits_.Skip(1);
    if (IsLineEnd()) {
        bits_.Skip(EndOfLineCode.length);
        // Data that open with a mark are taken to have one before each row, whatever the
        // parameters said.
        params_.end_of_line = true;
    }
    ReadRowKind();
}

// Adds up codes of 64 and more until a smaller one ends the run: 128 and then 5 give 133. The cap
// keeps endless long codes from overflowing the sum.
std::uint32_t CCCITTFaxDecoder::ReadRun(bool black)
{
    const Meaning* const runs = AllTables.runs[black];
    std::uint32_t run = 0;
    while (true) {
        const Meaning code = runs[bits_.Look(RunBits)];
        if (code.length == 0 || bits_.IsAtEnd()) {
            // Damaged: try again one bit later.
            bits_.Skip(1);
            // At least one pixel, so that a row ends even when the data do not go on.
            return run + 1;
        }
        bits_.Skip(code.length);
        run = std::min(run + std::uint32_t(code.value), params_.columns + 1);
        if (code.value < 64) return run;
    }
}

// An odd index ends a black run, an even one a white run. If the last edge already has the right
// colour, it is moved instead: white 5, black 0, white 3 leaves the single edge 8.
[[gnu::always_inline]] inline void CCCITTFaxDecoder::AddEdge(std::uint32_t position, bool black)
{
    if (position <= edges_[edge_]) return;
    position = std::min(position, params_.columns);
    if ((edge_ & 1) != std::size_t(black) && ++edge_ == edges_.size()) edges_.resize(edges_.size() * 2);
    edges_[edge_] = position;
}

// Drops the edges at or behind the position, so that the list stays in ascending order: 10, 20
// moved back to 8 becomes just 8.
void CCCITTFaxDecoder::MoveEdgeBack(std::uint32_t position)
{
    while (edge_ > 0 && position <= edges_[edge_ - 1]) --edge_;
    edges_[edge_] = position;
}

bool CCCITTFaxDecoder::CopyEdges(unsigned count, bool black)
{
    if (edge_ + count >= edges_.size()) edges_.resize(edges_.size() * 2);
    // The first one may still belong to the last run; behind it each ends a run of its own.
    AddEdge(above_[above_edge_++], black);
    unsigned done = 1;
    for (; done < count && edges_[edge_] < params_.columns; ++done) edges_[++edge_] = above_[above_edge_++];
    // Only the codes used are taken; once the row is full, further ones belong to what follows.
    bits_.Skip(done);
    return black ^ (done & 1);
}

void CCCITTFaxDecoder::KeepEdgesAbove()
{
    // The first row has none above it and is read against an all-white one.
    std::size_t count = row_ ? edge_ + 1 : 0;
    edges_.swap(above_);
    edges_.resize(std::max<std::size_t>(edges_.size(), 1024));
    while (count && above_[count - 1] >= params_.columns) --count;
    above_.resize(std::max(above_.size(), count + 3));
    std::fill_n(above_.begin() + std::ptrdiff_t(count), 3, params_.columns);
}

// Steps by two to stay with edges of the same colour change.
inline void CCCITTFaxDecoder::AdvanceAbove()
{
    while (above_[above_edge_] <= edges_[edge_] && above_[above_edge_] < params_.columns) above_edge_ += 2;
}

void CCCITTFaxDecoder::DecodeRow1D()
{
    for (bool black = false; edges_[edge_] < params_.columns; black = !black)
        AddEdge(edges_[edge_] + ReadRun(black), black);
}

void CCCITTFaxDecoder::DecodeRow2D()
{
    const Meaning* const modes = AllTables.modes;
    const std::uint32_t columns = params_.columns;
    bool black = false;
    while (edges_[edge_] < columns) {
        // Must come before CountOnes, which sees only bits that are already loaded.
        const std::uint32_t next = bits_.Look(ModeBits);
        if (const unsigned ones = bits_.CountOnes()) {
            black = CopyEdges(ones, black);
            continue;
        }
        const Meaning mode = modes[next];
        if (mode.length == 0 || bits_.IsAtEnd()) {
            // The rest of a broken row becomes white, and the row is still written.
            AddEdge(columns, false);
            is_at_end_ = true;
            return;
        }
        bits_.Skip(mode.length);
        if (mode.value == PassMode) {
            const std::uint32_t position = above_[above_edge_ + 1];
            AddEdge(position, black);
            // At the end of the row above the index stays put, so it does not run past the three
            // closing entries.
            if (position < columns) above_edge_ += 2;
            continue;
        }
        if (mode.value == HorizontalMode) {
            // Both runs are read even if the first fills the row, since their codes stand in the
            // data either way.
            for (const bool colour : {black, !black})
                if (const std::uint32_t run = ReadRun(colour); edges_[edge_] < columns)
                    AddEdge(edges_[edge_] + run, colour);
            AdvanceAbove();
            continue;
        }
        const std::uint32_t above = above_[above_edge_];
        // Keeps the unsigned sum from wrapping: an edge at 2 moved left by 3 gives 0.
        const std::uint32_t position = mode.value < 0 && above < std::uint32_t(-mode.value) ? 0 : above + mode.value;
        if (mode.value < 0 && position < edges_[edge_])
            MoveEdgeBack(position);
        else
            AddEdge(position, black);
        black = !black;
        if (edges_[edge_] >= columns) continue;
        // After a move to the left an earlier edge above may lie ahead again: 10 and 11, each
        // moved by 3, give 7 and 8, and 10 is the next one behind 8.
        if (mode.value < 0 && above_edge_ > 0)
            --above_edge_;
        else
            ++above_edge_;
        AdvanceAbove();
    }
}

void CCCITTFaxDecoder::FinishRow()
{
    ++row_;
    if ((!params_.end_of_block && row_ == params_.rows) || row_ == params_.height) is_at_end_ = true;
    if (is_at_end_) return;
    bool was_line_end = false;
    if (!params_.byte_align || params_.end_of_line) {
        // With marks expected, skips everything up to the next one; otherwise only zeros used as
        // filling.
        while (!bits_.IsAtEnd() && (params_.end_of_line ? !IsLineEnd() : bits_.Look(EndOfLineCode.length) == 0))
            bits_.Skip(1);
        was_line_end = IsLineEnd();
        if (was_line_end) bits_.Skip(EndOfLineCode.length);
    }
    if (params_.byte_align && !was_line_end) bits_.AlignToByte();
    is_at_end_ = bits_.IsAtEnd();
    if (is_at_end_) return;
    // Comes before the test for a second mark, because in mixed data the bit for the row's kind
    // stands between the two.
    ReadRowKind();
    if (!params_.end_of_block) return;
    if (params_.byte_align && !params_.end_of_line && bits_.Look(24) == 0x001001) is_at_end_ = true;
    // Two marks in a row end the page.
    if (was_line_end && IsLineEnd()) is_at_end_ = true;
}

void CCCITTFaxDecoder::WriteRow(std::uint8_t* row, std::size_t size)
{
    std::fill(words_.begin(), words_.end(), params_.black_is_1 ? 0 : ~std::uint64_t(0));
    for (std::size_t edge = 1; edge <= edge_; edge += 2) Invert(words_.data(), edges_[edge - 1], edges_[edge]);
    // Flips the bits behind the last column, 4 of them for 1724 columns.
    Invert(words_.data(), params_.columns, std::uint32_t(size * 8));
    if constexpr (std::endian::native == std::endian::little)
        for (std::uint64_t& word : words_) word = __builtin_bswap64(word);
    std::memcpy(row, words_.data(), size);
}

// Holds only before FinishRow, which changes `row_` and the kind of row.
bool CCCITTFaxDecoder::IsLikeRowAbove() const
{
    return is_next_2d_ && row_ > 0 && edge_ < above_.size() &&
           std::equal(edges_.begin(), edges_.begin() + std::ptrdiff_t(edge_) + 1, above_.begin());
}

std::uint64_t CCCITTFaxDecoder::DecodeTo(IStream& output, COutputBudget& budget)
{
    Start();
    const std::size_t size = (params_.columns + 7) / 8;
    // Whole rows in about 64 KB, but at least one: 303 rows of 216 bytes for 1728 columns.
    std::vector<std::uint8_t> rows(size * std::max<std::size_t>(65536 / size, 1));
    std::size_t used = 0;
    const auto write = [&] {
        if (!used) return;
        budget.Take(used);
        output.Write(rows.data(), std::uint32_t(used));
        used = 0;
    };
    is_at_end_ = bits_.IsAtEnd();
    while (!is_at_end_) {
        if (is_next_2d_) KeepEdgesAbove();
        edge_ = above_edge_ = 0;
        edges_[0] = 0;
        is_next_2d_ ? DecodeRow2D() : DecodeRow1D();
        // Writing out resets `used` but leaves the bytes in the buffer, so the previous row can
        // still be copied from here.
        const std::size_t last_end = used;
        if (used == rows.size()) write();
        // One bit can repeat a row of millions of pixels.
        if (!IsLikeRowAbove())
            WriteRow(rows.data() + used, size);
        else if (used != last_end - size)
            std::memcpy(rows.data() + used, rows.data() + last_end - size, size);
        used += size;
        FinishRow();
    }
    write();
    // Taken so that the position returned lies behind the closing mark.
    if (bits_.Look(24) == 0x001001) bits_.Skip(24);
    bits_.AlignToByte();
    return bits_.GetPosition();
}

} // namespace QV::Filters
