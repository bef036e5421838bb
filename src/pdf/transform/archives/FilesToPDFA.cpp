/*
 * Brings the files that a document attaches or names into the form that the part of the standard
 * allows. Add gathers file dictionaries and whatever is already listed as associated; Convert must
 * wait until Add has seen every dictionary, or files that are listed later on would be listed
 * twice. Part 1 loses all embedded data, part 2 keeps only what claims to be PDF/A, and later
 * parts keep the files but complete their entries.
 */
#include "pdf/transform/archives/FilesToPDFA.h"

#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

void CFilesToPDFA::Add(IDictionary& dictionary)
{
    // From the third part on files outside of the document count, too, when they are named as such.
    const bool is_outside = context_.GetLevel() >> 4 > 2 && dictionary.GetNameValue("Type") == "Filespec";
    // Up to part 2 a file specification without embedded data isn't gathered, so it stays as it
    // is.
    if (dictionary.GetDictionary("EF") || is_outside) files_.push_back(&dictionary);
    const IArray* associated = dictionary.GetArray("AF");
    for (std::uint32_t index = 0; associated && index < associated->GetCount(); ++index)
        (void)associated_.Enter(associated->Get(index));
}

void CFilesToPDFA::Convert()
{
    for (IDictionary* file : files_) Convert(*file);
}

void CFilesToPDFA::Convert(IDictionary& file)
{
    const std::uint32_t part = context_.GetLevel() >> 4;
    IDictionary* data = file.GetDictionary("EF");
    IStreamObject* stream = FindFileStream(file);
    // In part 2 an "EF" in which no stream is found goes as well.
    if (part == 1 || (part == 2 && !(stream && ClaimsPDFA(stream->GetDecodedData())))) {
        file.Remove("EF");
        context_.ReportError(PDFAMessage::Warning |
                             (part == 1 ? PDFASubject::AttachedFiles : PDFASubject::ForbiddenFile));
        return;
    }
    // Only files with embedded data need both names; those outside of the document keep what they
    // have.
    bool has_changed = data && CompleteData(file);
    if (part > 2) {
        if (stream && !stream->GetName("Subtype")) {
            stream->Set("Subtype", file.GetFactory().MakeName("application/octet-stream"));
            has_changed = true;
        }
        // The compound assignment always calls Associate, even when something has changed before.
        has_changed |= Associate(file);
    }
    if (has_changed) context_.ReportError(PDFAMessage::Warning | PDFASubject::FileEntries);
}

/// Both names.
bool CFilesToPDFA::CompleteData(IDictionary& file) const
{
    const IString* name = file.GetString("UF");
    // The name under "UF" goes before that under "F". With only "F" present, its text is copied to
    // "UF".
    if (!name) name = file.GetString("F");
    const std::u16string text = name ? name->GetText() : std::u16string(u"file");
    bool has_changed = false;
    for (const std::string_view key : {"F", "UF"}) {
        if (file.GetString(key)) continue;
        file.Set(key, file.GetFactory().MakeTextString(text, key == "UF"));
        has_changed = true;
    }
    return has_changed;
}

/// Each file says what it is to the document, which lists it.
bool CFilesToPDFA::Associate(IDictionary& file)
{
    CObjectStorage& storage = file.GetFactory();
    const bool is_related = file.GetName("AFRelationship");
    if (!is_related) file.Set("AFRelationship", storage.MakeName("Unspecified"));
    // Entering fails for a file that some "AF" lists already, be it of the catalog or of another
    // dictionary; then only a new relationship counts as a change.
    if (!associated_.Enter(&file)) return !is_related;
    EnsureArray(catalog_, "AF").Add(storage.MakeReference(&file));
    return true;
}

} // namespace QV::PDF
