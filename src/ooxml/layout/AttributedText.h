// The text of a paragraph as one string, with all that stands in it.
#pragma once

#include "content/text/MeasuredText.h"
#include "ooxml/layout/LayoutContext.h"

namespace QV::OOXML {

enum class RunKind { Letters, InlineImage, Break, PageNumber };

/// Letters of one look, or one thing that stands among them.
struct CTextRun {
    RunKind kind = RunKind::Letters;
    std::uint32_t start = 0;
    /// Never null.
    RunAttributesPtr attributes;
    Word::BreakType break_type = Word::BreakType::Line;
    std::shared_ptr<const Word::CDrawing> image{};
    Word::CPageNumber number{};
};

/// Takes no room in the line: a place that links lead to, or a drawing that stands elsewhere.
struct CTextMark {
    std::uint32_t position = 0;
    std::u16string bookmark;
    /// Null for bookmarks.
    std::shared_ptr<const Word::CDrawing> drawing;
};

/// Positions count UTF-16 units. A break and the paragraph's end are line feeds, a picture in its line is
/// `ImageCharacter`. The last unit is always a line feed. Never changes once made.
class CAttributedText {
public:
    static constexpr char16_t ImageCharacter = 0xFFFC;

    CAttributedText(const Word::CParagraph& paragraph, SLayoutContext& context);
    /// A label, or the dots in front of a tab stop: letters alone, without a line feed.
    CAttributedText(std::u16string_view text, RunAttributesPtr run, ParagraphAttributesPtr paragraph,
                    CFontCache& fonts);
    CAttributedText(const CAttributedText&) = delete;
    CAttributedText& operator=(const CAttributedText&) = delete;

    const ParagraphAttributesPtr& GetParagraphAttributes() const { return paragraph_; }
    const STextGround& GetGround() const { return ground_; }
    const std::u16string& GetText() const { return text_; }
    std::uint32_t GetLength() const { return std::uint32_t(text_.size()); }
    /// The first letter says it.
    bool IsRightToLeft() const { return is_right_to_left_; }
    const std::vector<CTextRun>& GetRuns() const { return runs_; }
    /// The number of the run that holds a position.
    std::size_t FindRun(std::uint32_t position) const;
    std::uint32_t GetRunEnd(std::size_t run) const
    {
        return run + 1 < runs_.size() ? runs_[run + 1].start : GetLength();
    }
    const std::vector<CTextMark>& GetMarks() const { return marks_; }
    /// The first mark at or behind a position.
    std::size_t FindMark(std::uint32_t position) const;
    /// The letters as they are drawn, with blanks for all else: positions are the same.
    const Content::CMeasuredText& GetLetters() const { return letters_; }

    /// The next tab, line feed or picture; the length when there is none.
    std::uint32_t FindTab(std::uint32_t position) const { return FindNext(tabs_, position); }
    std::uint32_t FindLineFeed(std::uint32_t position) const { return FindNext(line_feeds_, position); }
    std::uint32_t FindImage(std::uint32_t position) const { return FindNext(images_, position); }

    /// Tabs and line feeds have no width.
    double GetAdvance(std::uint32_t first, std::uint32_t end) const { return starts_[end] - starts_[first]; }
    /// The first unit that no longer fits; the length when all does.
    std::uint32_t FindOverflow(std::uint32_t first, double width) const;
    struct SHeight {
        double ascent = 0, descent = 0;
    };
    SHeight GetHeight(std::uint32_t first, std::uint32_t end) const;

private:
    void AddItem(const Word::CInline& item, const RunAttributesPtr& attributes, SPageNumbers& numbers);
    void AddLetters(std::u16string_view text, const RunAttributesPtr& attributes);
    void AddRun(CTextRun run, std::u16string_view text);
    void Measure(CFontCache& fonts);
    std::uint32_t FindNext(const std::vector<std::uint32_t>& positions, std::uint32_t position) const;

    ParagraphAttributesPtr paragraph_;
    STextGround ground_;
    std::u16string text_;
    bool is_right_to_left_ = false;
    std::vector<CTextRun> runs_;
    std::vector<CTextMark> marks_;
    std::vector<std::uint32_t> tabs_, line_feeds_, images_;
    Content::CMeasuredText letters_;
    /// Where each unit begins, and the end, as if all stood in one line.
    std::vector<double> starts_;
};
using AttributedTextPtr = std::shared_ptr<const CAttributedText>;

/// What a mark for a page number shows; its saved text while nobody knows the number.
std::u16string GetPageNumberText(const Word::CPageNumber& number, const SPageNumbers& numbers);

} // namespace QV::OOXML
