// Making a font fit for archives.
#include "fonts/FontTables.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/encodings/SimpleFontEncoding.h"
#include "fonts/objects/FontBuilders.h"
#include "fonts/programs/PostScriptReader.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/text/Ligatures.h"

namespace QV::PDF {

namespace {

/// Numbers as hosts know them.
enum Message : std::uint32_t {
    Embedded = 0x1D,
    WidthsMissing = 0x29,
    CIDSetChanged = 0x2A,
    ToUnicodeMissing = 0x2B,
    DescriptorCompleted = 0x35,
    WidthsDiffer = 0x36,
    CharSetChanged = 0x3B,
    MetadataRemoved = 0x3F,
    ConvertedOutlines = 0x42,
    CMapNameChanged = 0x44
};

/// Every code of one byte is a CID.
constexpr std::string_view ByteIdentityCMap = R"(%!PS-Adobe-3.0 Resource-CMap
%%DocumentNeededResources: ProcSet (CIDInit)
%%IncludeResource: ProcSet (CIDInit)
%%BeginResource: CMap (Identity)
%%Title: (Identity-H PDFVelantro Identity 0)
%%Version: 1.0
%%EndComments
/CIDInit /ProcSet findresource begin
12 dict begin
begincmap
/CIDSystemInfo 3 dict dup begin
/Registry (PDFVelantro) def
/Ordering (Identity) def
/Supplement 0 def
end def
/CMapName /Identity def
/CMapVersion 1.0 def
/CMapType 1 def
/XUID [1 10 25404 9999] def
/WMode 0 def
1 begincodespacerange
<00> <FF>
endcodespacerange
1 begincidrange
<00> <ff> 0
endcidrange
endcmap
CMapName currentdict /CMap defineresource pop
end
end
%%EndResource
%%EOF
)";

class CFontRepair {
public:
    CFontRepair(CFont& font, IPDFAContext& context, const FontUsage& usage)
        : font_(font),
          context_(context),
          usage_(usage),
          dictionary_(font.GetObject()),
          factory_(dictionary_.GetFactory()),
          has_old_numbers_(font.HasOldProgram())
    {
        // Another font over the same descendant font has been mended.
        if (has_old_numbers_) font.Reload();
        // Embedding gives glyphs other numbers.
        for (std::uint32_t code = 0; !font.IsComposite() && code < 256; ++code)
            is_shown_[code] = IsShown(font.GetEncoding().GetGlyphIndex(code));
    }

    void Run()
    {
        EmbedProgram();
        if (HasUnicodeLevel() && !dictionary_.GetStream("ToUnicode")) AddToUnicode();
        MakeDescriptorIndirect();
        CompleteDescriptor();
        if (font_.IsComposite())
            RepairComposite();
        else if (font_.GetFontType() == FontType::Type1)
            RepairType1();
        else if (font_.GetFontType() == FontType::TrueType)
            RepairTrueType();
    }

private:
    void Warn(Message message) { context_.ReportError(PDFAMessage::Warning | message); }

    std::uint32_t GetPart() const { return context_.GetLevel() >> 4; }
    bool HasUnicodeLevel() const
    {
        const std::uint32_t conformance = context_.GetLevel() & 15;
        return conformance == 0xA || conformance == 0xC;
    }
    bool HasNamedEncoding() const
    {
        const std::string_view name = dictionary_.GetNameValue("Encoding");
        return name == "MacRomanEncoding" || name == "MacExpertEncoding" || name == "WinAnsiEncoding";
    }
    bool HasIdentityEncoding() const
    {
        const std::string_view name = dictionary_.GetNameValue("Encoding");
        return name == "Identity-H" || name == "Identity-V";
    }

    bool IsShown(std::uint16_t glyph) const
    {
        const GlyphSet* selection = usage_.GetSelection();
        return !selection || selection->contains(glyph);
    }
    void EmbedProgram();
    GlyphWidths CollectWidths();
    GlyphWidths FindWrongWidths();
    void AddToUnicode();
    IStreamObject* MakeToUnicode();
    bool KnowsAllCodes(IObject& to_unicode) const;
    void MakeDescriptorIndirect();
    void CompleteDescriptor();
    bool RepairCIDSet(IDictionary& descriptor);
    void RepairComposite();
    void RepairCMapName(IStreamObject& cmap);
    void RepairType1();
    void RepairCharSet(IDictionary& descriptor);
    void RepairTrueType();
    void BecomeComposite();

    CFont& font_;
    IPDFAContext& context_;
    const FontUsage& usage_;
    IDictionary& dictionary_;
    CObjectStorage& factory_;
    /// What is used has the numbers of a program that is gone.
    bool has_old_numbers_;
    /// Codes of simple fonts.
    std::bitset<256> is_shown_;
};

/// By glyph, as the document states them; 0 says nothing. Composite fonts have them for glyphs that nobody shows, too,
/// where other CIDs lead to them.
GlyphWidths CFontRepair::CollectWidths()
{
    GlyphWidths widths;
    if (font_.IsComposite()) {
        if (has_old_numbers_) return widths;
        widths = usage_.widths;
        std::erase_if(widths, [](const auto& entry) { return entry.first == 0 || entry.second == 0; });
        return widths;
    }
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::uint16_t glyph = font_.GetEncoding().GetGlyphIndex(code);
        const double width = font_.GetGlyphMetrics().GetWidth(code);
        if (glyph && width != 0 && is_shown_[code]) widths.try_emplace(glyph, width);
    }
    return widths;
}

// The widths of the document hold; the program in it must say the same.
GlyphWidths CFontRepair::FindWrongWidths()
{
    constexpr double tolerance = 0.001;
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::Allowed);
    // Others that are in the document stay as they are: their advances can't be replaced without converting them.
    const bool is_new_and_simple = !font_.IsEmbedded() && !font_.IsComposite();
    if (!program || (program->GetFontKind() != FontKind::TrueType && !is_new_and_simple)) return {};
    const GlyphWidths widths = CollectWidths();
    const bool has_difference = std::any_of(widths.begin(), widths.end(), [&](const auto& entry) {
        return std::fabs(entry.second - program->GetAdvanceWidth(entry.first)) > tolerance;
    });
    return has_difference ? widths : GlyphWidths();
}

void CFontRepair::EmbedProgram()
{
    const GlyphWidths widths = FindWrongWidths();
    const bool was_embedded = font_.IsEmbedded();
    if (was_embedded && widths.empty()) return;
    const bool is_done = font_.EmbedFontProgram(was_embedded ? nullptr : &usage_, widths.empty() ? nullptr : &widths);
    if (!was_embedded)
        context_.ReportError((is_done ? PDFAMessage::Warning : PDFAMessage::Error) | Embedded);
    else
        Warn(WidthsDiffer);
}

void CFontRepair::AddToUnicode()
{
    const bool is_first_part = GetPart() == 1;
    if (font_.IsComposite()) {
        if (!is_first_part || !HasIdentityEncoding()) context_.ReportError(PDFAMessage::Error | ToUnicodeMissing);
        return;
    }
    const bool is_standard =
        !dictionary_.GetName("Encoding") && FontTables::FindStandardFontMetrics(font_.GetBaseFont()) != nullptr;
    const bool is_plain_truetype = !is_first_part && font_.GetFontType() == FontType::TrueType && !font_.IsSymbolic();
    if (HasNamedEncoding() || is_standard || is_plain_truetype) return;
    dictionary_.Set("ToUnicode", factory_.MakeReference(MakeToUnicode()));
    Warn(ToUnicodeMissing);
}

IStreamObject* CFontRepair::MakeToUnicode()
{
    std::map<std::uint16_t, std::u16string> texts;
    for (std::uint32_t code = 0; code < 256; ++code) {
        std::u16string& text = texts[std::uint16_t(code)];
        font_.GetEncoding().GetUnicode(code, text, true);
        text = SplitLigatures(text);
        // Every code must have a text, and none may be 0.
        if (text.empty() || text[0] == 0) text.assign(1, u'\uFFFD');
    }
    return WriteStreamData(dictionary_.GetOwner(), MakeToUnicodeMap(texts, 1));
}

void CFontRepair::MakeDescriptorIndirect()
{
    IDictionary& owner = font_.IsComposite() && font_.GetDescendantFont() ? *font_.GetDescendantFont() : dictionary_;
    IDictionary* descriptor = As<IDictionary>(owner.GetRaw("FontDescriptor"));
    if (!descriptor) return;
    owner.Set("FontDescriptor", factory_.MakeReference(descriptor));
    Warn(DescriptorCompleted);
}

void CFontRepair::CompleteDescriptor()
{
    IDictionary* descriptor = font_.GetDescriptor();
    if (!descriptor) return;
    for (const char* key : {"FontFile", "FontFile2", "FontFile3"})
        if (IStreamObject* program = descriptor->GetStream(key); program && program->Remove("Metadata"))
            Warn(MetadataRemoved);

    // One that was another font's a moment ago is the font's own now.
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::IfFound);
    const std::pair<const char*, double> entries[] = {
        {"Ascent", program ? program->GetAscent() * 1000 : 0},
        {"Descent", program ? -std::fabs(program->GetDescent()) * 1000 : 0},
        {"ItalicAngle", 0},
        {"CapHeight", 0},
        {"StemV", 0}};
    bool has_changed = false;
    for (const auto& [key, value] : entries) {
        const bool is_wrong = value < 0 && descriptor->GetNumber(key, 0) >= 0;
        if (descriptor->Get(key) && !is_wrong) continue;
        descriptor->Set(key, factory_.MakeNumber(value));
        has_changed = true;
    }
    if (has_changed) Warn(DescriptorCompleted);
}

// The first part of the standard wants the set of a cut font's CIDs, the later ones are better off without.
bool CFontRepair::RepairCIDSet(IDictionary& descriptor)
{
    if (!HasSubsetPrefix(font_.GetBaseFont())) return false;
    if (GetPart() != 1) return descriptor.Remove("CIDSet");
    const std::string all(8192, '\xFF');
    IStreamObject* set = WriteStreamData(dictionary_.GetOwner(), CreateMemoryStream(all.data(), all.size()));
    descriptor.Set("CIDSet", factory_.MakeReference(set));
    return true;
}

void CFontRepair::RepairComposite()
{
    if (IDictionary* descriptor = font_.GetDescriptor(); descriptor && RepairCIDSet(*descriptor)) Warn(CIDSetChanged);
    if (IStreamObject* cmap = dictionary_.GetStream("Encoding")) RepairCMapName(*cmap);
    if (font_.GetFontType() == FontType::CIDFontType0 && HasIdentityEncoding()) {
        const GlyphWidths widths = CollectWidths();
        if (font_.ConvertToTrueType(widths.empty() ? nullptr : &widths)) Warn(ConvertedOutlines);
    }
}

void CFontRepair::RepairCMapName(IStreamObject& cmap)
{
    const StreamPtr data = cmap.GetDecodedData();
    const std::string text = data ? ReadMapText(*data) : std::string();
    CPostScriptReader reader(text);
    if (!reader.Find("/CMapName") || !reader.TakeOneOf("/")) return;
    const std::string_view name = reader.ReadToken();
    if (name.empty() || cmap.GetNameValue("CMapName") == name) return;
    cmap.Set("CMapName", factory_.MakeName(name));
    Warn(CMapNameChanged);
}

void CFontRepair::RepairType1()
{
    IDictionary* descriptor = font_.GetDescriptor();
    if (descriptor && HasSubsetPrefix(font_.GetBaseFont())) RepairCharSet(*descriptor);
    if (dictionary_.Get("Widths")) return;
    font_.WriteSimpleWidths(0, 255, nullptr);
    Warn(WidthsMissing);
}

void CFontRepair::RepairCharSet(IDictionary& descriptor)
{
    if (GetPart() != 1) {
        if (descriptor.Remove("CharSet")) Warn(CharSetChanged);
        return;
    }
    std::set<std::string> names;
    if (const auto program = font_.GetFontProgram(Substitutes::Refused)) program->GetGlyphNames(names);
    std::string list;
    for (const std::string& name : names)
        if (name != ".notdef") list += "/" + name;
    descriptor.Set("CharSet", factory_.MakeString(list));
    Warn(CharSetChanged);
}

/// Maps of simple fonts may have codes of two bytes, or leave out what the encoding tells. Readers forgive that in
/// simple fonts only.
bool CFontRepair::KnowsAllCodes(IObject& to_unicode) const
{
    const ISmartPtr<CUMap> map = dictionary_.GetOwner().GetUnicodeMap(&to_unicode);
    if (!map) return false;
    std::u16string text;
    for (std::uint32_t code = 0; code < 256; ++code, text.clear()) {
        if (!is_shown_[code] || map->GetUnicode(code, text)) continue;
        font_.GetEncoding().GetUnicode(code, text, true);
        if (!text.empty()) return false;
    }
    return true;
}

// A TrueType font whose codes need explaining, or that shows the glyph for missing characters, is not accepted.
void CFontRepair::RepairTrueType()
{
    if (!HasNamedEncoding() || usage_.shows_missing_glyph) BecomeComposite();
}

void CFontRepair::BecomeComposite()
{
    IDOMService& service = dictionary_.GetOwner();
    std::string table;
    IArray* widths = factory_.MakeArray();
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::uint16_t glyph = font_.GetEncoding().GetGlyphIndex(code);
        table += {char(glyph >> 8), char(glyph)};
        widths->Add(factory_.MakeNumber(font_.GetGlyphMetrics().GetWidth(code) * 1000));
    }
    IObject* to_unicode = dictionary_.GetStream("ToUnicode");
    if (!to_unicode || !KnowsAllCodes(*to_unicode)) to_unicode = MakeToUnicode();

    IDictionary* collection = factory_.MakeDictionary();
    collection->Set("Registry", factory_.MakeString("PDFVelantro"));
    collection->Set("Ordering", factory_.MakeString("Identity"));
    collection->Set("Supplement", factory_.MakeNumber(0));
    IStreamObject* cmap =
        WriteStreamData(service, CreateMemoryStream(ByteIdentityCMap.data(), ByteIdentityCMap.size()));
    cmap->Set("Type", factory_.MakeName("CMap"));
    cmap->Set("CMapName", factory_.MakeName("Identity"));
    cmap->Set("CIDSystemInfo", collection->Clone(factory_));

    IDictionary* descendant = factory_.MakeDictionary();
    const std::string base_font(font_.GetBaseFont());
    descendant->Set("Type", factory_.MakeName("Font"));
    descendant->Set("Subtype", factory_.MakeName("CIDFontType2"));
    if (!base_font.empty()) descendant->Set("BaseFont", factory_.MakeName(base_font));
    descendant->Set("CIDSystemInfo", collection);
    if (IDictionary* descriptor = font_.GetDescriptor()) {
        RepairCIDSet(*descriptor);
        descendant->Set("FontDescriptor", factory_.MakeReference(descriptor));
    }
    IArray* list = factory_.MakeArray();
    list->Add(factory_.MakeNumber(0));
    list->Add(widths);
    descendant->Set("W", list);
    descendant->Set("CIDToGIDMap",
                    factory_.MakeReference(WriteStreamData(service, CreateMemoryStream(table.data(), table.size()))));

    dictionary_.Clear();
    dictionary_.Set("Type", factory_.MakeName("Font"));
    dictionary_.Set("Subtype", factory_.MakeName("Type0"));
    if (!base_font.empty()) dictionary_.Set("BaseFont", factory_.MakeName(base_font));
    dictionary_.Set("Encoding", factory_.MakeReference(cmap));
    IArray* descendants = factory_.MakeArray();
    descendants->Add(factory_.MakeReference(descendant));
    dictionary_.Set("DescendantFonts", descendants);
    dictionary_.Set("ToUnicode", factory_.MakeReference(to_unicode));
    // The next one who asks gets a new object for what is another kind of font now.
    dictionary_.SetDocObject(nullptr);
}

} // namespace

void CFont::ConvertForPDFA(IPDFAContext& context, const FontUsage& usage)
{
    const ISmartPtr<CFont> keep_alive(this);
    CFontRepair(*this, context, usage).Run();
}

} // namespace QV::PDF
