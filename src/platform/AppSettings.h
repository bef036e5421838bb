// The settings of the process. There is no settings file: hosts set what differs from the defaults.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace QV {

/// Two lower-case letters as one number: "en" is 0x656E.
using LanguageCode = std::uint32_t;

class IAppSettings {
public:
    /// The folder of the resource packs; at first that of the library. An empty text means the current folder.
    virtual void SetPathSetting(std::u16string_view folder) = 0;
    virtual std::u16string GetPathSetting() const = 0;

    /// Scales buffers and the sizes at which temporary data go to files; 0 to 1024, at first 32.
    virtual std::uint32_t GetMemoryClusterFactor() const = 0;
    virtual void SetMemoryClusterFactor(std::uint32_t factor) = 0;
    virtual bool GetTempFilesEnabled() const = 0;
    virtual void SetTempFilesEnabled(bool enabled) = 0;

    /// Colours by their profiles instead of the simple formulas; on at first.
    virtual bool GetOptionFlag() const = 0;
    virtual void SetOptionFlag(bool colour_management) = 0;
    /// Drawing defaults that every new bitmap context takes over.
    virtual std::uint32_t GetOptionValue1() const = 0;
    virtual void SetOptionValue1(std::uint32_t value) = 0;
    virtual std::uint32_t GetOptionValue2() const = 0;
    virtual void SetOptionValue2(std::uint32_t value) = 0;
    virtual std::uint32_t GetOptionRef() const = 0;
    virtual void SetOptionRef(std::uint32_t value) = 0;

    /// Minutes that are added to universal time, when dates are shown and written; at first those of the machine.
    virtual std::int32_t GetTimeZoneOffset() const = 0;
    virtual void SetTimeZoneOffset(std::int32_t minutes) = 0;

    /// A text that the library only keeps.
    virtual std::u16string GetNameSetting() const = 0;
    virtual void SetNameSetting(std::u16string_view name) = 0;

    virtual LanguageCode GetLanguage() const = 0;
    /// One of 37 European and East Asian languages; code 0x4008 for others.
    virtual void SetLanguage(LanguageCode language) = 0;

protected:
    ~IAppSettings() = default;
};

} // namespace QV
