/*
 * Checks recording from cameras and microphones through the media service: the listing of devices,
 * the length and content of films, which formats combine, and what is left after a camera or the
 * disk fails. The tests run against devices that a GStreamer plugin from the build folder brings,
 * so the plugin path is set during static initialisation. A test finds a device, starts it, waits
 * until the plugin has counted enough buffers, stops it and opens the result as a clip. Waiting on
 * counts rather than on the clock keeps slow machines from giving short films.
 */
#include "media/Clips.h"
#include "media/Media.h"
#include "platform/App.h"
#include "platform/files/FileSystem.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

using namespace QV;
using namespace Tools;
using Media::IMediaDevice;
using Media::RecorderState;

namespace {

// Before GStreamer starts.
const int has_devices = ::setenv("GST_PLUGIN_PATH", BUILD_FOLDER "/test-devices", true);

using DevicePtr = ISmartPtr<IMediaDevice>;

DevicePtr Find(std::u16string_view name, std::u16string_view format)
{
    // An empty format leaves the device without a SetFormat call, which some tests need. A missing
    // device throws, so callers use the result unchecked.
    DevicePtr device = GetService().FindDevice(name);
    if (!device) throw std::runtime_error("no such device");
    if (!format.empty()) device->SetFormat(format);
    return device;
}

/// Until the last camera, or the last microphone, has sent so much.
bool RecordUntil(bool pictures, int count)
{
    // Loading the same file that GStreamer loads gives the same library and so the same counters.
    // The handle is static and is never closed.
    static void* const devices = ::dlopen(BUILD_FOLDER "/test-devices/libgsttestdevices.so", RTLD_NOW);
    const auto count_sent = reinterpret_cast<int (*)(bool)>(::dlsym(devices, "CountSent"));
    return RunUntil([&] { return count_sent(pictures) >= count; });
}

} // namespace

TEST(Recording, ListsMicrophonesFirst)
{
    std::vector<std::u16string> names;
    for (DevicePtr device = GetService().GetNextDevice(nullptr); device;
         device = GetService().GetNextDevice(device.Get())) {
        names.push_back(device->GetName());
        EXPECT_EQ(device->GetState(), RecorderState::None);
    }
    // A name that is missing gives end(), so the two comparisons below also prove that both
    // devices were listed.
    const auto get_place = [&](std::u16string_view name) { return std::find(names.begin(), names.end(), name); };
    EXPECT_LT(get_place(u"Test microphone"), get_place(u"Test camera"));
    EXPECT_LT(get_place(u"Test camera"), names.end());
    EXPECT_FALSE(GetService().FindDevice(u"test camera"));
    EXPECT_EQ(CodeOf([] { GetService().FindDevice(u""); }), Error::InvalidParam);
}

TEST(Recording, FilmsAreAsLongAsTheyWereRecorded)
{
    const DevicePtr camera = Find(u"Test camera", u"H264"), microphone = Find(u"Test microphone", u"AAC");
    EXPECT_FALSE(camera->Stop());
    const auto get_milliseconds = [start = std::chrono::steady_clock::now()] {
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    };
    ASSERT_TRUE(camera->Start(microphone));
    EXPECT_EQ(CodeOf([&] { camera->Start(nullptr); }), Error::InvalidUse);
    ASSERT_TRUE(RecordUntil(true, 15));
    ASSERT_TRUE(camera->TogglePause());
    EXPECT_EQ(camera->GetState(), RecorderState::Paused);
    // The clock is read after the pause has begun and again before it ends, so the time taken by
    // both switches stays in the upper limit.
    const double time = camera->GetRecordedTime(), pause = get_milliseconds();
    std::this_thread::sleep_for(std::chrono::milliseconds(700));
    EXPECT_EQ(camera->GetRecordedTime(), time);
    EXPECT_EQ(CodeOf([&] { camera->GetRecording(); }), Error::InvalidUse);
    const double paused = get_milliseconds() - pause;
    ASSERT_TRUE(camera->TogglePause());
    ASSERT_TRUE(RecordUntil(true, 30));
    ASSERT_TRUE(camera->Stop());
    const double longest = get_milliseconds() - paused;
    const StreamPtr film = camera->GetRecording();
    const auto clip = OpenClip(film);
    // Thirty pictures are about 1000 ms, hence the lower limit of 900. Had the 700 ms of pause
    // been filmed too, the length would be near 1700 and pass the upper limit.
    for (const double length : {clip->GetDuration(), camera->GetRecordedTime() / 1000}) {
        EXPECT_GT(length, 900);
        EXPECT_LT(length, longest + 120);
    }
    EXPECT_EQ(clip->GetAudioCodecName(), u"AAC");
    EXPECT_TRUE(clip->GetFrameImage(clip->GetDuration() - 150));

    // The next one, without sound, leaves the first alone.
    const std::string first = ReadAll(*film);
    ASSERT_TRUE(camera->Start(nullptr));
    ASSERT_TRUE(RecordUntil(true, 5));
    ASSERT_TRUE(camera->Stop());
    EXPECT_EQ(OpenClip(camera->GetRecording())->GetAudioStreamCount(), 0u);
    EXPECT_EQ(ReadAll(*film), first);
}

TEST(Recording, FormatsGoTogetherOrNot)
{
    const struct {
        const char16_t* video;
        const char16_t* audio;
        const char16_t* codec;
    } cases[] = {{u"H264", u"MP3", u"MP3"},  {u"WMV3", u"WMA9", u"WMA8"}, {u"", u"AAC", u"AAC"},
                 {u"", u"MP3", u"MP3"},      {u"", u"WMA9", u"WMA8"},     {u"H264", u"WMA9", nullptr},
                 {u"WMV3", u"AAC", nullptr}, {u"h264", u"AAC", nullptr},  {u"", u"H264", nullptr}};
    // A null codec means that Start must refuse the pair. An empty video format means that the
    // microphone records alone.
    for (const auto& each : cases) {
        SCOPED_TRACE(::testing::PrintToString(std::u16string(each.video) + u" " + each.audio));
        const DevicePtr microphone = Find(u"Test microphone", each.audio);
        const DevicePtr camera = *each.video ? Find(u"Test camera", each.video) : nullptr;
        const DevicePtr device = camera ? camera : microphone;
        ASSERT_EQ(device->Start(camera ? microphone : nullptr), each.codec != nullptr);
        if (!each.codec) continue;
        // Nine pictures are about 300 ms, enough for the frame asked for at 100 ms.
        ASSERT_TRUE((!camera || RecordUntil(true, 9)) && RecordUntil(false, 9));
        ASSERT_TRUE(device->Stop());
        const auto clip = OpenClip(device->GetRecording());
        EXPECT_EQ(clip->GetAudioCodecName(), each.codec);
        EXPECT_EQ(clip->GetVideoStreamCount(), camera ? 1u : 0u);
        EXPECT_TRUE(!camera || clip->GetFrameImage(100));
    }
    const DevicePtr microphone = Find(u"Test microphone", u"AAC");
    EXPECT_EQ(CodeOf([&] { microphone->Start(microphone); }), Error::InvalidUse);
    EXPECT_FALSE(Find(u"Test camera", u"")->Start(nullptr));
}

TEST(Recording, WhatWasRecordedBeforeTheCameraFailedIsThere)
{
    const DevicePtr camera = Find(u"Camera with a loose plug", u"H264");
    ASSERT_TRUE(camera->Start(Find(u"Test microphone", u"AAC")));
    // Nobody calls Stop here: the failure itself ends the recording after about 15 pictures, or
    // 500 ms. Stop afterwards still reports success.
    EXPECT_TRUE(RunUntil([&] { return camera->GetState() == RecorderState::Finished; }));
    EXPECT_TRUE(camera->Stop());
    const auto clip = OpenClip(camera->GetRecording());
    EXPECT_GT(clip->GetDuration(), 450);
    EXPECT_TRUE(clip->GetFrameImage(300));
}

TEST(Recording, AFullDiskIsNoFilm)
{
    const DevicePtr camera = Find(u"Test camera", u"H264");
    OS::CFileSystem::Instance().SetTempFilesEnabled(false);
    EXPECT_FALSE(camera->Start(nullptr));
    OS::CFileSystem::Instance().SetTempFilesEnabled(true);

    // Writing past the size limit raises this signal, which would end the process. Ignored, it
    // lets the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit old{};
    ::getrlimit(RLIMIT_FSIZE, &old);
    // Only the soft limit is lowered. The hard one stays, or an ordinary process could not raise
    // the limit again.
    const rlimit small{150'000, old.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_TRUE(camera->Start(nullptr));
    EXPECT_TRUE(RunUntil([&] { return camera->GetState() == RecorderState::None; }));
    ::setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_FALSE(camera->Stop());
    EXPECT_EQ(CodeOf([&] { camera->GetRecording(); }), Error::InvalidUse);
    EXPECT_FALSE(camera->GetRecorder()->GetOutputStream()) << "the disk has its room back";
    // It can go on elsewhere.
    EXPECT_TRUE(camera->Start(nullptr));
}
