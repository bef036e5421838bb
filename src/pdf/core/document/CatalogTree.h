// The name trees that hang from a document's catalog: "Dests", "EmbeddedFiles", "JavaScript" and so on.
#pragma once

#include "pdf/core/objects/Tree.h"

namespace QV::PDF {

/// An empty one when the document has none.
CNameTree GetCatalogTree(IDictionary& catalog, std::string_view kind);
/// The first entry puts the tree into the catalog, the last one takes it out. False for a name that is there, or isn't.
bool InsertIntoCatalogTree(IDictionary& catalog, std::string_view kind, std::u16string_view name, IObject* value);
bool RemoveFromCatalogTree(IDictionary& catalog, std::string_view kind, std::u16string_view name);
/// For those who insert more than one.
CNameTree EnsureCatalogTree(IDictionary& catalog, std::string_view kind);
void RemoveEmptyCatalogTree(IDictionary& catalog, std::string_view kind);

} // namespace QV::PDF
