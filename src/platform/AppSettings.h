// The settings of the process. There is no settings file: hosts set what differs from the defaults.
#pragma once

#include "base/FontChoice.h"
#include "platform/streams/Stream.h"

#include <string_view>

namespace QV {

class ITrustedIdentities;

class IFontFile;

/// Two lower-case letters as one number: "en" is 0x656E.
using LanguageCode = std::uint32_t;

class IAppSettings {
public:
    /// The folder of the resource packs; at first that of the library. An empty text means the current folder.
    /// Code 0x4008 for a null pointer.
    virtual void SetPathSetting(std::u16string_view folder) = 0;
    void SetPathSetting(const char16_t* folder) { SetPathSetting(View(folder)); }
    virtual std::u16string GetPathSetting() const = 0;

    /// How much memory pictures may take before their pixels go to a temporary file; 0 to 1024, at first 32.
    virtual std::uint32_t GetMemoryClusterFactor() const = 0;
    virtual void SetMemoryClusterFactor(std::uint32_t factor) = 0;
    virtual bool GetTempFilesEnabled() const = 0;
    virtual void SetTempFilesEnabled(bool enabled) = 0;

    /// Colours by their profiles instead of the simple formulas; on at first.
    virtual bool GetOptionFlag() const = 0;
    virtual void SetOptionFlag(bool colour_management) = 0;
    // Drawing defaults that every new bitmap context takes over.

    /// A font option that hosts keep here; nothing is drawn by it.
    virtual std::uint32_t GetOptionValue1() const = 0;
    virtual void SetOptionValue1(std::uint32_t value) = 0;
    /// The filter by which pictures are scaled.
    virtual std::uint32_t GetOptionValue2() const = 0;
    virtual void SetOptionValue2(std::uint32_t value) = 0;
    /// The colour of outlines.
    virtual std::uint32_t GetOptionRef() const = 0;
    virtual void SetOptionRef(std::uint32_t value) = 0;

    /// Minutes that are added to universal time, when dates are shown and written; at first those of the machine.
    virtual std::int32_t GetTimeZoneOffset() const = 0;
    virtual void SetTimeZoneOffset(std::int32_t minutes) = 0;

    /// The family and the style of the font with this PostScript name; false for one that isn't on this machine.
    virtual bool FindFontInfo(std::u16string_view name, SFontChoice& face) = 0;
    /// The PostScript name of a face; empty for an unknown one.
    virtual std::u16string FindFontByFamily(const SFontChoice& face) = 0;
    /// From now on `name` means the nearest style of a family that is installed or a font of the host; code 0x4007 when
    /// it is neither.
    virtual void AddSystemFontSubstitution(std::u16string_view name, const SFontChoice& face) = 0;
    /// Adds a font of the host's own, under its full name when `key` is empty. The data are copied. Code 0x4005 when
    /// they are no font.
    virtual void AddCustomFontSubstitution(std::u16string_view key, const StreamPtr& font) = 0;
    /// A copy of such a font's data; null for an unknown one.
    virtual StreamPtr OpenCustomFontStream(const SFontChoice& face) = 0;
    virtual ISmartPtr<IFontFile> OpenCustomFont(const SFontChoice& face, bool lookup_by_code) = 0;

    /// A text that the library only keeps. Code 0x4008 for a null pointer.
    virtual std::u16string GetNameSetting() const = 0;
    virtual void SetNameSetting(std::u16string_view name) = 0;
    void SetNameSetting(const char16_t* name) { SetNameSetting(View(name)); }

    virtual LanguageCode GetLanguage() const = 0;
    /// One of 37 European and East Asian languages; code 0x4008 for others.
    virtual void SetLanguage(LanguageCode language) = 0;

    /// See `codecs/cryptography/TrustedIdentities.h`.
    virtual ITrustedIdentities& GetTrustedIdentities() = 0;

    /// Bytes that one stream of a PDF file may unpack to while a document is shown or worked on; at first 256 MB. Small
    /// files can hold gigabytes of nothing. Pictures get what their size asks for, and a host that asks for the data of
    /// one stream 2 GB at least.
    virtual std::uint64_t GetStreamLimit() const = 0;
    virtual void SetStreamLimit(std::uint64_t bytes) = 0;

    /// Reads the names of fonts. A host that wants to depend on this machine as little as possible leaves out those
    /// that only the list of installed fonts knows: then the published families are left, with what stands in for them.
    /// Later calls change nothing, nor does one behind the first look-up that needed the list.
    virtual void InitFontTable(bool skip_installed_fonts) = 0;

    // The XML namespaces that new navigator packages name, in their description and in their tables of strings. They
    // name none where the text is empty, as it is at first.

    virtual std::u16string GetNavigatorNamespace() const = 0;
    virtual void SetNavigatorNamespace(std::u16string_view address) = 0;
    virtual std::u16string GetNavigatorStringsNamespace() const = 0;
    virtual void SetNavigatorStringsNamespace(std::u16string_view address) = 0;

protected:
    ~IAppSettings() = default;

private:
    /// A view made of a null pointer would read through it.
    static std::u16string_view View(const char16_t* text)
    {
        return text ? std::u16string_view(text) : std::u16string_view();
    }
};

} // namespace QV
