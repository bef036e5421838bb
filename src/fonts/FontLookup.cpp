// Stands here until the text layer lists the installed fonts: a few families from the places where Debian has them.
#include "fonts/FontLookup.h"

#include "fonts/TrueTypeFont.h"
#include "platform/FileSystem.h"

namespace QV::FontLookup {

namespace {

// Ties a family's name, which is what a Face carries, to the names that documents use and to the
// file to open.
struct Family {
    std::u16string_view name;
    /// How PostScript names of this family start.
    std::u16string_view prefixes[3];
    // The whole path for CJKFile; for others only its start, which Open completes with a style
    // such as "-Bold.ttf".
    std::u16string_view file;
    /// Of a collection.
    std::uint32_t face;
};

// Open compares a row's file with this to tell whether a style has to be added.
constexpr std::u16string_view CJKFile = u"/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";
// Searched from the top, and the first prefix that fits decides. "TimesNewRoman" is found by
// "Times", and "ArialNarrow" ends up as plain Arial. Prefixes that a row doesn't use stay empty.
constexpr Family Families[] = {
    {u"Arial", {u"Arial", u"Helvetica"}, u"/usr/share/fonts/truetype/liberation/LiberationSans", 0},
    {u"Times New Roman", {u"Times"}, u"/usr/share/fonts/truetype/liberation/LiberationSerif", 0},
    {u"Courier New", {u"Courier"}, u"/usr/share/fonts/truetype/liberation/LiberationMono", 0},
    {u"MS Mincho", {u"MS-Mincho", u"MSMincho", u"MS-PMincho"}, CJKFile, 0},
    {u"MS Gothic", {u"MS-Gothic", u"MSGothic", u"MS-PGothic"}, CJKFile, 0},
    {u"Gulim", {u"Gulim", u"Batang", u"Dotum"}, CJKFile, 1},
    {u"SimSun", {u"SimSun", u"STSong", u"SimHei"}, CJKFile, 2},
    {u"MingLiU", {u"MingLiU", u"PMingLiU", u"MSung"}, CJKFile, 3}};

const Family* FindFamily(std::u16string_view name)
{
    // Wants the family's exact name, such as "Times New Roman"; PostScript names go through
    // FindName.
    const auto* found = std::find_if(std::begin(Families), std::end(Families),
                                     [name](const Family& family) { return family.name == name; });
    return found == std::end(Families) ? nullptr : found;
}

StreamPtr OpenFile(const std::u16string& path)
{
    try {
        return OS::CFileSystem::Instance().OpenFile(path, OS::OpenMode::Existing);
    } catch (const CException&) {
        return nullptr;
    }
}

} // namespace

std::optional<Face> FindName(std::u16string_view name)
{
    for (const Family& family : Families)
        for (const std::u16string_view prefix : family.prefixes) {
            // Every name starts with an empty prefix, so without this test the unused third one of
            // Arial would take all names.
            if (prefix.empty() || !name.starts_with(prefix)) continue;
            // 0x50E is width class 5 and weight 14 * 50 = 700; 0x508 has 8 * 50 = 400. With the
            // slant added below, "Helvetica-BoldOblique" becomes Arial with 0x250E.
            Face face{std::u16string(family.name), name.find(u"Bold") != name.npos ? 0x50Eu : 0x508u};
            if (name.find(u"Italic") != name.npos || name.find(u"Oblique") != name.npos) face.style |= 0x2000;
            return face;
        }
    return std::nullopt;
}

std::optional<Face> FindNearest(const Face& face)
{
    // A known family is answered with the style unchanged; Open later settles for the file that
    // suits it.
    return FindFamily(face.family) ? std::optional(face) : std::nullopt;
}

std::u16string GetName(const Face&)
{
    return {};
}

ISmartPtr<IFontFile> Open(const Face& face, bool is_symbolic)
{
    const Family* family = FindFamily(face.family);
    if (!family) return nullptr;
    static constexpr const char16_t* styles[] = {u"-Regular.ttf", u"-Bold.ttf", u"-Italic.ttf", u"-BoldItalic.ttf"};
    std::u16string path(family->file);
    // Weights above 10 * 50 = 500 count as bold, and any slant adds 2. For 0x250E the weight byte
    // is 14, so the index is 1 + 2 = 3, "-BoldItalic.ttf". The East Asian collection is used as it
    // is, in every style.
    if (family->file != CJKFile) path += styles[((face.style & 0xFF) > 10) + 2 * ((face.style & 0x3000) != 0)];
    const StreamPtr source = OpenFile(path);
    if (!source) return nullptr;
    TrueTypeOptions options;
    options.lookup_by_code = is_symbolic;
    // Picks the font inside a collection, such as 2 for SimSun; the other files use 0.
    options.face.index = family->face;
    const auto font = MakeRef<CTrueTypeFont>(source, options);
    // A file that opens but doesn't parse as a font is answered with null, just like a missing
    // one.
    return font->IsValid() ? ISmartPtr<IFontFile>(font) : nullptr;
}

StreamPtr OpenStandardFont(std::u16string_view name)
{
    static constexpr std::pair<std::u16string_view, std::u16string_view> files[] = {
        {u"Helvetica", u"NimbusSans-Regular"},
        {u"Helvetica-Bold", u"NimbusSans-Bold"},
        {u"Helvetica-Oblique", u"NimbusSans-Italic"},
        {u"Helvetica-BoldOblique", u"NimbusSans-BoldItalic"},
        {u"Times-Roman", u"NimbusRoman-Regular"},
        {u"Times-Bold", u"NimbusRoman-Bold"},
        {u"Times-Italic", u"NimbusRoman-Italic"},
        {u"Times-BoldItalic", u"NimbusRoman-BoldItalic"},
        {u"Courier", u"NimbusMonoPS-Regular"},
        {u"Courier-Bold", u"NimbusMonoPS-Bold"},
        {u"Courier-Oblique", u"NimbusMonoPS-Italic"},
        {u"Courier-BoldOblique", u"NimbusMonoPS-BoldItalic"},
        {u"Symbol", u"StandardSymbolsPS"},
        {u"ZapfDingbats", u"D050000L"},
        {u"Serif", u"NimbusRoman-Regular"},
        {u"Sans", u"NimbusSans-Regular"}};
    // Compares whole names, including case, and gives null both for an unknown name and for a file
    // that can't be opened.
    for (const auto& [entry, file] : files)
        if (entry == name) return OpenFile(u"/usr/share/fonts/type1/urw-base35/" + std::u16string(file) + u".t1");
    return nullptr;
}

} // namespace QV::FontLookup
