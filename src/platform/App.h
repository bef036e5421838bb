// The application object with its settings and its factory, as the library itself sees them.
//
// All operations are declared here. Each is defined in the folder that does its work.
#pragma once

#include "platform/Application.h"

#include <memory>

namespace QV {

class CAppSettings final : public IAppSettings {
public:
    CAppSettings();

    void SetPathSetting(std::u16string_view folder) override { folder_ = folder; }
    std::u16string GetPathSetting() const override { return folder_; }
    std::uint32_t GetMemoryClusterFactor() const override;
    void SetMemoryClusterFactor(std::uint32_t factor) override;
    bool GetTempFilesEnabled() const override;
    void SetTempFilesEnabled(bool enabled) override;
    bool GetOptionFlag() const override { return colour_management_; }
    void SetOptionFlag(bool colour_management) override { colour_management_ = colour_management; }
    std::uint32_t GetOptionValue1() const override { return drawing_defaults_[0]; }
    void SetOptionValue1(std::uint32_t value) override { drawing_defaults_[0] = value; }
    std::uint32_t GetOptionValue2() const override { return drawing_defaults_[1]; }
    void SetOptionValue2(std::uint32_t value) override { drawing_defaults_[1] = value; }
    std::uint32_t GetOptionRef() const override { return drawing_defaults_[2]; }
    void SetOptionRef(std::uint32_t value) override { drawing_defaults_[2] = value; }
    std::int32_t GetTimeZoneOffset() const override { return time_zone_offset_; }
    void SetTimeZoneOffset(std::int32_t minutes) override { time_zone_offset_ = minutes; }
    std::u16string GetNameSetting() const override { return name_; }
    void SetNameSetting(std::u16string_view name) override { name_ = name; }
    LanguageCode GetLanguage() const override { return language_; }
    void SetLanguage(LanguageCode language) override;

private:
    LanguageCode language_ = 'e' << 8 | 'n';
    std::int32_t time_zone_offset_;
    bool colour_management_ = true;
    std::uint32_t drawing_defaults_[3] = {1, 4, 2};
    std::u16string folder_;
    std::u16string name_;
};

class CAppFactory final : public IAppFactory {
public:
    StreamPtr CreateMemoryStream() override;
    StreamPtr OpenFileForReading(std::u16string_view path) override;
    StreamPtr CreateFileForWriting(std::u16string_view path) override;
};

class CApp final : public IApplication {
public:
    /// Made at the first call, by one thread alone, and never destroyed. Nothing that runs while it is made may call
    /// this.
    static CApp& Instance();

    std::u16string GetVersion() const override;
    CAppSettings& GetSettings() override { return settings_; }
    CAppFactory& GetFactory() override { return factory_; }
    void WriteHostLog(std::u16string_view text) override;
    OS::ICriticalSection& GetGlobalLock() override { return OS::GetGlobalLock(); }
    OS::ICriticalSection& GetCritSection() override { return *section_; }
    std::uint8_t LookupCodeTable(char16_t character) override;
    bool HasCJKCharacters(std::u16string_view text) override;
    ISmartPtr<IRGBHelper> CreateColorTransformer(bool to_cmyk) override;

private:
    CApp();

    CAppSettings settings_;
    CAppFactory factory_;
    OS::ICriticalSection* section_;
};

} // namespace QV
