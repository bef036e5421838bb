/*
 * Derives the file key from a random seed that is sealed in envelopes for the holders of
 * certificates. For writing, recipients are gathered in groups by permissions, and
 * `PrepareEncryption` seals one envelope per group, then hashes the seed and all envelopes into
 * the key. For reading, `Load` collects the envelopes and `OpenWithCertificate` looks for one that
 * the private key opens, then repeats the same hash. The order of the envelopes is therefore part
 * of the key and must be the same in the file and in `envelopes_`.
 */
#include "pdf/core/security/SecurityPKI.h"

#include "codecs/cryptography/CryptoCert.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "system/Random.h"

namespace QV::PDF {

namespace {

// An envelope holds the seed and the permissions of those who open it.
constexpr std::size_t SeedSize = 20;
constexpr std::size_t MessageSize = SeedSize + 4;

std::uint32_t ReadPermissions(const std::string& message)
{
    std::uint32_t word = 0;
    // Runs from the last byte back to the first after the seed, as `MakeMessage` puts the lowest
    // byte first: the bytes C4 F0 FF FF give 0xFFFFF0C4.
    for (std::size_t i = MessageSize; i-- > SeedSize;) word = word << 8 | std::uint8_t(message[i]);
    return word;
}

std::string MakeMessage(const std::string& seed, std::uint32_t permissions)
{
    std::string message = seed;
    for (int shift = 0; shift < 32; shift += 8) message += char(permissions >> shift);
    return message;
}

} // namespace

CSecurityPKI::CSecurityPKI() : CStandardSecurityT(true) {}

void CSecurityPKI::Load(IDictionary& encryption)
{
    ReadEncryptDict(encryption);
    ReadRecipients(encryption);
    if (envelopes_.empty()) ThrowError(Error::DocSecurity);
}

void CSecurityPKI::ReadRecipients(IDictionary& encryption)
{
    IDictionary* owner = &encryption;
    // With this "SubFilter" the recipients belong to the crypt filter, otherwise to the encryption
    // dictionary itself.
    if (encryption.GetNameValue("SubFilter") == "adbe.pkcs7.s5") {
        IDictionary* filters = encryption.GetDictionary("CF");
        owner = filters ? filters->GetDictionary(filter_name_) : nullptr;
        if (!owner) ThrowError(Error::DocSecurity);
    }
    if (const IString* single = owner->GetString("Recipients")) envelopes_.emplace_back(single->GetBytes());
    IArray* list = owner->GetArray("Recipients");
    for (std::uint32_t i = 0; list && i < list->GetCount(); ++i)
        if (const IString* envelope = list->GetString(i)) envelopes_.emplace_back(envelope->GetBytes());
}

void CSecurityPKI::AddRecipient(const ISmartPtr<ICryptoCert>& certificate, std::uint32_t permissions)
{
    if (IsLoaded()) ThrowError(Error::DocSecurity);
    if (!certificate) ThrowError(Error::InvalidParam);
    // Bit 0 is cleared and the bits of the mask are set before grouping, so 4 and 5 both become
    // 0xFFFFF0C4 and their holders share an envelope.
    groups_[(permissions & ~1u) | 0xFFFFF0C0].push_back(certificate);
    MarkChanged();
}

bool CSecurityPKI::OpenWithCertificate(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key)
{
    if (!IsLoaded()) ThrowError(Error::DocSecurity);
    if (!certificate) ThrowError(Error::InvalidParam);
    // A key given by the caller goes before the certificate's own.
    const ISmartPtr<ICryptoKey> opener = key ? key : certificate->GetPrivateKey();
    if (!opener) return false;
    for (const std::string& envelope : envelopes_) {
        const std::string message = CCryptoCert::DecryptEnvelope(*opener, envelope);
        // Any length but 24 bytes means that this envelope didn't open, and the next one is tried.
        // Permissions and key change only after a match.
        if (message.size() != MessageSize) continue;
        settings_.permissions = ReadPermissions(message);
        SetKeyOnFilters(ComputeKey(std::string_view(message).substr(0, SeedSize)));
        return true;
    }
    return false;
}

std::string CSecurityPKI::ComputeKey(std::string_view seed) const
{
    // Keys above 128 bits need the 32 bytes of SHA-256; for the others the 20 bytes of SHA-1 are
    // enough, cut to 16 for 128 bits.
    Encoders::CEncoderSHA hasher(settings_.key_length > 128 ? 256 : 1);
    hasher.UpdateString(seed);
    for (const std::string& envelope : envelopes_) hasher.UpdateString(envelope);
    if (!settings_.encrypts_metadata) hasher.UpdateString("\xFF\xFF\xFF\xFF");
    return hasher.Final().substr(0, settings_.key_length / 8);
}

IDictionary* CSecurityPKI::PrepareEncryption(IDictionary& trailer, SFileVersion& version, bool may_adjust)
{
    if (groups_.empty()) ThrowError(Error::DocSecurity);
    IDictionary& encryption = PrepareEncryptDict(trailer, version, may_adjust);
    // The groups move to the backup, so after a written save new recipients must be added before
    // the next one. `EndSave` brings them back when nothing was written.
    groups_before_save_ = std::exchange(groups_, {});
    envelopes_.clear();
    const std::string seed = OS::RandomBytes(SeedSize);
    CObjectStorage& storage = trailer.GetFactory();
    IArray* recipients = storage.MakeArray();
    for (const auto& [permissions, certificates] : groups_before_save_) {
        envelopes_.push_back(CCryptoCert::EncryptEnvelope(certificates, MakeMessage(seed, permissions)));
        if (envelopes_.back().empty()) ThrowError(Error::DocSecurity);
        recipients->Add(storage.MakeString(envelopes_.back()));
    }
    // "CF" exists from format version 4 on. Where the recipients go and which "SubFilter" is set
    // must agree, because `ReadRecipients` chooses the place by that name.
    IDictionary* filters = encryption.GetDictionary("CF");
    (filters ? filters->GetDictionary(filter_name_) : &encryption)->Set("Recipients", recipients);
    encryption.Set("Filter", storage.MakeName("Adobe.PubSec"));
    encryption.Set("SubFilter", storage.MakeName(filters ? "adbe.pkcs7.s5" : "adbe.pkcs7.s4"));
    // Must follow the loop: the hash runs over the finished envelopes.
    SetKeyOnFilters(ComputeKey(seed));
    return &encryption;
}

void CSecurityPKI::EndSave(bool written)
{
    CStandardSecurityT::EndSave(written);
    // An empty backup means that no save had begun, and the present groups stay.
    if (!written && !groups_before_save_.empty()) groups_ = std::move(groups_before_save_);
    groups_before_save_.clear();
}

} // namespace QV::PDF
