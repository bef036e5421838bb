// Lines of a paragraph, and the pieces that they are made of.
#pragma once

#include "ooxml/layout/AttributedText.h"
#include "ooxml/layout/RenderObject.h"

namespace QV::OOXML {

/// Letters beside each other: of a paragraph, of its label, or the dots in front of a tab stop.
class CTextLayout {
public:
    CTextLayout(AttributedTextPtr text, std::uint32_t first, std::uint32_t end);

    /// From the left edge of the column.
    double GetX() const { return x_; }
    void SetX(double x) { x_ = x; }
    /// The number of pages may turn out longer than the line took it for. This part of the difference goes to the left:
    /// all of it where the text ends at the margin.
    void SetGrowthToLeft(double share) { growth_to_left_ = share; }
    /// With the blanks at its end.
    double GetFullWidth() const { return full_width_; }
    /// Without them, as alignment and underlines count it.
    double GetWidth() const { return width_; }
    double GetLineHeight() const;
    /// As it is painted.
    double GetJustifiedWidth() const { return justified_width_; }
    /// From the top of the line.
    double GetBaseline() const;
    std::uint32_t GetFirst() const { return first_; }
    std::uint32_t GetEnd() const { return end_; }
    const CAttributedText& GetText() const { return *text_; }

    /// Widens the blanks in front of its last word until it is so wide. Letters without a blank stay as they are.
    void Justify(double width);
    void Paint(CDrawingContext& context, const qv_point& origin, double top, double baseline) const;

private:
    friend class CTextPainter;

    AttributedTextPtr text_;
    std::uint32_t first_, end_, shown_end_;
    double x_ = 0, width_, full_width_, justified_width_;
    double growth_to_left_ = 0;
    CAttributedText::SHeight height_;
    double word_spacing_ = 0;
};

struct CTextLine {
    /// From the top of its block.
    double top = 0;
    /// From left to right, but for the label, which comes first.
    std::vector<CTextLayout> segments;

    double GetHeight() const;
    double GetBaseline() const;
    double GetBottom() const { return top + GetHeight(); }
};

/// A paragraph, or as much of it as its column holds.
class CTextBlock final : public CRenderObject {
public:
    /// `width`: of the column.
    CTextBlock(ParagraphAttributesPtr attributes, double width);

    const CParagraphAttributes* GetParagraphAttributes() const override { return attributes_.get(); }
    double GetHeight() const override;
    void Paint(CDrawingContext& context, const qv_point& origin) const override;
    SParts Split(double height, bool force, bool cuts_rows) const override;

    const std::vector<CTextLine>& GetLines() const { return lines_; }
    void AddLine(CTextLine line) { lines_.push_back(std::move(line)); }
    /// Down to the first line.
    double GetTopInset() const { return space_before_ + (top_ ? top_->GetExtent() : 0); }
    void SetSpaceBefore(double space) { space_before_ = space; }
    /// Goes on in the same box. Undone by `PartFrom`.
    void JoinTo(CTextBlock& previous);
    /// The previous block gets its own border back.
    static void PartFrom(CTextBlock& previous);

private:
    qv_rect GetBorderRect() const;
    double GetTextBottom() const { return lines_.empty() ? GetTopInset() : lines_.back().GetBottom(); }

    ParagraphAttributesPtr attributes_;
    double width_;
    double space_before_ = 0, space_after_;
    /// The border runs through this.
    double joined_space_ = 0;
    BorderPtr top_, bottom_;
    /// The line above it is drawn by the block that it goes on from.
    bool is_joined_ = false;
    std::vector<CTextLine> lines_;
};

} // namespace QV::OOXML
