// What hangs from the catalog of a PDF document, such as its pages and outlines, and what is made for it: pictures,
// forms and fonts.
#pragma once

#include "base/RefObject.h"
#include "platform/Stream.h"

#include <string>
#include <string_view>

namespace QV {
class IBaseDocument;
namespace Graphics {
class IBitmapDataEx;
class IInkImageEx;
} // namespace Graphics
namespace XHTML {
class ITextBox;
}
} // namespace QV

namespace QV::PDF {

class CArticles;
class CLogicalStructure;
class COptimizer;
class COutlineItem;
class IDictionary;
class IDocSecurity;
class IEmbeddedFilesEx;
class IFontEx;
class IFormFieldsEx;
class ILabelsTreeEx;
class ILayersEx;
class INamedDestsEx;
class IPagesEx;
class IPortfolio;
class IRasterOptions;
class IStreamObject;
class IXOImage;
struct SFontRequest;

/// Pictures, forms and fonts for this document. None of them shows before something draws it.
class IDocResources {
public:
protected:
    ~IDocResources() = default;
};

/// Belongs to its document and is gone when that is loaded anew.
class IDocCollections : public IDocResources {
public:
    /// Made when the document has none. Code 0x400B while a protected document is locked.
    virtual IDictionary& GetCatalog() = 0;
    virtual ISmartPtr<IPagesEx> GetPages() = 0;
    /// Null when the file uses the dictionary for something else.
    virtual ISmartPtr<ILayersEx> GetLayers() = 0;
    virtual IDocSecurity& GetSecurity() = 0;

protected:
    ~IDocCollections() = default;
};

} // namespace QV::PDF
