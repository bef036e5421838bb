// Protection that the host serves.
#pragma once

#include "pdf/core/security/SecurityHandler.h"

namespace QV::PDF {

/// Hands strings and streams to the host, whole, and takes back what it made of them.
class CCustomCryptoFilter final : public ICryptoFilter {
public:
    CCustomCryptoFilter(CryptoEventCode code, IDictionary& encryption, ICryptoHandler& host)
        : code_(code),
          encryption_(encryption),
          host_(host)
    {}
    bool ProcessString(std::string& text, std::uint32_t number, std::uint32_t generation) override;
    bool ProcessStream(IStream& input, IStream& output, std::uint32_t number, std::uint32_t generation) override;
    bool IsIdentity() const override { return false; }

private:
    CryptoEventCode code_;
    IDictionary& encryption_;
    ICryptoHandler& host_;
};

class CSecurityCustom final : public IStandardSecurityHandler {
public:
    CSecurityCustom(IDictionary& encryption, ICryptoHandler& host, bool for_writing);

    /// Asks the host to open the document; code 0x400B when it declines.
    void Open();

    /// Only "Identity": the host has no names for its filters.
    ICryptoFilter* FindCryptFilter(std::string_view name) override { return name == "Identity" ? &identity_ : nullptr; }
    ICryptoFilter* GetCryptFilter(CryptoDataKind kind) override;
    bool IsKeyed() const override { return true; }
    /// The host fills the dictionary.
    IDictionary* PrepareEncryption(IDictionary& trailer, SFileVersion& version, bool may_adjust) override;
    void EndSave(bool) override {}
    std::unique_ptr<IStandardSecurityHandler> CreateUpdateHandler() override;
    bool IsChanged(std::string_view) const override { return false; }
    ICryptoHandler& GetHost() const { return host_; }

private:
    IDictionary& encryption_;
    ICryptoHandler& host_;
    CCustomCryptoFilter string_filter_;
    CCustomCryptoFilter stream_filter_;
    CCryptoFilter identity_;
};

} // namespace QV::PDF
