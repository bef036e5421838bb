// One document of a package as hosts hold it.
#pragma once

#include "platform/documents/Combiner.h"
#include "xps/PackageEx.h"

namespace QV::XPS {

class IDocStructureEx;
class INamedDestsEx;
class IPageEx;
class ISignatureSpots;

/// Pages that aren't there are code 0x4003.
class IDocumentEx : public IBaseDocument {
public:
    virtual IPackageEx& GetPackage() const = 0;
    /// Of the part that lists the pages.
    virtual const std::string& GetPartName() const = 0;

    virtual std::uint32_t GetPageCount() const = 0;
    virtual ISmartPtr<IPageEx> GetPage(std::uint32_t index) = 0;
    /// -1 for a page of another document.
    virtual std::int32_t GetPageIndex(const IPageEx& page) const = 0;

    // New pages are empty and have no size yet.

    virtual ISmartPtr<IPageEx> AppendPage() = 0;
    virtual ISmartPtr<IPageEx> InsertNewPage(std::uint32_t index) = 0;
    /// The page goes in front of the one that is number `to` now; to the end for the page count.
    virtual void MovePage(std::uint32_t from, std::uint32_t to) = 0;
    /// Takes its names, links and notes along. Code 0x4007 for a page that isn't there.
    virtual void RemovePage(std::uint32_t index) = 0;
    /// A copy of a page of any package, with what it uses, but without its links.
    virtual ISmartPtr<IPageEx> ImportPage(IPageEx& source, std::uint32_t index) = 0;

    /// Pictures in a chain; -1 for the last page. Code 0x4007 for others that aren't there. Without a colour the
    /// background is white.
    virtual ISmartPtr<Graphics::IBitmapDataEx> RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                           std::uint32_t flags, std::uint32_t first,
                                                           std::int32_t last) = 0;
    /// So many pages stay in memory, 10 at first; 0 for no limit.
    virtual void SetPageCacheLimit(std::uint32_t count) = 0;
    virtual void UnloadPages() = 0;

    /// Chooses the document whose pages are copied here. `EndCombine` does the rest. Codes: 0x4007 for one that can't
    /// be copied, 0x4008 for one of the same package, and while another one is being copied.
    virtual void BeginCombine(IBaseDocument& source, std::uint32_t options) = 0;
    virtual void CombinePage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) = 0;
    virtual void CombinePages(std::uint32_t target_index, std::uint32_t annotation_mask,
                              ICombineProgress* progress) = 0;
    virtual void EndCombine() = 0;

    virtual ISignatureSpots& GetSignatureSpots() = 0;
    virtual INamedDestsEx& GetNamedDestinations() = 0;
    /// Null when there is none and `create` isn't set.
    virtual IDocStructureEx* GetDocStructure(bool create) = 0;
};

} // namespace QV::XPS
