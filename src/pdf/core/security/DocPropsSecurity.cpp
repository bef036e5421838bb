// What the document properties have to do with the document's protection.
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/security/DocSecurity.h"

namespace QV::PDF {

IDocSecurity& CDocProps::GetSecurity()
{
    return GetService().GetSecurity();
}

bool CDocProps::IsLocked() const
{
    const CDocSecurity& security = GetService().GetSecurity();
    const IStandardSecurityHandler* handler = security.GetLoadedHandler();
    return security.GetLoadedSecurityKind() != SecurityKind::None && (!handler || !handler->IsKeyed());
}

void CDocProps::CheckUnlocked() const
{
    if (IsLocked()) ThrowError(Error::DocSecurity);
}

// The catalog may name a later version than the header, and an extension of it.
void CDocProps::PrepareEncryption()
{
    CObjectStorage& storage = GetFactory();
    IDictionary& catalog = GetCatalog();
    const std::string stated(catalog.GetNameValue("Version"));
    const SFileVersion before{std::max(options_.version, stated),
                              std::uint32_t(std::max(GetExtensionLevel(u"ADBE"), 0))};
    SFileVersion version = before;
    GetService().GetSecurity().PrepareSave(GetObject(), version, options_.encryption_flag);
    if (version.version != before.version) {
        options_.version = version.version;
        if (!stated.empty()) catalog.Set("Version", storage.MakeName(version.version));
    }
    if (version.extension_level != before.extension_level)
        SetExtension(u"ADBE", FromUtf8(version.version), std::int32_t(version.extension_level));
}

} // namespace QV::PDF
