// A picture that a page shows: pixels, or a drawing.
#pragma once

#include "content/RichContent.h"
#include "content/paint/SharedBitmap.h"
#include "platform/documents/DocLoader.h"

namespace QV {
class CRCDocProvider;
} // namespace QV
namespace QV::XML {
class Node;
} // namespace QV::XML

namespace QV::XHTML {

/// Pages share it, and what a file holds stays as it is on its way into a PDF document.
class CXHTMLImage final : public CRefCounter<IRefObject> {
public:
    /// `resolution` says how large pixels are. `reference_width` is what percentages in a drawing count from, `loader`
    /// what it gets its own pictures from; it may be null. Code 0x4005 for what is no picture.
    static ISmartPtr<CXHTMLImage> Create(const StreamPtr& stream, double reference_width, ILoadProvider* loader,
                                         CRCDocProvider& document, std::uint32_t resolution);
    /// Null when the drawing shows nothing.
    static ISmartPtr<CXHTMLImage> CreateFromSvg(XML::Node& root, double reference_width, ILoadProvider* loader,
                                                CRCDocProvider& document);

    /// In points.
    const qv_size& GetSize() const { return size_; }
    bool IsVector() const { return bool(drawing_); }
    /// Null for a drawing.
    const ISmartPtr<Content::CSharedBitmap>& GetBitmap() const { return bitmap_; }
    /// Null for pixels.
    const ISmartPtr<Content::CRichContent>& GetDrawing() const { return drawing_; }

private:
    ISmartPtr<Content::CSharedBitmap> bitmap_;
    ISmartPtr<Content::CRichContent> drawing_;
    qv_size size_;
};

using ImagePtr = ISmartPtr<CXHTMLImage>;

} // namespace QV::XHTML
