// What a document says elsewhere of the text on a page.
#pragma once

#include "base/Guards.h"
#include "platform/graphics/Region.h"
#include "platform/text/TextRegion.h"

namespace QV::PDF {

class IDictionary;

/// Bookmarks repeat headings, and the title of a document stands on its first page: once such text is taken out, it has
/// to go there too.
class CTextCopies {
public:
    /// Notes the text in an area of the page, line by line.
    CTextCopies(const CTextRegion& text, const Graphics::IRegion& area);
    /// Puts an ellipsis in its place wherever else the document says it: see `TextPlaces.h`.
    void Remove(IDictionary& page) const;

    /// In lower case, and where it stands.
    struct Word {
        std::u16string letters;
        std::size_t begin, end;
    };
    using Words = std::vector<Word>;

private:
    void AddLine(const std::u16string& line);
    /// False when nothing of the lines is there. A text goes as a whole once the comparisons are used up.
    bool TakeFrom(std::u16string& text, bool is_about_page, CStepBudget& comparisons) const;

    std::vector<Words> lines_;
    std::uint64_t word_count_ = 0;
};

} // namespace QV::PDF
