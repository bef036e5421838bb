// Pages of XPS documents as pages of PDF documents, one by one.
#pragma once

#include "base/RefObject.h"

namespace QV::XPS {
class IPageEx;
}

namespace QV::PDF {

class CPageResourceCache;
class IPageEx;

/// The pages of a document (`IPages`) answer this as well: see `QueryInterface`.
class IXPSPages {
public:
    /// Looks like the page of the XPS document. Codes: 0x4003 for an index that isn't there, 0x4005, and nothing
    /// inserted, for a page that can't be read.
    virtual ISmartPtr<IPageEx> InsertXPSPage(XPS::IPageEx& source, std::uint32_t index) = 0;

protected:
    ~IXPSPages() = default;
};

/// Gives a new page the size and the content of an XPS page. With a cache, which pages of one conversion share, the
/// fonts still lack their programs: whoever has it calls `EmbedFonts` behind the last page.
void FillPageFromXPS(IPageEx& page, XPS::IPageEx& source, CPageResourceCache* cache);

} // namespace QV::PDF
