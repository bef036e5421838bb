// An XPS package.
#pragma once

#include "platform/Kinds.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/DocumentTexts.h"
#include "platform/documents/MappedPages.h"
#include "xps/Documents.h"
#include "xps/package/CoreProperties.h"
#include "xps/package/Resources.h"
#include "xps/pages/LeftoverParts.h"
#include "xps/pages/PageNumbers.h"

namespace QV::XPS {

// Ties one archive of parts to what hosts see of it: documents, shared resources, properties,
// signatures and notes, with the objects behind them owned by the package. Calls from a host
// either go straight to such an object or, for the sequence, through GetDocuments, since that
// object is made on demand. Other classes of the library use a second group of public methods,
// which give them concrete types instead of interfaces. What is handed out hangs on the loaded
// archive, so a reference is good only until the next load or reset.
class CAnnots;
class CPackageParts;
class CSignatures;

class CPackage final : public CBaseEventDocument<IPackageEx>, public IPageMap, public IHasDocumentTexts {
public:
    CPackage();
    // Defined out of line because CAnnots, CPackageParts and CSignatures are only declared here,
    // and a unique_ptr can delete only a complete type. A defaulted destructor in this header
    // would not compile for those who include it.
    ~CPackage() override;

    // IBaseDocument

    std::uint32_t GetKind() const override { return KindXPSPackage; }
    /// That of its document, when only one has pages.
    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override;
    ISmartPtr<ISearchProvider> CreateSearchProvider() override;
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override;
    void Reset() override;
    // Either reason is enough. Both pointers are followed without a check, so they have to be set
    // whenever somebody can ask.
    bool IsAbridged() const override { return resources_->IsAbridged() || parts_->HasRefusedTexts(); }

    // IPackageEx

    std::u16string GetPathText() const override { return path_; }
    bool IsModified() const override;
    bool IsEmpty() const override;
    void Load(const ISmartPtr<ISequentialStream>& stream) override;
    void LoadFile(std::u16string_view path) override;
    std::uint64_t Save(const ISmartPtr<ISequentialStream>& stream) override;
    void SaveFile(std::u16string_view path) override;
    Format GetFormat() override;
    void ConvertFormat(Format format) override;
    // Asking for the sequence is what creates it, so this can fail for an archive that holds no
    // such pages, though loading it succeeded.
    IDocumentsEx& GetDocumentSequence() override { return GetDocuments(); }
    IResourcesEx& GetResources() override { return *resources_; }
    ICoreProperties* GetCoreProperties() override;
    void ResetCoreProperties(bool remove_only) override;
    ISignatures& GetSignatures() override;
    IAnnots& GetAnnotations() override;
    ISmartPtr<IImageEx> GetThumbnail() override;
    void SetThumbnail(std::uint32_t width, std::uint32_t height) override;
    ISmartPtr<Graphics::IBitmapDataEx> RenderDocuments(const CColorValue& background, std::uint32_t resolution,
                                                       std::uint32_t flags, std::uint32_t first,
                                                       std::int32_t last) override;
    std::uint32_t GetPageCount() override;
    std::uint32_t GetPackagePageIndex(const IDocumentEx& document, std::uint32_t page) override;
    // The reverse of GetPackagePageIndex, with `page` used both ways: with documents of 3 and 4
    // pages, counted from 0, page 5 comes back as page 2 of the second document.
    ISmartPtr<IDocumentEx> GetDocumentOfPage(std::uint32_t& page) override;
    SLinkTarget ResolveLinkUri(std::u16string_view uri, std::string_view folder, IDocumentEx* own) override;
    std::u16string MakeLinkUri(std::u16string_view name, IDocumentEx& document, std::string_view folder) override;
    std::u16string MakePageUri(std::uint32_t page, std::string_view folder) override;
    OPC::Package& GetOPCPackage() override { return *parts_; }

    // IPageMap

    SSourcePage GetSourcePage(std::uint32_t page) override;
    std::optional<std::uint32_t> FindPage(const IBaseDocument& document, std::uint32_t page,
                                          std::uint32_t from) override;
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) override;

    std::u16string GetDocumentText(DocumentText text) override;

    // For those who stand in the library.

    CDocuments& GetDocuments();
    CAnnots& GetNotes();
    /// Before pages go or get other numbers: notes and links name them by these.
    void KeepPageNumbers();
    // The same object as from GetResources, by its concrete type.
    CResources& GetOwnResources() { return *resources_; }
    /// For the objects of pages.
    CPackageParts& GetObjectParts();
    CLeftoverParts& GetLeftoverParts() { return *leftover_parts_; }
    /// For those who read parts themselves: edits of objects become markup.
    void CommitPages();

private:
    // Takes ownership, so the caller moves the archive in and keeps nothing.
    void Replace(std::unique_ptr<OPC::Package> parts);
    void LoadParts(const StreamPtr& stream);
    void SaveParts(StreamPtr stream);
    void OpenSequence();
    /// Code 0x4008 without pages.
    void RequirePages();

    std::u16string path_;
    // Declared ahead of the objects that are built on it: members go in reverse order, so the
    // archive is destroyed after them.
    std::unique_ptr<OPC::Package> parts_;
    std::unique_ptr<CResources> resources_;
    std::unique_ptr<CLeftoverParts> leftover_parts_;
    /// Null until somebody asks for it.
    std::unique_ptr<CDocuments> documents_;
    std::unique_ptr<CCoreProps> properties_;
    std::unique_ptr<CSignatures> signatures_;
    std::unique_ptr<CAnnots> notes_;
    // Gets the package while that is still being constructed: the members below don't exist yet
    // and the constructor's body hasn't run, so it may keep the reference but not call through it
    // at that point.
    CPageNumbers page_numbers_{*this};
    std::unique_ptr<CPackageParts> object_parts_;
    Format format_ = Format::XPS;
    bool is_opening_ = false;
    /// From a file, which says where its sequence is.
    bool is_loaded_ = false;
};

} // namespace QV::XPS
