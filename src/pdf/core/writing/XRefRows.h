// The rows of a cross-reference section, in both forms.
#pragma once

#include "pdf/core/writing/SaveWalker.h"
#include "pdf/core/writing/StreamWriter.h"

namespace QV::PDF {

/// In the order of their numbers.
using XRefRows = std::vector<const SaveObjectEntry*>;

/// "xref" and what follows, up to the trailer. The section of a whole file has all numbers and begins with object 0.
void WriteXRefTable(IStreamWriter& output, const XRefRows& rows, SaveKind kind);

/// Data and entries of a cross-reference stream, but for those of the trailer.
void FillXRefStream(IStreamObject& stream, const XRefRows& rows, SaveKind kind);
/// Unpacked, with this width for offsets: its length is known before the offsets are.
void FillPlainXRefStream(IStreamObject& stream, const XRefRows& rows, std::uint32_t offset_width);

} // namespace QV::PDF
