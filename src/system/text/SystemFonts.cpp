#include "system/text/SystemFonts.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "system/FontsModule.h"
#include "system/Module.h"

#include <unistd.h>

namespace QV::OS {

namespace {

/// Where the usual packages put fonts that stand in for families of other systems, face by face.
struct SKnownFace {
    std::u16string_view family;
    StyleWord style;
    std::u16string_view name;
    const char* file;
};

constexpr StyleWord BoldItalicStyle = BoldStyle | ItalicStyle;
constexpr StyleWord MakeNarrow(StyleWord style)
{
    return MakeStyleWord(GetWeight(style), 3, GetSlant(style));
}

constexpr SKnownFace KnownFaces[] = {
    {u"Arial", RegularStyle, u"LiberationSans", "truetype/liberation/LiberationSans-Regular.ttf"},
    {u"Arial", BoldStyle, u"LiberationSans-Bold", "truetype/liberation/LiberationSans-Bold.ttf"},
    {u"Arial", ItalicStyle, u"LiberationSans-Italic", "truetype/liberation/LiberationSans-Italic.ttf"},
    {u"Arial", BoldItalicStyle, u"LiberationSans-BoldItalic", "truetype/liberation/LiberationSans-BoldItalic.ttf"},
    {u"Arial", MakeNarrow(RegularStyle), u"LiberationSansNarrow",
     "truetype/liberation/LiberationSansNarrow-Regular.ttf"},
    {u"Arial", MakeNarrow(BoldStyle), u"LiberationSansNarrow-Bold",
     "truetype/liberation/LiberationSansNarrow-Bold.ttf"},
    {u"Arial", MakeNarrow(ItalicStyle), u"LiberationSansNarrow-Italic",
     "truetype/liberation/LiberationSansNarrow-Italic.ttf"},
    {u"Arial", MakeNarrow(BoldItalicStyle), u"LiberationSansNarrow-BoldItalic",
     "truetype/liberation/LiberationSansNarrow-BoldItalic.ttf"},
    {u"Times New Roman", RegularStyle, u"LiberationSerif", "truetype/liberation/LiberationSerif-Regular.ttf"},
    {u"Times New Roman", BoldStyle, u"LiberationSerif-Bold", "truetype/liberation/LiberationSerif-Bold.ttf"},
    {u"Times New Roman", ItalicStyle, u"LiberationSerif-Italic", "truetype/liberation/LiberationSerif-Italic.ttf"},
    {u"Times New Roman", BoldItalicStyle, u"LiberationSerif-BoldItalic",
     "truetype/liberation/LiberationSerif-BoldItalic.ttf"},
    {u"Courier New", RegularStyle, u"LiberationMono", "truetype/liberation/LiberationMono-Regular.ttf"},
    {u"Courier New", BoldStyle, u"LiberationMono-Bold", "truetype/liberation/LiberationMono-Bold.ttf"},
    {u"Courier New", ItalicStyle, u"LiberationMono-Italic", "truetype/liberation/LiberationMono-Italic.ttf"},
    {u"Courier New", BoldItalicStyle, u"LiberationMono-BoldItalic",
     "truetype/liberation/LiberationMono-BoldItalic.ttf"},
    {u"Calibri", RegularStyle, u"Carlito", "truetype/crosextra/Carlito-Regular.ttf"},
    {u"Calibri", BoldStyle, u"Carlito-Bold", "truetype/crosextra/Carlito-Bold.ttf"},
    {u"Calibri", ItalicStyle, u"Carlito-Italic", "truetype/crosextra/Carlito-Italic.ttf"},
    {u"Calibri", BoldItalicStyle, u"Carlito-BoldItalic", "truetype/crosextra/Carlito-BoldItalic.ttf"},
    {u"Cambria", RegularStyle, u"Caladea-Regular", "truetype/crosextra/Caladea-Regular.ttf"},
    {u"Cambria", BoldStyle, u"Caladea-Bold", "truetype/crosextra/Caladea-Bold.ttf"},
    {u"Cambria", ItalicStyle, u"Caladea-Italic", "truetype/crosextra/Caladea-Italic.ttf"},
    {u"Cambria", BoldItalicStyle, u"Caladea-BoldItalic", "truetype/crosextra/Caladea-BoldItalic.ttf"},
    {u"Cambria Math", RegularStyle, u"DejaVuMathTeXGyre-Regular", "truetype/dejavu/DejaVuMathTeXGyre.ttf"},
    {u"MS Mincho", RegularStyle, u"IPAMincho", "opentype/ipafont-mincho/ipam.ttf"},
    {u"MS PMincho", RegularStyle, u"IPAPMincho", "opentype/ipafont-mincho/ipamp.ttf"},
    {u"MS Gothic", RegularStyle, u"IPAGothic", "opentype/ipafont-gothic/ipag.ttf"},
    {u"MS PGothic", RegularStyle, u"IPAPGothic", "opentype/ipafont-gothic/ipagp.ttf"},
    {u"Gulim", RegularStyle, u"NanumGothic", "truetype/nanum/NanumGothic.ttf"},
    {u"Gulim", BoldStyle, u"NanumGothicBold", "truetype/nanum/NanumGothicBold.ttf"},
    {u"SimSun", RegularStyle, u"WenQuanYiZenHei", "truetype/wqy/wqy-zenhei.ttc"},
    {u"MingLiU", RegularStyle, u"WenQuanYiZenHei", "truetype/wqy/wqy-zenhei.ttc"}};

/// What answers for a family that is not installed; the first that is there.
constexpr std::pair<std::u16string_view, std::u16string_view> StandIns[] = {
    {u"Arial", u"Liberation Sans"},
    {u"Arial", u"Arimo"},
    {u"Arial", u"DejaVu Sans"},
    {u"Times New Roman", u"Liberation Serif"},
    {u"Times New Roman", u"Tinos"},
    {u"Times New Roman", u"DejaVu Serif"},
    {u"Courier New", u"Liberation Mono"},
    {u"Courier New", u"Cousine"},
    {u"Courier New", u"DejaVu Sans Mono"},
    {u"Courier", u"Courier New"},
    {u"Calibri", u"Carlito"},
    {u"Calibri", u"Arial"},
    {u"Cambria", u"Caladea"},
    {u"Cambria", u"Times New Roman"},
    {u"Cambria Math", u"DejaVu Math TeX Gyre"},
    {u"Cambria Math", u"Cambria"},
    {u"Bitstream Vera Sans", u"DejaVu Sans"},
    {u"Bitstream Vera Serif", u"DejaVu Serif"},
    {u"Bitstream Vera Sans Mono", u"DejaVu Sans Mono"},
    {u"MS Mincho", u"IPAMincho"},
    {u"MS Mincho", u"Droid Sans Fallback"},
    {u"MS Mincho", u"Noto Serif CJK JP"},
    {u"MS PMincho", u"MS Mincho"},
    {u"MS Gothic", u"IPAGothic"},
    {u"MS Gothic", u"Droid Sans Fallback"},
    {u"MS Gothic", u"Noto Sans CJK JP"},
    {u"MS PGothic", u"MS Gothic"},
    {u"Gulim", u"NanumGothic"},
    {u"Gulim", u"Droid Sans Fallback"},
    {u"Gulim", u"Noto Sans CJK KR"},
    {u"SimSun", u"WenQuanYi Zen Hei"},
    {u"SimSun", u"Droid Sans Fallback"},
    {u"SimSun", u"Noto Sans CJK SC"},
    {u"MingLiU", u"WenQuanYi Zen Hei"},
    {u"MingLiU", u"Droid Sans Fallback"},
    {u"MingLiU", u"Noto Sans CJK TC"}};

/// Empty when none of the known files is there.
SFontFamily ReadKnownFamily(std::u16string_view folded_name)
{
    SFontFamily family;
    for (const SKnownFace& known : KnownFaces) {
        if (!AreSameNames(known.family, folded_name)) continue;
        std::string file = std::string("/usr/share/fonts/") + known.file;
        if (access(file.c_str(), R_OK) != 0) continue;
        family.name = known.family;
        family.faces.push_back({family.name, family.name, std::u16string(known.name), known.style, std::move(file)});
    }
    return family;
}

} // namespace

std::u16string FoldName(std::u16string_view name)
{
    return Ascii::ToLower(std::u16string(name));
}

bool AreSameNames(std::u16string_view left, std::u16string_view right)
{
    return left.size() == right.size() && FoldName(left) == FoldName(right);
}

CSystemFonts& CSystemFonts::Instance()
{
    static auto& fonts = *new CSystemFonts;
    return fonts;
}

void CSystemFonts::AddFace(SFontFace face)
{
    SFontFamily& family = families_[FoldName(face.family)];
    if (family.name.empty()) family.name = face.family;
    family.faces.push_back(std::move(face));
}

void CSystemFonts::OpenList()
{
    if (list_) return;
    list_ = ReadFontList();
    if (list_) return;
    list_.emplace();
    const auto* module = OpenModule<SFontsModule>();
    if (!module) return;
    std::vector<SFontFace> faces;
    std::vector<std::string> sources;
    module->list_faces(faces, sources);
    if (!faces.empty()) WriteFontList(faces, sources);
    for (SFontFace& face : faces) AddFace(std::move(face));
}

const std::map<std::u16string, SFontFamily, std::less<>>& CSystemFonts::GetFamilies()
{
    OpenList();
    for (const SListedFace& face : std::exchange(list_->faces, {})) AddFace(face.Read());
    return families_;
}

const SFontFamily* CSystemFonts::FindInstalledFamily(std::u16string_view folded_name)
{
    OpenList();
    // All faces of a family are taken at once, so that none moves later.
    const std::string name = ToUtf8(folded_name);
    std::erase_if(list_->faces, [&](const SListedFace& face) {
        const bool belongs =
            std::ranges::equal(face.family, name, {}, [](char letter) { return Ascii::ToLower(letter); });
        if (belongs) AddFace(face.Read());
        return belongs;
    });
    const auto found = families_.find(folded_name);
    return found == families_.end() ? nullptr : &found->second;
}

const SFontFamily* CSystemFonts::FindStandIn(std::u16string_view folded_name)
{
    for (const auto& [family, stand_in] : StandIns)
        if (AreSameNames(family, folded_name))
            if (const SFontFamily* found = FindFamily(stand_in)) return found;
    return nullptr;
}

const SFontFamily* CSystemFonts::FindFamily(std::u16string_view name)
{
    const std::u16string folded_name = FoldName(name);
    if (const auto found = by_family_.find(folded_name); found != by_family_.end()) return found->second;
    const SFontFamily* family = FindInstalledFamily(folded_name);
    if (SFontFamily known = family ? SFontFamily() : ReadKnownFamily(folded_name); !known.faces.empty())
        family = new SFontFamily(std::move(known));
    if (!family) family = FindStandIn(folded_name);
    return by_family_[folded_name] = family;
}

const SFontFace* CSystemFonts::Match(const SFontFamily& family, StyleWord style)
{
    const auto get_difference = [](std::uint32_t one, std::uint32_t other) { return std::abs(int(one) - int(other)); };
    const auto distance = [&](const SFontFace& face) {
        const std::uint32_t wanted = GetSlant(style), own = GetSlant(face.style);
        const int slant = wanted == own ? 0 : wanted && own ? 1 : 2;
        return get_difference(GetStretch(style), GetStretch(face.style)) * 10000 + slant * 2000 +
               get_difference(GetWeight(style), GetWeight(face.style));
    };
    const auto nearest =
        std::min_element(family.faces.begin(), family.faces.end(), [&](const SFontFace& left, const SFontFace& right) {
            return distance(left) < distance(right);
        });
    return nearest == family.faces.end() ? nullptr : &*nearest;
}

const SFontFace* CSystemFonts::FindName(std::u16string_view name)
{
    if (by_name_.empty())
        for (const auto& [folded_name, family] : GetFamilies())
            for (const SFontFace& face : family.faces) by_name_.try_emplace(FoldName(face.name), &face);
    const auto found = by_name_.find(FoldName(name));
    return found == by_name_.end() ? nullptr : found->second;
}

const SFontFace* CSystemFonts::FindForCharacter(char32_t character, StyleWord style)
{
    const auto [entry, is_new] = by_character_.try_emplace({character, style}, nullptr);
    if (!is_new) return entry->second;
    // What is kept holds for the present list alone.
    GetFamilies();
    static auto& known = *new CCharacterFaces;
    if (const std::u16string* name = known.Find(character, style)) {
        if (name->empty()) return nullptr;
        if (const SFontFace* listed = FindName(*name)) return entry->second = listed;
    }
    SFontFace face;
    const auto* module = OpenModule<SFontsModule>();
    const bool is_found = module && module->find_for_character(character, style, face);
    // The listed face, where there is one: callers compare faces by their addresses.
    const SFontFace* listed = is_found ? FindName(face.name) : nullptr;
    if (module && (listed || !is_found)) known.Add(character, style, face.name);
    if (is_found) entry->second = listed ? listed : new SFontFace(std::move(face));
    return entry->second;
}

} // namespace QV::OS
