// Tells who keeps a plain pointer whether its owner still lives, and who keeps a result whether it is still true.
#pragma once

#include "base/RefObject.h"

namespace QV {

/// One small record that an owner (a document's objects, a package, an undo stack) shares with everybody who points
/// into it. The owner drops the flag when it goes, and raises the change number with every change of itself.
///
/// Who keeps a plain pointer keeps the mark too and calls `Check` before using the pointer. Who keeps something
/// computed from the owner keeps the change number with it and compares.
class CLifeMark final : public CRefCounter<IRefObject> {
public:
    bool IsAlive() const noexcept { return alive_; }
    /// Code 0x4008 once the owner is gone.
    void Check() const
    {
        if (!alive_) ThrowError(Error::InvalidUse);
    }
    std::uint64_t GetChangeNumber() const noexcept { return changes_; }

    // For the owner.
    std::uint64_t RaiseChangeNumber() noexcept { return ++changes_; }
    void EndLife() noexcept { alive_ = false; }

private:
    std::uint64_t changes_ = 0;
    bool alive_ = true;
};

} // namespace QV
