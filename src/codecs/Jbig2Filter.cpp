/*
 * Decodes one page of JBIG2 data with the jbig2dec library and writes it as rows of one bit per
 * pixel. Global segments, if there are some, are read first in a context of their own, which then
 * becomes the shared context for the page's segments. All contexts draw on one allocator with a
 * fixed limit. The finished page is inverted row by row and passed through a fitter that knows the
 * wanted size.
 */
#include "codecs/Jbig2Filter.h"

#include "codecs/Limits.h"
#include "codecs/RowFitter.h"
#include "platform/Log.h"
#include "platform/StreamReaders.h"

#include <cstddef>
#include <cstdlib>
#include <jbig2.h>

namespace QV::Filters {

namespace {

/// Headers ask for memory as they like, so all of it is counted.
class CBoundedAllocator : public Jbig2Allocator {
public:
    CBoundedAllocator() : Jbig2Allocator{Allocate, Free, Reallocate} {}

private:
    // Each block is preceded by its size, which `Free` needs for the count. A header as large as
    // the strictest alignment keeps the memory behind it aligned for all ordinary types.
    static constexpr std::size_t HeaderSize = alignof(std::max_align_t);

    static void* Allocate(Jbig2Allocator* self, std::size_t size) { return Reallocate(self, nullptr, size); }
    static void Free(Jbig2Allocator* self, void* memory)
    {
        if (!memory) return;
        char* block = static_cast<char*>(memory) - HeaderSize;
        static_cast<CBoundedAllocator*>(self)->used_ -= *reinterpret_cast<std::size_t*>(block);
        std::free(block);
    }
    // Null memory makes this a plain allocation. On failure the old block and the count stay as
    // they were.
    static void* Reallocate(Jbig2Allocator* self, void* memory, std::size_t size)
    {
        std::size_t& used = static_cast<CBoundedAllocator*>(self)->used_;
        char* block = memory ? static_cast<char*>(memory) - HeaderSize : nullptr;
        const std::size_t old_size = block ? *reinterpret_cast<std::size_t*>(block) : 0;
        // The first test keeps the sum in the second from wrapping around. With 90 MB in use,
        // growing a block from 10 to 20 MB would make 100 and is refused, as the limit is 96.
        if (size > Limits::Jbig2Memory || used - old_size + size > Limits::Jbig2Memory) return nullptr;
        block = static_cast<char*>(std::realloc(block, size + HeaderSize));
        if (!block) return nullptr;
        *reinterpret_cast<std::size_t*>(block) = size;
        // Counted only after `realloc` has succeeded.
        used = used - old_size + size;
        return block + HeaderSize;
    }

    std::size_t used_ = 0;
};

void LogMessage(void*, const char* message, Jbig2Severity severity, std::uint32_t)
{
    if (severity >= JBIG2_SEVERITY_WARNING) Log::WriteLine(5, "JBIG2: ", message);
}

/// One reading of segments.
class CSegments {
public:
    CSegments(CBoundedAllocator& allocator, Jbig2Options options, Jbig2GlobalCtx* shared)
        : context_(jbig2_ctx_new(&allocator, options, shared, LogMessage, nullptr))
    {
        if (!context_) ThrowError(Error::Library);
    }
    ~CSegments()
    {
        // The page goes back to the context it came from, so it must be released before that is
        // freed.
        if (page_) jbig2_release_page(context_, page_);
        if (context_) jbig2_ctx_free(context_);
    }
    CSegments(const CSegments&) = delete;
    CSegments& operator=(const CSegments&) = delete;

    void Feed(const StreamPtr& stream)
    {
        CStreamAccess access(stream, 1 << 20);
        std::uint32_t length;
        // An error ends the reading but is not thrown: what was read before may still give a page.
        while (const std::uint8_t* chunk = access.ReadChunk(length))
            if (jbig2_data_in(context_, chunk, length) < 0) return;
    }
    /// Null when no page came out.
    const Jbig2Image* GetPage()
    {
        // Closes a page whose end segment is missing, so that data cut short can still be shown.
        jbig2_complete_page(context_);
        page_ = jbig2_page_out(context_);
        return page_;
    }
    // The library takes the context over; clearing the pointer keeps the destructor from freeing
    // it again.
    Jbig2GlobalCtx* TurnIntoShared() { return jbig2_make_global_ctx(std::exchange(context_, nullptr)); }

private:
    Jbig2Ctx* context_;
    Jbig2Image* page_ = nullptr;
};

/// Some writers embed whole files, with their header.
Jbig2Options GetOptions(IStream& data)
{
    constexpr std::uint8_t signature[] = {0x97, 'J', 'B', '2', '\r', '\n', 0x1A, '\n'};
    std::uint8_t start[sizeof signature];
    data.Rewind();
    // Data shorter than the signature count as embedded.
    const bool is_file = data.Read(start, sizeof start) == sizeof start && !std::memcmp(start, signature, sizeof start);
    return is_file ? Jbig2Options(0) : JBIG2_OPTIONS_EMBEDDED;
}

} // namespace

void CJbig2Filter::Decode(const StreamPtr& input, IStream& output)
{
    // Declared first and so destroyed last: the contexts below free their memory through it. For
    // the same reason `shared` stands before the segments that refer to it.
    CBoundedAllocator allocator;
    const auto free_shared = [](Jbig2GlobalCtx* context) { jbig2_global_ctx_free(context); };
    std::unique_ptr<Jbig2GlobalCtx, decltype(free_shared)> shared(nullptr, free_shared);
    if (const StreamPtr globals = ParamObject("JBIG2Globals")) {
        CSegments segments(allocator, JBIG2_OPTIONS_EMBEDDED, nullptr);
        segments.Feed(globals);
        shared.reset(segments.TurnIntoShared());
    }
    CSegments segments(allocator, GetOptions(*input), shared.get());
    segments.Feed(input);
    const Jbig2Image* page = segments.GetPage();
    // No page leaves the output empty, without an error.
    if (!page) return;

    const CRowFitter::Size wanted{std::uint64_t(std::max(ParamInteger("Width", 0), 0)),
                                  std::uint64_t(std::max(ParamInteger("Height", 0), 0))};
    CRowFitter fitter(output, GetBudget(), {page->width, page->height}, wanted, 1, 0xFF);
    std::vector<std::uint8_t> row(page->stride);
    for (std::uint32_t y = 0; y < page->height && !fitter.IsFull(); ++y) {
        const std::uint8_t* source = page->data + std::size_t(y) * page->stride;
        // JBIG2 marks black with 1, PDF samples with 0: 0x80, one black pixel at the left, becomes
        // 0x7F.
        for (std::size_t index = 0; index < row.size(); ++index) row[index] = std::uint8_t(~source[index]);
        fitter.WriteRow(row.data());
    }
    fitter.Finish();
}

} // namespace QV::Filters
