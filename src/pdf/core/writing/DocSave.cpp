// Saving a document, and appending pages, which keeps it from being saved.
#include "pdf/core/Doc.h"
#include "platform/documents/DocumentProvider.h"

namespace QV::PDF {

void CDoc::CheckCanSave()
{
    if (combiner_ || !dom_->GetDocProps().HasPages()) ThrowError(Error::InvalidUse);
}

void CDoc::CheckCanSaveWhole()
{
    CheckCanSave();
    // Reading the tree takes out what leads to no page: other programs stumble over it.
    if (dom_->GetDocProps().GetPageList().empty()) ThrowError(Error::InvalidUse);
}

static StreamPtr RequireOutput(const ISmartPtr<ISequentialStream>& stream)
{
    StreamPtr output = QueryInterface<IStream>(stream);
    if (!output) ThrowError(Error::InvalidUse);
    return output;
}

namespace {

/// Hosts hear of the end of a save even when it fails.
class CSaveEvents {
public:
    explicit CSaveEvents(IBaseDocEvents& events) : events_(events) { events_.FireDocEvent(DocEvent::SaveBegins); }
    ~CSaveEvents() { events_.FireDocEvent(DocEvent::SaveHasEnded); }
    CSaveEvents(const CSaveEvents&) = delete;
    CSaveEvents& operator=(const CSaveEvents&) = delete;

private:
    IBaseDocEvents& events_;
};

} // namespace

std::uint64_t CDoc::SaveToStream(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr output = RequireOutput(stream);
    CheckCanSaveWhole();
    {
        const CSaveEvents events(*this);
        dom_->Save(output, false);
    }
    file_name_.clear();
    return output->GetSize();
}

void CDoc::SaveToFile(std::u16string_view path)
{
    CheckCanSaveWhole();
    const CSaveEvents events(*this);
    dom_->SaveToFile(path, false);
    file_name_ = path;
}

std::uint64_t CDoc::SaveIncrementalToStream(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr output = RequireOutput(stream);
    CheckCanSave();
    const CSaveEvents events(*this);
    dom_->SaveIncremental(output);
    return output->GetSize();
}

void CDoc::SaveIncrementalToFile(std::u16string_view path)
{
    CheckCanSave();
    if (!dom_->GetDocProps().IsModified()) ThrowError(Error::InvalidUse);
    const CSaveEvents events(*this);
    dom_->SaveIncrementalToFile(path);
}

void CDoc::BeginAppend(IBaseDocument& source, std::uint32_t options)
{
    if (&source == static_cast<IBaseDocument*>(this)) ThrowError(Error::InvalidParam);
    if (combiner_ || dom_->GetDocProps().GetCatalog().GetDictionary("Collection")) ThrowError(Error::InvalidUse);
    const ISmartPtr<Viewer::IDocumentProvider> pages = source.CreateViewable();
    if (!pages) ThrowError(Error::InvalidParam);
    combiner_ = pages->CreateCombinerToPDF(*this, options);
    if (!combiner_) ThrowError(Error::InvalidParam);
}

ICombiner& CDoc::GetPendingCombiner()
{
    if (!combiner_) ThrowError(Error::InvalidUse);
    return *combiner_;
}

void CDoc::AppendPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask)
{
    GetPendingCombiner().AddPage(source_index, target_index, annotation_mask);
}

void CDoc::AppendPages(std::uint32_t target_index, std::uint32_t annotation_mask, ICombineProgress* progress)
{
    GetPendingCombiner().AddPages(target_index, annotation_mask, progress);
}

void CDoc::EndAppend()
{
    GetPendingCombiner();
    const ISmartPtr<ICombiner> combiner = std::move(combiner_);
    combiner->Finish();
}

} // namespace QV::PDF
