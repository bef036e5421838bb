// What the program learns of a file before anything opens it.
#pragma once

#include <string>
#include <string_view>

namespace Host {

/// In small letters, without the "."; empty for none.
std::string GetNameEnding(const std::string& file);

/// Enough of a file to tell its format.
class CFileLook {
public:
    /// Addresses of web pages have no bytes to look at.
    explicit CFileLook(const std::string& file);

    bool IsAddress() const { return is_address_; }
    const std::string& GetStart() const { return start_; }
    bool BeginsWith(std::string_view bytes, std::size_t offset = 0) const;
    /// Whether it is a ZIP archive with an entry of this name, or whose name begins or ends so.
    bool HasEntry(std::string_view name) const;
    /// The name in the first tag, in small letters, when nothing but blanks and comments stands before it: such as
    /// "html", "?xml" and "!doctype html". Empty for other files.
    std::string GetFirstTag() const;
    /// Letters and line ends alone, and no part of a PDF file.
    bool IsText() const;
    /// The local name of its outermost element; empty for what is no XML.
    std::u16string GetXmlRoot() const;
    bool IsDxf() const;
    bool IsCalledWebPage() const;
    std::string GetNameEnding() const { return Host::GetNameEnding(file_); }

private:
    std::string file_;
    bool is_address_;
    std::string start_;
    /// Of archives, which name their entries there.
    std::string end_;
};

} // namespace Host
