// Which part of a file that shows its first page early each object belongs to.
#pragma once

#include "pdf/core/writing/SaveWalker.h"

namespace QV::PDF {

/// Indexes into the list of a full save. Readers find pages by counting objects, so each part is contiguous in the file
/// and in its numbers.
struct SLinearizedLayout {
    using Part = std::vector<std::uint32_t>;

    /// What a reader needs to open the document at all, the catalog first; and what the first page shares with the
    /// outlines.
    Part document;
    /// One for each page: the page first, then what it alone needs; for the first page all that it needs.
    std::vector<Part> pages;
    /// What several later pages need.
    Part shared;
    /// For each page what it alone needs of the pages, and the rest of the document as well: the marked notes of tagged
    /// files. They arrive with the rest, but those of different pages never in one object stream, which would make it a
    /// shared one.
    std::vector<Part> tied;
    /// The root first.
    Part outlines;
    /// The document opens with its outline beside the first page, to which it counts then.
    bool shows_outlines = false;
    Part others;
    /// For each page but the first, what it needs of the first page's part and of the shared one.
    std::vector<Part> borrowed;
};

/// `objects` has run for a full save. Code 0x4005 for a file whose pages refer to each other without end.
SLinearizedLayout MakeLinearizedLayout(CSaveWalker& objects, IDictionary& trailer,
                                       const std::vector<IDictionary*>& pages);

/// The page tree arrives last, so each page must have for itself what it inherits; readers that check a file refuse
/// what they find in both places. While one of these lives, the tree has no such attributes. Nothing is marked.
class CInheritedAttributes {
public:
    explicit CInheritedAttributes(const std::vector<IDictionary*>& pages);
    ~CInheritedAttributes();
    CInheritedAttributes(const CInheritedAttributes&) = delete;
    CInheritedAttributes& operator=(const CInheritedAttributes&) = delete;

private:
    struct STaken {
        IDictionary* node;
        std::string_view key;
        IObject* value;
    };
    std::vector<STaken> taken_;
};

} // namespace QV::PDF
