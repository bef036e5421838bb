#include "content/paint/Path.h"
#include "ooxml/layout/TextLayout.h"

#include <algorithm>
#include <cmath>

namespace QV::OOXML {

using namespace Content;

/// Draws one piece of a line: a text object for letters beside each other, and pictures among them.
class CTextPainter {
public:
    CTextPainter(const CTextLayout& layout, CDrawingContext& context, const qv_point& origin, double top,
                 double baseline)
        : layout_(layout),
          text_(*layout.text_),
          context_(context),
          start_(origin.x + layout.x_),
          top_(origin.y + top),
          baseline_(top_ + baseline),
          last_word_(FindLastWord())
    {}

    void Paint()
    {
        ForEachRun(&CTextPainter::PaintHighlight);
        ForEachRun(&CTextPainter::PaintRun);
        FinishText();
        AddLinks();
        AddBookmarks();
    }

private:
    /// What of a run stands here.
    struct SPart {
        const CTextRun& run;
        std::uint32_t first, end;
    };
    /// In the text object.
    struct SDecorated {
        RunAttributesPtr attributes;
        std::uint32_t first, end;
    };

    /// Nothing behind it becomes wider.
    std::uint32_t FindLastWord() const
    {
        std::uint32_t position = layout_.shown_end_;
        while (position > layout_.first_ && text_.GetText()[position - 1] != u' ') --position;
        return position;
    }

    double GetAdvance(std::uint32_t position) const
    {
        const double advance = text_.GetAdvance(layout_.first_, position);
        if (layout_.word_spacing_ == 0) return advance;
        const std::u16string_view before =
            std::u16string_view(text_.GetText()).substr(layout_.first_, position - layout_.first_);
        return advance + layout_.word_spacing_ * double(std::ranges::count(before, u' '));
    }

    /// Where the letter begins: at its right edge in texts from right to left.
    double GetX(std::uint32_t position) const
    {
        const double advance = GetAdvance(position);
        return start_ + (text_.IsRightToLeft() ? GetAdvance(layout_.shown_end_) - advance : advance);
    }

    qv_rect GetArea(std::uint32_t first, std::uint32_t end, double top, double height) const
    {
        const double from = GetX(first), to = GetX(end);
        return {std::min(from, to), top, std::abs(to - from), height};
    }

    void ForEachRun(void (CTextPainter::*paint)(const SPart&))
    {
        if (layout_.first_ >= layout_.shown_end_) return;
        const std::vector<CTextRun>& runs = text_.GetRuns();
        for (std::size_t run = text_.FindRun(layout_.first_); run < runs.size() && runs[run].start < layout_.shown_end_;
             ++run)
            (this->*paint)({runs[run], std::max(runs[run].start, layout_.first_),
                            std::min(text_.GetRunEnd(run), layout_.shown_end_)});
    }

    void PaintHighlight(const SPart& part)
    {
        if (!part.run.attributes->highlight) return;
        const CAttributedText::SHeight& height = layout_.height_;
        context_.FillRect(GetArea(part.first, part.end, baseline_ - height.ascent, height.ascent + height.descent),
                          *part.run.attributes->highlight);
    }

    void PaintRun(const SPart& part)
    {
        if (part.run.kind == RunKind::InlineImage) return PaintImage(part);
        // A text of page numbers that began on the line before has been written there.
        const bool is_number = part.run.kind == RunKind::PageNumber;
        if (is_number && part.first != part.run.start) return;
        if (!object_) {
            object_ = &context_.GetTarget().Append<CRichText>();
            object_->InitMatrix(qv_matrix::Translation(GetX(part.first), baseline_));
            object_start_ = part.first;
            has_number_ = false;
        }
        object_end_ = part.end;
        has_number_ |= is_number;
        const std::uint32_t first = object_->GetLength();
        if (is_number) {
            CTextStyle& style = text_.GetLetters().GetRuns().Get(FindLetters(part.first)).style->CloneTo(GetPage());
            for (TextRunPtr& run : MakeRuns(style, GetPageNumberText(part.run.number, context_.GetPageNumbers())))
                object_->AppendRun(std::move(run));
        } else {
            AppendLetters(part.first, std::min(part.end, last_word_), layout_.word_spacing_);
            AppendLetters(std::max(part.first, last_word_), part.end, 0);
        }
        decorated_.push_back({part.run.attributes, first, object_->GetLength()});
    }

    CRichContent& GetPage() { return context_.GetTarget().GetRootContent(); }
    std::size_t FindLetters(std::uint32_t position) const { return text_.GetLetters().GetRuns().Find(position); }

    void AppendLetters(std::uint32_t first, std::uint32_t end, double word_spacing)
    {
        if (first >= end) return;
        const CTextRuns runs = text_.GetLetters().CloneTo(GetPage(), first, end, word_spacing);
        context_.CountParts(runs.GetCount());
        for (const TextRunPtr& run : runs.GetList()) object_->AppendRun(run);
    }

    void PaintImage(const SPart& part)
    {
        FinishText();
        const Word::CDrawing& image = *part.run.image;
        const Word::SEdges& edges = image.effect_extent;
        context_.DrawImage(image, {GetArea(part.first, part.end, 0, 0).x + edges.left,
                                   baseline_ - image.extent.height - edges.bottom});
    }

    /// What was measured may have held another number.
    void AdaptPlace()
    {
        if (!object_ || !has_number_ || text_.IsRightToLeft()) return;
        const double growth = object_->GetLayoutBounds().width - (GetAdvance(object_end_) - GetAdvance(object_start_));
        object_->InitMatrix(qv_matrix::Translation(GetX(object_start_) - growth * layout_.growth_to_left_, baseline_));
    }

    void FinishText()
    {
        AdaptPlace();
        // Runs of one look beside each other share a line.
        for (std::size_t first = 0; object_ && first < decorated_.size();) {
            const CRunAttributes& look = *decorated_[first].attributes;
            const auto is_same = [&](const CRunAttributes& other) {
                return other.is_underlined == look.is_underlined && other.is_strike == look.is_strike &&
                       other.font_size == look.font_size && other.underline_color == look.underline_color &&
                       other.color == look.color;
            };
            std::size_t next = first + 1;
            while (next < decorated_.size() && is_same(*decorated_[next].attributes)) ++next;
            const std::uint32_t start = decorated_[first].first, end = decorated_[next - 1].end;
            const double width = look.font_size / 12;
            const auto mark = [&](Content::TextMark kind, const SHexColor& color) {
                context_.MarkLetters(*object_, start, end, kind, width, color);
            };
            if (look.is_underlined) mark(Content::TextMark::Underline, look.underline_color);
            if (look.is_strike) mark(Content::TextMark::Strikeout, look.color);
            first = next;
        }
        decorated_.clear();
        object_ = nullptr;
    }

    void AddLinks()
    {
        const Word::CHyperlink* link = nullptr;
        std::uint32_t first = layout_.first_;
        const auto finish = [&](std::uint32_t end) {
            if (link) context_.AddLink(GetArea(first, end, top_, layout_.GetLineHeight()), *link);
        };
        const std::vector<CTextRun>& runs = text_.GetRuns();
        for (std::size_t run = text_.FindRun(first); run < runs.size() && runs[run].start < layout_.shown_end_; ++run) {
            const Word::CHyperlink* next = runs[run].attributes->link.get();
            if (next == link) continue;
            const std::uint32_t start = std::max(runs[run].start, layout_.first_);
            finish(start);
            first = start;
            link = next;
        }
        finish(layout_.shown_end_);
    }

    void AddBookmarks()
    {
        // Who follows a link sees a little of what stands before its target.
        constexpr double margin = 5;
        const std::vector<CTextMark>& marks = text_.GetMarks();
        for (std::size_t mark = text_.FindMark(layout_.first_);
             mark < marks.size() && marks[mark].position < layout_.end_; ++mark) {
            if (marks[mark].drawing) continue;
            const double x = GetX(std::min(marks[mark].position, layout_.shown_end_));
            context_.AddBookmark(marks[mark].bookmark, {x - start_ < margin ? x : x - margin, top_});
        }
    }

    const CTextLayout& layout_;
    const CAttributedText& text_;
    CDrawingContext& context_;
    const double start_, top_, baseline_;
    const std::uint32_t last_word_;
    CRichText* object_ = nullptr;
    /// In the paragraph's text.
    std::uint32_t object_start_ = 0, object_end_ = 0;
    bool has_number_ = false;
    std::vector<SDecorated> decorated_;
};

void CTextLayout::Paint(CDrawingContext& context, const qv_point& origin, double top, double baseline) const
{
    CTextPainter(*this, context, origin, top, baseline).Paint();
}

} // namespace QV::OOXML
