// How GStreamer reads a clip.
#pragma once

#include "AiffSound.h"
#include "Pipeline.h"
#include "WholeFilm.h"
#include "system/ByteStream.h"

#include <gst/app/gstappsrc.h>

namespace QV::Films {

/// Playlists and descriptions of streams are no clips: they lead to other places, and playing one would tell whoever
/// wrote it that it was opened.
class CClipInput {
public:
    static constexpr const char* Address = "appsrc://";

    explicit CClipInput(IByteSource& clip)
        : whole_(CWholeFilm::Create(clip)),
          sound_(CAiffSound::Create(clip)),
          clip_(whole_   ? *whole_
                : sound_ ? *sound_
                         : clip)
    {}
    CClipInput(const CClipInput&) = delete;
    CClipInput& operator=(const CClipInput&) = delete;

    /// `reader` has the signal "source-setup", and opens the address above.
    void Attach(gpointer reader);

private:
    static void SetUpSource(gpointer, GstElement* source, CClipInput* input);
    void Push(GstAppSrc* source, guint count);

    const std::unique_ptr<CWholeFilm> whole_;
    const std::unique_ptr<CAiffSound> sound_;
    IByteSource& clip_;
    std::uint64_t position_ = 0;
};

} // namespace QV::Films
