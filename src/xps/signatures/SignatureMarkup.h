// A signature as its file has it, to the last blank.
#pragma once

#include "codecs/cryptography/X509.h"
#include "codecs/packages/OpcPackage.h"

namespace QV::XPS {

namespace SignatureUri {
constexpr std::u16string_view Markup = u"http://www.w3.org/2000/09/xmldsig#";
constexpr std::u16string_view ObjectType = u"http://www.w3.org/2000/09/xmldsig#Object";
constexpr std::u16string_view Canonical = u"http://www.w3.org/TR/2001/REC-xml-c14n-20010315";
constexpr std::u16string_view CanonicalWithComments = u"http://www.w3.org/TR/2001/REC-xml-c14n-20010315#WithComments";
constexpr std::u16string_view RelationshipsTransform =
    u"http://schemas.openxmlformats.org/package/2006/RelationshipTransform";
constexpr std::u16string_view PackageMarkup = u"http://schemas.openxmlformats.org/package/2006/digital-signature";
} // namespace SignatureUri

constexpr std::u16string_view PackageObjectId = u"idPackageObject";

/// The number by which `ISignature` knows a method of digests or signatures; 0 for others than those of RSA with SHA.
std::uint32_t GetDigestVariant(std::u16string_view method);
std::u16string_view GetDigestMethodUri(std::uint32_t variant);
std::u16string_view GetSignatureMethodUri(std::uint32_t variant);

/// Elements are found by their namespace; null for those that aren't there.
class CSignatureMarkup {
public:
    explicit CSignatureMarkup(const OPC::Part& part);

    static XML::Node* Find(XML::Node* parent, std::u16string_view name, std::u16string_view uri = SignatureUri::Markup);
    static std::vector<XML::Node*> FindAll(XML::Node* parent, std::u16string_view name);
    /// The method that a child names.
    static std::uint32_t GetMethod(XML::Node* parent, std::u16string_view child);
    /// The text in Base64 that a child has.
    static std::string GetBytes(XML::Node* parent, std::u16string_view child);

    XML::Node* GetRoot() const { return root_; }
    XML::Node* GetSignedInfo() const { return Find(root_, u"SignedInfo"); }
    /// Null, too, for an Id that stands twice: who knows which of them was signed?
    XML::Node* FindById(std::u16string_view id) const;
    /// Holds the list of parts, and the time.
    XML::Node* GetPackageObject() const;
    XML::Node* GetSignatureTime() const;

    /// Whether the holder of this certificate has signed what stands in `SignedInfo`.
    bool IsSignedBy(const Encoders::CX509& certificate) const;

private:
    XML::DocumentPtr document_;
    XML::Node* root_ = nullptr;
};

} // namespace QV::XPS
