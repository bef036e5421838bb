/*
 * Reads a few bytes of a file and answers questions that tell its format. The constructor does the
 * reading once: up to 4096 bytes from the front and, for what begins like a ZIP archive, up to 4
 * MiB from the back. The questions about contents use these two strings; GetXmlRoot alone opens
 * the file again and parses it. Addresses and pipes leave both strings empty, so tests of their
 * bytes fail.
 */
#include "FileLook.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/Application.h"
#include "platform/xml/XmlDocument.h"

#include <algorithm>
#include <filesystem>

namespace Host {

using namespace QV;

static std::string ReadBytes(IStream& stream, std::uint64_t from, std::uint64_t to)
{
    std::string bytes(to - from, '\0');
    stream.Seek(from);
    // Read may give fewer bytes than were asked for; without this, the zeros of the buffer would
    // count as contents.
    bytes.resize(stream.Read(bytes.data(), std::uint32_t(bytes.size())));
    return bytes;
}

CFileLook::CFileLook(const std::string& file)
    : file_(file),
      is_address_(file.starts_with("http://") || file.starts_with("https://"))
{
    // What a pipe has given is gone.
    std::error_code error;
    if (is_address_ || !std::filesystem::is_regular_file(file, error)) return;
    constexpr std::uint64_t longest_start = 4096, longest_end = 4 << 20;
    const StreamPtr stream = EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file));
    const std::uint64_t size = stream->GetSize();
    start_ = ReadBytes(*stream, 0, std::min(size, longest_start));
    if (!BeginsWith("PK")) return;
    // A ZIP archive lists its entries at its end. Of a file of 10 MiB, this reads from 6 MiB on; a
    // short one is read from 0. HasEntry turns the name that it looks for into small letters, too.
    end_ = Ascii::ToLower(ReadBytes(*stream, size - std::min(size, longest_end), size));
    std::replace(end_.begin(), end_.end(), '\\', '/');
}

bool CFileLook::BeginsWith(std::string_view bytes, std::size_t offset) const
{
    // With an offset beyond the end, substr would throw; short files get false instead.
    return start_.size() >= offset && std::string_view(start_).substr(offset).starts_with(bytes);
}

bool CFileLook::HasEntry(std::string_view name) const
{
    return end_.find(Ascii::ToLower(std::string(name))) != std::string::npos;
}

std::string CFileLook::GetFirstTag() const
{
    constexpr std::string_view mark = "\xEF\xBB\xBF", blanks = " \t\r\n\f";
    std::string start = start_;
    if (BeginsWith("\xFF\xFE") || BeginsWith("\xFE\xFF")) {
        start.erase(0, 2);
        // Without its zero bytes, ASCII text in UTF-16 reads like plain ASCII, whichever byte
        // order it has.
        std::erase(start, '\0');
    }
    if (start.starts_with(mark)) start.erase(0, mark.size());
    std::size_t tag = start.find_first_not_of(blanks);
    while (tag != std::string::npos && start.compare(tag, 4, "<!--") == 0) {
        const std::size_t end = start.find("-->", tag);
        // A licence may be longer than what is looked at.
        if (end == std::string::npos) return "html";
        tag = start.find_first_not_of(blanks, end + 3);
    }
    if (tag == std::string::npos || start[tag] != '<') return {};
    // In "<!DOCTYPE html>" the blank at 9 ends the name, which leaves the 8 characters "!doctype";
    // the next step adds "html" from 10 on.
    std::string name = Ascii::ToLower(start.substr(tag + 1, start.find_first_of(" \t\r\n\f/>", tag) - tag - 1));
    if (name == "!doctype" && start.find_first_not_of(blanks, tag + 9) != std::string::npos)
        name += " " + Ascii::ToLower(start.substr(start.find_first_not_of(blanks, tag + 9), 4));
    return name;
}

bool CFileLook::IsCalledWebPage() const
{
    const std::string ending = GetNameEnding();
    return ending == "html" || ending == "htm" || ending == "xhtml" || ending == "xht";
}

bool CFileLook::IsText() const
{
    // Such as what is left of a damaged PDF file.
    for (const std::string_view word : {"endobj", "startxref"})
        if (start_.find(word) != std::string::npos) return false;
    const auto is_control = [](char byte) {
        // Where char is signed, bytes from 0x80 on would be negative and count as controls without
        // the cast, and UTF-8 letters with them.
        return std::uint8_t(byte) < 0x20 && std::string_view("\t\n\v\f\r\x1B").find(byte) == std::string_view::npos;
    };
    const bool is_utf16 = BeginsWith("\xFF\xFE") || BeginsWith("\xFE\xFF");
    return !start_.empty() && (is_utf16 || std::ranges::none_of(start_, is_control));
}

std::u16string CFileLook::GetXmlRoot() const
{
    // Behind a byte-order mark, in any encoding.
    if (is_address_ || start_.substr(0, 64).find('<') == std::string::npos) return {};
    try {
        const ISmartPtr<XML::Document> document = EntryPoint()->CreateXmlDocument();
        document->Load(*EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file_)), true);
        const XML::Node* root = document->GetRoot();
        return root ? std::u16string(root->GetLocalName()) : std::u16string();
    } catch (const CException&) {
        // A file that can't be opened or parsed is just no XML here, so that the formats further
        // down still get their turn.
        return {};
    }
}

bool CFileLook::IsDxf() const
{
    if (BeginsWith("AutoCAD Binary DXF")) return true;
    // A number in the first line, perhaps of comments, and the first section.
    const std::size_t number = start_.find_first_not_of("\xEF\xBB\xBF ");
    // compare gives 0 when the text is the same, so this turns away what begins with neither "0"
    // nor "999".
    if (number == std::string::npos || (start_[number] != '0' && start_.compare(number, 3, "999"))) return false;
    const std::size_t section = start_.find("\nSECTION");
    return section != std::string::npos && start_.find("\n", section + 1) != std::string::npos;
}

std::string GetNameEnding(const std::string& file)
{
    const std::size_t dot = file.find_last_of("./");
    // In "a.b/c" the slash comes last, so the dot of the folder counts for nothing; "Book.PDF"
    // gives "pdf".
    return dot == std::string::npos || file[dot] == '/' ? "" : Ascii::ToLower(file.substr(dot + 1));
}

} // namespace Host
