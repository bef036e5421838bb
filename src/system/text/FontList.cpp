#include "system/text/FontList.h"

#include "base/Unicode.h"

#include <charconv>
#include <cinttypes>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace QV::OS {

namespace {

/// Also says what the lines mean: a new number for another order, or for other fonts in the list.
constexpr std::string_view Head = "velantro fonts 3";
constexpr std::uintmax_t LargestFile = 64 << 20;

std::string GetVariable(const char* name)
{
    const char* value = std::getenv(name);
    return value ? value : "";
}

/// Empty when the user has no place for such files.
std::filesystem::path GetCachePath(const char* name)
{
    std::filesystem::path folder = GetVariable("XDG_CACHE_HOME");
    if (!folder.is_absolute()) folder = std::filesystem::path(GetVariable("HOME")) / ".cache";
    return folder.is_absolute() ? folder / "velantro" / name : std::filesystem::path();
}

std::filesystem::path GetListPath()
{
    return GetCachePath("fonts");
}

/// The variables that lead to other fonts.
std::string DescribeEnvironment()
{
    std::string text;
    for (const char* name :
         {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "FONTCONFIG_FILE", "FONTCONFIG_PATH", "FONTCONFIG_SYSROOT"})
        text += GetVariable(name) + ":";
    return text;
}

/// When something was changed last; "-" for what isn't there.
std::string GetTime(const std::string& path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return "-";
    return std::to_string(status.st_mtim.tv_sec) + "." + std::to_string(status.st_mtim.tv_nsec);
}

class CLineReader {
public:
    explicit CLineReader(std::string_view text) : text_(text) {}

    std::string_view Next()
    {
        const std::size_t end = text_.find('\n');
        has_failed_ |= end == text_.npos;
        const std::string_view line = text_.substr(0, end);
        text_.remove_prefix(has_failed_ ? text_.size() : end + 1);
        return line;
    }
    std::uint32_t NextNumber()
    {
        const std::string_view line = Next();
        std::uint32_t number = 0;
        has_failed_ |= std::from_chars(line.data(), line.data() + line.size(), number).ec != std::errc();
        return number;
    }
    /// Something was missing or no number.
    bool HasFailed() const { return has_failed_; }

private:
    std::string_view text_;
    bool has_failed_ = false;
};

SListedFace ReadFace(CLineReader& lines)
{
    SListedFace face;
    face.family = lines.Next();
    face.win32_family = lines.Next();
    face.name = lines.Next();
    face.file = lines.Next();
    face.style = lines.NextNumber();
    face.index = lines.NextNumber();
    face.is_cff = lines.NextNumber() != 0;
    return face;
}

std::string ReadFile(const std::filesystem::path& path)
{
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    if (error || size > LargestFile) return {};
    std::string text(std::size_t(size), '\0');
    std::ifstream file(path, std::ios::binary);
    file.read(text.data(), std::streamsize(text.size()));
    return file ? text : std::string();
}

/// Takes the place of a file that others may read meanwhile.
class CDraft {
public:
    explicit CDraft(const std::filesystem::path& target)
        : path(target.string() + "." + std::to_string(getpid())),
          target_(target)
    {
        std::error_code error;
        std::filesystem::create_directories(target.parent_path(), error);
        std::filesystem::remove(path, error);
    }
    ~CDraft()
    {
        std::error_code error;
        std::filesystem::remove(path, error);
    }
    void Publish() const
    {
        std::error_code error;
        std::filesystem::rename(path, target_, error);
    }

    const std::filesystem::path path;

private:
    const std::filesystem::path target_;
};

void ReplaceCache(const std::filesystem::path& path, std::string_view text)
{
    const CDraft draft(path);
    std::ofstream file(draft.path, std::ios::binary);
    file.write(text.data(), std::streamsize(text.size()));
    file.close();
    if (file) draft.Publish();
}

} // namespace

SFontFace SListedFace::Read() const
{
    return {FromUtf8(family), FromUtf8(win32_family), FromUtf8(name), style, std::string(file), index, is_cff};
}

std::optional<SFontList> ReadFontList()
{
    const std::filesystem::path path = GetListPath();
    SFontList list{std::make_unique<const std::string>(path.empty() ? std::string() : ReadFile(path)), {}};
    CLineReader lines(*list.text);
    if (lines.Next() != Head || lines.Next() != DescribeEnvironment()) return std::nullopt;
    for (std::uint32_t left = lines.NextNumber(); left > 0 && !lines.HasFailed(); --left) {
        const std::string source(lines.Next());
        if (lines.Next() != GetTime(source)) return std::nullopt;
    }
    for (std::uint32_t left = lines.NextNumber(); left > 0 && !lines.HasFailed(); --left)
        list.faces.push_back(ReadFace(lines));
    if (lines.HasFailed()) return std::nullopt;
    return list;
}

void WriteFontList(const std::vector<SFontFace>& faces, const std::vector<std::string>& sources)
{
    std::string text;
    std::size_t line_count = 0;
    const auto put = [&](std::string_view line) { text.append(line) += '\n', ++line_count; };
    put(Head);
    put(DescribeEnvironment());
    put(std::to_string(sources.size()));
    for (const std::string& source : sources) put(source), put(GetTime(source));
    put(std::to_string(faces.size()));
    for (const SFontFace& face : faces) {
        for (const std::u16string& name : {face.family, face.win32_family, face.name}) put(ToUtf8(name));
        put(face.file);
        for (const std::uint32_t number : {face.style, face.index, std::uint32_t(face.is_cff)})
            put(std::to_string(number));
    }
    // A name with a line end in it would shift all that follows.
    if (std::size_t(std::count(text.begin(), text.end(), '\n')) != line_count) return;

    if (const std::filesystem::path path = GetListPath(); !path.empty()) ReplaceCache(path, text);
}

CCharacterFaces::CCharacterFaces()
{
    const std::string list = ReadFile(GetListPath());
    if (list.empty()) return;
    // The same list may answer otherwise to readers of another language.
    std::string language;
    for (const char* name : {"FC_LANG", "LC_ALL", "LC_CTYPE", "LANG"})
        if (language.empty()) language = GetVariable(name);
    const std::string head = "velantro characters 2 " + std::to_string(std::hash<std::string>()(list)) + " " + language;

    const std::filesystem::path path = GetCachePath("characters");
    file_.open(path, std::ios::in | std::ios::out | std::ios::app | std::ios::binary);
    if (std::string line; std::getline(file_, line) && line == head) {
        ReadLines(file_);
        return;
    }
    const CDraft draft(path);
    file_.close();
    file_.clear();
    file_.open(draft.path, std::ios::out | std::ios::app | std::ios::binary);
    file_ << head << std::endl;
    if (file_) draft.Publish();
}

void CCharacterFaces::ReadLines(std::istream& lines)
{
    // The newest answer holds: an older one may have named a font that is gone.
    std::string line;
    while (std::getline(lines, line)) {
        std::uint32_t character = 0;
        StyleWord style = 0;
        int name = 0;
        if (std::sscanf(line.c_str(), "%" SCNu32 " %" SCNu32 " %n", &character, &style, &name) == 2)
            names_[{char32_t(character), style}] = FromUtf8(std::string_view(line).substr(name));
    }
    lines.clear();
}

const std::u16string* CCharacterFaces::Find(char32_t character, StyleWord style) const
{
    const auto found = names_.find({character, style});
    return found == names_.end() ? nullptr : &found->second;
}

void CCharacterFaces::Add(char32_t character, StyleWord style, std::u16string_view name)
{
    constexpr std::size_t most = 20'000;
    if (names_.size() >= most || name.find(u'\n') != name.npos) return;
    names_[{character, style}] = name;
    file_.seekp(0, std::ios::end);
    file_ << std::to_string(std::uint32_t(character)) + " " + std::to_string(style) + " " + ToUtf8(name) + "\n"
          << std::flush;
}

} // namespace QV::OS
