/*
 * Keeps a list of signatures and asks one for its status at each tick of a timer, which lives as
 * long as the list has entries.
 */
#include "viewer/controllers/SignatureVerifier.h"

#include <algorithm>

namespace QV::Viewer {

void CSignatureVerifier::VerifyLater(const ISmartPtr<PDF::ISignature>& signature)
{
    constexpr std::uint32_t pause = 100;
    if (std::find(waiting_.begin(), waiting_.end(), signature) == waiting_.end()) waiting_.push_back(signature);
    if (!timer_) timer_ = OS::CreateTimer(this, pause);
}

void CSignatureVerifier::Forget()
{
    waiting_.clear();
    timer_ = nullptr;
}

void CSignatureVerifier::OnTimer()
{
    // The one added last comes first. The timer is dropped before the callback, so `VerifyLater`
    // can start a new one from there.
    const ISmartPtr<PDF::ISignature> signature = waiting_.back();
    waiting_.pop_back();
    if (waiting_.empty()) timer_ = nullptr;
    signature->GetStatus();
    on_verified_();
}

} // namespace QV::Viewer
