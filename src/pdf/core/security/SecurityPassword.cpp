/*
 * Ties the password security of a document to the key calculations of `CPasswordKeys`. For a
 * loaded file, `Load` copies the entries of the encryption dictionary into `keys_`, and setting a
 * password tests it against them and hands the key found to the filters. For a new file, passwords
 * are just stored until `PrepareEncryption` turns them into a key and writes the matching entries.
 * A loaded document is saved through `CopyForSave`, as the loaded object itself can't prepare a
 * dictionary. `EndSave` has to follow each preparation, to keep or undo what it changed.
 */
#include "pdf/core/security/SecurityPassword.h"

#include "pdf/core/objects/ObjectStorage.h"
#include "platform/Log.h"

namespace QV::PDF {

namespace {

std::string GetEntry(IDictionary& dictionary, const char* key)
{
    const IString* text = dictionary.GetString(key);
    return std::string(text ? text->GetBytes() : std::string_view());
}

int GetInteger(IDictionary& dictionary, const char* key)
{
    const INumeric* number = dictionary.GetNumeric(key);
    return number ? number->GetInteger() : 0;
}

struct SFoundKey {
    /// Empty for a wrong password.
    std::string key;
    std::string password;
};

// One password can have several encodings in bytes. The first that yields a key wins and is
// returned with it, so that the same bytes can be used again on saving.
SFoundKey FindKey(const CPasswordKeys& keys, std::u16string_view password, PasswordKind kind)
{
    for (const std::string& bytes : CPasswordKeys::GetPasswordBytes(password, keys.revision)) {
        const std::string key =
            kind == PasswordKind::Owner ? keys.FindKeyByOwnerPassword(bytes) : keys.FindKeyByUserPassword(bytes);
        if (!key.empty()) return {key, bytes};
    }
    return {};
}

// Holds its own copy of the keys, so a test neither unlocks the document nor depends on the
// security object living on.
class CPasswordVerifier final : public CRefCounter<IPasswordVerifier> {
public:
    explicit CPasswordVerifier(const CPasswordKeys& keys) : keys_(keys) {}
    bool VerifyPassword(std::u16string_view password, PasswordKind kind) override
    {
        if (kind != PasswordKind::User && kind != PasswordKind::Owner) return false;
        return !FindKey(keys_, password, kind).key.empty();
    }

private:
    CPasswordKeys keys_;
};

} // namespace

std::string GetFileIdentifier(IDictionary& trailer)
{
    IArray* identifiers = trailer.GetArray("ID");
    const IString* first = identifiers && identifiers->GetCount() ? identifiers->GetString(0) : nullptr;
    return std::string(first ? first->GetBytes() : std::string_view());
}

CSecurityPassword::CSecurityPassword() : CStandardSecurityT(false) {}

void CSecurityPassword::Load(IDictionary& encryption, std::string_view identifier)
{
    const int V = GetInteger(encryption, "V"), R = GetInteger(encryption, "R");
    // The pairs that are accepted: V 1 or 2 with R 2 or 3, V 4 with R 4, V 5 with R 5 or 6. V 4
    // with R 3, for example, is turned away before anything is stored.
    const bool is_known = V == 1 || V == 2 ? R == 2 || R == 3 : V == 4 ? R == 4 : V == 5 && (R == 5 || R == 6);
    Log::WriteLine(4, "Decrypt: Version=", V, " Revision=", R);
    if (!is_known) ThrowError(Error::DocSecurity);
    ReadEncryptDict(encryption);
    keys_.revision = std::uint32_t(R);
    // Counted in bytes here, in bits in the settings: 128 becomes 16. Revision 2 means 5 bytes
    // whatever "Length" says.
    keys_.key_length = R == 2 ? 5 : settings_.key_length / 8;
    keys_.permissions = settings_.permissions;
    keys_.encrypts_metadata = settings_.encrypts_metadata;
    keys_.identifier = identifier;
    keys_.O = GetEntry(encryption, "O");
    keys_.U = GetEntry(encryption, "U");
    keys_.OE = GetEntry(encryption, "OE");
    keys_.UE = GetEntry(encryption, "UE");
}

std::unique_ptr<CSecurityPassword> CSecurityPassword::CopyForSave() const
{
    auto copy = std::make_unique<CSecurityPassword>();
    copy->settings_ = settings_;
    copy->settings_.permissions = GetPermissions() | Permission::FullAccess;
    // Makes `FitToVersion` raise the version of the file instead of weakening the settings that
    // came with it.
    copy->settings_.from_file = true;
    copy->settings_.changed = false;
    // Only the passwords go along, not the key: `PrepareEncryption` makes a new one from them.
    copy->owner_password_ = owner_password_;
    copy->user_password_ = user_password_;
    return copy;
}

bool CSecurityPassword::SetOwnerPassword(std::u16string_view password)
{
    if (!SetPassword(owner_password_, password, PasswordKind::Owner)) return false;
    // Whoever knows the owner password may do everything. For a loaded file this line is reached
    // only when the password has proved right.
    settings_.permissions |= Permission::FullAccess;
    return true;
}

bool CSecurityPassword::SetUserPassword(std::u16string_view password)
{
    return SetPassword(user_password_, password, PasswordKind::User);
}

// Has two meanings. For a loaded document the password is tested, and true means that it opened
// the file; for a new one it is stored untested and replaces the one before.
bool CSecurityPassword::SetPassword(std::optional<SPassword>& stored, std::u16string_view password, PasswordKind kind)
{
    std::optional<std::string> bytes;
    if (IsLoaded()) {
        // Once a password of this kind has opened the file, a further call answers false without a
        // test, even for the same password.
        if (stored) return false;
        const auto [key, found] = FindKey(keys_, password, kind);
        Log::WriteLine(3, kind == PasswordKind::Owner ? "Owner password is " : "User password is ",
                       key.empty() ? "not valid." : "valid.");
        if (kind == PasswordKind::User) Log::WriteLine(4, "TestUserPassword = ", !key.empty());
        if (key.empty()) return false;
        SetKeyOnFilters(key);
        // From revision 5 on the bytes aren't kept, and `Encode` makes them from the text again.
        if (keys_.revision <= 4) bytes = found;
    } else {
        MarkChanged();
    }
    stored = SPassword{std::u16string(password), bytes};
    return true;
}

std::string CSecurityPassword::Encode(const std::optional<SPassword>& password) const
{
    if (!password) return {};
    // The revision is that of the file being written. If a document of revision 4 is saved with
    // revision 6, the old bytes no longer count and the text is encoded anew.
    if (password->bytes && keys_.revision <= 4) return *password->bytes;
    return CPasswordKeys::EncodePassword(password->text, keys_.revision);
}

ISmartPtr<IPasswordVerifier> CSecurityPassword::CreatePasswordVerifier() const
{
    return IsLoaded() ? MakeRef<CPasswordVerifier>(keys_) : nullptr;
}

IDictionary* CSecurityPassword::PrepareEncryption(IDictionary& trailer, SFileVersion& version, bool may_adjust)
{
    IDictionary& encryption = PrepareEncryptDict(trailer, version, may_adjust);
    // Taken after the call above, which throws for a loaded document or for settings that don't
    // fit; `keys_` is then still unchanged.
    keys_before_save_ = keys_;
    // Read back from the dictionary, where the choice for this version was just made. It must be
    // set before the passwords are encoded, as `Encode` depends on it.
    keys_.revision = std::uint32_t(GetInteger(encryption, "R"));
    keys_.key_length = keys_.revision == 2 ? 5 : settings_.key_length / 8;
    // Must be the same word as the "P" entry: readers up to revision 4 put that entry into their
    // key, and another value would lock them out.
    keys_.permissions = GetStoredPermissions(settings_.permissions);
    keys_.encrypts_metadata = settings_.encrypts_metadata;
    keys_.identifier = GetFileIdentifier(trailer);
    // Must come before the entries below, which are taken from `keys_`. A password that was never
    // set goes in as empty text.
    const std::string key = keys_.SetPasswords(Encode(user_password_), Encode(owner_password_));

    CObjectStorage& storage = trailer.GetFactory();
    const auto set = [&](const char* name, const std::string& value) {
        encryption.Set(name, storage.MakeString(value));
    };
    set("O", keys_.O);
    set("U", keys_.U);
    // These entries belong to revisions 5 and 6, where the file key is stored enciphered rather
    // than derived from the password.
    if (keys_.revision >= 5) {
        set("OE", keys_.OE);
        set("UE", keys_.UE);
        set("Perms", keys_.MakePerms(key));
    }
    encryption.Set("Filter", storage.MakeName("Standard"));
    SetKeyOnFilters(key);
    return &encryption;
}

void CSecurityPassword::EndSave(bool written)
{
    CStandardSecurityT::EndSave(written);
    if (!written && keys_before_save_) keys_ = *keys_before_save_;
    keys_before_save_.reset();
}

// Up to revision 4 the identifier is part of the key.
bool CSecurityPassword::IsChanged(std::string_view identifier) const
{
    return CStandardSecurityT::IsChanged(identifier) || (keys_.revision <= 4 && identifier != keys_.identifier);
}

} // namespace QV::PDF
