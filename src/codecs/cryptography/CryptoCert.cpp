/*
 * Keeps a certificate as DER bytes, with its key and issuer beside it, and fills it from a new
 * request, a file or the user's store. The bytes mark whether the object is filled: each way in
 * first checks that there are none yet, and the getters for names, dates, key and issuer throw
 * without them. Names and dates come from parsing the bytes again. A certificate attached from the
 * store takes key and issuer from there, others return what was set on the object.
 */
#include "codecs/cryptography/CryptoCert.h"

#include "base/Unicode.h"
#include "codecs/cryptography/CertificateBuilder.h"
#include "codecs/cryptography/PKCS7.h"
#include "platform/Kinds.h"
#include "platform/Log.h"
#include "system/CryptoAPI.h"

#include <ctime>

namespace QV {

using namespace Encoders;

namespace {

std::int64_t ToSeconds(const qv_datetime& time)
{
    // The calendar counts years from 1900 and months from 0, so January 2024 becomes 124 and 0.
    // `timegm` reads the parts as universal time, whatever the local zone, and carries over parts
    // out of range.
    std::tm calendar{};
    calendar.tm_year = time.year - 1900;
    calendar.tm_mon = time.month - 1;
    calendar.tm_mday = time.day;
    calendar.tm_hour = time.hour;
    calendar.tm_min = time.minute;
    calendar.tm_sec = time.second;
    return ::timegm(&calendar);
}

std::string ReadWhole(IStream& stream)
{
    std::string data = ReadWholeStream(stream);
    // `LoadPKCS12` reads its stream without this check, so an empty file fails there in the
    // parser, with `InvalidFormat`.
    if (data.empty()) ThrowError(Error::InvalidParam);
    return data;
}

} // namespace

qv_datetime GetDateTime(std::int64_t seconds)
{
    const std::time_t time = seconds;
    std::tm calendar{};
    ::gmtime_r(&time, &calendar);
    return {calendar.tm_year + 1900, calendar.tm_mon + 1, calendar.tm_mday,
            calendar.tm_hour,        calendar.tm_min,     calendar.tm_sec};
}

std::uint32_t CCryptoKey::GetKind() const
{
    return KindKey;
}

void CCryptoKey::LoadPEM(IStream& stream)
{
    if (key_) ThrowError(Error::InvalidUse);
    key_ = LoadPrivateKeyPEM(ReadWhole(stream));
}

void CCryptoKey::LoadPVK(IStream& stream, std::u16string_view password)
{
    if (key_) ThrowError(Error::InvalidUse);
    std::string bytes;
    // The file's key is derived from these bytes, so the encoding matters: one byte for each code
    // point, "€" giving 0x80, and '?' for what Windows-1252 lacks. `NextCodePoint` moves the index
    // on.
    for (std::size_t index = 0; index < password.size();)
        bytes += char(ToWindows1252(NextCodePoint(password, index)).value_or('?'));
    key_ = LoadPrivateKeyPVK(ReadWhole(stream), bytes);
}

const OS::PrivateKey& CCryptoKey::Get() const
{
    if (!key_) ThrowError(Error::InvalidUse);
    return key_;
}

std::string CCryptoKey::GetKeyBytes() const
{
    // `SavePKCS12` and `Create` refuse keys from the store as well.
    if (is_from_store_) ThrowError(Error::InvalidUse);
    return OS::GetPrivateKeyDER(Get());
}

CCryptoCert::CCryptoCert() = default;
CCryptoCert::~CCryptoCert() = default;

ISmartPtr<CCryptoCert> CCryptoCert::CreateFromDER(std::string_view der)
{
    if (der.empty()) ThrowError(Error::InvalidUse);
    auto certificate = MakeRef<CCryptoCert>();
    certificate->der_ = der;
    return certificate;
}

std::uint32_t CCryptoCert::GetKind() const
{
    return KindCertificate;
}

void CCryptoCert::CheckEmpty() const
{
    // Thrown before anything is read or changed, so a filled certificate keeps its content.
    if (!der_.empty()) ThrowError(Error::InvalidUse);
}

const std::string& CCryptoCert::GetDER() const
{
    if (der_.empty()) ThrowError(Error::InvalidUse);
    return der_;
}

ISmartPtr<CX509> CCryptoCert::GetX509() const
{
    // Nothing is cached: a caller with several questions should hold on to the result.
    auto parsed = MakeRef<CX509>();
    if (!parsed->LoadDER(GetDER())) ThrowError(Error::InvalidUse);
    return parsed;
}

std::u16string CCryptoCert::GetSubjectName() const
{
    return FromUtf8(GetX509()->GetSubjectName());
}
std::u16string CCryptoCert::GetIssuerName() const
{
    return FromUtf8(GetX509()->GetIssuerName());
}
qv_datetime CCryptoCert::GetValidFrom() const
{
    return GetDateTime(GetX509()->GetValidFrom());
}
qv_datetime CCryptoCert::GetValidTo() const
{
    return GetDateTime(GetX509()->GetValidTo());
}

void CCryptoCert::Create(std::u16string_view subject, const qv_datetime& from, const qv_datetime& to,
                         std::uint32_t key_usage, bool is_authority, const ISmartPtr<ICryptoCert>& issuer)
{
    CheckEmpty();
    if (key_usage == 0) ThrowError(Error::InvalidParam);
    const SCertificateRequest request{ToUtf8(subject), ToSeconds(from), ToSeconds(to), key_usage, is_authority};
    SCertificateWithKey issuing;
    if (issuer) {
        // The issuer must be of this class and have a key of this library's class. An empty issuer
        // already throws in `GetPrivateKey`.
        const auto own = QueryInterface<CCryptoCert>(issuer);
        const auto issuer_key = QueryInterface<CCryptoKey>(issuer->GetPrivateKey());
        if (!own || !issuer_key) ThrowError(Error::InvalidParam);
        if (issuer_key->IsFromStore()) ThrowError(Error::InvalidUse);
        issuing = {own->GetX509(), issuer_key->Get()};
    }
    const SCertificateWithKey created = CreateCertificate(request, issuer ? &issuing : nullptr);
    // The members are set only after the certificate has been made, so a failure leaves the object
    // empty.
    der_ = created.certificate->GetDER();
    key_ = MakeRef<CCryptoKey>(created.key, false);
    issuer_ = issuer;
}

void CCryptoCert::Load(IStream& stream)
{
    CheckEmpty();
    der_ = ReadWhole(stream);
    // The marker may stand anywhere, as text can precede it in PEM files. When no certificate can
    // be read behind it, the bytes stay as they are, and `GetX509` throws later.
    if (der_.find("-----BEGIN ") == std::string::npos) return;
    if (const ISmartPtr<CX509> certificate = LoadCertificatePEM(der_)) der_ = certificate->GetDER();
}

void CCryptoCert::LoadPKCS7(IStream& stream)
{
    CheckEmpty();
    CPKCS7 bundle;
    // A bundle that does not load and one without certificates both end as an empty string, for a
    // single check. Only the first certificate is kept.
    const std::string first = bundle.Load(ReadWhole(stream)) ? bundle.GetFirstCertificate() : std::string();
    if (first.empty()) ThrowError(Error::InvalidParam);
    der_ = first;
}

void CCryptoCert::LoadPKCS12(IStream& stream, std::u16string_view password)
{
    CheckEmpty();
    // The namespace is needed: inside the class, the plain name means this method.
    const SCertificateWithKey identity = Encoders::LoadPKCS12(ReadWholeStream(stream), ToUtf8(password));
    der_ = identity.certificate->GetDER();
    key_ = MakeRef<CCryptoKey>(identity.key, false);
}

void CCryptoCert::SavePKCS12(IStream& stream, std::u16string_view password) const
{
    const auto key = QueryInterface<CCryptoKey>(key_);
    if (IsFromStore() || !key || key->IsFromStore()) ThrowError(Error::InvalidUse);
    // Built in full before the stream is touched, so a failure here leaves the old content in
    // place.
    const std::string file = Encoders::SavePKCS12({GetX509(), key->Get()}, ToUtf8(password));
    stream.Rewind();
    stream.Write(file.data(), std::uint32_t(file.size()));
    // Cuts off the rest of a longer old file: 3000 bytes written over 5000 leave 3000.
    stream.SetSize(file.size());
}

ISmartPtr<ICryptoCert> CCryptoCert::GetIssuerCertificate() const
{
    // Called only for its exception on an empty certificate.
    GetDER();
    // Store certificates have no `issuer_`, so they go on to the search, which is repeated with
    // each call and gives a new object.
    if (issuer_ || !IsFromStore()) return issuer_;
    const auto found = OS::GetCryptoAPI().FindIssuerCertificate(*stored_);
    if (!found) return nullptr;
    auto issuer = MakeRef<CCryptoCert>();
    issuer->AttachCertContext(found);
    return issuer;
}

ISmartPtr<ICryptoKey> CCryptoCert::GetPrivateKey() const
{
    GetDER();
    if (!IsFromStore()) return key_;
    // The flag marks the wrapper as a store key, which `GetKeyBytes` then refuses to export.
    if (stored_->GetPrivateKey()) return MakeRef<CCryptoKey>(stored_->GetPrivateKey(), true);
    Log::WriteLine(2, "Can't get a private key");
    return nullptr;
}

void CCryptoCert::AttachCertContext(const ISmartPtr<OS::IStoredCertificate>& certificate)
{
    CheckEmpty();
    if (!certificate) ThrowError(Error::InvalidUse);
    // A foreign implementation gives null here, and the object stays empty.
    stored_ = QueryInterface<OS::CStoredCertificate>(certificate);
    if (!stored_) ThrowError(Error::InvalidParam);
    der_ = certificate->GetDER();
}

ISmartPtr<OS::IStoredCertificate> CCryptoCert::GetCertContext() const
{
    if (!stored_) ThrowError(Error::InvalidUse);
    return stored_;
}

void CCryptoCert::SetIssuerCertificate(const ISmartPtr<ICryptoCert>& issuer)
{
    // An empty certificate drops the value too, without an error: fill it first, then set issuer
    // and key.
    if (!IsEmpty() && !IsFromStore()) issuer_ = issuer;
}

void CCryptoCert::SetPrivateKey(const ISmartPtr<ICryptoKey>& key)
{
    // Whether the key fits is not checked here; `IsKeyOf` tells.
    if (!IsEmpty() && !IsFromStore()) key_ = key;
}

} // namespace QV
