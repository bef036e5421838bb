// The document's colour spaces.
#include "pdf/content/ColorSpace.h"
#include "pdf/core/DOMService.h"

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
    object = ResolveObject(object);
    if (!object) return GetDeviceColorSpace(family);
    if (object->GetType() == ObjectType::Name) return CreateColorSpaceTransformer(object);
    auto& spaces = GetCache<CColorSpaces>().spaces;
    const auto known = spaces.find(object);
    if (known != spaces.end()) return known->second;
    const ColorSpacePtr space = CreateColorSpaceTransformer(object);
    spaces.emplace(object, space);
    return space;
}

} // namespace QV::PDF
