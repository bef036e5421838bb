// What PDF/A asks of a document as a whole: trailer, catalog and tags.
#pragma once

#include "pdf/core/DocProps.h"
#include "pdf/core/document/PDFAContext.h"

namespace QV::PDF {

/// Mends them for the context's level and reports each change. What can't be mended is an error: protection, and forms
/// in XML that stand in place of pages.
///
/// Part of a whole conversion: alone it makes no PDF/A file.
void ConvertCatalogToPDFA(CDocProps& properties, IPDFAContext& context);

/// Takes out of a chain of actions, which starts at the owner's key, whatever PDF/A does not allow.
void RemoveDisallowedActions(IDictionary& owner, std::string_view key, IPDFAContext& context);

/// Whether a file says that it is PDF/A, of any part.
bool ClaimsPDFA(const StreamPtr& file);

/// Whether a stream is an ICC profile that a part of the standard takes. That of an output intent has to tell of a
/// screen or a printer.
bool IsArchiveProfile(IStreamObject& stream, std::uint32_t part, bool is_for_output);

/// Makes the tags below an element, and it itself, such as PDF/A knows them.
void FixStructElement(IDictionary& element, IPDFAContext& context);

} // namespace QV::PDF
