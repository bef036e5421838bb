// The document properties: the wrapper of the trailer, through which everything is reached that belongs to a document
// as a whole.
#pragma once

#include "pdf/core/document/CollectionHolder.h"
#include "pdf/core/document/DocCollections.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/core/document/DocViewing.h"
#include "pdf/core/document/RasterOptions.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/signatures/PendingSignature.h"
#include "platform/text/AutoText.h"

#include <functional>
#include <map>
#include <set>

namespace QV::XMP {
class CDocument;
}

namespace QV::PDF {

class IPDFAMessages;

enum class SaveKind : std::uint8_t { Full, Update };

/// All operations are declared here; each is defined in the folder that does its work. Reach it through
/// `IDOMService::GetDocProps`.
class CDocProps final : public CDocObjectT<IRefObject>,
                        public IDocProperties,
                        public IViewerOptions,
                        public IDocCollections,
                        public QV::Content::IAutoText {
public:
    CDocProps(IDictionary* trailer, CCommonDocProps& options) : CDocObjectT(trailer), options_(options) {}

    std::uint32_t GetKind() const override { return 0x1000; }

    // IDocProperties

    bool IsModified() const override { return options_.is_modified; }
    bool IsLinearized() const override { return options_.is_linearized; }
    std::uint32_t GetRevisionCount() const override { return options_.revision_count; }
    std::uint32_t GetSelectedRevision() const override { return options_.selected_revision; }
    CCommonDocProps& GetSaveOptions() override;
    IDocSecurity& GetSecurity() override;
    std::vector<ISmartPtr<ISignature>> GetSignatures() override;
    ISmartPtr<ISignature> AddSignature() override;
    std::u16string GetVersion() override;
    void SetVersion(std::u16string_view version) override;
    std::u16string GetFirstID() override { return GetID(0); }
    void SetFirstID(std::u16string_view digits) override { SetID(0, digits); }
    std::u16string GetSecondID() override { return GetID(1); }
    void SetSecondID(std::u16string_view digits) override { SetID(1, digits); }
    std::u16string GetExtensionBaseVersion(std::u16string_view prefix) override;
    std::int32_t GetExtensionLevel(std::u16string_view prefix) override;
    void SetExtension(std::u16string_view prefix, std::u16string_view base_version, std::int32_t level) override;
    std::uint32_t GetInfoCount() override;
    std::u16string GetInfoKey(std::uint32_t index) override;
    std::optional<std::u16string> GetInfoText(std::u16string_view key) override;
    void SetInfoText(std::u16string_view key, std::optional<std::u16string_view> value) override;
    qv_datetime GetCreationDate() override { return GetInfoDate("CreationDate"); }
    qv_datetime GetModDate() override { return GetInfoDate("ModDate"); }
    std::optional<std::u16string> GetMetadata() override;
    void SetMetadata(std::optional<std::u16string_view> packet) override;
    IViewerOptions& GetViewerOptions() override { return *this; }
    std::u16string GetBaseURI() override;
    void SetBaseURI(std::u16string_view address) override;
    std::uint32_t GetXFAState() override;
    ISmartPtr<IRawProps> GetPieceInfo(std::u16string_view application, bool create) override;
    ISmartPtr<IRawProps> GetLegal(bool create) override;
    ISmartPtr<ISignature> GetPermission(std::u16string_view name) override;
    void SetPermission(std::u16string_view name, const ISmartPtr<ISignature>& signature) override;
    ISmartPtr<ISignature> CreatePermission(std::u16string_view name) override;
    ISmartPtr<IAssociatedFiles> GetAssociatedFiles() override;
    ISmartPtr<IDest> GetOpenActionDest() override;
    ISmartPtr<IPDFAction> GetOpenAction() override;
    ISmartPtr<IPDFAction> SetOpenAction(std::uint32_t type) override;
    ISmartPtr<IPDFActions> GetDocumentActions(std::uint32_t trigger) override;
    ISmartPtr<IDocReqs> GetRequirements() override;
    ISmartPtr<IDocScripts> GetDocScripts() override;
    ISmartPtr<IFormFields> GetForm() override;
    ISmartPtr<IFormData> GetFormData() override;
    ISmartPtr<IDocParts> GetDocParts(bool create) override;

    // IViewerOptions

    PageLayout GetPageLayout() override;
    void SetPageLayout(PageLayout layout) override;
    std::uint32_t GetViewerPreferences() override;
    void SetViewerPreferences(std::uint32_t preferences) override;

    // IDocResources

    IRasterOptions& GetRasterOptions() override { return raster_options_; }
    bool GetImageDeduplication() const override { return shares_images_; }
    void SetImageDeduplication(bool is_on) override { shares_images_ = is_on; }
    ISmartPtr<IXOImage> CreateImageFromBitmap(const ISmartPtr<Graphics::IBitmapDataEx>& bitmap, ImageFilter compression,
                                              std::uint32_t quality, bool shared = true) override;
    ISmartPtr<IXOImage> CreateImageFromStream(const StreamPtr& file, bool shared = true) override;
    ISmartPtr<IXOForm> CreateFormFromImage(const ISmartPtr<IXOImage>& image) override;
    ISmartPtr<IXOForm> CreateForm(double width, double height) override;
    ISmartPtr<IXOForm> CreateFormFromImageFrame(const ISmartPtr<Graphics::IBitmapDataEx>& first, std::uint32_t frame,
                                                ImageFilter compression, std::uint32_t quality) override;
    ISmartPtr<IFontEx> CreateFontByFamily(std::u16string_view family, std::uint32_t weight, std::uint32_t slant,
                                          std::uint32_t stretch, bool composite) override;
    ISmartPtr<IFontEx> CreateFontFromStream(const StreamPtr& program, bool composite) override;
    bool EmbedFonts(bool all) override;
    bool EmbedAllFonts() override { return EmbedFonts(true); }
    bool TrimFonts() override;
    ISmartPtr<IXOForm> CreateFormFromTextBox(const ISmartPtr<XHTML::ITextBox>& text, double width, double height,
                                             std::uint32_t flags) override;
    ISmartPtr<IXOForm> CreateFormFromPage(const ISmartPtr<IBaseDocument>& document, std::uint32_t page) override;
    ISmartPtr<IXOForm> CreateFormFromInk(const ISmartPtr<Graphics::IInkImageEx>& ink) override;
    ISmartPtr<IXOForm> ImportInk(const StreamPtr& source) override;
    ISmartPtr<IXOForm> ImportEMF(const StreamPtr& source, std::int32_t resolution, std::uint32_t flags) override;
    ISmartPtr<IXOForm> ImportDXF(const StreamPtr& source, std::uint32_t options) override;
    ISmartPtr<IXOForm> ImportSVG(XML::Node* root, std::int32_t resolution, const qv_size& size, std::uint32_t options,
                                 ILoadProvider* loader) override;
    ISmartPtr<IXOForm> ImportSVGStream(const StreamPtr& source, std::int32_t resolution, const qv_size& size,
                                       std::uint32_t options, ILoadProvider* loader) override;
    ISmartPtr<IXOForm> ImportMathMLNode(XML::Node* formula) override;
    ISmartPtr<IXOForm> ImportMathMLXml(const StreamPtr& source) override;

    // IDocCollections

    IDictionary& GetCatalog() override;
    ISmartPtr<IPagesEx> GetPages() override;
    ISmartPtr<ILayersEx> GetLayers() override;
    ISmartPtr<IImages> GetImages(bool annotations) override;
    ISmartPtr<IFonts> GetFonts(bool annotations) override;
    ISmartPtr<IFileRef> CreateFileSpec() override;
    ISmartPtr<IFormFieldsEx> GetFormFields() override;
    ISmartPtr<INamedDestsEx> GetNamedDests() override;
    ISmartPtr<IOutlineItem> GetOutlines() override;
    ISmartPtr<ILabelsTreeEx> GetPageLabels() override;
    ISmartPtr<IEmbeddedFilesEx> GetEmbeddedFiles() override;
    ISmartPtr<IPortfolio> GetPortfolio(bool create) override;
    void RemovePortfolio() override;
    ISmartPtr<IArticles> GetArticles() override;
    IOptimizer& GetOptimizer() override;
    ISmartPtr<ILogicalStructure> GetLogicalStructure() override;
    ISmartPtr<QV::Content::IRichContentEx> GetScratchRichContent() override;

    bool ExpandAutoText(QV::Content::IAutoTextMacro& pattern) override;

    // For the library

    /// Brings the packet of metadata into line with what "Info" says, and with the document's claim to be PDF/A.
    void UpdateMetadata();
    /// Whether the packet says what it said in an earlier state of the file, or what a save would have made of that.
    bool HasMetadataOf(CDocProps& earlier);
    /// See `IDocumentEx::ConvertToPDFA`.
    void ConvertToPDFA(std::uint32_t level, IPDFAMessages* messages);
    /// Protected, and not opened yet.
    bool IsLocked() const;
    /// Looks at the page tree only as far as it must.
    bool HasPages();
    /// The page dictionaries in order.
    std::vector<IDictionary*> GetPageList();
    /// What text in form fields is written with where a field says nothing: fonts and other resources by name, and
    /// operators. Either may be null.
    struct SFormDefaults {
        IDictionary* resources = nullptr;
        IString* appearance = nullptr;
    };
    SFormDefaults GetFormDefaults();
    /// The form if somebody has opened it already: nothing is made, repaired or verified.
    IFormFieldsEx* FindFormFields();
    /// For what `GetLayers`, `GetOutlines` and `GetFormFields` give, before it gets its first entry: puts it into the
    /// catalog. Code 0x4008 when the document has another one by now.
    void PlaceCollection(const IDictionary& collection);
    /// The trailer's "Info", made when missing.
    IDictionary& GetInfo();
    /// Brings trailer and catalog up to date before a save. An update keeps the first file identifier.
    void PrepareSave(SaveKind kind);

    /// Signatures that the next save writes, one after the other: the first with the file, each further one in an
    /// update. A null in front means that the file itself is not signed.
    void AddPendingSignature(const ISmartPtr<IPendingSignature>& signature, bool separate_revision = false);
    const std::vector<ISmartPtr<IPendingSignature>>& GetPendingSignatures() const { return pending_signatures_; }
    void RemovePendingSignature(const ISignature& signature);
    /// Saves leave out what nobody has set up.
    bool HasNewSignatures() const { return has_new_signatures_; }
    void NoteNewSignature() { has_new_signatures_ = true; }
    void RemovePendingSignatures() { pending_signatures_.clear(); }
    /// After a save into a file that the document doesn't keep: the signatures have the results that they have there.
    void VerifySignatures(const StreamPtr& file);

private:
    void WriteBackCollections();
    void WriteProducer();
    bool HasSignaturesInFile();
    std::u16string GetID(std::uint32_t index);
    void SetID(std::uint32_t index, std::u16string_view digits);
    void RenewIdentifier(SaveKind kind);
    void DecidePDFALevel();
    ISmartPtr<XMP::CDocument> MakeUpdatedPacket();
    void CheckUnlocked() const;
    IDictionary* FindInfo();
    qv_datetime GetInfoDate(std::string_view key);
    void PrepareEncryption();

    CCommonDocProps& options_;
    IDictionary* catalog_ = nullptr;
    /// What the host took out of "Info" has to leave the packet of metadata as well.
    std::set<std::u16string, std::less<>> removed_info_;
    CCollectionHolder layers_{"OCProperties"};
    CCollectionHolder outlines_{"Outlines"};
    CCollectionHolder form_{"AcroForm"};
    CRasterOptions raster_options_;
    bool shares_images_ = false;
    /// What it was when it was made: one that was changed since is no copy any more.
    struct SSharedImage {
        IStreamObject* stream;
        std::uint64_t change_stamp;
    };
    /// By the digest of what they were made from.
    std::map<std::string, SSharedImage> shared_images_;
    /// The one with this digest, or a new one that `fill` makes. An empty digest shares nothing.
    ISmartPtr<IXOImage> ShareImage(const std::string& digest, const std::function<void(IXOImage&)>& fill);
    std::vector<ISmartPtr<IPendingSignature>> pending_signatures_;
    bool has_new_signatures_ = false;
};

/// The dictionary under a key; when missing, a new one is stored there, with a "Type" if one is given.
IDictionary& EnsureDictionary(IDictionary& dictionary, std::string_view key, bool indirect, std::string_view type = {});
IArray& EnsureArray(IDictionary& dictionary, std::string_view key);

} // namespace QV::PDF
