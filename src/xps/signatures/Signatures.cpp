#include "xps/signatures/Signatures.h"

#include "base/Unicode.h"
#include "platform/streams/MemoryStream.h"
#include "system/Random.h"
#include "xps/Package.h"

namespace QV::XPS {

constexpr std::string_view services_folder = "package/services/digital-signature/";

CSignatures::CSignatures(CPackage& package) : package_(package), parts_(package.GetOPCPackage())
{
    const std::string origin = GetOrigin();
    const ISmartPtr<OPC::RelsPart> relationships =
        origin.empty() ? ISmartPtr<OPC::RelsPart>() : parts_.GetRelsPart(origin, false);
    if (!relationships) return;
    for (const std::string& name : relationships->ListParts(SignatureRelationship))
        if (const ISmartPtr<OPC::XmlPart> part = parts_.OpenXmlPart(name))
            signatures_.push_back(MakeRef<CSignature>(package, part, false));
}

CSignatures::~CSignatures()
{
    for (const ISmartPtr<CSignature>& signature : signatures_) signature->Detach();
}

std::string CSignatures::GetOrigin() const
{
    const ISmartPtr<OPC::RelsPart> relationships = parts_.GetRelsPart({}, false);
    const std::string name = relationships ? relationships->GetPartByType(SignatureOriginRelationship) : std::string();
    return parts_.PartExists(name) ? name : std::string();
}

std::string CSignatures::CreateOrigin()
{
    const std::string name = std::string(services_folder) + "origin.psdsor";
    if (!parts_.PartExists(name)) parts_.CreatePart(name, CreateMemoryStream(), false);
    parts_.SetPartType(name, "application/vnd.openxmlformats-package.digital-signature-origin");
    parts_.GetRelsPart({}, true)->SetRelationship(SignatureOriginRelationship, AddSlash(name));
    return name;
}

CSignatures::List::iterator CSignatures::Find(const ISignature& signature)
{
    return std::find_if(signatures_.begin(), signatures_.end(),
                        [&](const ISmartPtr<CSignature>& own) { return own.Get() == &signature; });
}

ISmartPtr<ISignature> CSignatures::GetFirstSignature()
{
    return signatures_.empty() ? nullptr : ISmartPtr<ISignature>(signatures_.front());
}

ISmartPtr<ISignature> CSignatures::GetNextSignature(const ISignature& signature)
{
    const auto found = Find(signature);
    return found == signatures_.end() || found + 1 == signatures_.end() ? nullptr : ISmartPtr<ISignature>(*(found + 1));
}

ISmartPtr<ISignature> CSignatures::FindSignature(std::u16string_view id)
{
    if (!id.empty())
        for (const ISmartPtr<CSignature>& signature : signatures_)
            if (signature->GetId() == id) return signature;
    return nullptr;
}

ISmartPtr<ISignature> CSignatures::CreateSignature(std::u16string_view id)
{
    if (FindSignature(id)) ThrowError(Error::InvalidParam);
    std::string origin = GetOrigin();
    if (origin.empty()) origin = CreateOrigin();
    // New ones stand beside the others.
    const std::string folder = signatures_.empty() ? std::string(services_folder) + "xml-signature/"
                                                   : std::string(GetFolder(signatures_.front()->GetPart()->GetName()));
    const std::string name = parts_.MakeUniquePartName(folder + "sign#.psdsxs").value();
    const ISmartPtr<OPC::XmlPart> part = parts_.CreateXmlPart(name);
    parts_.SetPartType(name, "application/vnd.openxmlformats-package.digital-signature-xmlsignature+xml");
    parts_.GetRelsPart(origin, true)->AddRelationship(AddSlash(name), SignatureRelationship);
    XML::Node& root = *part->GetXmlDocument()->GetRoot(u"Signature");
    root.SetAttribute(u"xmlns", SignatureUri::Markup);
    std::string own_id = "S";
    for (const unsigned char byte : OS::RandomBytes(16))
        own_id.append({"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]});
    root.SetAttribute(u"Id", id.empty() ? FromUtf8(own_id) : std::u16string(id));
    // Blanks between elements would be signed, too.
    part->SetCompact(true);
    signatures_.push_back(MakeRef<CSignature>(package_, part, true));
    return signatures_.back();
}

void CSignatures::RemoveSignature(ISignature& signature)
{
    const auto found = Find(signature);
    if (found == signatures_.end()) ThrowError(Error::InvalidParam);
    const ISmartPtr<CSignature> removed = *found;
    const std::string name = removed->GetPart()->GetName(), origin = GetOrigin();
    removed->RemoveCertificates();
    if (const ISmartPtr<OPC::RelsPart> relationships = parts_.GetRelsPart(origin, false)) {
        relationships->RemoveByPart(name);
        if (relationships->GetCount() == 0) {
            parts_.GetRelsPart({}, true)->RemoveByPart(origin);
            parts_.DeletePart(origin);
        }
    }
    parts_.DeletePart(name);
    signatures_.erase(found);
    removed->Detach();
}

} // namespace QV::XPS
