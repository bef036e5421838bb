// What the application object and its settings do with fonts that documents name but don't carry.
#include "base/Unicode.h"
#include "fonts/FontFile.h"
#include "fonts/FontSubstitution.h"
#include "fonts/TrueTypeFont.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "system/text/SystemFonts.h"

namespace QV {

namespace {

/// Fonts for East Asian text, in the order in which they are tried.
constexpr std::u16string_view EastAsianFamilies[] = {u"MS Mincho", u"MS Gothic", u"Gulim", u"SimSun", u"MingLiU"};

/// Layouts draw nothing for these, whether the font has them or not.
bool NeedsNoGlyph(char32_t character)
{
    // The last two are the marks for left-to-right and right-to-left text, which only steer its
    // direction.
    return character == '\t' || character == '\n' || character == '\r' || character == 0x200E || character == 0x200F;
}

/// How many units of a text a font can show, and the first character that it can't.
struct SCoverage {
    std::size_t count = 0;
    char32_t missing = 0;
};

// Without a font, only characters that need no glyph count. The count is in UTF-16 units, so that
// full coverage equals the size of the text: for "A" and an emoji, a font that has just the "A"
// gets 1 of 3.
SCoverage Measure(const IFontFile* font, std::u16string_view text)
{
    SCoverage coverage;
    for (std::size_t index = 0; index < text.size();) {
        const std::size_t start = index;
        const char32_t character = NextCodePoint(text, index);
        if (NeedsNoGlyph(character) || (font && font->GetGlyphIndex(character) != 0))
            coverage.count += index - start;
        else if (coverage.missing == 0)
            coverage.missing = character;
    }
    return coverage;
}

/// The heaviest weight that Arial has is 900; condensed is its narrow form.
StyleWord ToArialStyle(StyleWord style)
{
    const std::uint32_t weight = GetWeight(style);
    // Above 800, width and slant are dropped: a narrow italic of 850 becomes an upright 900 of
    // normal width.
    if (weight > 800) return MakeStyleWord(900, 5, 0);
    // Weight 600, stretch 3 and slant 1 give 700, 3 and 2; any slant at all counts as italic.
    return MakeStyleWord(weight > 500 ? 700 : 400, GetStretch(style) < 5 ? 3 : 5, GetSlant(style) != 0 ? 2 : 0);
}

// The fonts are filed by name and not by face, hence the search through all of them. The result
// points into the shared table, so callers must hold the global lock for as long as they use it.
const CFontSubstitution::SCustomFont* FindCustomFontOf(const SFontChoice& face)
{
    for (const auto& [key, font] : CFontSubstitution::Instance().GetCustomFonts())
        if (font.face.style == face.style && OS::AreSameNames(font.face.family, face.family)) return &font;
    Log::WriteLine(4, "Custom font stream is not available: ", face.family);
    return nullptr;
}

} // namespace

bool CAppSettings::FindFontInfo(std::u16string_view name, SFontChoice& face)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    const auto found = CFontSubstitution::Instance().FindName(name);
    // Aliases count as not found, and `face` then stays as it was. The flags share a word with the
    // style and have to be masked off before it goes out.
    if (!found || found->style & AliasFlag) return false;
    face = {found->family, found->style & PlainStyle};
    return true;
}

std::u16string CAppSettings::FindFontByFamily(const SFontChoice& face)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    return CFontSubstitution::Instance().FindNameOf(face);
}

void CAppSettings::AddSystemFontSubstitution(std::u16string_view name, const SFontChoice& face)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    const OS::CLockScope lock(OS::GetGlobalLock());
    auto& substitution = CFontSubstitution::Instance();
    // Matching works on a copy, so the caller's face stays untouched, and the name is tied to the
    // face that was matched.
    SFontChoice found = face;
    if (!substitution.MatchSystemFont(found) && !substitution.MatchCustomFont(found)) ThrowError(Error::InvalidParam);
    substitution.AddName(name, found);
    Log::WriteLine(3, "SystemFontSubst: ", name, " > ", found.family, ",", found.style);
}

void CAppSettings::AddCustomFontSubstitution(std::u16string_view key, const StreamPtr& font)
{
    if (!font) ThrowError(Error::InvalidParam);
    // The font is read from this copy for as long as it is registered, whatever the caller does
    // with the stream.
    const StreamPtr data = CreateMemoryStream();
    CopyStreamData(*font, *data);
    const ISmartPtr<IFontFile> program = CFontFile::Create(data);
    // Checked before anything is registered, so that bad data leaves the table as it was.
    if (!program || !program->IsValid()) ThrowError(Error::InvalidFormat);

    const std::u16string name = key.empty() ? program->GetFullName() : std::u16string(key);
    const SFontChoice face{program->GetName(),
                           MakeStyleWord(program->GetWeight(), program->GetWidthClass(), program->IsItalic() ? 2 : 0)};
    const OS::CLockScope lock(OS::GetGlobalLock());
    CFontSubstitution::Instance().AddCustomFont({name, face, data, program});
    Log::WriteLine(3, "CustomFontSubst: ", name, " > ", face.family, ",", face.style);
}

StreamPtr CAppSettings::OpenCustomFontStream(const SFontChoice& face)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    const auto* font = FindCustomFontOf(face);
    // A view for each caller, rather than the stream that the registered font reads from itself.
    return font ? font->data->CreateView() : nullptr;
}

ISmartPtr<IFontFile> CAppSettings::OpenCustomFont(const SFontChoice& face, bool lookup_by_code)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    const auto* font = FindCustomFontOf(face);
    if (!font) return nullptr;
    // Threads can share the data, but not the program.
    const StreamPtr data = font->data->CreateView();
    const FontKind kind = font->program->GetFontKind();
    // Lookup by code exists just for these two kinds; for others the wish is ignored, and the font
    // is opened as usual.
    if (!lookup_by_code || (kind != FontKind::TrueType && kind != FontKind::OpenTypeCFF))
        return CFontFile::Create(data);
    TrueTypeOptions options;
    options.lookup_by_code = true;
    return MakeRef<CTrueTypeFont>(data, options);
}

bool CApp::GetFontSubstitution(SFontChoice& face)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    return CFontSubstitution::Instance().Substitute(face);
}

std::optional<SFontChoice> CApp::FindFont(std::u16string_view name, bool custom, bool refuse_installed)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    auto& substitution = CFontSubstitution::Instance();
    if (custom) {
        // The table is keyed by folded names, so the name must be folded in the same way.
        // `refuse_installed` plays no part in this branch.
        const auto found = substitution.GetCustomFonts().find(OS::FoldName(name));
        return found == substitution.GetCustomFonts().end() ? std::nullopt : std::optional(found->second.face);
    }
    auto found = substitution.FindName(name);
    // The flag has to be tested before the next line masks it off.
    if (!found || (refuse_installed && found->style & InstalledFlag)) return std::nullopt;
    found->style &= PlainStyle;
    return found;
}

std::optional<SFontChoice> CApp::FindCustomFont(std::u16string_view name, bool arial_fallback, bool* is_custom)
{
    // Set first, so that the caller has an answer on every way out.
    if (is_custom) *is_custom = false;
    // Names known to the substitution go before custom fonts; Arial comes last, and only on
    // request.
    if (const auto found = FindFont(name, false)) return found;
    if (const auto found = FindFont(name, true)) {
        if (is_custom) *is_custom = true;
        Log::WriteLine(5, "Custom font is used, PS: ", name, ", ", found->style);
        return found;
    }
    if (!arial_fallback) return std::nullopt;
    Log::WriteLine(5, "Font subst (Arial), PS: ", name, ", ", RegularStyle);
    return SFontChoice{u"Arial"};
}

// `methods` is a set of bits, but the order is fixed: system, custom, Arial. The result is the one
// method that worked, or 0.
std::uint32_t CApp::FindFontWithArialFallback(SFontChoice& face, std::uint32_t methods)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    auto& substitution = CFontSubstitution::Instance();
    if (methods & FontMethod::System && substitution.MatchSystemFont(face)) return FontMethod::System;
    if (methods & FontMethod::Custom && substitution.MatchCustomFont(face)) return FontMethod::Custom;
    if (!(methods & FontMethod::Arial)) return 0;
    // Nothing checks here that Arial is installed; the result only says that it was chosen.
    const StyleWord style = ToArialStyle(face.style);
    Log::WriteLine(5, "Font subst (Arial): ", face.family, ", ", face.style, ":", style);
    face = {u"Arial", style};
    return FontMethod::Arial;
}

// Offers one font after another and keeps the one that shows most of the text, stopping once
// nothing is missing. True doesn't promise full coverage, just that some part of the text can be
// shown.
bool CApp::FindFontWithFallback(SFontChoice& face, std::u16string_view text)
{
    if (text.empty()) {
        if (face.family.empty()) face = {u"Arial"};
        return true;
    }
    const OS::CLockScope lock(OS::GetGlobalLock());
    auto& substitution = CFontSubstitution::Instance();
    // Starting from what needs no glyph, a font must show at least one real character to be
    // chosen. For five units with one tab, the count to beat is 1.
    SCoverage best = Measure(nullptr, text);
    const auto offer = [&](const SFontChoice& candidate) {
        const SCoverage coverage = Measure(substitution.OpenSystemFont(candidate, false).Get(), text);
        // On a tie the earlier font stays, so the order of the offers is an order of preference.
        if (coverage.count <= best.count) return best.count == text.size();
        best = coverage;
        face = candidate;
        return best.count == text.size();
    };

    if (!face.family.empty()) {
        // Changes `face` itself, so the caller gets the substitute even if no font does better.
        substitution.Substitute(face);
        if (offer(face)) return true;
    }
    if (offer({u"Arial", face.style})) return true;
    for (const std::u16string_view family : EastAsianFamilies)
        if (!OS::AreSameNames(face.family, family) && offer({std::u16string(family)})) return true;
    // What is left: the scripts that none of these fonts knows.
    const OS::SFontStyle style{std::uint16_t(GetWeight(face.style)), std::uint8_t(GetStretch(face.style)),
                               std::uint8_t(GetSlant(face.style))};
    // Searches for one character, the first that the best font lacks, but the font found is still
    // measured against the whole text. If the best shows 10 units of 12 and this one only 4, it is
    // turned down.
    if (const auto* found = OS::CSystemFonts::Instance().FindForCharacter(best.missing, style))
        offer({found->family, MakeStyleWord(found->style.weight, found->style.stretch, found->style.slant)});
    if (face.family.empty()) face.family = u"Arial";
    return best.count != 0;
}

// Stricter than Measure: tabs, line ends and direction marks need a glyph here too. An empty text
// gives true.
bool CApp::HasAllGlyphs(const IFontFile& font, std::u16string_view text)
{
    for (std::size_t index = 0; index < text.size();)
        if (font.GetGlyphIndex(NextCodePoint(text, index)) == 0) return false;
    return true;
}

// Null, after a line in the log, when the face can't be opened.
StreamPtr CApp::GetSystemFontStream(const SFontChoice& face)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    const StreamPtr stream = CFontSubstitution::OpenSystemFontFile(face);
    if (!stream) Log::WriteLine(4, "System font stream is not available: ", face.family);
    return stream;
}

ISmartPtr<IFontFile> CApp::CreateTrueTypeFont(const SFontChoice& face, bool lookup_by_code)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    return CFontSubstitution::Instance().OpenSystemFont(face, lookup_by_code);
}

} // namespace QV
