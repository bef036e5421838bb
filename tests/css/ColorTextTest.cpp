/*
 * Holds ParseColor to two tables: one of texts with the red, green, blue and alpha it must return,
 * as parts of 1, and one of texts for which it must return nothing.
 */
#include "css/ColorText.h"

#include <gmock/gmock.h>

namespace QV::CSS {
namespace {

TEST(CssColorText, ReadsAllWaysToWriteColors)
{
    // Channels out of range are clamped, so 300 and -5 become 1 and 0. A single hex digit counts
    // twice: the 8 in #f008 is 0x88, or 136 of 255.
    const std::pair<const char*, std::vector<float>> cases[] = {
        {"#F00", {1, 0, 0, 1}},
        {"#102030", {16 / 255.f, 32 / 255.f, 48 / 255.f, 1}},
        {"#ff000080", {1, 0, 0, 128 / 255.f}},
        {"#f008", {1, 0, 0, 136 / 255.f}},
        {" RED ", {1, 0, 0, 1}},
        {"rebeccapurple", {.4f, .2f, .6f, 1}},
        {"LightGoldenrodYellow", {250 / 255.f, 250 / 255.f, 210 / 255.f, 1}},
        {"rgb(100%, 0, 50%)", {1, 0, .5f, 1}},
        {"RGB (300, -5, 0)", {1, 0, 0, 1}},
        {"rgb( 50.195312%,0%,0% )", {.50195312f, 0, 0, 1}},
        {"rgb(255 0 0 / 50%)", {1, 0, 0, .5f}},
        {"rgba(255,0,0,.25)", {1, 0, 0, .25f}},
        {"hsl(120, 100%, 50%)", {0, 1, 0, 1}},
        {"hsla(240deg 100% 25% / .5)", {0, 0, .5f, .5f}},
        {"hsl(-120 100 50)", {0, 0, 1, 1}},
        {"transparent", {0, 0, 0, 0}},
        {"#CD853F icc-color(profile, 1)", {205 / 255.f, 133 / 255.f, 63 / 255.f, 1}},
    };
    for (const auto& [text, parts] : cases) {
        const std::optional<CColorValue> color = ParseColor(text);
        ASSERT_TRUE(color) << text;
        // The tolerance tells exact channels from rounded ones: 50.195312% rounded to 128 of 255
        // would be .501961, about 8e-6 away.
        EXPECT_THAT(color->GetFloats(), testing::Pointwise(testing::FloatNear(1e-6f), parts)) << text;
    }
    for (const char* text : {"none", "", "#", "#ff00f", "#12345g", "#123456789", "rgb(1,2)", "rgb(1,2,3", "rgb(a,b,c)",
                             "rgb(1,2,3,4,5)", "redd", "red-button", "tan(30)", "red)", "#f00)", "currentColor"})
        EXPECT_FALSE(ParseColor(text)) << text;
}

} // namespace
} // namespace QV::CSS
