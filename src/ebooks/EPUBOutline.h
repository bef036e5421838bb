// The table of contents of an EPUB book.
#pragma once

#include "ebooks/EPUBContents.h"

#include <functional>

namespace QV {
class CRCOutline;
}

namespace QV::OCF {

/// Adds the items that lead to files which were imported. Newer books have a navigation document, older ones an NCX
/// file, many both; some have nothing but a guide to their cover, notes and the like.
class COutlineReader {
public:
    /// `is_imported` gets the key of a file.
    COutlineReader(CContainer& container, const SContents& contents, CRCOutline& root,
                   std::function<bool(const std::u16string& key)> is_imported)
        : container_(container),
          contents_(contents),
          root_(root),
          is_imported_(std::move(is_imported))
    {}

    /// From the first source that gives any.
    void Read();

private:
    bool ReadNcx();
    bool ReadNavigation();
    void ReadGuide();
    /// Null for what leads to no part of the book that is there.
    CRCOutline* Add(CRCOutline& parent, std::u16string_view label, const CUri& address);

    CContainer& container_;
    const SContents& contents_;
    CRCOutline& root_;
    const std::function<bool(const std::u16string& key)> is_imported_;
};

} // namespace QV::OCF
