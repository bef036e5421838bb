#include "pdf/core/security/PasswordKeys.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::PDF;

namespace {

std::string FromHex(std::string_view text)
{
    std::string bytes;
    for (std::size_t i = 0; i + 1 < text.size(); i += 2)
        bytes += char(std::stoi(std::string(text.substr(i, 2)), nullptr, 16));
    return bytes;
}

CPasswordKeys MakeKeys(std::uint32_t revision, std::uint32_t key_length)
{
    CPasswordKeys keys;
    keys.revision = revision;
    keys.key_length = key_length;
    keys.permissions = 0xFFFFFFFC;
    keys.identifier = "0123456789abcdef";
    return keys;
}

} // namespace

// A password that tells the two rules apart by which the rounds of revision 6 have ended.
TEST(PasswordKeys, BothHashesOfRevision6)
{
    for (const char* hash : {"3caad64cafd29203595372d393cfb4fdb12f0b7c93a19dc2d41cc3991fd0e050",
                             "5cba15a2bfcd6ae1e0d943c11450ad0e80cdc91cd22dad436fee3e9691fa6c62"}) {
        CPasswordKeys keys = MakeKeys(6, 32);
        keys.U = FromHex(hash) + FromHex("7f088a4c67aa3477") + "key salt" + std::string(79, '\0');
        keys.UE = std::string(32, 'x');
        EXPECT_EQ(keys.FindKeyByUserPassword("p17").size(), 32u);
        EXPECT_EQ(keys.FindKeyByUserPassword("p18"), "");
    }
}

// Other programs derive the owner's key in this way; older files of the system in another.
TEST(PasswordKeys, OwnersOfFilesWithShortKeys)
{
    const std::pair<const char*, const char*> files[] = {
        {"cf2662e6fb01997cc7651e17056d4dfad2c78dd5f3f4109bdffb50433bb04670", "d5042c6e8719c7512397c2a7cf410a90"},
        {"3c482162008fafcb228b7db3c43a1090bc5b56e9b1556e89fc0656fd291f4908", "435311224cbf882be9b1baee617f49ef"}};
    for (const auto& [owner_entry, user_entry] : files) {
        CPasswordKeys keys = MakeKeys(3, 5);
        keys.O = FromHex(owner_entry);
        keys.U = FromHex(user_entry);
        EXPECT_EQ(keys.FindKeyByOwnerPassword("owner").size(), 5u);
        EXPECT_EQ(keys.FindKeyByOwnerPassword("user"), "");
    }
    CPasswordKeys keys = MakeKeys(3, 5);
    keys.SetPasswords("user", "owner");
    EXPECT_EQ(keys.O, FromHex(files[0].first));
}

TEST(PasswordKeys, WhatIsSetIsFound)
{
    const std::pair<std::uint32_t, std::uint32_t> kinds[] = {{2, 5}, {3, 5}, {3, 16}, {4, 16}, {5, 32}, {6, 32}};
    for (const auto& [revision, length] : kinds) {
        for (const bool encrypts_metadata : {true, false}) {
            CPasswordKeys keys = MakeKeys(revision, length);
            keys.encrypts_metadata = encrypts_metadata;
            const std::string key = keys.SetPasswords("user", "owner");
            EXPECT_EQ(key.size(), length);
            EXPECT_EQ(keys.FindKeyByUserPassword("user"), key) << revision;
            EXPECT_EQ(keys.FindKeyByOwnerPassword("owner"), key) << revision;
            EXPECT_EQ(keys.FindKeyByUserPassword("owner"), "");
            EXPECT_EQ(keys.FindKeyByOwnerPassword("user"), "");
            EXPECT_EQ(keys.FindKeyByOwnerPassword(""), "");
            // Without an owner password nobody gets full rights for nothing.
            keys.SetPasswords("user", "");
            EXPECT_EQ(keys.FindKeyByOwnerPassword(""), "") << revision;
            EXPECT_NE(keys.FindKeyByOwnerPassword("user"), "") << revision;
        }
    }
}
