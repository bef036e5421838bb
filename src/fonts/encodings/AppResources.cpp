// Predefined character maps, as the application object hands them out.
#include "base/Ascii.h"
#include "fonts/encodings/CMap.h"
#include "fonts/encodings/UnicodeMap.h"
#include "platform/App.h"
#include "platform/Log.h"

#include <map>

namespace QV {

namespace {

constexpr std::size_t MaximumMisses = 1000;

/// Names come from documents: none may lead anywhere but to an entry of its own.
template<class Text>
bool IsEntryName(const Text& name)
{
    return !name.empty() && name.size() < 128 && std::all_of(name.begin(), name.end(), [](auto character) {
        return Ascii::IsLetter(character) || Ascii::IsDigit(character) || character == '-' || character == '_' ||
               character == '.';
    });
}

std::u16string ToPath(std::string_view name)
{
    return {name.begin(), name.end()};
}

template<class Map>
class CMapCache {
public:
    ISmartPtr<Map> Get(std::string_view name)
    {
        const OS::CLockScope lock(OS::GetGlobalLock());
        if (const auto found = maps_.find(name); found != maps_.end()) return found->second;
        if (!IsEntryName(name)) return nullptr;
        // The empty entry answers a map that names itself as its parent.
        const auto entry = maps_.emplace(name, nullptr).first;
        entry->second = Load(name);
        if (entry->second || ++misses_ <= MaximumMisses) return entry->second;
        maps_.erase(entry);
        return nullptr;
    }

private:
    static ISmartPtr<Map> Load(std::string_view name)
    {
        if (name == "Identity-H" || name == "Identity-V") return Map::Create(nullptr);
        try {
            const StreamPtr source = CApp::Instance().OpenStorageStream(ResourcePack::CJK, ToPath(name));
            if (!source) return nullptr;
            const std::string data = ReadMapText(*source);
            if (!CReadyMapReader::IsReady(data)) return Map::Create(source.Get());
            CReadyMapReader reader(data, Map::Kind);
            return Map::Create(reader);
        } catch (const CException&) {
            // A page with other letters is better than none.
            return nullptr;
        }
    }

    std::map<std::string, ISmartPtr<Map>, std::less<>> maps_;
    std::size_t misses_ = 0;
};

} // namespace

ISmartPtr<CCMap> CApp::GetCMap(std::string_view name)
{
    static auto& cache = *new CMapCache<CCMap>;
    Log::WriteLine(5, "GetCMap: ", name);
    return cache.Get(name);
}

ISmartPtr<CUMap> CApp::GetUMap(std::string_view name)
{
    static auto& cache = *new CMapCache<CUMap>;
    Log::WriteLine(5, "GetUMap: ", name);
    return cache.Get(name);
}

bool CApp::HasCJKStorage()
{
    return LoadStorage(ResourcePack::CJK);
}

} // namespace QV
