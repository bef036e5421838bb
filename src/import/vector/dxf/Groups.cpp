/*
 * Splits a DXF file into pairs of a code and a value, in text or binary form. The constructor gets
 * hold of all the bytes and finds out which form they have; Next then cuts the following pair off
 * the front of the remaining bytes. The value stays a view of raw bytes until one of the getters
 * converts it, so the getters speak of the pair that Next or Require read last. Text files
 * separate by lines, while in binary ones the code alone tells how long a value is.
 */
#include "import/vector/dxf/Groups.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "import/vector/Limits.h"

#include <bit>

namespace QV::DXF {

namespace {

// The length is given because the mark ends with a zero byte, which would otherwise be left out.
constexpr std::string_view Sentinel("AutoCAD Binary DXF\r\n\x1A\0", 22);
constexpr int Comment = 999;

// Decides how many bytes a binary value takes. Text files do without it.
enum class ValueClass : std::uint8_t { None, String, Real, Byte, Int16, Int32, Int64, Data };

/// By the code alone.
ValueClass GetValueClass(int code)
{
    struct SRange {
        int first, last;
        ValueClass type;
    };
    // Codes in the gaps, such as 80, have no class. A binary file can't be read on behind them,
    // since the length of their value is unknown.
    static constexpr SRange ranges[] = {
        {0, 9, ValueClass::String},      {10, 59, ValueClass::Real},      {60, 79, ValueClass::Int16},
        {90, 99, ValueClass::Int32},     {100, 102, ValueClass::String},  {105, 105, ValueClass::String},
        {110, 149, ValueClass::Real},    {160, 169, ValueClass::Int64},   {170, 179, ValueClass::Int16},
        {210, 239, ValueClass::Real},    {270, 289, ValueClass::Int16},   {290, 299, ValueClass::Byte},
        {300, 309, ValueClass::String},  {310, 319, ValueClass::Data},    {320, 369, ValueClass::String},
        {370, 389, ValueClass::Int16},   {390, 399, ValueClass::String},  {400, 409, ValueClass::Int16},
        {410, 419, ValueClass::String},  {420, 429, ValueClass::Int32},   {430, 439, ValueClass::String},
        {440, 459, ValueClass::Int32},   {460, 469, ValueClass::Real},    {470, 481, ValueClass::String},
        {999, 1003, ValueClass::String}, {1004, 1004, ValueClass::Data},  {1005, 1009, ValueClass::String},
        {1010, 1059, ValueClass::Real},  {1060, 1070, ValueClass::Int16}, {1071, 1071, ValueClass::Int32},
    };
    for (const SRange& range : ranges)
        if (code >= range.first && code <= range.last) return range.type;
    return ValueClass::None;
}

template<class Number>
Number ReadLittleEndian(std::string_view bytes)
{
    static_assert(std::endian::native == std::endian::little);
    Number number{};
    // Copied because the bytes may lie at any address. If there are fewer than the number needs,
    // the rest of it stays 0.
    std::memcpy(&number, bytes.data(), std::min(bytes.size(), sizeof number));
    return number;
}

std::string_view TrimBlanks(std::string_view text)
{
    while (!text.empty() && Ascii::IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && Ascii::IsBlank(text.back())) text.remove_suffix(1);
    return text;
}

/// A line with a number and nothing else. An empty one is 0.
double ReadNumberLine(std::string_view line)
{
    line = TrimBlanks(line);
    if (line.empty()) return 0;
    std::size_t length;
    // The whole line must be used up: "12x" is an error, while "5e" counts as 5.
    const std::optional<double> number = ParseNumber<double>(line, &length);
    line.remove_prefix(length);
    // Some writers leave the exponent out.
    if (line == "e" || line == "E") line = {};
    if (!line.empty()) ThrowError(Error::InvalidFormat);
    return number.value_or(INFINITY);
}

} // namespace

CGroupReader::CGroupReader(const StreamPtr& source) : source_(source)
{
    const std::uint64_t position = source->GetPosition(), size = source->GetSize() - position;
    if (size > SVG::Limits::DxfSize) ThrowError(Error::InvalidFormat);
    std::uint32_t length = 0;
    // The stream's own memory serves only if it reaches to the end of the data; otherwise the
    // bytes are copied.
    if (const std::uint8_t* bytes = source->GetDirectBuffer(length, position); bytes && length >= size) {
        rest_ = {reinterpret_cast<const char*>(bytes), std::size_t(size)};
    } else {
        copy_ = ReadStreamPart(*source, position, size);
        // The view points into this object's copy, so a copied reader would still look into the
        // memory of the first one.
        rest_ = copy_;
    }
    if (rest_.starts_with("\xEF\xBB\xBF")) rest_.remove_prefix(3);
    is_binary_ = rest_.starts_with(Sentinel);
    if (!is_binary_) return;
    rest_.remove_prefix(Sentinel.size());
    // The file begins with 0 and a text.
    has_short_codes_ = rest_.size() > 1 && rest_[1] != '\0';
}

std::string_view CGroupReader::Take(std::size_t count)
{
    if (count > rest_.size()) ThrowError(Error::InvalidFormat);
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return taken;
}

std::string_view CGroupReader::TakeLine()
{
    // A last line without a line break runs to the end of the data.
    const std::size_t end = std::min(rest_.find('\n'), rest_.size());
    std::string_view line = Take(end);
    if (!rest_.empty()) rest_.remove_prefix(1);
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

std::string_view CGroupReader::TakeUpToZero()
{
    const std::size_t end = rest_.find('\0');
    if (end == rest_.npos) ThrowError(Error::InvalidFormat);
    const std::string_view text = Take(end);
    rest_.remove_prefix(1);
    return text;
}

bool CGroupReader::ReadTextGroup()
{
    if (rest_.empty()) return false;
    const std::string_view code = TakeLine();
    // Blanks behind the last value.
    if (rest_.empty() && TrimBlanks(code).empty()) return false;
    // A code must be followed by a value, so a file cut off between them is an error.
    if (rest_.empty()) ThrowError(Error::InvalidFormat);
    code_ = ClampTo<int>(ReadNumberLine(code));
    value_ = TakeLine();
    return true;
}

bool CGroupReader::ReadBinaryGroup()
{
    if (rest_.empty()) return false;
    constexpr int longer_code = 255;
    code_ = has_short_codes_ ? std::uint8_t(Take(1)[0]) : ReadLittleEndian<std::int16_t>(Take(2));
    // In files with short codes, 255 announces a longer one: the bytes FF E8 03 give 1000.
    if (has_short_codes_ && code_ == longer_code) code_ = ReadLittleEndian<std::int16_t>(Take(2));
    switch (GetValueClass(code_)) {
    case ValueClass::String: value_ = TakeUpToZero(); break;
    case ValueClass::Byte: value_ = Take(1); break;
    case ValueClass::Int16: value_ = Take(2); break;
    case ValueClass::Int32: value_ = Take(4); break;
    case ValueClass::Int64:
    case ValueClass::Real: value_ = Take(8); break;
    // The first byte holds the length, so a piece has at most 255 bytes.
    case ValueClass::Data: value_ = Take(std::uint8_t(Take(1)[0])); break;
    case ValueClass::None: ThrowError(Error::InvalidFormat);
    }
    return true;
}

bool CGroupReader::Next()
{
    do {
        if (!(is_binary_ ? ReadBinaryGroup() : ReadTextGroup())) return false;
    } while (code_ == Comment);
    return true;
}

void CGroupReader::Require()
{
    if (!Next()) ThrowError(Error::InvalidFormat);
}

std::string CGroupReader::GetText() const
{
    if (is_binary_ || value_.find('^') == value_.npos) return std::string(value_);
    // Control characters stand as a "^" and a letter.
    std::string text;
    for (std::size_t index = 0; index < value_.size(); ++index) {
        // A "^" at the end of the value sees a zero here and is kept as it is.
        const char next = index + 1 < value_.size() ? value_[index + 1] : '\0';
        const bool is_control = next >= '@' && next <= '_';
        if (value_[index] != '^' || !(is_control || next == ' ' || next == '?')) {
            text += value_[index];
            continue;
        }
        // "^J" becomes 10, a line feed, because J is 74 and @ is 64. "^ " stands for the "^"
        // itself.
        text += is_control ? char(next - '@') : next == '?' ? '\x7F' : '^';
        ++index;
    }
    return text;
}

double CGroupReader::GetReal() const
{
    return is_binary_ ? ReadLittleEndian<double>(value_) : ReadNumberLine(value_);
}

std::int32_t CGroupReader::GetInteger() const
{
    if (!is_binary_) return ClampTo<std::int32_t>(ReadNumberLine(value_));
    // The length that ReadBinaryGroup took tells the type. A single byte counts from 0 to 255, two
    // bytes have a sign.
    return value_.size() == 1   ? std::uint8_t(value_[0])
           : value_.size() == 2 ? ReadLittleEndian<std::int16_t>(value_)
                                : ReadLittleEndian<std::int32_t>(value_);
}

} // namespace QV::DXF
