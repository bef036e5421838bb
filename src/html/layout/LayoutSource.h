// Where a page comes from, and what it refers to: pictures and fonts, each read once for the whole document.
#pragma once

#include "content/documents/DocProvider.h"
#include "html/flow/Picture.h"
#include "html/source/FontFinder.h"
#include "platform/documents/DocLoader.h"
#include "platform/web/Uri.h"

namespace QV::XHTML {

/// What can't be had is logged, remembered and left out.
class CLayoutSource final : public ICssFontFinder {
public:
    explicit CLayoutSource(CRCDocProvider& document) : document_(document) {}

    /// May be null. One that knows the document says where references count from.
    void SetLoader(ILoadProvider* loader);
    ILoadProvider* GetLoader() const { return loader_; }
    /// Null for a loader of files alone.
    IDocLoader* GetDocLoader() const { return doc_loader_; }
    CRCDocProvider& GetDocument() const { return document_; }
    /// Of its source; empty for none.
    const std::u16string& GetDocumentId() const { return id_; }
    /// As links name it.
    const std::u16string& GetDocumentPath() const { return path_; }
    /// Empty for a relative reference when nobody knows where the page lies.
    CUri Resolve(std::u16string_view reference) const
    {
        // "?page=2" asks the same page for something else.
        const CUri& base = reference.starts_with(u'?') ? base_ : folder_;
        return CUri(reference, base.IsEmpty() ? nullptr : &base);
    }

    /// `path` as the page has it. `reference_width`: see `CXHTMLImage::Create`.
    ImagePtr LoadImage(std::u16string_view path, double reference_width, std::uint32_t resolution);

    Content::TextFontPtr FindFont(std::u16string_view path) override;
    Content::TextFontPtr RegisterFont(std::u16string_view name, const StreamPtr& stream) override;

private:
    template<class Object, class Make>
    ISmartPtr<Object> Find(std::u16string key, Make make);

    CRCDocProvider& document_;
    ILoadProvider* loader_ = nullptr;
    IDocLoader* doc_loader_ = nullptr;
    std::u16string id_;
    std::u16string path_;
    CUri base_, folder_;
};

/// One text for each place, however its address is written: links find their pages by it.
std::u16string GetLinkTarget(CUri address, bool omit_fragment = false);

} // namespace QV::XHTML
