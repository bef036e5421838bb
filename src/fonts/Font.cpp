/*
 * Turns a PDF font dictionary into a type, a name, a style and an East Asian collection, and
 * answers questions about the font from these and the dictionary. The constructor settles the type
 * first, because the ways to the descendant font and the descriptor depend on it. The name is then
 * stripped of prefix and style and matched with the fonts that the application knows. Encoding and
 * metrics are made when first asked for and kept. Fonts are had through FromObject, which also
 * announces a new East Asian one.
 */
#include "fonts/Font.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/encodings/SimpleFontEncoding.h"
#include "fonts/objects/FontBuilders.h"
#include "fonts/objects/GlyphMetrics.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/documents/Document.h"
#include "system/CodePages.h"

namespace QV::PDF {

namespace {

namespace DescriptorFlag {
// Bits of a descriptor's "Flags". PDF counts bits from 1, so Italic, bit 7, is 64 and ForceBold,
// bit 19, is 0x40000.
constexpr std::uint32_t Serif = 2;
constexpr std::uint32_t Symbolic = 4;
constexpr std::uint32_t Script = 8;
constexpr std::uint32_t Nonsymbolic = 32;
constexpr std::uint32_t Italic = 64;
constexpr std::uint32_t ForceBold = 0x40000;
} // namespace DescriptorFlag

std::uint32_t GetFlags(const IDictionary* descriptor)
{
    // A missing descriptor reads as no flags set, so callers need no test of their own.
    return descriptor ? std::uint32_t(descriptor->GetNumber("Flags", 0)) : 0;
}

constexpr std::uint32_t InstalledOrCustom = FontMethod::System | FontMethod::Custom;

// The order carries meaning: a name's position plus one is its width class, from 1 to 9.
constexpr std::string_view StretchNames[] = {"UltraCondensed", "ExtraCondensed", "Condensed",
                                             "SemiCondensed",  "Normal",         "SemiExpanded",
                                             "Expanded",       "ExtraExpanded",  "UltraExpanded"};

} // namespace

std::uint16_t ParseFontStretch(std::string_view name)
{
    // "Condensed" is at position 2 and gives 3. An empty or unknown name gives 5, the class of
    // "Normal".
    const auto* found = std::find(std::begin(StretchNames), std::end(StretchNames), name);
    return found == std::end(StretchNames) ? 5 : std::uint16_t(found - StretchNames + 1);
}

std::string_view GetFontStretchName(std::uint16_t width_class)
{
    // Classes outside 1 to 9 read as "Normal", at position 4, so the index stays within the table.
    return StretchNames[width_class >= 1 && width_class <= 9 ? width_class - 1 : 4];
}

bool HasSubsetPrefix(std::string_view name)
{
    // The size test comes first, since name[6] and the six letters need it. "ABCDEF+Arial" passes;
    // "ABCDE+Arial" doesn't, as its plus is at position 5.
    return name.size() >= 7 && name[6] == '+' && std::all_of(name.begin(), name.begin() + 6, Ascii::IsCapital<char>);
}

ISmartPtr<IFontEx> IFontEx::FromObject(IDictionary* object)
{
    // Each choice of a font on a page comes here, and the general way takes longer than anything else about it.
    IRefObject* const attached = object ? object->GetDocObject() : nullptr;
    // CFont is final, so comparing the exact type is enough for the cast.
    if (attached && typeid(*attached) == typeid(CFont)) return ISmartPtr<IFontEx>(static_cast<CFont*>(attached));
    // Must be read before GetWrapper, after which a new font could not be told from an old one. A
    // null object is not new, so the result isn't dereferenced for it.
    const bool is_new = object && !attached;
    const ISmartPtr<IFontEx> font = GetWrapper<IFontEx, CFont>(object);
    // Listeners are handed the font itself, so it is announced only when it is fully constructed
    // and held by a pointer.
    if (is_new) static_cast<CFont&>(*font).ReportCJKFont();
    return font;
}

CFont::CFont(IDictionary* dictionary) : CDocObjectT(dictionary)
{
    // ReadName needs the type: it picks the key to read, and the collection is reached only
    // through the descendant of a composite font.
    ReadType();
    ReadName();
}

CFont::~CFont()
{
    ForgetType3Glyphs();
    // The builder is reference-counted and may live on in another holder's pointer, so it is told
    // before this pointer goes.
    if (builder_) builder_->Forget();
}

void CFont::Flush()
{
    // Others have the fonts that need not be composite.
    if (builder_ && builder_->HasNewText()) builder_->Finish(IsComposite());
}

void CFont::RefreshMaps()
{
    // Only what exists is refreshed; an encoding or metrics made later read the new dictionaries
    // anyway. The metrics are assigned in place, so references from GetGlyphMetrics stay valid.
    if (encoding_) encoding_->Refresh();
    if (!metrics_) return;
    // The casts rely on GetGlyphMetrics having chosen the class by the same test, so type_ must
    // not turn between simple and composite while metrics_ is held.
    if (IsComposite())
        static_cast<CCompositeGlyphMetrics&>(*metrics_) = CCompositeGlyphMetrics(*this);
    else
        static_cast<CSimpleGlyphMetrics&>(*metrics_) = CSimpleGlyphMetrics(*this);
}

void CFont::ReadType()
{
    // An unknown subtype leaves both members at Unknown, and the font then counts as simple.
    const std::string_view subtype = GetObject().GetNameValue("Subtype");
    if (subtype == "TrueType")
        type_ = FontType::TrueType, program_kind_ = FontKind::TrueType;
    else if (subtype == "Type1" || subtype == "MMType1")
        type_ = FontType::Type1, program_kind_ = FontKind::Type1;
    else if (subtype == "Type3")
        type_ = FontType::Type3, program_kind_ = FontKind::Type3;
    else if (subtype == "Type0") {
        // Composite until the descendant is known, since its descriptor counts.
        const IArray* descendants = GetObject().GetArray("DescendantFonts");
        // GetDescendantFont can't be used yet: it answers null until type_ says that the font is
        // composite.
        const IDictionary* descendant =
            descendants && descendants->GetCount() ? descendants->GetDictionary(0) : nullptr;
        const std::string_view kind = descendant ? descendant->GetNameValue("Subtype") : std::string_view();
        if (kind == "CIDFontType0")
            type_ = FontType::CIDFontType0, program_kind_ = FontKind::CFF;
        else if (kind == "CIDFontType2")
            type_ = FontType::CIDFontType2, program_kind_ = FontKind::TrueType;
    }
    // Comes after the type is set, so that a composite font's descriptor is taken from its
    // descendant. An OpenType program overrides the kind chosen from the subtype.
    const IDictionary* descriptor = GetDescriptor();
    const IStreamObject* program = descriptor ? descriptor->GetStream("FontFile3") : nullptr;
    if (program && program->GetNameValue("Subtype") == "OpenType") program_kind_ = FontKind::OpenTypeCFF;
}

void CFont::ReadName()
{
    std::string name(GetObject().GetNameValue(type_ == FontType::Type3 ? "Name" : "BaseFont"));
    if (name.empty()) {
        name_ = type_ == FontType::Type3 ? u"PDF" : u"NonameFont";
        return;
    }
    // "Times New Roman,Bold" becomes "TimesNewRoman,Bold".
    std::erase(name, ' ');
    if (const std::size_t comma = name.rfind(','); comma != name.npos) {
        // Some programs number their fonts behind it: "Arial,Bold+000017".
        const std::size_t end = std::min(name.find('+', comma), name.size());
        // In "Arial,Bold+000017" the comma is at 5 and the plus at 10, so four characters from
        // position 6 remain: "Bold". Without a plus the style runs to the end of the name.
        const std::string_view style = std::string_view(name).substr(comma + 1, end - comma - 1);
        if (style == "Bold")
            style_ = FontStyle::Bold;
        else if (style == "Italic")
            style_ = FontStyle::Italic;
        else if (style == "BoldItalic")
            style_ = FontStyle::Bold | FontStyle::Italic;
        // The part behind the comma goes even if it named no known style. The view `style` looks
        // into this string, so it must not be used after this.
        name.resize(comma);
    }
    while (HasSubsetPrefix(name)) name.erase(0, 7);
    // ReadOrdering also sets cjk_ordering_, which FindKnownName reads below. The name's bytes are
    // in the code page of the collection.
    name_ = OS::MultiByteToWide(name, ReadOrdering());
    // May replace the name by that of a styled face and clear style_, so it runs before the search
    // for a known name.
    if (style_) FindStyledFace();
    if (!IsEmbedded()) FindKnownName();
}

// Answers the code page of the font's name.
std::uint32_t CFont::ReadOrdering()
{
    struct Collection {
        std::string_view name;
        CJKOrdering ordering;
        std::uint32_t code_page;
    };
    static constexpr Collection collections[] = {
        {"Adobe-Japan1", CJKOrdering::Japan1, 932}, {"Adobe-Japan2", CJKOrdering::Japan2, 932},
        {"Adobe-Korea1", CJKOrdering::Korea1, 949}, {"Adobe-GB1", CJKOrdering::GB1, 936},
        {"Adobe-CNS1", CJKOrdering::CNS1, 950},     {"Adobe-WinCharSetFFFF", CJKOrdering::None, OS::Utf16BigEndian}};
    // Empty for a simple font, which therefore matches no row and keeps None and UTF-8.
    const std::string name = GetCIDSystemInfoName(false);
    for (const Collection& collection : collections) {
        if (collection.name != name) continue;
        cjk_ordering_ = collection.ordering;
        return collection.code_page;
    }
    return OS::Utf8;
}

// "Arial,Bold" means a face that has a name of its own.
void CFont::FindStyledFace()
{
    // Nobody needs the name of an embedded font so much that all fonts were worth reading for it.
    auto face =
        IsEmbedded() ? CApp::Instance().FindFont(name_, false, true) : CApp::Instance().FindCustomFont(name_, false);
    // Each early return leaves name_ and style_ alone, so the style from behind the comma still
    // counts in GetWantedStyle.
    if (!face) return;
    // "ArialNarrow" stays narrow.
    const StyleWord simple = MakeSimpleStyle(style_ & FontStyle::Bold, style_ & FontStyle::Italic);
    // Weight and slant come from the name's style, the width from the face that was found.
    const StyleWord wanted = MakeStyleWord(GetWeight(simple), GetStretch(face->style), GetSlant(simple));
    face->style = wanted;
    if (!CApp::Instance().FindFontWithArialFallback(*face, InstalledOrCustom)) return;
    const std::u16string name = CApp::Instance().GetSettings().FindFontByFamily({face->family, wanted});
    if (name.empty()) return;
    name_ = name;
    // The new name stands for the styled face, so the style must not be applied a second time.
    style_ = 0;
}

// Many programs leave out the hyphen of "Arial-Bold", or write names that no other machine knows.
void CFont::FindKnownName()
{
    const auto is_known = [](const std::u16string& name) {
        return CApp::Instance().FindCustomFont(name, false).has_value();
    };
    // Indexed by CJKOrdering, so the order must follow that enum: Korea1 is 3 and gives "Gulim".
    // The null for None sends other fonts on to the Latin rules.
    static constexpr const char16_t* cjk_fonts[] = {nullptr,  u"MS-Mincho", u"MS-Gothic",
                                                    u"Gulim", u"SimSun",    u"MingLiU"};
    if (const char16_t* candidate = cjk_fonts[int(cjk_ordering_)]) {
        if (!is_known(name_) && is_known(candidate)) name_ = candidate;
        return;
    }
    if (name_ == u"SymbolMT" && !is_known(name_)) name_ = u"Symbol";
    for (const std::u16string_view style : {u"Bold", u"Italic"}) {
        const std::size_t position = name_.rfind(style);
        // A style at the very start has no family in front of it, and one behind a hyphen needs no
        // other.
        if (position == name_.npos || position == 0 || name_[position - 1] == '-') continue;
        // Each round starts from the unchanged name: "ArialBoldItalic" is tried as
        // "Arial-BoldItalic", then as "ArialBold-Italic".
        std::u16string candidate = name_;
        candidate.insert(position, 1, '-');
        if (is_known(name_)) return;
        if (!is_known(candidate)) continue;
        name_ = candidate;
        return;
    }
}

void CFont::ReportCJKFont()
{
    // Past this line the collection is one that ReadOrdering knows, so its name isn't empty. The
    // lookups below are spared when nobody listens.
    if (cjk_ordering_ == CJKOrdering::None || !GetService().HasAudience()) return;
    const bool is_embedded = IsEmbedded();
    const bool is_available = is_embedded || CApp::Instance().FindCustomFont(name_, false);
    Log::WriteLine(5, "CJK Font ", name_, is_embedded ? ", emb, " : ", nonemb, ", is_available ? "true" : "false");
    const std::string collection = GetCIDSystemInfoName(false);
    GetService().Announce([&](IBaseDocEvents& events) {
        events.FireCJKFontEvent(CApp::Instance().HasCJKStorage(), is_available,
                                std::u16string(collection.begin(), collection.end()), this);
    });
}

IDictionary* CFont::GetDescendantFont() const
{
    // Depends on type_, so it answers null while ReadType is still at work. Only the first entry
    // of the array counts.
    if (!IsComposite()) return nullptr;
    const IArray* descendants = GetObject().GetArray("DescendantFonts");
    return descendants && descendants->GetCount() ? descendants->GetDictionary(0) : nullptr;
}

IDictionary* CFont::GetDescriptor() const
{
    // A composite font's descriptor belongs to its descendant, that of a simple font to the font
    // dictionary.
    const IDictionary* font = IsComposite() ? GetDescendantFont() : &GetObject();
    return font ? font->GetDictionary("FontDescriptor") : nullptr;
}

std::string CFont::GetCIDSystemInfoName(bool with_supplement) const
{
    const IDictionary* font = GetDescendantFont();
    const IDictionary* info = font ? font->GetDictionary("CIDSystemInfo") : nullptr;
    const IString* registry = info ? info->GetString("Registry") : nullptr;
    const IString* ordering = info ? info->GetString("Ordering") : nullptr;
    if (!registry || !ordering) return {};
    std::string name = std::string(registry->GetBytes()) + "-" + std::string(ordering->GetBytes());
    // With registry "Adobe", ordering "Japan1" and supplement 6 this gives "Adobe-Japan1-6"; a
    // missing supplement is written as 0.
    if (with_supplement) name += "-" + std::to_string(std::uint32_t(info->GetNumber("Supplement", 0)));
    return name;
}

bool CFont::IsEmbedded() const
{
    // The glyphs of a Type 3 font are part of the font itself, so it counts as embedded without a
    // program stream.
    return type_ == FontType::Type3 || GetProgramStream();
}

bool CFont::IsSubset() const
{
    // Asks the dictionary, since ReadName has taken the prefix off name_.
    return HasSubsetPrefix(GetObject().GetNameValue(type_ == FontType::Type3 ? "Name" : "BaseFont"));
}

bool CFont::IsSymbolic() const
{
    const IDictionary* descriptor = GetDescriptor();
    if (!descriptor) return GetBaseFont() == "Symbol" || GetBaseFont() == "ZapfDingbats";
    const std::uint32_t flags = GetFlags(descriptor);
    // Nonsymbolic wins when both bits are set: 4 is symbolic, 36 is not, and neither is 0.
    return !(flags & DescriptorFlag::Nonsymbolic) && flags & DescriptorFlag::Symbolic;
}

std::u16string CFont::GetBaseEncoding() const
{
    std::string_view name = GetObject().GetNameValue("Encoding");
    // "Encoding" is either a name or a dictionary. For a dictionary its "BaseEncoding" counts,
    // which may be empty.
    if (const IDictionary* encoding = GetObject().GetDictionary("Encoding"))
        name = encoding->GetNameValue("BaseEncoding");
    return FromUtf8(name);
}

bool CFont::HasDifferences() const
{
    const IDictionary* encoding = GetObject().GetDictionary("Encoding");
    return encoding && encoding->GetArray("Differences");
}

IFontEncoding& CFont::GetEncoding()
{
    // Made at the first call and then kept, with the class chosen by the type at that moment.
    if (!encoding_) {
        if (IsComposite())
            encoding_ = std::make_unique<CCompositeFontEncoding>(*this);
        else
            encoding_ = std::make_unique<CSimpleFontEncoding>(*this);
    }
    return *encoding_;
}

IGlyphMetrics& CFont::GetGlyphMetrics()
{
    // RefreshMaps casts by the same choice, so the two must be changed together.
    if (!metrics_) {
        if (IsComposite())
            metrics_ = std::make_unique<CCompositeGlyphMetrics>(*this);
        else
            metrics_ = std::make_unique<CSimpleGlyphMetrics>(*this);
    }
    return *metrics_;
}

std::u16string CFont::GetDisplayName()
{
    // A font that the application knows by name is answered without loading a program.
    if (const auto face = CApp::Instance().FindCustomFont(name_, false)) return face->family + u", " + name_;
    ISmartPtr<IFontFile> program = GetFontProgram(Substitutes::IfFound);
    // A substitute's name is shown only for a font that isn't embedded; an embedded one whose
    // program can't be had gets an empty name.
    if (!program && !IsEmbedded()) program = GetFontProgram(Substitutes::Allowed);
    if (!program) return {};
    const std::u16string family = program->GetName(), name = program->GetFullName();
    return family + (family.empty() || name.empty() ? u"" : u", ") + name;
}

bool CFont::GetAscentDescent(double& ascent, double& descent) const
{
    const IDictionary* descriptor = GetDescriptor();
    const INumeric* up = descriptor ? descriptor->GetNumeric("Ascent") : nullptr;
    const INumeric* down = descriptor ? descriptor->GetNumeric("Descent") : nullptr;
    // Both values are needed; if one is missing the arguments stay untouched.
    if (!up || !down) return false;
    // The descriptor counts in thousandths of the font size: 718 becomes 0.718.
    ascent = up->GetValue() / 1000;
    descent = down->GetValue() / 1000;
    return true;
}

StyleWord CFont::GetWantedStyle() const
{
    const IDictionary* descriptor = GetDescriptor();
    const std::uint32_t flags = GetFlags(descriptor);
    double weight = flags & DescriptorFlag::ForceBold ? 700 : 400;
    // 1 only marks a slant, being the least angle that the test at the end accepts.
    double angle = flags & DescriptorFlag::Italic || style_ & FontStyle::Italic ? 1 : 0;
    std::uint16_t stretch = 5;
    if (descriptor) {
        // An explicit "FontWeight" overrides the ForceBold flag; the flag's weight is just the
        // default.
        weight = descriptor->GetNumber("FontWeight", weight);
        if (angle == 0) angle = descriptor->GetNumber("ItalicAngle", 0);
        stretch = ParseFontStretch(descriptor->GetNameValue("FontStretch"));
    }
    // Comes after the descriptor, so that a "FontWeight" of 400 can't undo a bold style from the
    // name.
    if (style_ & FontStyle::Bold) weight = std::max(weight, 700.0);
    // Angles count in both directions: -12 gives slant 2, while 0.5 gives 0. The weight is clamped
    // since the document may hold numbers that don't fit.
    return MakeStyleWord(ClampTo<std::uint32_t>(weight), stretch, std::fabs(angle) >= 1 ? 2 : 0);
}

std::uint32_t CFont::GetFontInfo(std::u16string& family)
{
    const IDictionary* descriptor = GetDescriptor();
    const std::uint32_t flags = GetFlags(descriptor);
    if (!descriptor || flags & DescriptorFlag::Symbolic) return 0;
    SFontChoice wanted;
    wanted.style = GetWantedStyle();
    // Searches with a copy, since the search may change the choice and later attempts need
    // `wanted` as it was. `family` is written only when something was found.
    const auto rate = [&](std::uint32_t exact, std::uint32_t near) -> std::uint32_t {
        SFontChoice found = wanted;
        if (!CApp::Instance().FindFontWithArialFallback(found, InstalledOrCustom)) return 0;
        family = found.family;
        return found.style == wanted.style ? exact : near;
    };
    if (const IString* own = descriptor->GetString("FontFamily")) wanted.family = own->GetText();
    // The score tells how near the match is: 100 for the descriptor's own family in the wanted
    // style, 80 in another style. Families guessed from the flags get 50 or 30, and 0 means that
    // nothing was found.
    if (!wanted.family.empty())
        if (const std::uint32_t score = rate(100, 80)) return score;
    if (flags & DescriptorFlag::Script) {
        wanted.family = u"Segoe Script";
        if (const std::uint32_t score = rate(50, 30)) return score;
    }
    wanted.family = flags & DescriptorFlag::Serif ? u"Times New Roman" : u"Arial";
    return rate(50, 30);
}

} // namespace QV::PDF
