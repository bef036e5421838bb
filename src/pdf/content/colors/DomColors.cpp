// The document's colour spaces.
#include "pdf/content/colors/ColorSpace.h"
#include "pdf/core/DOMService.h"
#include "platform/App.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

/// Objects stay where they are as long as their document.
class CColorSpaces final : public CBaseMemObject {
public:
    struct Known {
        std::uint64_t stamp;
        ColorSpacePtr space;
    };
    std::unordered_map<const IObject*, Known> spaces;
};

class CDefaultProfiles final : public CBaseMemObject {
public:
    ISmartPtr<Encoders::CColorProfile> profiles[3];
};

} // namespace

ISmartPtr<ICSTransformer> IDOMService::GetColorSpace(ColorSpaceFamily family, IObject* object)
{
    object = ResolveObject(object);
    if (!object) return GetDeviceColorSpace(family);
    if (object->GetType() == ObjectType::Name) return CreateColorSpaceTransformer(object);
    auto& spaces = GetCache<CColorSpaces>().spaces;
    const std::uint64_t stamp = object->IsContainer() ? static_cast<CContainer*>(object)->GetLastChange() : 0;
    const auto known = spaces.find(object);
    if (known != spaces.end() && known->second.stamp == stamp) return known->second.space;
    const ColorSpacePtr space = CreateColorSpaceTransformer(object);
    spaces[object] = {stamp, space};
    return space;
}

ISmartPtr<IRGBHelper> IDOMService::GetColorTransformer(bool to_cmyk)
{
    return CApp::Instance().CreateColorTransformer(to_cmyk);
}

ISmartPtr<Encoders::CColorProfile> IDOMService::GetIccProfile(std::uint32_t kind)
{
    if (kind < 1 || kind > 3) return nullptr;
    auto& profile = GetCache<CDefaultProfiles>().profiles[kind - 1];
    if (!profile) profile = CApp::Instance().GetDefaultIccProfile(kind);
    return profile;
}

} // namespace QV::PDF
