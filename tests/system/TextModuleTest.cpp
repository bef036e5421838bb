// What is answered without the module for text, and must be the same with it.
#include "system/TextModule.h"
#include "base/Unicode.h"
#include "system/Module.h"
#include "system/text/EuropeanText.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <random>
#include <unicode/uchar.h>

using namespace QV;
using namespace QV::Text;

namespace {

// Writes each boundary as a digit, the sum of 1 for a possible line end, 2 for a forced one and 4
// for the start of a word, and then a space, or a plus where no character begins. A word that may
// start a new line thus begins with 5.
std::string Show(std::span<const Boundary> boundaries)
{
    std::string shown;
    for (const Boundary& each : boundaries)
        shown += char('0' + each.may_break_line + 2 * each.must_break_line + 4 * each.begins_word) +
                 std::string(each.begins_character ? " " : "+");
    return shown;
}

TEST(TextModule, EndsLinesOfEuropeanTextsAtTheSamePlaces)
{
    const auto* module = OS::OpenModule<TextModule>();
    UVersionInfo version;
    u_getUnicodeVersion(version);
    if (!module || version[0] != 15) GTEST_SKIP() << "other versions of Unicode have other rules";
    constexpr std::u16string_view usual = u"abЖ12 \n\r\t\u00A0\u00AD\"'([}).,!?:;/-|$%@_—–’„…€•\uFFFC";
    std::mt19937 random(1);
    std::u16string text;
    int compared = 0;
    for (int round = 0; round < 200'000; ++round) {
        text.clear();
        // Seven of eight units come from the usual ones, so that their rules meet often; the rest
        // may be anything below 0x2100, which strays beyond European letters.
        for (unsigned left = 1 + random() % 8; left != 0; --left)
            text += random() % 8 ? usual[random() % usual.size()] : char16_t(random() % 0x2100);
        std::vector<Boundary> own(text.size()), wanted(text.size());
        // A text that is declined here is left out of the comparison, so the count at the end
        // guards against declining too many: more than a quarter has to be compared.
        if (!FindEuropeanBoundaries(text, own)) continue;
        module->get_boundaries(text, wanted);
        ASSERT_EQ(Show(own), Show(wanted)) << ToUtf8(text);
        ++compared;
    }
    EXPECT_GT(compared, 50'000);
}

TEST(TextModule, FindsNothingThatRunsFromRightToLeftInEuropeanTexts)
{
    const auto* module = OS::OpenModule<TextModule>();
    if (!module) GTEST_SKIP();
    std::mt19937 random(1);
    for (int round = 0; round < 20'000; ++round) {
        std::u16string text;
        // Hebrew letters begin at 0x5D0, just beyond this range.
        for (unsigned left = 1 + random() % 8; left != 0; --left) text += char16_t(random() % 0x5A0);
        std::vector<std::uint8_t> wanted(text.size());
        module->get_levels(text, false, wanted);
        ASSERT_EQ(GetBidiLevels(text, false), wanted) << ToUtf8(text);
    }
}

// As one vector the eight values are compared at once, and a failure prints them all.
std::vector<std::int64_t> List(const FontMetrics& metrics)
{
    return {metrics.units_per_em,       metrics.ascent,
            metrics.descent,            metrics.line_gap,
            metrics.underline_position, metrics.underline_thickness,
            metrics.strikeout_position, metrics.strikeout_thickness};
}

TEST(TextModule, ReadsTheSameFromUsualFonts)
{
    const auto* module = OS::OpenModule<TextModule>();
    if (!module || !std::filesystem::exists("/usr/share/fonts")) GTEST_SKIP();
    int compared = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator("/usr/share/fonts")) {
        if (!entry.is_regular_file()) continue;
        std::ifstream file(entry.path(), std::ios::binary);
        const std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
        // This only views the bytes, which have to live as long as the font is read.
        const std::span<const std::uint8_t> font(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size());
        const auto tables = CFaceTables::Read(font, 0);
        if (!tables) continue;
        void* face = module->open_face(font, 0);
        ASSERT_TRUE(face) << entry.path();
        EXPECT_EQ(List(tables->GetMetrics()), List(module->get_metrics(face))) << entry.path();
        int differences = 0;
        for (char32_t character = 0; character < 0x3000; character += 5) {
            const std::uint16_t glyph = module->get_glyph(face, character);
            differences += tables->GetGlyph(character) != glyph;
            // Glyph 0 stands for a missing character, so its width is not compared. Differences
            // are counted to give one failure for a font instead of thousands.
            if (glyph) differences += tables->GetAdvance(glyph) != module->get_advance(face, glyph);
        }
        EXPECT_EQ(differences, 0) << entry.path();
        module->close_face(face);
        ++compared;
    }
    EXPECT_GT(compared, 0);
}

// Otherwise their letters would have a width, but nothing would be drawn.
TEST(TextModule, IsAskedForDamagedFonts)
{
    const auto* module = OS::OpenModule<TextModule>();
    std::ifstream file("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf", std::ios::binary);
    std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
    if (!module || bytes.empty()) GTEST_SKIP();
    const std::span<const std::uint8_t> font(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size());
    const CFontData data(font.data(), font.size());
    std::vector<std::size_t> places;
    const auto add = [&](std::size_t first, std::size_t count) {
        for (std::size_t place = first; place < first + count; ++place) places.push_back(place);
    };
    add(0, 6);
    // The places are gathered before any byte changes, since the table directory that yields them
    // is itself among the bytes to be damaged. It follows a header of 12 bytes and has a record of
    // 16 for each table: tag, checksum, offset and length.
    for (std::uint32_t record = 12; record < 12 + 16u * data.Get16(4); record += 16) {
        add(record, 4);
        for (const std::uint32_t tag : {MakeTag("head"), MakeTag("hhea"), MakeTag("maxp"), MakeTag("OS/2")})
            if (data.Get32(record) == tag) add(data.Get32(record + 8), data.Get32(record + 12));
        // Of this table only the first 32 bytes are changed, which hold its fixed fields.
        if (data.Get32(record) == MakeTag("post")) add(data.Get32(record + 8), 32);
    }
    for (const std::size_t place : places)
        for (const int change : {1, 0x80}) {
            // Flips the lowest or the highest bit, so 0x00 becomes 0x01 or 0x80. The same
            // operation after the check puts the byte back, so that only one byte is damaged at a
            // time.
            bytes[place] = char(bytes[place] ^ change);
            // Declining the font is a valid answer; accepting it obliges the reader to agree with
            // the module.
            if (const auto tables = CFaceTables::Read(font, 0)) {
                void* face = module->open_face(font, 0);
                ASSERT_TRUE(face) << place;
                EXPECT_EQ(List(tables->GetMetrics()), List(module->get_metrics(face))) << place;
                EXPECT_EQ(tables->GetAdvance(36), module->get_advance(face, 36)) << place;
                module->close_face(face);
            }
            bytes[place] = char(bytes[place] ^ change);
        }
}

} // namespace
