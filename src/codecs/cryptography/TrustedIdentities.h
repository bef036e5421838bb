// The certificates that the host has declared trustworthy.
#pragma once

#include "codecs/cryptography/CryptoCert.h"

#include <mutex>

namespace QV {

/// One list for the whole process, in the order of adding. Nothing loads or saves it but the host. Verifying signatures
/// does not ask it: the host does, with the certificate that a signature names.
class ITrustedIdentities {
public:
    virtual std::uint32_t GetCount() = 0;
    /// Code 0x4003 beyond the last one.
    virtual ISmartPtr<ICryptoCert> GetItem(std::uint32_t index) = 0;
    /// Code 0x4007 for a certificate that is empty, not valid now, or in the list already.
    virtual void Add(const ISmartPtr<ICryptoCert>& certificate) = 0;
    /// Code 0x4008 when it is not in the list.
    virtual void Remove(const ISmartPtr<ICryptoCert>& certificate) = 0;
    /// Whether the certificate is valid now, and in the list or issued by one that is.
    virtual bool IsTrusted(const ISmartPtr<ICryptoCert>& certificate) = 0;
    /// Adds what a stream holds to the list, but for what is not valid any more. Code 0x4007 unless it is an `IStream`.
    virtual void Load(const ISmartPtr<ISequentialStream>& stream) = 0;
    virtual void Save(const ISmartPtr<ISequentialStream>& stream) = 0;

protected:
    ~ITrustedIdentities() = default;
};

/// May be used by several threads at once.
class CTrustedIdentities final : public ITrustedIdentities {
public:
    std::uint32_t GetCount() override;
    ISmartPtr<ICryptoCert> GetItem(std::uint32_t index) override;
    void Add(const ISmartPtr<ICryptoCert>& certificate) override;
    void Remove(const ISmartPtr<ICryptoCert>& certificate) override;
    bool IsTrusted(const ISmartPtr<ICryptoCert>& certificate) override;
    void Load(const ISmartPtr<ISequentialStream>& stream) override;
    void Save(const ISmartPtr<ISequentialStream>& stream) override;

private:
    std::mutex mutex_;
    std::vector<ISmartPtr<CCryptoCert>> certificates_;
};

} // namespace QV
