#include "html/tables/CollapseGrid.h"

#include "html/ImportProps.h"
#include "html/style/ComputedStyle.h"

#include <gtest/gtest.h>

namespace QV::XHTML {
namespace {

StylePtr MakeStyle(std::string_view border)
{
    const StylePtr style = MakeRef<CXHTMLStyle>(CImportProps())->CreateStyle();
    style->SetProperty("border", border);
    return style;
}

/// Two columns and two rows of cells with these borders; three cells mean that the first covers both rows.
class CSample {
public:
    explicit CSample(const std::vector<std::string>& borders, std::string_view table = "none",
                     std::string_view first_row = "none", std::string_view first_group = "none")
        : table_(MakeStyle(table)),
          row_(MakeStyle(first_row)),
          group_(MakeStyle(first_group))
    {
        std::vector<const IStyle*> cells;
        for (const std::string& border : borders) cells.push_back(styles_.emplace_back(MakeStyle(border)).Get());
        grid_.AddRow();
        grid_.AddCell(1, borders.size() == 3 ? 2 : 1);
        grid_.AddCell(1, 1);
        grid_.AddRow();
        for (std::size_t cell = 2; cell < borders.size(); ++cell) grid_.AddCell(1, 1);
        grid_.Finish();
        lines_.emplace(grid_, *table_, std::vector<const IStyle*>{group_.Get(), nullptr},
                       std::vector<const IStyle*>{row_.Get(), nullptr}, cells);
    }
    const CCollapseGrid& GetLines() const { return *lines_; }
    /// Lines lie at 0, 10 and 20 on both axes.
    std::vector<CBorderSegment> GetSegments() const { return lines_->GetSegments(0, 2, {{0, 10, 20}, {0, 10, 20}}); }

    /// The first letter of the border's style on each piece of the lines: that of the horizontal line 0, the vertical
    /// ones of row 0, and so on.
    std::string Draw() const
    {
        std::string text;
        for (int line = 0; line < 5; ++line) {
            if (line) text += '|';
            for (int place = 0; place < 2 + line % 2; ++place)
                text += line % 2 ? FindAt(place * 10, line * 5, true) : FindAt(place * 10 + 5, line * 5, false);
        }
        return text;
    }

private:
    char FindAt(double x, double y, bool is_vertical) const
    {
        char found = '.';
        for (const CBorderSegment& segment : GetSegments()) {
            const qv_rect rect = segment.GetRect();
            if (segment.is_vertical == is_vertical && rect.ContainsXY(x, y))
                found = "..igorDdsS"[std::size_t(segment.side.style)];
        }
        return found;
    }

    StylePtr table_, row_, group_;
    std::vector<StylePtr> styles_;
    CStepBudget places_{1000};
    CCellGrid grid_{places_};
    std::optional<CCollapseGrid> lines_;
};

TEST(HtmlCollapseGrid, DrawsTheStrongestBorderOfEachPiece)
{
    const std::string none = "none", solid = "solid 1pt", dashed = "dashed 1pt", thick = "dashed 3pt";
    // "S" is double, "d" dashed, "s" solid, "D" dotted.
    EXPECT_EQ(CSample({solid, solid, solid, solid}).Draw(), "ss|sss|ss|sss|ss");
    EXPECT_EQ(CSample({solid, dashed, solid, none}).Draw(), "sd|ssd|sd|ss.|s.");
    EXPECT_EQ(CSample({solid, thick, solid, solid}).Draw(), "sd|sdd|sd|sss|ss");
    EXPECT_EQ(CSample({"hidden", thick, solid, solid}).Draw(), ".d|..d|.d|sss|ss");
    // The first cell covers both rows.
    EXPECT_EQ(CSample({solid, none, none}).Draw(), "s.|ss.|..|ss.|s.");
    EXPECT_EQ(CSample({none, none, none, none}, "double 1pt", "dotted 1pt").Draw(), "SS|S.S|DD|S.S|SS");
    EXPECT_EQ(CSample({none, none, none, solid}, "dotted 1pt", none, dashed).Draw(), "dd|d.d|ds|Dss|Ds");
}

TEST(HtmlCollapseGrid, LinesAreAsWideAsTheWidestBorder)
{
    const CSample sample({"solid 1pt", "solid 3pt", "none", "none"}, "solid 2pt");
    EXPECT_EQ(sample.GetLines().GetColumnLine(0), 2);
    EXPECT_EQ(sample.GetLines().GetColumnLine(1), 3);
    EXPECT_EQ(sample.GetLines().GetRowLine(0), 3);
    EXPECT_EQ(sample.GetLines().GetRowLine(2), 2);
}

TEST(HtmlCollapseGrid, LinesMeetWithoutGaps)
{
    // Three lines each way, each in one piece that covers the corners.
    const auto segments = CSample({"solid 2pt", "solid 2pt", "solid 2pt", "solid 2pt"}).GetSegments();
    ASSERT_EQ(segments.size(), 6u);
    for (const CBorderSegment& segment : segments) {
        EXPECT_EQ(segment.start, -1);
        EXPECT_EQ(segment.end, 21);
    }
}

} // namespace
} // namespace QV::XHTML
