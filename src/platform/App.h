// The application object with its settings and its factory, as the library itself sees them.
//
// All operations are declared here. Each is defined in the folder that does its work.
#pragma once

#include "platform/Application.h"

#include <memory>
#include <optional>

namespace QV {

class CCMap;
class CSharedFace;
class CUMap;
class IStorage;
struct SFontStream;
namespace Encoders {
class CColorProfile;
}

/// The files beside the library.
namespace ResourcePack {
/// Profiles, standard fonts, icons.
constexpr std::u16string_view Main = u"pdf-velantro.pds";
/// Character maps for East Asian text.
constexpr std::u16string_view CJK = u"pdf-velantro-cjk.pds";
/// Stamps, which bear words.
constexpr std::u16string_view German = u"pdf-velantro-de.pds";
constexpr std::u16string_view English = u"pdf-velantro-en.pds";
} // namespace ResourcePack

class CAppSettings final : public IAppSettings {
public:
    CAppSettings();

    void SetPathSetting(std::u16string_view folder) override { folder_ = RequireText(folder); }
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
    std::int32_t GetTimeZoneOffset() const override;
    void SetTimeZoneOffset(std::int32_t minutes) override { time_zone_offset_ = minutes; }
    bool FindFontInfo(std::u16string_view name, SFontChoice& face) override;
    std::u16string FindFontByFamily(const SFontChoice& face) override;
    void AddSystemFontSubstitution(std::u16string_view name, const SFontChoice& face) override;
    void AddCustomFontSubstitution(std::u16string_view key, const StreamPtr& font) override;
    StreamPtr OpenCustomFontStream(const SFontChoice& face) override;
    ISmartPtr<IFontFile> OpenCustomFont(const SFontChoice& face, bool lookup_by_code) override;
    std::u16string GetNameSetting() const override { return name_; }
    void SetNameSetting(std::u16string_view name) override { name_ = RequireText(name); }
    LanguageCode GetLanguage() const override { return language_; }
    void SetLanguage(LanguageCode language) override;
    ITrustedIdentities& GetTrustedIdentities() override;
    std::uint64_t GetStreamLimit() const override { return stream_limit_; }
    void SetStreamLimit(std::uint64_t bytes) override { stream_limit_ = bytes; }
    void InitFontTable(bool skip_installed_fonts) override;
    std::u16string GetNavigatorNamespace() const override { return navigator_namespaces_[0]; }
    void SetNavigatorNamespace(std::u16string_view address) override { navigator_namespaces_[0] = address; }
    std::u16string GetNavigatorStringsNamespace() const override { return navigator_namespaces_[1]; }
    void SetNavigatorStringsNamespace(std::u16string_view address) override { navigator_namespaces_[1] = address; }

private:
    static std::u16string RequireText(std::u16string_view text)
    {
        if (!text.data()) ThrowError(Error::InvalidUse);
        return std::u16string(text);
    }

    LanguageCode language_ = 'e' << 8 | 'n';
    /// That of the machine until a host sets one.
    std::optional<std::int32_t> time_zone_offset_;
    bool colour_management_ = true;
    std::uint32_t drawing_defaults_[3] = {1, 4, 2};
    std::uint64_t stream_limit_ = 256 << 20;
    std::u16string folder_;
    std::u16string name_;
    std::u16string navigator_namespaces_[2];
};

class CAppFactory final : public IAppFactory {
public:
    StreamPtr CreateMemoryStream() override;
    StreamPtr OpenFileForReading(std::u16string_view path) override;
    StreamPtr CreateFileForWriting(std::u16string_view path) override;
    ISmartPtr<IComStream> CreateComStream(const StreamPtr& stream) override;
    ISmartPtr<PDF::IDocumentEx> CreatePDFDocument() override;
    Graphics::RegionPtr CreateRegion() override;
    ISmartPtr<Graphics::IDrawingContextEx> CreateDrawingContext(Graphics::ContextKind kind) override;
    ISmartPtr<Graphics::IBitmapDataEx> CreateStreamBitmap(std::uint32_t width, std::uint32_t height,
                                                          Graphics::PixelFormat format, const void* pixels) override;
    ISmartPtr<Graphics::IBitmapDataEx> CreateWICObject(const StreamPtr& file) override;
    ISmartPtr<Graphics::IBitmapDataEx> CreateWICObjectEx(Graphics::IBitmapDataEx& picture) override;
    ISmartPtr<Graphics::IInkImageEx> CreateInkImage(const StreamPtr& data) override;
    ISmartPtr<ITextDocument> CreateTextDocument() override;
    ISmartPtr<XHTML::IRichTextDocumentEx> CreateRichTextDocument() override;
    ISmartPtr<IImageDocument> CreateImageDocument() override;
    ISmartPtr<XPS::IPackageEx> CreateXPSPackage() override;
    ISmartPtr<OOXML::IPackage> CreateOOXMLPackage() override;
    ISmartPtr<OCF::IPackage> CreateEPUBPackage() override;
    ISmartPtr<PALM::IPackage> CreateMOBIPackage() override;
    ISmartPtr<FB::IPackage> CreateFB2Package() override;
    ISmartPtr<ZIP::IPackage> CreateZipArchive() override;
    ISmartPtr<IFragmentDocument> CreateFragmentDocument() override;
    ISmartPtr<ICompositeDocument> CreateCompositeDocument() override;
    ISmartPtr<IAcquisitionDocument> CreateAcquisitionDocument() override;
    ISmartPtr<Layout::IDocument> CreateLayoutDocument() override;
    ISmartPtr<ZUGFeRD::IInvoiceDocument> CreateInvoiceDocument() override;
    ISmartPtr<ZUGFeRD::IInvoiceStream> CreateInvoiceStream() override;
    ISmartPtr<XHTML::ITextBox> CreateXHTMLTextBox() override;
    ISmartPtr<NAV::INavPackage> CreateNavPackage() override;
    ISmartPtr<XMP::IDocument> CreateXMPDocument() override;
    ISmartPtr<Barcode::IBarcode> CreateBarcode(std::uint32_t kind) override;
    ISmartPtr<Viewer::IViewer> CreateViewer() override;
    ISmartPtr<Viewer::IWinViewer> CreateViewerWindow(const qv_rect& place, std::uintptr_t parent,
                                                     std::uint32_t style) override;
    Media::IMedia* GetMediaService() override;
    Media3D::I3D* GetMedia3DService() override;
    Graphics::IColor& GetColorService() override { return Graphics::GetColorService(); }
    Graphics::IMatrix& GetMatrixService() override { return Graphics::GetMatrixService(); }
    ISmartPtr<ICryptoCert> CreateCryptoCert() override;
    ISmartPtr<ICryptoKey> CreateCryptoKey() override;
    std::vector<ISmartPtr<ICryptoCert>> ListUserCertificates() override;
    void ReplaceFile(std::u16string_view path, const std::function<void(const StreamPtr& file)>& write) override;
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
    void PumpEvents() override;
    std::uint8_t LookupCodeTable(char16_t character) override;
    bool HasCJKCharacters(std::u16string_view text) override;
    ISmartPtr<IRGBHelper> CreateColorTransformer(bool to_cmyk, const StreamPtr& rgb = nullptr,
                                                 const StreamPtr& cmyk = nullptr) override;
    ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap(std::uint32_t width, std::uint32_t height,
                                                    Graphics::PixelFormat format,
                                                    const ISmartPtr<ISequentialStream>& rows) override;
    ISmartPtr<Graphics::ITextMeasurer> CreateTextMeasurer() override;
    ISmartPtr<XML::Document> CreateXmlDocument() override;
    ISmartPtr<IPrintProvider> CreatePrintProvider(const ISmartPtr<Viewer::IDocumentProvider>& document,
                                                  const SPrintTarget& target) override;
    void FreeCertificateContext(OS::IStoredCertificate* context) override;
    ISmartPtr<Viewer::ITouchSupport> CreateTouchSupport() override;
    ISmartPtr<XHTML::IRichTextEx> CreateRichText() override;

    // The resource packs: read-only storages in the folder that the settings name. Each is opened when somebody asks
    // for something in it. One that isn't there then is missing until the process ends.

    /// Null when there is no such pack. Hold the global lock while you use it.
    IStorage* LoadStorage(std::u16string_view pack);
    bool IsStorageMissing(std::u16string_view pack) override;
    StreamPtr OpenStorageStream(std::u16string_view pack, std::u16string_view entry) override;
    StreamPtr OpenMainStorageStream(std::u16string_view entry) override;
    /// 1 RGB of the present version, 2 RGB as old programs read it, 3 CMYK; null for other kinds, and without a pack.
    ISmartPtr<Encoders::CColorProfile> GetDefaultIccProfile(std::uint32_t kind);

    // The one look-up of fonts that a document doesn't carry. A face that was found can be opened. Answers are
    // remembered until a font or a substitution is added.

    /// The face that is nearest to the one asked for: among the fonts of the machine, then those of the host, then
    /// Arial. With a text it is the first of them that shows all of it, or a font for its script; if none does, the one
    /// that shows most. `face` tells what was found. Null only where there are no fonts at all.
    static ISmartPtr<CSharedFace> FindFace(SFontChoice& face, std::u16string_view text = {});
    bool GetFontSubstitution(SFontChoice& face) override;
    std::optional<SFontChoice> FindFont(std::u16string_view name, bool custom, bool refuse_installed = false) override;
    std::optional<SFontChoice> FindCustomFont(std::u16string_view name, bool arial_fallback,
                                              bool* is_custom = nullptr) override;
    std::uint32_t FindFontWithArialFallback(SFontChoice& face, std::uint32_t methods) override;
    std::u16string FindFontByFamily(const SFontChoice& face) override { return settings_.FindFontByFamily(face); }
    bool FindFontWithFallback(SFontChoice& face, std::u16string_view text) override;
    bool HasAllGlyphs(const IFontFile& font, std::u16string_view text) override;
    SFontStream GetSystemFontStream(const SFontChoice& face) override;
    SFontStream GetSystemFontStreamEx(std::span<const std::uint8_t, 10> panose) override;
    StreamPtr GetCustomFontStream(const SFontChoice& face) override { return settings_.OpenCustomFontStream(face); }
    ISmartPtr<IFontFile> CreateTrueTypeFont(const SFontChoice& face, bool lookup_by_code) override;
    ISmartPtr<IFontFile> GetCustomFontStreamEx(const SFontChoice& face, bool lookup_by_code) override;
    void ReleasePictures(std::uint64_t bytes_to_keep) override;

    /// The predefined maps of composite fonts, read once; null when there is none of that name.
    ISmartPtr<CCMap> GetCMap(std::string_view name);
    ISmartPtr<CUMap> GetUMap(std::string_view name);
    bool HasCJKStorage() override;
    StreamPtr GetStdFontStream(std::u16string_view name) override;

private:
    CApp();

    CAppSettings settings_;
    CAppFactory factory_;
    OS::ICriticalSection* section_;
};

} // namespace QV
