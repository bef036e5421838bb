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
    const auto check = [&](const std::filesystem::path& file, const std::string& verb, const std::string& target) {
        const std::string command = "'" BUILD_FOLDER "/velantro' " + verb + " '" + file.string() + "'" + target;
        // Kilobytes, and seconds of the processor alone: several times what the worst of them takes. Some files are
        // refused, in words.
        EXPECT_TRUE(folder.Run("ulimit -d 600000 && ulimit -t 30 && { " + command + " || [ $? = 1 ]; }"))
            << file << ": " << folder.output;
        EXPECT_EQ(folder.output.find("memory"), std::string::npos) << file << ": " << folder.output;
        EXPECT_EQ(folder.output.find("Error"), std::string::npos) << file << ": " << folder.output;
    };
    for (const auto& file : std::filesystem::directory_iterator(files)) {
        check(file, "save", " -o saved.pdf");
        // Others become PDF files first, which saving has shown.
        if (file.path().extension() != ".pdf" && file.path().extension() != ".xps") continue;
        check(file, "render", " --page 1 -o page.png");
        check(file, "text", " > text.txt");
    }
}
