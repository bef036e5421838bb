/*
 * Checks ReplaceVariables, which swaps each var() in a value for what a lookup finds, or for the
 * fallback after the first comma, and returns nothing when neither exists or the replacing would
 * go on too long.
 */
#include "css/Variables.h"

#include <gtest/gtest.h>
#include <map>

namespace QV::CSS {
namespace {

TEST(CssVariables, ValuesComeInThePlaceOfTheirNames)
{
    // --many has no loop and would end up empty, but only after 1 + 3 + 9 + 27 + 81 = 121
    // replacements, so it is expected to give up just as --loop does.
    const std::map<std::string, std::string, std::less<>> values = {{"--a", "red"},
                                                                    {"--b", "var(--a)"},
                                                                    {"--loop", "x var(--loop)"},
                                                                    {"--many", "var(--m2)var(--m2)var(--m2)"},
                                                                    {"--m2", "var(--m3)var(--m3)var(--m3)"},
                                                                    {"--m3", "var(--m4)var(--m4)var(--m4)"},
                                                                    {"--m4", "var(--m5,)var(--m5,)var(--m5,)"}};
    const auto find = [&](std::string_view name) {
        const auto found = values.find(name);
        return found == values.end() ? nullptr : &found->second;
    };
    // Names are looked up in lower case, as --A finds --a. A nullptr stands for no result, which
    // is not the same as empty text.
    const std::pair<const char*, const char*> cases[] = {
        {"var(--a)", "red"},
        {"1px VAR( --A , blue) solid", "1px red solid"},
        {"var(--b)", "red"},
        {"var(--x,#08f)", "#08f"},
        {"var(--x, rgb(1, 2, 3)) 2px", " rgb(1, 2, 3) 2px"},
        {"var(--x,var(--y,var(--a)))", "red"},
        {"var(--a", "red"},
        {"myvar(--a) x", "myvar(--a) x"},
        {"var(--x)", nullptr},
        {"var(--loop)", nullptr},
        {"var(--many)", nullptr},
    };
    for (const auto& [text, value] : cases)
        EXPECT_EQ(ReplaceVariables(text, find), value ? std::optional<std::string>(value) : std::nullopt) << text;
}

} // namespace
} // namespace QV::CSS
