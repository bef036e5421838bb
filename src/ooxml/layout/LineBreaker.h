// Cuts the text of a paragraph into lines.
#pragma once

#include "ooxml/LineBreakIterator.h"
#include "ooxml/layout/TextLayout.h"

namespace QV::OOXML {

/// How much text fits into a width.
class CTextMeasurer {
public:
    explicit CTextMeasurer(AttributedTextPtr text) : text_(std::move(text)) {}

    const CAttributedText& GetText() const { return *text_; }
    /// The first unit that no longer fits; the length when all does. Code 0x4003 for a start outside of the text.
    std::uint32_t GetLineBreakIndex(std::uint32_t start, double width) const;
    /// Code 0x4007 for an empty range, 0x4003 for one outside of the text.
    CTextLayout GetLayout(std::uint32_t start, std::uint32_t limit) const;

private:
    AttributedTextPtr text_;
};

class CLineBreaker {
public:
    explicit CLineBreaker(AttributedTextPtr text) : measurer_(std::move(text)) {}

    std::uint32_t GetPosition() const { return position_; }
    /// Code 0x4003 behind the end.
    void SetPosition(std::uint32_t position);
    bool IsAtEnd() const { return position_ >= measurer_.GetText().GetLength(); }
    /// As many words as fit, and those that end in front of `limit`. Nothing at the end. When not even one fits, it is
    /// cut, but nothing comes of it with `whole_words`. Code 0x4007 for a limit that has been reached.
    std::optional<CTextLayout> NextLayout(double width, std::uint32_t limit, bool whole_words);
    /// Where that would end.
    std::uint32_t NextOffset(double width, std::uint32_t limit, bool whole_words);

private:
    CLineBreakIterator& GetBreaks();
    std::uint32_t CutWord(std::uint32_t overflow) const;

    CTextMeasurer measurer_;
    std::uint32_t position_ = 0;
    /// Most paragraphs fit into one line and need none.
    std::optional<CLineBreakIterator> breaks_;
};

} // namespace QV::OOXML
