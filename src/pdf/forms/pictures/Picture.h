// Pictures: the notation in which a form says how a value is written, such as "num{z,zz9.99}|null{'none'}".
//
// A picture has alternatives, and the first one that fits counts. What the letters stand for is a matter of the kind of
// value: see `NumberPictures.h`, `DatePictures.h` and `TextPictures.h`.
#pragma once

#include "base/Ascii.h"
#include "system/Locale.h"

namespace QV::PDF {

enum class PictureCategory { None, Number, Text, Date, Time };

struct SPicturePiece {
    enum class Kind {
        /// Quoted text.
        Literal,
        /// One of ",-:/. ".
        Separator,
        /// Letters and other signs in one go.
        Symbols,
        /// The language of what follows has this name.
        Locale
    };
    Kind kind;
    PictureCategory category;
    std::u16string text;
};

/// Which values an alternative is for.
enum class PictureUse { All, Null, Zero, Positive, Negative };

struct SPictureAlternative {
    PictureUse use = PictureUse::All;
    std::vector<SPicturePiece> pieces;
};

/// Alternatives that can't be read are left out. The patterns of a language stand in the place of their names
/// ("date.short{}"). Selects locales on the way: see `CLocaleGuard`.
std::vector<SPictureAlternative> ReadPicture(std::u16string_view picture, OS::ILocale& locale);

/// What an alternative writes that has no symbols; nothing without such an alternative.
std::optional<std::u16string> GetFixedText(const std::vector<SPictureAlternative>& alternatives, PictureUse use);
/// The way back: an empty text or "0", where the shown one is that for nothing or for zero.
std::optional<std::u16string> ReadFixedText(const std::vector<SPictureAlternative>& alternatives,
                                            std::u16string_view shown);

/// Puts the locale back that was selected before.
class CLocaleGuard {
public:
    explicit CLocaleGuard(OS::ILocale& locale) : locale_(locale), name_(locale.GetName()) {}
    ~CLocaleGuard() { locale_.SelectLocale(name_); }
    CLocaleGuard(const CLocaleGuard&) = delete;
    CLocaleGuard& operator=(const CLocaleGuard&) = delete;

private:
    OS::ILocale& locale_;
    std::u16string name_;
};

/// A text that is read from its front. Blanks stand for each other, since nobody types those that languages write
/// between digits.
class CPictureInput {
public:
    explicit CPictureInput(std::u16string_view text) : text_(text) {}

    /// False, and nothing read, when the text goes on in another way, and for an empty one.
    bool Skip(std::u16string_view text);
    /// Any of ",-:/. ".
    bool SkipSeparator();
    /// The next character; 0 at the end.
    char16_t Peek() const { return text_.empty() ? u'\0' : text_.front(); }
    char16_t Take();
    bool IsDigit() const { return Ascii::IsDigit(Peek()); }
    std::u16string_view GetRest() const { return text_; }
    void SkipAll() { text_ = {}; }
    /// Whether nothing but blanks is left.
    bool IsRead() const;

private:
    std::u16string_view text_;
};

bool IsSeparator(char16_t character);
/// One of "*+?", which are shown as a blank.
bool IsFiller(char16_t character);
/// How often the first letter of a text stands there, up to `most`.
std::size_t CountRepeats(std::u16string_view text, std::size_t most);

} // namespace QV::PDF
