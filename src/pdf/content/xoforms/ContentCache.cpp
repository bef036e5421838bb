#include "pdf/content/xoforms/ContentCache.h"

#include "pdf/content/Limits.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DOMService.h"

#include <unordered_map>

namespace QV::PDF::Content {

namespace {

/// Objects stay where they are as long as their document.
class CContentCache final : public CBaseMemObject {
public:
    struct Entry {
        std::uint64_t stamp = 0;
        IDictionary* resources = nullptr;
        ISmartPtr<CContentStream> content;
    };
    std::unordered_map<const IStreamObject*, Entry> entries;
    std::uint64_t size = 0;
};

} // namespace

ISmartPtr<CContentStream> GetSharedContent(IStreamObject& stream, IDictionary* resources)
{
    // Edits that wait in the form's wrapper are newer than its data.
    if (auto* form = QueryInterface<CXOForm>(stream.GetDocObject()); form && form->IsModified())
        return form->GetContentStream();
    CContentCache& cache = stream.GetOwner().GetCache<CContentCache>();
    const std::uint64_t stamp = stream.GetChangeStamp();
    if (const auto found = cache.entries.find(&stream); found != cache.entries.end()) {
        const CContentCache::Entry& entry = found->second;
        if (entry.stamp == stamp && entry.resources == resources) return entry.content;
    }
    const StreamPtr data = stream.GetDecodedData();
    auto content = MakeRef<CContentStream>(data, resources);
    const std::uint64_t size = data->GetSize();
    // Large content takes more time to draw than to read.
    if (size > Limits::SharedContent / 64) return content;
    if (cache.size + size > Limits::SharedContent) {
        cache.entries.clear();
        cache.size = 0;
    }
    cache.size += size;
    cache.entries[&stream] = {stamp, resources, content};
    return content;
}

} // namespace QV::PDF::Content
