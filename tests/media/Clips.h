// Films and sounds to play, made by GStreamer's own program.
#pragma once

#include "Patience.h"
#include "TestTools.h"
#include "media/Media.h"
#include "platform/App.h"
#include "system/Timer.h"

#include <thread>

namespace Tools {

/// Runs the program's loop as a host does; false when it lasts too long.
template<class Condition>
bool RunUntil(Condition condition)
{
    const auto end = std::chrono::steady_clock::now() + Patience;
    while (!condition() && std::chrono::steady_clock::now() < end) {
        QV::OS::PumpEvents();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return condition();
}

inline QV::Media::IMedia& GetService()
{
    return *QV::CApp::Instance().GetFactory().GetMediaService();
}

inline QV::ISmartPtr<QV::Media::IClipStream> OpenClip(const QV::StreamPtr& film)
{
    QV::ISmartPtr<QV::Media::IClipStream> clip = GetService().CreateClipStream();
    clip->Open(film);
    return clip;
}
inline QV::ISmartPtr<QV::Media::IClipStream> OpenClip(const std::string& film)
{
    return OpenClip(MakeStream(film));
}

/// Four seconds. The left half is brighter in each, the right half black.
class CFilm {
public:
    static constexpr int Width = 322, Height = 182, Rate = 10, Seconds = 4;

    CFilm()
    {
        std::string data = "YUV4MPEG2 W322 H182 F10:1 Ip A1:1 C420\n";
        for (int frame = 0; frame < Rate * Seconds; ++frame) {
            data += "FRAME\n";
            const std::string row =
                std::string(Width / 2, char(GetLuma(frame / Rate))) + std::string(Width / 2, char(16));
            for (int y = 0; y < Height; ++y) data += row;
            data.append(Width * Height / 2, char(128));
        }
        folder_.Write("film.y4m", data);
    }

    /// The file that the program writes, with sound beside the pictures: "x264enc ! mp4mux name=file ! …". `%` stands
    /// for one of the two.
    std::string Make(const std::string& video, const std::string& audio, const std::string& container) const
    {
        const std::string pictures =
            video.empty() ? "" : "filesrc location=film.y4m ! y4mdec ! videoconvert ! " + video;
        const std::string sound =
            audio.empty() ? "" : "audiotestsrc num-buffers=176 ! audio/x-raw,rate=44100 ! audioconvert ! " + audio;
        if (!folder_.Run("gst-launch-1.0 -q " + container + " name=file ! filesink location=clip " +
                         (video.empty() ? "" : pictures + " ! file. ") + (audio.empty() ? "" : sound + " ! file.")))
            return {};
        return folder_.Read("clip");
    }
    std::string MakeMP4() const { return Make("openh264enc ! h264parse", "voaacenc", "mp4mux"); }

    static int GetLuma(int second) { return 60 + 40 * second; }
    /// What a grey of that brightness becomes on a screen.
    static int GetGrey(int second) { return (GetLuma(second) - 16) * 255 / 219; }
    const CTempFolder& GetFolder() const { return folder_; }

private:
    CTempFolder folder_;
};

} // namespace Tools
