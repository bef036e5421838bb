// Entries of dictionaries that archives want otherwise, wherever they stand. For the conversion, which asks for each
// object of a document.
#pragma once

#include "base/Matrix.h"

namespace QV::PDF {

class CObjectStorage;
class IArray;
class IDictionary;
class IObject;

/// Numbers of which the first part of the standard knows no fractions.
void RoundGreatNumbers(IObject& container, CObjectStorage& storage);
/// Lengths of names and texts, numbers, and how much a list may hold. `part` is that of the standard.
bool IsWithinArchiveBounds(IObject& object, std::uint32_t part);
/// Moves a destination with what its page shows. Other arrays stay as they are.
void MovePlace(IArray& place, const qv_matrix& matrix);
/// Where bookmarks and links lead, when the file has lost that page.
void RemoveLostPlaces(IDictionary& dictionary);
/// Types and classes of tags, and their names in the lists that explain them. False when none was too long.
bool ShortenTags(IDictionary& dictionary);
/// Its "Lang". False when that is written as `part` of the standard wants it.
bool MendLanguage(IDictionary& dictionary, std::uint32_t part);

} // namespace QV::PDF
