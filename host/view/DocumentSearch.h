// Finds a text page by page, once around the document.
#pragma once

#include "platform/documents/Document.h"
#include "platform/documents/SearchProvider.h"

#include <string>

namespace Host {

class CDocumentSearch {
public:
    /// The document lives longer.
    explicit CDocumentSearch(QV::IBaseDocument& document) : document_(document) {}

    /// From what was found last, or for another term from this page on. The document has to have pages.
    void Begin(const std::string& term, bool back, std::int32_t page, std::uint32_t page_count);
    enum class Result { GoesOn, Found, NotFound };
    /// Only one, so that the window answers between two.
    Result SearchPage();
    /// For the canvas, which shows and marks it.
    QV::IRefObject* GetFound() const { return search_.Get(); }

private:
    QV::IBaseDocument& document_;
    QV::ISmartPtr<QV::ISearchProvider> search_;
    std::string term_;
    bool goes_back_ = false;
    std::int32_t page_count_ = 0;
    std::int32_t pages_left_ = 0;
};

} // namespace Host
