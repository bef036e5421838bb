// Single pictures of a film.
#pragma once

#include "ClipInput.h"
#include "system/MediaModule.h"

#include <atomic>

namespace QV::Films {

class CFrameReader final : public OS::IFrameReader {
public:
    /// Null without GStreamer's usual elements.
    static std::unique_ptr<OS::IFrameReader> Create(IByteSource& clip, std::uint32_t track);
    bool Read(double time, OS::SVideoFrame& frame) override;

private:
    CFrameReader(IByteSource& clip, std::uint32_t track, Object<GstElement> pipeline);
    static void TakeTrack(GstElement*, GstPad* pad, CFrameReader* reader);

    CClipInput input_;
    /// Those before the one that is wanted.
    std::atomic<std::uint32_t> tracks_to_skip_;
    CPipeline pipeline_;
    Object<GstElement> converter_;
    Object<GstElement> pictures_;
};

} // namespace QV::Films
