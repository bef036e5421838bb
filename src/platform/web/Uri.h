// References to other resources: addresses of the web, paths of files, links inside of books.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace QV {

/// Parsing never fails: what isn't recognised stays empty. Paths of files are written with backslashes, which the file
/// service takes.
class CUri {
public:
    CUri() = default;
    /// A relative reference is added to all segments of the base: give the folder of the resource that refers
    /// (`GetParent`), not the resource itself.
    explicit CUri(std::u16string_view text, const CUri* base = nullptr);
    /// Empty when the root is.
    CUri(std::u16string_view root, std::u16string_view segment);

    /// Host and port, drive, or server and share.
    const std::u16string& GetRoot() const { return root_; }
    /// With its ":" and the slashes behind it, in small letters; nothing for files.
    const std::u16string& GetScheme() const { return scheme_; }
    /// An empty last one stands for the "/" at the end of a folder.
    const std::vector<std::u16string>& GetSegments() const { return segments_; }
    std::u16string GetLastSegment() const { return segments_.empty() ? std::u16string() : segments_.back(); }
    const std::u16string& GetQuery() const { return query_; }
    const std::u16string& GetFragment() const { return fragment_; }
    const std::u16string& GetUser() const { return user_; }
    const std::u16string& GetPassword() const { return password_; }
    void ClearUserInfo();
    void SetFragment(std::u16string_view text) { fragment_ = text; }
    void SetQuery(std::u16string_view text) { query_ = text; }
    /// Query and fragment go too.
    void RemoveLastSegment();
    /// The folder that it lies in.
    CUri GetParent() const;

    /// Never with user and password.
    std::u16string ToString(bool omit_fragment = false) const;
    bool IsEmpty() const { return root_.empty() && segments_.empty(); }
    bool HasScheme() const { return !scheme_.empty(); }
    bool IsWeb() const { return scheme_ == u"http://" || scheme_ == u"https://"; }
    bool HasSameRoot(const CUri& other) const;
    /// Whatever query and fragment say, and whether it is "http" or "https".
    bool IsSameResource(const CUri& other) const;
    /// The same resource with the same query.
    bool operator==(const CUri& other) const { return query_ == other.query_ && IsSameResource(other); }
    /// How many levels its folder lies below the other's; -1 when it doesn't.
    std::int32_t GetFolderDepthBelow(const CUri& other) const;

    /// "%20" and the like, in segments, query and fragment.
    void Escape();
    void Unescape();

private:
    /// Each takes what it knows from the front of `text`; false when nothing more is to be read.
    bool ReadStart(std::u16string_view& text, const CUri* base);
    bool ReadScheme(std::u16string_view& text, std::size_t colon, const CUri* base);
    void ReadHost(std::u16string_view& text);
    void ReadBookLink(std::u16string_view text, const CUri* base);
    void ReadPath(std::u16string_view path, const CUri* base);
    template<class Change>
    void ChangeParts(Change change);

    std::u16string root_;
    std::u16string fragment_;
    std::u16string scheme_;
    std::u16string query_;
    std::u16string user_;
    std::u16string password_;
    std::vector<std::u16string> segments_;
};

} // namespace QV
