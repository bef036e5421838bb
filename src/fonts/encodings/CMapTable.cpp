/*
 * Keeps ranges of codes in one list per code length, splits strings into codes, and reads the text
 * that both come from. `CCMapReader` gives bounds in counting order, which go to `Add`; `Finish`
 * then sorts the lists and cuts overlaps. Only after that may `Find` search a table or `Write`
 * store it, since both count on rising ranges that don't overlap. Codes from `Decode` have their
 * first byte lowest, which is the order that `Find` expects.
 */
#include "fonts/encodings/CMapTable.h"

#include "base/Ascii.h"

#include <algorithm>
#include <map>

namespace QV {

void CCodeTable::Add(std::uint32_t length, std::uint32_t low, std::uint32_t high, std::uint32_t value, bool is_constant)
{
    if (high < low) return;
    // The difference is bounded before it is added, so that the sum can't pass the old `high`.
    // With the check above it, the count below is at least 1.
    high = low + std::min(high - low, FontLimits::MapRangeCodes - 1);
    if (!range_budget_.TryTake() || !code_budget_.TryTake(high - low + 1)) return;
    std::vector<Range>& ranges = ranges_[length - 1];
    // Most maps are written in pieces of 256 codes.
    const bool can_join = values_ == Values::Numbers && !is_constant && !ranges.empty() && !ranges.back().is_constant &&
                          std::uint64_t(ranges.back().high) + 1 == low;
    // 0000 to 00FF from value 0, followed by 0100 to 01FF from 256, becomes one range: 0 + (0x100
    // - 0) is 256. A piece that starts with another value stays apart.
    if (can_join && ranges.back().value + (low - ranges.back().first) == value) {
        ranges.back().high = high;
        return;
    }
    // `first` starts out as `low` but stays behind when `CutOverlaps` moves `low`, so that values
    // still count from the same code.
    ranges.push_back({low, high, low, value, is_constant});
}

static bool ComesBefore(const CCodeTable::Range& a, const CCodeTable::Range& b)
{
    // False both ways for two ranges that share a code. So `IsInOrder` finds overlaps as well as a
    // wrong order.
    return a.high < b.low;
}

static bool IsInOrder(const std::vector<CCodeTable::Range>& ranges)
{
    return std::adjacent_find(ranges.begin(), ranges.end(),
                              [](const auto& a, const auto& b) { return !ComesBefore(a, b); }) == ranges.end();
}

/// Most maps list all single codes first, and then the ranges: two parts in order.
static void SortByStart(std::vector<CCodeTable::Range>& ranges)
{
    const auto starts_before = [](const auto& a, const auto& b) { return a.low < b.low; };
    // The first range that starts before the one in front of it. If all behind it is in order too,
    // merging the two parts does without a full sort.
    const auto second = std::is_sorted_until(ranges.begin(), ranges.end(), starts_before);
    if (std::is_sorted(second, ranges.end(), starts_before))
        std::inplace_merge(ranges.begin(), second, ranges.end(), starts_before);
    else
        std::sort(ranges.begin(), ranges.end(), starts_before);
}

/// From the last range back, each gets what is still free.
static std::vector<CCodeTable::Range> CutOverlaps(const std::vector<CCodeTable::Range>& ranges)
{
    // Takes the ranges in the order they were added, as a later one wins. With 00 to FF from value
    // 0 and then 10 to 1F from 500, the second stays whole and the first leaves 00 to 0F and 20 to
    // FF. Code 20 still gets 32, because both pieces keep `first` at 00.
    std::vector<CCodeTable::Range> pieces;
    // Stretches that later ranges hold, from first to last code; no two of them overlap.
    std::map<std::uint64_t, std::uint64_t> taken;
    for (auto range = ranges.rbegin(); range != ranges.rend(); ++range) {
        // `next` is the first code not yet dealt with. It needs more than 32 bits, as it moves to
        // 0x100000000 behind a stretch that ends with 0xFFFFFFFF.
        std::uint64_t next = range->low, begin = range->low, end = range->high;
        const auto keep = [&](std::uint64_t until) {
            if (next > until) return;
            pieces.push_back(*range);
            pieces.back().low = std::uint32_t(next);
            pieces.back().high = std::uint32_t(until);
        };
        // This finds the first stretch that starts behind `low`; the one before it may still reach
        // into the range.
        auto other = taken.upper_bound(range->low);
        if (other != taken.begin() && std::prev(other)->second >= range->low) --other;
        while (other != taken.end() && other->first <= range->high) {
            // A stretch from 0 leaves nothing in front of it, and 0 - 1 would wrap to a huge
            // bound.
            if (other->first > 0) keep(other->first - 1);
            next = std::max(next, other->second + 1);
            begin = std::min(begin, other->first);
            end = std::max(end, other->second);
            // Stretches that were met melt into one with this range. Each is erased only once,
            // which keeps maps with many overlaps quick.
            other = taken.erase(other);
        }
        keep(range->high);
        taken[begin] = end;
    }
    // The pieces share no codes, without which `ComesBefore` would be no valid order for sorting.
    std::sort(pieces.begin(), pieces.end(), ComesBefore);
    return pieces;
}

void CCodeTable::Finish()
{
    for (std::vector<Range>& ranges : ranges_) {
        if (IsInOrder(ranges)) continue;
        // A copy is sorted, because `CutOverlaps` needs to know which range was added later.
        std::vector<Range> sorted = ranges;
        SortByStart(sorted);
        ranges = IsInOrder(sorted) ? std::move(sorted) : CutOverlaps(ranges);
    }
}

const CCodeTable::Range* CCodeTable::Find(std::uint32_t code, std::uint32_t& distance) const
{
    for (std::uint32_t length = 1; length <= 4; ++length) {
        const std::vector<Range>& ranges = ranges_[length - 1];
        // A code comes without its length, so the shortest list that has it answers: 0x41 is tried
        // as the byte 41, then as 41 00. Length 4 is left out of the shift, as shifting 32 bits by
        // 32 is undefined.
        if (ranges.empty() || (length < 4 && code >> 8 * length != 0)) continue;
        const std::uint32_t number = ToCountingOrder(code, length);
        const auto found =
            std::lower_bound(ranges.begin(), ranges.end(), number,
                             [](const Range& range, std::uint32_t wanted) { return range.high < wanted; });
        // The range found is the first that ends at or behind the number; if it also starts behind
        // it, the number lies in a gap.
        if (found == ranges.end() || found->low > number) continue;
        distance = found->GetDistance(number);
        return &*found;
    }
    return nullptr;
}

bool CCodeTable::IsEmpty() const
{
    return std::all_of(std::begin(ranges_), std::end(ranges_), [](const auto& ranges) { return ranges.empty(); });
}

void CCodeTable::Write(CReadyMapWriter& writer) const
{
    for (const std::vector<Range>& ranges : ranges_) {
        writer.Add(std::uint32_t(ranges.size()));
        // Each range is stored by its distance from the end of the one before, so ranges that
        // touch give 0.
        std::uint32_t next = 0, value = 0;
        for (const Range& range : ranges) {
            writer.Add(range.low - next);
            writer.Add(range.high - range.low);
            // The lowest bit is `is_constant`, the rest what was cut off the front: `low` 0x20
            // with `first` 0 gives 0x40, or 0x41 if constant.
            writer.Add((range.low - range.first) << 1 | std::uint32_t(range.is_constant));
            writer.AddDistance(value, range.value);
            next = range.high + 1;
            value = range.value;
        }
    }
}

void CCodeTable::Read(CReadyMapReader& reader)
{
    for (std::vector<Range>& ranges : ranges_) {
        // Four numbers a range, in the order of `Write`. Nothing is sorted here, so the table must
        // have been finished before it was written.
        ranges.resize(reader.ReadCount(4));
        std::uint32_t next = 0, value = 0;
        for (Range& range : ranges) {
            range.low = next + reader.Read();
            range.high = range.low + reader.Read();
            const std::uint32_t start = reader.Read();
            range.first = range.low - (start >> 1);
            range.is_constant = start & 1;
            range.value = value = reader.ReadDistance(value);
            next = range.high + 1;
        }
    }
}

void CCodeSpaces::Add(std::uint32_t length, std::uint32_t low, std::uint32_t high)
{
    // The first space replaces the preset two bytes. Otherwise a map with codes of four bytes
    // alone would keep 2 as its shortest.
    shortest_ = spaces_.empty() ? length : std::min(shortest_, length);
    longest_ = spaces_.empty() ? length : std::max(longest_, length);
    if (spaces_.size() < FontLimits::CodeSpaces) spaces_.push_back({length, low, high});
}

/// How many of its first bytes lie in the space, each for itself.
std::uint32_t CCodeSpaces::CountCommon(const Space& space, std::string_view bytes)
{
    std::uint32_t count = 0;
    for (; count < space.length && count < bytes.size(); ++count) {
        // Brings the bound's byte at this place down to the lowest 8 bits. Bytes are compared one
        // by one: 82 30 isn't in the space 8140 to 9FFC, though the number lies between, because
        // 30 is below 40. The count is 1.
        const std::uint32_t shift = 8 * (space.length - 1 - count);
        const std::uint32_t byte = std::uint8_t(bytes[count]);
        if (byte < (space.low >> shift & 0xFF) || byte > (space.high >> shift & 0xFF)) break;
    }
    return count;
}

// A code that no space has is as long as the one that it is most like, so that what follows it can still be read.
std::uint32_t CCodeSpaces::GetCodeLength(std::string_view bytes) const
{
    // A space that fits wholly wins, the shortest if several do. Else the most bytes in common
    // decide, and the first space among equals. With spaces 00 to 80 and 8140 to 9FFC, the bytes
    // 82 30 are passed over as a pair, while FF fits nowhere and takes the shortest length, 1.
    std::uint32_t length = shortest_, most = 0;
    bool is_known = false;
    for (const Space& space : spaces_) {
        const std::uint32_t common = CountCommon(space, bytes);
        if (common == space.length) {
            length = is_known ? std::min(length, common) : common;
            is_known = true;
        } else if (!is_known && common > most) {
            length = space.length, most = common;
        }
    }
    return length;
}

std::string CCodeSpaces::WriteText() const
{
    std::string text = std::to_string(spaces_.size()) + " begincodespacerange\n";
    for (const Space& space : spaces_) {
        for (const std::uint32_t bound : {space.low, space.high}) {
            text += '<';
            Ascii::AppendHex(text, bound, int(2 * space.length));
            text += '>';
        }
        text += '\n';
    }
    return text + "endcodespacerange\n";
}

void CCodeSpaces::Write(CReadyMapWriter& writer) const
{
    writer.Add(std::uint32_t(spaces_.size()));
    for (const Space& space : spaces_)
        for (const std::uint32_t number : {space.length, space.low, space.high}) writer.Add(number);
}

void CCodeSpaces::Read(CReadyMapReader& reader)
{
    // The shortest and longest lengths aren't stored; `Add` works them out again.
    for (std::uint32_t count = reader.ReadCount(3); count; --count) {
        const std::uint32_t length = reader.Read(), low = reader.Read(), high = reader.Read();
        // With length 0 `Decode` could take no byte at all, and more than 4 wouldn't fit into a
        // code.
        if (length < 1 || length > 4) ThrowError(Error::InvalidFormat);
        Add(length, low, high);
    }
}

bool CCodeSpaces::Decode(std::string_view& bytes, std::uint32_t& code) const
{
    // If all codes are equally long, a rest that is too short ends the string and stays in
    // `bytes`. With mixed lengths a code that is cut off is made of what is left.
    if (bytes.empty() || (shortest_ == longest_ && bytes.size() < longest_)) return false;
    const std::uint32_t expected = shortest_ == longest_ ? longest_ : GetCodeLength(bytes);
    const auto length = std::uint32_t(std::min<std::size_t>(expected, bytes.size()));
    code = 0;
    // The bytes 12 34 give 0x3412.
    for (std::uint32_t byte = 0; byte < length; ++byte) code |= std::uint32_t(std::uint8_t(bytes[byte])) << 8 * byte;
    bytes.remove_prefix(length);
    return true;
}

void CCMapReader::SkipBlanks()
{
    while (position_ < text_.size() && Ascii::IsBlank(text_[position_])) ++position_;
}

void CCMapReader::SkipSpace()
{
    // A comment that ends with the text has no line break to find, so the bound is the text's end.
    for (SkipBlanks(); position_ < text_.size() && text_[position_] == '%'; SkipBlanks())
        position_ = std::min(text_.find_first_of("\r\n", position_), text_.size());
}

bool CCMapReader::ReadToken(std::string_view& token, bool& is_comment)
{
    while (position_ < text_.size()) {
        // Moves on by at least one character each time, so any text comes to an end. Capitals and
        // digits are passed over even inside a word: "CIDInit" gives "nit".
        const std::size_t begin = position_++;
        is_comment = text_[begin] == '%';
        if (is_comment)
            position_ = std::min(text_.find_first_of("\r\n", begin), text_.size());
        else if (!Ascii::IsSmallLetter(text_[begin]))
            continue;
        else
            while (position_ < text_.size() && Ascii::IsSmallLetter(text_[position_])) ++position_;
        token = text_.substr(begin, position_ - begin);
        return true;
    }
    return false;
}

bool CCMapReader::ReadHexByte(std::uint32_t& byte)
{
    // Blanks may stand between the two digits as well. `byte` is set only when both are there.
    SkipBlanks();
    const int high = position_ < text_.size() ? Ascii::GetHexValue(text_[position_]) : -1;
    if (high < 0) return false;
    ++position_;
    SkipBlanks();
    const int low = position_ < text_.size() ? Ascii::GetHexValue(text_[position_]) : -1;
    if (low < 0) return false;
    ++position_;
    byte = std::uint32_t(high << 4 | low);
    return true;
}

std::uint32_t CCMapReader::ReadHexCode(std::uint32_t& number)
{
    if (!Take('<')) return 0;
    number = 0;
    std::uint32_t length = 0;
    // Of more than four bytes only the last four stay in `number`, so callers have to check the
    // length.
    for (std::uint32_t byte; ReadHexByte(byte); ++length) number = number << 8 | byte;
    if (!Take('>')) ThrowError(Error::InvalidFormat);
    return length;
}

std::uint32_t CCMapReader::ReadHexRange(std::uint32_t& low, std::uint32_t& high)
{
    const std::uint32_t length = ReadHexCode(low);
    // Bounds of different lengths, such as <00> <ffff>, give 0, which ends the section for callers
    // that loop on the length.
    return length && length <= 4 && ReadHexCode(high) == length ? length : 0;
}

bool CCMapReader::ReadUnicodeString(std::u16string& text)
{
    if (!Take('<')) return false;
    text.clear();
    for (std::uint32_t high, low; ReadHexByte(high);) {
        // A single byte at the end is a unit of its own: <41> gives U+0041.
        const char16_t unit = ReadHexByte(low) ? char16_t(high << 8 | low) : char16_t(high);
        // Units beyond the limit are still read, so that the ">" behind them is found.
        if (text.size() < FontLimits::MapTextUnits) text += unit;
    }
    if (!Take('>')) ThrowError(Error::InvalidFormat);
    return true;
}

std::uint32_t CCMapReader::ReadNumber()
{
    SkipSpace();
    // Stays 0 when no digit follows.
    std::uint32_t number = 0;
    for (; position_ < text_.size() && Ascii::IsDigit(text_[position_]); ++position_)
        number = number * 10 + std::uint32_t(text_[position_] - '0');
    return number;
}

bool CCMapReader::Take(char character)
{
    SkipSpace();
    if (position_ >= text_.size() || text_[position_] != character) return false;
    ++position_;
    return true;
}

std::string_view FindIncludedMap(std::string_view comment)
{
    constexpr std::string_view include = "IncludeResource:", kind = "CMap";
    std::size_t position = comment.find(include);
    if (position == comment.npos) return {};
    // Other resources are included the same way, so the kind must follow too: "%%IncludeResource:
    // ProcSet (CIDInit)" gives an empty name.
    position = comment.find(kind, position + include.size());
    if (position == comment.npos) return {};
    position = comment.find_first_not_of(" \t", position + kind.size());
    if (position == comment.npos || comment[position] != '(') return {};
    // If nothing closes the name, the count is larger than what is left, and `substr` stops at the
    // end of the comment.
    return comment.substr(position + 1, comment.find_first_of(" \t)", position + 1) - position - 1);
}

std::string ReadMapText(IStream& source)
{
    return ReadWholeStream(source, FontLimits::MapBytes);
}

} // namespace QV
