#include "platform/documents/ShownDocuments.h"

#include <unordered_set>

namespace QV {

bool IsShownIn(const IBaseDocument& document, IBaseDocument& outer)
{
    std::unordered_set<const IBaseDocument*> seen;
    std::vector<ISmartPtr<IBaseDocument>> open = {ISmartPtr<IBaseDocument>(&outer)};
    while (!open.empty()) {
        const ISmartPtr<IBaseDocument> next = std::move(open.back());
        open.pop_back();
        if (next == &document) return true;
        if (!next || !seen.insert(next.Get()).second) continue;
        const auto* shows = dynamic_cast<const IShowsDocuments*>(next.Get());
        if (!shows) continue;
        for (const ISmartPtr<IBaseDocument>& shown : shows->ListShownDocuments()) open.push_back(shown);
    }
    return false;
}

} // namespace QV
