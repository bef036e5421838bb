// What the document properties have to do with the document's protection.
#include "base/Numbers.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/DocSecurity.h"

namespace QV::PDF {

IDocSecurity& CDocProps::GetSecurity()
{
    return GetService().GetSecurity();
}

void CDocProps::CheckUnlocked() const
{
    const CDocSecurity& security = GetService().GetSecurity();
    const IStandardSecurityHandler* handler = security.GetLoadedHandler();
    // A protected document counts as locked both when it has no handler and when its handler has
    // no key yet. An unprotected one passes without a handler.
    if (security.GetLoadedSecurityKind() != SecurityKind::None && (!handler || !handler->IsKeyed()))
        ThrowError(Error::DocSecurity);
}

// The catalog may name a later version than the header, and an extension of it.
void CDocProps::PrepareEncryption()
{
    CObjectStorage& storage = GetFactory();
    IDictionary& catalog = GetCatalog();
    IDictionary* extensions = catalog.GetDictionary("Extensions");
    IDictionary* adobe = extensions ? extensions->GetDictionary("ADBE") : nullptr;
    const std::string stated(catalog.GetNameValue("Version"));
    // The versions are compared as text, which orders "1.4" before "1.7" and "1.7" before "2.0". A
    // missing extension counts as level 0.
    const SFileVersion before{std::max(options_.version, stated),
                              ClampTo<std::uint32_t>(adobe ? adobe->GetNumber("ExtensionLevel", 0) : 0.0)};
    SFileVersion version = before;
    // Gets `version` to change; `before` stays as it was, so that only what differs afterwards is
    // written.
    GetService().GetSecurity().PrepareSave(GetObject(), version, options_.encryption_flag);
    if (version.version != before.version) {
        options_.version = version.version;
        // The catalog gets a version here only if it stated one. With "1.4" in the options, "1.6"
        // in the catalog and "2.0" as the result, both become "2.0"; if the result stays "1.6",
        // neither is touched.
        if (!stated.empty()) catalog.Set("Version", storage.MakeName(version.version));
    }
    if (version.extension_level != before.extension_level) {
        IDictionary& level = EnsureDictionary(EnsureDictionary(catalog, "Extensions", false), "ADBE", false);
        level.Set("BaseVersion", storage.MakeName(version.version));
        level.Set("ExtensionLevel", storage.MakeNumber(version.extension_level));
    }
}

} // namespace QV::PDF
