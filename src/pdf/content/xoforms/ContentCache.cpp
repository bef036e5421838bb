/*
 * Hands out the parsed operators of a stream from a cache that belongs to the document, and reads
 * the stream only when no entry fits. An entry fits while the stream's change stamp is the same
 * and the resources are those it was read with. Operators can also be put in directly: the stream
 * then gets data that are written from them at the first access. The cache has a size limit and is
 * emptied as a whole when it would pass it.
 */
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
        // The stream's change stamp when the entry was made; with another stamp the entry is not
        // used.
        std::uint64_t stamp = 0;
        /// Nothing when the content is the same with any.
        std::optional<IDictionary*> resources;
        ISmartPtr<CContentStream> content;
    };
    ISmartPtr<CContentStream> Read(const StreamPtr& data, IDictionary* resources)
    {
        constexpr std::uint64_t small = 1024, enough = 1 << 20;
        if (data->GetSize() > small) return MakeRef<CContentStream>(data, resources);
        // Beyond 1 MiB a new heap takes over. The pointer is shared, so letting go of the old heap
        // here doesn't end it for others that hold it.
        if (!small_ones || small_ones->GetReservedSize() > enough)
            small_ones = std::make_shared<OS::CClusterHeap>(4, 4096);
        const auto content = MakeRef<CContentStream>(small_ones);
        content->Load(data, resources);
        return content;
    }
    void Keep(const IStreamObject& stream, const Entry& entry, std::uint64_t entry_size)
    {
        // Large content takes more time to draw than to read.
        if (entry_size > Limits::SharedContent / 64) return;
        // Were the limit 640, entries above 10 would not be kept at all. At a size of 635, one of
        // 10 would make 645, so everything is dropped first and the size is 10 afterwards.
        // Contents that callers hold live on through their own pointers.
        if (size + entry_size > Limits::SharedContent) {
            entries.clear();
            size = 0;
        }
        size += entry_size;
        entries[&stream] = entry;
    }
    std::unordered_map<const IStreamObject*, Entry> entries;
    std::uint64_t size = 0;
    /// Where the operators of short content lie. Pages have thousands of such forms, for which memory of their own
    /// would take longer than to read them.
    std::shared_ptr<OS::CClusterHeap> small_ones;
};

/// What operators say, as bytes from the first question on.
class CUnwrittenData final : public CRefCounter<IStream> {
public:
    explicit CUnwrittenData(const ISmartPtr<CContentStream>& content) : content_(content) {}
    std::uint64_t GetSize() override { return Data().GetSize(); }
    void Rewind() override { Data().Rewind(); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override { return Data().Read(buffer, count); }
    std::uint32_t Write(const void* data, std::uint32_t count) override { return Data().Write(data, count); }
    std::uint64_t GetPosition() override { return Data().GetPosition(); }
    void Seek(std::uint64_t distance, SeekOrigin origin) override { Data().Seek(distance, origin); }
    void SetSize(std::uint64_t size) override { Data().SetSize(size); }
    void CopyTo(IStream& target, std::uint64_t count) override { Data().CopyTo(target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override
    {
        return Data().GetDirectBuffer(length, position);
    }
    const std::uint64_t* GetMemoryVersion() override { return Data().GetMemoryVersion(); }
    ISmartPtr<IStream> CreateView() override { return Data().CreateView(); }

private:
    // Every call above comes through here, so even asking for the size writes the operators. They
    // are let go only once the bytes exist: if writing throws, the next call can try again.
    IStream& Data()
    {
        if (!data_) data_ = content_->Write();
        content_ = nullptr;
        return *data_;
    }

    ISmartPtr<CContentStream> content_;
    StreamPtr data_;
};

} // namespace

ISmartPtr<CContentStream> GetSharedContent(IStreamObject& stream, IDictionary* resources)
{
    // Edits that wait in the form's wrapper are newer than its data.
    if (auto* form = QueryInterface<CXOForm>(stream.GetDocObject()); form && form->IsModified())
        return form->GetContentStream();
    CContentCache& cache = stream.GetOwner().GetCache<CContentCache>();
    // Taken before the data are read. Should the stream change in between, the entry counts as
    // outdated rather than as current.
    const std::uint64_t stamp = stream.GetChangeStamp();
    if (const auto found = cache.entries.find(&stream); found != cache.entries.end()) {
        const CContentCache::Entry& entry = found->second;
        // A stored null is not the same as nothing: it means read without resources, and fits only
        // a call without them. Nothing fits any call.
        if (entry.stamp == stamp && entry.resources.value_or(resources) == resources) return entry.content;
    }
    bool is_complete = true;
    const StreamPtr data = GetContentData(&stream, &is_complete);
    // Thrown before Keep, so content that is cut short never gets into the cache.
    if (!is_complete) ThrowError(Error::InvalidFormat);
    const ISmartPtr<CContentStream> content = cache.Read(data, resources);
    cache.Keep(stream, {stamp, resources, content}, data->GetSize());
    return content;
}

void SetSharedContent(IStreamObject& stream, const ISmartPtr<CContentStream>& content)
{
    // Comes before the stamp is asked for below, since the entry must carry the stamp that the
    // stream has with its new data.
    stream.SetRawData(MakeRef<CUnwrittenData>(content));
    // An estimate in bytes, as measuring the data would write them: 1000 operators count as 12000.
    constexpr std::uint64_t usual_operator = 12;
    stream.GetOwner().GetCache<CContentCache>().Keep(stream, {stream.GetChangeStamp(), {}, content},
                                                     content->GetOperators().size() * usual_operator);
}

} // namespace QV::PDF::Content
