// Reading Type 1 fonts: a text in PostScript, and behind it an enciphered one with the glyphs.
#include "base/Ascii.h"
#include "fonts/programs/PostScriptReader.h"
#include "fonts/programs/Type1Cipher.h"
#include "fonts/programs/Type1Font.h"

namespace QV {

namespace {

/// Some fonts have the enciphered part in hexadecimal digits.
void DecodeHex(std::vector<std::uint8_t>& bytes, std::size_t begin)
{
    std::size_t end = begin;
    int high = -1;
    for (std::size_t i = begin; i < bytes.size(); ++i) {
        const int digit = Ascii::GetHexValue(bytes[i]);
        if (digit < 0) continue;
        if (high >= 0) bytes[end++] = std::uint8_t(high << 4 | digit);
        high = high < 0 ? digit : -1;
    }
    bytes.resize(end);
}

} // namespace

CType1Font::CType1Font(const StreamPtr& source, const Type1Options& options) : CFontFile(source), options_(options)
{
    const std::string_view font = GetFontData().GetBytes();
    const std::size_t end = CPostScriptReader::FindCipher(font);
    if (end == font.npos || !ReadClearText(font.substr(0, end))) return;
    const std::string_view whole = font.substr(0, font.find("cleartomark", end));
    const std::string_view text = Decipher(whole, end);
    if (text.empty()) return;
    ReadCharstrings(text, ReadSubrs(text));
}

bool CType1Font::ReadClearText(std::string_view text)
{
    if (CPostScriptReader reader(text); reader.Find("/FontMatrix") && reader.TakeOneOf("[")) {
        double values[6];
        for (double& value : values) value = reader.ReadNumber().value_or(0);
        matrix_ = qv_matrix(values);
    }
    if (CPostScriptReader reader(text); reader.Find("/FontBBox") && reader.TakeOneOf("[{")) {
        double values[4];
        for (double& value : values) value = reader.ReadNumber().value_or(0);
        bbox_ = {matrix_.a * values[0], matrix_.d * values[1], matrix_.a * (values[2] - values[0]),
                 matrix_.d * (values[3] - values[1])};
    }
    if (CPostScriptReader reader(text); reader.Find("/FontName")) {
        const char kind = reader.TakeOneOf("/(");
        if (kind) font_name_ = kind == '/' ? std::string(reader.ReadToken()) : reader.ReadString();
    }
    if (CPostScriptReader reader(text); reader.Find("/WeightVector") && reader.TakeOneOf("["))
        while (own_weights_.count < MasterWeights::MaximumCount) {
            const auto weight = reader.ReadNumber();
            if (!weight) break;
            own_weights_.weights[own_weights_.count++] = *weight;
        }
    CPostScriptReader encoding(text);
    if (!encoding.Find("/Encoding")) return false;
    ReadEncoding(encoding);
    return true;
}

void CType1Font::ReadEncoding(CPostScriptReader& reader)
{
    // An array starts with its size; anything else is the name of the standard encoding.
    if (!reader.ReadNumber()) return;
    encoding_.assign(256, ".notdef");
    while (reader.Find("dup")) {
        const auto code = reader.ReadNumber();
        if (code && *code >= 0 && *code < 256 && reader.TakeOneOf("/"))
            encoding_[std::size_t(*code)] = std::string(reader.ReadToken());
    }
}

// Answers the private part, or nothing. Where it begins is uncertain: behind a line end or two, or behind the mark of a
// segment.
std::string_view CType1Font::Decipher(std::string_view font, std::size_t begin)
{
    constexpr std::size_t random_bytes = 4;
    if (options_.is_open) return font.substr(std::min(begin + 1 + random_bytes, font.size()));
    bytes_.assign(font.begin(), font.end());
    const auto is_start = [this](std::size_t start) {
        // Comments may stand in front.
        std::uint8_t sample[4096];
        const std::size_t size = std::min(sizeof sample, bytes_.size() - start);
        std::copy_n(bytes_.begin() + std::ptrdiff_t(start), size, sample);
        DecipherType1(sample, size, Type1Key::Private);
        const std::string_view text(reinterpret_cast<const char*>(sample), size);
        return text.find("/Private", random_bytes) != text.npos;
    };
    for (int attempt = 0; attempt < 2; ++attempt) {
        for (std::size_t start = begin; start < begin + 10 && start + random_bytes < bytes_.size(); ++start) {
            if (!is_start(start)) continue;
            DecipherType1(bytes_.data() + start, bytes_.size() - start, Type1Key::Private);
            is_hexadecimal_ = attempt > 0;
            start += random_bytes;
            return {reinterpret_cast<const char*>(bytes_.data() + start), bytes_.size() - start};
        }
        if (attempt == 0) DecodeHex(bytes_, begin);
    }
    return {};
}

// A number of bytes, the name of the procedure that reads them, one space, and the bytes.
CType1Font::Charstring CType1Font::ReadBinary(CPostScriptReader& reader)
{
    const std::size_t length = reader.ReadCount();
    reader.SkipSpace();
    reader.ReadToken();
    const std::size_t begin = std::min(reader.GetPosition() + 1, reader.GetText().size());
    const std::size_t size = std::min(length, reader.GetText().size() - begin);
    reader.SetPosition(begin + size);
    return {reinterpret_cast<const std::uint8_t*>(reader.GetText().data()) + begin, std::uint32_t(size),
            random_bytes_ >= 0};
}

CFontData CType1Font::Open(Charstring& charstring) const
{
    const std::lock_guard lock(charstrings_lock_);
    if (std::exchange(charstring.is_enciphered, false)) {
        opened_.emplace_back(charstring.bytes, charstring.bytes + charstring.size);
        charstring.bytes = opened_.back().data();
        DecipherType1(opened_.back().data(), charstring.size, Type1Key::Charstring);
    }
    return CFontData(charstring.bytes, charstring.size).GetPart(std::size_t(std::max(random_bytes_, 0)));
}

std::size_t CType1Font::ReadSubrs(std::string_view text)
{
    if (CPostScriptReader reader(text); reader.Find("/lenIV"))
        random_bytes_ = ClampTo<int>(reader.ReadNumber().value_or(4));
    CPostScriptReader reader(text);
    if (!reader.Find("/Subrs")) return 0;
    const std::uint32_t count = ClampTo<std::uint32_t>(reader.ReadNumber().value_or(0));
    for (std::uint32_t left = count; left > 0 && reader.FindAnywhere("dup"); --left) {
        const std::size_t position = reader.GetPosition();
        const auto number = reader.ReadNumber();
        // The next "dup" belongs to something else.
        if (!number || *number < 0 || *number > 65535) return position;
        const std::size_t index = std::size_t(*number);
        if (index >= subrs_.size()) subrs_.resize(index + 1);
        subrs_[index] = ReadBinary(reader);
    }
    return reader.GetPosition();
}

// The dictionary may be named before it is made, and stand in front of the subroutines.
void CType1Font::ReadCharstrings(std::string_view text, std::size_t begin)
{
    for (const std::size_t start : {begin, std::size_t(0)}) {
        CPostScriptReader reader(text, start);
        while (charstrings_.empty() && reader.FindAnywhere("/CharStrings")) {
            const std::uint32_t count = reader.ReadCount();
            reader.SkipSpace();
            if (reader.ReadToken() == "dict") ReadGlyphs(reader, count);
        }
    }
    if (charstrings_.empty()) return;
    // Glyph 0 is the one for what the font does not have.
    const auto missing = glyph_map_.find(".notdef");
    if (missing == glyph_map_.end() || missing->second == 0) return;
    for (auto& [name, glyph] : glyph_map_)
        if (glyph == 0) glyph = missing->second;
    std::swap(charstrings_[0], charstrings_[missing->second]);
    missing->second = 0;
}

// The dictionary takes more glyphs than it was made for.
void CType1Font::ReadGlyphs(CPostScriptReader& reader, std::uint32_t expected)
{
    const std::size_t most = std::min<std::size_t>(expected, (reader.GetText().size() - reader.GetPosition()) / 4);
    charstrings_.reserve(most);
    glyph_map_.reserve(most);
    while (charstrings_.size() < 0xFFFF && reader.GetPosition() < reader.GetText().size()) {
        if (reader.TakeOneOf("/")) {
            const std::string_view name = reader.ReadToken();
            glyph_map_[name] = std::uint16_t(charstrings_.size());
            charstrings_.push_back(ReadBinary(reader));
            continue;
        }
        const std::string_view word = reader.ReadToken();
        if (word == "end") return;
        if (word.empty()) reader.SetPosition(reader.GetPosition() + 1);
    }
}

} // namespace QV
