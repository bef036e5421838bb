// Counting for the few objects that threads share.
#pragma once

#include "base/RefObject.h"

#include <atomic>

namespace QV {

/// As `CRefCounter`, but references may be taken and released by several threads at a time. Everything else of the
/// object still belongs to one.
template<class... Interfaces>
class CSharedRefCounter : public Interfaces..., public CBaseMemObject {
public:
    std::uint32_t GetKind() const override { return 1; }
    std::uint32_t AddRef() override { return count_.fetch_add(1, std::memory_order_relaxed) + 1; }
    std::uint32_t Release() override
    {
        const std::uint32_t before = count_.fetch_sub(1, std::memory_order_acq_rel);
        if (before == 0) {
            ++count_;
            ThrowError(Error::InvalidUse);
        }
        if (before == 1) delete this;
        return before - 1;
    }

protected:
    CSharedRefCounter() = default;
    std::uint32_t GetRefCount() const { return count_; }

private:
    std::atomic<std::uint32_t> count_ = 1;
};

} // namespace QV
