// velantro-packs: writes resource packs, lists them, and takes entries out.
#include "EntryCheck.h"

#include "base/Unicode.h"
#include "pdf/core/packs/Storage.h"
#include "platform/files/FileSystem.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <stdexcept>

namespace Packs {

using namespace QV;
namespace fs = std::filesystem;

namespace {

std::string ReadFile(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error(path.string() + " can't be read");
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Fonts for old systems come in segments, each behind a mark with its length.
std::string RemoveSegmentMarks(const std::string& font)
{
    constexpr std::size_t mark_length = 6;
    std::string program;
    std::size_t position = 0;
    while (position + mark_length <= font.size() && font[position] == '\x80' && font[position + 1] != 3) {
        std::uint32_t length = 0;
        for (int byte = 3; byte >= 0; --byte)
            length = length << 8 | std::uint8_t(font[position + 2 + std::size_t(byte)]);
        program += font.substr(position + mark_length, length);
        position += mark_length + length;
    }
    return position ? program : font;
}

/// What a pack will hold, by name.
class CEntries {
public:
    /// Every file of a folder, under its path there.
    void AddFolder(const fs::path& folder)
    {
        if (!fs::exists(folder)) return;
        for (const auto& item : fs::recursive_directory_iterator(folder))
            if (item.is_regular_file()) Add(item.path().lexically_relative(folder).generic_string(), item.path());
    }
    /// Lines "ENTRY PACKAGE FILE". For an entry "*" the file stands for its whole folder, each file under its own name.
    void AddList(const fs::path& list)
    {
        if (!fs::exists(list)) return;
        std::istringstream lines(ReadFile(list));
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            std::string entry, package, file;
            if (!(words >> entry >> package >> file) || entry.starts_with('#')) continue;
            if (entry != "*")
                Add(entry, file);
            else
                AddFolder(fs::path(file).parent_path());
        }
    }

    void Write(const std::string& pack) const
    {
        const auto storage = PDF::CStorage::Open(nullptr);
        const auto has_entry = [this](const std::string& name) { return entries_.contains(name); };
        for (const auto& [name, data] : entries_) {
            std::string kept;
            try {
                kept = PrepareEntry(name, data, has_entry);
            } catch (const std::exception& error) {
                throw std::runtime_error(name + " " + error.what());
            }
            // Their outlines are enciphered, so that packing would win next to nothing.
            const auto compression = name.starts_with("fonts/") ? PDF::Compression::None : PDF::Compression::Flate;
            storage->WriteEntry(FromUtf8(name), CreateMemoryStream(kept.data(), kept.size()), compression);
        }
        OS::SaveToFile(OS::FromSystemPath(pack), [&](const StreamPtr& file) { storage->SaveStorage(file); });
    }

private:
    void Add(const std::string& name, const fs::path& file)
    {
        if (!entries_.emplace(name, RemoveSegmentMarks(ReadFile(file))).second)
            throw std::runtime_error(name + " is there twice");
    }

    std::map<std::string, std::string> entries_;
};

ISmartPtr<PDF::CStorage> OpenPack(const std::string& path)
{
    return PDF::CStorage::Open(OS::CFileSystem::Instance().OpenFile(OS::FromSystemPath(path), OS::OpenMode::Existing));
}

void List(IStorage& storage, const std::u16string& folder)
{
    for (const std::u16string& name : storage.ListFolder(folder)) {
        const std::u16string path = folder + name;
        if (storage.GetEntryType(path) == StorageItem::Folder)
            List(storage, path + u'/');
        else
            std::printf("%10llu  %s\n", static_cast<unsigned long long>(storage.OpenEntry(path)->GetSize()),
                        ToUtf8(path).c_str());
    }
}

void Extract(const std::string& pack, const std::string& entry)
{
    const StreamPtr stream = OpenPack(pack)->OpenEntry(FromUtf8(entry));
    if (!stream) throw std::runtime_error(entry + " is not in the pack");
    char buffer[65536];
    while (const std::uint32_t length = stream->Read(buffer, sizeof buffer)) std::cout.write(buffer, length);
}

int Run(const std::vector<std::string>& words)
{
    const std::string command = words.empty() ? "" : words[0];
    if (command == "build" && words.size() == 4) {
        CEntries entries;
        entries.AddFolder(words[2]);
        entries.AddList(words[3]);
        entries.Write(words[1]);
    } else if (command == "list" && words.size() == 2) {
        List(*OpenPack(words[1]), {});
    } else if (command == "extract" && words.size() == 3) {
        Extract(words[1], words[2]);
    } else {
        std::fputs("Usage:\n"
                   "  velantro-packs build PACK FOLDER LIST\n"
                   "  velantro-packs list PACK\n"
                   "  velantro-packs extract PACK ENTRY > FILE\n",
                   stderr);
        return 2;
    }
    return 0;
}

} // namespace

} // namespace Packs

int main(int count, char** values)
{
    try {
        return Packs::Run({values + 1, values + count});
    } catch (const std::exception& error) {
        std::fprintf(stderr, "velantro-packs: %s\n", error.what());
    }
    return 1;
}
