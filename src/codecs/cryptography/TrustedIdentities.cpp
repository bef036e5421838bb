/*
 * Keeps a list of certificates under one mutex and decides from it whether a certificate is
 * trusted. The lock covers the whole call, and arguments are checked before the list changes, so a
 * rejected one leaves it as it was. Adding and removing match certificates by their DER bytes,
 * while the trust question parses the DER afresh and looks first for the certificate itself, then
 * for its issuer.
 */
#include "codecs/cryptography/TrustedIdentities.h"

#include <algorithm>

namespace QV {

namespace {

/// The DER form tells certificates apart, wherever they come from.
const std::string& GetDER(const ISmartPtr<ICryptoCert>& certificate)
{
    // Null for a null pointer as well as for another implementation of the interface; both are
    // refused.
    const auto* own = dynamic_cast<const CCryptoCert*>(certificate.Get());
    if (!own || own->IsEmpty()) ThrowError(Error::InvalidParam);
    return own->GetDER();
}

auto Is(const std::string& der)
{
    return [&der](const ISmartPtr<CCryptoCert>& certificate) { return certificate->GetDER() == der; };
}

} // namespace

std::uint32_t CTrustedIdentities::GetCount()
{
    const std::scoped_lock lock(mutex_);
    return std::uint32_t(certificates_.size());
}

ISmartPtr<ICryptoCert> CTrustedIdentities::GetItem(std::uint32_t index)
{
    const std::scoped_lock lock(mutex_);
    if (index >= certificates_.size()) ThrowError(Error::OutOfRange);
    return certificates_[index];
}

// Kept as a certificate of our own: one from the user's store may vanish from there.
void CTrustedIdentities::Add(const ISmartPtr<ICryptoCert>& certificate)
{
    const std::scoped_lock lock(mutex_);
    const std::string& der = GetDER(certificate);
    auto kept = QueryInterface<CCryptoCert>(certificate);
    if (kept->IsFromStore()) kept = CCryptoCert::CreateFromDER(der);
    if (!kept->IsValidNow() || std::any_of(certificates_.begin(), certificates_.end(), Is(der)))
        ThrowError(Error::InvalidParam);
    certificates_.push_back(std::move(kept));
}

// All copies: loading twice leaves two.
void CTrustedIdentities::Remove(const ISmartPtr<ICryptoCert>& certificate)
{
    const std::scoped_lock lock(mutex_);
    // A copy, so that the bytes compared do not hang on an entry that is being erased.
    const std::string der = GetDER(certificate);
    if (std::erase_if(certificates_, Is(der)) == 0) ThrowError(Error::InvalidUse);
}

bool CTrustedIdentities::IsTrusted(const ISmartPtr<ICryptoCert>& certificate)
{
    const std::scoped_lock lock(mutex_);
    const auto own = QueryInterface<CCryptoCert>(certificate);
    if (!own) ThrowError(Error::InvalidParam);
    Encoders::CX509 asked;
    if (!asked.LoadDER(own->GetDER())) ThrowError(Error::InvalidParam);
    // Comes before the search: an expired certificate is refused even if it is listed.
    if (!asked.IsValidNow()) return false;
    // Grows during the search for an exact match, so it is complete when VerifyChain needs it.
    std::vector<ISmartPtr<Encoders::CX509>> anchors;
    for (const ISmartPtr<CCryptoCert>& trusted : certificates_) {
        anchors.push_back(trusted->GetX509());
        if (anchors.back()->IsSameCertificate(asked)) return true;
    }
    return asked.VerifyChain(anchors);
}

} // namespace QV
