// Signatures are made while the document is saved: the file is complete but for the value of the signature.
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/signatures/Signature.h"
#include "pdf/core/signatures/SignedRanges.h"
#include "platform/Log.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

using namespace Encoders;

namespace {

bool IsKnown(SignatureFormat format, DigestAlgorithm digest)
{
    if (format == SignatureFormat::Raw || format == SignatureFormat::EnclosedDigest)
        return digest == DigestAlgorithm::SHA1;
    const bool has_choice = format == SignatureFormat::Detached || format == SignatureFormat::CAdES ||
                            format == SignatureFormat::DocumentTimeStamp;
    return has_choice && digest >= DigestAlgorithm::SHA1 && digest <= DigestAlgorithm::SHA512;
}

const char* GetSubFilterName(SignatureFormat format)
{
    switch (format) {
    case SignatureFormat::Raw: return "adbe.x509.rsa_sha1";
    case SignatureFormat::EnclosedDigest: return "adbe.pkcs7.sha1";
    case SignatureFormat::Detached: return "adbe.pkcs7.detached";
    case SignatureFormat::CAdES: return "ETSI.CAdES.detached";
    case SignatureFormat::DocumentTimeStamp: return "ETSI.RFC3161";
    default: return nullptr;
    }
}

IDictionary* FindFirstPage(IDictionary& catalog)
{
    CVisitedSet<IDictionary*> visited;
    IDictionary* node = catalog.GetDictionary("Pages");
    while (node && visited.Enter(node)) {
        IArray* kids = node->GetArray("Kids");
        if (!kids) return node;
        node = kids->GetCount() ? kids->GetDictionary(0) : nullptr;
    }
    return nullptr;
}

} // namespace

void CSignature::SetSigner(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key,
                           SignatureFormat format, DigestAlgorithm digest, bool separate_revision,
                           std::u16string_view filter)
{
    CheckNew();
    const IObject* value = field_ ? field_->GetRaw("V") : nullptr;
    if (field_ && (!value || value->GetType() != ObjectType::Indirect)) ThrowError(Error::AccessDenied);
    const bool needs_signer = format != SignatureFormat::DocumentTimeStamp;
    const auto signer = QueryInterface<CCryptoCert>(certificate);
    if (!IsKnown(format, digest) || needs_signer != bool(signer) || (!needs_signer && key))
        ThrowError(Error::InvalidParam);
    if (signer && !signer->IsKeyOf(key ? key : signer->GetPrivateKey())) ThrowError(Error::InvalidParam);
    if (format == SignatureFormat::Raw && !signer->HasPlainRSAKey()) ThrowError(Error::InvalidParam);
    if (signer && key) signer->SetPrivateKey(key);
    setup_.format = format;
    if (!filter.empty()) setup_.filter = EncodeName(filter);
    setup_.digest = digest;
    setup_.signer = signer;
    GetService().GetDocProps().AddPendingSignature(ISmartPtr<IPendingSignature>(this), separate_revision);
}

void CSignature::SetTimeStampServer(std::u16string_view url, std::u16string_view user, std::u16string_view password,
                                    bool is_secure, DigestAlgorithm digest)
{
    if (url.empty() || (digest != DigestAlgorithm::SHA1 && digest != DigestAlgorithm::SHA256))
        ThrowError(Error::InvalidParam);
    if (setup_.format < SignatureFormat::EnclosedDigest) ThrowError(Error::InvalidUse);
    setup_.server = {std::u16string(url), std::u16string(user), std::u16string(password), is_secure, digest};
}

void CSignature::Prepare()
{
    Log::WriteLine(5, "Prepare signature");
    IDictionary& signature = GetObject();
    CObjectStorage& storage = GetFactory();
    const bool is_stamp = setup_.format == SignatureFormat::DocumentTimeStamp;
    signature.Set("Type", storage.MakeName(is_stamp ? "DocTimeStamp" : "Sig"));
    signature.Set("M", storage.MakeString(FormatCurrentDateTime()));
    const char* const sub_filter = GetSubFilterName(setup_.format);
    if (!sub_filter || (is_stamp && setup_.server.url.empty())) {
        signature.Remove("Filter");
        signature.Remove("SubFilter");
        return;
    }
    const bool is_enclosed = setup_.format == SignatureFormat::EnclosedDigest;
    const std::string_view usual_filter = is_enclosed ? "Adobe.PPKMS" : "Adobe.PPKLite";
    signature.Set("Filter", storage.MakeName(setup_.filter.empty() ? usual_filter : setup_.filter));
    signature.Set("SubFilter", storage.MakeName(sub_filter));
    if (setup_.signer) signature.Set("Name", storage.MakeTextString(setup_.signer->GetSubjectName()));
    if (setup_.format == SignatureFormat::Raw)
        signature.Set("Cert", storage.MakeString(setup_.signer->GetDER()));
    else
        signature.Remove("Cert");
    PrepareWidget();
}

// Programs find a signature through its field, and the field through a widget on a page.
void CSignature::PrepareWidget()
{
    if (!field_) return;
    IDictionary* widget = field_.Get();
    IArray* kids = widget->GetArray("Kids");
    if (kids && kids->GetCount() && kids->GetDictionary(0)) widget = kids->GetDictionary(0);
    CObjectStorage& storage = GetFactory();
    if (!widget->GetRaw("P")) {
        widget->Set("Subtype", storage.MakeName("Widget"));
        IDictionary* page = FindFirstPage(GetService().GetDocProps().GetCatalog());
        if (page) widget->Set("P", storage.MakeReference(page));
    }
    if (!widget->GetRaw("Rect")) {
        IArray* rectangle = storage.MakeArray();
        for (int i = 0; i < 4; ++i) rectangle->Add(storage.MakeNumber(0));
        widget->Set("Rect", rectangle);
    }
}

// The usual sizes, and more for large certificates and keys. A time-stamp token brings the authority's whole chain.
std::uint32_t CSignature::GetContentsSize()
{
    constexpr std::uint32_t usual_size = 4096, attributes_size = 1024;
    const bool is_stamped = !setup_.server.url.empty();
    if (!setup_.signer) return is_stamped ? 2 * usual_size : usual_size;
    const std::uint32_t bare_size = setup_.signer->GetSignatureSize();
    if (setup_.format == SignatureFormat::Raw) return std::max(bare_size, usual_size);
    const std::uint32_t needed = std::uint32_t(setup_.signer->GetDER().size()) + bare_size + attributes_size;
    return std::max(needed, usual_size) + (is_stamped ? 2 * usual_size : 0);
}

std::string CSignature::Sign(IStream& file, std::uint64_t start, std::uint64_t end)
{
    if (!GetObject().GetRaw("SubFilter")) return {};
    Log::WriteLine(5, "Sign doc");
    try {
        const std::int64_t size = std::int64_t(file.GetSize()), gap_end = std::int64_t(end);
        const auto ranges = ReadSignedRanges(StreamPtr(&file), {0, std::int64_t(start), gap_end, size - gap_end});
        if (!ranges) ThrowError(Error::InvalidFormat);
        std::string signature = MakeSignature(*ranges);
        if (signature.empty()) ThrowError(Error::InvalidUse);
        Log::WriteLine(5, "Signed!");
        return signature;
    } catch (const CException&) {
        Log::WriteLine(2, "Sign doc failed!");
        return {};
    }
}

std::string CSignature::MakeSignature(CSignedRanges& ranges)
{
    const bool is_stamp = setup_.format == SignatureFormat::DocumentTimeStamp;
    const std::string digest = DigestStream(*CreateHasher(is_stamp ? setup_.server.digest : setup_.digest), ranges);
    if (is_stamp) return CCryptoCert::TimeStampDigest(digest, setup_.server);
    if (setup_.format == SignatureFormat::Raw) return setup_.signer->SignX509(digest);
    return AddTimeStamp(setup_.signer->SignPKCS7(digest, setup_.format, setup_.digest));
}

std::string CSignature::AddTimeStamp(std::string signature)
{
    if (setup_.server.url.empty() || signature.empty()) return signature;
    std::string stamped = CCryptoCert::TimeStampSignature(signature, setup_.server);
    return stamped.empty() || stamped.size() > GetContentsSize() ? signature : stamped;
}

void CSignature::EndSave(bool written)
{
    if (!written) return;
    setup_ = {};
    is_new_ = false;
}

} // namespace QV::PDF
