// Small files that were made to take all memory, or to keep a machine busy.
#include "TestTools.h"

using namespace Tools;

TEST(HostileFiles, EndBeforeTheyHurt)
{
    const std::string files = SHARED_CORPUS "/hostile";
    if (!std::filesystem::exists(files)) GTEST_SKIP();
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "takes more memory and time itself";
#endif
    const CTempFolder folder;
    for (const auto& file : std::filesystem::directory_iterator(files)) {
        const std::string command = "'" BUILD_FOLDER "/velantro' save '" + file.path().string() + "' -o saved.pdf";
        // Kilobytes, and seconds of the processor alone: several times what the worst of them takes. Some files are
        // refused, in words.
        EXPECT_TRUE(folder.Run("ulimit -d 600000 && ulimit -t 30 && { " + command + " || [ $? = 1 ]; }"))
            << file.path() << ": " << folder.output;
        EXPECT_EQ(folder.output.find("memory"), std::string::npos) << file.path() << ": " << folder.output;
        EXPECT_EQ(folder.output.find("Error"), std::string::npos) << file.path() << ": " << folder.output;
    }
}
