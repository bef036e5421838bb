// Turns a paragraph into lines, as its column asks for them.
#pragma once

#include "ooxml/layout/LayoutArea.h"
#include "ooxml/layout/LineBreaker.h"

namespace QV::OOXML {

class CParagraphBuilder {
public:
    /// Takes the paragraph's label from the context. One wider than the column becomes part of the text.
    CParagraphBuilder(const Word::CParagraph& paragraph, double column_width, SLayoutContext& context);

    const ParagraphAttributesPtr& GetParagraphAttributes() const { return text_->GetParagraphAttributes(); }
    const CAttributedText& GetText() const { return *text_; }
    bool HasMoreText() const { return !breaker_.IsAtEnd(); }
    std::uint32_t GetPosition() const { return breaker_.GetPosition(); }
    /// Also takes back what has been made of the text behind it.
    void SetPosition(std::uint32_t position)
    {
        breaker_.SetPosition(position);
        is_label_alone_ = false;
    }
    /// What the text between the last position and this one ends with.
    Word::BreakType GetLastBreak() const;

    /// The next line, and the used height of the area at its top: pictures may have moved it down. Nothing, and the
    /// position unchanged, when none fits. `space_before` has to fit above it. With `force` the area is empty, and
    /// some text is placed however little room there is.
    std::optional<CTextLine> NextLine(CLayoutArea& area, double space_before, bool force);

private:
    using Segments = std::vector<CTextLayout>;
    /// Room for text, from the left edge of the column.
    struct SRoom {
        double x, width;

        double GetRight() const { return x + width; }
    };

    void MakeLabel(const Word::CParagraph& paragraph, double column_width, SLayoutContext& context);
    CTextLayout PlaceLabel(double x) const;
    bool HasRoomForIndents(const qv_rect& column) const;
    /// What the indents leave of the column.
    qv_rect GetBox(const qv_rect& column) const;
    /// Between the left edge of the box and the text of the first line.
    double GetFirstInset(const qv_rect& column) const;
    /// Lines of texts from right to left are made like all others, and turned around in the end. So what is there of
    /// the column has to be turned around for them, and back.
    std::vector<qv_rect> Mirror(std::vector<qv_rect> areas, const qv_rect& column) const;
    std::optional<CTextLine> TryLine(CLayoutArea& area, double space_before);
    CTextLine ForceLine(const qv_rect& column);
    /// `bottom`: of the slot with text that ends first.
    Segments FillSlots(const std::vector<qv_rect>& slots, const qv_rect& column, bool whole_words, double& bottom);
    /// How far one line may go: to the next break, and pictures higher than the column stand alone.
    std::uint32_t FindLineEnd(double column_height);
    /// The next one that is higher than the column; the end of the text, or more, without one.
    std::uint32_t FindHighImage(double column_height);
    Segments MakeSegment(const SRoom& room, std::uint32_t end, bool whole_words);
    Segments MakeTabbedSegment(const SRoom& room, std::uint32_t end, bool whole_words);
    /// The text behind a tab, as its stop has it; answers where it ends.
    double AddBehindTab(Segments& segments, double x, double right, std::uint32_t end);
    CTabStop FindNextTabStop(double x) const;
    void AddLeader(Segments& segments, const CTabStop& stop, double x, double width) const;
    void Align(Segments& segments, const SRoom& room) const;

    AttributedTextPtr text_;
    /// Null for paragraphs in no list.
    AttributedTextPtr label_;
    CLineBreaker breaker_;
    /// The line that is being made.
    bool is_first_line_ = false;
    /// The column was too narrow for the label and any text beside it.
    bool is_label_alone_ = false;
    CFontCache& fonts_;
    CStepBudget& added_letters_;
    /// The last answer of `FindHighImage`, and from where on it holds.
    struct {
        double height = -1;
        std::uint32_t first = 0, position = 0;
    } high_image_;
};

} // namespace QV::OOXML
