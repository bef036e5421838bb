// How a host sees and sets the protection of a document, and how it serves a protection of its own.
#pragma once

#include "codecs/cryptography/PasswordVerifier.h"
#include "pdf/core/security/CryptoFilter.h"

namespace QV {
class ICryptoCert;
class ICryptoKey;
} // namespace QV

namespace QV::PDF {

class IRawProps;

enum class SecurityKind : std::uint32_t {
    None = 0,
    /// In a way that only the host can serve, and it has not done so yet.
    Unopened = 1,
    Password = 2,
    PublicKey = 3,
    Custom = 4,
};

/// Bits of the permission word.
namespace Permission {
constexpr std::uint32_t Print = 0x4;
constexpr std::uint32_t Modify = 0x8;
constexpr std::uint32_t Copy = 0x10;
constexpr std::uint32_t Annotate = 0x20;
constexpr std::uint32_t FillForms = 0x100;
constexpr std::uint32_t ExtractForAccessibility = 0x200;
constexpr std::uint32_t Assemble = 0x400;
constexpr std::uint32_t PrintWell = 0x800;
constexpr std::uint32_t All = 0xF3C;
/// Not stored in files: the reader may do everything, and change the protection too.
constexpr std::uint32_t FullAccess = 0x2;
} // namespace Permission

/// Settings of a protection. Those of a loaded document tell what the file has; to change them, choose a protection for
/// the next save with `IDocSecurity::SetSecurity` and set it up before saving in full.
class IStandardSecurity {
public:
    virtual bool HasFullAccess() const = 0;
    virtual CryptoAlgorithm GetAlgorithm() const = 0;
    /// Set the algorithm first, then the key length. Code 0x4008 for a loaded document and for lengths that the
    /// algorithm does not have.
    virtual void SetAlgorithm(CryptoAlgorithm algorithm) = 0;
    /// In bits.
    virtual std::uint32_t GetKeyLength() const = 0;
    /// RC4 takes 40 and 128 bits, AES 128 and 256. 384 and 512 count as 256. Files of version 1.7, as new ones are, get
    /// AES with 128 bits all the same: call `IDocProperties::SetVersion (u"2.0")` for 256.
    virtual void SetKeyLength(std::uint32_t bits) = 0;
    virtual std::uint32_t GetPermissions() const = 0;
    /// Code 0x400B for a loaded document without full access. Code 0x4008 once other settings decide on the next save:
    /// those of `IDocSecurity::GetStandardSecurity`.
    virtual void SetPermissions(std::uint32_t permissions) = 0;

protected:
    ~IStandardSecurity() = default;
};

class IPasswordSecurity : public IStandardSecurity {
public:
    /// For a loaded document: true when the password is right, and then the document can be read. Once one was
    /// accepted, others are not tried and answer false. For the next save: stores the password.
    virtual bool SetOwnerPassword(std::u16string_view password) = 0;
    virtual bool SetUserPassword(std::u16string_view password) = 0;
    virtual bool HasOwnerPassword() const = 0;
    virtual bool HasUserPassword() const = 0;
    /// Null for the protection of the next save.
    virtual ISmartPtr<IPasswordVerifier> CreatePasswordVerifier() const = 0;

protected:
    ~IPasswordSecurity() = default;
};

class IPKISecurity : public IStandardSecurity {
public:
    /// Lets the holder of a certificate open the next save, with these permissions. Recipients are used up by a save.
    virtual void AddRecipient(const ISmartPtr<ICryptoCert>& certificate, std::uint32_t permissions) = 0;
    /// Opens a loaded document with the given key, or with the certificate's own. False when it is not for this key.
    virtual bool OpenWithCertificate(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key) = 0;

protected:
    ~IPKISecurity() = default;
};

enum class CryptoEventCode : std::uint32_t {
    /// Fill the encryption dictionary for a save: at least its "Filter".
    PrepareSave = 1,
    /// Open a document: true when the host can read it.
    Open = 2,
    EncipherStream = 3,
    DecipherStream = 4,
    EncipherString = 5,
    DecipherString = 6,
};

/// What a host's protection is asked to do. It lives for one call.
class ICryptoEvent {
public:
    virtual CryptoEventCode GetCode() const = 0;
    /// The entries of the encryption dictionary.
    virtual ISmartPtr<IRawProps> GetSecurityProps() const = 0;
    /// Data to transform, at its start; null for codes 1 and 2.
    virtual StreamPtr GetInput() const = 0;
    /// Where the result goes; null for codes 1 and 2.
    virtual StreamPtr GetOutput() const = 0;
    virtual std::uint32_t GetObjectNumber() const = 0;
    virtual std::uint32_t GetGeneration() const = 0;

protected:
    ~ICryptoEvent() = default;
};

/// A protection that the host brings along. It must outlive the document.
class ICryptoHandler {
public:
    /// True when it is done; false makes the load or save fail with 0x400B.
    virtual bool HandleCryptoEvent(ICryptoEvent& event) = 0;

protected:
    ~ICryptoHandler() = default;
};

/// The protection of a document: as loaded, and as the next save writes it. It lives as long as the document.
class IDocSecurity {
public:
    /// That of the next save, once one was chosen.
    virtual SecurityKind GetSecurityKind() const = 0;
    virtual SecurityKind GetLoadedSecurityKind() const = 0;
    /// The settings of that protection: an `IPasswordSecurity` or `IPKISecurity`. Code 0x400B for other kinds. A full
    /// save of a loaded document puts others in their place: ask again then.
    virtual IStandardSecurity& GetStandardSecurity() = 0;
    /// Names from the file's encryption dictionary; empty when missing.
    virtual std::u16string GetFilter() const = 0;
    virtual std::u16string GetSubFilter() const = 0;
    /// Chooses none, password or public key for the next full save. Updates are refused until then.
    virtual void SetSecurity(SecurityKind kind) = 0;
    /// Opens a document that only this handler can read (code 0x400B when it declines), or protects the next save with
    /// it.
    virtual void SetCustomHandler(ICryptoHandler* handler) = 0;

protected:
    ~IDocSecurity() = default;
};

} // namespace QV::PDF
