// What the application object does with colours.
#include "pdf/content/colors/ColorSpace.h"
#include "platform/App.h"

namespace QV {

namespace {

class CCMYKToRGB final : public CRefCounter<IRGBHelper> {
public:
    void Transform(const float* source, float* target, std::int32_t intent) override
    {
        float rgb[3] = {};
        GetSpace().Convert({source, 4}, rgb, PDF::RenderingIntent(intent));
        std::copy_n(rgb, 3, target);
    }
    void TransformRow(const std::uint8_t* source, std::uint8_t* target, std::uint32_t count,
                      std::int32_t intent) override
    {
        GetSpace().ConvertBuffer(source, target, count, PDF::RenderingIntent(intent));
    }

private:
    static const PDF::ICSTransformer& GetSpace()
    {
        return *PDF::GetDeviceColorSpace(PDF::ColorSpaceFamily::DeviceCMYK);
    }
};

/// Black takes over what the three inks have in common.
class CRGBToCMYK final : public CRefCounter<IRGBHelper> {
public:
    void Transform(const float* source, float* target, std::int32_t) override { Convert(source, target, 1.0f); }
    void TransformRow(const std::uint8_t* source, std::uint8_t* target, std::uint32_t count, std::int32_t) override
    {
        for (; count; --count, source += 3, target += 4) Convert(source, target, std::uint8_t(255));
    }

private:
    template<class Value>
    static void Convert(const Value* source, Value* target, Value full)
    {
        const Value cyan = Value(full - source[0]), magenta = Value(full - source[1]), yellow = Value(full - source[2]);
        const Value black = std::min({cyan, magenta, yellow});
        target[0] = Value(cyan - black);
        target[1] = Value(magenta - black);
        target[2] = Value(yellow - black);
        target[3] = black;
    }
};

/// Inks as a press needs them, by the profiles of the resource packs.
class CProfileToCMYK final : public CRefCounter<IRGBHelper> {
public:
    /// Null without these profiles.
    static ISmartPtr<IRGBHelper> Create()
    {
        const auto helper = Adopt(new CProfileToCMYK);
        const bool can_convert = helper->rgb_ && helper->cmyk_ && helper->GetTransform(2, false);
        return can_convert ? ISmartPtr<IRGBHelper>(helper) : nullptr;
    }

    void Transform(const float* source, float* target, std::int32_t intent) override
    {
        GetTransform(intent, true)->Convert(source, target, 1);
        for (int ink = 0; ink < 4; ++ink) target[ink] /= 100;
    }
    void TransformRow(const std::uint8_t* source, std::uint8_t* target, std::uint32_t count,
                      std::int32_t intent) override
    {
        GetTransform(intent, false)->Convert(source, target, count);
    }

private:
    CProfileToCMYK() : rgb_(CApp::Instance().GetDefaultIccProfile(2)), cmyk_(CApp::Instance().GetDefaultIccProfile(3))
    {}

    const ISmartPtr<Encoders::CColorTransform>& GetTransform(std::int32_t intent, bool floating)
    {
        intent = std::clamp(intent, 1, 4);
        auto& transform = transforms_[floating][intent - 1];
        if (!transform)
            transform = Encoders::CColorTransform::Create(*rgb_, *cmyk_, Encoders::RenderingIntent(intent), floating);
        return transform;
    }

    ISmartPtr<Encoders::CColorProfile> rgb_, cmyk_;
    ISmartPtr<Encoders::CColorTransform> transforms_[2][4];
};

} // namespace

ISmartPtr<IRGBHelper> CApp::CreateColorTransformer(bool to_cmyk)
{
    if (!to_cmyk) return MakeRef<CCMYKToRGB>();
    if (!settings_.GetOptionFlag()) return MakeRef<CRGBToCMYK>();
    // Preparing a conversion takes longer than converting a picture.
    thread_local const ISmartPtr<IRGBHelper> by_profile = CProfileToCMYK::Create();
    return by_profile ? by_profile : MakeRef<CRGBToCMYK>();
}

} // namespace QV
