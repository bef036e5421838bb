// What a host gets from the library: one exported function, and the object that it returns.
#pragma once

#include "platform/AppFactory.h"
#include "platform/AppSettings.h"
#include "platform/CritSection.h"
#include "platform/graphics/RGBHelper.h"
#include "platform/text/TextMeasurer.h"

#include <optional>
#include <span>

namespace QV {

class IPrintProvider;
struct SFontStream;
struct SPrintTarget;
namespace OS {
class IStoredCertificate;
}
namespace Viewer {
class IDocumentProvider;
class ITouchSupport;
} // namespace Viewer
namespace XML {
class Document;
}

/// How `IApplication::FindFontWithArialFallback` may find a font, and how it did.
namespace FontMethod {
constexpr std::uint32_t System = 1;
constexpr std::uint32_t Custom = 2;
constexpr std::uint32_t Arial = 4;
} // namespace FontMethod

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
    /// From CMYK to RGB, or back. The streams are ICC profiles of the host's own; one that is missing is replaced by
    /// that of the resource packs. Code 0x4005 for what is no profile of its kind. Where the settings don't want
    /// profiles, those of the host don't count either.
    virtual ISmartPtr<IRGBHelper> CreateColorTransformer(bool to_cmyk, const StreamPtr& rgb = nullptr,
                                                         const StreamPtr& cmyk = nullptr) = 0;
    /// A picture over rows that a stream holds, or will hold. Code 0x4007 unless it is an `IStream`.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap(std::uint32_t width, std::uint32_t height,
                                                            Graphics::PixelFormat format,
                                                            const ISmartPtr<ISequentialStream>& rows) = 0;
    virtual ISmartPtr<Graphics::ITextMeasurer> CreateTextMeasurer() = 0;
    /// An empty one, see `platform/xml/XmlDocument.h`.
    virtual ISmartPtr<XML::Document> CreateXmlDocument() = 0;
    /// Prints what a viewer shows; null for nothing.
    virtual ISmartPtr<IPrintProvider> CreatePrintProvider(const ISmartPtr<Viewer::IDocumentProvider>& document,
                                                          const SPrintTarget& target) = 0;
    /// For hosts that detach such a record from its pointer. Ignores null.
    virtual void FreeCertificateContext(OS::IStoredCertificate* context) = 0;

    /// Turns gestures on a host's own window into zooming, moving and turning; see `viewer/window/TouchSupport.h`.
    virtual ISmartPtr<Viewer::ITouchSupport> CreateTouchSupport() = 0;
    /// An empty one, see `platform/text/RichText.h`.
    virtual ISmartPtr<XHTML::IRichTextEx> CreateRichText() = 0;

    // The files beside the library, and what is in them; see `ResourcePack` for their names.

    /// Whether a pack was looked for and could not be opened.
    virtual bool IsStorageMissing(std::u16string_view pack) = 0;
    /// Null when there is no such pack or no such entry.
    virtual StreamPtr OpenStorageStream(std::u16string_view pack, std::u16string_view entry) = 0;
    /// An entry of the main pack, unpacked once for all who ask. Read-only. Null also when the pack is damaged.
    virtual StreamPtr OpenMainStorageStream(std::u16string_view entry) = 0;
    /// Whether the maps for East Asian text are there.
    virtual bool HasCJKStorage() = 0;
    /// The Type 1 program of a standard font, such as "Helvetica-Bold"; "Serif" and "Sans" stand in for all others.
    /// Null when there is none.
    virtual StreamPtr GetStdFontStream(std::u16string_view name) = 0;

    // What stands in for fonts that a document names but doesn't carry. Programs and files are those of
    // `platform/text/FontFile.h`.

    /// Replaces a family that is sold under another name; false when nothing replaces it.
    virtual bool GetFontSubstitution(SFontChoice& face) = 0;
    /// The face that a PostScript name stands for, among the fonts of the machine or those of the host.
    virtual std::optional<SFontChoice> FindFont(std::u16string_view name, bool custom,
                                                bool refuse_installed = false) = 0;
    /// The same among both; with `arial_fallback` there is always an answer.
    virtual std::optional<SFontChoice> FindCustomFont(std::u16string_view name, bool arial_fallback,
                                                      bool* is_custom = nullptr) = 0;
    /// Gives a face the nearest style that there is, by the given ways in their order; 0 when none of them knows it.
    virtual std::uint32_t FindFontWithArialFallback(SFontChoice& face, std::uint32_t methods) = 0;
    /// The PostScript name of a face; empty for an unknown one.
    virtual std::u16string FindFontByFamily(const SFontChoice& face) = 0;
    /// The font that shows most of a text, the given one first. False when no font shows any of it. Without a text a
    /// family stays as it is, and none becomes Arial.
    virtual bool FindFontWithFallback(SFontChoice& face, std::u16string_view text) = 0;
    virtual bool HasAllGlyphs(const IFontFile& font, std::u16string_view text) = 0;
    /// The file of an installed font; an empty stream when there is none.
    virtual SFontStream GetSystemFontStream(const SFontChoice& face) = 0;
    /// That of the installed font which comes nearest to ten numbers of a PANOSE classification.
    virtual SFontStream GetSystemFontStreamEx(std::span<const std::uint8_t, 10> panose) = 0;
    /// A copy of the data of a font that the host has added; null for an unknown one.
    virtual StreamPtr GetCustomFontStream(const SFontChoice& face) = 0;
    /// Shared by all who ask on one thread; null when there is no such family.
    virtual ISmartPtr<IFontFile> CreateTrueTypeFont(const SFontChoice& face, bool lookup_by_code) = 0;
    virtual ISmartPtr<IFontFile> GetCustomFontStreamEx(const SFontChoice& face, bool lookup_by_code) = 0;

    /// Decoded pictures are kept to be drawn again. This lets go of those that were drawn longest ago, until the others
    /// take at most so many bytes: for programs that don't come back to a page.
    virtual void ReleasePictures(std::uint64_t bytes_to_keep) = 0;

protected:
    ~IApplication() = default;
};

} // namespace QV

/// Returns the same object on every call and every thread.
extern "C" QV::IApplication* EntryPoint();
