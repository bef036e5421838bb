// Whether a signature covers what the reader sees, and was made by whom it names.
#pragma once

#include "codecs/cryptography/CryptoCert.h"
#include "pdf/core/signatures/Signatures.h"
#include "pdf/core/signatures/SignedRanges.h"

namespace QV::PDF {

class CDom;
class IDictionary;

struct SSignatureResult {
    SignatureStatus status = SignatureStatus::Invalid;
    /// False too when the signature covers no state of the file as a whole.
    bool covers_whole_file = false;
    TimeStampState stamp = TimeStampState::Unknown;
    Encoders::DigestAlgorithm digest = Encoders::DigestAlgorithm::None;
    ISmartPtr<CCryptoCert> signer;
    ISmartPtr<CCryptoCert> stamp_authority;
    /// Universal.
    qv_datetime stamp_time;
};

/// One signature of a file. Everything that it says is read from the file as it was when it was signed, since an update
/// can put other words into the newest state without breaking anything.
class CSignatureVerifier {
public:
    /// `signature` is its dictionary in the document that `file` belongs to, which may be null. Only its "ByteRange"
    /// and "Contents" count: they tell which signature is meant. It has to live as long as this object, since its
    /// document may keep the certificate of a time stamp.
    CSignatureVerifier(IDictionary& signature, const StreamPtr& file);
    ~CSignatureVerifier();
    CSignatureVerifier(const CSignatureVerifier&) = delete;
    CSignatureVerifier& operator=(const CSignatureVerifier&) = delete;

    /// The dictionary as it was signed, which lives as long as this object; null when the signature covers anything but
    /// a whole state of the file.
    IDictionary* GetSigned() const { return signed_; }
    /// The file as it was signed; null as above.
    StreamPtr GetSignedFile() const;
    SSignatureResult Verify();

private:
    void FindSigned();
    void Verify(SSignatureResult& result);
    void VerifyRaw(SSignatureResult& result);
    void VerifyMessage(SSignatureResult& result, SignatureFormat format);
    void VerifyDocumentTimeStamp(SSignatureResult& result);
    SignatureStatus GetValidStatus(bool may_certify);
    bool AllowsOnlyTimeStamps();
    ISmartPtr<CCryptoCert> ReadCertificate(std::uint32_t index) const;

    IDictionary& newest_;
    StreamPtr file_;
    ISmartPtr<CSignedRanges> ranges_;
    /// The file as it was signed, unless it is still the same.
    std::unique_ptr<CDom> revision_;
    IDictionary* signed_ = nullptr;
};

SignatureFormat GetSignatureFormat(const IDictionary& signature);

} // namespace QV::PDF
