/*
 * Each call of SearchPage lets the provider search one page and starts it anew at the other end
 * when it runs off the document.
 */
#include "DocumentSearch.h"

#include "base/Unicode.h"

#include <utility>

namespace Host {

using namespace QV;

void CDocumentSearch::Begin(const std::string& term, bool back, std::int32_t page, std::uint32_t page_count)
{
    if (!search_ || term != term_) {
        search_ = document_.CreateSearchProvider();
        search_->Start(FromUtf8(term), page, 0);
        term_ = term;
    }
    goes_back_ = back;
    page_count_ = std::int32_t(page_count);
    // Once around, and what comes first on the page where it began.
    pages_left_ = page_count_ + 1;
}

CDocumentSearch::Result CDocumentSearch::SearchPage()
{
    struct OnePage final : ICombineProgress {
        // The first call answers true and the second false, which stops the provider before
        // another page.
        bool OnPage(std::uint32_t, std::uint32_t) override { return !std::exchange(has_begun, true); }
        bool has_begun = false;
    } one_page;
    if (goes_back_ ? search_->FindPrevious(&one_page) : search_->FindNext(&one_page)) return Result::Found;
    const std::int32_t next = search_->GetPage();
    if (next < 0 || next >= page_count_) search_->Start(FromUtf8(term_), goes_back_ ? page_count_ - 1 : 0, 0);
    // With 10 pages the count begins at 11, so the eleventh call without a find gives NotFound.
    return --pages_left_ > 0 ? Result::GoesOn : Result::NotFound;
}

} // namespace Host
