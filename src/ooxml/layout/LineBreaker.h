// Cuts the text of a paragraph into lines.
#pragma once

#include "ooxml/layout/TextLayout.h"

namespace QV::OOXML {

class CLineBreaker {
public:
    explicit CLineBreaker(AttributedTextPtr text) : text_(std::move(text)) {}

    std::uint32_t GetPosition() const { return position_; }
    void SetPosition(std::uint32_t position) { position_ = position; }
    bool IsAtEnd() const { return position_ >= text_->GetLength(); }
    /// As many words as fit, and those that end in front of `limit`. Nothing at the end. When not even one fits, it is
    /// cut, but nothing comes of it with `whole_words`. Code 0x4007 for a limit that has been reached.
    std::optional<CTextLayout> NextLayout(double width, std::uint32_t limit, bool whole_words);

private:
    std::uint32_t FindEnd(double width, std::uint32_t limit, bool whole_words);
    std::uint32_t CutWord(std::uint32_t overflow) const;

    AttributedTextPtr text_;
    std::uint32_t position_ = 0;
    /// Most paragraphs fit into one line and need none.
    std::vector<Text::Boundary> boundaries_;
};

} // namespace QV::OOXML
