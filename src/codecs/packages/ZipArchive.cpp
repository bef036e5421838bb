#include "codecs/packages/ZipArchive.h"

#include "base/Ascii.h"
#include "codecs/Limits.h"
#include "codecs/filters/ZStream.h"
#include "codecs/packages/ZipFormat.h"
#include "codecs/packages/ZipInflater.h"
#include "platform/streams/ByteStreams.h"
#include "platform/streams/StreamReaders.h"

#include <algorithm>

namespace QV::ZIP {

namespace {

std::uint8_t Fold(char byte)
{
    return std::uint8_t(Ascii::ToLower(byte));
}

std::uint32_t ComputeCrc32(const StreamPtr& stream)
{
    constexpr std::uint32_t block = 65536;
    CStreamAccess access(stream, block);
    uLong crc = 0;
    std::uint32_t length = 0;
    while (const std::uint8_t* bytes = access.ReadChunk(length)) crc = crc32(crc, bytes, length);
    return std::uint32_t(crc);
}

/// Takes only as much as an entry states to hold.
class CLimitedSink final : public IByteSink {
public:
    CLimitedSink(QV::IStream& target, std::uint64_t limit) : sink_(target), left_(limit) {}

    void Write(const void* data, std::size_t count) override
    {
        const std::size_t part = std::size_t(std::min<std::uint64_t>(count, left_));
        if (part) sink_.Write(data, part);
        left_ -= part;
    }
    bool IsFull() const { return left_ == 0; }

private:
    CStreamSink sink_;
    std::uint64_t left_;
};

} // namespace

bool NameOrder::operator()(std::string_view left, std::string_view right) const
{
    return std::lexicographical_compare(left.begin(), left.end(), right.begin(), right.end(),
                                        [](char a, char b) { return Fold(a) < Fold(b); });
}

StreamPtr CreateTempStream()
{
    constexpr std::uint32_t limit = 8 << 20;
    const ISmartPtr<ISmartStream> stream = CreateMemoryStream();
    stream->SetMemoryLimit(limit);
    return stream;
}

// Entries

bool Archive::Entry::IsDeflated() const
{
    return method_ == Deflated;
}

std::uint64_t Archive::Entry::GetSize() const
{
    return method_ == 0 || IsDeflated() || !data_ ? size_ : data_->GetSize();
}

void Archive::Entry::SetData(const StreamPtr& stream, bool compress)
{
    if (!stream) ThrowError(Error::InvalidParam);
    const std::uint32_t crc = ComputeCrc32(stream);
    StreamPtr data = stream;
    // Other programs refuse a packed nothing.
    const bool deflates = compress && stream->GetSize() != 0;
    if (deflates) {
        data = CreateTempStream();
        stream->Rewind();
        Filters::CZStream(stream, true, Z_BEST_COMPRESSION, true).Deflate(*data);
    }
    size_ = stream->GetSize();
    crc_ = crc;
    method_ = deflates ? Deflated : 0;
    data_ = std::move(data);
    texts_ = nullptr;
}

StreamPtr Archive::Entry::Extract() const
{
    if (!data_ || data_->GetSize() == 0) return CreateMemoryStream();
    if (!IsDeflated()) return CreateStreamSection(data_, 0, data_->GetSize());
    // A small file may state any size: it fills no disk.
    if (size_ > COutputBudget::Default) return OpenStream();
    const StreamPtr result = CreateTempStream();
    CLimitedSink sink(*result, size_);
    // Enough for one more piece, so that the sink gets all it takes.
    constexpr std::uint64_t one_piece = 1 << 20;
    COutputBudget budget(size_ + one_piece);
    data_->Rewind();
    try {
        Filters::CZStream(data_, false, Z_DEFAULT_COMPRESSION, true).Inflate(sink, budget);
    } catch (const CException& error) {
        if (!sink.IsFull() || error.GetCode() != Error::InvalidFormat) throw;
    }
    result->Rewind();
    return result;
}

void Archive::Entry::TakeText(std::uint32_t weight) const
{
    const std::uint64_t size = GetSize();
    const bool is_bloated = size > Limits::PackedText && size / Limits::TextExpansion > data_->GetSize();
    if (texts_)
        // More than there ever is, so that the archive knows of it.
        texts_->Take(is_bloated ? std::numeric_limits<std::uint64_t>::max()
                                : MultiplySizes(size, weight, Error::InvalidFormat));
    else if (is_bloated)
        ThrowError(Error::InvalidFormat);
    texts_ = nullptr;
}

StreamPtr Archive::Entry::OpenStream() const
{
    if (!data_ || !IsDeflated()) return Extract();
    return MakeRef<CInflatingStream>(CreateStreamSection(data_, 0, data_->GetSize()), size_);
}

// The list

Archive::Archive() : texts_(Limits::PackedText) {}

Archive::Entry* Archive::FindEntry(std::string_view name)
{
    const auto found = entries_.find(name);
    return found == entries_.end() ? nullptr : &found->second;
}

Archive::Entry& Archive::GetEntry(std::string_view name, bool create)
{
    if (Entry* entry = FindEntry(name)) return *entry;
    if (!create || name.empty()) ThrowError(Error::InvalidParam);
    Entry& entry = entries_[std::string(name)];
    entry.name_ = name;
    return entry;
}

void Archive::RemoveEntry(std::string_view name)
{
    const auto found = entries_.find(name);
    if (found == entries_.end()) ThrowError(Error::InvalidParam);
    removed_.push_back(entries_.extract(found));
    Entry& entry = removed_.back().mapped();
    entry.data_ = nullptr;
    entry.size_ = entry.crc_ = 0;
    entry.method_ = 0;
}

std::uint64_t Archive::GetPackedSize() const
{
    std::uint64_t size = 0;
    for (const auto& [name, entry] : entries_)
        if (entry.data_) size += entry.data_->GetSize();
    return size;
}

void Archive::EnumEntries(const std::function<bool(const std::string&)>& use) const
{
    for (const auto& [name, entry] : entries_)
        if (!use(name)) return;
}

} // namespace QV::ZIP
