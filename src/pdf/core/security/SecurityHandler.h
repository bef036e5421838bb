// What loading, saving and the writer know of a protection.
#pragma once

#include "pdf/core/security/Security.h"

namespace QV::PDF {

class IDictionary;
class IStreamObject;

/// The version that a file is written with. Versions are compared as texts, as readers do.
struct SFileVersion {
    std::string version;
    /// Level of the "ADBE" extension; 0 for none.
    std::uint32_t extension_level = 0;
};

/// One protection of a document, for reading or for writing. The filters that it hands out live as long as it does.
class IStandardSecurityHandler {
public:
    virtual ~IStandardSecurityHandler() = default;

    /// The filter that a "Crypt" filter's "Name" asks for; null when the file has none such.
    virtual ICryptoFilter* FindCryptFilter(std::string_view name) = 0;
    /// Null when the file names a filter that it lacks.
    virtual ICryptoFilter* GetCryptFilter(CryptoDataKind kind) = 0;
    /// False while a loaded document is locked: its catalog can't be read then.
    virtual bool IsKeyed() const = 0;

    /// For writing: draws new keys and answers the new "Encrypt" dictionary. The trailer must have its new "ID". Where
    /// the version is too old for the settings, these are lowered, when allowed, or code 0x400B thrown; settings that
    /// came with the document stay, and the version rises.
    virtual IDictionary* PrepareEncryption(IDictionary& trailer, SFileVersion& version, bool may_adjust) = 0;
    /// Ends what `PrepareEncryption` began. A save that failed, or made a copy, leaves the settings as they were.
    virtual void EndSave(bool written) = 0;

    /// For writing more into the file that this handler reads or has written: with its dictionary and its key.
    virtual std::unique_ptr<IStandardSecurityHandler> CreateUpdateHandler() = 0;
    /// For a loaded document: another protection decides on the next save, so settings can't be changed here any more.
    virtual void Retire() {}
    /// Opens an earlier state of the file that `opened` reads or has written.
    virtual void TakeKey(const IStandardSecurityHandler& opened) { (void)opened; }
    /// Whether settings, or the file identifier where the key depends on it, differ from those of that file.
    virtual bool IsChanged(std::string_view identifier) const = 0;
};

/// The filter for a stream's data: that of its "Crypt" filter, or the one for its kind. Code 0x400B for a filter that
/// the file names and does not have.
ICryptoFilter& FindCryptFilter(IStandardSecurityHandler& handler, IStreamObject& stream);

} // namespace QV::PDF
