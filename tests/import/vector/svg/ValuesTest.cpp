// What attributes say, as browsers understand them.
#include "import/vector/svg/Values.h"
#include "graphics/shapes/PathCollector.h"
#include "import/vector/svg/PathData.h"

using namespace QV;
using namespace QV::SVG;

TEST(SvgValues, LengthsHaveUnits)
{
    // 96 make an inch, 300 are a hundred percent and 16 are an em. So "50%" is 150, and "3EX" is 3
    // * 8 = 24, as an ex counts as half an em. A unit must touch its number, so "5 mm" is just 5.
    const SLengthUnits units{96, 300, 16};
    const std::pair<const char*, double> cases[] = {{"12.5e1", 125}, {"-.5", -.5},   {"+3", 3},   {"10PX", 10},
                                                    {"1in", 96},     {"72pt", 96},   {"2em", 32}, {"3EX", 24},
                                                    {"50%", 150},    {"25.4mm", 96}, {"6pc", 96}, {"5 mm", 5}};
    for (const auto& [text, length] : cases) {
        std::string_view rest = text;
        EXPECT_NEAR(ParseLength(rest, units).value_or(-1), length, 1e-9) << text;
    }
    for (const char* text : {"", "auto", ".", "-", "1e999", "1e99", "44mmx"}) {
        std::string_view rest = text;
        EXPECT_FALSE(ParseLength(rest, units)) << text;
    }
    // A list is more patient than a single length: empty places are passed over, a second dot or a
    // minus begins the next number, and the first thing that isn't a length ends it, so the 3
    // behind "x" is lost.
    EXPECT_EQ(ParseLengthList("1em,,2em 1.5.5 1-2 x 3", units), (std::vector<double>{16, 32, 1.5, .5, 1, -2}));
}

TEST(SvgValues, TransformationsActFromTheLastToTheFirst)
{
    // In the first case (1,1) is scaled to (3,3) and then moved to (4,5); the other order would
    // give (6,9).
    const std::tuple<const char*, qv_point, qv_point> cases[] = {
        {"translate(1,2)scale(3)", {1, 1}, {4, 5}}, {"translate(10) ", {1, 1}, {11, 1}},
        {"rotate(90, 10, 10)", {20, 10}, {10, 20}}, {" skewX (45) , scale(2 1)", {1, 3}, {5, 3}},
        {"matrix(1 0 0 1 5-6)", {0, 0}, {5, -6}},   {"", {1, 2}, {1, 2}},
    };
    for (const auto& [text, from, to] : cases) {
        const std::optional<qv_matrix> matrix = ParseTransform(text);
        ASSERT_TRUE(matrix) << text;
        EXPECT_TRUE(AreNear(from.Transformed(*matrix), to)) << text;
    }
    for (const char* text : {"shear(1)", "translate(10", "rotate", "scale(1) x", "translate(a)", "scale(1e999)"})
        EXPECT_FALSE(ParseTransform(text)) << text;
}

/// The outline as text, for comparing.
static std::string Describe(const char* data)
{
    Graphics::CPathCollector path;
    if (!ParsePathData(data, path)) return "none";
    const Drawing::GeometryPtr shape = path.Finish();
    std::string text;
    const qv_pointf* next = shape->GetPath().points.data();
    // Both tables are indexed by the verb's value and must follow the order of the enumeration. A
    // curve has three points, and `next[-1]` is the last of them, its end.
    constexpr int points[] = {1, 1, 1, 3, 0};
    for (const Drawing::Verb verb : shape->GetPath().verbs) {
        text += "MHLCZ"[int(verb)];
        // Only ends, so that arcs stay short.
        next += points[int(verb)];
        if (verb == Drawing::Verb::Close) continue;
        text += std::to_string(std::lround(next[-1].x)) + ',' + std::to_string(std::lround(next[-1].y));
    }
    return text;
}

TEST(SvgValues, PathsAreDrawnUpToTheFirstError)
{
    // Flags of arcs are single digits, so "0110" reads as 0, 1 and 10. Radii that are too small
    // grow until the arc reaches its end.
    const std::pair<const char*, const char*> cases[] = {
        {"M10,20H30 40V5", "M10,20L30,20L40,20L40,5"},
        {"m 10 20 20 0z l5 5", "M10,20L30,20ZM10,20L15,25"},
        {"M0 0a5 5 0 0110 0", "M0,0C5,-5C10,0"},
        {"M0 0a5 5 0 01.5.5 1 1 0 1 1 9 9", "M0,0C1,1C10,1C10,10"},
        {"M0 0L10 10 NaN 5L7 7", "M0,0L10,10"},
        {"M0 0L10", "M0,0"},
        {"M0 0 10 0z 5 5L7 7", "M0,0L10,0Z"},
        {"L10 10", "none"},
        {"", "none"},
    };
    for (const auto& [data, outline] : cases) EXPECT_EQ(Describe(data), outline) << data;
}
