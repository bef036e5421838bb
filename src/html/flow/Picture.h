// A picture that a page shows: pixels, or a drawing.
#pragma once

#include "content/RichContent.h"
#include "content/paint/SharedBitmap.h"
#include "platform/documents/DocLoader.h"

namespace QV {
class CRCDocProvider;
} // namespace QV
namespace QV::PDF {
class IXOForm;
} // namespace QV::PDF
namespace QV::XML {
class Node;
} // namespace QV::XML

namespace QV::XHTML {

/// Pages share it. What a file holds stays as it is on its way into a PDF document.
class CXHTMLImage final : public CRefCounter<IRefObject> {
public:
    /// `resolution` says how large pixels are. `reference_width` is what percentages in a drawing count from, `loader`
    /// what it gets its own pictures from; it may be null. Code 0x4005 for what is no picture.
    static ISmartPtr<CXHTMLImage> Create(const StreamPtr& stream, double reference_width, ILoadProvider* loader,
                                         CRCDocProvider& document, std::uint32_t resolution);
    /// Null when the drawing shows nothing.
    static ISmartPtr<CXHTMLImage> CreateFromSvg(XML::Node& root, double reference_width, ILoadProvider* loader,
                                                CRCDocProvider& document);
    /// Of a "math" element; null for one that shows nothing.
    static ISmartPtr<CXHTMLImage> CreateFromFormula(XML::Node& formula, CRCDocProvider& document);
    /// A form of the document that holds drawings, see `CRCDocProvider::GetHolderDocument`. Null for one that is empty.
    /// `resolution`: how many of its units make an inch.
    static ISmartPtr<CXHTMLImage> CreateFromForm(const ISmartPtr<PDF::IXOForm>& form, CRCDocProvider& document,
                                                 double resolution = 72);
    static ISmartPtr<CXHTMLImage> CreateFromBitmap(const ISmartPtr<Content::CSharedBitmap>& bitmap, double resolution);

    /// In points.
    const qv_size& GetSize() const { return size_; }
    /// The part of its height below the baseline of a line that it stands in: 0 for all but formulas.
    double GetDepthShare() const { return depth_share_; }
    bool IsVector() const { return bool(drawing_); }
    /// Null for a drawing.
    const ISmartPtr<Content::CSharedBitmap>& GetBitmap() const { return bitmap_; }
    /// Null for pixels.
    const ISmartPtr<Content::CRichContent>& GetDrawing() const { return drawing_; }

private:
    ISmartPtr<Content::CSharedBitmap> bitmap_;
    ISmartPtr<Content::CRichContent> drawing_;
    qv_size size_;
    double depth_share_ = 0;
};

using ImagePtr = ISmartPtr<CXHTMLImage>;

/// Adds a picture to a page. Pixels fill the box; drawings keep their proportions and stand in its middle.
void DrawPicture(Content::CRichCollection& target, const CXHTMLImage& picture, const qv_rect& box);

} // namespace QV::XHTML
