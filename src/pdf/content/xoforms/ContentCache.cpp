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
        /// Nothing when the content is the same with any.
        std::optional<IDictionary*> resources;
        ISmartPtr<CContentStream> content;
    };
    void Keep(const IStreamObject& stream, const Entry& entry, std::uint64_t entry_size)
    {
        // Large content takes more time to draw than to read.
        if (entry_size > Limits::SharedContent / 64) return;
        if (size + entry_size > Limits::SharedContent) {
            entries.clear();
            size = 0;
        }
        size += entry_size;
        entries[&stream] = entry;
    }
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
        if (entry.stamp == stamp && entry.resources.value_or(resources) == resources) return entry.content;
    }
    const StreamPtr data = stream.GetDecodedData();
    auto content = MakeRef<CContentStream>(data, resources);
    cache.Keep(stream, {stamp, resources, content}, data->GetSize());
    return content;
}

void ShareContent(IStreamObject& stream, const ISmartPtr<CContentStream>& content)
{
    stream.GetOwner().GetCache<CContentCache>().Keep(stream, {stream.GetChangeStamp(), {}, content},
                                                     stream.GetRawData()->GetSize());
}

} // namespace QV::PDF::Content
