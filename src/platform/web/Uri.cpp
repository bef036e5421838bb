#include "platform/web/Uri.h"

#include "base/Ascii.h"
#include "platform/text/TextBuilder.h"
#include "platform/text/TextHelpers.h"
#include "platform/web/UrlText.h"

#include <algorithm>

namespace QV {

namespace {

constexpr std::u16string_view LocalFile = u"file:///";

bool IsSeparator(char16_t character)
{
    return character == '/' || character == '\\';
}

/// Cuts `text` at the first separator and answers what stood behind it.
std::u16string CutBehind(std::u16string_view& text, char16_t separator)
{
    const std::size_t place = text.find(separator);
    if (place == text.npos) return {};
    const std::u16string rest(text.substr(place + 1));
    text = text.substr(0, place);
    return rest;
}

std::vector<std::u16string> WithoutEmptyEnd(std::vector<std::u16string> segments)
{
    while (!segments.empty() && segments.back().empty()) segments.pop_back();
    return segments;
}

std::u16string ToDecimal(std::u16string_view base32)
{
    return WidenString(std::to_string(ParseBase32(base32)));
}

} // namespace

CUri::CUri(std::u16string_view text, const CUri* base)
{
    fragment_ = CutBehind(text, u'#');
    query_ = CutBehind(text, u'?');
    const bool has_more = !text.empty() || !fragment_.empty() || !query_.empty() || base;
    if (has_more && ReadStart(text, base)) ReadPath(text, base);
}

CUri::CUri(std::u16string_view root, std::u16string_view segment) : root_(root)
{
    if (!root.empty()) segments_.emplace_back(segment);
}

bool CUri::ReadStart(std::u16string_view& text, const CUri* base)
{
    if (text.starts_with(u"\\\\")) {
        // Server and share, or the place of a book: two names, whatever characters they hold.
        const std::size_t server = text.find(u'\\', 2);
        if (server == text.npos || server == 2 || server + 1 == text.size()) return false;
        const std::size_t end = std::min(text.find(u'\\', server + 1), text.size());
        root_ = text.substr(0, end);
        text.remove_prefix(end);
        return true;
    }
    // A path of this machine.
    if (text.starts_with(u'/') && !text.starts_with(u"//") && !base) return true;
    // Behind a "/" it belongs to a name.
    const std::size_t colon = text.find(u':');
    if (colon < text.find(u'/')) return ReadScheme(text, colon, base);
    const std::size_t dot = text.find(u'.', 3);
    if (text.starts_with(u"//") && dot != text.npos && dot + 1 < text.size()) {
        scheme_ = base ? base->scheme_ : u"http://";
        text.remove_prefix(2);
        ReadHost(text);
        return true;
    }
    return base != nullptr;
}

bool CUri::ReadScheme(std::u16string_view& text, std::size_t colon, const CUri* base)
{
    constexpr std::size_t longest = 10;
    if (colon < 1 || colon > longest || !std::all_of(text.begin(), text.begin() + colon, Ascii::IsLetter<char16_t>))
        return false;
    if (colon == 1) {
        if (text.size() < 3 || !IsSeparator(text[2])) return false;
        root_ = text.substr(0, 2);
        text.remove_prefix(2);
        return true;
    }
    const std::size_t end = std::min(text.find_first_not_of(u'/', colon + 1), text.size());
    scheme_ = Ascii::ToLower(std::u16string(text.substr(0, end)));
    text.remove_prefix(end);
    if (scheme_ == u"kindle:") {
        ReadBookLink(text, base);
        return false;
    }
    // Behind "file:///" a path begins, unless a drive comes first.
    const bool is_drive = text.size() > 1 && Ascii::IsLetter(text[0]) && text[1] == ':';
    if (scheme_ != LocalFile || is_drive) ReadHost(text);
    return true;
}

void CUri::ReadHost(std::u16string_view& text)
{
    const std::size_t end = std::min(text.find(u'/'), text.size());
    std::u16string_view host = text.substr(0, end);
    const std::size_t at = host.rfind(u'@');
    // "mailto:" has an address there, without a host.
    if (at != host.npos && (IsWeb() || end < text.size())) {
        std::u16string_view user = host.substr(0, at);
        password_ = CutBehind(user, u':');
        user_ = user;
        host.remove_prefix(at + 1);
    }
    root_ = host;
    text.remove_prefix(end);
}

void CUri::ReadBookLink(std::u16string_view text, const CUri* base)
{
    scheme_.clear();
    const std::u16string lower = Ascii::ToLower(std::u16string(text));
    std::u16string_view kind = lower;
    const std::u16string rest = CutBehind(kind, u':');
    if (kind.size() == lower.size()) return;
    query_.clear();
    if (kind == u"pos") {
        std::u16string_view part = rest;
        const std::u16string place = CutBehind(part, u':');
        if (part.size() == rest.size()) return;
        std::u16string_view number = place;
        const std::u16string offset = CutBehind(number, u':');
        // Behind "off:".
        if (number.size() < place.size()) fragment_ = ToDecimal(offset.substr(std::min<std::size_t>(4, offset.size())));
        query_ = ToDecimal(number);
        segments_ = {u"p"};
    } else if (kind == u"flow" || kind == u"embed") {
        query_ = ToDecimal(rest);
        segments_ = {kind == u"flow" ? u"f" : u"e"};
    }
    if (!segments_.empty() && base) root_ = base->root_;
}

void CUri::ReadPath(std::u16string_view path, const CUri* base)
{
    const bool is_relative = root_.empty() && scheme_ != LocalFile;
    if (is_relative && base) {
        scheme_ = base->scheme_;
        root_ = base->root_;
        segments_ = base->segments_;
        user_ = base->user_;
        password_ = base->password_;
    }
    if (path.empty()) return;
    const bool ends_with_slash = path.back() == '/';
    if (IsSeparator(path.front()) && HasScheme()) segments_.clear();
    if (!segments_.empty() && segments_.back().empty()) segments_.pop_back();
    // Servers may give "a//b" another meaning than "a/b".
    const bool keeps_empty = IsWeb();
    if (keeps_empty && is_relative)
        path.remove_prefix(std::min(path.find_first_not_of(u"/\\"), path.size()));
    else if (keeps_empty)
        path.remove_prefix(1);
    while (!path.empty()) {
        const auto end = std::find_if(path.begin(), path.end(), IsSeparator);
        const std::u16string_view piece = path.substr(0, std::size_t(end - path.begin()));
        path.remove_prefix(std::min(path.size(), piece.size() + 1));
        if (piece.empty() && !keeps_empty) continue;
        if (piece == u"..") {
            if (!segments_.empty()) segments_.pop_back();
        } else if (piece != u".") {
            segments_.emplace_back(piece);
        }
    }
    if (HasScheme() && ends_with_slash) segments_.emplace_back();
}

void CUri::ClearUserInfo()
{
    user_.clear();
    password_.clear();
}

void CUri::RemoveLastSegment()
{
    // An empty segment at the end would only be the mark of a folder.
    const bool lies_below_empty = segments_.size() > 1 && segments_[segments_.size() - 2].empty();
    if (lies_below_empty)
        segments_.back().clear();
    else if (!segments_.empty())
        segments_.pop_back();
    query_.clear();
    fragment_.clear();
}

CUri CUri::GetParent() const
{
    CUri parent = *this;
    parent.RemoveLastSegment();
    return parent;
}

std::u16string CUri::ToString(bool omit_fragment) const
{
    std::u16string text = scheme_ + root_;
    for (const std::u16string& segment : segments_) {
        if (text != LocalFile) text += HasScheme() ? u'/' : u'\\';
        text += segment;
    }
    if (!query_.empty()) text += u"?" + query_;
    if (!fragment_.empty() && !omit_fragment) text += u"#" + fragment_;
    return text;
}

bool CUri::HasSameRoot(const CUri& other) const
{
    return Ascii::ToLower(root_) == Ascii::ToLower(other.root_);
}

bool CUri::IsSameResource(const CUri& other) const
{
    return IsWeb() == other.IsWeb() && HasSameRoot(other) &&
           WithoutEmptyEnd(segments_) == WithoutEmptyEnd(other.segments_);
}

std::int32_t CUri::GetFolderDepthBelow(const CUri& other) const
{
    const std::size_t folder = segments_.size() - !segments_.empty();
    const std::size_t target = other.segments_.size() - !other.segments_.empty();
    if (folder < target || !std::equal(segments_.begin(), segments_.begin() + target, other.segments_.begin()))
        return -1;
    return std::int32_t(folder - target);
}

template<class Change>
void CUri::ChangeParts(Change change)
{
    for (std::u16string& segment : segments_) segment = change(segment);
    fragment_ = change(fragment_);
    std::u16string query;
    for (std::u16string_view rest = query_; !rest.empty();) {
        const std::u16string_view part = rest.substr(0, rest.find(u'&'));
        rest.remove_prefix(std::min(rest.size(), part.size() + 1));
        if (part.empty()) continue;
        if (!query.empty()) query += u'&';
        query += change(part);
    }
    query_ = query;
}

void CUri::Escape()
{
    ChangeParts([](std::u16string_view part) { return OS::UrlEscape(part); });
}

void CUri::Unescape()
{
    ChangeParts([](std::u16string_view part) { return OS::UrlUnescape(part); });
}

} // namespace QV
