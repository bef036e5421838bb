// Which pages of a document were used last.
#pragma once

#include "platform/documents/Document.h"

#include <vector>

namespace QV {

/// For documents made of other documents' pages: beyond a limit, the page that was used longest ago lets go of what it
/// keeps. Nothing is noted before there is a limit.
class CUsageList {
public:
    /// The owner has to outlive the list.
    explicit CUsageList(IBaseDocument& owner) : owner_(owner) {}

    void Touch(std::uint32_t page);
    /// 0 for none. Pages that are too many now are forgotten and keep what they have.
    void SetLimit(std::uint32_t count);
    /// For an owner whose pages have other numbers now.
    void Clear() { pages_.clear(); }

private:
    IBaseDocument& owner_;
    std::uint32_t limit_ = 0;
    /// The latest one last.
    std::vector<std::uint32_t> pages_;
};

} // namespace QV
