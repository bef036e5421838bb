// Writing a font's program into the document.
#include "base/Unicode.h"
#include "fonts/embedding/FontEmbedder.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/encodings/SimpleFontEncoding.h"
#include "fonts/objects/WidthList.h"
#include "fonts/programs/PostScriptReader.h"
#include "fonts/programs/TTFTables.h"
#include "fonts/programs/TrueTypeFont.h"
#include "pdf/core/objects/StreamData.h"

#include <random>

namespace QV::PDF {

namespace {

/// Six letters that tell readers not to take a cut font for the whole one.
std::string MakeSubsetPrefix()
{
    static std::mt19937 random{std::random_device()()};
    std::string prefix;
    for (int letter = 0; letter < 6; ++letter) prefix += char('A' + random() % 26);
    return prefix + '+';
}

/// The outlines of another kind of font as a TrueType program: whole with the same glyph numbers, or cut to `glyphs`,
/// which get their new ones.
void WriteConverted(const IFontFile& program, IStream& target, GlyphMap* glyphs, const GlyphWidths* widths,
                    const GlyphMap& codes)
{
    const auto* opentype = dynamic_cast<const CTrueTypeFont*>(&program);
    const IFontFile& outlines = opentype && opentype->GetCFFProgram() ? *opentype->GetCFFProgram() : program;
    if (!glyphs) return outlines.WriteTrueType(target, widths, &codes);
    const StreamPtr whole = CreateMemoryStream();
    WriteOutlinesAsTrueType(outlines, *whole, widths, &codes, {}, glyphs);
    MakeRef<CTrueTypeFont>(whole)->WriteSubset(target, glyphs, nullptr, nullptr);
}

/// Simple fonts reach glyphs by their names, which such programs lack.
bool IsCIDKeyed(const IFontFile& program)
{
    const auto* opentype = dynamic_cast<const CTrueTypeFont*>(&program);
    const auto* cff = opentype ? opentype->GetCFFProgram() : dynamic_cast<const CCFFFont*>(&program);
    return cff && cff->IsCIDKeyed();
}

/// The parts of a Type 1 program: clear text, enciphered, zeros.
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

} // namespace

std::uint32_t CountWidths(const IArray* list)
{
    std::uint32_t count = 0;
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index)
        if (const IArray* run = list->GetArray(index)) count += run->GetCount();
    return count;
}

bool CFont::Embed()
{
    return CFontEmbedder(GetService()).EmbedFonts(&GetObject());
}

StreamPtr CFont::CreateProgramStream()
{
    const ISmartPtr<IFontFile> program = GetFontProgram(Substitutes::Allowed);
    if (!program) return nullptr;
    GlyphMap codes;
    if (program->IsSymbolic()) GetEncoding().BuildUnicodeToGlyphMap(codes);
    GlyphWidths widths;
    if (program->GetFontKind() != FontKind::TrueType) GetEncoding().CollectGlyphWidths(widths, GetGlyphMetrics());
    const StreamPtr stream = CreateMemoryStream();
    program->WriteTrueType(*stream, widths.empty() ? nullptr : &widths, codes.empty() ? nullptr : &codes);
    stream->Rewind();
    return stream;
}

void CFont::RemoveEmbeddedProgram()
{
    if (IDictionary* descriptor = GetDescriptor())
        for (const char* key : {"FontFile", "FontFile2", "FontFile3"}) descriptor->Remove(key);
}

/// A program as the file will hold it, with what goes by its glyph numbers.
struct CFont::ProgramToEmbed {
    FontKind kind = FontKind::Unknown;
    StreamPtr data = CreateMemoryStream();
    std::u16string name;
    /// Glyphs were left out.
    bool is_cut = false;
    /// The file had none before.
    bool is_new = false;
    bool must_be_truetype = false;
    /// Of composite fonts with a TrueType program.
    std::optional<CGlyphTable> glyphs;
    IArray* widths = nullptr;
};

// First the program, then the dictionaries: a font that can't be written stays as it was.
bool CFont::EmbedFontProgram(GlyphMap* glyphs, const GlyphWidths* widths)
{
    if (!widths && IsEmbedded()) return true;
    const ISmartPtr<IFontFile> program = GetFontProgram(Substitutes::Allowed);
    if (!program || type_ == FontType::Type3) return false;
    if (IsComposite() && (!GetDescendantFont() || !static_cast<CCompositeFontEncoding&>(GetEncoding()).HasCMap()))
        return false;
    // Not every program gives its glyphs new numbers.
    if (glyphs)
        for (auto& [glyph, number] : *glyphs) number = glyph;
    ProgramToEmbed result;
    result.is_new = !IsEmbedded();
    if (IsComposite())
        PrepareComposite(*program, glyphs, widths, result);
    else
        PrepareSimple(*program, glyphs, widths, result);
    WriteDescriptor(result);
    WriteProgramNames(result);
    return true;
}

bool CFont::ConvertToTrueType(const GlyphWidths* widths)
{
    const ISmartPtr<IFontFile> program = GetFontProgram(Substitutes::Refused);
    if (!program || !GetDescendantFont() || program->GetFontKind() == FontKind::TrueType) return false;
    ProgramToEmbed result;
    result.must_be_truetype = true;
    PrepareComposite(*program, nullptr, widths, result);
    WriteDescriptor(result);
    WriteProgramNames(result);
    return true;
}

void CFont::PrepareSimple(const IFontFile& program, GlyphMap* glyphs, const GlyphWidths* widths, ProgramToEmbed& result)
{
    const bool is_master = program.IsMultipleMaster();
    result.kind = program.GetFontKind();
    // Only TrueType programs can be given other widths.
    const bool must_be_truetype = type_ == FontType::TrueType || widths || IsCIDKeyed(program);
    const bool is_converted = is_master || (must_be_truetype && result.kind != FontKind::TrueType);
    if (is_master) result.name = u"mm" + name_;
    if (is_converted) {
        GlyphMap codes;
        GetEncoding().BuildUnicodeToGlyphMap(codes);
        GlyphWidths own_widths;
        if (!widths) GetEncoding().CollectGlyphWidths(own_widths, GetGlyphMetrics());
        WriteConverted(program, *result.data, glyphs, widths ? widths : &own_widths, codes);
        result.kind = FontKind::TrueType;
        result.is_cut = glyphs && glyphs->size() < program.GetGlyphCount();
        return;
    }
    GlyphMap symbol_codes;
    // A program that is only written again keeps its own character maps.
    const bool is_read_by_code =
        result.kind == FontKind::TrueType && (glyphs || result.is_new) && (IsSymbolic() || !program.HasCMap());
    for (std::uint32_t code = 0; is_read_by_code && code < 256; ++code)
        if (const std::uint16_t glyph = GetEncoding().GetGlyphIndex(code)) symbol_codes[std::uint16_t(code)] = glyph;
    program.WriteSubset(*result.data, glyphs, widths, is_read_by_code ? &symbol_codes : nullptr);
    result.is_cut = result.kind == FontKind::TrueType && glyphs && glyphs->size() < program.GetGlyphCount();
}

void CFont::PrepareComposite(const IFontFile& program, GlyphMap* glyphs, const GlyphWidths* widths,
                             ProgramToEmbed& result)
{
    result.kind = program.GetFontKind();
    // Other programs go from CIDs to the glyphs of CFF outlines by the charset in them, which is that of another font
    // here.
    const bool needs_map = type_ == FontType::CIDFontType2 || is_substitute_ || result.must_be_truetype;
    const bool is_converted = needs_map && result.kind != FontKind::TrueType;
    if (is_converted) {
        WriteConverted(program, *result.data, glyphs, widths, {});
        result.kind = FontKind::TrueType;
    } else {
        program.WriteSubset(*result.data, glyphs, widths, nullptr);
    }
    result.is_cut = result.kind == FontKind::TrueType && glyphs && glyphs->size() < program.GetGlyphCount();
    const bool has_new_numbers = glyphs || is_substitute_ || is_converted;
    if (result.kind != FontKind::TrueType || !has_new_numbers) return;

    auto& encoding = static_cast<CCompositeFontEncoding&>(GetEncoding());
    result.glyphs.emplace();
    encoding.VisitCodes([&](std::uint32_t code) {
        std::uint16_t glyph = encoding.GetGlyphIndex(code);
        if (glyphs) {
            const auto found = glyphs->find(glyph);
            glyph = found == glyphs->end() ? std::uint16_t(0) : found->second;
        }
        if (glyph) result.glyphs->Set(encoding.CodeToCID(code), glyph);
    });
    if (glyphs && encoding.HasIdentityCMap() && CountWidths(GetDescendantFont()->GetArray("W")) > 256)
        result.widths = ListWidths([glyphs](std::uint16_t glyph) { return glyphs->contains(glyph); });
}

// Several fonts may share one descriptor, so this one gets a copy of its own.
void CFont::WriteDescriptor(const ProgramToEmbed& program)
{
    CObjectStorage& factory = GetFactory();
    IDictionary& owner = IsComposite() ? *GetDescendantFont() : GetObject();
    IDictionary* descriptor = owner.GetDictionary("FontDescriptor");
    if (descriptor) {
        descriptor = static_cast<IDictionary*>(descriptor->Clone(factory));
    } else {
        const std::string_view name = owner.GetNameValue("BaseFont");
        descriptor = factory.MakeDictionary();
        descriptor->Set("Type", factory.MakeName("FontDescriptor"));
        if (!name.empty()) descriptor->Set("FontName", factory.MakeName(name));
        descriptor->Set("Flags", factory.MakeNumber(name == "Symbol" || name == "ZapfDingbats" ? 4 : 32));
        IArray* box = factory.MakeArray();
        for (int i = 0; i < 4; ++i) box->Add(factory.MakeNumber(0));
        descriptor->Set("FontBBox", box);
    }
    for (const char* key : {"FontFile", "FontFile2", "FontFile3"}) descriptor->Remove(key);

    program.data->Rewind();
    IStreamObject* stream = WriteStreamData(GetService(), program.data);
    const char* key = "FontFile3";
    if (program.kind == FontKind::TrueType) {
        key = "FontFile2";
        stream->Set("Length1", factory.MakeNumber(double(program.data->GetSize())));
    } else if (program.kind == FontKind::Type1) {
        key = "FontFile";
        std::uint32_t length = 0;
        const std::uint8_t* bytes = program.data->GetDirectBuffer(length, 0);
        SetType1Lengths(*stream, {reinterpret_cast<const char*>(bytes), length});
    } else {
        const char* const cff = IsComposite() ? "CIDFontType0C" : "Type1C";
        stream->Set("Subtype", factory.MakeName(program.kind == FontKind::OpenTypeCFF ? "OpenType" : cff));
    }
    descriptor->Set(key, factory.MakeReference(stream));
    owner.Set("FontDescriptor", factory.MakeReference(descriptor));
}

void CFont::WriteProgramNames(const ProgramToEmbed& program)
{
    CObjectStorage& factory = GetFactory();
    IDictionary& font = GetObject();
    IDictionary* descendant = GetDescendantFont();
    std::string name(GetBaseFont());
    if (!program.name.empty() || name.empty()) name = ToUtf8(program.name.empty() ? name_ : program.name);
    if (program.is_cut && !HasSubsetPrefix(name)) name = MakeSubsetPrefix() + name;
    if (name != GetBaseFont()) {
        font.Set("BaseFont", factory.MakeName(name));
        if (descendant) descendant->Set("BaseFont", factory.MakeName(name));
        GetDescriptor()->Set("FontName", factory.MakeName(name));
    }
    if (program.glyphs) {
        descendant->Set("CIDToGIDMap",
                        factory.MakeReference(WriteStreamData(GetService(), program.glyphs->MakeStream())));
        if (type_ == FontType::CIDFontType0) {
            descendant->Set("Subtype", factory.MakeName("CIDFontType2"));
            type_ = FontType::CIDFontType2;
        }
    }
    if (program.widths) descendant->Set("W", program.widths);
    if (IsComposite() || program.kind != FontKind::TrueType) return;
    if (program.is_new && !IsSymbolic()) WriteEncoding();
    if (type_ != FontType::Type1) return;

    font.Set("Subtype", factory.MakeName("TrueType"));
    type_ = FontType::TrueType;
    if (!font.Get("FirstChar") || !font.Get("LastChar") || !font.Get("Widths")) WriteSimpleWidths(0, 255, nullptr);
}

// Programs don't agree on what a TrueType font means by no encoding, or by one that they don't know.
void CFont::WriteEncoding()
{
    const std::u16string base = GetBaseEncoding();
    if (base == u"WinAnsiEncoding" || base == u"MacRomanEncoding" || base == u"MacExpertEncoding") return;
    const auto& encoding = static_cast<CSimpleFontEncoding&>(GetEncoding());
    CObjectStorage& factory = GetFactory();
    IArray* differences = factory.MakeArray();
    std::uint32_t next = 256;
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::string_view name = encoding.GetGlyphName(code);
        if (name == FontTables::GetGlyphName(FontTables::Encoding::WinAnsi, std::uint8_t(code))) continue;
        if (code != next) differences->Add(factory.MakeNumber(code));
        differences->Add(factory.MakeName(name));
        next = code + 1;
    }
    IDictionary* dictionary = factory.MakeDictionary();
    dictionary->Set("Type", factory.MakeName("Encoding"));
    dictionary->Set("BaseEncoding", factory.MakeName("WinAnsiEncoding"));
    if (differences->GetCount()) dictionary->Set("Differences", differences);
    GetObject().Set("Encoding", dictionary);
}

} // namespace QV::PDF
