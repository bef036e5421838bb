// What CMaps and Unicode maps have in common: codes, ranges of them, and the text that both are read from.
#pragma once

#include "base/Guards.h"
#include "fonts/Limits.h"
#include "fonts/encodings/ReadyMap.h"
#include "platform/streams/Stream.h"

#include <string>
#include <string_view>
#include <vector>

namespace QV {

/// Codes are held with their first byte in the lowest 8 bits, but count with their first byte as the highest one.
constexpr std::uint32_t ToCountingOrder(std::uint32_t code, std::uint32_t length)
{
    return __builtin_bswap32(code) >> (32 - 8 * length);
}
constexpr std::uint32_t ToCodeOrder(std::uint32_t number, std::uint32_t length)
{
    return __builtin_bswap32(number << (32 - 8 * length));
}

/// From codes of 1 to 4 bytes to values, in ranges.
class CCodeTable {
public:
    /// Whether values are numbers, so that ranges that go on counting can be joined, or positions of texts.
    enum class Values { Numbers, Texts };

    explicit CCodeTable(Values values = Values::Numbers) : values_(values) {}

    /// Bounds are in counting order. The value of a code is `value`, raised by 1 for each code behind `first`; of texts
    /// the last unit is raised instead.
    struct Range {
        std::uint32_t low;
        std::uint32_t high;
        std::uint32_t first;
        std::uint32_t value;
        bool is_constant;

        std::uint32_t GetDistance(std::uint32_t number) const { return is_constant ? 0 : number - first; }
    };

    /// Ranges that are too long are cut off, and those beyond the bounds of a whole map left out.
    void Add(std::uint32_t length, std::uint32_t low, std::uint32_t high, std::uint32_t value,
             bool is_constant = false);
    /// To be called when all ranges are there: of those that overlap the later one holds.
    void Finish();

    /// Null for a code that isn't there. `distance` is what to add to the range's value.
    const Range* Find(std::uint32_t code, std::uint32_t& distance) const;
    const std::vector<Range>& GetRanges(std::uint32_t length) const { return ranges_[length - 1]; }
    bool IsEmpty() const;

    /// A finished table.
    void Write(CReadyMapWriter& writer) const;
    void Read(CReadyMapReader& reader);

private:
    Values values_;
    std::vector<Range> ranges_[4];
    CStepBudget range_budget_{FontLimits::MapRanges};
    CStepBudget code_budget_{FontLimits::MapCodes};
};

/// Which bytes make a code.
class CCodeSpaces {
public:
    void Add(std::uint32_t length, std::uint32_t low, std::uint32_t high);
    /// Reads one code and takes it from the front of `bytes`; false at the end.
    bool Decode(std::string_view& bytes, std::uint32_t& code) const;

    void Write(CReadyMapWriter& writer) const;
    void Read(CReadyMapReader& reader);
    /// As the text of a map says it.
    std::string WriteText() const;

private:
    struct Space {
        std::uint32_t length;
        std::uint32_t low;
        std::uint32_t high;
    };
    static std::uint32_t CountCommon(const Space& space, std::string_view bytes);
    std::uint32_t GetCodeLength(std::string_view bytes) const;

    std::vector<Space> spaces_;
    /// Two bytes when nothing else is said.
    std::uint32_t shortest_ = 2;
    std::uint32_t longest_ = 2;
};

/// Takes the text of a map apart. Whatever isn't asked for is passed over.
class CCMapReader {
public:
    explicit CCMapReader(std::string_view text) : text_(text) {}

    /// The next word in small letters, or a comment; false at the end.
    bool ReadToken(std::string_view& token, bool& is_comment);
    /// "<...>" as a number; answers its bytes, 0 when there is none. Code 0x4005 when it doesn't end.
    std::uint32_t ReadHexCode(std::uint32_t& number);
    /// Two such codes of the same length, 1 to 4 bytes; answers that length, else 0.
    std::uint32_t ReadHexRange(std::uint32_t& low, std::uint32_t& high);
    /// "<...>" as UTF-16; false when there is none.
    bool ReadUnicodeString(std::u16string& text);
    std::uint32_t ReadNumber();
    /// The next character behind white space and comments, taken if it is this one.
    bool Take(char character);
    bool IsAtEnd() { return SkipSpace(), position_ >= text_.size(); }

private:
    void SkipSpace();
    void SkipBlanks();
    bool ReadHexByte(std::uint32_t& byte);

    std::string_view text_;
    std::size_t position_ = 0;
};

/// The map that a comment of a predefined map names as its parent; empty when it names none.
std::string_view FindIncludedMap(std::string_view comment);
std::string ReadMapText(IStream& source);

} // namespace QV
