// What leads to the pages of a damaged file: trailer, catalog and page tree.
#pragma once

#include "pdf/core/objects/ObjectStorage.h"

#include <map>
#include <vector>

namespace QV::PDF {

enum class PageTreeState : std::uint8_t { HasPages, Empty, Lost };
/// Whether anything that may be a page stands below a node of the page tree, or is at least named there. Loads no more
/// than it must.
PageTreeState CheckPageTree(IDictionary* node);
bool LooksLikePage(const IDictionary& dictionary);
/// Whether all streams that a page names as its content are there.
bool HasItsContent(IDictionary& page);

struct SScannedObject {
    /// In the file; of an object inside an object stream that of its stream.
    std::uint64_t position;
    IObject* object;
};
/// By number and generation.
using ScannedObjects = std::map<std::pair<std::uint32_t, std::uint32_t>, SScannedObject>;

/// Completes what a scan has found, without marking anything. References must lead to the scanned objects already.
class CDocumentRepair {
public:
    CDocumentRepair(CObjectStorage& storage, const ScannedObjects& objects);

    /// Takes the last of the file's trailers that leads anywhere, or makes one, and mends what it leads to. Null when
    /// the file has neither a catalog nor pages.
    IDictionary* MendTrailer(const std::vector<IDictionary*>& trailers);

private:
    struct SPlace {
        std::uint64_t position;
        ScannedObjects::key_type key;
        auto operator<=>(const SPlace&) const = default;
    };

    void NameProtection(IDictionary& trailer);
    IDictionary* MakeTrailer(IDictionary* damaged);
    IObject* MakeCatalog();
    void MendPageTree(IDictionary* catalog);
    void MendInnerNodes(IDictionary* root);
    /// How many pages the file says that it has; 0 where that is lost.
    double FindPageCount(const IDictionary& catalog) const;
    IObject* MakePageTree(double count);
    IObject* MakeNode(const std::vector<SPlace>& below);
    template<class Condition>
    std::vector<SPlace> FindDictionaries(Condition is_wanted) const;
    IObject* MakeReference(const SPlace& place);

    CObjectStorage& storage_;
    const ScannedObjects& objects_;
    std::vector<SPlace> protections_;
};

} // namespace QV::PDF
