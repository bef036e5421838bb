// Links may name a page by its number, counted through all documents of the package.
#pragma once

#include "xps/pages/Page.h"

#include <unordered_map>

namespace QV::XPS {

class CPackage;

/// What stands behind "#", from 0 on. Files count from 1.
std::uint32_t ParsePageNumber(std::u16string_view number);

/// Keeps the numbers in links true while pages come, go and move: they go on meaning what they meant before the first
/// change, and `Update` writes the present ones before the package is saved.
class CPageNumbers {
public:
    explicit CPageNumbers(CPackage& package) : package_(&package) {}

    /// Before other pages get the numbers of present ones.
    void Keep();
    /// What a number in a link means, from 0 on. Null when its page is gone.
    SLinkTarget Find(std::uint32_t number) const;
    /// For a new link to a page, by its present place in the package.
    std::uint32_t GetNumber(std::uint32_t page);
    /// Writes the present numbers into links and tables of contents. Links to pages that are gone lead nowhere.
    void Update();

private:
    std::vector<ISmartPtr<CPage>> ListPages() const;
    /// The address with the present number, empty when its page is gone; nothing for one that stays as it is.
    std::optional<std::u16string> Renumber(std::u16string_view uri) const;
    /// In a tree of markup.
    void RenumberLinks(XML::Node& root, std::u16string_view attribute) const;
    void UpdatePage(CPage& page) const;

    CPackage* package_;
    /// By their old numbers. Empty while these are the present ones.
    std::vector<ISmartPtr<CPage>> kept_;
    /// The present place of each.
    std::unordered_map<const CPage*, std::uint32_t> places_;
};

} // namespace QV::XPS
