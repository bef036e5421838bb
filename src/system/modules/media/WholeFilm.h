// Films in fragments, as browsers and screen recorders write them.
#pragma once

#include "system/ByteStream.h"

#include <memory>
#include <string>

namespace QV::Films {

/// Such an MP4 file with one table for all of it, as other files have it. GStreamer would find neither its end nor the
/// frame of a time.
class CWholeFilm final : public IByteSource {
public:
    /// Null for all other clips. This one must outlive the film.
    static std::unique_ptr<CWholeFilm> Create(IByteSource& clip);

    std::uint64_t GetSize() override { return start_.size() + clip_.GetSize(); }
    std::size_t ReadAt(std::uint64_t position, void* buffer, std::size_t count) override;

private:
    CWholeFilm(IByteSource& clip, std::string start) : clip_(clip), start_(std::move(start)) {}

    IByteSource& clip_;
    /// In front of the clip, all of which then counts as data.
    std::string start_;
};

} // namespace QV::Films
