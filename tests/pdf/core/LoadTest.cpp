/*
 * Loads PDF files that are damaged, cut short or built to exhaust a reader, and checks the page
 * count that comes out or the error code that is thrown. The tests on corpus samples skip
 * themselves when the shared folder is absent, while the last one builds its input in memory.
 */
#include "pdf/core/Dom.h"
#include "platform/FileSystem.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::PDF;

static StreamPtr OpenSample(const std::string& name)
{
    return OS::CFileSystem::Instance().OpenFile(OS::FromSystemPath(SHARED_CORPUS "/pdf/" + name),
                                                OS::OpenMode::Existing);
}

TEST(Loading, DamagedSamplesShowTheirPages)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    const std::pair<const char*, int> samples[] = {{"helloworld-bad.pdf", 1},
                                                   {"issue2177.pdf", 1},
                                                   {"xref_command_missing.pdf", 1},
                                                   {"outlines_for_editor.pdf", 5},
                                                   {"issue6069.pdf", 1}};
    for (const auto& [name, pages] : samples) {
        CDom dom;
        dom.Load(OpenSample(name));
        EXPECT_EQ(dom.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", 0), pages) << name;
    }
    // Protected as well: what the scan finds can't be deciphered.
    CDom dom;
    EXPECT_EQ(Tools::CodeOf([&] { dom.Load(OpenSample("issue15893_reduced.pdf")); }), Error::InvalidFormat);
}

TEST(Loading, FileWithCutOffEndIsScanned)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    // Only cross-reference streams and object streams: no "trailer" anywhere.
    const std::string whole = Tools::ReadAll(*OpenSample("issue11279.pdf"));
    CDom intact, cut;
    intact.Load(Tools::MakeStream(whole));
    // The cut takes away the end of the file, where startxref stands, so the reader must find the
    // objects by itself.
    cut.Load(Tools::MakeStream(whole.substr(0, whole.size() - 100)));
    EXPECT_TRUE(cut.IsRepaired());
    EXPECT_TRUE(cut.GetSaveOptions().is_modified);
    // The defaults differ, 0 here and -1 below, so a Count missing from both documents can't pass
    // as equal.
    EXPECT_EQ(cut.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", 0),
              intact.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", -1));
}

TEST(Loading, HostileFilesEndSoon)
{
    const std::string header = "%PDF-1.7\n";
    const std::string filler(300, ' ');
    // In turn: a stream whose Length refers to the stream itself, a million nested arrays, a table
    // that claims 2147483648 entries, one more than a signed 32-bit number holds, and 9999 objects
    // whose strings never close. The header is 9 bytes long, so startxref 9 points right at xref.
    const std::string files[] = {
        header + "1 0 obj<</Length 1 0 R>>stream\nx\nendstream endobj trailer<</Root 1 0 R>>" + filler,
        header + std::string(1'000'000, '['),
        header + "xref\n0 2147483648\ntrailer<<>>startxref 9" + filler,
        header +
            [] {
                std::string text;
                for (int number = 1; number < 10000; ++number)
                    text += std::to_string(number) + " 0 obj (unterminated\n";
                return text;
            }(),
    };
    for (const std::string& file : files) {
        CDom dom;
        EXPECT_EQ(Tools::CodeOf([&] { dom.Load(Tools::MakeStream(file)); }), Error::InvalidFormat)
            << file.substr(0, 80);
    }
}
