#include "platform/documents/UsageList.h"

#include "platform/documents/DocumentProvider.h"

namespace QV {

void CUsageList::Touch(std::uint32_t page)
{
    if (!limit_ || (!pages_.empty() && pages_.back() == page)) return;
    std::erase(pages_, page);
    pages_.push_back(page);
    // Releasing a page may touch others.
    while (pages_.size() > limit_) {
        const std::uint32_t oldest = pages_.front();
        pages_.erase(pages_.begin());
        if (const ISmartPtr<Viewer::IDocumentProvider> viewable = owner_.CreateViewable())
            viewable->ReleasePage(oldest);
    }
}

void CUsageList::SetLimit(std::uint32_t count)
{
    limit_ = count;
    if (pages_.size() > count) pages_.erase(pages_.begin(), pages_.end() - std::ptrdiff_t(count));
}

} // namespace QV
