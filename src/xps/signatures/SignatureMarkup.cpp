/*
 * Finds its way through the markup of a signature and checks the signature value over SignedInfo.
 * The constructor parses the part anew, with white space and comments, because each blank counts
 * in what was signed. The lookups pass null on, so a chain of them needs a test only at its end.
 * IsSignedBy brings all together: it reads the methods, writes SignedInfo in canonical form,
 * hashes it and lets the certificate's key decide.
 */
#include "xps/signatures/SignatureMarkup.h"

#include "base/Unicode.h"
#include "platform/streams/Base64.h"
#include "platform/xml/XmlFunctions.h"
#include "xps/signatures/Canonical.h"

namespace QV::XPS {

namespace {

// One row serves both directions, from address to number and back, so a new method needs both of
// its addresses here.
struct SMethod {
    std::uint32_t variant;
    std::u16string_view digest;
    std::u16string_view signature;
};

constexpr SMethod methods[] = {
    {1, u"http://www.w3.org/2000/09/xmldsig#sha1", u"http://www.w3.org/2000/09/xmldsig#rsa-sha1"},
    {256, u"http://www.w3.org/2001/04/xmlenc#sha256", u"http://www.w3.org/2001/04/xmldsig-more#rsa-sha256"},
    {384, u"http://www.w3.org/2001/04/xmldsig-more#sha384", u"http://www.w3.org/2001/04/xmldsig-more#rsa-sha384"},
    {512, u"http://www.w3.org/2001/04/xmlenc#sha512", u"http://www.w3.org/2001/04/xmldsig-more#rsa-sha512"},
};

} // namespace

std::uint32_t GetDigestVariant(std::u16string_view method)
{
    // Looks at both columns, so DigestMethod and SignatureMethod can share it: the addresses of
    // sha256 and of rsa-sha256 both give 256.
    for (const SMethod& known : methods)
        if (method == known.digest || method == known.signature) return known.variant;
    return 0;
}

std::u16string_view GetDigestMethodUri(std::uint32_t variant)
{
    for (const SMethod& known : methods)
        if (variant == known.variant) return known.digest;
    // Unlike the lookup by address, which gives 0, an unknown number is an error of the caller.
    ThrowError(Error::InvalidParam);
}

std::u16string_view GetSignatureMethodUri(std::uint32_t variant)
{
    for (const SMethod& known : methods)
        if (variant == known.variant) return known.signature;
    ThrowError(Error::InvalidParam);
}

CSignatureMarkup::CSignatureMarkup(const OPC::Part& part) : document_(ReadExactly(part))
{
    XML::Node* root = document_->GetRoot();
    // With another root element root_ stays null, and every lookup from it then finds nothing.
    if (root && XML::NodeMatches(root, u"Signature", SignatureUri::Markup)) root_ = root;
}

XML::Node* CSignatureMarkup::Find(XML::Node* parent, std::u16string_view name, std::u16string_view uri)
{
    return parent ? XML::FindChildElement(*parent, name, uri) : nullptr;
}

std::vector<XML::Node*> CSignatureMarkup::FindAll(XML::Node* parent, std::u16string_view name)
{
    std::vector<XML::Node*> found;
    for (XML::Node* child = parent ? parent->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
        if (XML::NodeMatches(child, name, SignatureUri::Markup)) found.push_back(child);
    return found;
}

std::uint32_t CSignatureMarkup::GetMethod(XML::Node* parent, std::u16string_view child)
{
    const XML::Node* method = Find(parent, child);
    return method ? GetDigestVariant(method->GetAttributeValue(u"Algorithm")) : 0;
}

std::string CSignatureMarkup::GetBytes(XML::Node* parent, std::u16string_view child)
{
    return DecodeBase64(ToUtf8(XML::GetInnerText(Find(parent, child))));
}

XML::Node* CSignatureMarkup::FindById(std::u16string_view id) const
{
    XML::Node* found = nullptr;
    for (XML::Node* node = root_; node; node = XML::GetNextNode(*node)) {
        // Elements of all namespaces count here, as an Id has to be unique in the whole signature.
        if (node->GetType() != XML::NodeType::Element || node->GetAttributeValue(u"Id") != id) continue;
        // The walk can't stop at the first match: only the rest of the tree shows whether the Id
        // stands twice. An empty Id never names an element.
        if (found || id.empty()) return nullptr;
        found = node;
    }
    return found;
}

XML::Node* CSignatureMarkup::GetPackageObject() const
{
    XML::Node* object = FindById(PackageObjectId);
    // The Id alone isn't enough: the element must also be an Object directly below the root.
    const bool is_there =
        object && object->GetParent() == root_ && XML::NodeMatches(object, u"Object", SignatureUri::Markup);
    return is_there ? object : nullptr;
}

XML::Node* CSignatureMarkup::GetSignatureTime() const
{
    XML::Node* property = Find(Find(GetPackageObject(), u"SignatureProperties"), u"SignatureProperty");
    return Find(property, u"SignatureTime", SignatureUri::PackageMarkup);
}

bool CSignatureMarkup::IsSignedBy(const Encoders::CX509& certificate) const
{
    XML::Node* info = GetSignedInfo();
    const XML::Node* form = Find(info, u"CanonicalizationMethod");
    const XML::Node* method = Find(info, u"SignatureMethod");
    if (!form || !method) return false;
    const std::u16string_view form_uri = form->GetAttributeValue(u"Algorithm");
    const bool with_comments = form_uri == SignatureUri::CanonicalWithComments;
    // Other canonical forms aren't known here, so the signature can't be checked and counts as not
    // signed by this certificate.
    if (!with_comments && form_uri != SignatureUri::Canonical) return false;
    const std::uint32_t variant = GetDigestVariant(method->GetAttributeValue(u"Algorithm"));
    const std::string value = GetBytes(root_, u"SignatureValue");
    if (!variant || value.empty()) return false;
    // The element is handed over inside its document, since its canonical form takes in namespaces
    // declared on the Signature around it.
    const std::string digest = Encoders::Digest<Encoders::CEncoderSHA>(Canonicalize(*info, with_comments), variant);
    try {
        return certificate.VerifySignature(value, digest, false);
    } catch (const CException& error) {
        // Its key is of another kind.
        if (error.GetCode() != Error::CryptoEngine) throw;
        return false;
    }
}

} // namespace QV::XPS
