/*
 * Writes entries and folders to a storage, saves it to memory and opens it again to compare
 * content, lists and types. This is done with and without a password, and a wrong password must be
 * refused where one was set.
 */
#include "pdf/core/packs/Storage.h"

#include "TestTools.h"

using namespace QV;
using PDF::CStorage;
using Tools::CodeOf;
using Tools::MakeStream;
using Tools::ReadAll;

TEST(Storage, KeepsFoldersAndEntries)
{
    for (const std::u16string password : {u"", u"{0123}"}) {
        const ISmartPtr<CStorage> storage = CStorage::Open(nullptr, password);
        const std::string large(100'000, 'x');
        storage->WriteEntry(u"a//b/", MakeStream("first"));
        // Doubled and outer slashes don't count, so this is the same entry as a//b/ and replaces
        // its content.
        storage->WriteEntry(u"/a/b", MakeStream(large));
        storage->WriteEntry(u"\u4E2D/\u00E4", MakeStream(""));
        storage->CreateFolder(u"made");
        // Removing an entry that isn't there still leaves the folders p and p/q behind.
        storage->RemoveEntry(u"p/q/r");
        // An entry can't be a folder as well, so nothing can be written below a/b.
        EXPECT_EQ(CodeOf([&] { storage->WriteEntry(u"a/b/c", MakeStream("x")); }), Error::Library);

        const StreamPtr file = CreateMemoryStream();
        storage->SaveStorage(file);
        const ISmartPtr<CStorage> again = CStorage::Open(file, password);
        EXPECT_EQ(ReadAll(*again->OpenEntry(u"a/b")), large);
        EXPECT_EQ(again->ListFolder(u""), (std::vector<std::u16string>{u"a", u"made", u"p", u"\u4E2D"}));
        EXPECT_EQ(again->ListFolder(u"\u4E2D"), (std::vector<std::u16string>{u"\u00E4"}));
        EXPECT_EQ(ReadAll(*again->OpenEntry(u"\u4E2D/\u00E4")), "");
        EXPECT_TRUE(again->ListFolder(u"made").empty());
        EXPECT_EQ(again->GetEntryType(u"p/q"), StorageItem::Folder);
        EXPECT_EQ(again->GetEntryType(u"a/b"), StorageItem::Entry);
        // Opening a folder gives null, while a path whose parent is missing throws.
        EXPECT_FALSE(again->OpenEntry(u"a"));
        EXPECT_EQ(CodeOf([&] { again->OpenEntry(u"none/x"); }), Error::PathNotFound);
        EXPECT_EQ(CodeOf([&] { again->GetEntryType(u"none"); }), Error::PathNotFound);
        EXPECT_EQ(CodeOf([&] { CStorage::Open(file, u"other"); }), password.empty() ? 0 : Error::DocSecurity);
    }
}
