/*
 * Finds, fills and clears the name trees two levels below the catalog: "Names" first, then the
 * kind. Looking up creates nothing. Inserting makes both levels when needed, and removing the last
 * name takes away the tree, then "Names" if that is empty as well.
 */
#include "pdf/core/document/CatalogTree.h"

#include "pdf/core/DocProps.h"

namespace QV::PDF {

CNameTree GetCatalogTree(IDictionary& catalog, std::string_view kind)
{
    const IDictionary* names = catalog.GetDictionary("Names");
    return CNameTree(names ? names->GetDictionary(kind) : nullptr);
}

CNameTree EnsureCatalogTree(IDictionary& catalog, std::string_view kind)
{
    return CNameTree(&EnsureDictionary(EnsureDictionary(catalog, "Names", true), kind, true));
}

void RemoveEmptyCatalogTree(IDictionary& catalog, std::string_view kind)
{
    IDictionary* names = catalog.GetDictionary("Names");
    if (!names || GetCatalogTree(catalog, kind).GetCount()) return;
    names->Remove(kind);
    if (names->GetCount() == 0) catalog.Remove("Names");
}

bool InsertIntoCatalogTree(IDictionary& catalog, std::string_view kind, std::u16string_view name, IObject* value)
{
    // Tested on the tree as it stands, so that a refused name leaves no empty dictionaries behind.
    if (name.empty() || GetCatalogTree(catalog, kind).LookupRaw(name)) return false;
    return EnsureCatalogTree(catalog, kind).Insert(name, value);
}

bool RemoveFromCatalogTree(IDictionary& catalog, std::string_view kind, std::u16string_view name)
{
    // A name that isn't there ends it here, before any clearing up.
    if (!GetCatalogTree(catalog, kind).Remove(name)) return false;
    RemoveEmptyCatalogTree(catalog, kind);
    return true;
}

} // namespace QV::PDF
