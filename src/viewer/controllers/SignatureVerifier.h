// Finds out whether signatures are valid while nothing else is to be done.
#pragma once

#include "pdf/core/signatures/Signatures.h"
#include "system/Timer.h"

#include <functional>
#include <vector>

namespace QV::Viewer {

/// Each signature reads the whole file, so that one is verified at a time, with pauses in between.
class CSignatureVerifier final : private OS::ITimer {
public:
    /// `on_verified` is called after each of them.
    explicit CSignatureVerifier(std::function<void()> on_verified) : on_verified_(std::move(on_verified)) {}

    /// It may be waiting already.
    void VerifyLater(const ISmartPtr<PDF::ISignature>& signature);
    void Forget();

private:
    void OnTimer() override;

    const std::function<void()> on_verified_;
    std::vector<ISmartPtr<PDF::ISignature>> waiting_;
    ISmartPtr<IRefObject> timer_;
};

} // namespace QV::Viewer
