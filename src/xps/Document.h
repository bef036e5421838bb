// One document of a package: a list of pages, each a part of its own.
#pragma once

#include "platform/Kinds.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/DocumentTexts.h"
#include "xps/DocumentEx.h"
#include "xps/pages/DocStructure.h"
#include "xps/pages/NamedDests.h"
#include "xps/signatures/SignatureSpots.h"

#include <list>

namespace QV::XPS {

class CPackage;
class CPageCloner;

class CDocument final : public CBaseEventDocument<IDocumentEx>, public IHasDocumentTexts {
public:
    CDocument(CPackage& package, const ISmartPtr<OPC::XmlPart>& part);
    ~CDocument() override;

    // IBaseDocument

    std::uint32_t GetKind() const override { return KindXPSDocument; }
    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override;
    ISmartPtr<ISearchProvider> CreateSearchProvider() override;
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override;
    /// Removes all pages.
    void Reset() override;

    // IDocumentEx

    IPackageEx& GetPackage() const override;
    const std::string& GetPartName() const override { return part_->GetName(); }
    std::uint32_t GetPageCount() const override { return std::uint32_t(pages_.size()); }
    ISmartPtr<IPageEx> GetPage(std::uint32_t index) override;
    std::int32_t GetPageIndex(const IPageEx& page) const override;
    ISmartPtr<IPageEx> AppendPage() override { return InsertNewPage(GetPageCount()); }
    ISmartPtr<IPageEx> InsertNewPage(std::uint32_t index) override;
    void MovePage(std::uint32_t from, std::uint32_t to) override;
    void RemovePage(std::uint32_t index) override;
    ISmartPtr<Graphics::IBitmapDataEx> RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                   std::uint32_t flags, std::uint32_t first,
                                                   std::int32_t last) override;
    void SetPageCacheLimit(std::uint32_t count) override;
    void UnloadPages() override;
    ISmartPtr<IPageEx> ImportPage(IPageEx& source, std::uint32_t index) override;
    void BeginCombine(IBaseDocument& source, std::uint32_t options) override;
    void CombinePage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override;
    void CombinePages(std::uint32_t target_index, std::uint32_t annotation_mask, ICombineProgress* progress) override;
    void EndCombine() override;
    ISignatureSpots& GetSignatureSpots() override { return GetSpots(); }
    INamedDestsEx& GetNamedDestinations() override { return GetNames(); }
    IDocStructureEx* GetDocStructure(bool create) override { return GetStructure(create); }

    /// Those of the package.
    std::u16string GetDocumentText(DocumentText text) override;

    // For those who stand in the library.

    CPackage& GetOwner() const;
    CResources& GetResources() const;
    /// The host's sink on this document hears its events, or else that of the package.
    IBaseDocEvents& GetEvents();
    const ISmartPtr<OPC::XmlPart>& GetPart() const { return part_; }
    CNamedDests& GetNames();
    CSignatureSpots& GetSpots();
    /// Null when there is none, unless it is to be created. Code 0x4005 for one that is missing or empty.
    CDocStructure* GetStructure(bool create);
    /// Null also for one that can't be read.
    CDocStructure* FindStructure();
    const ISmartPtr<CPage>& GetOwnPage(std::uint32_t index) const;
    bool HasPagePart(std::string_view part_name) const;
    /// The element that stands for a page in the list.
    XML::Node& GetPageContentNode(std::uint32_t index) const;
    /// One for all who copy pages here at the same time: links may lead from what one copies to what another does.
    std::shared_ptr<CPageCloner> ShareCloner(std::uint32_t options);
    /// For a new part.
    std::string MakePageName();
    /// Makes a page of a part that is there.
    ISmartPtr<CPage> InsertReference(const std::string& part_name, std::uint32_t index);
    /// The page was used: the one used longest ago may have to go.
    void TouchPage(CPage& page);
    /// Code 0x4005 when a page is missing, and nothing has changed.
    void CheckPages() const;
    void ConvertFormat(Format format);
    /// The package is gone, or the document was removed from it.
    void Detach();

private:
    struct SEntry {
        ISmartPtr<CPage> page;
        XML::Node* reference;
    };

    XML::Node& GetRoot() const { return *part_->GetXmlDocument()->GetRoot(); }
    /// Of a page that isn't listed any more.
    void RemoveEntry(const SEntry& entry);

    CPackage* package_;
    ISmartPtr<OPC::XmlPart> part_;
    std::vector<SEntry> pages_;
    /// Those whose markup is in memory, the latest one last.
    std::list<CPage*> used_pages_;
    // Null until somebody asks for them.
    std::unique_ptr<CNamedDests> names_;
    std::unique_ptr<CDocStructure> structure_;
    std::unique_ptr<CSignatureSpots> spots_;
    ISmartPtr<ICombiner> combiner_;
    std::weak_ptr<CPageCloner> cloner_;
    std::uint32_t cache_limit_ = 10;
};

} // namespace QV::XPS
