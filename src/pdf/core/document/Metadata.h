// What a document, a page or a picture says of itself for other programs: a packet of XML in a stream of its own.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <functional>

namespace QV::PDF {

class CDocProps;

/// The packet of whatever has these entries, all filters undone, in UTF-8 whatever the file has; null when there is
/// none.
StreamPtr GetMetadataStream(IDictionary& owner);
/// Stores it without a filter, so that programs find it that know nothing of PDF. With `is_new` the old stream stays as
/// it is, for others that refer to it.
void SetMetadataStream(IDictionary& owner, const StreamPtr& packet, bool is_new = false);
/// That of the document. Pages that refer to the same stream keep what it said.
void SetDocumentMetadata(CDocProps& document, const StreamPtr& packet);

/// Answers whether it has changed the text. Keywords and names of authors say something by a single word.
using DescriptionEdit = std::function<bool(std::u16string& text, bool is_keyword)>;
/// Hands out all texts by which the document describes itself, those of its own making too.
void EditDescription(CDocProps& document, const DescriptionEdit& edit);
/// The same for one dictionary, as articles have them besides the document.
void EditTexts(IDictionary& information, const DescriptionEdit& edit);

} // namespace QV::PDF
