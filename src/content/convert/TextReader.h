// Makes text objects of the text that page content shows.
#pragma once

#include "content/objects/RichText.h"
#include "content/objects/RichVector.h"
#include "pdf/content/interpreter/ContentWalker.h"

namespace QV::Content {

/// Text that goes on, in its line or in the next one, becomes one text that can be edited. What doesn't simply go on
/// keeps a place of its own, so no letter moves.
class CTextReader {
public:
    explicit CTextReader(CRichContent& target) : target_(target) {}

    /// Whether the text belongs to the one that was shown last. If not, that one has to be taken before `Show`.
    bool GoesOn(const PDF::Content::ShownText& text, const PDF::Content::GraphicsState& state);
    /// The paints are for the letters, as far as the text mode asks for them. `content` is what the text stands in.
    void Show(const PDF::Content::ShownText& text, const PDF::Content::GraphicsState& state,
              const CRichVector::Paint& paint, const PDF::Content::CContentStream& content);
    /// The text so far; its own matrix leads to the space of the content. Null when there is none.
    CRichText* TakeText() { return std::exchange(text_, nullptr); }
    /// At the end of a text object: all that it has shown for clipping.
    CRichText* TakeClip() { return std::exchange(clip_, nullptr); }

private:
    CRichText& MakeText(const qv_matrix& matrix);
    CTextStyle& GetStyle(CTextStyle::State&& state);
    const TextFontPtr& GetFont(PDF::IFontEx& font);
    CTextStyle::State GetLook(const PDF::Content::ShownText& text, const PDF::Content::GraphicsState& state,
                              const CRichVector::Paint& paint);
    const TextRun& GetLastRun() const { return text_->GetRuns().Get(text_->GetRuns().GetCount() - 1); }
    void MovePlaceToStyle(qv_matrix& start, CTextStyle::State& look);
    bool FillGap(const TextRun& next);
    std::optional<double> BeginNextLine(const qv_matrix& start, double size);
    TextPlace FindPlace(const qv_matrix& start, const CTextStyle& style, double lead);

    CRichContent& target_;
    CRichText* text_ = nullptr;
    CRichText* clip_ = nullptr;
    /// With which the text began, and how it got its own space from there.
    qv_matrix around_, to_text_;
    /// In the space of the runs, whose letters have their real size: where the last one ended, where its line began.
    qv_matrix end_, line_start_;
    /// How far to the right the line has come.
    double line_reach_ = 0;
    /// The last ones of this text.
    std::vector<CTextStyle*> styles_;
    std::map<PDF::IFontEx*, TextFontPtr> fonts_;
};

} // namespace QV::Content
