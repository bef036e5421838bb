// What leads to places in the document: names, bookmarks and links.
#pragma once

#include "pdf/core/DocProps.h"

#include <unordered_set>

namespace QV::PDF {

/// For what to do, see `Optimize`.
class CPlaceCleaner {
public:
    explicit CPlaceCleaner(CDocProps& properties);

    /// Names of places that are gone, and the place that the document is opened at if it is one of them.
    void CleanNames();
    void CleanOutlines(std::uint32_t what);
    void CleanLinks(std::uint32_t what);
    /// Articles end where their pages do.
    void CleanArticles();

private:
    bool IsValid(IObject* place) const;
    bool IsValidArray(const IArray* place) const;
    bool IsBrokenAction(const IDictionary& action) const;
    bool RemoveBroken(IDictionary& item) const;
    bool IsBrokenLink(IDictionary& link) const;
    void Simplify(IDictionary& owner, std::uint32_t what) const;

    CDocProps& properties_;
    IDictionary& catalog_;
    std::unordered_set<const IObject*> pages_;
};

} // namespace QV::PDF
