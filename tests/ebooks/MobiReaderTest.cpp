// Books of the MOBI family: made by hand, and real ones where there are any.
#include "ebooks/MobiReader.h"

#include "TestTools.h"
#include "base/Unicode.h"
#include "ebooks/HuffDecoder.h"
#include "ebooks/MobiFile.h"

#include <gtest/gtest.h>

namespace QV::PALM {

using namespace Tools::Mobi;

namespace {

CMobiReader Open(const std::vector<std::string>& records, const std::string& type = "BOOKMOBI")
{
    CMobiReader reader;
    reader.Open(Tools::MakeStream(MakeFile(records, type)));
    return reader;
}

// Children stand in brackets behind their label, so a leaf prints as "b()".
std::string PrintNodes(const std::vector<NavNode>& nodes)
{
    std::string text;
    for (const NavNode& node : nodes) text += ToUtf8(node.label) + "(" + PrintNodes(node.children) + ")";
    return text;
}

} // namespace

TEST(MobiReader, OpensBooksAndNothingElse)
{
    const std::string boundary = "BOUNDARY";
    // Two books in one file. Entry 121 gives the number of the inner book's header, record 3,
    // right behind the boundary. Entry 201 has all bits set and so names no cover.
    CMobiReader reader =
        Open({MakeHeader({.encoding = 1252},
                         {{100, "A"}, {121, Number(3, 4)}, {100, "\xC4"}, {503, "Title"}, {201, Number(~0u, 4)}}),
              "old", boundary, MakeHeader({.version = 8}), "new"});
    // The format is that of the inner book, while title and authors are read from the outer
    // metadata.
    EXPECT_EQ(reader.GetFormat(), BookFormat::Kf8);
    EXPECT_EQ(reader.GetTitle(), u"Title");
    EXPECT_EQ(reader.GetAuthor(), u"A, Ä");
    EXPECT_EQ(Tools::ReadAll(*reader.GetText(true)), "new");
    // The outer text is in windows-1252 and comes back with the UTF-8 mark in front; the inner one
    // is UTF-8 already and gets none.
    EXPECT_EQ(Tools::ReadAll(*reader.GetText(false)), "\xEF\xBB\xBFold");
    EXPECT_FALSE(reader.GetCover());
    // The records are numbered 0 to 4.
    EXPECT_THROW(reader.OpenRecord(5), CException);
    EXPECT_THROW(reader.Open(Tools::MakeStream("")), CException);

    // No such inner book; and what stands behind that entry counts.
    CMobiReader old = Open({MakeHeader({}, {{121, Number(~0u, 4)}, {99, "T"}}), "x"});
    EXPECT_EQ(old.GetFormat(), BookFormat::Mobi);
    EXPECT_EQ(old.GetTitle(), u"T");

    std::string encrypted = MakeHeader({});
    // The low byte of the two-byte encryption field. Such a book is not refused with an exception
    // but has no format.
    encrypted[13] = 2;
    EXPECT_EQ(Open({encrypted, "x"}).GetFormat(), BookFormat::None);
    EXPECT_EQ(Open({MakeHeader({}), "x"}, "BOOKabcd").GetFormat(), BookFormat::None);
    CMobiReader plain = Open({MakeHeader({}).substr(0, 16), "a\x92"}, "TEXtREAd");
    EXPECT_EQ(plain.GetFormat(), BookFormat::PalmDoc);
    // Without a MOBI header the bytes are passed on as they are.
    EXPECT_EQ(Tools::ReadAll(*plain.GetText(false)), "a\x92");
    EXPECT_THROW(plain.GetFlows(false), CException);
}

TEST(MobiReader, CutsOffWhatStandsBehindTheText)
{
    // Extras are cut from the end, those of the higher bits first and those of bit 0 last. With
    // flags 3, the 83 removes three bytes, "ab" and itself; then the low two bits of 01 remove one
    // byte more than their value, so two. With flags 2, 81 02 is the size 128 + 2, which counts
    // its own two bytes. With flags 6 there are two such entries, of one and of two bytes.
    const std::pair<std::uint32_t, std::string> cases[] = {
        {3, std::string("text\x58\x01") + "ab\x83"},
        {2, "text" + std::string(128, 'x') + "\x81\x02"},
        {1, std::string("text\0", 5)},
        {6, std::string("text") + "a\x82" + "\x81"},
    };
    for (const auto& [flags, record] : cases) {
        CMobiReader reader = Open({MakeHeader({.version = 8, .flags = flags}), record});
        EXPECT_EQ(Tools::ReadAll(*reader.GetText(false)), "text") << flags;
    }
    // FF asks for 127 bytes, more than the second record has. The text ends before it, and the
    // sound third record is not used either.
    CMobiReader reader = Open({MakeHeader({.texts = 3, .version = 8, .flags = 2}), "a\x81", "b\xFF", "c\x81"});
    EXPECT_EQ(Tools::ReadAll(*reader.GetText(false)), "a") << "up to the damage";
}

TEST(MobiReader, PutsFilesTogetherFromFragments)
{
    // The frames are at 0 and 13, seven bytes each, with their fragments behind them. The first
    // flow ends at 25, the second at 28.
    const std::string text = "<a></a>onetwo<b></b>three"
                             "css";
    std::vector<std::string> records{
        MakeHeader({.version = 8, .fragments = 5, .frames = 3, .flows = 2, .flow_count = 2}), text,
        "FDST" + Number(12, 4) + Number(2, 4) + Number(0, 4) + Number(25, 4) + Number(25, 4) + Number(28, 4)};
    for (const auto& record : MakeIndex({1, 6}, {{"S1", {{1, {2}}, {6, {0, 7}}}}, {"S2", {{1, {1}}, {6, {13, 7}}}}}))
        records.push_back(record);
    // The labels are places for inserting: 3 is inside the first frame, 6 is behind "one", and 16
    // is 3 bytes into the second frame at 13.
    for (const auto& record : MakeIndex(
             {3, 6},
             {{"0003", {{3, {0}}, {6, {0, 3}}}}, {"0006", {{3, {0}}, {6, {0, 3}}}}, {"0016", {{3, {1}}, {6, {0, 5}}}}}))
        records.push_back(record);
    CMobiReader reader = Open(records);
    const auto flows = reader.GetFlows(false);
    ASSERT_EQ(flows.size(), 2u);
    EXPECT_EQ(Tools::ReadAll(*flows[1]), "css");
    const auto parts = reader.GetParts(flows[0], false);
    ASSERT_EQ(parts.files.size(), 2u);
    EXPECT_EQ(Tools::ReadAll(*parts.files[0]), "<a>onetwo</a>");
    EXPECT_EQ(Tools::ReadAll(*parts.files[1]), "<b>three</b>");
    ASSERT_EQ(parts.fragments.size(), 3u);
    EXPECT_EQ(parts.fragments[2].part, 1u);
    // The offset counts from the start of the part, 16 - 13, not from the start of the text.
    EXPECT_EQ(parts.fragments[2].offset, 3u);
}

TEST(MobiReader, ReadsTheContents)
{
    // Labels may lie in the second record of texts.
    const std::string strings = Varint(2) + "\xC3\x84" + Varint(1) + "b", more = Varint(1) + "c";
    std::vector<std::string> records{MakeHeader({.contents = 2}), "text"};
    // Tag 1 is the position and tag 3 the label; 21 names the parent, 22 and 23 the first and last
    // child. The label 0x10000 means offset 0 in text record 1, the one with "c".
    const auto index = MakeIndex({1, 3, 21, 22, 23},
                                 {{"0", {{1, {0}}, {3, {0}}, {22, {2}}, {23, {2}}}},
                                  {"1", {{1, {5}}, {3, {3}}}},
                                  {"2", {{1, {7}}, {3, {0x10000}}, {21, {0}}}}},
                                 {strings, more});
    records.insert(records.end(), index.begin(), index.end());
    CMobiReader reader = Open(records);
    const auto nodes = reader.GetNavigation(CMobiReader::Navigation::Contents, false);
    // The third entry appears only below its parent, not a second time at the top.
    EXPECT_EQ(PrintNodes(nodes), "Ä(c())b()");
    EXPECT_EQ(nodes[1].position, 5u);
    EXPECT_TRUE(reader.GetNavigation(CMobiReader::Navigation::Guide, false).empty());
}

TEST(MobiReader, ListsResourcesByTheirNumber)
{
    // The key is at 24 and the data at 26. The two key bytes are applied in turn: 60 xor 01 is
    // "a", 60 xor 02 is "b".
    const std::string font = "FONT" + Number(4, 4) + Number(2, 4) + Number(26, 4) + Number(2, 4) + Number(24, 4) +
                             "\x01\x02" + "\x60\x60\x62\x66";
    // The JPEG bytes are in two literals because the digits would otherwise be read as part of the
    // last escape.
    CMobiReader reader =
        Open({MakeHeader({.resources = 1}, {{201, Number(1, 4)}}), "12345678", font, "FONT broken record",
              "\xFF\xD8\xFF"
              "12345",
              "BOUNDARY", "more"});
    const auto resources = reader.GetResources();
    // Resources count from 1, so four records give five places. The boundary ends the list, and
    // "more" is not in it.
    ASSERT_EQ(resources.size(), 5u);
    EXPECT_EQ(Tools::ReadAll(*resources[1]), "12345678");
    EXPECT_EQ(Tools::ReadAll(*resources[2]), "abcd");
    // A font that cannot be unpacked leaves an empty place, so the numbers of those behind it stay
    // right.
    EXPECT_FALSE(resources[3]);
    EXPECT_EQ(CMobiReader::GetResourceKindName(*resources[4]), u"JPG");
    // The cover entry counts from 0, so 1 is the second resource. The record comes as it is
    // stored, not unpacked.
    EXPECT_EQ(Tools::ReadAll(*reader.GetCover()), font);
}

namespace {

/// Codes of eight bits: code 255 - n is phrase n.
std::string MakeHuff()
{
    // The first table starts at 24 and has 256 entries of four bytes, which puts the second at
    // 1048.
    std::string record = "HUFF" + Number(24, 4) + Number(24, 4) + Number(24 + 1024, 4);
    record.resize(24);
    // The low bits give the length of the code, 8, and 0x80 says that this is final, so the second
    // table can stay zero. The upper part is the highest code, 255, from which the phrase is
    // counted down.
    for (int code = 0; code < 256; ++code) record += Number(255u << 8 | 0x80 | 8, 4);
    return record + std::string(256, '\0');
}
std::string MakeCdic(const std::vector<std::pair<bool, std::string>>& phrases)
{
    std::string offsets, data;
    for (const auto& [is_plain, bytes] : phrases) {
        // Offsets count from the end of the 16-byte header and have to step over the table itself,
        // two bytes for each phrase.
        offsets += Number(2 * phrases.size() + data.size(), 2);
        // The top bit marks a phrase as plain; without it, the bytes are codes that have to be
        // unpacked in turn.
        data += Number(bytes.size() | (is_plain ? 0x8000 : 0), 2) + bytes;
    }
    return "CDIC" + Number(16, 4) + Number(phrases.size(), 4) + Number(8, 4) + offsets + data;
}

} // namespace

TEST(HuffDecoder, UnpacksPhrasesMadeOfOthers)
{
    HuffDecoder decoder;
    decoder.LoadHuff(MakeHuff());
    decoder.LoadCdic(MakeCdic({{true, "ab"}, {false, "\xFF\xFF"}, {true, ""}, {false, "\xFC"}}));
    COutputBudget budget(20);
    // FE is phrase 1, twice FF, which gives "abab"; FD is empty, and FF adds "ab".
    EXPECT_EQ(decoder.Decompress("\xFE\xFD\xFF", budget), "ababab");
    EXPECT_EQ(decoder.Decompress("", budget), "");
    EXPECT_THROW(decoder.Decompress("\xFC", budget), CException) << "made of itself";
    // 0x10 would be phrase 239, but there are four.
    EXPECT_THROW(decoder.Decompress("\x10", budget), CException) << "not in the dictionary";

    // Each one is twice the next.
    std::vector<std::pair<bool, std::string>> phrases;
    // Phrase n consists of 64 codes for phrase n + 1, and the last one is a single "x". Unpacked,
    // the first would have 64 to the power of 19 bytes, so only the budget can end this.
    for (int phrase = 0; phrase < 19; ++phrase) phrases.push_back({false, std::string(64, char(254 - phrase))});
    phrases.push_back({true, "x"});
    HuffDecoder bomb;
    bomb.LoadHuff(MakeHuff());
    bomb.LoadCdic(MakeCdic(phrases));
    COutputBudget small(1 << 20);
    EXPECT_THROW(bomb.Decompress("\xFF", small), CException);
}

TEST(MobiReader, EndsWithHostileBooks)
{
    const std::string folder = SHARED_CORPUS "/mobi/";
    if (!std::filesystem::exists(folder)) GTEST_SKIP();
    // Only flows, parts and contents may throw on damaged input. An exception from opening, from
    // the text or from the resources leaves this function and fails the test.
    const auto read_all = [](const std::string& file) {
        CMobiReader reader;
        reader.Open(Tools::MakeStream(file));
        if (reader.GetFormat() == BookFormat::None) return;
        reader.GetText(false);
        // A plain text has no flows, and asking for them throws.
        if (reader.GetFormat() == BookFormat::PalmDoc) return;
        try {
            const auto flows = reader.GetFlows(true);
            if (!flows.empty()) reader.GetParts(flows[0], true);
            reader.GetNavigation(CMobiReader::Navigation::Contents, true);
        } catch (const CException&) {
        }
        reader.GetResources();
    };
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const StreamPtr stream = Tools::MakeStream("");
        std::ifstream source(entry.path(), std::ios::binary);
        const std::string file{std::istreambuf_iterator<char>(source), {}};
        // The offset of the first record is four bytes at 78. These are its lower two, enough for
        // a header that starts below 65536.
        const std::size_t header = std::uint8_t(file[80]) << 8 | std::uint8_t(file[81]);
        // A file is copied and read 99 times, for 33 fields with three values each, so big ones
        // would take too long.
        if (file.size() > 2'000'000) continue;
        for (std::size_t field = 0; field < 264; field += 8)
            for (const char* value : {"\0\0\0\1", "\xFF\xFF\xFF\xFF", "\0\0\0\0"}) {
                std::string damaged = file;
                // The length is given because the values contain zeros.
                damaged.replace(header + field, 4, value, 4);
                read_all(damaged);
            }
    }
}

} // namespace QV::PALM
