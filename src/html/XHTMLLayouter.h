// Web pages, books, pictures and drawings on pages.
#pragma once

#include "html/FontFinder.h"
#include "html/Layouter.h"
#include "html/TextLayouter.h"
#include "html/flow/Picture.h"

namespace QV::XHTML {

/// One for each import. Errors leave the pages that are there already.
class CXHTMLLayouter final : public CTextLayouter {
public:
    /// See `LayoutFlag`.
    CXHTMLLayouter(const CColorValue& background, CRCDocProvider& document, std::uint32_t layout_flags)
        : CTextLayouter(background, document),
          layout_flags_(layout_flags)
    {}

    /// `code_page` is a hint, 0 for none. Code 0x4005 for a page that grows beyond all measure.
    void LayoutHtml(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader, std::uint32_t code_page);
    void LayoutFB2(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);
    /// One page, whatever fits on it. Null when there is nothing to show.
    ISmartPtr<Content::CRichContent> LayoutFragment(XML::Node& body, const CImportProps& props);
    /// A page for each frame.
    void LayoutImage(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);
    /// Code 0x4005 for what is no drawing, or none that can be read.
    void LayoutSvg(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);
    void LayoutMathML(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);

private:
    void BindLoader(ILoadProvider* loader);
    void PlaceDrawing(const ISmartPtr<PDF::IXOForm>& form, const CImportProps& props);
    /// On a page of its size or in the next column, by the import flags. False when no more pages are wanted.
    bool PlacePicture(const CXHTMLImage& picture, CImportProps& props);

    const std::uint32_t layout_flags_;
    ILoadProvider* loader_ = nullptr;
};

} // namespace QV::XHTML
