// The ways to save a document. `CSave` does the work.
#include "pdf/core/writing/Save.h"
#include "platform/files/FileSystem.h"

namespace QV::PDF {

void CDom::Save(const StreamPtr& output, bool keep_source)
{
    CSave save(*this);
    save.WriteDocument(output);
    save.Commit(keep_source);
}

void CDom::SaveToFile(std::u16string_view path, bool keep_source)
{
    CSave save(*this);
    OS::SaveToFile(path, [&](const StreamPtr& file) { save.WriteDocument(file); });
    save.Commit(keep_source);
}

void CDom::WriteCopy(const StreamPtr& output)
{
    if (state_ == DomState::FirstPage) ThrowError(Error::InvalidUse);
    storage_->FlushWrappers();
    if (!options_.is_modified && CanSaveIncrementally()) return CopyStreamData(*tail_.file, *output);
    CSave save(*this, false);
    const bool shows_latest = options_.selected_revision + 1 == options_.revision_count;
    CanSaveIncrementally() && shows_latest ? save.WriteUpdate(output) : save.WriteDocument(output);
}

void CDom::SaveFDF(const StreamPtr& output)
{
    if (!is_fdf_) ThrowError(Error::InvalidUse);
    Save(output, false);
}

void CDom::SaveIncremental(const StreamPtr& output)
{
    CSave save(*this);
    save.WriteUpdate(output);
    save.Commit(true);
}

void CDom::SaveIncrementalToFile(std::u16string_view path, bool is_own_file)
{
    CSave save(*this);
    OS::SaveToFile(path, [&](const StreamPtr& file) { save.WriteUpdate(file, is_own_file); });
    save.Commit(true);
}

} // namespace QV::PDF
