// The pages of a document, as hosts hold them.
#pragma once

#include "base/Matrix.h"
#include "platform/Stream.h"
#include "platform/TextRegion.h"

#include <optional>
#include <vector>

namespace QV::Graphics {
class IBitmapData;
}

namespace QV::PDF {

namespace Content {
class CContentStream;
}
class IDOMService;
class IDictionary;
class IStreamObject;

struct BackgroundColor {
    std::uint8_t red = 255, green = 255, blue = 255, alpha = 255;
};

class IPage : public IRefObject {
public:
    /// As the file has it, which may come from an ancestor; not cut to the media box.
    virtual qv_rect GetMediaBox() const = 0;
    virtual qv_rect GetCropBox() const = 0;
    /// What shows: the crop box within the media box, or the media box where nothing would be left.
    virtual qv_rect GetBoxRect() const = 0;
    /// Clockwise: 0, 90, 180 or 270.
    virtual std::int32_t GetRotate() const = 0;
    /// Units of 1/72 inch that one unit of the page stands for.
    virtual double GetUserUnit() const = 0;
    /// Width and height as shown, turned and in points.
    virtual qv_size GetDisplaySize() const = 0;
    /// From the page to a device whose y axis points down: the corner of the picture comes to (x, y).
    virtual qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                                       double dots_per_inch) const = 0;

    /// A picture that just holds what the matrix, by default that for 72 dots per inch, makes of the page. Over an
    /// opaque background it is RGB24, unless `KeepAlpha` is among the flags, else BGRA32. Code 0x4007 for a size that
    /// can't be drawn.
    virtual ISmartPtr<Graphics::IBitmapData> RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                                            std::uint32_t flags, std::uint32_t annotation_mask) = 0;
    static constexpr std::uint32_t KeepAlpha = 0x2000000;
    /// Large pages are drawn part by part when their rows are read, best in order: for pictures that go to a file at
    /// once. Until then the page must stay as it is.
    static constexpr std::uint32_t DrawWhenRead = 0x40000000;
    /// One bit for each kind.
    static constexpr std::uint32_t AllAnnotations = 0x0FFFFFFF;

    /// For the options see `TextOptions.h`.
    virtual std::u16string GetText(std::uint32_t options) = 0;
    /// With the place of each character on the page.
    virtual ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t options) = 0;
    /// The places of the characters from `first` up to `last`.
    virtual qv_quad_list GetTextGeometry(std::uint32_t options, std::uint32_t first, std::uint32_t last) = 0;

protected:
    ~IPage() = default;
};

class IPageEx : public IPage {
public:
    virtual IDictionary& GetDictionary() const = 0;
    /// May come from an ancestor; null when there are none.
    virtual IDictionary* GetResourceDictionary() const = 0;
    /// Read at the first call and kept until `Compact`, or until somebody else changes "Contents".
    virtual ISmartPtr<Content::CContentStream> GetContentStream() = 0;
    /// Around all that the page paints; nothing when it is blank. For the flags see `pdf/content/ContentBounds.h`.
    virtual std::optional<qv_rect> GetContentBounds(std::uint32_t flags) = 0;
    /// The picture of a page that shows one and nothing else, as scanned ones do; else null.
    virtual IStreamObject* GetPageImage() = 0;

    // Changes. The old content is wrapped, not rewritten, so that damaged pages take them too.

    /// Draws a picture, a pixel to a point, or a form. The matrix moves it away from the middle of the page. Those of
    /// other documents are copied.
    virtual void PlaceXObject(IStreamObject& object, const qv_matrix& matrix, bool under) = 0;
    /// All content around the middle of the page; annotations stay where they are.
    virtual void Transform(double scale_x, double scale_y) = 0;
    virtual void RotateContent(double degrees) = 0;
    /// Makes annotations a part of the page: those of the kinds in the mask, or a single one. What is hidden vanishes,
    /// what has no appearance stays. False when nothing was drawn.
    virtual bool Flatten(std::uint32_t mask, IDictionary* annotation = nullptr) = 0;
    /// A new form that shows this page as it shows here, with annotations of these kinds; for this document or another.
    virtual IStreamObject* CreateForm(std::uint32_t annotation_mask, IDOMService* target = nullptr) = 0;

protected:
    ~IPageEx() = default;
};

class IPages : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4003 for an index that isn't there, in all operations here.
    virtual ISmartPtr<IPageEx> GetPage(std::uint32_t index) = 0;
    /// -1 for a page that is none of these.
    virtual std::int32_t GetPageIndex(const IPageEx& page) const = 0;

    /// An empty page, without a size yet. The count as index appends it.
    virtual ISmartPtr<IPageEx> InsertPage(std::uint32_t index) = 0;
    ISmartPtr<IPageEx> AddPage() { return InsertPage(GetCount()); }
    /// Looks like a page of this document or another. Its annotations stay behind.
    virtual ISmartPtr<IPageEx> InsertPageCopy(IPageEx& source, std::uint32_t index) = 0;
    /// In front of the page that is at `to` now; the count stands for the end.
    virtual void MovePage(std::uint32_t from, std::uint32_t to) = 0;
    /// Form fields that stood only there go, too.
    virtual void RemovePage(std::uint32_t index) = 0;

protected:
    ~IPages() = default;
};

class IPagesEx : public IPages {
public:
    /// The page dictionaries in order.
    virtual const std::vector<IDictionary*>& GetPageList() const = 0;
    virtual void InsertPageDictionary(IDictionary& page, std::uint32_t index) = 0;

    /// Pages keep what they have read; beyond this many, the page that was used longest ago lets go of what the flags
    /// name. 0 switches that off. Code 0x4007 for a limit without flags.
    virtual void SetRecentPageLimit(std::uint32_t compact_flags, std::uint32_t limit) = 0;
    virtual void TouchPage(IDictionary& page) = 0;

protected:
    ~IPagesEx() = default;
};

} // namespace QV::PDF
