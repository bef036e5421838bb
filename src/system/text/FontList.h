// The list of installed fonts as the last process of this user found it.
//
// Asking for it anew takes longer than many documents need to be drawn. It holds as long as the folders and settings
// from which it came are as old as they were.
#pragma once

#include "system/text/FontFace.h"

#include <fstream>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

namespace QV::OS {

/// One of them as it lies in the file: most documents need few of some hundred.
struct SListedFace {
    std::string_view family, win32_family, name, file;
    StyleWord style = RegularStyle;
    std::uint32_t index = 0;
    bool is_cff = false;

    SFontFace Read() const;
};

struct SFontList {
    /// What the faces point to.
    std::unique_ptr<const std::string> text;
    std::vector<SListedFace> faces;
};
/// Nothing when there is none that still holds.
std::optional<SFontList> ReadFontList();
/// `sources` are the folders and files whose times count, also those that don't exist yet. Where it can't be written,
/// the next process asks again.
void WriteFontList(const std::vector<SFontFace>& faces, const std::vector<std::string>& sources);

/// The face that has a character, for those that the usual fonts lack: kept beside the list, for as long as that holds.
/// To search all fonts takes as long as to show ten pages.
class CCharacterFaces {
public:
    CCharacterFaces();
    /// Its PostScript name, empty where no font has the character; null when nobody has asked yet.
    const std::u16string* Find(char32_t character, StyleWord style) const;
    void Add(char32_t character, StyleWord style, std::u16string_view name);

private:
    void ReadLines(std::istream& lines);

    std::map<std::pair<char32_t, StyleWord>, std::u16string> names_;
    /// Lines are only added, at once, so that other processes can do the same. Whoever begins anew for other fonts puts
    /// another file in its place, and what is added to the old one is gone.
    std::fstream file_;
};

} // namespace QV::OS
