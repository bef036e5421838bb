// What the application object does with colours.
#include "pdf/content/colors/ColorSpace.h"
#include "platform/App.h"

#include <mutex>

namespace QV {

namespace {

/// Pictures share it, and any thread may push them out of their cache.
class CCMYKToRGB final : public CSharedRefCounter<IRGBHelper> {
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

using ProfilePtr = ISmartPtr<Encoders::CColorProfile>;

/// Documents may take that of their thread to another one.
class CProfileConverter final : public CSharedRefCounter<IRGBHelper> {
public:
    /// Null without one of the profiles, and when they don't lead to each other.
    static ISmartPtr<IRGBHelper> Create(const ProfilePtr& from, const ProfilePtr& to)
    {
        if (!from || !to) return nullptr;
        const auto converter = Adopt(new CProfileConverter(from, to));
        return converter->GetTransform(2, false) ? ISmartPtr<IRGBHelper>(converter) : nullptr;
    }

    void Transform(const float* source, float* target, std::int32_t intent) override
    {
        constexpr float percent = 100;
        float inks[4] = {};
        if (from_->IsInkSpace()) {
            std::transform(source, source + 4, inks, [](float ink) { return ink * percent; });
            source = inks;
        }
        GetTransform(intent, true)->Convert(source, target, 1);
        if (to_->IsInkSpace()) std::for_each_n(target, 4, [](float& ink) { ink /= percent; });
    }
    void TransformRow(const std::uint8_t* source, std::uint8_t* target, std::uint32_t count,
                      std::int32_t intent) override
    {
        GetTransform(intent, false)->Convert(source, target, count);
    }

private:
    CProfileConverter(const ProfilePtr& from, const ProfilePtr& to) : from_(from), to_(to) {}

    const ISmartPtr<Encoders::CColorTransform>& GetTransform(std::int32_t intent, bool floating)
    {
        intent = std::clamp(intent, 1, 4);
        const std::lock_guard lock(lock_);
        auto& transform = transforms_[floating][intent - 1];
        if (!transform)
            transform = Encoders::CColorTransform::Create(*from_, *to_, Encoders::RenderingIntent(intent), floating);
        return transform;
    }

    ProfilePtr from_, to_;
    /// For what is made late, and stays then.
    std::mutex lock_;
    ISmartPtr<Encoders::CColorTransform> transforms_[2][4];
};

constexpr std::uint32_t DefaultRGB = 2, DefaultCMYK = 3;

/// Inks as a press needs them.
ISmartPtr<IRGBHelper> CreateDefaultToCMYK()
{
    return CProfileConverter::Create(CApp::Instance().GetDefaultIccProfile(DefaultRGB),
                                     CApp::Instance().GetDefaultIccProfile(DefaultCMYK));
}

/// The host's, or that of the resource packs.
ProfilePtr TakeProfile(const StreamPtr& file, std::uint32_t kind)
{
    if (!file) return CApp::Instance().GetDefaultIccProfile(kind);
    const std::string data = ReadWholeStream(*TakeHostStream(file));
    ProfilePtr profile =
        Encoders::CColorProfile::Create({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()});
    const bool is_ink = kind == DefaultCMYK;
    const bool fits = profile && profile->GetChannelCount() == (is_ink ? 4 : 3) && profile->IsInkSpace() == is_ink &&
                      !profile->IsLab();
    if (!fits) ThrowError(Error::InvalidFormat);
    return profile;
}

} // namespace

ISmartPtr<IRGBHelper> CApp::CreateColorTransformer(bool to_cmyk, const StreamPtr& rgb, const StreamPtr& cmyk)
{
    const bool uses_profiles = settings_.GetOptionFlag();
    if (uses_profiles && (rgb || cmyk)) {
        const ProfilePtr screen = TakeProfile(rgb, DefaultRGB), press = TakeProfile(cmyk, DefaultCMYK);
        if (ISmartPtr<IRGBHelper> given = CProfileConverter::Create(to_cmyk ? screen : press, to_cmyk ? press : screen))
            return given;
        // Only the packs may be missing.
        if (screen && press) ThrowError(Error::InvalidFormat);
    }
    if (!to_cmyk) return MakeRef<CCMYKToRGB>();
    if (!uses_profiles) return MakeRef<CRGBToCMYK>();
    // Preparing a conversion takes longer than converting a picture.
    thread_local const ISmartPtr<IRGBHelper> by_profile = CreateDefaultToCMYK();
    return by_profile ? by_profile : MakeRef<CRGBToCMYK>();
}

} // namespace QV
