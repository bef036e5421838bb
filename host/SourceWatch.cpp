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
}

void CSourceWatch::Ask()
{
    if (running_watch && running_watch->document_) TellAbridged(*running_watch->document_, running_watch->file_);
}

} // namespace Host
