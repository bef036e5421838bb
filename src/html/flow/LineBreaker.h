// Cuts a paragraph into lines.
#pragma once

#include "html/flow/LineItems.h"
#include "system/text/Analysis.h"

#include <vector>

namespace QV::XHTML {

/// One paragraph: texts, pictures and boxes in the order in which they are read. Lines end where its script allows it,
/// and within a word that no line has room for.
class CLineBreaker {
public:
    explicit CLineBreaker(const std::vector<FragmentPtr>& fragments);

    struct SRoom {
        double width = 0;
        /// Floats take some of the room; below them there is more.
        bool is_narrowed = false;
    };
    enum class Result : std::uint8_t {
        /// Nothing is left.
        Finished,
        /// The line is full.
        Wrapped,
        /// The next thing needs a line of its own, or had it.
        Broken,
        /// Not even the first word fits beside the floats. Nothing was taken.
        NoRoom
    };
    /// Finds the next line. Without `breaks` only tables end it.
    Result FindLine(const SRoom& room, bool breaks);

    /// What the line has of a fragment: some of a text, or all of something else.
    struct SPiece {
        const CContentFragment* fragment;
        CXHTMLTextItem::Part text{};
    };
    /// Its blanks have to be narrower than they are.
    bool IsSqueezed() const { return is_squeezed_; }
    /// Without blanks at its ends.
    std::vector<SPiece> GetLine() const;

private:
    struct Item {
        const CContentFragment* fragment;
        // In the text, where things that stand among letters are one character.
        std::uint32_t first, end;
        /// In the measured text, which has letters only.
        std::uint32_t measured;
        bool keeps_blanks;
    };
    /// Items before it are used up, the text too.
    struct Place {
        std::size_t item = 0;
        std::uint32_t position = 0;
    };

    static bool IsApart(const Item& item) { return item.fragment->IsFloating() || item.fragment->IsTable(); }
    double GetWidth(const Item& item, std::uint32_t first, std::uint32_t end) const;
    double GetWidth(const Place& from, const Place& to) const;
    double GetLetterWidth(std::uint32_t position) const;
    /// Of the blanks before a place, which may hang over the end of a line.
    double GetBlankWidth(const Place& from, const Place& to) const;
    Place FindWordEnd(const Place& from) const;
    Place CutWord(const Place& from, const Place& to, double width) const;
    void BeginLine();
    bool IsIndented() const;
    double ShortenIndent(double missing);
    bool Squeeze(double room);
    double TakeLateFloats(const SRoom& room);
    std::uint32_t FindLastLetter() const;
    std::optional<CXHTMLTextItem::Part> GetText(const Item& item, std::uint32_t last_letter) const;
    bool IsBlank(const Item& item, std::uint32_t position) const
    {
        return text_[position] == u' ' && !item.keeps_blanks;
    }

    std::vector<Item> items_;
    std::u16string text_;
    std::vector<Text::Boundary> boundaries_;
    MeasuredTextPtr measured_;

    // The line that was found.
    Place start_, end_;
    /// Of its first letter that isn't a blank.
    std::uint32_t first_letter_ = 0;
    /// It is full, so that blanks at its end aren't shown even where they are kept.
    bool hangs_ = false;
    bool is_squeezed_ = false;
    /// All of its signs have to stand closer.
    bool is_squeezed_rule_ = false;
    /// Floats that had no room and come first in the next line; in the line that was found, those of the one before.
    std::vector<std::size_t> late_floats_, first_floats_;
};

} // namespace QV::XHTML
