// Showing a file as it was before its last updates, and showing the beginning of one that is still arriving.
#include "base/Numbers.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/Dom.h"
#include "platform/Log.h"

namespace QV::PDF {

void CDom::SelectRevision(std::uint32_t revision)
{
    Log::WriteLine(4, "Select document revision ", revision);
    if (revision >= options_.revision_count) ThrowError(Error::OutOfRange);
    if (options_.is_modified || state_ != DomState::Loaded) ThrowError(Error::InvalidUse);
    if (revision == options_.selected_revision) return;

    // The two sections of a file that was made to show its first page early are one revision.
    xref_->SelectRevision(revision + xref_->GetRevisionCount() - options_.revision_count);
    options_.selected_revision = revision;
    ClearCaches();
    storage_->DetachWrappers();
    storage_->ResetReferences();
    storage_->GetLifeMark().RaiseChangeNumber();
    // The same number may stand for another stream now.
    object_streams_.clear();

    const IDictionary* old_protection = trailer_->GetDictionary("Encrypt");
    SetTrailer(xref_->GetTrailer());
    reader_->SetDecryptor(nullptr);
    if (trailer_->GetDictionary("Encrypt") != old_protection) {
        security_.Reset();
        security_.Load(*trailer_);
    }
    reader_->SetDecryptor(security_.GetStringFilter());
}

/// The dictionary that such a file begins with, its numbers checked as far as they are used.
static IDictionary& CheckLinearization(IObject* first, std::uint32_t own_number)
{
    IDictionary* dictionary = As<IDictionary>(first);
    if (!dictionary || !dictionary->GetNumeric("Linearized")) ThrowError(Error::InvalidUse);
    const bool is_sound = dictionary->GetNumber("O", 0) > own_number && dictionary->GetNumber("N", 0) >= 1 &&
                          dictionary->GetNumber("E", 0) >= 1 &&
                          dictionary->GetNumber("L", 0) > dictionary->GetNumber("E", 0);
    if (!is_sound) ThrowError(Error::NonConform);
    return *dictionary;
}

std::uint64_t CDom::LoadLinearizedPart(const StreamPtr& stream, LinearizedPart part)
{
    constexpr std::uint64_t smallest_part = 512;
    Log::WriteLine(4, "Load linearized part");
    if (!stream) ThrowError(Error::InvalidParam);
    if (stream->GetSize() < smallest_part) ThrowError(Error::InvalidFormat);
    OpenReader(stream);
    CheckHeader();
    std::uint32_t number = 0;
    IObject* first = reader_->ReadObjectAt(body_offset_ - reader_->GetBaseOffset(), 0, 0, &number);
    const IDictionary& dictionary = CheckLinearization(first, number);
    const auto first_page_end = ClampTo<std::uint64_t>(dictionary.GetNumber("E", 0));
    if (part == LinearizedPart::FileLength) return ClampTo<std::uint64_t>(dictionary.GetNumber("L", 0));
    if (part == LinearizedPart::FirstPageEnd) return first_page_end;

    if (stream->GetSize() < first_page_end) ThrowError(Error::OutOfRange);
    if (!reader_->ExpectKeyword("endobj") || !xref_->ReadSectionHere(*reader_)) ThrowError(Error::InvalidFormat);
    SetTrailer(xref_->GetTrailer());
    security_.Load(*trailer_);
    reader_->SetDecryptor(security_.GetStringFilter());
    options_.is_linearized = true;
    state_ = DomState::FirstPage;
    first_page_ = ClampTo<std::uint32_t>(dictionary.GetNumber("O", 0));
    if (security_.GetLoadedSecurityKind() == SecurityKind::None) ShowFirstPage();
    return 0;
}

/// The page tree stands near the end of the file: until it arrives, a tree of one page takes its place.
void CDom::ShowFirstPage()
{
    const std::uint32_t number = std::exchange(first_page_, 0);
    IDictionary* catalog = GetCatalog();
    if (!catalog || !As<IDictionary>(LoadObject(xref_->FindEntry(number, 0), number))) ThrowError(Error::InvalidFormat);
    if (catalog->GetDictionary("Pages")) return;
    const CQuietEdits quiet(*this);
    IArray* kids = storage_->MakeArray();
    kids->Add(storage_->MakeReference(number, 0));
    IDictionary& pages = EnsureDictionary(*catalog, "Pages", false, "Pages");
    pages.Set("Kids", kids);
    pages.Set("Count", storage_->MakeNumber(1));
}

} // namespace QV::PDF
