#include "platform/graphics/InkStrokes.h"
#include "platform/text/SelectionIndexes.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::Graphics;

namespace {

using Points = std::vector<qv_point>;

class PointList final : public IPointsArray {
public:
    std::uint32_t GetCount() const override { return std::uint32_t(points.size()); }
    qv_point GetPoint(std::uint32_t index) const override { return points.at(index); }
    void SetPoint(std::uint32_t index, const qv_point& point) override { points.at(index) = point; }
    void InsertPoint(std::uint32_t index, const qv_point& point) override
    {
        points.insert(points.begin() + index, point);
    }
    void RemovePoint(std::uint32_t index) override { points.erase(points.begin() + index); }

    Points points;
};

class Ink final : public IStrokeList {
public:
    explicit Ink(const std::vector<Points>& lines)
    {
        for (const Points& line : lines) strokes.emplace_back().points = line;
    }
    std::uint32_t GetStrokeCount() const override { return std::uint32_t(strokes.size()); }
    IPointsArray& GetStrokePoints(std::uint32_t index) override { return strokes.at(index); }
    void InsertStrokeLike(std::uint32_t index, std::uint32_t) override
    {
        strokes.insert(strokes.begin() + index, PointList());
    }
    void RemoveStroke(std::uint32_t index) override { strokes.erase(strokes.begin() + index); }

    std::vector<PointList> strokes;
};

} // namespace

TEST(InkEraser, CutsStrokesAtItsEdge)
{
    const Points line = {{0, 0}, {10, 0}, {20, 0}};
    const struct {
        const char* name;
        double width;
        qv_point from, to;
        std::vector<Points> left;
    } cases[] = {
        {"through a point", 2, {10, -5}, {10, 5}, {{{0, 0}, {9, 0}}, {{11, 0}, {20, 0}}}},
        {"between two points", 2, {5, -5}, {5, 5}, {{{0, 0}, {4, 0}}, {{6, 0}, {10, 0}, {20, 0}}}},
        {"up to a point", 4, {8, -5}, {8, 5}, {{{0, 0}, {6, 0}}, {{10, 0}, {20, 0}}}},
        {"from a point", 4, {12, -5}, {12, 5}, {{{0, 0}, {10, 0}}, {{14, 0}, {20, 0}}}},
        {"the start", 4, {0, -5}, {0, 5}, {{{2, 0}, {10, 0}, {20, 0}}}},
        {"the end", 4, {20, -5}, {20, 5}, {{{0, 0}, {10, 0}, {18, 0}}}},
        {"a disc", 4, {10, 0}, {10, 0}, {{{0, 0}, {8, 0}}, {{12, 0}, {20, 0}}}},
        {"everything", 2, {-5, 0}, {25, 0}, {}},
        {"nothing", 2, {0, 5}, {20, 5}, {line}},
    };
    for (const auto& [name, width, from, to, left] : cases) {
        Ink ink({line, {{0, 100}, {20, 100}}});
        const bool changes = left != std::vector<Points>{line};
        EXPECT_EQ(EraseInkAlongSegment(ink, width, from, to), changes) << name;
        ASSERT_EQ(ink.strokes.size(), left.size() + 1) << name;
        for (std::size_t index = 0; index < left.size(); ++index) {
            ASSERT_EQ(ink.strokes[index].points.size(), left[index].size()) << name;
            for (std::size_t point = 0; point < left[index].size(); ++point)
                EXPECT_NEAR((ink.strokes[index].points[point] - left[index][point]).GetLength(), 0, 1e-9) << name;
        }
        EXPECT_EQ(ink.strokes.back().points.size(), 2u) << name;
    }
}

TEST(Selection, LinesCountBeforeLetters)
{
    // Two columns of two lines, each with a short last one: "abcd" "ef", "ghij" "kl".
    qv_quad_list quads;
    for (const double left : {0.0, 100.0})
        for (int index = 0; index < 6; ++index)
            quads.push_back(qv_quad({left + 10 * (index % 4), index < 4 ? 0.0 : 20.0, 10, 10}, true));
    const CTextRegion text(u"abcdefghijkl", quads);
    CSelectionIndexes selection;
    selection.ExtractBounds(&text, nullptr);
    const struct {
        qv_point from, to;
        std::int32_t start, end;
    } cases[] = {
        {{1, 5}, {38, 32}, 0, 6},     // below the short line, to its right
        {{1, 5}, {2, 40}, 0, 6},      // and below its first letter
        {{101, 5}, {138, 32}, 6, 12}, // in the other column
        {{1, 5}, {25, 15}, 0, 3},     // between the lines
        {{25, -10}, {15, 25}, 0, 6},  // above the first one
    };
    for (const auto& row : cases) {
        selection.SelectBetweenPoints(row.from, row.to, false);
        EXPECT_TRUE(selection.HasRange(row.start, row.end))
            << row.to.x << " " << row.to.y << ": " << selection.GetStart() << " " << selection.GetEnd();
    }
}

TEST(Selection, FollowsThePointer)
{
    qv_quad_list quads;
    for (int index = 0; index < 6; ++index)
        quads.push_back(qv_quad({10.0 * (index % 3), index < 3 ? 0.0 : 15.0, 10, 10}, true));
    const CTextRegion text(u"abcdef", quads);
    CSelectionIndexes selection;
    EXPECT_TRUE(selection.IsEmpty());
    selection.ExtractBounds(&text, nullptr);
    EXPECT_TRUE(selection.SelectBetweenPoints({12, 5}, {25, 5}, false));
    EXPECT_TRUE(selection.HasRange(1, 3));
    EXPECT_FALSE(selection.SelectBetweenPoints({12, 5}, {25, 5}, false));
    selection.SelectBetweenPoints({12, 5}, {5, 20}, false);
    EXPECT_TRUE(selection.HasRange(1, 4));
    EXPECT_FALSE(selection.SelectBetweenPoints({5, 20}, {12, 5}, false));
    selection.SelectBetweenPoints({-15, 5}, {45, 20}, false);
    EXPECT_TRUE(selection.HasRange(0, 6));
    selection.SelectBetweenPoints({12, 5}, {15, 20}, true, CSelectionIndexes::Ends::End);
    EXPECT_TRUE(selection.HasRange(0, 5));

    CRegion region({quads[0]});
    selection.CopyQuads(region, true);
    EXPECT_EQ(region.GetCount(), 6u);
    // The text shrinks below the selection.
    const CTextRegion shorter(u"ab", {quads[0], quads[1]});
    selection.ExtractBounds(&shorter, nullptr);
    selection.CopyQuads(region, false);
    EXPECT_EQ(region.GetCount(), 2u);
    for (const auto& [start, end] : {std::pair(5, 9), std::pair(2, 1), std::pair(-1, -1)}) {
        selection.SetRange(start, end);
        selection.CopyQuads(region, false);
        EXPECT_EQ(region.GetCount(), 0u);
    }
}
