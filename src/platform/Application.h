// What a host gets from the library: one exported function, and the object that it returns.
#pragma once

#include "platform/AppFactory.h"
#include "platform/AppSettings.h"
#include "platform/CritSection.h"
#include "platform/RGBHelper.h"
#include "platform/TextMeasurer.h"

namespace QV {

/// The process-wide object on which everything hangs. It lives until the process ends and is never released.
///
/// Texts are UTF-16. Whatever fails throws `QV::CException`. Objects belong to one thread at a time.
class IApplication {
public:
    /// Four numbers with points between.
    virtual std::u16string GetVersion() const = 0;
    virtual IAppSettings& GetSettings() = 0;
    virtual IAppFactory& GetFactory() = 0;
    /// Writes a line of the host's own into the library's log.
    virtual void WriteHostLog(std::u16string_view text) = 0;
    /// Held while the library works on what all threads share.
    virtual OS::ICriticalSection& GetGlobalLock() = 0;
    /// For the host's own use.
    virtual OS::ICriticalSection& GetCritSection() = 0;
    /// Makes the periodic calls that are due. Only for hosts without GLib's main loop, which GTK and most Qt programs
    /// run.
    virtual void PumpEvents() = 0;
    /// The byte of WinAnsiEncoding for a character, 0 when it has none.
    virtual std::uint8_t LookupCodeTable(char16_t character) = 0;
    virtual bool HasCJKCharacters(std::u16string_view text) = 0;
    /// From CMYK to RGB, or back, with the profiles that the settings ask for.
    virtual ISmartPtr<IRGBHelper> CreateColorTransformer(bool to_cmyk) = 0;
    /// A picture over rows that a stream holds, or will hold. Code 0x4007 unless it is an `IStream`.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap(std::uint32_t width, std::uint32_t height,
                                                            Graphics::PixelFormat format,
                                                            const ISmartPtr<ISequentialStream>& rows) = 0;
    virtual ISmartPtr<Graphics::ITextMeasurer> CreateTextMeasurer() = 0;

protected:
    ~IApplication() = default;
};

} // namespace QV

/// Returns the same object on every call and every thread.
extern "C" QV::IApplication* EntryPoint();
