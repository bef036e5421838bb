// Documents whose pages come from the layout of texts: web pages, books, office documents.
#pragma once

#include "platform/documents/Document.h"

#include <string>

namespace QV {

class CColorValue;
class CRCDocProvider;
class IOutlineItem;
namespace Graphics {
class IBitmapData;
}

/// Page numbers count from 0. A last page beyond the end means the end; code 0x4003 for a first one there.
class ISimpleDocument : public IBaseDocument {
public:
    virtual std::uint32_t GetPageCount() const = 0;
    virtual ISmartPtr<IOutlineItem> GetOutlineRoot() const = 0;
    /// The item that leads to this page or to the nearest one before; null when there is none.
    virtual ISmartPtr<IOutlineItem> FindOutlineItem(std::uint32_t page) const = 0;
    /// Turns links to files of the source into links to pages, once all pages are there.
    virtual void ResolveLinks() = 0;
    /// Pictures in a chain, at `resolution` dots per inch. Without a colour the background is white.
    virtual ISmartPtr<Graphics::IBitmapData> RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                         std::uint32_t first, std::uint32_t last) = 0;
    virtual std::u16string GetText(std::uint32_t first, std::uint32_t last) = 0;
    virtual void RemovePage(std::uint32_t index) = 0;
};

/// Such a document, as those who lay its pages out see it.
class IRCDocExtension {
public:
    virtual ISimpleDocument& GetDocument() = 0;
    /// Where the pages, links and bookmarks go. Another one after each reset of the document.
    virtual CRCDocProvider& GetProvider() = 0;

protected:
    ~IRCDocExtension() = default;
};

} // namespace QV
