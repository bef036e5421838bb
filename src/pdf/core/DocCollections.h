// What hangs from the catalog of a PDF document: pages, outlines, forms and so on.
#pragma once

#include "base/RefObject.h"

namespace QV::PDF {

class IDictionary;
class IPagesEx;

/// Belongs to its document and is gone when that is loaded anew.
class IDocCollections {
public:
    /// Made when the document has none. Code 0x400B while a protected document is locked.
    virtual IDictionary& GetCatalog() = 0;
    virtual ISmartPtr<IPagesEx> GetPages() = 0;

protected:
    ~IDocCollections() = default;
};

} // namespace QV::PDF
