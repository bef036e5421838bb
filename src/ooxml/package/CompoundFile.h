// Files with streams in them, as older office programs wrote all documents. Protected ones still come so.
#pragma once

#include "platform/streams/Stream.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::CFB {

/// Reads alone. Code 0x4005 for damage.
class CCompoundFile {
public:
    explicit CCompoundFile(const StreamPtr& file);

    /// Names stand between "/" or "\"; "\" is the root, and a path may also begin with its name. The case of A to Z
    /// doesn't count. Code 0x4007 for a path with an empty name.
    std::optional<std::uint32_t> FindEntry(std::u16string_view path) const;
    /// A copy, at its start; null for a folder. Code 0x4003 for an entry that isn't there.
    StreamPtr OpenStream(std::uint32_t entry);

private:
    using Table = std::vector<std::uint32_t>;
    struct SEntry {
        /// In capitals.
        std::u16string name;
        std::uint8_t type;
        std::uint32_t left, right, child;
        std::uint32_t start;
        std::uint64_t size;
    };

    std::string ReadSector(std::uint32_t sector) const;
    void AppendSector(Table& table, std::uint32_t sector) const;
    void ReadFAT(std::string_view header);
    void ReadMiniFAT(std::string_view header);
    void ReadDirectory(std::string_view header, bool is_version_3);
    std::optional<std::uint32_t> FindChild(std::uint32_t parent, std::u16string_view name) const;

    StreamPtr file_;
    std::uint64_t file_size_;
    std::uint32_t sector_size_;
    /// The sector that follows each one.
    Table fat_, mini_fat_;
    std::vector<SEntry> directory_;
    /// Holds all small streams.
    StreamPtr root_stream_;
};

} // namespace QV::CFB
