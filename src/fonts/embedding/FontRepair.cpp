/*
 * Turns one font of a document into a form that PDF/A accepts. ConvertForPDFA sets up the state
 * that the steps share, and Run takes the font through them in a fixed order: names and encoding,
 * program, text, descriptor, then whatever its kind needs. Each step works on its own copy of that
 * state, but all copies refer to the same font, context and usage. The widths of what is shown are
 * taken before anything changes and are used at the very end, when the font may have become a
 * composite one.
 */
#include "fonts/embedding/FontRepair.h"

#include "base/Unicode.h"
#include "fonts/embedding/ProgramCheck.h"
#include "fonts/embedding/ShownGlyphs.h"
#include "fonts/embedding/WrittenPrograms.h"
#include "fonts/objects/GlyphMetrics.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

// HasOldProgram is asked before Reload, so all later copies of this state still know that the
// usage counts glyphs by the program that is gone.
CFontRepairStep::CFontRepairStep(CFont& font, IPDFAContext& context, const FontUsage& usage)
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
    const GlyphSet* selection = usage.GetSelection();
    // Composite fonts leave all bits false. Without a selection all 256 codes count as shown. With
    // one, a code counts when its glyph is selected, so two codes of one glyph both count even if
    // text has just one of them.
    for (std::uint32_t code = 0; !font.IsComposite() && code < 256; ++code)
        is_shown_[code] = !selection || selection->contains(font.GetEncoding().GetGlyphIndex(code));
}

bool CFontRepairStep::HasNamedEncoding() const
{
    const std::string_view name = dictionary_.GetNameValue("Encoding");
    return name == "MacRomanEncoding" || name == "MacExpertEncoding" || name == "WinAnsiEncoding";
}

bool CFontRepairStep::HasIdentityEncoding() const
{
    const std::string_view name = dictionary_.GetNameValue("Encoding");
    return name == "Identity-H" || name == "Identity-V";
}

bool CFontRepairStep::IsSubset() const
{
    // A prefix in either name is enough, as the two may differ.
    const IDictionary* descriptor = font_.GetDescriptor();
    return HasSubsetPrefix(font_.GetBaseFont()) ||
           (descriptor && HasSubsetPrefix(descriptor->GetNameValue("FontName")));
}

std::uint16_t CFontRepairStep::GetNewFirstCID() const
{
    if (GetPart() == 1 || !usage_.cids.contains(0)) return 0;
    // The search goes down from the top: if 0, 0xFFFF and 0xFFFE are shown, the result is 0xFFFD.
    // It depends on nothing but the level and the usage, so each step that asks gets the same
    // number.
    std::uint16_t free_cid = 0xFFFF;
    while (usage_.cids.contains(free_cid)) --free_cid;
    return free_cid;
}

namespace {

/// The order of the steps, and the entries of dictionaries.
class CFontRepair final : private CFontRepairStep {
public:
    using CFontRepairStep::CFontRepairStep;

    void Run()
    {
        // This must stay first, because the steps below change the encoding and the program.
        const std::map<std::uint16_t, double> shown_widths = FindShownWidths();
        CompleteFont();
        CProgramRepair(*this).EmbedProgram();
        NameSecondSpace();
        if (HasUnicodeLevel()) CFontTextRepair(*this).AddToUnicode();
        MakeDescriptorIndirect();
        CompleteDescriptor();
        if (font_.IsComposite())
            CCompositeRepair(*this).Repair();
        else if (font_.GetFontType() == FontType::Type1)
            RepairType1();
        else if (font_.GetFontType() == FontType::TrueType)
            RepairTrueType();
        else if (font_.GetFontType() == FontType::Type3)
            CDrawnFontRepair(*this).Repair();
        // The dictionary is asked rather than the font's kind, because RepairTrueType may have
        // converted a simple font by now. A font that stayed simple has no descendant and is left
        // alone.
        if (const IArray* descendants = dictionary_.GetArray("DescendantFonts"))
            if (IDictionary* descendant = descendants->GetDictionary(0)) CompleteShownGlyphs(*descendant, shown_widths);
    }

private:
    bool HasUnicodeLevel() const
    {
        // The low four bits hold the conformance and the bits above them the part: 0x2A is part 2
        // with 0xA, which gives true, while 0x2B gives false.
        const std::uint32_t conformance = context_.GetLevel() & 15;
        return conformance == 0xA || conformance == 0xC;
    }
    std::map<std::uint16_t, double> FindShownWidths();
    void CompleteFont();
    bool MendNames();
    void NameSecondSpace();
    void MakeDescriptorIndirect();
    void CompleteDescriptor();
    void RepairType1();
    void RepairCharSet(IDictionary& descriptor);
    void RepairTrueType();
};

/// By the CIDs that they will have, in em.
std::map<std::uint16_t, double> CFontRepair::FindShownWidths()
{
    std::map<std::uint16_t, double> widths;
    if (font_.IsComposite()) {
        const auto& metrics = static_cast<const CCompositeGlyphMetrics&>(font_.GetGlyphMetrics());
        // CID 0 is entered under the number that it will move to. In part 1 that is 0 again, so
        // nothing moves there.
        for (const auto& [cid, glyph] : usage_.cids)
            widths.emplace(cid ? cid : GetNewFirstCID(), metrics.GetWidthOfCID(cid));
        return widths;
    }
    if (font_.GetFontType() == FontType::Type3) return widths;
    for (std::uint32_t code = 0; code < 256; ++code) {
        const double width = font_.GetGlyphMetrics().GetWidth(code);
        // Codes that lead to glyph 0 are judged by ShowsFirstGlyph and may have a width of 0.
        // Others must be shown and have a width. Code 65 is entered as CID 66, as it would be
        // after a conversion.
        const bool is_first = usage_.shows_missing_glyph && !font_.GetEncoding().GetGlyphIndex(code);
        if (is_first ? ShowsFirstGlyph(font_, code) : is_shown_[code] && width != 0)
            widths.emplace(CCompositeRepair::GetCIDOfCode(code), width);
    }
    return widths;
}

void CFontRepair::CompleteFont()
{
    // Readers take what they don't know for no encoding; archives know three.
    const bool has_odd_encoding = !font_.IsComposite() && dictionary_.GetName("Encoding") && !HasNamedEncoding();
    // Only a name is removed here. An encoding that is a dictionary stays, since GetName finds no
    // name in it.
    if (has_odd_encoding) dictionary_.Remove("Encoding");
    const bool lacks_type = dictionary_.GetNameValue("Type") != "Font";
    if (lacks_type) dictionary_.Set("Type", factory_.MakeName("Font"));
    IDictionary* descendant = font_.GetDescendantFont();
    if (descendant && descendant->GetNameValue("Type") != "Font") descendant->Set("Type", factory_.MakeName("Font"));
    const bool has_odd_name = MendNames();
    if (has_odd_encoding || lacks_type || has_odd_name) Warn(PDFASubject::FontDescriptor);
}

/// Nobody knows the encoding of such a name, so it becomes one that all read alike.
static std::string SpellOut(std::string_view name)
{
    constexpr char digits[] = "0123456789ABCDEF";
    std::string spelled;
    for (const char character : name) {
        // Without this cast a char above 0x7F could be negative, and the shift below would give a
        // wrong index. Byte 0xE9 becomes the two letters E9, so the result is plain ASCII.
        const std::uint8_t byte = std::uint8_t(character);
        if (byte < 0x80)
            spelled += character;
        else
            spelled += {digits[byte >> 4], digits[byte & 15]};
    }
    return spelled;
}

/// Later parts of the standard want the names of fonts in UTF-8.
bool CFontRepair::MendNames()
{
    bool has_changed = false;
    const auto mend = [&](IDictionary* dictionary, std::string_view key) {
        // A missing dictionary gives an empty name, which is valid UTF-8, so the lambda returns
        // before it would use the null pointer.
        const std::string name(dictionary ? dictionary->GetNameValue(key) : std::string_view());
        if (GetPart() == 1 || IsValidUtf8(name)) return;
        dictionary->Set(key, factory_.MakeName(SpellOut(name)));
        has_changed = true;
    };
    // All three names go through the same spelling, so names that were equal stay equal.
    mend(&dictionary_, "BaseFont");
    mend(font_.GetDescendantFont(), "BaseFont");
    mend(font_.GetDescriptor(), "FontName");
    return has_changed;
}

/// In this encoding a space has two codes. Not all readers know.
void CFontRepair::NameSecondSpace()
{
    constexpr std::uint32_t code = 0xCA;
    constexpr const char* name = "MacRomanEncoding";
    if (font_.GetFontType() != FontType::Type1 || dictionary_.GetNameValue("Encoding") != name || !is_shown_[code])
        return;
    // The name gives way to a dictionary that has the same encoding as its base, so all other
    // codes keep their meaning. Its Differences say that code 202, which is 0xCA, is a space.
    IDictionary& encoding = EnsureDictionary(dictionary_, "Encoding", false);
    encoding.Set("BaseEncoding", factory_.MakeName(name));
    IArray& differences = EnsureArray(encoding, "Differences");
    differences.Add(factory_.MakeNumber(code));
    differences.Add(factory_.MakeName("space"));
    Warn(PDFASubject::FontDescriptor);
}

void CFontRepair::MakeDescriptorIndirect()
{
    IDictionary& owner = font_.IsComposite() && font_.GetDescendantFont() ? *font_.GetDescendantFont() : dictionary_;
    // GetRaw doesn't follow references, so a descriptor that is already indirect is no dictionary
    // here and the method ends without a warning.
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

    if (IStreamObject* program = descriptor->GetStream("FontFile")) {
        const std::string data = ReadWholeStream(*program->GetDecodedData());
        // A length is wrong when it exceeds the whole decoded program: 1200 is wrong for 1000
        // bytes. A missing one counts as 0 and passes. One wrong length is enough to set them all
        // anew.
        const auto is_wrong = [&](const char* key) { return !(program->GetNumber(key, 0) <= double(data.size())); };
        if (is_wrong("Length1") || is_wrong("Length2") || is_wrong("Length3")) {
            SetType1Lengths(*program, data);
            Warn(PDFASubject::FontDescriptor);
        }
    }

    // One that was another font's a moment ago is the font's own now.
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::IfFound);
    // This has to be asked before the two entries are set below, or the change would go without a
    // warning.
    bool has_changed = descriptor->GetNameValue("Type") != "FontDescriptor" || !descriptor->GetName("FontName");
    descriptor->Set("Type", factory_.MakeName("FontDescriptor"));
    if (!descriptor->GetName("FontName")) descriptor->Set("FontName", factory_.MakeName(font_.GetBaseFont()));
    // Programs measure in em, descriptors in thousandths: an ascent of 0.75 becomes 750. The
    // descent may come with either sign and always ends up below the baseline, so 0.25 and -0.25
    // both give -250. Without a program both are 0.
    const std::pair<const char*, double> entries[] = {
        {"Ascent", program ? program->GetAscent() * 1000 : 0},
        {"Descent", program ? -std::fabs(program->GetDescent()) * 1000 : 0},
        {"ItalicAngle", 0},
        {"CapHeight", 0},
        {"StemV", 0}};
    for (const auto& [key, value] : entries) {
        // Only Descent can have a negative value here. A stated 250 is therefore replaced by -250,
        // while a stated -200 stays. Other entries are filled in only where they are missing.
        const bool is_wrong = value < 0 && descriptor->GetNumber(key, 0) >= 0;
        if (descriptor->Get(key) && !is_wrong) continue;
        descriptor->Set(key, factory_.MakeNumber(value));
        has_changed = true;
    }
    if (has_changed) Warn(PDFASubject::FontDescriptor);
}

void CFontRepair::RepairType1()
{
    IDictionary* descriptor = font_.GetDescriptor();
    if (descriptor && IsSubset()) RepairCharSet(*descriptor);
    CProgramRepair(*this).CompleteWidths();
}

void CFontRepair::RepairCharSet(IDictionary& descriptor)
{
    // Later parts don't ask for this list, so it is dropped rather than kept in step with the
    // program. Part 1 gets a new one.
    if (GetPart() != 1) {
        if (descriptor.Remove("CharSet")) Warn(PDFASubject::CharSet);
        return;
    }
    std::set<std::string> names;
    if (const auto program = font_.GetFontProgram(Substitutes::Refused)) program->GetGlyphNames(names);
    std::string list;
    // The set gives each name once and in order: .notdef, A and space become "/A/space". Without a
    // program the list is empty.
    for (const std::string& name : names)
        if (name != ".notdef") list += "/" + name;
    descriptor.Set("CharSet", factory_.MakeString(list));
    Warn(PDFASubject::CharSet);
}

// A TrueType font whose codes need explaining, or that shows the glyph for missing characters, is not accepted. Nor is
// one that calls itself symbolic and has an encoding.
void CFontRepair::RepairTrueType()
{
    constexpr int symbolic = 4;
    const IDictionary* descriptor = font_.GetDescriptor();
    const bool is_symbolic = descriptor && int(descriptor->GetNumber("Flags", 0)) & symbolic;
    // EmbedProgram has run by now, so this is the program that the document will keep. Without one
    // there is no character map either, and the font is converted.
    IStreamObject* program = descriptor ? descriptor->GetStream("FontFile2") : nullptr;
    const bool has_map = program && HasCharacterMap(ReadWholeStream(*program->GetDecodedData()));
    // One reason is enough to convert. Only a font with a named encoding, no symbolic flag, a map
    // in its program and no missing glyph on show stays simple and just has its widths completed.
    if (!HasNamedEncoding() || is_symbolic || !has_map || usage_.shows_missing_glyph)
        CCompositeRepair(*this).Convert();
    else
        CProgramRepair(*this).CompleteWidths();
}

} // namespace

void CFont::ConvertForPDFA(IPDFAContext& context, const FontUsage& usage)
{
    // The steps hold plain references to the font while they reload it and replace its objects, so
    // something must own it until Run is through.
    const ISmartPtr<CFont> keep_alive(this);
    CFontRepair(*this, context, usage).Run();
}

} // namespace QV::PDF
