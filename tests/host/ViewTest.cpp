// The program with a window, used by pointer and keys.
#include "Screen.h"
#include "TestTools.h"

#include <gtest/gtest.h>

#include <utility>

#include <unistd.h>

using namespace Tools;

namespace {

/// Everything happens in other programs, on a screen that this one has started.
class View : public ::testing::TestWithParam<bool> {
protected:
    void SetUp() override
    {
        if (!CScreen::Get()) GTEST_SKIP() << "no server for screens";
        const std::string manager = GetParam() ? "openbox >log 2>&1 & echo $! >> programs; sleep 1; " : "";
        ASSERT_TRUE(Do(manager +
                       "'" BUILD_FOLDER "/velantro' view '" TEST_FOLDER
                       "/../samples/welcome.pdf' >log 2>&1 & echo $! >> programs; "
                       "timeout 20 xdotool search --sync --onlyvisible --name welcome.pdf > window; sleep 1"));
    }
    void TearDown() override { Do("kill $(cat programs)"); }
    bool Do(const std::string& commands) const { return folder_.Run(commands); }
    /// Pointer and keys, in the window.
    void Use(const std::string& actions) const
    {
        ASSERT_TRUE(Do("w=$(head -1 window); xdotool " + actions)) << folder_.output;
    }
    std::string GetPicture() const
    {
        Do("xwd -silent -id $(head -1 window) | md5sum");
        return folder_.output;
    }
    /// The other program takes its time.
    template<class Condition>
    static bool WaitFor(Condition condition)
    {
        for (int tries = 0; tries < 50 && !condition(); ++tries) ::usleep(200'000);
        return condition();
    }
    /// What stands in the field for searching.
    std::string GetTypedText() const
    {
        Use(search + "key ctrl+a ctrl+c End");
        Do("timeout 5 xclip -o -selection clipboard");
        return folder_.output;
    }

    const std::string search = "mousemove --window $w 250 20 click 1 ";
    const std::string pages = "mousemove --window $w 400 400 click 1 ";
    CTempFolder folder_;
};

} // namespace

TEST_P(View, KeysGoWhereThePersonClickedLast)
{
    Use(search + "type abc");
    EXPECT_TRUE(WaitFor([&] { return GetTypedText() == "abc"; }));
    Use(pages);
    std::string picture;
    EXPECT_TRUE(WaitFor([&] { return std::exchange(picture, GetPicture()) == picture; }));
    Use("key x Down");
    EXPECT_TRUE(WaitFor([&] { return GetPicture() != picture; })) << "not scrolled";
    EXPECT_EQ(GetTypedText(), "abc");
    // Two clicks in a row select the word.
    Use(search + "key End type d");
    EXPECT_TRUE(WaitFor([&] { return GetTypedText() == "abcd"; })) << GetTypedText();
}

INSTANTIATE_TEST_SUITE_P(Managers, View, ::testing::Bool(),
                         [](const auto& info) { return info.param ? "WithWindowManager" : "Without"; });
