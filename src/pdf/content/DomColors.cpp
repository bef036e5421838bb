// The document's colour spaces.
#include "pdf/content/ColorSpace.h"
#include "pdf/core/DOMService.h"
#include "platform/App.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

/// Objects stay where they are as long as their document.
class CColorSpaces final : public CBaseMemObject {
public:
    std::unordered_map<const IObject*, ColorSpacePtr> spaces;
};

} // namespace

ISmartPtr<ICSTransformer> IDOMService::GetColorSpace(ColorSpaceFamily family, IObject* object)
{
    // Resolved first, so that a reference and the object it leads to share one cache entry.
    object = ResolveObject(object);
    if (!object) return GetDeviceColorSpace(family);
    // Names are created anew at each call and never enter the cache.
    if (object->GetType() == ObjectType::Name) return CreateColorSpaceTransformer(object);
    auto& spaces = GetCache<CColorSpaces>().spaces;
    const auto known = spaces.find(object);
    if (known != spaces.end()) return known->second;
    const ColorSpacePtr space = CreateColorSpaceTransformer(object);
    // Kept even if creation gave null, so a colour space that can't be read is tried only once.
    spaces.emplace(object, space);
    return space;
}

ISmartPtr<IRGBHelper> IDOMService::GetColorTransformer(bool to_cmyk)
{
    return CApp::Instance().CreateColorTransformer(to_cmyk);
}

// Kinds 1 and 2 both get sRGB; any other gives null, which callers must expect.
ISmartPtr<Encoders::CColorProfile> IDOMService::GetIccProfile(std::uint32_t kind)
{
    return kind == 1 || kind == 2 ? Encoders::CColorProfile::CreateSRGB() : nullptr;
}

} // namespace QV::PDF
