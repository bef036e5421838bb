// How signatures are made.

#include "base/Unicode.h"
#include "platform/streams/Base64.h"
#include "platform/streams/MemoryStream.h"
#include "platform/text/DateText.h"
#include "xps/package/Dates.h"
#include "xps/signatures/Canonical.h"
#include "xps/signatures/Signature.h"
#include "xps/signatures/SignedParts.h"

namespace QV::XPS {

using Markup = CSignatureMarkup;
using Attributes = std::initializer_list<std::pair<std::u16string_view, std::u16string_view>>;

static XML::Node& Add(XML::Node& parent, std::u16string_view name, const Attributes& attributes = {},
                      std::u16string_view text = {})
{
    XML::Node& child = *parent.AddChild(name);
    for (const auto& [attribute, value] : attributes) child.SetAttribute(attribute, value);
    if (!text.empty()) child.AppendText(text);
    return child;
}

static void AddDigest(XML::Node& reference, std::uint32_t variant, std::string_view digest)
{
    Add(reference, u"DigestMethod", {{u"Algorithm", GetDigestMethodUri(variant)}});
    Add(reference, u"DigestValue", {}, FromUtf8(EncodeBase64(digest)));
}

void CSignature::Prepare(std::uint32_t signature_method, std::uint32_t digest_method, std::uint32_t flags,
                         std::u16string_view time_pattern)
{
    GetOwner();
    if (status_ != SignatureStatus::New) ThrowError(Error::InvalidUse);
    GetSignatureMethodUri(signature_method);
    GetDigestMethodUri(digest_method);
    FormatW3CDTF({}, time_pattern);
    methods_ = {signature_method, digest_method, flags, std::u16string(time_pattern)};
    WriteFrame();
}

void CSignature::WriteFrame()
{
    XML::Node& root = GetRoot();
    root.ClearChildren();
    XML::Node& info = Add(root, u"SignedInfo");
    Add(info, u"CanonicalizationMethod", {{u"Algorithm", SignatureUri::Canonical}});
    Add(info, u"SignatureMethod", {{u"Algorithm", GetSignatureMethodUri(methods_.signature)}});
    XML::Node& reference = Add(info, u"Reference",
                               {{u"URI", u"#" + std::u16string(PackageObjectId)}, {u"Type", SignatureUri::ObjectType}});
    Add(Add(reference, u"Transforms"), u"Transform", {{u"Algorithm", SignatureUri::Canonical}});
    AddDigest(reference, methods_.digest, {});
    Add(root, u"SignatureValue");
    XML::Node& object = Add(root, u"Object", {{u"Id", PackageObjectId}});
    Add(object, u"Manifest");
    XML::Node& property =
        Add(Add(object, u"SignatureProperties"), u"SignatureProperty", {{u"Id", u"idSignatureTime"}, {u"Target", u""}});
    XML::Node& time = Add(property, u"SignatureTime", {{u"xmlns", SignatureUri::PackageMarkup}});
    Add(time, u"Format", {}, methods_.time_pattern);
    Add(time, u"Value");
}

void CSignature::ListParts()
{
    OPC::Package& parts = GetOwner().GetOPCPackage();
    XML::Node& manifest = *GetRoot().FindByPath(u"Object/Manifest");
    for (const SSignedPart& part : ListSignedParts(GetOwner(), methods_.flags)) {
        const std::string type = parts.GetContentType(part.name).value_or("");
        XML::Node& reference =
            Add(manifest, u"Reference", {{u"URI", AddSlash(part.name) + u"?ContentType=" + FromUtf8(type)}});
        if (!part.is_relationships) {
            AddDigest(reference, methods_.digest, DigestPart(parts, part.name, methods_.digest));
            continue;
        }
        SRelationshipsFilter filter;
        XML::Node& transforms = Add(reference, u"Transforms");
        XML::Node& transform = Add(transforms, u"Transform", {{u"Algorithm", SignatureUri::RelationshipsTransform}});
        for (const std::u16string_view source : part.types) {
            Add(transform, u"pds:RelationshipsGroupReference",
                {{u"SourceType", source}, {u"xmlns:pds", SignatureUri::PackageMarkup}});
            filter.types.emplace(source);
        }
        Add(transforms, u"Transform", {{u"Algorithm", SignatureUri::Canonical}});
        AddDigest(reference, methods_.digest, DigestRelationships(parts, part.name, filter, methods_.digest));
    }
}

void CSignature::WriteValues(const ISmartPtr<CCryptoKey>& key)
{
    XML::Node& root = GetRoot();
    root.FindByPath(u"Object/SignatureProperties/SignatureProperty/SignatureTime/Value")
        ->AppendText(FormatW3CDTF(GetCurrentLocalTime(), methods_.time_pattern));
    // Each digest is of what readers of the file will see.
    const std::string object = Canonicalize(*Markup(*part_).GetPackageObject());
    root.FindByPath(u"SignedInfo/Reference/DigestValue")
        ->AppendText(FromUtf8(EncodeBase64(Encoders::Digest<Encoders::CEncoderSHA>(object, methods_.digest))));
    const std::string info = Canonicalize(*Markup(*part_).GetSignedInfo());
    const std::string digest = Encoders::Digest<Encoders::CEncoderSHA>(info, methods_.signature);
    const auto algorithm = methods_.signature == 1     ? Encoders::DigestAlgorithm::SHA1
                           : methods_.signature == 256 ? Encoders::DigestAlgorithm::SHA256
                           : methods_.signature == 384 ? Encoders::DigestAlgorithm::SHA384
                                                       : Encoders::DigestAlgorithm::SHA512;
    root.FindByPath(u"SignatureValue")
        ->AppendText(FromUtf8(EncodeBase64(Encoders::SignDigest(key->Get().get(), digest, false, algorithm))));
}

void CSignature::AddCertificates(const ISmartPtr<ICryptoCert>& signer)
{
    OPC::Package& parts = GetOwner().GetOPCPackage();
    parts.SetContentType("cer", "application/vnd.openxmlformats-package.digital-signature-certificate", true);
    const ISmartPtr<OPC::RelsPart> relationships = parts.GetRelsPart(part_->GetName(), true);
    std::vector<std::string> written;
    for (ISmartPtr<ICryptoCert> certificate = signer; certificate; certificate = certificate->GetIssuerCertificate()) {
        const std::string& der = QueryInterface<CCryptoCert>(certificate)->GetDER();
        if (std::find(written.begin(), written.end(), der) != written.end()) break;
        written.push_back(der);
        const std::string name =
            parts.MakeUniquePartName("package/services/digital-signature/certificate/cert#.cer").value();
        parts.CreatePart(name, CreateMemoryStream(der.data(), der.size()), true);
        relationships->AddRelationship(AddSlash(name), CertificateRelationship);
    }
}

void CSignature::RemoveCertificates()
{
    OPC::Package& parts = GetOwner().GetOPCPackage();
    const ISmartPtr<OPC::RelsPart> relationships = parts.GetRelsPart(part_->GetName(), false);
    if (!relationships) return;
    for (const std::string& name : relationships->ListParts(CertificateRelationship)) {
        relationships->RemoveByPart(name);
        // Other signatures may have the same signer.
        if (parts.PartExists(name) && !IsPartReferred(parts, name)) parts.DeletePart(name);
    }
}

void CSignature::Sign(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key)
{
    OPC::Package& parts = GetOwner().GetOPCPackage();
    if (status_ != SignatureStatus::New || !methods_.signature) ThrowError(Error::InvalidUse);
    const auto signer = QueryInterface<CCryptoCert>(certificate);
    if (!signer) ThrowError(Error::InvalidParam);
    const auto used_key = QueryInterface<CCryptoKey>(key ? key : certificate->GetPrivateKey());
    if (!used_key) ThrowError(Error::InvalidUse);
    if (!signer->IsKeyOf(used_key)) ThrowError(Error::CryptoEngine);
    try {
        GetOwner().CommitPages();
        parts.FlushParts();
        ListParts();
        WriteValues(used_key);
        AddCertificates(certificate);
    } catch (...) {
        // Half a signature looks like one that somebody has tampered with.
        RemoveCertificates();
        WriteFrame();
        throw;
    }
    certificate_ = signer;
    parts.FlushParts();
    status_ = SignatureStatus::Valid;
    change_number_ = parts.GetLifeMark().GetChangeNumber();
}

} // namespace QV::XPS
