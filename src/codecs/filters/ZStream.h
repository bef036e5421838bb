// zlib over our streams.
#pragma once

#include "base/Guards.h"
#include "platform/streams/Stream.h"
#include "system/ByteStream.h"

#include <memory>
#include <zlib.h>

namespace QV::Filters {

/// One inflating or deflating of a stream, in the zlib format or raw. Code 0x4000 when the library fails.
class CZStream {
public:
    CZStream(const StreamPtr& source, bool is_compressing, int level = Z_DEFAULT_COMPRESSION, bool is_raw = false);
    ~CZStream();
    CZStream(const CZStream&) = delete;
    CZStream& operator=(const CZStream&) = delete;

    /// From the source's position on. Damaged data end quietly with what they gave. Leaves the source anywhere.
    void Inflate(IByteSink& target, COutputBudget& budget);
    /// Where in the source the data ended that were inflated; 0 when they broke off.
    std::uint64_t GetEnd() const { return end_; }
    /// Whether something in them made no sense.
    bool IsDamaged() const { return is_damaged_; }
    /// From the source's position to its end; an empty source gives nothing at all.
    void Deflate(IStream& target);

private:
    /// The next piece of the source; where it lies in memory, all of it at once.
    bool Fill();

    StreamPtr source_;
    bool is_compressing_;
    z_stream library_{};
    std::uint64_t position_;
    std::uint64_t end_ = 0;
    bool is_damaged_ = false;
    std::unique_ptr<std::uint8_t[]> input_;
};

} // namespace QV::Filters
