/*
 * Compares the resource packs with the folders they are made of and checks what the application
 * reads from them: colour profiles, appearance templates and standard fonts. The application
 * object is shared by the whole process, so a test that changes the language or the pack path sets
 * it back before it ends. Templates are asked for through a document, which keeps the one it has
 * made.
 */
#include "codecs/images/ColorProfile.h"
#include "pdf/core/Dom.h"
#include "pdf/core/packs/AppearanceTemplates.h"
#include "platform/App.h"

#include "TestTools.h"

using namespace QV;
using Tools::ReadAll;

TEST(Packs, GiveBackEveryFileOfTheirFolder)
{
    const std::filesystem::path resources = std::filesystem::path(TEST_FOLDER).parent_path() / "resources";
    const std::pair<const char*, std::u16string_view> packs[] = {
        {"main", ResourcePack::Main}, {"de", ResourcePack::German}, {"en", ResourcePack::English}};
    for (const auto& [folder, pack] : packs)
        for (const auto& item : std::filesystem::recursive_directory_iterator(resources / folder)) {
            if (!item.is_regular_file()) continue;
            const std::u16string entry = item.path().lexically_relative(resources / folder).generic_u16string();
            std::ifstream file(item.path(), std::ios::binary);
            const StreamPtr stream = CApp::Instance().OpenStorageStream(pack, entry);
            // Stops the test here, since the next line reads through the pointer.
            ASSERT_TRUE(stream) << item.path();
            EXPECT_EQ(ReadAll(*stream), std::string(std::istreambuf_iterator<char>(file), {})) << item.path();
        }
}

TEST(Packs, Profiles)
{
    CApp& app = CApp::Instance();
    // The index is the kind and the value its channel count, with 0 for a kind that has no
    // profile: kinds 0 and 4 give null, kind 3 gives four channels.
    const std::uint32_t channels[] = {0, 3, 3, 4, 0};
    for (std::uint32_t kind = 0; kind < std::size(channels); ++kind) {
        const auto profile = app.GetDefaultIccProfile(kind);
        EXPECT_EQ(profile ? profile->GetChannelCount() : 0, channels[kind]) << kind;
    }
    // Old readers of documents take no later version than 2.
    EXPECT_EQ(ReadAll(*app.OpenMainStorageStream(u"icm/rgb.icm"))[8], 2);
}

TEST(Packs, TemplatesOfIconsAndStamps)
{
    CApp& app = CApp::Instance();
    PDF::CDom document;
    PDF::IStreamObject* note = document.GetAppearanceTemplate(10);
    ASSERT_TRUE(note);
    // The same pointer comes back, so a second request makes no second form.
    EXPECT_EQ(document.GetAppearanceTemplate(10), note);
    for (const std::int32_t none : {-1, 0, 1, 49}) EXPECT_FALSE(document.GetAppearanceTemplate(none)) << none;

    // Each call takes a new document, because one that had already made its template would go on
    // giving it after a change of language. A missing form counts as width 0 and so fails the
    // lower limit of 20.
    const auto width = [](std::int32_t icon) {
        PDF::CDom one;
        const PDF::IStreamObject* form = one.GetAppearanceTemplate(icon);
        return form ? form->GetArray("BBox")->GetNumeric(2)->GetValue() : 0;
    };
    for (std::int32_t icon = 2; icon <= 48; ++icon) EXPECT_GE(width(icon), 20) << icon;
    const double english = width(31);
    // A language is two letters in one number, the first in the higher byte: 'd' and 'e' give
    // 0x6465.
    app.GetSettings().SetLanguage('d' << 8 | 'e');
    EXPECT_NE(width(31), english);
    app.GetSettings().SetLanguage('f' << 8 | 'r');
    // A language without texts of its own falls back to the English template.
    EXPECT_EQ(width(31), english);
    app.GetSettings().SetLanguage('e' << 8 | 'n');
}

TEST(Packs, MissingOnesStayMissing)
{
    CApp& app = CApp::Instance();
    const Tools::CTempFolder folder;
    const std::u16string former = app.GetSettings().GetPathSetting();
    // The packs are now looked for in an empty temporary folder, so the main pack can be used
    // again only after the former path is back.
    app.GetSettings().SetPathSetting(std::filesystem::path(folder / "").u16string());
    folder.Write("damaged.pds", "This is no pack.");
    // A pack counts as missing only after an attempt to open it has failed, so the answer is still
    // no here.
    EXPECT_FALSE(app.IsStorageMissing(u"later.pds"));
    for (const std::u16string_view pack : {u"later.pds", u"damaged.pds"}) {
        EXPECT_FALSE(app.OpenStorageStream(pack, u"a/b"));
        EXPECT_TRUE(app.IsStorageMissing(pack));
    }
    app.GetSettings().SetPathSetting(former);
    EXPECT_FALSE(app.OpenMainStorageStream(u"no/such/entry"));
    // The name of a font must not work as a path that leads to other entries of the pack.
    EXPECT_FALSE(app.GetStdFontStream(u"../icm/rgb"));
    // Hosts get fonts as others read them, not as they lie in the pack.
    const std::string font = Tools::ReadAll(*app.GetStdFontStream(u"Helvetica"));
    // In a Type 1 font the private dictionary lies in the encrypted part, so its name must not be
    // found as plain text.
    EXPECT_TRUE(font.starts_with("%!"));
    EXPECT_EQ(font.find("/Private"), font.npos);
}
