// What a document says elsewhere of the text on a page.
#pragma once

#include "base/Guards.h"
#include "platform/graphics/Region.h"
#include "platform/text/TextRegion.h"

#include <span>
#include <unordered_map>

namespace QV::PDF {

class IDictionary;

/// Bookmarks repeat headings, and the title of a document stands on its first page: once such text is taken out, it has
/// to go there too.
class CTextCopies {
public:
    /// Notes the text in an area of the page. It has its letters as they are read, and carriage returns between its
    /// lines.
    CTextCopies(const CTextRegion& text, const Graphics::IRegion& area);
    /// Puts an ellipsis in its place wherever else the document says it: see `TextPlaces.h`.
    void Remove(IDictionary& page) const;

    /// In lower case, and where it stands. Letters of Chinese and other languages without blanks count each for itself.
    struct Word {
        std::u16string letters;
        std::size_t begin, end;
        /// How much it gives away.
        std::uint32_t weight;
    };
    using Words = std::vector<Word>;

private:
    struct Line {
        Words words;
        /// All that was taken out there.
        bool is_whole;
    };
    struct Place {
        std::size_t line, word;
    };

    void AddPassages(std::u16string_view text, const std::vector<bool>& is_taken);
    bool AddPassage(std::u16string_view text);
    bool AddLine(std::u16string_view text, bool is_whole);
    /// How many words of a text are a copy of what stands at a place.
    std::size_t CountCopied(std::span<const Word> words, const Place& place, bool is_whole_text,
                            CStepBudget& comparisons) const;
    /// False when nothing of the lines is there. A text goes as a whole once the comparisons are used up.
    bool TakeFrom(std::u16string& text, bool is_about_page, CStepBudget& comparisons) const;

    std::vector<Line> lines_;
    /// Of each word in the lines.
    std::unordered_map<std::u16string, std::vector<Place>> places_;
    /// What the page goes on saying.
    Words left_;
};

} // namespace QV::PDF
