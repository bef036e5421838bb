// The predefined character maps, as the application object hands them out.
#include "fonts/CMap.h"
#include "fonts/UnicodeMap.h"
#include "platform/App.h"
#include "platform/Log.h"

#include <map>

namespace QV {

namespace {

// Finds predefined character maps by name and keeps them while the process runs. GetCMap and
// GetUMap have a CMapCache each, which looks for a file through OpenMapFile, lets the map class
// read it and remembers the outcome, even when there was no file. The global lock guards both
// caches.
constexpr std::size_t MaximumMisses = 1000;

/// Names come from documents.
bool IsMapName(std::string_view name)
{
    // With no slash and no dot in front, a name stays within the directory that it is appended to.
    return !name.empty() && name.size() < 128 && name.front() != '.' &&
           std::all_of(name.begin(), name.end(), [](unsigned char character) {
               return std::isalnum(character) || character == '-' || character == '_' || character == '.';
           });
}

StreamPtr OpenMapFile(std::string_view name)
{
    static constexpr const char16_t* collections[] = {u"Adobe-Japan1", u"Adobe-GB1",    u"Adobe-CNS1",
                                                      u"Adobe-Korea1", u"Adobe-Japan2", u"Adobe-KR"};
    for (const char16_t* collection : collections) {
        const std::u16string path = u"/usr/share/poppler/cMap/" + std::u16string(collection) + u"/";
        try {
            return OS::CFileSystem::Instance().OpenFile(path + std::u16string(name.begin(), name.end()),
                                                        OS::OpenMode::Existing);
        } catch (const CException&) {
            continue;
        }
    }
    return nullptr;
}

template<class Map>
class CMapCache {
public:
    ISmartPtr<Map> Get(std::string_view name)
    {
        const OS::CLockScope lock(OS::GetGlobalLock());
        if (const auto found = maps_.find(name); found != maps_.end()) return found->second;
        // Each miss leaves an entry behind, so without a limit a document could fill the memory
        // with invented names. Once it is reached, maps in the cache are still handed out, but no
        // new ones are loaded.
        if (!IsMapName(name) || misses_ >= MaximumMisses) return nullptr;
        // The empty entry answers a map that names itself as its parent.
        ISmartPtr<Map>& entry = maps_[std::string(name)];
        if (name == "Identity-H" || name == "Identity-V")
            entry = Map::Create(nullptr);
        else if (const StreamPtr source = OpenMapFile(name))
            entry = Map::Create(source.Get());
        if (!entry) ++misses_;
        return entry;
    }

private:
    std::map<std::string, ISmartPtr<Map>, std::less<>> maps_;
    std::size_t misses_ = 0;
};

} // namespace

ISmartPtr<CCMap> CApp::GetCMap(std::string_view name)
{
    // Not deleted, so that it outlasts whatever still asks for maps while the process ends.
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
    return bool(OpenMapFile("UniGB-UTF16-H"));
}

} // namespace QV
