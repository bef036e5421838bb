// Saving a document, and appending pages, which keeps it from being saved.
#include "pdf/core/Doc.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/files/FileSystem.h"

#include <filesystem>

namespace QV::PDF {

void CDoc::CheckCanSave()
{
    if (combiner_ || dom_->GetState() == DomState::FirstPage || !dom_->GetDocProps().HasPages())
        ThrowError(Error::InvalidUse);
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

/// Hosts hear of the end of a save even when it fails. What they throw then must not hide why it has failed.
template<class Work>
void CDoc::SaveWithEvents(Work save)
{
    const ISmartPtr<CDoc> self(this);
    const std::shared_ptr<CDom> dom = dom_;
    FireDocEvent(DocEvent::SaveBegins);
    try {
        // What a host loads then must not take the place of this document's file.
        if (dom_ != dom) ThrowError(Error::InvalidUse);
        save();
    } catch (...) {
        FireLastEvent(DocEvent::SaveHasEnded);
        throw;
    }
    FireDocEvent(DocEvent::SaveHasEnded);
}

std::uint64_t CDoc::SaveToStream(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr output = RequireOutput(stream);
    CheckCanSaveWhole();
    SaveWithEvents([&] {
        dom_->Save(output, false);
        file_name_.clear();
    });
    return output->GetSize();
}

void CDoc::SaveToFile(std::u16string_view path)
{
    CheckCanSaveWhole();
    SaveWithEvents([&] {
        dom_->SaveToFile(path, false);
        file_name_ = path;
    });
}

std::uint64_t CDoc::SaveIncrementalToStream(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr output = RequireOutput(stream);
    CheckCanSave();
    SaveWithEvents([&] { dom_->SaveIncremental(output); });
    return output->GetSize();
}

/// Under whatever name: links and relative paths lead there, too.
static bool IsSameFile(const std::u16string& own, std::u16string_view path)
{
    if (own.empty()) return false;
    std::error_code is_gone;
    return own == path || std::filesystem::equivalent(OS::ToSystemPath(own), OS::ToSystemPath(path), is_gone);
}

void CDoc::SaveIncrementalToFile(std::u16string_view path)
{
    CheckCanSave();
    SaveWithEvents([&] {
        // What is still being edited has entered the document by now, but objects of pages wait to be written.
        dom_->GetObjectStorage().FlushWrappers();
        if (!dom_->GetDocProps().IsModified()) ThrowError(Error::InvalidUse);
        dom_->SaveIncrementalToFile(path, IsSameFile(file_name_, path));
    });
}

void CDoc::BeginAppend(IBaseDocument& source, std::uint32_t options)
{
    if (&source == static_cast<IBaseDocument*>(this)) ThrowError(Error::InvalidParam);
    CDocProps& properties = dom_->GetDocProps();
    // The one page of such a form only says that another program is needed.
    const bool is_dynamic_form = properties.GetXFAState() == 2;
    if (combiner_ || is_dynamic_form || properties.GetCatalog().GetDictionary("Collection"))
        ThrowError(Error::InvalidUse);
    const ISmartPtr<Viewer::IDocumentProvider> pages = source.CreateViewable();
    if (!pages) ThrowError(Error::InvalidParam);
    combiner_ = pages->CreateCombinerToPDF(*this, options);
    if (!combiner_) ThrowError(Error::InvalidParam);
}

/// A host that hears of the new pages may load the document anew, which drops the combiner.
ISmartPtr<ICombiner> CDoc::GetPendingCombiner() const
{
    if (!combiner_) ThrowError(Error::InvalidUse);
    return combiner_;
}

void CDoc::AppendPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask)
{
    GetPendingCombiner()->AddPage(source_index, target_index, annotation_mask);
}

void CDoc::AppendPages(std::uint32_t target_index, std::uint32_t annotation_mask, ICombineProgress* progress)
{
    GetPendingCombiner()->AddPages(target_index, annotation_mask, progress);
}

void CDoc::EndAppend()
{
    const ISmartPtr<ICombiner> combiner = GetPendingCombiner();
    combiner_ = nullptr;
    combiner->Finish();
}

} // namespace QV::PDF
