// Lines of a text made anew: joined, broken at a width, aligned. What that comes to are line feeds and places of runs,
// as text of PDF has no lines.
#include "content/objects/RichText.h"

#include "content/text/LineBuilder.h"

#include <cmath>

namespace QV::Content {

namespace {

/// Lines that were justified have blanks of any width.
void LevelGaps(CTextRuns& runs)
{
    CTextRuns level;
    for (const TextRunPtr& run : runs.GetList())
        level.Append(run->IsGap() ? MakeGapRun(*run->style, UsualGap, run->place) : run);
    runs = std::move(level);
}

/// Finds the runs that stand apart from what is before them: on other lines, or behind a gap.
class CGapFinder final : private ITextReceiver {
public:
    CGapFinder(const CRichText& text, const TextBody& body) : runs_(body.runs)
    {
        CTextWalk(text.GetRootContent(), text.IsYUp(), *this).Run(runs_);
    }
    /// Of their first letters, from the end of the text.
    std::vector<std::uint32_t> positions;

private:
    void BeginRun(const TextRun& run, const qv_matrix& end) override
    {
        const std::uint32_t start = runs_.GetStart(number_++);
        if (start == 0 || !run.place.matrix || !end.IsInvertible()) return;
        const qv_matrix move = *run.place.matrix * end.GetInverse();
        const double size = run.style->GetLetterSize();
        constexpr double highest_shift = 0.75;
        if (std::fabs(move.e) > WidestLetterGap * size || std::fabs(move.f) > highest_shift * size)
            positions.insert(positions.begin(), start);
    }
    void AddCluster(const TextRun&, const TextCluster&, const Text::FacePtr&) override {}

    const CTextRuns& runs_;
    std::size_t number_ = 0;
};

/// Letters that only stand nearer to each other, or accents over them, stay so.
void ClearPlaces(CTextRuns& runs, bool with_indents)
{
    for (std::size_t run = 0; run < runs.GetCount(); ++run) {
        TextPlace place = runs.Get(run).place;
        if (!place.IsSet()) continue;
        if (with_indents && (place.matrix || runs.BeginsLine(runs.GetStart(run)))) place.adjustment = 0;
        if (run > 0) place.matrix.reset();
        runs.SetPlace(run, place);
    }
}

/// Words stay apart. Where a line may end without a blank, as behind a hyphen and in Japanese, there was none.
void InsertBlank(CTextRuns& runs, std::uint32_t position)
{
    if (position == 0 || position >= runs.GetLength()) return;
    const std::uint32_t first = position - std::min(position, 4u);
    std::u16string around;
    for (std::uint32_t unit = first; unit <= position; ++unit) around += runs.GetUnit(unit);
    if (runs.GetUnit(position - 1) == u' ' || around.back() == u' ') return;
    if (Text::GetBoundaries(around).back().may_break_line) return;
    runs.Insert(position, u" ", *runs.Get(runs.Find(position - 1)).style);
}

void JoinLines(const CRichText& text, TextBody& body)
{
    CTextRuns& runs = body.runs;
    // Lines may end without a line feed, where the next one has a place of its own.
    const CGapFinder gaps(text, body);
    ClearPlaces(runs, false);
    for (const std::uint32_t position : gaps.positions)
        if (!runs.BeginsLine(position)) InsertBlank(runs, position);
    for (std::uint32_t position = runs.GetLength(); position-- > 0;) {
        if (runs.GetUnit(position) != u'\n') continue;
        if (runs.GetLength() == 1) break;
        runs.Erase(position, 1);
        InsertBlank(runs, position);
    }
}

void BeginLine(CTextRuns& runs, std::uint32_t position, CTextStyle* line_end)
{
    runs.Insert(position, u"\n", GetLineEndStyle(line_end, *runs.Get(runs.Find(position - 1)).style));
    // What set its first word apart from the last one would be an indent.
    const std::size_t first = runs.Find(position + 1);
    if (first < runs.GetCount() && runs.GetStart(first) == position + 1 && !runs.Get(first).place.matrix)
        runs.SetPlace(first, {});
}

/// Moves each line by its part of the room that it leaves.
void AlignLines(const CRichText& text, TextBody& body, const std::vector<RCWrapLine>& lines, double width, double share)
{
    CTextRuns& runs = body.runs;
    qv_matrix start = runs.Get(0).place.matrix ? *runs.Get(0).place.matrix : qv_matrix();
    for (const RCWrapLine& line : lines) {
        const std::size_t run = runs.Split(line.first);
        const CTextStyle& style = *runs.Get(run).style;
        TextPlace place{MakeAdjustment(style, (width - line.width) * share), {}};
        // Lines that no line feed ends go on below by themselves.
        if (line.first == 0 ? runs.Get(0).place.matrix != nullptr : !runs.BeginsLine(line.first))
            place.matrix = std::make_shared<const qv_matrix>(start);
        runs.SetPlace(run, place);
        const std::uint32_t last = line.first + line.count - 1;
        const double height = runs.Get(runs.Find(last)).style->GetLineHeight();
        start = qv_matrix::Translation(0, text.IsYUp() ? -height : height) * start;
    }
}

/// The line feed in front of a line tells how far down that is.
void SpreadLines(CTextRuns& runs, const std::vector<RCWrapLine>& lines)
{
    for (std::size_t next = 1; next < lines.size(); ++next) {
        if (!lines[next].is_after_line_feed || lines[next - 1].count < 2) continue;
        const std::uint32_t position = lines[next].first - 1;
        CTextStyle& style = *runs.Get(runs.Find(position)).style;
        const double needed = lines[next].ascent + lines[next - 1].descent, height = style.GetLineHeight();
        if (height <= 0 || (needed - height) / height <= 0.05) continue;
        CTextStyle::State state = style.GetState();
        state.line_height = needed;
        runs.SetStyle(position, 1, CTextStyle::Create(style.GetRootContent(), std::move(state)));
    }
}

} // namespace

void CRichText::FormatLines(double width, std::uint32_t flags, LineAlignment alignment)
{
    constexpr std::uint32_t known = LineFormat::Join | LineFormat::Break | LineFormat::Align | LineFormat::Spacing;
    constexpr double unlimited = 4e20;
    const bool breaks = flags & LineFormat::Break, aligns = flags & LineFormat::Align;
    if (GetLength() == 0) return;
    if (flags & 0x30) ThrowError(Error::NotImplemented);
    if (!breaks && !aligns) width = unlimited;
    if (!(width > 0 || (width == 0 && !breaks))) ThrowError(Error::InvalidParam);
    if (!(flags & known)) return;

    EditBody([&](TextBody& body) {
        if (aligns) LevelGaps(body.runs);
        CTextStyle* line_end = body.runs.FindLineEndStyle(0);
        if (flags & LineFormat::Join) JoinLines(*this, body);
        // What moved the old lines doesn't fit the new ones.
        if (aligns) ClearPlaces(body.runs, true);
        if (breaks) {
            const std::vector<RCWrapLine> lines = MakeLineBuilder(body).WrapLines(width);
            for (std::size_t line = lines.size(); line-- > 1;)
                if (!lines[line].is_after_line_feed) BeginLine(body.runs, lines[line].first, line_end);
        }
        const std::vector<RCWrapLine> lines = MakeLineBuilder(body).WrapLines(breaks ? unlimited : width);
        if (flags & LineFormat::Spacing) SpreadLines(body.runs, lines);
        const bool is_right_to_left = body.runs.Get(0).style->IsRightToLeft();
        // Lines from right to left begin at the right edge already.
        const double share = alignment == LineAlignment::Center  ? is_right_to_left ? -0.5 : 0.5
                             : alignment == LineAlignment::Right ? is_right_to_left ? 0 : 1
                                                                 : 0;
        if (aligns && share != 0) AlignLines(*this, body, lines, width, share);
    });
}

void CRichText::SetRunOffsets(std::span<const std::uint32_t> positions, double length)
{
    if (positions.empty()) return;
    if (!std::ranges::is_sorted(positions) || !std::isfinite(length)) ThrowError(Error::InvalidParam);
    if (positions.back() >= GetLength()) ThrowError(Error::OutOfRange);
    EditBody([&](TextBody& body) {
        body.runs.SplitAll(positions);
        for (const std::uint32_t position : positions) {
            const std::size_t run = body.runs.Find(position);
            TextPlace place = body.runs.Get(run).place;
            place.adjustment = MakeAdjustment(*body.runs.Get(run).style, length);
            body.runs.SetPlace(run, place);
        }
    });
}

double CRichText::SpreadToCells(double width, double gap)
{
    if (!std::isfinite(width) || !std::isfinite(gap)) ThrowError(Error::InvalidParam);
    const std::u16string text = GetText();
    const std::vector<Text::Boundary> boundaries = Text::GetBoundaries(text);
    const std::vector<RCCharRecord> joined = MakeLineBuilder().MeasureAll();
    std::vector<std::uint32_t> cells;
    for (std::uint32_t unit = 0; unit < text.size(); ++unit)
        // What one glyph shows stays together.
        if (unit == 0 || (boundaries[unit].begins_character && joined[unit].advance != 0)) cells.push_back(unit);
    if (cells.empty()) return 0;

    EditBody([&](TextBody& body) {
        // Letters that stand alone may be as wide as others.
        body.runs.SplitAll(cells);
        for (const std::uint32_t cell : cells) {
            const std::size_t run = body.runs.Find(cell);
            body.runs.SetPlace(run, {0, body.runs.Get(run).place.matrix});
        }
        const std::vector<RCCharRecord> alone = MakeLineBuilder(body).MeasureAll();
        double room = 0;
        for (const std::uint32_t cell : cells) {
            const double side = (width - alone[cell].advance) / 2;
            const std::size_t run = body.runs.Find(cell);
            const double move = cell == 0 ? side : room + gap + side;
            body.runs.SetPlace(run, {MakeAdjustment(*body.runs.Get(run).style, move), body.runs.Get(run).place.matrix});
            room = side;
        }
    });
    return double(cells.size()) * width + double(cells.size() - 1) * gap;
}

} // namespace QV::Content
