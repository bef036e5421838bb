// Drawings for sheets, alone and as documents of their own.
#pragma once

#include "composed/sheets/Page.h"
#include "content/RichContent.h"

namespace QV::Layout {

class CDecoElement final : public CRefCounter<IDecoElementEx> {
public:
    CDecoElement(CLayoutDocument& layout, const ISmartPtr<Content::CRichContent>& content)
        : layout_(layout),
          content_(content)
    {}

    ISmartPtr<Content::IRichContent> GetContent() override { return content_; }
    ISmartPtr<Viewer::IDocumentProvider> CreateViewable(const qv_size& page, const qv_rect& visible,
                                                        const qv_matrix* matrix) override;

private:
    CLayoutLink layout_;
    ISmartPtr<Content::CRichContent> content_;
};

/// Code 0x4007 for what no layout has made.
ISmartPtr<Content::CRichContent> GetDecoContent(IDecoElementEx& decoration);

/// A new form in any document that shows what the decoration shows now, with y down.
ISmartPtr<PDF::IXOFormEx> CreateFormFromDeco(IDecoElementEx& decoration, PDF::IDOMService& target,
                                             Content::AutoTextFate auto_text = Content::AutoTextFate::StaysField);

/// Moves what is `size` large so that, scaled and turned, its upper left corner lies at (x, y).
qv_matrix PlaceTurned(const qv_size& size, double scale, std::int32_t rotation, double x, double y);

} // namespace QV::Layout
