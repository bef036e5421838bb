// Makes XML of what isn't, in books.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace QV::XHTML {

/// Copies a text and changes what keeps it from being XML: signs that stand for themselves, attributes that break off,
/// end tags that are missing or end nothing. What stands between tags stays.
class CXmlMender {
public:
    /// UTF-8.
    explicit CXmlMender(std::string_view source);

    /// Begins with a byte-order mark: it is UTF-8 by now, whatever the declaration names.
    const std::string& GetText() const { return text_; }

    /// Where elements of FB2 books stand in each other, the outer ones first. `Any`: wherever their tags are.
    enum class Level : std::uint8_t { Part, Section, Block, Row, Line, Any };

private:
    struct Element {
        std::string_view name;
        Level level;
    };

    void PassNext();
    void PassMark();
    void PassStartTag();
    void PassEndTag();
    std::string_view TakeName();
    /// Answers whether the tag ends its element, too.
    bool PassAttributes();
    std::string_view TakeValue();
    void SkipBlanks();
    void AddText(std::string_view text);
    /// With references in the place of signs that would begin something.
    void AddSigns(std::string_view text);

    /// What can't go on around an element of this level has lost its end tag.
    void EndBefore(Level level);
    void CloseTo(std::size_t depth);

    std::string_view rest_;
    std::string text_;
    std::vector<Element> open_;
    bool has_type_ = false, has_root_ = false;
    /// By kind of mark: no further one ends.
    std::array<bool, 4> breaks_off_{};
};

} // namespace QV::XHTML
