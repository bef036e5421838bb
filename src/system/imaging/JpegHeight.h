// JPEG data whose header leaves the height open, as some scanners write them.
#pragma once

#include "system/ByteStream.h"

#include <algorithm>
#include <cstdint>

namespace QV::Imaging {

/// Puts the missing height into the bytes that it hands on: the one that stands behind the first pass, else the one
/// that the caller knows from elsewhere. All other data pass through as they are.
class JpegHeightSource final : public IByteSource {
public:
    /// 0 when nothing is known. The source must outlive this one.
    JpegHeightSource(IByteSource& source, std::uint32_t known_height) : source_(source), height_(known_height) {}

    /// Looks for the gap. Call once, with the place where the picture starts.
    void Complete(std::uint64_t start)
    {
        std::uint8_t segment[7];
        std::uint64_t place = start + 2;
        bool has_filling = false;
        while (source_.ReadAt(place, segment, sizeof segment) == sizeof segment && segment[0] == 0xFF) {
            const std::uint8_t marker = segment[1];
            const bool is_frame =
                marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
            if (is_frame) {
                if (segment[5] == 0 && segment[6] == 0) gap_ = place + 5;
                is_plain_ = start == 0 && !has_filling && gap_ == 0;
                break;
            }
            // Markers may have filling before them.
            has_filling |= marker == 0xFF;
            place += marker == 0xFF ? 1 : 2 + (segment[2] << 8 | segment[3]);
        }
        if (gap_) FindHeight();
    }

    /// See `JpegHeader`.
    bool IsPlain() const { return is_plain_; }

    std::uint64_t GetSize() override { return source_.GetSize(); }
    std::size_t ReadAt(std::uint64_t position, void* buffer, std::size_t count) override
    {
        const std::size_t read = source_.ReadAt(position, buffer, count);
        const std::uint8_t bytes[] = {std::uint8_t(height_ >> 8), std::uint8_t(height_)};
        for (std::uint64_t index = 0; gap_ && index < 2; ++index)
            if (gap_ + index >= position && gap_ + index < position + read)
                static_cast<std::uint8_t*>(buffer)[gap_ + index - position] = bytes[index];
        return read;
    }

private:
    void FindHeight()
    {
        constexpr std::uint8_t marker[] = {0xFF, 0xDC, 0, 4};
        std::uint8_t buffer[16384];
        std::size_t read = 0;
        for (std::uint64_t place = gap_; (read = source_.ReadAt(place, buffer, sizeof buffer)) >= 6;
             place += read - 5) {
            std::uint8_t* const end = buffer + read - 2;
            const std::uint8_t* const found = std::search(std::begin(buffer), end, marker, marker + 4);
            if (found == end) continue;
            height_ = std::uint32_t(found[4] << 8 | found[5]);
            return;
        }
    }

    IByteSource& source_;
    std::uint32_t height_;
    std::uint64_t gap_ = 0;
    bool is_plain_ = false;
};

} // namespace QV::Imaging
