// Reading the dictionaries, charsets and encodings of CFF fonts.
#include "base/Numbers.h"
#include "fonts/FontTables.h"
#include "fonts/programs/CFFFont.h"

#include <cstdlib>

namespace QV {

namespace {

// Turns the dictionaries, charset and encoding of a CFF font into fields of the font object. A
// reader gathers operands until their operator comes, and ReadTopDict stores the plain values at
// once. The charset and the font dictionaries wait until the whole top dictionary is read, since
// they depend on the glyph count and on whether the font is CID-keyed. Each font dictionary starts
// as a copy of the top one and so inherits what it lacks. The encoding is read later, by
// GetBuiltInEncoding, and needs the charset.
enum DictOperator : std::uint32_t {
    FamilyName = 3,
    Charset = 15,
    Encoding = 16,
    CharStrings = 17,
    Private = 18,
    Subrs = 19,
    DefaultWidthX = 20,
    NominalWidthX = 21,
    CharstringType = EscapedOperators + 6,
    FontMatrix = EscapedOperators + 7,
    ROS = EscapedOperators + 30,
    FDArray = EscapedOperators + 36,
    FDSelect = EscapedOperators + 37
};

/// Takes a DICT apart: operands, then the operator that they belong to.
class CDictReader {
public:
    explicit CDictReader(const CFontData& dict) : dict_(dict) {}

    /// False at the end, and at what is damaged.
    bool Next()
    {
        // The operands of the previous operator are lost here, so a caller must use them before it
        // calls Next again.
        count = 0;
        while (position_ < dict_.GetSize()) {
            const std::uint8_t byte = dict_.Get8(position_++);
            if (byte <= 21) {
                op = byte == 12 ? EscapedOperators + dict_.Get8(position_++) : byte;
                // The byte after 12 may lie past the end; the position has then run beyond the
                // size, and the operator does not count.
                return position_ <= dict_.GetSize();
            }
            if (!ReadOperand(byte)) return false;
        }
        return false;
    }

    double GetLast() const { return count ? operands[count - 1] : 0; }
    /// Of a position in the font; 0 for none.
    std::uint32_t GetOffset() const { return ClampTo<std::uint32_t>(GetLast()); }

    std::uint32_t op = 0;
    std::uint32_t count = 0;
    double operands[FontLimits::CharstringOperands];
    bool has_empty_numbers = false;

private:
    bool ReadOperand(std::uint8_t byte)
    {
        if (byte == 30) return ReadReal();
        std::uint32_t length = 0;
        // Bytes 32 to 246 hold -107 to 107 by themselves: 139 is 0, 239 is 100. The two-byte forms
        // go on from there: 247 and 0 give 108, 251 and 0 give -108.
        double value = byte - 139;
        if (byte == 28)
            value = dict_.GetSigned16(position_), length = 2;
        else if (byte == 29)
            value = dict_.GetSigned32(position_), length = 4;
        else if (byte < 32 || byte == 255)
            return false;
        else if (byte >= 251)
            value = -(byte - 251) * 256 - dict_.Get8(position_) - 108, length = 1;
        else if (byte >= 247)
            value = (byte - 247) * 256 + dict_.Get8(position_) + 108, length = 1;
        position_ += length;
        return position_ <= dict_.GetSize() && Add(value);
    }

    /// Two characters a byte: digits, ".", "E", "E-", nothing, "-", and the end.
    bool ReadReal()
    {
        std::string text;
        while (position_ < dict_.GetSize()) {
            const std::uint8_t byte = dict_.Get8(position_++);
            // The high half comes first: the bytes 0A 00 1F give "0", ".", "0", "0", "1" and the
            // end, so 0.001.
            for (const int nibble : {byte >> 4, byte & 15}) {
                static constexpr const char* characters[] = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                                             "8", "9", ".", "E", "E-", "",  "-", ""};
                if (nibble == 13) return false;
                if (nibble == 15) return AddText(text);
                text += characters[nibble];
            }
        }
        return AddText(text);
    }
    bool AddText(const std::string& text)
    {
        has_empty_numbers |= text.empty();
        std::size_t used = 0;
        const double value = ParseNumber<double>(text, &used).value_or(0);
        return used == text.size() && Add(value);
    }
    bool Add(double value)
    {
        // Surplus operands are dropped without an error, so count never exceeds the array and
        // GetLast gives the last one that fitted.
        if (count < std::size(operands)) operands[count++] = value;
        return true;
    }

    const CFontData dict_;
    std::uint64_t position_ = 0;
};

// Tells a matrix that leaves the scale alone from one that holds a scale such as 0.001, where the
// difference from 1 is 0.999. Skew and translation are not looked at.
bool IsAboutIdentity(const qv_matrix& matrix)
{
    return std::fabs(matrix.a - 1) < 0.5 && std::fabs(matrix.d - 1) < 0.5;
}

} // namespace

void CCFFFont::ReadTopDict(const CFontData& dict)
{
    const CFontData& font = GetFontData();
    std::uint32_t charset = 0, font_dicts = 0;
    CDictReader reader(dict);
    while (reader.Next()) {
        const std::uint32_t offset = reader.GetOffset();
        switch (reader.op) {
        case FamilyName: family_name_ = GetString(offset); break;
        case Charset: charset = offset; break;
        case Encoding: encoding_offset_ = offset; break;
        case CharStrings: charstrings_ = CCFFIndex(font, offset); break;
        case CharstringType:
            charstring_format_ = reader.GetLast() == 1 ? CharstringFormat::Type1 : CharstringFormat::Type2;
            break;
        case ROS: is_cid_keyed_ = true; break;
        case FDArray: font_dicts = offset; break;
        case FDSelect: select_offset_ = offset; break;
        default: SetFontDictValue(reader.op, {reader.operands, reader.count}, top_dict_); break;
        }
    }
    has_empty_numbers_ = reader.has_empty_numbers;
    glyph_count_ = std::uint16_t(charstrings_.GetCount());
    // The later steps need at least one glyph: ReadCIDs takes the maximum of the charset, which
    // must not be empty.
    if (glyph_count_ == 0) return;
    ReadCharset(charset);
    if (is_cid_keyed_) {
        ReadFontDicts(CCFFIndex(font, font_dicts));
        ReadCIDs(charset);
    }
}

void CCFFFont::SetFontDictValue(std::uint32_t op, std::span<const double> operands, FontDict& result) const
{
    // Only the last six operands count. A matrix of 0.001 inherited from the top dictionary stays,
    // and the part's own is ignored, so the scale is not applied twice. One near 1 is multiplied
    // with the part's: 1 and 0.001 give 0.001.
    if (op == FontMatrix && operands.size() >= 6) {
        const qv_matrix matrix(operands.data() + operands.size() - 6);
        // Some fonts have their scale in the top dictionary, some in those of their parts, and some spread it over
        // both.
        if (!result.has_matrix)
            result.matrix = matrix;
        else if (IsAboutIdentity(result.matrix))
            result.matrix = matrix * result.matrix;
        result.has_matrix = true;
    } else if (op == Private && operands.size() >= 2) {
        const std::uint32_t size = ClampTo<std::uint32_t>(operands[operands.size() - 2]);
        ReadPrivateDict(GetFontData().GetPart(ClampTo<std::uint32_t>(operands.back()), size), result);
    }
}

// The Subrs offset counts from the start of this dictionary, not of the font: a dictionary at 5000
// with an offset of 80 has its subroutines at 5080. The pointer difference that gives the 5000
// needs the dictionary to be a view into the font's bytes, not a copy.
void CCFFFont::ReadPrivateDict(const CFontData& dict, FontDict& result) const
{
    CDictReader reader(dict);
    while (reader.Next()) {
        if (reader.op == DefaultWidthX)
            result.default_width = reader.GetLast();
        else if (reader.op == NominalWidthX)
            result.nominal_width = reader.GetLast();
        else if (reader.op == Subrs && reader.GetLast() > 0)
            result.subrs = CCFFIndex(GetFontData(), dict.GetData() - GetFontData().GetData() + reader.GetOffset());
    }
}

void CCFFFont::ReadFontDicts(const CCFFIndex& dicts)
{
    // FDSelect names a font dictionary by one byte, so further ones could not be reached.
    for (std::uint32_t index = 0; index < std::min(dicts.GetCount(), 256u); ++index) {
        FontDict& dict = font_dicts_.emplace_back(top_dict_);
        CDictReader reader(dicts.Get(index));
        while (reader.Next()) SetFontDictValue(reader.op, {reader.operands, reader.count}, dict);
    }
}

// String numbers, or CIDs, of the glyphs in their order; the first glyph has none.
void CCFFFont::ReadCharset(std::uint32_t offset)
{
    charset_.assign(glyph_count_, 0);
    if (offset <= 2) {
        // Charset 0 gives glyph n the string n up to 228, and 0 beyond. A CID-keyed font uses its
        // glyph numbers as CIDs without that limit, whichever of 0 to 2 it names.
        if (offset == 0 || is_cid_keyed_) {
            for (std::uint32_t glyph = 0; glyph < glyph_count_; ++glyph)
                charset_[glyph] = glyph < 229 || is_cid_keyed_ ? std::uint16_t(glyph) : std::uint16_t(0);
        } else {
            const auto names = FontTables::GetCFFCharset(offset);
            std::copy_n(names.begin(), std::min<std::size_t>(names.size(), glyph_count_), charset_.begin());
        }
        return;
    }
    const CFontData charset = GetFontData().GetPart(offset);
    const std::uint8_t format = charset.Get8(0);
    if (format > 2) return;
    std::uint64_t position = 1;
    for (std::uint32_t glyph = 1; glyph < glyph_count_ && charset.Has(position, 2);) {
        std::uint32_t value = charset.Get16(position);
        // Format 0 lists single glyphs, 1 and 2 list ranges with a count of the glyphs after the
        // first. In format 1, the value 34 with 2 left gives 34, 35 and 36 to three glyphs and
        // moves on by 3 bytes.
        std::uint32_t left = format == 0 ? 0 : format == 1 ? charset.Get8(position + 2) : charset.Get16(position + 2);
        position += 2 + format;
        for (++left; left > 0 && glyph < glyph_count_; --left) charset_[glyph++] = std::uint16_t(value++);
    }
}

// Turns the charset round, from CID to glyph. CIDs that no glyph has keep 0, and of two glyphs
// with the same CID the later one wins.
void CCFFFont::ReadCIDs(std::uint32_t charset_offset)
{
    // A predefined charset makes no sense here: each glyph is its own CID.
    if (charset_offset <= 2) return;
    // The charset alone counts: many programs write a wrong number of CIDs, or none.
    cids_.assign(1u + *std::max_element(charset_.begin(), charset_.end()), 0);
    for (std::uint32_t glyph = 1; glyph < glyph_count_; ++glyph) cids_[charset_[glyph]] = std::uint16_t(glyph);
}

// String number of each code.
std::array<std::uint16_t, 256> CCFFFont::ReadEncoding() const
{
    std::array<std::uint16_t, 256> codes{};
    // These two values are no positions but name predefined encodings.
    if (encoding_offset_ <= 1) {
        const auto standard = FontTables::GetCFFEncoding(encoding_offset_ == 1);
        std::copy(standard.begin(), standard.end(), codes.begin());
        return codes;
    }
    const CFontData encoding = GetFontData().GetPart(encoding_offset_);
    const std::uint32_t count = encoding.Get8(1);
    const bool has_ranges = (encoding.Get8(0) & 0x7F) == 1;
    // Glyphs get their codes in order, from glyph 1 on. In a range, code 65 with 2 left gives 65,
    // 66 and 67 to the next three glyphs.
    std::uint32_t position = 2, glyph = 1;
    for (std::uint32_t entry = 0; entry < count; ++entry) {
        std::uint32_t code = encoding.Get8(position++);
        for (std::uint32_t left = has_ranges ? encoding.Get8(position++) + 1 : 1; left > 0; --left, ++code, ++glyph)
            if (glyph < glyph_count_ && code < 256) codes[code] = charset_[glyph];
    }
    // The high bit of the format announces extra entries of a code byte and a two-byte string
    // number. They come last and so replace what the main table gave.
    if (encoding.Get8(0) & 0x80)
        for (std::uint32_t left = encoding.Get8(position++); left > 0; --left, position += 3)
            codes[encoding.Get8(position)] = encoding.Get16(position + 1);
    return codes;
}

bool CCFFFont::GetBuiltInEncoding(std::array<std::string, 256>& names) const
{
    if (is_cid_keyed_) return false;
    const std::array<std::uint16_t, 256> codes = ReadEncoding();
    for (int code = 0; code < 256; ++code) {
        names[code] = GetString(codes[code]);
        if (names[code].empty()) names[code] = ".notdef";
    }
    return true;
}

} // namespace QV
