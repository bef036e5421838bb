// Opening a file.
#include "pdf/core/Dom.h"
#include "pdf/core/reading/DocumentRepair.h"
#include "platform/Log.h"

namespace QV::PDF {

constexpr std::uint64_t SmallestFile = 256;
/// How far into the file its header may begin.
constexpr std::uint64_t HeaderWindow = 1024;

void CDom::Load(const StreamPtr& stream)
{
    Log::WriteLine(4, "Load document");
    if (!stream) ThrowError(Error::InvalidParam);
    if (!is_fdf_ && stream->GetSize() < SmallestFile) ThrowError(Error::InvalidFormat);
    OpenReader(stream);
    CheckHeader();
    ReadRevisions();
    // Nothing more is known of a protected file before it is opened.
    if (security_.GetLoadedSecurityKind() == SecurityKind::None && state_ != DomState::Scanned && !HasPages()) {
        Log::WriteLine(1, "Catalog not found. Scan objects.");
        Repair();
        if (!trailer_->GetDictionary("Root")) ThrowError(Error::InvalidFormat);
    }
    // Form data are always scanned.
    const bool is_scanned = state_ == DomState::Scanned;
    options_.is_modified = (is_scanned && !is_fdf_) || options_.needs_full_save;
    if (is_scanned) return;
    state_ = DomState::Loaded;
    tail_ = {stream, reader_->GetBaseOffset(), xref_->GetLastSectionOffset(), xref_->GetObjectCount(),
             xref_->GetForm()};
    tail_.NoteEnd();
}

void CDom::LoadFDF(const StreamPtr& stream)
{
    is_fdf_ = true;
    if (stream) Load(stream);
}

void CDom::OpenReader(const StreamPtr& stream)
{
    state_ = DomState::Opening;
    source_ = MakeRef<CSourceStream>(stream);
    xref_ = std::make_unique<CXRefTable>(source_->GetSize());
    search_.reset();
    reader_ = std::make_unique<CStreamReader>(source_, *storage_);
}

void CDom::CheckHeader()
{
    const std::string_view marker = is_fdf_ ? "FDF-" : "PDF-";
    std::string head(HeaderWindow + marker.size() + 4, '\0');
    source_->Rewind();
    head.resize(source_->Read(head.data(), std::uint32_t(head.size())));
    const std::size_t found = head.find("%" + std::string(marker));
    if (found == std::string::npos || found > HeaderWindow) return DoWithoutHeader();
    // Other programs find no header with a version that is none.
    const std::string version = head.substr(found + 1 + marker.size(), 3);
    const bool is_version = version.size() == 3 && IsDigit(version[0]) && version[1] == '.' && IsDigit(version[2]);
    if (is_version) options_.version = version;
    reader_->SetPosition(found);
    reader_->SkipWhitespace();
    body_offset_ = reader_->GetPosition();
    // Whatever stands in front of the header, the file counts its offsets from there.
    reader_->SetBaseOffset(found);
}

/// The first bytes are what transfers and mail programs spoil first. The end shows as well what kind of file it is.
void CDom::DoWithoutHeader()
{
    if (is_fdf_ || CXRefTable::FindStartXref(*reader_) == 0) ThrowError(Error::InvalidFormat);
    Log::WriteLine(1, "Header not found.");
    body_offset_ = 0;
    is_repaired_ = true;
    options_.needs_full_save = true;
}

void CDom::ReadRevisions()
{
    std::uint32_t revisions = is_fdf_ ? 0 : xref_->Read(*reader_);
    if (revisions == 0) {
        if (!is_fdf_) Log::WriteLine(1, "XRef table corrupted. Scan objects.");
        Repair();
        return;
    }
    // The two sections of a linearized file are one revision.
    if (xref_->BeginsWithFirstPage() && IsLinearized()) {
        if (revisions == 2) options_.is_linearized = options_.linearize = true;
        --revisions;
    }
    options_.revision_count = revisions;
    options_.selected_revision = revisions - 1;
    SetTrailer(xref_->GetTrailer());
    if (LacksProtection()) {
        Log::WriteLine(1, "Protection not found. Scan objects.");
        Repair();
        return;
    }
    ReadSecurity();
}

/// The trailer names a protection that isn't there: everything enciphered would pass for plain, and a save would make
/// that final.
bool CDom::LacksProtection() const
{
    const IObject* named = trailer_->GetRaw("Encrypt");
    return named && named->GetType() != ObjectType::Null && !trailer_->GetDictionary("Encrypt");
}

void CDom::ReadSecurity()
{
    security_.Load(*trailer_);
    reader_->SetDecryptor(security_.GetStringFilter());
}

bool CDom::IsLinearized()
{
    IDictionary* first = As<IDictionary>(reader_->ReadObjectAt(body_offset_ - reader_->GetBaseOffset(), 0, 0));
    return first && first->GetRaw("Linearized");
}

/// A row that points beside its object gives nothing, without an error. If the page tree is lost that way, the objects
/// may still be there.
bool CDom::HasPages() const
{
    IDictionary* catalog = GetCatalog();
    return catalog && CheckPageTree(catalog->GetDictionary("Pages")) != PageTreeState::Lost;
}

void CDom::Repair()
{
    is_repaired_ = true;
    object_streams_.clear();
    if (!xref_->ScanObjects(*reader_, body_offset_)) ThrowError(Error::InvalidFormat);
    SetTrailer(xref_->GetTrailer());
    // References that were resolved before may have led to the wrong objects.
    storage_->ResetReferences();
    if (LacksProtection()) ThrowError(Error::DocSecurity);
    options_.revision_count = 1;
    options_.selected_revision = 0;
    options_.is_linearized = options_.linearize = false;
    if (xref_->GetRevisionCount() == 0) {
        reader_.reset();
        state_ = DomState::Scanned;
        return;
    }
    // Protected: objects are loaded when they are asked for, as from any file.
    options_.needs_full_save = true;
    ReadSecurity();
}

} // namespace QV::PDF
