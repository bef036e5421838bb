// Pictures of a document as hosts see and change them.
#pragma once

#include "base/Geometry.h"
#include "pdf/content/colors/ColorFamily.h"
#include "platform/graphics/RenderingIntent.h"
#include "platform/streams/Stream.h"

#include <functional>
#include <span>

namespace QV::Graphics {
class IBitmapDataEx;
}

namespace QV::PDF {

class IArray;
class IAssociatedFiles;
class IDocumentEx;
class ILayer;
class IPDFAContext;
using Encoders::RenderingIntent;

/// Filters by number, as hosts give them.
enum class ImageFilter : std::uint32_t {
    None = 0,
    ASCIIHex = 1,
    ASCII85 = 2,
    LZW = 3,
    Flate = 4,
    RunLength = 5,
    CCITTFax = 6,
    JBIG2 = 7,
    DCT = 8,
    JPX = 9,
    Crypt = 240,
    Unknown = 255
};

class IImageObject : public IRefObject {
public:
    /// A picture; else a form.
    virtual bool IsRaster() const = 0;
    /// The layer that it belongs to, or null.
    virtual ISmartPtr<ILayer> GetOptionalContent() const = 0;
    virtual void SetOptionalContent(ILayer* layer) = 0;
    /// Its place in the tree of logical structure; -1 for none.
    virtual std::int32_t GetStructParent() const = 0;
    virtual void SetStructParent(std::int32_t key) = 0;
    virtual ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const = 0;
};

class IXOImage : public IImageObject {
public:
    // As the file says; a stencil has 1 bit and is DeviceGray, whatever stands there.

    virtual std::int32_t GetWidth() const = 0;
    virtual std::int32_t GetHeight() const = 0;
    virtual std::int32_t GetBitsPerComponent() const = 0;
    virtual ColorSpaceFamily GetColorSpaceFamily() const = 0;
    virtual RenderingIntent GetIntent() const = 0;
    /// The last one, which the samples went through first.
    virtual ImageFilter GetFilter() const = 0;
    virtual bool GetInterpolate() const = 0;
    virtual void SetInterpolate(bool interpolate) = 0;
    /// Where a picture shows, given by its samples alone.
    virtual bool IsImageMask() const = 0;
    virtual void SetImageMask(bool is_mask) = 0;

    /// The picture without its mask; null when it can't be read. It may be shared: change a copy.
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetBitmap() = 0;
    /// With its mask as alpha: colours as they are, in RGBA.
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetBitmapWithAlpha() = 0;
    /// The same for drawing, colours multiplied by alpha.
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetBitmapWithMask() = 0;

    /// A soft mask, or else a stencil; null without one.
    virtual ISmartPtr<IXOImage> GetMaskImage() const = 0;
    /// Any mask that was there goes. Null: no mask.
    virtual void SetSoftMask(IXOImage* mask) = 0;
    /// Lowest and highest sample of each component that are not to show, or null.
    virtual IArray* GetColorKeyMask() const = 0;

    // Changing the picture. What can't be done changes nothing: code 0x4007 for a filter that does not fit.

    /// Quality 0 to 100, for DCT and JPX. Those two take pictures of 32 pixels a side and more; fax takes 1 bit.
    virtual void SetBitmap(Graphics::IBitmapDataEx& bitmap, ImageFilter filter, std::uint32_t quality) = 0;
    /// A JPEG or JPEG 2000 file, kept as it is. Code 0x4005 for others.
    virtual void SetImageFile(const StreamPtr& file) = 0;
    /// The same samples through another filter, and through `outer` behind it.
    virtual void Recompress(ImageFilter filter, ImageFilter outer, std::uint32_t quality) = 0;
    /// Hands out the samples row by row, as the file has them, to be changed in place. Photographs stay photographs.
    using RowEditor = std::function<void(std::uint32_t y, std::span<std::uint8_t> row)>;
    virtual void EditSamples(const RowEditor& edit) = 0;

    /// In another document. Code 0x4007 for its own.
    virtual ISmartPtr<IXOImage> CopyToDocument(IDocumentEx& target) = 0;
    virtual void ConvertToPDFA(IPDFAContext& context) = 0;
};

/// The pictures that a page or a whole document can show. Inside the library `CImages` makes them.
class IImages : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// The same object each time; null when the stream is in use as something else. Code 0x4003 beyond the last one.
    virtual ISmartPtr<IImageObject> GetItem(std::uint32_t index) const = 0;

protected:
    ~IImages() = default;
};

/// Where a page shows its pictures.
class IPictures : public IImages {
public:
    static constexpr std::uint32_t None = 0xFFFFFFFF;

    // Codes: 0x4003 for an index that isn't there, also for `from`.

    /// The corners on the page, those of the upper edge first.
    virtual qv_quad GetQuad(std::uint32_t index) const = 0;
    /// The first one from `from` on that holds the point; `None` without any.
    virtual std::uint32_t FindAtPoint(const qv_point& point, std::uint32_t from) const = 0;
    /// The first one that meets the rectangle, or lies in it as a whole.
    virtual std::uint32_t FindInRect(const qv_rect& rect, std::uint32_t from, bool whole) const = 0;

protected:
    ~IPictures() = default;
};

/// Says what is to be shown in the place of each picture: the same again, another one, which may belong to another
/// document, or null for nothing.
class IImageReplacer {
public:
    virtual ISmartPtr<IXOImage> ReplaceImage(const ISmartPtr<IXOImage>& image) = 0;

protected:
    ~IImageReplacer() = default;
};

} // namespace QV::PDF
