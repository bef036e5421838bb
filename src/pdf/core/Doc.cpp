/*
 * Keeps the document's content in a replaceable service. Each load that replaces the content
 * builds a new service aside and swaps it in through `ReplaceDom` only after reading has
 * succeeded, so a failed load leaves the old content and file name in place. Events to the host
 * come before and after the swap, and the viewers' undo stacks are moved from the old service to
 * the new one.
 */
#include "pdf/core/Doc.h"

#include "pdf/core/document/CutPages.h"
#include "pdf/core/document/ImportBudget.h"
#include "platform/Log.h"
#include "platform/files/FileSystem.h"

namespace QV::PDF {

CDoc::CDoc() : dom_(std::make_shared<CDom>())
{
    dom_->SetViewers(&viewers_);
}

CDoc::~CDoc()
{
    // The event comes first, before the service ends. No exception of the host may leave a
    // destructor, hence `FireLastEvent`.
    if (HasAudience()) FireLastEvent(DocEvent::Destroyed);
    DisconnectViewers();
    dom_->EndDocument();
}

void CDoc::FireLastEvent(std::uint32_t code) noexcept
{
    try {
        FireDocEvent(code);
    } catch (...) {
        Log::WriteLine(1, "The host's event sink has failed, event=", code, " error=", GetCurrentErrorCode());
    }
}

IDocProperties& CDoc::GetProperties()
{
    return dom_->GetDocProps();
}

IDocCollections& CDoc::GetCollections()
{
    return dom_->GetDocProps();
}

std::unique_ptr<CDom> CDoc::MakeDom()
{
    return std::make_unique<CDom>(HasAudience() ? this : nullptr);
}

/// What a viewer could undo refers to the objects that go now, and so do pages that are still being appended.
void CDoc::ReplaceDom(std::unique_ptr<CDom> dom)
{
    combiner_ = nullptr;
    DisconnectViewers();
    // Renderings may share ownership of the old service, so letting go of the pointer alone might
    // not end it.
    dom_->EndDocument();
    dom_ = std::move(dom);
    // The audience may have changed since `MakeDom`, so the sink is set again.
    OnAudienceChanged();
    dom_->SetViewers(&viewers_);
    for (Viewer::IUndoOwner* viewer : viewers_) viewer->GetUndoStack().SetListener(dom_.get());
}

void CDoc::DisconnectViewers()
{
    // `viewers_` itself stays filled, so that `ReplaceDom` can attach the same viewers to the next
    // service.
    dom_->ClearUndoStacks();
    for (Viewer::IUndoOwner* viewer : viewers_) viewer->GetUndoStack().SetListener(nullptr);
}

void CDoc::AddViewer(Viewer::IUndoOwner& viewer)
{
    viewers_.push_back(&viewer);
    viewer.GetUndoStack().SetListener(dom_.get());
}

void CDoc::RemoveViewer(Viewer::IUndoOwner& viewer)
{
    if (!std::erase(viewers_, &viewer)) return;
    Viewer::IUndoStack& steps = viewer.GetUndoStack();
    steps.Clear();
    steps.SetListener(nullptr);
}

bool CDoc::IsAbridged() const
{
    return CImportBudget::HasRefused(*dom_) || CCutPages::GetCount(*dom_) != 0;
}

void CDoc::Reset()
{
    // The host may release its last reference while it handles the event; this one keeps the
    // object alive until the end.
    const ISmartPtr<CDoc> self(this);
    FireDocEvent(DocEvent::Reset);
    file_name_.clear();
    ReplaceDom(MakeDom());
}

/// Hosts catch nothing but our own exception.
template<class Work>
static void RunWithOwnErrors(Work work)
{
    // Our own exception passes with its code; other standard ones, such as std::bad_alloc, are
    // turned into a code first.
    try {
        work();
    } catch (const CException&) {
        throw;
    } catch (const std::exception&) {
        ThrowError(GetCurrentErrorCode());
    }
}

void CDoc::LoadDom(const StreamPtr& stream, std::u16string_view path)
{
    const ISmartPtr<CDoc> self(this);
    FireDocEvent(DocEvent::ContentIsReplaced);
    std::unique_ptr<CDom> dom = MakeDom();
    RunWithOwnErrors([&] { dom->Load(stream); });
    ReplaceDom(std::move(dom));
    file_name_ = path;
    FireDocEvent(DocEvent::ContentWasReplaced);
}

static StreamPtr RequireStream(const ISmartPtr<ISequentialStream>& stream, std::uint32_t code)
{
    StreamPtr seekable = QueryInterface<IStream>(stream);
    if (!seekable) ThrowError(code);
    return seekable;
}

void CDoc::LoadFromStream(const ISmartPtr<ISequentialStream>& stream)
{
    LoadDom(RequireStream(stream, Error::InvalidParam), {});
}

static StreamPtr CopyToMemory(IStream& file)
{
    const StreamPtr memory = CreateMemoryStream();
    RunWithOwnErrors([&] { CopyStreamData(file, *memory); });
    memory->Rewind();
    return memory;
}

void CDoc::LoadFromFile(std::u16string_view path, std::uint32_t memory_limit)
{
    const StreamPtr file = OS::CFileSystem::Instance().OpenFile(path, OS::OpenMode::Existing);
    // With a limit of 1000, a file of 1000 bytes goes to memory and one of 1001 is read where it
    // lies. Opening and copying come before the first event, so the host hears of no load when
    // they fail.
    LoadDom(file->GetSize() <= memory_limit ? CopyToMemory(*file) : file, path);
}

void CDoc::LoadFromFileCopy(std::u16string_view path, std::uint32_t memory_limit)
{
    const StreamPtr file = OS::CFileSystem::Instance().OpenFile(path, OS::OpenMode::Existing);
    StreamPtr copy;
    if (file->GetSize() <= memory_limit) {
        copy = CopyToMemory(*file);
    } else {
        // Too large for memory: a temporary file takes the copy, and the document is loaded from
        // that instead of the original.
        copy = CreateTempFileStream();
        if (!copy) ThrowError(Error::InvalidUse);
        CopyStreamData(*file, *copy);
        copy->Rewind();
    }
    LoadDom(copy, path);
}

std::uint64_t CDoc::LoadLinearized(const ISmartPtr<ISequentialStream>& stream, LinearizedPart part)
{
    const StreamPtr source = RequireStream(stream, Error::InvalidParam);
    std::uint64_t length = 0;
    // For the other parts a short-lived service finds the length; this document keeps its content
    // and fires no events.
    if (part != LinearizedPart::FirstPage) {
        RunWithOwnErrors([&] { length = CDom().LoadLinearizedPart(source, part); });
        return length;
    }
    const ISmartPtr<CDoc> self(this);
    FireDocEvent(DocEvent::ContentIsReplaced);
    std::unique_ptr<CDom> dom = MakeDom();
    RunWithOwnErrors([&] { dom->LoadLinearizedPart(source, part); });
    ReplaceDom(std::move(dom));
    file_name_.clear();
    FireDocEvent(DocEvent::ContentWasReplaced);
    return 0;
}

} // namespace QV::PDF
