// What those may take who go through all pages of a document.
#pragma once

#include "base/Guards.h"
#include "base/RefObject.h"
#include "pdf/core/Limits.h"

#include <memory>

namespace QV::PDF {

/// One for each document, see `IBaseDocument::ShareBudget`.
class CPagesBudget final : public CBaseMemObject {
public:
    void Share(std::uint64_t file_size)
    {
        steps_ = std::make_shared<CStepBudget>(Limits::StepsOfPages);
        steps_->Add(std::min(file_size, std::uint64_t(1) << 50) * Limits::StepsOfPagesPerByte);
    }

private:
    friend class CPageShare;

    /// Null while each page has a budget of its own.
    std::shared_ptr<CStepBudget> steps_;
};

/// What one walk through a page may take. It is paid for at its end, so that no operator has to ask the document.
class CPageShare {
public:
    /// `free` is there however much the others have taken, and costs them nothing: of pages that are each soon done, a
    /// document may have as many as it likes.
    CPageShare(const CPagesBudget& pages, std::uint64_t most, std::uint64_t free = Limits::StepsOfPlainPage)
        : shared_(pages.steps_),
          free_(free),
          share_(shared_ ? std::min(most, free + shared_->GetLeft()) : most),
          steps_(share_)
    {}
    ~CPageShare()
    {
        const std::uint64_t taken = share_ - steps_.GetLeft();
        if (shared_ && taken > free_) static_cast<void>(shared_->TryTake(std::min(taken - free_, shared_->GetLeft())));
    }
    CPageShare(const CPageShare&) = delete;
    CPageShare& operator=(const CPageShare&) = delete;

    std::uint64_t GetLeft() const { return steps_.GetLeft(); }
    [[nodiscard]] bool TryTake(std::uint64_t steps) { return steps_.TryTake(steps); }
    /// Less costly content would go on for long.
    void GiveUp() { steps_ = CStepBudget(0); }

private:
    const std::shared_ptr<CStepBudget> shared_;
    const std::uint64_t free_, share_;
    CStepBudget steps_;
};

} // namespace QV::PDF
