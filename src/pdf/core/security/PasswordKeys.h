// How passwords and the entries of an encryption dictionary give the key of a file, and the other way round.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace QV::PDF {

/// The entries that passwords are tested against. Opening, verifying and writing all go through this one class.
///
/// Passwords are bytes here, as `EncodePassword` makes them. Revisions 2 to 4 derive the key from the password, so that
/// identifier, permissions and "O" belong to it. Revisions 5 and 6 store a random key under each password.
class CPasswordKeys {
public:
    std::uint32_t revision = 0;
    /// In bytes, for revisions 2 to 4.
    std::uint32_t key_length = 0;
    /// The "P" word.
    std::uint32_t permissions = 0;
    bool encrypts_metadata = true;
    /// First element of the trailer's "ID".
    std::string identifier;
    std::string O, U, OE, UE;

    /// Cut to the length that the revision knows. Code 0x4007 for characters that it can't express.
    static std::string EncodePassword(std::u16string_view password, std::uint32_t revision);
    /// All bytes that it may be in a file: up to revision 4, programs don't agree on an encoding.
    static std::vector<std::string> GetPasswordBytes(std::u16string_view password, std::uint32_t revision);

    /// These answer the file key, or nothing for a wrong password. Code 0x400B for entries that are too short.
    std::string FindKeyByUserPassword(std::string_view password) const;
    std::string FindKeyByOwnerPassword(std::string_view password) const;

    /// Fills "O", "U", "OE" and "UE" and answers the file key, which is new for revisions 5 and 6. An empty owner
    /// password means the user's.
    std::string SetPasswords(std::string_view user, std::string_view owner);
    /// The "Perms" entry of revisions 5 and 6.
    std::string MakePerms(std::string_view file_key) const;

private:
    std::string ComputeFileKey(std::string_view password) const;
    std::string ComputeOwnerKey(std::string_view password, std::size_t round_size) const;
    std::string ComputeUserEntry(std::string_view file_key) const;
};

} // namespace QV::PDF
