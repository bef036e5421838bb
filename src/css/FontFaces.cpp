#include "css/FontFaces.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "css/ValueReader.h"
#include "platform/Log.h"
#include "platform/web/Uri.h"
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

std::u16string FindFile(std::string_view sources, std::u16string_view sheet_name)
{
    const CUri folder = CUri(sheet_name).GetParent();
    for (const std::string_view source : SplitAtCommas(sources)) {
        CValueReader reader(source);
        if (reader.GetKind() != ValueKind::Url) continue;
        const CUri file(reader.GetWideString(), &folder);
        reader.Next();
        const bool is_readable =
            reader.GetKind() != ValueKind::Format || Ascii::ToLower(reader.GetText()) == "truetype";
        if (is_readable && !file.IsEmpty()) return file.ToString();
    }
    return {};
}

void ReadVariant(const SDeclaration& declaration, SFontVariant& variant)
{
    const CValueReader reader(declaration.value);
    if (declaration.name == "font-stretch") {
        if (reader.IsNormal()) variant.stretch = 5;
        if (reader.IsKeyword(Group::FontStretch)) variant.stretch = reader.GetId();
    } else if (declaration.name == "font-style") {
        if (reader.IsNormal()) variant.style = 0;
        if (reader.IsKeyword(Group::FontStyle)) variant.style = reader.GetId();
    } else if (declaration.name == "font-weight") {
        if (reader.IsNormal()) variant.weight = 400;
        if (reader.IsKeyword(Group::FontWeight) && reader.GetId() == 0) variant.weight = 700;
        if (reader.GetKind() == ValueKind::Number)
            variant.weight = std::clamp(ClampTo<std::uint32_t>(reader.GetNumber()), 100u, 900u);
    }
}

std::uint32_t GetDistance(const SFontVariant& a, const SFontVariant& b)
{
    const auto differ = [](std::uint32_t x, std::uint32_t y) { return x > y ? x - y : y - x; };
    return differ(a.stretch, b.stretch) * 10000 + differ(a.weight / 50, b.weight / 50) * 100 + differ(a.style, b.style);
}

} // namespace

void CFontFaces::Add(const std::vector<SDeclaration>& declarations, std::u16string_view sheet_name)
{
    std::u16string family;
    SFace face;
    for (const SDeclaration& declaration : declarations) {
        if (declaration.name == "src")
            face.file = FindFile(declaration.value, sheet_name);
        else if (declaration.name == "font-family")
            family = ToSmallLetters(ReadFontFamilies(declaration.value));
        else
            ReadVariant(declaration, face.variant);
    }
    if (family.empty() || face.file.empty()) return;
    Log::WriteLine(5, "CSS font ", family, ", ", face.file);
    faces_[family].push_back(std::move(face));
}

const std::u16string* CFontFaces::Find(std::u16string_view family, std::uint32_t variant) const
{
    const auto found = faces_.find(ToSmallLetters(family));
    if (found == faces_.end()) return nullptr;
    const SFontVariant wanted = SFontVariant::Unpack(variant);
    return &std::ranges::min_element(found->second, {}, [&](const SFace& face) {
                return GetDistance(face.variant, wanted);
            })->file;
}

} // namespace QV::CSS
