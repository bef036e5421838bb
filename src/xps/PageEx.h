// One page of a document as hosts hold it.
#pragma once

#include "base/Matrix.h"
#include "platform/graphics/BitmapData.h"
#include "platform/text/TextRegion.h"
#include "xps/DocumentEx.h"

namespace QV::Content {
class IRichContentEx;
}
namespace QV::Graphics {
class IDrawingContextEx;
}

namespace QV::XPS {

class ILinksEx;

/// Lengths are units of 1/96 inch with y down, from the page's upper left corner. Code 0x4005 for a page whose part is
/// missing, 0x4008 for one that was removed.
class IPageEx : public IRefObject {
public:
    virtual IDocumentEx& GetDocument() const = 0;
    virtual const std::string& GetPartName() const = 0;

    virtual double GetWidth() = 0;
    virtual double GetHeight() = 0;
    /// Whole units are stored. Code 0x4007 for a size that no page has. Boxes that were made for the old size go.
    virtual void SetSize(const qv_size& size) = 0;
    void SetWidth(double width) { SetSize({width, GetHeight()}); }
    void SetHeight(double height) { SetSize({GetWidth(), height}); }
    /// Where the producer says that all content lies; the page's area when it says nothing.
    virtual qv_rect GetContentBox() = 0;
    /// Such as "en-US".
    virtual std::u16string GetLanguage() = 0;
    virtual void SetLanguage(std::u16string_view language) = 0;

    /// From the page to a device: the corner of the picture comes to (x, y).
    virtual qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                                       double dots_per_inch) = 0;
    /// Begins to draw; see `IDrawingContextEx::StartRendering`. False when nothing is left to draw.
    virtual bool Draw(Graphics::IDrawingContextEx& context, const qv_matrix& matrix, std::uint32_t flags) = 0;
    /// By default as large as on paper at 96 dots per inch. Over an opaque background RGB24, else BGRA32. Code 0x4007
    /// for a size that can't be drawn.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap(const CColorValue& background, const qv_matrix* matrix,
                                                            std::uint32_t flags) = 0;
    ISmartPtr<Graphics::IBitmapDataEx> CreateBitmapOnWhite(const qv_matrix* matrix, std::uint32_t flags)
    {
        return CreateBitmap(CColorValue(ColorKind::RGB, {1, 1, 1}), matrix, flags);
    }

    /// Moves, turns or scales all that the page shows; with `resize` the page itself, too. With a name, which may be
    /// empty, all is gathered in one canvas.
    virtual void TransformContent(const qv_matrix& matrix, bool resize,
                                  std::optional<std::u16string_view> canvas_name) = 0;
    /// A picture of the package in the middle of the page, which takes its size when it has none.
    virtual void PlaceImage(std::string_view image, const qv_matrix& matrix) = 0;

    /// For the options see `TextOptions.h`.
    virtual std::u16string GetText(std::uint32_t options) = 0;
    /// With the place of each character.
    virtual ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t options) = 0;

    virtual ILinksEx& GetLinks() = 0;
    /// What the page shows as objects that can be edited; the same as long as somebody holds them. Edits become markup
    /// when it is read, unloaded or saved.
    virtual ISmartPtr<Content::IRichContentEx> GetRichContent() = 0;
    /// Lets go of the page's markup, which is read again when somebody needs it. Changes are kept.
    virtual void Unload() = 0;
};

} // namespace QV::XPS
