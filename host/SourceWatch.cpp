/*
 * Static calls reach the watch of the running command through a thread-local pointer, which the
 * constructor sets and the destructor clears; Begin asks the old document a last time before the
 * new one replaces it.
 */
#include "SourceWatch.h"

#include "Formats.h"

namespace Host {

static thread_local CSourceWatch* running_watch = nullptr;

CSourceWatch::CSourceWatch()
{
    running_watch = this;
}

CSourceWatch::~CSourceWatch()
{
    running_watch = nullptr;
}

void CSourceWatch::Begin(const QV::ISmartPtr<QV::IBaseDocument>& document, const std::string& file)
{
    if (!running_watch) return;
    Ask();
    running_watch->document_ = document;
    running_watch->file_ = file;
    // A raw pointer, which owns nothing: document_ keeps the object alive, so the two have to
    // change together.
    running_watch->undamaged_ = QV::QueryInterface<QV::PDF::IDocumentEx>(document.Get());
    // Before the command changes any page.
    Ask();
}

void CSourceWatch::Ask()
{
    if (!running_watch || !running_watch->document_) return;
    CSourceWatch& watch = *running_watch;
    if (watch.undamaged_ && TellDamage(*watch.undamaged_, watch.file_)) watch.undamaged_ = nullptr;
    TellAbridged(*watch.document_, watch.file_);
}

} // namespace Host
