/*
 * Keeps the font files that @font-face rules name and picks the one nearest to a wanted style. Add
 * boils a rule down to family, file and style word; Find looks the family up and measures its
 * faces. Both make the family small in the same way, or names would miss each other. A family
 * enters the map only together with a face, and Find counts on that.
 */
#include "css/FontFaces.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "css/ValueReader.h"
#include "platform/Log.h"
#include "system/CodePages.h"

#include <algorithm>

namespace QV::CSS {

namespace {

std::u16string ToSmallLetters(std::u16string_view text)
{
    std::u16string small(text);
    OS::ChangeCase(small, false);
    return small;
}

// Takes the first source that is an address and has either no format or "truetype". From
// url(a.woff) format("woff"), url(a.ttf) format("truetype") comes a.ttf.
std::u16string FindFile(std::string_view sources)
{
    for (const std::string_view source : SplitAtCommas(sources)) {
        CValueReader reader(source);
        if (reader.GetKind() != ValueKind::Url) continue;
        std::u16string file = reader.GetWideString();
        reader.Next();
        const bool is_readable =
            reader.GetKind() != ValueKind::Format || Ascii::ToLower(reader.GetText()) == "truetype";
        if (is_readable && !file.empty()) return file;
    }
    return {};
}

/// Weight 100 to 900, stretch 1 to 9, slant 0 to 2.
struct SFaceStyle {
    void Read(const SDeclaration& declaration);

    // The normal style. It stays for what a rule doesn't say or says in words that Read doesn't
    // know.
    std::uint32_t weight = 400, stretch = 5, slant = 0;
};

void SFaceStyle::Read(const SDeclaration& declaration)
{
    const CValueReader reader(declaration.value);
    if (declaration.name == "font-stretch") {
        // "normal" belongs to the general keywords, not to the group of the property, so each
        // branch asks for it apart. It fills the gap at 5 that the stretch keywords leave.
        if (reader.IsNormal()) stretch = 5;
        if (reader.IsKeyword(Group::FontStretch)) stretch = reader.GetId();
    } else if (declaration.name == "font-style") {
        if (reader.IsNormal()) slant = 0;
        if (reader.IsKeyword(Group::FontStyle)) slant = reader.GetId();
    } else if (declaration.name == "font-weight") {
        if (reader.IsNormal()) weight = 400;
        // Only "bold" has number 0. "bolder" and "lighter" leave the weight as it is.
        if (reader.IsKeyword(Group::FontWeight) && reader.GetId() == 0) weight = 700;
        if (reader.GetKind() == ValueKind::Number)
            weight = std::clamp(ClampTo<std::uint32_t>(reader.GetNumber()), 100u, 900u);
    }
}

std::uint32_t GetDistance(StyleWord a, StyleWord b)
{
    const auto differ = [&](std::uint32_t (*get)(StyleWord)) {
        return std::uint32_t(std::abs(int(get(a)) - int(get(b))));
    };
    // With weights from 100 to 900 the other two add up to 1602 at most, so one step of stretch
    // outweighs them. Weight 700 for a wanted 400 costs 600, slant 2 for 0 costs 2.
    return differ(GetStretch) * 10000 + differ(GetWeight) * 2 + differ(GetSlant);
}

} // namespace

void CFontFaces::Add(const std::vector<SDeclaration>& declarations)
{
    std::u16string family;
    std::u16string file;
    SFaceStyle style;
    for (const SDeclaration& declaration : declarations) {
        if (declaration.name == "src")
            file = FindFile(declaration.value);
        else if (declaration.name == "font-family")
            family = ToSmallLetters(ReadFontFamilies(declaration.value));
        else
            style.Read(declaration);
    }
    if (family.empty() || file.empty()) return;
    Log::WriteLine(5, "CSS font ", family, ", ", file);
    // The file is moved away here, so the log line has to come first.
    faces_[family].push_back({std::move(file), MakeStyleWord(style.weight, style.stretch, style.slant)});
}

const std::u16string* CFontFaces::Find(std::u16string_view family, StyleWord style) const
{
    const auto found = faces_.find(ToSmallLetters(family));
    if (found == faces_.end()) return nullptr;
    const auto get_distance = [&](const SFace& face) { return GetDistance(face.style, style); };
    // Never an empty list, as Add creates it with its first face. Among equally near faces the one
    // added first wins. The pointer leads into the list, and a later Add to the same family may
    // move it.
    return &std::ranges::min_element(found->second, {}, get_distance)->file;
}

} // namespace QV::CSS
