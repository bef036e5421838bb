// Image XObjects: the pictures that pages show by name.
#pragma once

#include "codecs/images/StreamBitmap.h"
#include "pdf/content/colors/ColorSpace.h"
#include "pdf/content/images/XObject.h"

namespace QV::PDF {

ImageFilter GetImageFilter(std::string_view name);
/// Empty for an unknown one.
std::string_view GetFilterName(ImageFilter filter);

class CXOImage final : public CXObjectT<IXOImage> {
public:
    /// Null for what is no image.
    static ISmartPtr<IXOImage> FromObject(IObject* object);
    explicit CXOImage(IStreamObject* stream) : CXObjectT(stream) {}
    ~CXOImage() override;

    /// Drops the decoded picture when bit 4 is set.
    void Compact(std::uint32_t flags) override;

    bool IsRaster() const override { return true; }

    std::int32_t GetWidth() const override { return GetInteger("Width"); }
    std::int32_t GetHeight() const override { return GetInteger("Height"); }
    std::int32_t GetBitsPerComponent() const override;
    ColorSpaceFamily GetColorSpaceFamily() const override;
    RenderingIntent GetIntent() const override { return IntentFromName(GetObject().GetNameValue("Intent")); }
    ImageFilter GetFilter() const override;
    bool GetInterpolate() const override { return GetFlag("Interpolate"); }
    void SetInterpolate(bool interpolate) override { SetFlag("Interpolate", interpolate); }
    bool IsImageMask() const override { return GetFlag("ImageMask"); }
    void SetImageMask(bool is_mask) override { SetFlag("ImageMask", is_mask); }

    ISmartPtr<Graphics::IBitmapDataEx> GetBitmap() override;
    ISmartPtr<Graphics::IBitmapDataEx> GetBitmapWithAlpha() override;
    ISmartPtr<Graphics::IBitmapDataEx> GetBitmapWithMask() override;
    ISmartPtr<IXOImage> GetMaskImage() const override;
    void SetSoftMask(IXOImage* mask) override;
    IArray* GetColorKeyMask() const override { return GetObject().GetArray("Mask"); }

    void SetBitmap(Graphics::IBitmapDataEx& bitmap, ImageFilter filter, std::uint32_t quality) override;
    /// The same for pictures of any size.
    void StoreBitmap(Graphics::IBitmapDataEx& bitmap, ImageFilter filter, std::uint32_t quality);
    void SetImageFile(const StreamPtr& file) override;
    void Recompress(ImageFilter filter, ImageFilter outer, std::uint32_t quality) override;
    void EditSamples(const RowEditor& edit) override;

    struct SShrinking {
        ImageFilter filter;
        std::uint32_t quality;
        /// Of both sides; 1 keeps the size.
        double factor = 1;
        /// See `codecs/images/ResizeEngine.h`.
        std::int32_t resize_filter = 0;
    };
    /// Writes the samples anew, in the colour space that they have, with fewer pixels or through another filter: Flate
    /// where the wanted one doesn't fit. False, and nothing changed, when the data would not get shorter. Code 0x4008
    /// for another size where `CanScale` says no.
    bool Shrink(const SShrinking& how);
    /// Not where single colours are transparent, or where a mask fits the pixels one by one.
    bool CanScale() const;
    /// The colours are mixed with one that the mask knows, pixel by pixel.
    bool HasMatte() const;

    ISmartPtr<IXOImage> CopyToDocument(IDocumentEx& target) override;
    void ConvertToPDFA(IPDFAContext& context) override { ConvertEntriesToPDFA(context, false); }

    /// Null where the file names no space that is known.
    ColorSpacePtr GetColorTransformer() const;

private:
    IStreamObject& GetStream() const { return GetStreamObject(); }
    std::int32_t GetInteger(std::string_view key) const;
    bool GetFlag(std::string_view key) const;
    void SetFlag(std::string_view key, bool value);
    struct SEncoding {
        ImageFilter filter, outer;
        std::uint32_t quality;
        RowEditor edit;
        /// Only for data that get shorter.
        const SShrinking* shrinking = nullptr;
        /// Samples of 16 bits get 8.
        bool halves_depth = false;
    };
    bool Reencode(const SEncoding& how);
    void Describe(std::uint32_t width, std::uint32_t height, std::uint32_t components, std::uint32_t bits);
    void SetIntent(RenderingIntent intent);
    void ConvertEntriesToPDFA(IPDFAContext& context, bool is_mask);
    bool HasArchiveJpx() const;

    /// The number of the decoded picture in the cache, and the edit that it was made after.
    std::uint64_t picture_ = 0;
    std::optional<std::uint64_t> failed_stamp_;
};

/// Any picture as the soft mask of another one, which shows where this is white.
ISmartPtr<IXOImage> CreateSoftMask(IDOMService& document, Graphics::IBitmapDataEx& picture);

} // namespace QV::PDF
