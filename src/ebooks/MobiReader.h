// E-books of the MOBI family: PalmDOC texts, MOBI books, and KF8 books, which MOBI files may have inside.
#pragma once

#include "ebooks/BookFormat.h"
#include "ebooks/MobiIndex.h"
#include "platform/streams/Stream.h"

#include <map>
#include <string>
#include <vector>

namespace QV::PALM {

/// An entry of a book's contents, or of its guide to places such as the start of the text.
struct NavNode {
    std::u16string label;
    /// A place in the text; in KF8 books the number of a fragment and a place in it.
    std::uint32_t position = 0;
    std::uint32_t offset = 0;
    std::vector<NavNode> children;
};

/// Where a fragment stands: the part, and how far from its start.
struct FragmentPlace {
    std::uint32_t part = 0;
    std::uint32_t offset = 0;
};

/// Opens a book once and hands out what is in it. The operations take `kf8` for a KF8 book inside of a MOBI file; a
/// file that is nothing but KF8 is read without it. Code 0x4008 before a book is open, and for what PalmDOC texts don't
/// have.
class CMobiReader {
public:
    /// The format tells whether that was a book; what isn't one, or is encrypted, only leaves a line in the log. Code
    /// 0x4008 when a book is open already.
    void Open(const StreamPtr& stream);
    BookFormat GetFormat() const { return format_; }
    /// Empty when the book doesn't say.
    const std::u16string& GetTitle() const { return title_; }
    const std::u16string& GetAuthor() const { return author_; }

    /// Code 0x4003 for a number that isn't there.
    StreamPtr OpenRecord(std::uint32_t number) const;

    /// The whole markup, in UTF-8 with a byte-order mark; that of KF8 books, whose links count its bytes, without one,
    /// and a PalmDOC text as it is. What lies behind damage is missing.
    StreamPtr GetText(bool kf8) const;
    /// What the text consists of: the markup first, then style sheets and drawings. Nothing when the book says that
    /// wrongly.
    std::vector<StreamPtr> GetFlows(bool kf8) const;
    struct SParts {
        std::vector<StreamPtr> files;
        /// Links name fragments, by their number in the whole book.
        std::vector<FragmentPlace> fragments;
    };
    /// The files that the markup of a KF8 book was made of; none for others. Code 0x4005 when they don't fit together.
    SParts GetParts(const StreamPtr& markup, bool kf8) const;

    enum class Navigation { Guide, Contents };
    std::vector<NavNode> GetNavigation(Navigation which, bool kf8) const;

    /// Pictures, fonts and the like by the numbers that the markup gives them, from 1 on. Null for damaged ones.
    std::vector<StreamPtr> GetResources() const;
    /// Three letters for a resource, as files of its kind end: "JPG", "FNT", "UNK".
    static std::u16string_view GetResourceKindName(IStream& resource);
    /// Null when there is none.
    StreamPtr GetCover() const;
    /// What the book was made of, as an archive; null for most.
    StreamPtr GetSources() const;

    std::uint64_t GetFileSize() const { return stream_ ? stream_->GetSize() : 0; }

private:
    /// The start of a record that describes a book. Other records count from `base`.
    struct Header {
        void Read(std::string_view record, std::uint32_t first_record);
        std::uint16_t Get16(std::uint32_t offset) const { return CBytes(bytes).Get16(offset); }
        std::uint32_t Get32(std::uint32_t offset) const { return CBytes(bytes).Get32(offset); }
        /// Nothing when the book has no such record.
        std::optional<std::uint32_t> GetRecord(std::uint32_t offset) const;
        /// 8 and higher: KF8.
        std::uint32_t GetVersion() const { return Get32(36); }

        std::string bytes;
        std::uint32_t base = 0;
    };

    void ReadDatabase(const StreamPtr& stream);
    void ReadBook();
    void ReadMetadata(std::string_view entries);
    void ReadEntry(std::uint32_t type, std::string_view data);
    void ReadInnerBook();
    std::u16string ReadFullName(const Header& header, std::string_view record) const;
    std::u16string DecodeText(std::string_view bytes) const;

    void RequireBook() const;
    const Header& GetHeader(bool kf8) const { return kf8 && inner_ ? *inner_ : header_; }
    std::uint64_t GetRecordStart(std::uint32_t number) const;
    std::string ReadRecord(std::uint32_t number) const;
    std::string ReadText(const Header& header) const;
    StreamPtr MakeMarkup(const Header& header, std::string text) const;
    /// Nothing when it is damaged.
    std::optional<IndexTable> LoadIndex(std::uint32_t first_record) const;

    BookFormat format_ = BookFormat::None;
    StreamPtr stream_;
    /// Where records begin, in ascending order.
    std::vector<std::uint32_t> records_;
    Header header_;
    /// Of the KF8 book inside.
    std::optional<Header> inner_;
    std::uint32_t inner_record_ = 0;
    std::optional<std::uint32_t> cover_;
    std::u16string title_, author_;
};

} // namespace QV::PALM
