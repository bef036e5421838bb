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
        // Kilobytes, and seconds of the processor alone: several times what the worst of them takes.
        folder.Run("ulimit -d 600000 -t 30; " + command + " && echo saved");
        const bool is_saved = folder.output.find("saved") != std::string::npos;
        const bool is_refused = folder.output.find("grow beyond all measure") != std::string::npos ||
                                folder.output.find("too much of it is damaged") != std::string::npos;
        EXPECT_TRUE(is_saved || is_refused) << file.path() << ": " << folder.output;
    }
}
