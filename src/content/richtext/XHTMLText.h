// Formatted text in memory, and as XHTML.
#pragma once

#include "platform/text/RichText.h"

namespace QV::XHTML {

// Text is either rich, with runs, or plain, without them; only rich text can be edited, written as
// XHTML or filled from a pattern. The interface for patterns is inherited privately, so callers
// get it through GetAutoTextPattern, and only while a source is set.
class CXHTMLText final : public CRefCounter<IRichTextEx>, private Content::IAutoTextPattern {
public:
    std::uint32_t GetLength() const override { return std::uint32_t(text_.size()); }
    std::u16string GetText() const override { return text_; }
    RichTextStylePtr GetEndStyle() override;
    RichTextStylePtr GetStyleAt(std::uint32_t index) const override;
    void SetStyle(std::uint32_t start, std::uint32_t count, const RichTextStylePtr& style) override;
    void InsertText(std::uint32_t position, std::u16string_view text, const RichTextStylePtr& style) override;
    // Without a style of its own, the break continues the run of the letter before it.
    void InsertParagraphBreak(std::uint32_t position) override { InsertText(position, u"\r", nullptr); }
    void Delete(std::uint32_t start, std::uint32_t count) override;

    void LoadRichValue(std::u16string_view rich_value, std::u16string_view default_style) override;
    void SaveRichValue(std::u16string& rich_value, std::u16string& default_style) override;
    std::u16string WriteXHTML(XML::Document& document) override;
    void ReadXHTML(const XML::Node& element) override;
    void LoadXHTML(IStream& stream) override;
    void LoadPlainText(IStream& stream, std::uint32_t code_page) override;
    // False once plain text with letters is loaded. LoadXHTML makes the text rich again, while
    // LoadRichValue and ReadXHTML throw.
    bool IsRich() const override { return !is_plain_; }
    char16_t GetCharAt(std::uint32_t index) const override;
    std::vector<TextRun> GetParagraphRuns(std::uint32_t& position) override;

    void SetAutoTextSource(Content::IAutoText* source) override;
    Content::IAutoText* GetAutoTextSource() const override { return source_; }
    // Points to this object itself, so it must not be used longer than the text lives.
    Content::IAutoTextPattern* GetAutoTextPattern() override { return source_ ? this : nullptr; }
    bool IsAutoText() const override { return source_ && !pattern_.empty(); }
    void UpdateAutoText(std::uint32_t page) override;

private:
    /// The letters from here to the next run look the same.
    struct StyleRun {
        std::uint32_t start;
        RichTextStylePtr style;
    };

    std::u16string GetPattern() const override;
    void SetPattern(std::u16string_view pattern) override;
    TextAlignment GetAlign() const override;
    void SetAlign(TextAlignment alignment) override;

    void CheckRich() const;
    void CheckRange(std::uint32_t start, std::uint32_t count) const;
    void CheckSource() const;
    std::size_t FindRun(std::uint32_t index) const;
    std::size_t SplitRuns(std::uint32_t position);
    void JoinRuns(std::size_t index);
    void Clear();

    void Append(std::u16string_view text, const RichTextStylePtr& style);
    // The style is passed by value, since each element puts its own in its place for its children
    // only.
    void ReadElement(const XML::Node& element, RichTextStylePtr style);

    // Inserted and loaded text has its breaks unified, so "\r" alone parts paragraphs here.
    std::u16string text_;
    /// Sorted; the first one starts at 0, unless there is no text. Neighbours have different styles.
    std::vector<StyleRun> runs_;
    /// What the first letter will get; made when somebody asks.
    RichTextStylePtr default_style_;
    // Not owned. It must live until another source or null is set, as UpdateAutoText uses it.
    Content::IAutoText* source_ = nullptr;
    std::u16string pattern_;
    // When true, there are letters but no runs, and the default style holds for all of them.
    bool is_plain_ = false;
};

} // namespace QV::XHTML
