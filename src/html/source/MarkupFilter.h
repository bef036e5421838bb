// The source of a web page as the parser gets it.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace QV::XHTML {

/// The parser takes ages for thousands of open elements or attributes, and to it "/>" means nothing. So a page is
/// copied without what is too much, and XHTML with the end tags that it spares itself.
class CMarkupFilter {
public:
    explicit CMarkupFilter(std::string_view source);

    const std::string& GetText() const { return text_; }
    /// In the source, for a place in the text.
    std::uint32_t GetSourceOffset(std::uint32_t offset) const;

    /// How elements end, as far as it matters here.
    enum class Kind : std::uint8_t {
        /// By their end tag alone.
        Inline,
        /// They end a paragraph.
        Block,
        Division,
        Table,
        // With the next one of their kind, too.
        Paragraph,
        Item,
        Cell,
        Row,
        RowGroup,
        /// At once.
        Void,
        /// What looks like tags inside of them is text.
        Raw,
        Count
    };

private:
    struct Tag {
        std::string_view name;
        /// Behind its ">".
        std::size_t end = 0;
        /// Where the attributes begin that are too many; 0 for none.
        std::size_t rest = 0;
        bool is_empty = false;
    };
    struct Element {
        std::uint32_t name;
        Kind kind;
        bool is_foreign;
        bool is_left_out;
        // The next outer ones of this name and of this kind, counted from 1.
        std::uint32_t outer_name, outer_kind;
    };

    void Run();
    void CopyTo(std::size_t end);
    void SkipTo(std::size_t end);
    void Insert(std::string_view text);
    void NoteShift();

    void PassMark();
    void PassCharacterData(std::size_t begin);
    void PassStartTag();
    void PassEndTag();
    void PassRawText(std::string_view name);
    Tag ReadTag(std::size_t name) const;

    std::uint32_t GetNumber(std::string_view name);
    std::uint32_t GetInnermost(Kind kind) const { return last_of_kind_[std::size_t(kind)]; }
    void Open(std::string_view name, Kind kind, bool is_left_out);
    /// What an element of this kind ends by beginning.
    void EndBefore(Kind kind);
    /// Down to that element, counted from 1; answers it.
    Element CloseTo(std::uint32_t element);

    std::string_view source_;
    std::string text_;
    /// All before it has been copied or left out.
    std::size_t position_ = 0;
    bool is_xhtml_ = false;
    bool has_root_ = false;
    /// From a place in the text on, how far the source is ahead.
    struct Shift {
        std::uint32_t offset;
        std::int64_t distance;
    };
    std::vector<Shift> shifts_;

    std::vector<Element> open_;
    /// Those that can be nested without end.
    std::uint32_t depth_ = 0;
    /// In drawings and formulas.
    std::uint32_t foreign_depth_ = 0;
    std::map<std::string, std::uint32_t, std::less<>> names_;
    // The innermost open ones, counted from 1.
    std::vector<std::uint32_t> last_of_name_;
    std::array<std::uint32_t, std::size_t(Kind::Count)> last_of_kind_{};
};

} // namespace QV::XHTML
