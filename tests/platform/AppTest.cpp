#include "platform/App.h"
#include "platform/ClusterHeap.h"
#include "platform/Log.h"

#include "TestTools.h"

#include <thread>

using namespace QV;
using namespace Tools;

TEST(App, AllThreadsGetOneObject)
{
    std::vector<IApplication*> found(8);
    std::vector<std::thread> threads;
    for (IApplication*& application : found) threads.emplace_back([&] { application = EntryPoint(); });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(std::count(found.begin(), found.end(), &CApp::Instance()), 8);
}

TEST(App, WinAnsiBytes)
{
    const std::pair<char16_t, int> cases[] = {{0x20AC, 128}, {0x2022, 149}, {0x41, 65}, {1, 0},
                                              {0xAD, 173},   {0x81, 0},     {0x7F, 0},  {0x6F22, 0}};
    for (const auto& [character, byte] : cases) EXPECT_EQ(EntryPoint()->LookupCodeTable(character), byte);
}

TEST(App, Languages)
{
    IAppSettings& settings = EntryPoint()->GetSettings();
    EXPECT_EQ(settings.GetLanguage(), 0x656Eu);
    settings.SetLanguage('d' << 8 | 'e');
    EXPECT_EQ(CodeOf([&] { settings.SetLanguage('D' << 8 | 'E'); }), Error::InvalidUse);
    EXPECT_EQ(CodeOf([&] { settings.SetLanguage('x' << 8 | 'x'); }), Error::InvalidUse);
    EXPECT_EQ(settings.GetLanguage(), LanguageCode('d' << 8 | 'e'));
    settings.SetLanguage(0x656E);
}

TEST(App, SettingsRefuseNullPointers)
{
    IAppSettings& settings = EntryPoint()->GetSettings();
    const char16_t* const nothing = nullptr;
    EXPECT_EQ(Tools::CodeOf([&] { settings.SetNameSetting(nothing); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { settings.SetPathSetting(nothing); }), Error::InvalidUse);
    settings.SetNameSetting(u"name");
    EXPECT_EQ(settings.GetNameSetting(), u"name");
    settings.SetNameSetting(u"");
}

TEST(App, PicturesFromPixels)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    const std::uint8_t rows[] = {0x80, 0x00, 0x00, 0x80};
    const ISmartPtr<Graphics::IBitmapDataEx> picture = factory.CreateStreamBitmap(9, 2, Graphics::PixelGrey1, rows);
    std::uint8_t grey[18];
    picture->ReadGrey(0, 0, 9, 2, grey);
    EXPECT_EQ(grey[0] + grey[1] + grey[9] + grey[17], 255 + 0 + 0 + 255);
    EXPECT_EQ(CodeOf([&] { factory.CreateStreamBitmap(1, 1, Graphics::PixelIndexed8, rows); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { factory.CreateStreamBitmap(0xFFFFFFFF, 0xFFFFFFFF, Graphics::PixelRGB24, rows); }),
              Error::InvalidParam);
}

// The log reads its configuration once in a process, so these run the test `LogHelper.Writes` in processes of their
// own. Without a configuration it only shows that a silent log harms nobody.
namespace {

class LogProcess : public testing::Test {
protected:
    std::string Run(const std::string& configuration)
    {
        std::filesystem::create_directories(folder_ / "PDFVelantroSDK12");
        folder_.Write("PDFVelantroSDK12/LogConfig", configuration);
        const std::string program = std::filesystem::read_symlink("/proc/self/exe").string();
        // This process may have been given only a part of the tests.
        EXPECT_TRUE(folder_.Run("env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX XDG_CONFIG_HOME=$PWD '" + program +
                                "' --gtest_filter=LogHelper.Writes"))
            << folder_.output;
        return folder_.output;
    }
    CTempFolder folder_;
};

} // namespace

TEST(LogHelper, Writes)
{
    CApp::Instance().WriteHostLog(u"from the host");
    EXPECT_EQ(CodeOf([] { ThrowError(Error::InvalidUse); }), Error::InvalidUse);
    Log::WriteLine(4, "number ", 7, "text ", u"ü", " ", 1.5, true);
    Log::WriteLine(6, "too much");
    OS::CClusterHeap().Alloc(100'000'000);
}

TEST_F(LogProcess, WritesUtf16IntoItsFile)
{
    EXPECT_EQ(Run("LogLevel : 4 ;;nonsense; LogFile : a b.log").find("QV"), std::string::npos);
    ASSERT_TRUE(folder_.Run("iconv -f UTF-16 -t UTF-8 ab.log")) << folder_.output;
    const std::string& text = folder_.output;
    EXPECT_TRUE(text.starts_with("QV: PDF Velantro SDK, Version 12.0.0.0; time ")) << text;
    for (const char* line : {"; level 4 \n", "\nQV# from the host\n", "\nQV: ErrorInvalidUse!\n",
                             "\nQV: number 7 text ü 1.500 true\n", "\nQV: Expand cluster size in heap to "})
        EXPECT_NE(text.find(line), std::string::npos) << line << text;
    EXPECT_EQ(text.find("too much"), std::string::npos);
}

TEST_F(LogProcess, GoesOnWhenItsDiskIsFull)
{
    ASSERT_TRUE(folder_.Run("ln -s /dev/full full.log"));
    EXPECT_NE(Run("loglevel:5;logfile:full.log").find("QV# from the host\n"), std::string::npos);
    EXPECT_EQ(Run("loglevel:0").find("QV"), std::string::npos);
}
