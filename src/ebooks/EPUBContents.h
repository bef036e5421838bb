// What the package document of an EPUB book says: which files there are, in which order they are read, who wrote it.
#pragma once

#include "ebooks/EPUBContainer.h"

#include <map>

namespace QV::OCF {

struct SContents {
    SContents(const XML::Node& package, const CUri& address);

    /// Null for an id that isn't there.
    const CUri* FindFile(std::u16string_view id) const
    {
        const auto found = files.find(id);
        return found == files.end() ? nullptr : &found->second;
    }

    /// By their names in PDF files.
    std::map<std::u16string, std::u16string, std::less<>> properties;
    /// By their ids.
    std::map<std::u16string, CUri, std::less<>> files;
    /// Ids, in the order of reading. Those that a reader comes to by links only aren't in it.
    std::vector<std::u16string> spine;
    /// Whether it has a list of files and an order of reading at all.
    bool has_text = false;

    /// Empty for none, as the next ones.
    CUri cover;
    CUri navigation;
    CUri ncx;
    struct SReference {
        std::u16string title;
        CUri address;
    };
    std::vector<SReference> guide;

private:
    void ReadFiles(const XML::Node& manifest, const CUri& folder);
    void ReadSpine(const XML::Node& spine_element);
    void ReadMetadata(const XML::Node& metadata);
    void ReadGuide(const XML::Node& guide_element, const CUri& folder);
};

/// The first child of that name, whatever its prefix; null when there is none.
const XML::Node* FindLocal(const XML::Node* parent, std::u16string_view name);
/// Whether `word` is one of those that blanks divide.
bool HasWord(std::u16string_view list, std::u16string_view word);

} // namespace QV::OCF
