// Finding an installed font by what it looks like.
#include "fonts/matching/SharedFace.h"
#include "platform/App.h"
#include "platform/files/MappedFile.h"
#include "system/text/SystemFonts.h"

#include <climits>
#include <fstream>

namespace QV {

namespace {

using Panose = std::array<std::uint8_t, 10>;

/// The classification in a font's table "OS/2".
std::optional<Panose> ReadPanose(const OS::SFontFace& face)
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
        Panose panose;
        file.seekg(std::streamoff(read(entry + 8, 4)) + 32);
        if (!file.read(reinterpret_cast<char*>(panose.data()), panose.size())) break;
        return panose;
    }
    return std::nullopt;
}

/// Read once, since it takes a look into every font.
const std::vector<std::pair<const OS::SFontFace*, Panose>>& GetClassifiedFaces()
{
    static const auto faces = [] {
        std::vector<std::pair<const OS::SFontFace*, Panose>> found;
        for (const auto& [folded_name, family] : OS::CSystemFonts::Instance().GetFamilies())
            for (const OS::SFontFace& face : family.faces)
                if (const auto panose = ReadPanose(face)) found.emplace_back(&face, *panose);
        return found;
    }();
    return faces;
}

int GetDistance(std::span<const std::uint8_t, 10> left, const Panose& right)
{
    int distance = 0;
    for (std::size_t index = 0; index < right.size(); ++index)
        distance += (left[index] - right[index]) * (left[index] - right[index]);
    return distance;
}

} // namespace

SFontStream CApp::GetSystemFontStreamEx(std::span<const std::uint8_t, 10> panose)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    const OS::SFontFace* nearest = nullptr;
    int smallest_distance = INT_MAX;
    for (const auto& [face, own] : GetClassifiedFaces()) {
        const int distance = GetDistance(panose, own);
        if (distance >= smallest_distance) continue;
        nearest = face;
        smallest_distance = distance;
    }
    return nearest ? SFontStream{OpenMappedFile(nearest->file), nearest->index} : SFontStream{};
}

} // namespace QV
