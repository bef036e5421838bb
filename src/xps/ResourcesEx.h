// What pages share: fonts, pictures, colour profiles and dictionaries, each a part of the package.
#pragma once

#include "base/Geometry.h"
#include "platform/graphics/BitmapData.h"
#include "platform/graphics/ColorValue.h"
#include "platform/streams/Stream.h"
#include "platform/xml/XmlDocument.h"

#include <string>
#include <string_view>

namespace QV::XPS {

// What these objects say they are, beside those of `platform/Kinds.h`.
constexpr std::uint32_t KindXPSFont = 30, KindXPSImage = 31, KindXPSLink = 37, KindXPSSignature = 38;

/// Code 0x4005 from those that read a font whose program is missing, or can't be made readable.
class IFontEx : public IRefObject {
public:
    virtual std::u16string GetFontName() = 0;
    /// 100 to 900; 400 is normal.
    virtual std::uint16_t GetWeight() = 0;
    /// 1 to 9; 5 is normal.
    virtual std::uint16_t GetStretch() = 0;
    virtual bool IsItalic() = 0;
    /// The program as other software reads it. The same stream each time; leave it as it is.
    virtual StreamPtr GetFontStream() = 0;
    /// The name of the part; "#" and a number behind it for a further font of a collection.
    virtual const std::string& GetKey() const = 0;
};

/// Sizes are 0 for what is no picture.
class IImageEx : public IRefObject {
public:
    virtual std::uint32_t GetWidth() = 0;
    virtual std::uint32_t GetHeight() = 0;
    /// Nothing for formats that pages don't have.
    virtual std::optional<Graphics::ImageContainer> GetImageKind() const = 0;
    virtual Graphics::PixelFormat GetPixelFormat() = 0;
    /// Null for what can't be read.
    virtual ISmartPtr<Graphics::IBitmapDataEx> DecodeBitmap() = 0;
    /// The file.
    virtual StreamPtr GetStream() = 0;
    /// Dots per inch each way; 96 where the file says nothing.
    virtual qv_size GetResolution() = 0;
    virtual const std::string& GetName() const = 0;
};

/// An ICC profile. Without a usable one it has no channels.
class IColorTransformer : public IRefObject {
public:
    /// Into RGB for the screen. Components are 0 to 1, one for each channel; false for another number of them.
    virtual bool Transform(std::span<const float> components, CColorValue& color) = 0;
    virtual StreamPtr GetProfileStream() const = 0;
    virtual const std::string& GetName() const = 0;
    virtual std::uint32_t GetChannelCount() = 0;
};

/// The resources of one package. It lives until the package is loaded anew, or goes. Parts are named in UTF-8, with "/"
/// in front or without; each has one object.
class IResourcesEx {
public:
    /// Lets go of all objects, or makes those of all fonts and pictures.
    virtual void Reset(bool clear) = 0;

    virtual std::uint32_t GetImageCount() const = 0;
    /// Sorted by name; code 0x4003 for an index that isn't there, here and below.
    virtual std::string GetImageName(std::uint32_t index) const = 0;
    /// Null when there is none.
    virtual ISmartPtr<IImageEx> GetImage(std::string_view name) = 0;
    /// As JPEG, PNG, TIFF or JPEG XR, else code 0x4007. Without a name it gets a free one.
    virtual ISmartPtr<IImageEx> AddImage(const StreamPtr& data, Graphics::ImageContainer kind,
                                         std::string_view name = {}) = 0;
    virtual ISmartPtr<IImageEx> AddBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap, Graphics::ImageContainer kind,
                                          std::string_view name = {}) = 0;

    virtual std::uint32_t GetFontCount() const = 0;
    virtual std::string GetFontName(std::uint32_t index) const = 0;
    virtual ISmartPtr<IFontEx> GetFont(std::string_view name) = 0;
    /// An installed font, written once for each style. Code 0x4007 for a family that isn't there.
    virtual ISmartPtr<IFontEx> GetSystemFont(std::u16string_view family, std::uint32_t weight, std::uint32_t style,
                                             std::uint32_t stretch, std::string_view name = {}) = 0;
    /// A given name needs an extension, else code 0x4007.
    virtual ISmartPtr<IFontEx> AddFont(const StreamPtr& data, std::string_view name = {}) = 0;

protected:
    ~IResourcesEx() = default;
};

} // namespace QV::XPS
