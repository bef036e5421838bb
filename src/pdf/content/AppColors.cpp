// What the application object does with colours.
#include "pdf/content/ColorSpace.h"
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

} // namespace

ISmartPtr<IRGBHelper> CApp::CreateColorTransformer(bool to_cmyk)
{
    if (to_cmyk) return MakeRef<CRGBToCMYK>();
    return MakeRef<CCMYKToRGB>();
}

} // namespace QV
