// Which bytes of a file a signature covers.
#pragma once

#include "platform/streams/Stream.h"

#include <optional>
#include <string>
#include <vector>

namespace QV::PDF {

/// The whole of a file, or of what it was when it was signed, but for one gap that holds the signature's value and
/// nothing else. A signature over any other ranges proves nothing, since what a reader sees may stand outside of them.
///
/// It reads as a stream of the covered bytes.
class CSignedRanges final : public CRefCounter<ISequentialStream> {
public:
    /// The value that stands in the gap.
    const std::string& GetContents() const { return contents_; }
    /// False when the file has grown since.
    bool ReachesEnd() const;
    std::uint64_t GetEnd() const { return end_; }

    std::uint64_t GetSize() override { return gap_start_ + end_ - gap_end_; }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override;
    /// Code 0x4008.
    std::uint32_t Write(const void* data, std::uint32_t count) override;

private:
    friend ISmartPtr<CSignedRanges> ReadSignedRanges(const StreamPtr& file, const std::vector<std::int64_t>& numbers);
    template<class T, class... Arguments>
    friend ISmartPtr<T> QV::MakeRef(Arguments&&... arguments);
    CSignedRanges(const StreamPtr& file, std::uint64_t gap_start, std::uint64_t gap_end, std::uint64_t end,
                  std::string contents)
        : file_(file),
          gap_start_(gap_start),
          gap_end_(gap_end),
          end_(end),
          contents_(std::move(contents))
    {}

    StreamPtr file_;
    std::uint64_t gap_start_;
    std::uint64_t gap_end_;
    std::uint64_t end_;
    std::string contents_;
    std::uint64_t position_ = 0;
};

/// From the numbers of a "ByteRange". Null when they are anything but the two ranges around one gap.
ISmartPtr<CSignedRanges> ReadSignedRanges(const StreamPtr& file, const std::vector<std::int64_t>& numbers);

} // namespace QV::PDF
