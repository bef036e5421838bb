#include "fonts/embedding/WrittenPrograms.h"

#include "fonts/FontTables.h"
#include "fonts/embedding/StyledProgram.h"
#include "fonts/programs/PostScriptReader.h"
#include "fonts/programs/TTFTables.h"

#include <random>

namespace QV::PDF {

namespace {

/// Six letters that tell readers not to take a cut font for the whole one.
std::string MakeSubsetPrefix()
{
    thread_local std::mt19937 random{std::random_device()()};
    std::string prefix;
    for (int letter = 0; letter < 6; ++letter) prefix += char('A' + random() % 26);
    return prefix + '+';
}

GlyphNumbers Write(const ProgramParts& parts, IStream& target)
{
    if (!parts.is_converted) return parts.program.WriteSubset(target, parts.glyphs, parts.widths, parts.characters);
    if (!parts.glyphs) {
        const CCFFFont* cff = GetCFFOutlines(parts.program);
        const IFontFile& outlines = cff ? *cff : parts.program;
        outlines.WriteTrueType(target, parts.widths, parts.characters);
        return {};
    }
    const CStyledProgram styled(parts.program, parts.style);
    const IFontFile& outlines = parts.style ? styled : parts.program;
    const StreamPtr whole = CreateMemoryStream();
    WriteOutlinesAsTrueType(outlines, *whole, parts.widths, parts.characters, {}, parts.glyphs);
    return MakeRef<CTrueTypeFont>(whole)->WriteSubset(target, parts.glyphs, nullptr, nullptr);
}

StreamPtr EmptyFirstGlyph(const StreamPtr& program)
{
    std::uint32_t length = 0, face = 0;
    const std::uint8_t* bytes = program->GetDirectBuffer(length, 0);
    CTTFTableSet tables;
    tables.Parse({bytes, length}, face, {});
    const bool is_long = tables.Get(MakeTag("head")).Get16(50);
    const std::size_t size = is_long ? 4 : 2;
    if (!tables.Get(MakeTag("loca")).Has(size, size)) return program;
    // It ends where it begins.
    std::vector<std::uint8_t>& places = tables.Edit(MakeTag("loca"));
    std::copy_n(places.begin() + std::ptrdiff_t(size), size, places.begin());
    const StreamPtr result = CreateMemoryStream();
    tables.Write(*result);
    return result;
}

bool IsTable(const std::array<std::string, 256>& names, FontTables::Encoding table)
{
    for (std::uint32_t code = 0; code < 256; ++code)
        if (names[code] != FontTables::GetGlyphName(table, std::uint8_t(code))) return false;
    return true;
}

} // namespace

void SetType1Lengths(IStreamObject& stream, std::string_view data)
{
    std::size_t clear = std::min(CPostScriptReader::FindCipher(data), data.size());
    // With the line end, which would count as enciphered otherwise.
    if (clear < data.size() && data[clear] == '\r') ++clear;
    if (clear < data.size() && data[clear] == '\n') ++clear;
    constexpr std::size_t zeros = 512;
    std::size_t enciphered = std::min(data.find("cleartomark", clear), data.size()) - clear;
    if (enciphered >= zeros && clear + enciphered < data.size()) enciphered -= zeros;
    CObjectStorage& factory = stream.GetFactory();
    stream.Set("Length1", factory.MakeNumber(double(clear)));
    stream.Set("Length2", factory.MakeNumber(double(enciphered)));
    stream.Set("Length3", factory.MakeNumber(double(data.size() - clear - enciphered)));
}

const CCFFFont* GetCFFOutlines(const IFontFile& program)
{
    const auto* opentype = dynamic_cast<const CTrueTypeFont*>(&program);
    return opentype ? opentype->GetCFFProgram() : dynamic_cast<const CCFFFont*>(&program);
}

WrittenProgram& CWrittenPrograms::Get(IDOMService& service, const ProgramParts& parts)
{
    const auto copy = [](const auto* part) { return part ? std::optional(*part) : std::nullopt; };
    WrittenProgram& program = programs_[{parts.program.GetDigest(), parts.is_converted, parts.hides_missing_glyph,
                                         parts.style, copy(parts.glyphs), copy(parts.widths), copy(parts.characters)}];
    if (program.stream) return program;
    StreamPtr data = CreateMemoryStream();
    program.numbers = Write(parts, *data);
    if (parts.hides_missing_glyph) data = EmptyFirstGlyph(data);
    if (program.numbers.AreNew()) program.name_prefix = MakeSubsetPrefix();
    data->Rewind();
    program.stream = WriteStreamData(service, data);
    const FontKind kind = parts.is_converted ? FontKind::TrueType : parts.program.GetFontKind();
    if (kind == FontKind::TrueType)
        program.stream->Set("Length1", program.stream->GetFactory().MakeNumber(double(data->GetSize())));
    if (kind == FontKind::Type1) {
        std::uint32_t length = 0;
        const std::uint8_t* bytes = data->GetDirectBuffer(length, 0);
        SetType1Lengths(*program.stream, {reinterpret_cast<const char*>(bytes), length});
    }
    return program;
}

IObject* CWrittenPrograms::GetEncoding(IDOMService& service, const std::array<std::string, 256>& names)
{
    CObjectStorage& factory = service.GetObjectStorage();
    if (IsTable(names, FontTables::Encoding::WinAnsi)) return factory.MakeName("WinAnsiEncoding");
    if (IsTable(names, FontTables::Encoding::MacRoman)) return factory.MakeName("MacRomanEncoding");
    IDictionary*& encoding = encodings_[names];
    if (encoding) return factory.MakeReference(encoding);
    IArray* differences = factory.MakeArray();
    std::uint32_t next = 256;
    for (std::uint32_t code = 0; code < 256; ++code) {
        if (names[code] == FontTables::GetGlyphName(FontTables::Encoding::WinAnsi, std::uint8_t(code))) continue;
        if (code != next) differences->Add(factory.MakeNumber(code));
        differences->Add(factory.MakeName(names[code]));
        next = code + 1;
    }
    encoding = factory.MakeDictionary();
    encoding->Set("Type", factory.MakeName("Encoding"));
    encoding->Set("BaseEncoding", factory.MakeName("WinAnsiEncoding"));
    encoding->Set("Differences", differences);
    return factory.MakeReference(encoding);
}

} // namespace QV::PDF
