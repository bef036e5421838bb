// Pictures and colour profiles of a package.
#pragma once

#include "base/Guards.h"
#include "codecs/images/ColorProfile.h"
#include "codecs/packages/OpcPackage.h"
#include "system/imaging/Decoder.h"
#include "xps/ResourcesEx.h"

namespace QV::XPS {

/// What a part of this type is; nothing for no picture that pages may have.
std::optional<Graphics::ImageContainer> GetImageKind(std::string_view content_type);

class CXPSImage final : public CRefCounter<IImageEx> {
public:
    CXPSImage(const ISmartPtr<OPC::Part>& part, std::string name) : part_(part), name_(std::move(name)) {}

    std::uint32_t GetKind() const override { return KindXPSImage; }
    std::uint32_t GetWidth() override { return GetHeader().width; }
    std::uint32_t GetHeight() override { return GetHeader().height; }
    std::optional<Graphics::ImageContainer> GetImageKind() const override;
    Graphics::PixelFormat GetPixelFormat() override { return GetHeader().format; }
    ISmartPtr<Graphics::IBitmapDataEx> DecodeBitmap() override { return Decode(nullptr); }
    StreamPtr GetStream() override { return part_->ReadData(); }
    qv_size GetResolution() override { return {GetHeader().resolution_x, GetHeader().resolution_y}; }
    const std::string& GetName() const override { return name_; }

    /// As large as it is shown: in units of 1/96 inch.
    qv_size GetSize();
    /// With a profile in place of its own. `pixels` pays for them the first time: what has been shown once can be shown
    /// again.
    ISmartPtr<Graphics::IBitmapDataEx> Decode(IColorTransformer* profile, COutputBudget* pixels = nullptr);
    const Imaging::PictureHeader& GetHeader();

private:
    ISmartPtr<OPC::Part> part_;
    std::string name_;
    std::optional<Imaging::PictureHeader> header_;
    bool is_paid_ = false;
};

class CColorTransformer final : public CRefCounter<IColorTransformer> {
public:
    CColorTransformer(const StreamPtr& stream, std::string name) : stream_(stream), name_(std::move(name)) {}

    bool Transform(std::span<const float> components, CColorValue& color) override;
    StreamPtr GetProfileStream() const override { return stream_; }
    const std::string& GetName() const override { return name_; }
    std::uint32_t GetChannelCount() override;

private:
    void Load();

    StreamPtr stream_;
    std::string name_;
    bool is_loaded_ = false;
    ISmartPtr<Encoders::CColorProfile> profile_;
    ISmartPtr<Encoders::CColorTransform> transform_;
};

} // namespace QV::XPS
