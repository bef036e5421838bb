// Pages of another format on their way into a PDF document.
#pragma once

#include "content/documents/DocLinks.h"

#include <functional>
#include <map>

namespace QV::PDF {
class IPageEx;
}

namespace QV {

/// What becomes PDF pages, with all that leads from one to another. A format implements it for its pages, and
/// `PDF::CRCDocToPDFCombiner` does the rest: links, bookmarks, labels, properties.
///
/// Areas and places are in the units of their page as it is shown, whose y axis points down from its upper left corner.
class IConvertedPages : public IRefObject {
public:
    using Links = std::vector<ISmartPtr<Viewer::IHotSpot>>;
    using Properties = std::map<std::u16string, std::u16string, std::less<>>;

    virtual std::uint32_t GetPageCount() const = 0;
    virtual std::uint32_t GetUnitsPerInch() const = 0;
    /// `page`: new and empty. Gives it its size and what it shows.
    virtual void WritePage(std::uint32_t index, PDF::IPageEx& page) = 0;
    /// Once, after the last page: embeds the fonts of `pages`, those that this machine has and those that it lacks.
    virtual void FinishFonts(const std::vector<ISmartPtr<PDF::IPageEx>>& pages, bool embeds_known,
                             bool embeds_unknown) = 0;

    /// `Viewer::CHotSpotLocalLink` and `Viewer::CHotSpotExtLink`.
    virtual const Links& GetPageLinks(std::uint32_t index) const = 0;
    /// Empty for a page that is known by its number.
    virtual const std::u16string& GetPageLabelText(std::uint32_t index) const = 0;
    virtual CRCOutline& GetOutline() = 0;
    /// Whether bookmarks lead nowhere without `PDF::ConvertFlag::Links`.
    virtual bool DoBookmarksNeedLinks() const { return true; }
    /// Title, author and the like, by the names that PDF has for them.
    virtual const Properties& GetProperties() = 0;

protected:
    ~IConvertedPages() = default;
};

} // namespace QV
