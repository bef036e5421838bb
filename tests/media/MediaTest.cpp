/*
 * Plays real clips through the media service and compares what comes out with what is known about
 * them. Most films come from `CFilm`, whose left half gets brighter each second, so that a single
 * pixel tells which second is shown. Clips are asked for their formats and frames first; players
 * then run while `RunUntil` turns the program's loop, through which their reports arrive. What
 * needs a window is left out when there is no server for screens.
 */
#include "media/Media.h"
#include "Screen.h"
#include "media/Clips.h"
#include "media/MediaLibrary.h"
#include "platform/App.h"
#include "platform/graphics/BitmapData.h"
#include "platform/streams/ByteStreams.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>

#include <fstream>
#include <functional>

#include <unistd.h>

using namespace QV;
using namespace Tools;
using Media::PlayerState;

namespace {

class CListener final : public Media::IPlayerStatus {
public:
    bool OnStatus(PlayerState state, std::uint32_t) override
    {
        // The state is noted before the action runs, because the action may call the player, which
        // may report again at once. The list then still has the order in which things happened.
        states.push_back(state);
        if (action) action(state);
        return true;
    }
    bool Has(PlayerState state) const { return std::count(states.begin(), states.end(), state) > 0; }
    std::vector<PlayerState> states;
    std::function<void(PlayerState)> action;
};

/// Hears whoever calls it.
class CServer {
public:
    // The port is left at 0, so the system picks a free one, and `getsockname` tells which.
    // Without that call the address in `url` would have no usable port.
    CServer() : socket_(::socket(AF_INET, SOCK_STREAM, 0))
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        ::bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address);
        ::listen(socket_, 5);
        socklen_t length = sizeof address;
        ::getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &length);
        url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
    }
    ~CServer() { ::close(socket_); }
    // Connections are never accepted. The system completes them by itself and keeps them in the
    // queue, which makes the socket readable. The test doesn't wait, and once somebody has called,
    // the answer stays true.
    bool HasHeard() const
    {
        pollfd state{socket_, POLLIN, 0};
        return ::poll(&state, 1, 0) > 0;
    }
    std::string url;

private:
    int socket_;
};

// The first strings after the name are parts of a pipeline for `CFilm::Make`, where an empty one
// leaves out that track; the last two are the names that the clip has to report, empty for a track
// that isn't there.
struct SClipCase {
    const char* name;
    const char* video;
    const char* audio;
    const char* container;
    const char16_t* video_format;
    const char16_t* audio_format;
};

} // namespace

// The coder begins two frames before the first picture, and the file says so.
TEST(Media, FilmsInFragmentsAreAsLongAsTheyShow)
{
    std::ifstream file(TEST_FOLDER "/data/films/fragments.mp4", std::ios::binary);
    EXPECT_NEAR(OpenClip(std::string(std::istreambuf_iterator<char>(file), {}))->GetDuration(), 4000, 50);
}

TEST(Media, ClipsTellWhatTheyAreAndShowTheirFrames)
{
    const CFilm film;
    const SClipCase cases[] = {
        {"MP4", "openh264enc ! h264parse", "voaacenc", "mp4mux", u"H264", u"AAC"},
        // As browsers and screen recorders write it.
        {"MP4 in fragments", "openh264enc gop-size=10 ! h264parse", "voaacenc", "mp4mux fragment-duration=1000",
         u"H264", u"AAC"},
        {"WebM", "vp8enc deadline=1", "vorbisenc", "webmmux", u"video/x-vp8", u"audio/x-vorbis"},
        {"WMV", "avenc_wmv2 ! identity single-segment=true", "avenc_wmav2", "asfmux", u"video/x-wmv", u"WMA8"},
        {"MP3", "", "lamemp3enc", "identity", u"", u"MP3"},
        {"WAV", "", "identity", "wavenc", u"", u"PCM"},
        {"WAV, packed", "", "mulawenc", "wavenc", u"", u"MULAW"},
        {"AIFF", "", "audio/x-raw,format=S16BE", "aiffmux", u"", u"PCM"},
        {"WAV with fractions", "", "audio/x-raw,format=F32LE", "wavenc", u"", u"Float"},
    };
    for (const SClipCase& each : cases) {
        SCOPED_TRACE(each.name);
        const auto clip = OpenClip(film.Make(each.video, each.audio, each.container));
        // The sound is a little longer than the pictures: 176 buffers of 1024 samples at 44,100 a
        // second are about 4087 milliseconds. The tolerance allows for either length.
        EXPECT_NEAR(clip->GetDuration(), 4000, 200);
        EXPECT_EQ(clip->GetVideoCodecName(), each.video_format);
        EXPECT_EQ(clip->GetAudioCodecName(), each.audio_format);
        EXPECT_EQ(clip->GetAudioStreamCount(), 1u);
        EXPECT_EQ(clip->GetAudioSampleRate(), 44100u);
        // Tracks count from 0, so 1 is already past the only one.
        EXPECT_EQ(CodeOf([&] { clip->SelectAudioStream(1); }), Error::OutOfRange);
        if (!*each.video) {
            // A clip without pictures has -1 for its track, and asking for their size is an error
            // rather than an empty size.
            EXPECT_EQ(clip->GetVideoStream(), -1);
            EXPECT_EQ(CodeOf([&] { clip->GetFrameSize(); }), Error::InvalidUse);
            continue;
        }
        // Neither 322 nor 182 is a multiple of 16, the size of the blocks in which such coders
        // work. The frame must come back without the filling at its edges.
        EXPECT_EQ(clip->GetFrameSize(), qv_size(CFilm::Width, CFilm::Height));
        // WMV files don't tell.
        if (each.name != std::string("WMV")) {
            EXPECT_NEAR(clip->GetFrameRate(), CFilm::Rate, 0.01);
        }
        // Their rows are padded on the way.
        for (const int second : {2, 0, 3}) {
            // The order 2, 0, 3 makes the clip go back as well as forward. The 50 milliseconds
            // lead into the middle of a second's first frame, which lasts 100.
            const auto picture = clip->GetFrameImage(second * 1000 + 50);
            ASSERT_TRUE(picture);
            for (const std::uint32_t y : {2u, 90u, 179u}) {
                const std::uint8_t* row = picture->GetRow(y);
                // A pixel has three bytes. Column 150 is left of the border at 161 and column 170
                // right of it, both far enough away for the blur of packing. The greys of seconds
                // 0, 2 and 3 are 51, 144 and 190, so a tolerance of 6 can't confuse them.
                EXPECT_NEAR(row[150 * 3], CFilm::GetGrey(second), 6) << second << " " << y;
                EXPECT_NEAR(row[170 * 3], 0, 6) << second << " " << y;
            }
        }
        // A time behind the end gives no picture, not the last one.
        EXPECT_FALSE(clip->GetFrameImage(60'000));
    }
    // Browsers record films that don't say how long they are.
    const auto recorded = OpenClip(film.Make("vp8enc deadline=1", "vorbisenc", "webmmux streamable=true"));
    EXPECT_NEAR(recorded->GetDuration(), 4000, 200);
    // Its length had to be found out, and going to a place near the end has to work nevertheless.
    EXPECT_TRUE(recorded->GetFrameImage(3050));
    EXPECT_FALSE(recorded->GetFrameImage(60'000));
}

TEST(Media, EachTrackIsOneForItself)
{
    const CFilm film;
    const CTempFolder& folder = film.GetFolder();
    const std::string sound = " audiotestsrc num-buffers=40 ! audio/x-raw,rate=";
    const std::string picture = " videotestsrc num-buffers=20 pattern=";
    ASSERT_TRUE(folder.Run("gst-launch-1.0 -q matroskamux name=m ! filesink location=clip" + picture +
                           "red ! video/x-raw,width=64,height=64 ! vp8enc ! m." + picture +
                           "blue ! video/x-raw,width=128,height=64 ! vp8enc ! m." + sound +
                           "8000 ! taginject tags=language-code=en ! flacenc ! m." + sound +
                           "16000 ! taginject tags=language-code=de ! flacenc ! m."))
        << folder.output;
    const auto clip = OpenClip(folder.Read("clip"));
    ASSERT_EQ(clip->GetVideoStreamCount(), 2u);
    ASSERT_EQ(clip->GetAudioStreamCount(), 2u);
    // Begins with the second track, which isn't the one that a clip would show by itself, and then
    // goes back to the first.
    for (const std::int32_t track : {1, 0}) {
        clip->SelectVideoStream(track);
        clip->SelectAudioStream(track);
        // The tracks differ in all that can be asked for: the first is 64 wide, red and English,
        // the second 128 wide, blue and German.
        EXPECT_EQ(clip->GetFrameSize(), qv_size(64 + 64 * track, 64));
        EXPECT_EQ(clip->GetAudioStreamName(), track ? u"de" : u"en");
        const auto frame = clip->GetFrameImage(100);
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->GetWidth(), std::uint32_t(64 + 64 * track));
        // Red is the first byte of a pixel and blue the third, so `track * 2` picks the colour
        // that must be bright.
        EXPECT_GT(frame->GetRow(5)[track * 2], 200);

        CScreen* screen = CScreen::Get();
        if (!screen) continue;
        const xcb_window_t host = screen->CreateHost(100, 100);
        const ISmartPtr<Media::IPlayerEx> player = GetService().CreatePlayer();
        ASSERT_TRUE(player->Open(clip, true));
        player->GetSession()->SetVideoRect({0, 0, 100, 100});
        player->GetSession()->SetVideoWindow(host);
        EXPECT_TRUE(RunUntil([&] {
            const std::vector<std::uint32_t> pixels = screen->GetPixels(host);
            // On the screen the order is the other way round: blue is in the lowest byte, red 16
            // bits higher. The middle of the window is covered by the film whatever bars its
            // proportions leave.
            return !pixels.empty() && (pixels[50 * 100 + 50] >> (track ? 0 : 16) & 0xFF) > 200;
        })) << "what plays is the chosen track";
    }
}

TEST(Media, FilmsOfACameraOnItsSideAreUpright)
{
    // Cameras write down how they were held: a quarter to the right, where the header of a track has its matrix.
    std::string data = CFilm().MakeMP4();
    // From its name to its matrix a track header has 44 bytes, the four of the name included. The
    // first header found has to be that of the pictures.
    const std::size_t matrix = data.find("tkhd") + 44;
    ASSERT_LT(matrix + 36, data.size());
    // Five of the nine numbers are replaced, four bytes each. The length stays the same, so that
    // the places of the samples noted elsewhere in the file remain right.
    data.replace(matrix, 20, std::string("\0\0\0\0\0\1\0\0\0\0\0\0\xFF\xFF\0\0\0\0\0\0", 20));
    const auto clip = OpenClip(data);
    // Width and height change places, for the size that is told as well as for the picture.
    EXPECT_EQ(clip->GetFrameSize(), qv_size(CFilm::Height, CFilm::Width));
    const auto picture = clip->GetFrameImage(2050);
    ASSERT_TRUE(picture);
    ASSERT_EQ(picture->GetWidth(), std::uint32_t(CFilm::Height));
    // Byte 300 is column 100. A quarter to the right brings the left half to the top, so row 100
    // is bright and row 300, below the border at 161, is black.
    EXPECT_NEAR(picture->GetRow(100)[300], CFilm::GetGrey(2), 6);
    EXPECT_NEAR(picture->GetRow(300)[300], 0, 6);

    CScreen* screen = CScreen::Get();
    if (!screen) return;
    const xcb_window_t host = screen->CreateHost(CFilm::Height, CFilm::Width);
    const ISmartPtr<Media::IPlayerEx> player = GetService().CreatePlayer();
    ASSERT_TRUE(player->Open(clip, true));
    player->GetSession()->SetVideoRect({0, 0, CFilm::Height, CFilm::Width});
    player->GetSession()->SetVideoWindow(host);
    EXPECT_TRUE(RunUntil([&] {
        const std::vector<std::uint32_t> pixels = screen->GetPixels(host);
        const auto get = [&](int y) { return int(pixels[std::size_t(y) * CFilm::Height + 100] & 0xFF); };
        // The list is empty as long as the window can't be read, so this has to be asked before
        // `get` looks into it. Nothing was told to play, so the first second's grey is expected.
        return !pixels.empty() && std::abs(get(100) - CFilm::GetGrey(0)) < 8 && get(300) < 8;
    }));
}

TEST(Media, NobodyHearsThatAClipWasOpened)
{
    // Each text below names an address of this server, so whoever follows it leaves a connection
    // in the queue.
    const CServer server;
    const std::string hls =
        "#EXTM3U\n#EXT-X-VERSION:3\n#EXT-X-TARGETDURATION:5\n#EXTINF:5.0,\n" + server.url + "part.ts\n#EXT-X-ENDLIST\n";
    const std::string dash =
        "<?xml version=\"1.0\"?>\n<MPD xmlns=\"urn:mpeg:dash:schema:mpd:2011\" type=\"static\" "
        "mediaPresentationDuration=\"PT5S\" minBufferTime=\"PT1S\" profiles=\"urn:mpeg:dash:profile:isoff-main:2011\">"
        "<Period><AdaptationSet mimeType=\"video/mp4\"><Representation id=\"1\" bandwidth=\"1000\"><BaseURL>" +
        server.url + "a.mp4</BaseURL></Representation></AdaptationSet></Period></MPD>";
    // The three kinds of list have nothing in common but the address; each is recognised by other
    // means, and has to be refused by each way of opening a clip.
    const std::string list = "[playlist]\nFile1=" + server.url + "a.mp3\nNumberOfEntries=1\n";
    // Its frame is empty but for a name.
    const std::string tag("ID3\3\0\0\0\0\0\x0CTIT2\0\0\0\2\0\0\0a", 22);
    const OS::SMediaModule* library = Media::GetMediaLibrary();
    ASSERT_TRUE(library);
    struct SNobody final : OS::IPlaybackListener {
        void OnPrepared() override {}
        void OnEnd() override {}
        void OnFailure() override {}
    } nobody;
    for (const std::string& text : {hls, dash, list, tag + hls, tag + dash, tag + tag + hls}) {
        SCOPED_TRACE(text);
        EXPECT_EQ(CodeOf([&] { OpenClip(text); }), Error::InvalidFormat);
        // What describes a clip and what plays it choose their parts each for itself.
        CStreamSource data(MakeStream(text));
        // Playing begins only as far as it must to fail: `Pause` returns false, and below no frame
        // can be read either.
        EXPECT_FALSE(library->play(data, 0, 0, nobody)->Pause());
        OS::SVideoFrame frame;
        EXPECT_FALSE(library->read_frames(data, 0)->Read(0, frame));
        // Asked after all three attempts. As nothing empties the queue, one call makes this fail
        // for the texts that follow, too; the first failure is the one to look at.
        EXPECT_FALSE(server.HasHeard());
    }
}

TEST(Media, APlayerPlaysStopsSeeksAndTells)
{
    const CFilm film;
    const auto clip = OpenClip(film.MakeMP4());
    const ISmartPtr<Media::IPlayerEx> player = GetService().CreatePlayer();
    CListener listener;
    player->SetStatusSink(&listener);
    EXPECT_EQ(CodeOf([&] { player->Play(0); }), Error::InvalidUse);
    // A clip that was never given a film can't be played.
    EXPECT_EQ(CodeOf([&] { player->Open(GetService().CreateClipStream(), true); }), Error::InvalidParam);

    ASSERT_TRUE(player->Open(clip, true));
    // With `true`, `Open` returns only when the clip is ready, so both reports are there without a
    // turn of the loop.
    EXPECT_EQ(listener.states, (std::vector{PlayerState::Loading, PlayerState::Stopped}));
    // The number asks for repeated reports while the film plays; with 0 there are none, as the
    // comparison at the film's end shows.
    ASSERT_TRUE(player->Play(20));
    EXPECT_EQ(CodeOf([&] { player->Open(clip, true); }), Error::InvalidUse);
    EXPECT_TRUE(
        RunUntil([&] { return std::count(listener.states.begin(), listener.states.end(), PlayerState::Playing) > 3; }));
    EXPECT_GT(player->GetPosition(), 0);
    ASSERT_TRUE(player->Pause());
    const double place = player->GetPosition();
    // Players count in microseconds, clips in milliseconds: this is 3.2 of the film's 4 seconds.
    // Paused, the player tells the new place at once and exactly.
    player->Seek(3.2e6);
    EXPECT_EQ(player->GetPosition(), 3.2e6);
    EXPECT_NE(player->GetPosition(), place);
    ASSERT_TRUE(player->Play(0));
    EXPECT_GE(player->GetPosition(), 3.1e6);
    // To its end, and from the start again.
    listener.states.clear();
    EXPECT_TRUE(RunUntil([&] { return player->GetState() == PlayerState::Stopped; }));
    // Exactly one report may come at the end, and the player is back at 0 by then.
    EXPECT_EQ(listener.states, std::vector{PlayerState::Stopped});
    EXPECT_EQ(player->GetPosition(), 0);
    ASSERT_TRUE(player->Play(0));
    EXPECT_LT(player->GetPosition(), 3.9e6);

    // A listener may begin anew at the end, and goes on hearing of it.
    listener.action = [&](PlayerState state) {
        // Called from within the report of the end, so the player has to be ready for a new start
        // before it tells its listener.
        if (state == PlayerState::Stopped) player->Play(20);
    };
    player->Seek(3.9e6);
    listener.states.clear();
    // More than the report of the end has to arrive: the repeated ones of the new start are needed
    // to get past five.
    EXPECT_TRUE(RunUntil([&] { return listener.states.size() > 5; }));
    EXPECT_EQ(listener.states[0], PlayerState::Stopped);
    listener.action = nullptr;
    // It was at its end before the host came back to its loop. Then it goes on from elsewhere.
    player->Seek(3.9e6);
    ::usleep(300'000);
    // A tenth of a second was left, and the sleep took three, so the news of the end is already
    // waiting. The pause and the new place make it outdated, and the rounds of the loop below must
    // not turn it into a stop.
    player->Pause();
    player->Seek(1e6);
    for (int round = 0; round < 20; ++round) OS::PumpEvents();
    ASSERT_EQ(player->GetState(), PlayerState::Paused);
    ASSERT_TRUE(player->Play(0));
    EXPECT_TRUE(RunUntil([&] { return player->GetPosition() > 1.1e6; }));
    ASSERT_TRUE(player->Stop());

    // Nobody waits for this one, and its listener lets go of everything.
    ISmartPtr<Media::IPlayerEx> other = GetService().CreatePlayer();
    CListener last;
    last.action = [&](PlayerState state) {
        // Lets go of the player while it is still calling its listener. It must not touch itself
        // afterwards unless something else keeps it alive.
        if (state == PlayerState::Stopped) other = nullptr;
    };
    other->SetStatusSink(&last);
    // With `false` nothing is waited for, so the first stop is reported from the loop in
    // `RunUntil`.
    ASSERT_TRUE(other->Open(clip, false));
    EXPECT_TRUE(RunUntil([&] { return !other; }));
}

TEST(Media, AFilmThatBreaksOffEnds)
{
    const CFilm film;
    // Its table of contents comes first, and half of its pictures are missing.
    std::string data = film.Make("openh264enc ! h264parse", "voaacenc", "mp4mux faststart=true");
    // With the table in front the clip still opens and claims its full length, but the samples for
    // the later part are gone.
    data.resize(data.size() / 2);
    std::string noise = data;
    // The second half of what is left becomes noise that is the same in each run, so here the
    // samples exist but can't be decoded.
    for (std::size_t index = data.size() / 2; index < data.size(); ++index) noise[index] = char(index * 37 >> 3);
    for (const std::string& broken : {data, noise}) {
        const ISmartPtr<Media::IPlayerEx> player = GetService().CreatePlayer();
        CListener listener;
        player->SetStatusSink(&listener);
        ASSERT_TRUE(player->Open(OpenClip(broken), true));
        // Starts shortly before the damage, so that the player runs into it soon.
        player->Seek(1.6e6);
        player->Play(0);
        EXPECT_TRUE(RunUntil([&] { return player->GetState() == PlayerState::Stopped; }));
        EXPECT_EQ(listener.states.back(), PlayerState::Stopped);
        EXPECT_EQ(player->GetPosition(), 0);
        // The listener was made after the player and goes away first, so the player must forget it
        // here.
        player->SetStatusSink(nullptr);
    }
}

TEST(Media, VideoStaysInItsWindowAndOutlivesIt)
{
    CScreen* screen = CScreen::Get();
    if (!screen) GTEST_SKIP() << "no server for screens";
    const CFilm film;
    const ISmartPtr<Media::IPlayerEx> player = GetService().CreatePlayer();
    ASSERT_TRUE(player->Open(OpenClip(film.MakeMP4()), true));
    const xcb_window_t host = screen->CreateHost(600, 400);
    const ISmartPtr<OS::IMediaSession> session = player->GetSession();
    // Edges are rounded to whole pixels: 9.6 becomes 10 and 20.4 becomes 20. The film then covers
    // columns 10 to 331, which is why 9 and 333 below still belong to the host.
    session->SetVideoRect({9.6, 20.4, 322, 182});
    session->SetVideoWindow(host);
    const auto get_pixel = [&](int x, int y) {
        const std::vector<std::uint32_t> pixels = screen->GetPixels(host);
        // Without pixels the result is -1, whose lowest byte is 255. That is far from the
        // brightest grey, 190, so `shows` is false then.
        return pixels.empty() ? -1 : int(pixels[std::size_t(y) * 600 + std::size_t(x)]);
    };
    const auto shows = [&](int second, int x, int y) {
        return std::abs((get_pixel(x, y) & 0xFF) - CFilm::GetGrey(second)) < 8;
    };
    // The lowest byte of this colour is 153, and the grey of second 2 is 144. The difference of 9
    // is just outside the tolerance in `shows`, so a bare window isn't taken for the film; a wider
    // tolerance would break this.
    constexpr int host_color = 0x336699;
    EXPECT_TRUE(RunUntil([&] { return shows(0, 12, 22) && shows(0, 168, 200); }));
    EXPECT_EQ(get_pixel(9, 22), host_color);
    EXPECT_EQ(get_pixel(12, 19), host_color);
    EXPECT_EQ(get_pixel(333, 22), host_color);
    // Paused, it follows the place and the size that it gets, and keeps its proportions.
    player->Seek(2.5e6);
    EXPECT_TRUE(RunUntil([&] { return shows(2, 12, 22); }));
    session->SetVideoRect({100, 100, 161, 291});
    // At a width of 161 the film is 91 high. Centred in 291 rows it begins at 100 + (291 - 91) / 2
    // = 200, so row 245 shows it and row 110 is in the black bar above.
    EXPECT_TRUE(RunUntil([&] { return shows(2, 102, 245) && get_pixel(102, 110) == 0; }));
    EXPECT_EQ(get_pixel(12, 22), host_color);

    // Zoomed in, it may be as large as no picture can be. Its middle is at 100 now.
    session->SetVideoRect({-16'000, -9'000, 32'200, 18'200});
    // The rectangle is the film a hundred times enlarged, with its middle at -16,000 + 16,100 =
    // 100. Column 80 is in the bright half from top to bottom, and column 599 in the black one.
    EXPECT_TRUE(RunUntil([&] { return shows(2, 80, 5) && shows(2, 80, 395) && get_pixel(599, 200) == 0; }));
    session->SetVideoRect({100, 100, 161, 291});

    // Keys go on reaching the host while the film covers the screen.
    const xcb_window_t focused = screen->GetFocused();
    session->SetFullScreen(true);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(screen->GetServer())).data->root;
    const auto covers = [&] {
        // The whole screen is read, as the film has left the host's window; its rows are 1000
        // pixels long.
        const std::vector<std::uint32_t> pixels = screen->GetPixels(root);
        return !pixels.empty() && std::abs(int(pixels[400 * 1000 + 5] & 0xFF) - CFilm::GetGrey(2)) < 8;
    };
    EXPECT_TRUE(RunUntil(covers));
    // The focus has to be where it was before, or keys would go to the film.
    EXPECT_EQ(screen->GetFocused(), focused);
    session->SetFullScreen(false);
    EXPECT_TRUE(RunUntil([&] { return !covers(); }));

    // Whoever closes his window has not to think of the film.
    ASSERT_TRUE(player->Play(0));
    xcb_destroy_window(screen->GetServer(), host);
    xcb_flush(screen->GetServer());
    const double place = player->GetPosition();
    // The host's window is gone, and the film has to go on for another 0.3 seconds. From 2.5
    // seconds there is enough of it left.
    EXPECT_TRUE(RunUntil([&] { return player->GetPosition() > place + 3e5; }));
    // A place may be set while there is no window; the next one is given afterwards.
    session->SetVideoRect({0, 0, 50, 50});
    const xcb_window_t next = screen->CreateHost(600, 400);
    session->SetVideoWindow(next);
    EXPECT_TRUE(player->Stop());
    // Takes the film out of its window again, which has to work for a stopped player as well.
    session->SetVideoWindow(0);
}
