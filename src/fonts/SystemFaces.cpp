#include "fonts/SystemFaces.h"

#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/MappedFile.h"
#include "system/text/SystemFonts.h"

#include <fstream>

namespace QV::OS {

namespace {

const SFontFace* FindInstalledFace(const SFontChoice& choice)
{
    CSystemFonts& fonts = CSystemFonts::Instance();
    const SFontFamily* family = fonts.FindFamily(choice.family);
    return family ? CSystemFonts::Match(*family,
                                        {std::uint16_t(GetWeight(choice.style)), std::uint8_t(GetStretch(choice.style)),
                                         std::uint8_t(GetSlant(choice.style))})
                  : nullptr;
}

bool CopyFontFile(const SFontFace* face, IStream& target)
{
    const StreamPtr file = face ? OpenMappedFile(face->file) : nullptr;
    if (!file) return false;
    CopyStreamData(*file, target);
    return true;
}

/// Every thread has faces of its own, since counted objects belong to one thread; the files behind them are shared.
class CFaces {
public:
    static CFaces& Instance()
    {
        thread_local CFaces faces;
        return faces;
    }

    Text::FacePtr Open(const SFontFace* installed)
    {
        if (!installed) return nullptr;
        const auto [face, is_new] = installed_.try_emplace({installed->file, installed->index});
        if (is_new)
            if (const StreamPtr file = OpenMappedFile(installed->file))
                face->second = CreateFontFaceFromStream(file, installed->index);
        return face->second;
    }
    /// A font of the host. It may give another one the same name later.
    Text::FacePtr OpenCustom(const SFontChoice& choice)
    {
        const Text::FontData data = GetFontData(CApp::Instance().GetSettings().OpenCustomFontStream(choice));
        Text::FacePtr& face = custom_[choice];
        if (!face || face->GetData().bytes.data() != data.bytes.data()) face = Text::Face::Create(data);
        return face;
    }
    Text::FacePtr FindFor(char32_t character, const SFontChoice& choice)
    {
        const auto [known, is_new] = by_character_.try_emplace({character, choice});
        if (!is_new) return known->second;
        std::u16string text;
        AppendCodePoint(text, character);
        SFontChoice found = choice;
        if (CApp::FindFontWithFallback(found, text)) known->second = Open(FindInstalledFace(found));
        return known->second;
    }

private:
    std::map<std::pair<std::string, std::uint32_t>, Text::FacePtr> installed_;
    std::map<SFontChoice, Text::FacePtr> custom_;
    std::map<std::pair<char32_t, SFontChoice>, Text::FacePtr> by_character_;
};

class CSystemFaceSource final : public CRefCounter<Text::FaceSource> {
public:
    Text::FacePtr GetFace(const Text::FontRequest& request) override
    {
        SFontChoice choice = ToChoice(request);
        return FindSystemFont(choice);
    }
    Text::FacePtr GetFaceFor(char32_t character, const Text::FontRequest& request) override
    {
        const CLockScope lock(GetGlobalLock());
        return CFaces::Instance().FindFor(character, ToChoice(request));
    }

private:
    static SFontChoice ToChoice(const Text::FontRequest& request)
    {
        return {request.family, MakeStyleWord(request.style.weight, request.style.stretch, request.style.slant)};
    }
};

/// Layouts draw nothing for these, whether the font has them or not.
bool NeedsNoGlyph(char32_t character)
{
    return character == '\t' || character == '\n' || character == '\r' || character == 0x200E || character == 0x200F;
}

/// The classification in a font's table "OS/2".
std::optional<std::array<std::uint8_t, 10>> ReadPanose(const SFontFace& face)
{
    std::ifstream file(face.file, std::ios::binary);
    const auto read = [&file](std::uint64_t position, int bytes) {
        std::uint32_t value = 0;
        file.seekg(std::streamoff(position));
        for (int index = 0; index < bytes; ++index) value = value << 8 | std::uint8_t(file.get());
        return value;
    };
    const std::uint64_t font = read(0, 4) == 0x74746366 ? read(12 + 4ull * face.index, 4) : 0;
    for (std::uint32_t table = 0, count = read(font + 4, 2); table < count && file; ++table) {
        const std::uint64_t entry = font + 12 + 16ull * table;
        if (read(entry, 4) != 0x4F532F32) continue;
        std::array<std::uint8_t, 10> panose;
        file.seekg(std::streamoff(read(entry + 8, 4)) + 32);
        if (!file.read(reinterpret_cast<char*>(panose.data()), panose.size())) break;
        return panose;
    }
    return std::nullopt;
}

} // namespace

Text::FontData GetFontData(const StreamPtr& font)
{
    if (!font || font->GetSize() == 0) return {};
    std::uint32_t length = 0;
    const std::uint8_t* direct = font->GetDirectBuffer(length, 0);
    if (direct && length == font->GetSize()) return {{direct, length}, std::make_shared<StreamPtr>(font)};
    const auto copy = std::make_shared<std::vector<std::uint8_t>>(std::size_t(font->GetSize()));
    font->Rewind();
    copy->resize(font->Read(copy->data(), std::uint32_t(copy->size())));
    return {*copy, copy};
}

Text::FacePtr CreateFontFaceFromStream(const StreamPtr& font, std::uint32_t index)
{
    return Text::Face::Create(GetFontData(font), index);
}

Text::FacePtr FindSystemFont(SFontChoice& choice)
{
    const CLockScope lock(GetGlobalLock());
    constexpr std::uint32_t all = FontMethod::System | FontMethod::Custom | FontMethod::Arial;
    const bool is_custom = CApp::FindFontWithArialFallback(choice, all) == FontMethod::Custom;
    return is_custom ? CFaces::Instance().OpenCustom(choice) : CFaces::Instance().Open(FindInstalledFace(choice));
}

ISmartPtr<Text::FaceSource> GetSystemFaces()
{
    return MakeRef<CSystemFaceSource>();
}

bool ReadSystemFontFile(const SFontChoice& choice, IStream& target)
{
    const CLockScope lock(GetGlobalLock());
    return CopyFontFile(FindInstalledFace(choice), target);
}

bool ReadFontFileByPanose(std::span<const std::uint8_t, 10> panose, IStream& target)
{
    const CLockScope lock(GetGlobalLock());
    const SFontFace* nearest = nullptr;
    int smallest_distance = INT_MAX;
    for (const SFontFamily& family : CSystemFonts::Instance().GetFamilies())
        for (const SFontFace& face : family.faces) {
            const auto own = ReadPanose(face);
            if (!own) continue;
            int distance = 0;
            for (std::size_t index = 0; index < panose.size(); ++index)
                distance += (panose[index] - (*own)[index]) * (panose[index] - (*own)[index]);
            if (distance >= smallest_distance) continue;
            nearest = &face;
            smallest_distance = distance;
            if (distance == 0) return CopyFontFile(nearest, target);
        }
    return CopyFontFile(nearest, target);
}

std::uint32_t CountSupportedChars(std::u16string_view text, const SFontChoice& choice)
{
    const CLockScope lock(GetGlobalLock());
    const Text::FacePtr face = CFaces::Instance().Open(FindInstalledFace(choice));
    if (!face) return 0;
    std::size_t count = 0;
    for (std::size_t index = 0; index < text.size();) {
        const std::size_t start = index;
        const char32_t character = NextCodePoint(text, index);
        if (NeedsNoGlyph(character) || face->HasCharacter(character)) count += index - start;
    }
    return std::uint32_t(count);
}

bool HasRightToLeft(std::u16string_view text, bool right_to_left, std::vector<std::uint8_t>* levels)
{
    std::vector<std::uint8_t> found = Text::GetBidiLevels(text, right_to_left);
    const bool has_odd = std::any_of(found.begin(), found.end(), [](std::uint8_t level) { return level & 1; });
    if (levels) *levels = std::move(found);
    return has_odd;
}

} // namespace QV::OS
