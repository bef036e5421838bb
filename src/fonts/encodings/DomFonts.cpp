// What a document does for its fonts.
#include "fonts/encodings/CMap.h"
#include "fonts/encodings/UnicodeMap.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/Containers.h"
#include "platform/App.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

/// The embedded maps of a document by their text, since programs write the same one for many fonts.
template<class Map>
class CEmbeddedMaps final : public CBaseMemObject {
public:
    template<class FindParent>
    ISmartPtr<Map> Get(IStreamObject& stream, FindParent find_parent)
    {
        const StreamPtr data = stream.GetDecodedData();
        if (!data || data->GetSize() == 0) return nullptr;
        // The empty entry answers a map that names itself as its parent.
        if (depth_ >= FontLimits::MapDepth) return nullptr;
        const auto [entry, is_new] = maps_.try_emplace(ReadMapText(*data));
        ISmartPtr<Map>& map = entry->second;
        if (!is_new) return map;
        const CDepthGuard guard(depth_, FontLimits::MapDepth);
        map = Map::Create(data.Get(), find_parent(stream.Get("UseCMap")));
        return map;
    }

private:
    std::uint32_t depth_ = 0;
    std::unordered_map<std::string, ISmartPtr<Map>> maps_;
};

} // namespace

ISmartPtr<CCMap> IDOMService::GetCMap(IObject* object)
{
    if (const IName* name = As<IName>(object)) return CApp::Instance().GetCMap(name->GetName());
    IStreamObject* stream = As<IStreamObject>(object);
    if (!stream) return nullptr;
    return GetCache<CEmbeddedMaps<CCMap>>().Get(*stream, [this](IObject* parent) { return GetCMap(parent); });
}

ISmartPtr<CUMap> IDOMService::GetUnicodeMap(IObject* object)
{
    if (const IName* name = As<IName>(object)) return CApp::Instance().GetUMap(name->GetName());
    IStreamObject* stream = As<IStreamObject>(object);
    if (!stream) return nullptr;
    return GetCache<CEmbeddedMaps<CUMap>>().Get(*stream, [this](IObject* parent) { return GetUnicodeMap(parent); });
}

} // namespace QV::PDF
