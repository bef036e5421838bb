// Predefined character maps and standard fonts, as the application object hands them out. They come from where Debian's
// packages put them, until the resource packs hold them.
#include "fonts/CMap.h"
#include "fonts/UnicodeMap.h"
#include "platform/App.h"
#include "platform/Log.h"

#include <map>

namespace QV {

namespace {

// Bounds how many failed names a cache keeps; once it is reached, names that are not cached yet
// get null without a look at the disk.
constexpr std::size_t MaximumMisses = 1000;

/// Names come from documents.
bool IsMapName(std::string_view name)
{
    // Without a slash or a leading dot, a name stays one file inside the collection's folder:
    // "../x" fails here.
    return !name.empty() && name.size() < 128 && name.front() != '.' &&
           std::all_of(name.begin(), name.end(), [](unsigned char character) {
               // The parameter is unsigned since std::isalnum is undefined for negative values,
               // which bytes above 127 may be as plain char.
               return std::isalnum(character) || character == '-' || character == '_' || character == '.';
           });
}

StreamPtr OpenFileIfThere(const std::u16string& path)
{
    // Turns a file that can't be opened into null, so that callers can go on to the next place.
    try {
        return OS::CFileSystem::Instance().OpenFile(path, OS::OpenMode::Existing);
    } catch (const CException&) {
        return nullptr;
    }
}

StreamPtr OpenMapFile(std::string_view name)
{
    static constexpr const char16_t* collections[] = {u"Adobe-Japan1", u"Adobe-GB1",    u"Adobe-CNS1",
                                                      u"Adobe-Korea1", u"Adobe-Japan2", u"Adobe-KR"};
    // The first folder that has the name wins, so the order above decides between maps of equal
    // names.
    for (const std::u16string_view collection : collections) {
        const std::u16string folder = u"/usr/share/poppler/cMap/" + std::u16string(collection) + u"/";
        if (const StreamPtr file = OpenFileIfThere(folder + std::u16string(name.begin(), name.end()))) return file;
    }
    return nullptr;
}

template<class Map>
class CMapCache {
public:
    ISmartPtr<Map> Get(std::string_view name)
    {
        const OS::CLockScope lock(OS::GetGlobalLock());
        // Failed names are found here too, as null entries, and cost no second search of the
        // folders.
        if (const auto found = maps_.find(name); found != maps_.end()) return found->second;
        if (!IsMapName(name) || misses_ >= MaximumMisses) return nullptr;
        // The empty entry answers a map that names itself as its parent.
        ISmartPtr<Map>& entry = maps_[std::string(name)];
        // The identity maps are made without a source, so they need no file.
        if (name == "Identity-H" || name == "Identity-V")
            entry = Map::Create(nullptr);
        else if (const StreamPtr source = OpenMapFile(name))
            entry = Map::Create(source.Get());
        // Names refused above are neither stored nor counted. The reference is still good here
        // even if Create added other names, since inserting into a std::map moves no entries.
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
    // Never deleted, so the maps stay usable while other static objects are destroyed at exit.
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
    // One map stands for the whole set. This goes past the caches, so each call opens the file
    // anew.
    return bool(OpenMapFile("UniGB-UTF16-H"));
}

StreamPtr CApp::GetStdFontStream(std::u16string_view name)
{
    static constexpr std::pair<std::u16string_view, std::u16string_view> files[] = {
        {u"Helvetica", u"NimbusSans-Regular"},
        {u"Helvetica-Bold", u"NimbusSans-Bold"},
        {u"Helvetica-Oblique", u"NimbusSans-Italic"},
        {u"Helvetica-BoldOblique", u"NimbusSans-BoldItalic"},
        {u"Times-Roman", u"NimbusRoman-Regular"},
        {u"Times-Bold", u"NimbusRoman-Bold"},
        {u"Times-Italic", u"NimbusRoman-Italic"},
        {u"Times-BoldItalic", u"NimbusRoman-BoldItalic"},
        {u"Courier", u"NimbusMonoPS-Regular"},
        {u"Courier-Bold", u"NimbusMonoPS-Bold"},
        {u"Courier-Oblique", u"NimbusMonoPS-Italic"},
        {u"Courier-BoldOblique", u"NimbusMonoPS-BoldItalic"},
        {u"Symbol", u"StandardSymbolsPS"},
        {u"ZapfDingbats", u"D050000L"},
        {u"Serif", u"NimbusRoman-Regular"},
        {u"Sans", u"NimbusSans-Regular"}};
    // Names must match exactly: "Courier-Bold" opens NimbusMonoPS-Bold.t1, while "courier-bold"
    // gets null, as does a file that isn't there.
    for (const auto& [font, file] : files)
        if (font == name) return OpenFileIfThere(u"/usr/share/fonts/type1/urw-base35/" + std::u16string(file) + u".t1");
    return nullptr;
}

} // namespace QV
