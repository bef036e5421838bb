// Making a font fit for archives.
#include "base/Unicode.h"
#include "fonts/FontTables.h"
#include "fonts/embedding/ProgramCheck.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/encodings/SimpleFontEncoding.h"
#include "fonts/objects/FontBuilders.h"
#include "fonts/programs/PostScriptReader.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/text/Ligatures.h"

namespace QV::PDF {

namespace {

constexpr std::u16string_view UnknownText = u"\uFFFD";

/// Archives take neither these nor nothing.
bool IsReadable(std::u16string_view text)
{
    constexpr char16_t refused[] = {0, 0xFEFF, 0xFFFE};
    return !text.empty() && std::ranges::find_first_of(text, refused) == text.end();
}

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

/// False when the glyph says so already.
bool SetGlyphWidth(Content::CContentStream& content, double width)
{
    using namespace Content;
    if (content.GetOperators().empty() || !content.IsValid()) return false;
    IOperator* op = content.GetOperators()[0];
    float* stated = op->GetId() == OperatorId::d0   ? &static_cast<Operator_d0*>(op)->wx
                    : op->GetId() == OperatorId::d1 ? &static_cast<Operator_d1*>(op)->wx
                                                    : nullptr;
    constexpr double tolerance = 0.00001;
    if (!stated || std::fabs(*stated - width) < tolerance * std::max(1., std::fabs(width))) return false;
    *stated = float(width);
    content.SetModified(true);
    return true;
}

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
        if (has_old_numbers_ || (font.IsComposite() && font.GetProgramStream())) font.Reload();
        // Embedding gives glyphs other numbers.
        for (std::uint32_t code = 0; !font.IsComposite() && code < 256; ++code)
            is_shown_[code] = IsShown(font.GetEncoding().GetGlyphIndex(code));
    }

    void Run()
    {
        CompleteFont();
        EmbedProgram();
        NameSecondSpace();
        if (HasUnicodeLevel() && !HasAllTexts()) AddToUnicode();
        MakeDescriptorIndirect();
        CompleteDescriptor();
        if (font_.IsComposite())
            RepairComposite();
        else if (font_.GetFontType() == FontType::Type1)
            RepairType1();
        else if (font_.GetFontType() == FontType::TrueType)
            RepairTrueType();
        else if (font_.GetFontType() == FontType::Type3)
            RepairType3();
    }

private:
    void Warn(std::uint32_t subject) { context_.ReportError(PDFAMessage::Warning | subject); }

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
    bool IsSubset() const;
    void CompleteFont();
    bool MendNames();
    bool NeedsNewProgram() const;
    void EmbedProgram();
    GlyphWidths CollectWidths();
    GlyphWidths FindWrongWidths();
    void NameSecondSpace();
    bool HasAllTexts() const;
    void AddToUnicode();
    void AddCompositeToUnicode();
    IStreamObject* MakeToUnicode();
    bool KnowsAllCodes(IObject& to_unicode) const;
    void MakeDescriptorIndirect();
    void CompleteDescriptor();
    bool RepairCIDSet(IDictionary& descriptor);
    void RepairComposite();
    void RepairCMapName(IStreamObject& cmap);
    bool HasOtherCollection() const;
    void EmbedCMap();
    void RepairType1();
    void CompleteWidths();
    void RepairCharSet(IDictionary& descriptor);
    void RepairTrueType();
    void RepairType3();
    IStreamObject& MakeOwnGlyph(std::uint32_t code, IStreamObject& glyph);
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

/// By glyph, as the document states them; 0 says nothing where no text shows it. Other codes may lead to a glyph that
/// is shown, and state another width: they count last.
GlyphWidths CFontRepair::CollectWidths()
{
    GlyphWidths widths;
    if (!has_old_numbers_) widths = usage_.widths;
    widths.erase(0);
    if (font_.IsComposite()) return widths;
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
    if (!program) return {};
    const GlyphWidths widths = CollectWidths();
    const bool has_difference = std::any_of(widths.begin(), widths.end(), [&](const auto& entry) {
        return std::fabs(entry.second - program->GetAdvanceWidth(entry.first)) > tolerance;
    });
    return has_difference ? widths : GlyphWidths();
}

bool CFontRepair::IsSubset() const
{
    const IDictionary* descriptor = font_.GetDescriptor();
    return HasSubsetPrefix(font_.GetBaseFont()) ||
           (descriptor && HasSubsetPrefix(descriptor->GetNameValue("FontName")));
}

void CFontRepair::CompleteFont()
{
    // Readers take what they don't know for no encoding; archives know three.
    const bool has_odd_encoding = !font_.IsComposite() && dictionary_.GetName("Encoding") && !HasNamedEncoding();
    if (has_odd_encoding) dictionary_.Remove("Encoding");
    const bool lacks_type = dictionary_.GetNameValue("Type") != "Font";
    if (lacks_type) dictionary_.Set("Type", factory_.MakeName("Font"));
    IDictionary* descendant = font_.GetDescendantFont();
    if (descendant && descendant->GetNameValue("Type") != "Font") descendant->Set("Type", factory_.MakeName("Font"));
    const bool has_odd_name = MendNames();
    if (has_odd_encoding || lacks_type || has_odd_name) Warn(PDFASubject::FontDescriptor);
}

/// Later parts of the standard want the names of fonts in UTF-8.
bool CFontRepair::MendNames()
{
    bool has_changed = false;
    const auto mend = [&](IDictionary* dictionary, std::string_view key) {
        const std::string name(dictionary ? dictionary->GetNameValue(key) : std::string_view());
        if (GetPart() == 1 || IsValidUtf8(name)) return;
        dictionary->Set(key, factory_.MakeName(ToUtf8(DecodeName(name))));
        has_changed = true;
    };
    mend(&dictionary_, "BaseFont");
    mend(font_.GetDescendantFont(), "BaseFont");
    mend(font_.GetDescriptor(), "FontName");
    return has_changed;
}

/// Readers go by the key under which the program stands, and by the kind that the font says it is. Some forgive
/// nothing.
bool CFontRepair::NeedsNewProgram() const
{
    const IDictionary* descriptor = font_.GetDescriptor();
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::Refused);
    if (!descriptor || !program || font_.GetFontType() == FontType::Type3) return false;
    const FontKind kind = program->GetFontKind();
    // Another font over the same descendant may have made it another kind.
    const IDictionary* descendant = font_.GetDescendantFont();
    const std::string_view type = (descendant ? descendant : &dictionary_)->GetNameValue("Subtype");
    const bool wants_truetype = type == "TrueType" || type == "CIDFontType2";
    if (wants_truetype || kind == FontKind::TrueType) {
        IStreamObject* stream = descriptor->GetStream("FontFile2");
        if (!wants_truetype || kind != FontKind::TrueType || !stream) return true;
        const ProgramState state = CheckTrueType(ReadWholeStream(*stream->GetDecodedData()));
        if (state == ProgramState::Endless) context_.ReportError(PDFAMessage::Error | PDFASubject::EmbeddedFont);
        return state != ProgramState::Sound;
    }
    if (kind == FontKind::Type1) {
        IStreamObject* stream = descriptor->GetStream("FontFile");
        return !stream || !IsSoundType1(ReadWholeStream(*stream->GetDecodedData()));
    }
    const IStreamObject* stream = descriptor->GetStream("FontFile3");
    return !stream || (kind == FontKind::OpenTypeCFF && GetPart() == 1);
}

void CFontRepair::EmbedProgram()
{
    // Readers take another font where the program can't be read.
    const bool is_unreadable =
        font_.IsEmbedded() && font_.GetFontType() != FontType::Type3 && !font_.GetFontProgram(Substitutes::Refused);
    if (is_unreadable) font_.RemoveEmbeddedProgram();
    const bool was_embedded = font_.IsEmbedded();
    const bool needs_new = was_embedded && NeedsNewProgram();
    const GlyphWidths widths = needs_new ? CollectWidths() : FindWrongWidths();
    if (was_embedded && widths.empty() && !needs_new) return;
    // Cut to what is shown, damaged tables are made anew.
    const FontUsage* usage = !was_embedded || (needs_new && !has_old_numbers_) ? &usage_ : nullptr;
    const bool is_done = font_.EmbedFontProgram(usage, widths.empty() && !needs_new ? nullptr : &widths);
    if (!was_embedded || (needs_new && !is_done))
        context_.ReportError((is_done ? PDFAMessage::Warning : PDFAMessage::Error) | PDFASubject::EmbeddedFont);
    else
        Warn(PDFASubject::FontWidths);
}

/// In this encoding a space has two codes. Not all readers know.
void CFontRepair::NameSecondSpace()
{
    constexpr std::uint32_t code = 0xCA;
    constexpr const char* name = "MacRomanEncoding";
    if (font_.GetFontType() != FontType::Type1 || dictionary_.GetNameValue("Encoding") != name || !is_shown_[code])
        return;
    IDictionary& encoding = EnsureDictionary(dictionary_, "Encoding", false);
    encoding.Set("BaseEncoding", factory_.MakeName(name));
    IArray& differences = EnsureArray(encoding, "Differences");
    differences.Add(factory_.MakeNumber(code));
    differences.Add(factory_.MakeName("space"));
    Warn(PDFASubject::FontDescriptor);
}

/// Maps may leave out what is shown.
bool CFontRepair::HasAllTexts() const
{
    IStreamObject* to_unicode = dictionary_.GetStream("ToUnicode");
    const ISmartPtr<CUMap> map = to_unicode ? dictionary_.GetOwner().GetUnicodeMap(to_unicode) : nullptr;
    if (!map) return false;
    const auto has_text = [&](std::uint32_t code) {
        std::u16string text;
        return map->GetUnicode(code, text) && IsReadable(text);
    };
    if (!font_.IsComposite()) {
        for (std::uint32_t code = 0; code < 256; ++code)
            if (is_shown_[code] && !has_text(code)) return false;
        return true;
    }
    if (!HasIdentityEncoding() || has_old_numbers_) return true;
    return std::ranges::all_of(usage_.cids, [&](const auto& shown) { return has_text(ToCodeOrder(shown.first, 2)); });
}

/// Readers know the texts of four character collections. Otherwise what is shown needs its text, all of it.
void CFontRepair::AddCompositeToUnicode()
{
    const std::string collection = font_.GetCIDSystemInfoName(false);
    for (const std::string_view known : {"Adobe-GB1", "Adobe-CNS1", "Adobe-Japan1", "Adobe-Korea1"})
        if (collection == known) return;
    std::map<std::uint16_t, std::u16string> texts;
    bool is_complete = HasIdentityEncoding() && !has_old_numbers_;
    const bool has_some = dictionary_.GetStream("ToUnicode");
    for (const auto& [cid, glyph] : usage_.cids) {
        std::u16string& text = texts[cid];
        font_.GetEncoding().GetUnicode(ToCodeOrder(cid, 2), text, true);
        const bool is_known = IsReadable(text);
        if (!is_known && has_some) text = UnknownText;
        is_complete &= is_known || has_some;
    }
    if (!is_complete) {
        context_.ReportError(PDFAMessage::Error | PDFASubject::ToUnicode);
        return;
    }
    dictionary_.Set("ToUnicode",
                    factory_.MakeReference(WriteStreamData(dictionary_.GetOwner(), MakeToUnicodeMap(texts, 2))));
    Warn(PDFASubject::ToUnicode);
}

void CFontRepair::AddToUnicode()
{
    if (font_.IsComposite()) {
        AddCompositeToUnicode();
        return;
    }
    const bool is_plain_truetype = GetPart() != 1 && font_.GetFontType() == FontType::TrueType && !font_.IsSymbolic();
    if (!dictionary_.Get("ToUnicode") && (HasNamedEncoding() || is_plain_truetype)) return;
    dictionary_.Set("ToUnicode", factory_.MakeReference(MakeToUnicode()));
    Warn(PDFASubject::ToUnicode);
}

IStreamObject* CFontRepair::MakeToUnicode()
{
    std::map<std::uint16_t, std::u16string> texts;
    for (std::uint32_t code = 0; code < 256; ++code) {
        std::u16string& text = texts[std::uint16_t(code)];
        font_.GetEncoding().GetUnicode(code, text, true);
        text = SplitLigatures(text);
        // Every code must have a text.
        if (!IsReadable(text)) text = UnknownText;
    }
    return WriteStreamData(dictionary_.GetOwner(), MakeToUnicodeMap(texts, 1));
}

void CFontRepair::MakeDescriptorIndirect()
{
    IDictionary& owner = font_.IsComposite() && font_.GetDescendantFont() ? *font_.GetDescendantFont() : dictionary_;
    IDictionary* descriptor = As<IDictionary>(owner.GetRaw("FontDescriptor"));
    if (!descriptor) return;
    owner.Set("FontDescriptor", factory_.MakeReference(descriptor));
    Warn(PDFASubject::FontDescriptor);
}

void CFontRepair::CompleteDescriptor()
{
    IDictionary* descriptor = font_.GetDescriptor();
    if (!descriptor) return;
    for (const char* key : {"FontFile", "FontFile2", "FontFile3"})
        if (IStreamObject* program = descriptor->GetStream(key); program && program->Remove("Metadata"))
            Warn(PDFASubject::Metadata);

    // One that was another font's a moment ago is the font's own now.
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::IfFound);
    bool has_changed = descriptor->GetNameValue("Type") != "FontDescriptor" || !descriptor->GetName("FontName");
    descriptor->Set("Type", factory_.MakeName("FontDescriptor"));
    if (!descriptor->GetName("FontName")) descriptor->Set("FontName", factory_.MakeName(font_.GetBaseFont()));
    const std::pair<const char*, double> entries[] = {
        {"Ascent", program ? program->GetAscent() * 1000 : 0},
        {"Descent", program ? -std::fabs(program->GetDescent()) * 1000 : 0},
        {"ItalicAngle", 0},
        {"CapHeight", 0},
        {"StemV", 0}};
    for (const auto& [key, value] : entries) {
        const bool is_wrong = value < 0 && descriptor->GetNumber(key, 0) >= 0;
        if (descriptor->Get(key) && !is_wrong) continue;
        descriptor->Set(key, factory_.MakeNumber(value));
        has_changed = true;
    }
    if (has_changed) Warn(PDFASubject::FontDescriptor);
}

// The first part of the standard wants the set of a cut font's CIDs, the later ones are better off without.
bool CFontRepair::RepairCIDSet(IDictionary& descriptor)
{
    if (!IsSubset()) return false;
    if (GetPart() != 1) return descriptor.Remove("CIDSet");
    const std::string all(8192, '\xFF');
    IStreamObject* set = WriteStreamData(dictionary_.GetOwner(), CreateMemoryStream(all.data(), all.size()));
    descriptor.Set("CIDSet", factory_.MakeReference(set));
    return true;
}

void CFontRepair::RepairComposite()
{
    if (IDictionary* descriptor = font_.GetDescriptor(); descriptor && RepairCIDSet(*descriptor))
        Warn(PDFASubject::CIDSet);
    if (IStreamObject* map = dictionary_.GetStream("Encoding")) RepairCMapName(*map);
    const IStreamObject* cmap = dictionary_.GetStream("Encoding");
    const bool needs_map = GetPart() == 1 && dictionary_.GetName("Encoding") && !HasIdentityEncoding();
    // A map may stand on another one only when readers know that.
    const bool uses_other = cmap && cmap->Get("UseCMap");
    if (needs_map || uses_other || HasOtherCollection()) EmbedCMap();
    IDictionary* descendant = font_.GetDescendantFont();
    if (descendant && font_.GetFontType() == FontType::CIDFontType2 && !descendant->Get("CIDToGIDMap")) {
        descendant->Set("CIDToGIDMap", factory_.MakeName("Identity"));
        Warn(PDFASubject::FontDescriptor);
    }
    if (font_.GetFontType() == FontType::CIDFontType0 && HasIdentityEncoding()) {
        const GlyphWidths widths = CollectWidths();
        if (font_.ConvertToTrueType(widths.empty() ? nullptr : &widths)) Warn(PDFASubject::FontOutlines);
    }
}

/// The font and its character map must be made for the same characters.
bool CFontRepair::HasOtherCollection() const
{
    const IStreamObject* cmap = dictionary_.GetStream("Encoding");
    const IDictionary* descendant = font_.GetDescendantFont();
    const IDictionary* of_map = cmap ? cmap->GetDictionary("CIDSystemInfo") : nullptr;
    const IDictionary* of_font = descendant ? descendant->GetDictionary("CIDSystemInfo") : nullptr;
    if (!of_map || !of_font) return false;
    return std::ranges::any_of(std::array{"Registry", "Ordering"}, [&](const char* key) {
        const IString *a = of_map->GetString(key), *b = of_font->GetString(key);
        return !a || !b || a->GetBytes() != b->GetBytes();
    });
}

// The first part of the standard takes no character map for known but the identity.
void CFontRepair::EmbedCMap()
{
    const IStreamObject* old = dictionary_.GetStream("Encoding");
    const std::string name(old ? old->GetNameValue("CMapName") : dictionary_.GetNameValue("Encoding"));
    const ISmartPtr<CCMap> map = dictionary_.GetOwner().GetCMap(dictionary_.Get("Encoding"));
    const IDictionary* descendant = font_.GetDescendantFont();
    IDictionary* collection = descendant ? descendant->GetDictionary("CIDSystemInfo") : nullptr;
    if (!map || !collection) {
        context_.ReportError(PDFAMessage::Error | PDFASubject::CMapName);
        return;
    }
    const std::string direction = map->IsVertical().value_or(false) ? "1" : "0";
    const auto get_text = [&](const char* key) {
        const IString* text = collection->GetString(key);
        return text ? std::string(text->GetBytes()) : std::string();
    };
    const std::string supplement = std::to_string(std::int32_t(collection->GetNumber("Supplement", 0)));
    const std::string text =
        "%!PS-Adobe-3.0 Resource-CMap\n/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
        "/CIDSystemInfo 3 dict dup begin\n/Registry (" +
        get_text("Registry") + ") def\n/Ordering (" + get_text("Ordering") + ") def\n/Supplement " + supplement +
        " def\nend def\n/CMapName /" + name + " def\n/CMapType 1 def\n/WMode " + direction + " def\n" +
        map->WriteText() + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
    IStreamObject* stream = WriteStreamData(dictionary_.GetOwner(), CreateMemoryStream(text.data(), text.size()));
    stream->Set("Type", factory_.MakeName("CMap"));
    stream->Set("CMapName", factory_.MakeName(name));
    stream->Set("CIDSystemInfo", collection->Clone(factory_));
    if (direction == "1") stream->Set("WMode", factory_.MakeNumber(1));
    dictionary_.Set("Encoding", factory_.MakeReference(stream));
    Warn(PDFASubject::CMapName);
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
    Warn(PDFASubject::CMapName);
}

void CFontRepair::RepairType1()
{
    IDictionary* descriptor = font_.GetDescriptor();
    if (descriptor && IsSubset()) RepairCharSet(*descriptor);
    CompleteWidths();
}

void CFontRepair::CompleteWidths()
{
    const IArray* widths = dictionary_.GetArray("Widths");
    const double first = dictionary_.GetNumber("FirstChar", -1), last = dictionary_.GetNumber("LastChar", -1);
    bool is_complete = widths && first >= 0 && last <= 255 && widths->GetCount() == last - first + 1;
    // Readers have the widths of the standard fonts by heart; archives don't count on that.
    const IDictionary* descriptor = font_.GetDescriptor();
    const double otherwise = descriptor ? descriptor->GetNumber("MissingWidth", 0) : 0;
    for (std::uint32_t code = 0; is_complete && code < 256; ++code) {
        const bool is_listed = code >= first && code <= last;
        is_complete = is_listed || !is_shown_[code] || !font_.GetEncoding().GetGlyphIndex(code) ||
                      std::fabs(font_.GetGlyphMetrics().GetWidth(code) * 1000 - otherwise) < 1;
    }
    if (is_complete) return;
    font_.WriteSimpleWidths(0, 255, nullptr);
    Warn(PDFASubject::MissingWidths);
}

void CFontRepair::RepairCharSet(IDictionary& descriptor)
{
    if (GetPart() != 1) {
        if (descriptor.Remove("CharSet")) Warn(PDFASubject::CharSet);
        return;
    }
    std::set<std::string> names;
    if (const auto program = font_.GetFontProgram(Substitutes::Refused)) program->GetGlyphNames(names);
    std::string list;
    for (const std::string& name : names)
        if (name != ".notdef") list += "/" + name;
    descriptor.Set("CharSet", factory_.MakeString(list));
    Warn(PDFASubject::CharSet);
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

// A TrueType font whose codes need explaining, or that shows the glyph for missing characters, is not accepted. Nor is
// one that calls itself symbolic and has an encoding.
void CFontRepair::RepairTrueType()
{
    constexpr int symbolic = 4;
    const IDictionary* descriptor = font_.GetDescriptor();
    const bool is_symbolic = descriptor && int(descriptor->GetNumber("Flags", 0)) & symbolic;
    IStreamObject* program = descriptor ? descriptor->GetStream("FontFile2") : nullptr;
    const bool has_map = program && HasCharacterMap(ReadWholeStream(*program->GetDecodedData()));
    if (!HasNamedEncoding() || is_symbolic || !has_map || usage_.shows_missing_glyph)
        BecomeComposite();
    else
        CompleteWidths();
}

// Readers take the widths of the font; the glyphs must say the same. And only names that the font itself gives count.
void CFontRepair::RepairType3()
{
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::Refused);
    IType3Glyphs* glyphs = QueryInterface<IType3Glyphs>(program.Get());
    const IArray* widths = dictionary_.GetArray("Widths");
    const auto first = std::uint32_t(dictionary_.GetNumber("FirstChar", 0));
    std::map<const IStreamObject*, double> known;
    bool has_changed = false;
    for (std::uint32_t index = 0; glyphs && widths && index < widths->GetCount() && first + index < 256; ++index) {
        const INumeric* width = widths->GetNumeric(index);
        IStreamObject* procedure = width ? glyphs->GetGlyphProcedure(first + index) : nullptr;
        if (!procedure) continue;
        if (known.try_emplace(procedure, width->GetValue()).first->second != width->GetValue())
            procedure = &MakeOwnGlyph(first + index, *procedure);
        const ISmartPtr<IXOFormEx> glyph = CXOForm::FromObject(procedure);
        if (!glyph || !SetGlyphWidth(*glyph->GetContentStream(), width->GetValue())) continue;
        QueryInterface<IDocObject>(glyph.Get())->Flush();
        has_changed = true;
    }
    IDictionary* encoding = dictionary_.GetDictionary("Encoding");
    IDictionary* procedures = dictionary_.GetDictionary("CharProcs");
    const IArray* differences = encoding ? encoding->GetArray("Differences") : nullptr;
    if (differences && procedures && encoding->Get("BaseEncoding")) {
        std::set<std::string_view> names;
        for (std::uint32_t index = 0; index < differences->GetCount(); ++index)
            if (const IName* name = differences->GetName(index)) names.insert(name->GetName());
        const auto is_named = [&](const auto& entry) { return names.contains(entry.key); };
        if (std::ranges::all_of(procedures->GetEntries(), is_named)) has_changed |= encoding->Remove("BaseEncoding");
    }
    if (has_changed) Warn(PDFASubject::FontWidths);
}

/// Of codes that show the same glyph, some give it another width.
IStreamObject& CFontRepair::MakeOwnGlyph(std::uint32_t code, IStreamObject& glyph)
{
    IDictionary& procedures = *dictionary_.GetDictionary("CharProcs");
    std::string name = "code" + std::to_string(code);
    while (procedures.Get(name)) name += '_';
    IStreamObject& own = *As<IStreamObject>(glyph.IObject::Clone(factory_));
    procedures.Set(name, factory_.MakeReference(&own));
    IArray& differences = EnsureArray(EnsureDictionary(dictionary_, "Encoding", false), "Differences");
    differences.Add(factory_.MakeNumber(code));
    differences.Add(factory_.MakeName(name));
    return own;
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
