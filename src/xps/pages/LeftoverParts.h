// Parts that nobody needs any more, since pages were edited or removed.
#pragma once

#include "xps/package/Resources.h"

#include <set>
#include <unordered_set>

namespace QV::XPS {

/// Whoever takes a picture from a page expects that it doesn't leave the house with the package.
class CLeftoverParts {
public:
    explicit CLeftoverParts(CResources& resources) : resources_(resources) {}

    /// What a page needs, before its markup is written anew or goes.
    void Note(const std::string& page_name);
    /// Takes out what was noted and what no other part names, with entries of the shared dictionary that no page uses.
    /// Parts that the host added without using them stay.
    void Remove();

private:
    using Names = std::set<std::string, ZIP::NameOrder>;

    void NoteReferences(const std::string& part_name, XML::Node& root);
    /// What stays, because this part names it.
    void Keep(const std::string& part_name);
    void KeepReferences(const std::string& part_name, XML::Node& root);
    void KeepPart(const std::string& name);
    void CleanSharedDictionary();

    CResources& resources_;
    Names candidates_;
    /// While it is decided what stays: the words of all parts that do.
    std::unordered_set<std::string> words_;
    std::vector<std::string> pending_;
};

} // namespace QV::XPS
