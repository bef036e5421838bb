// The end of a PDF file: where its objects stand, the trailer, and the offset that leads to them.
#pragma once

#include "pdf/core/writing/ObjectWriter.h"

namespace QV::PDF {

/// The file that the document was loaded from or last saved to, and what an update needs to go on there.
struct SFileTail {
    /// Null: only a full save is possible.
    StreamPtr file;
    /// Bytes in front of the header.
    std::uint64_t base_offset = 0;
    std::uint64_t last_section = 0;
    /// The lowest number that no object has.
    std::uint32_t next_number = 1;
    XRefForm form = XRefForm::None;
    /// Of the whole file.
    std::uint64_t size = 0;
    std::string last_bytes{};

    void NoteEnd();
    /// Files that stay open can be written to by others. What they put behind the end does no harm.
    bool HasSameEnd() const;
};

/// Writes the section in the form that `tail` names, and brings `tail` up to date. `trailer` is the document's own: the
/// new one refers to the same objects.
void WriteXRefSection(IStreamWriter& output, CSaveWalker& objects, IDictionary& trailer, SaveKind kind,
                      SFileTail& tail);
/// Form data have a trailer alone.
void WriteFDFTrailer(IStreamWriter& output, IDictionary& trailer);

/// Without a note that anything has changed: a save's own numbers are no edits.
void SetNumber(IDictionary& dictionary, std::string_view key, std::uint64_t value);
/// "trailer" and the dictionary, in the clear as long as the writer has no security handler.
void WriteTrailer(IStreamWriter& output, IDictionary& trailer);
/// The entries of a new trailer: "Root", "Info", "ID" and "Encrypt" of the document's own.
void CopyTrailer(IDictionary& source, IDictionary& target);

} // namespace QV::PDF
