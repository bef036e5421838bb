/*
 * Serves some settings from the object's own fields and passes others, the cluster factor and the
 * switch for temporary files, to the process-wide memory and file system objects, which hold them.
 */
#include "base/DateTime.h"
#include "base/Exception.h"
#include "platform/App.h"
#include "platform/Memory.h"
#include "platform/files/FileSystem.h"

namespace QV {

CAppSettings::CAppSettings() : folder_(OS::GetModuleFolder()) {}

std::int32_t CAppSettings::GetTimeZoneOffset() const
{
    // An offset of 0 counts as set; only an empty optional asks the machine, anew at each call.
    return time_zone_offset_ ? *time_zone_offset_ : OS::GetTimeZoneBias();
}

std::uint32_t CAppSettings::GetMemoryClusterFactor() const
{
    return OS::CMemory::Instance().GetClusterFactor();
}

void CAppSettings::SetMemoryClusterFactor(std::uint32_t factor)
{
    OS::CMemory::Instance().SetClusterFactor(factor);
}

bool CAppSettings::GetTempFilesEnabled() const
{
    return OS::CFileSystem::Instance().GetTempFilesEnabled();
}

void CAppSettings::SetTempFilesEnabled(bool enabled)
{
    OS::CFileSystem::Instance().SetTempFilesEnabled(enabled);
}

void CAppSettings::SetLanguage(LanguageCode language)
{
    // Each code must take two letters and a space, as the loop steps by three: "de" at index 12
    // gives 0x6465.
    static constexpr std::string_view languages = "bg bs cs da de el en es et fi fr ga he hr hu is it ja ko lb lt lv "
                                                  "mk mt nl no pl pt ro ru sk sl sr sv tr uk zh";
    for (std::size_t index = 0; index < languages.size(); index += 3) {
        if (LanguageCode(languages[index] << 8 | languages[index + 1]) != language) continue;
        language_ = language;
        return;
    }
    // Reached only without a match, so the former language stays.
    ThrowError(Error::InvalidUse);
}

} // namespace QV
