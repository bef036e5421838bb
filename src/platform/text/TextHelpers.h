// Small services for text that many share. For code pages see `system/CodePages.h`, for UTF-8 `base/Unicode.h`.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>

namespace QV {

/// Without white space, and without the given characters, at its start.
std::u16string_view TrimLeft(std::u16string_view text, std::u16string_view characters = {});
std::u16string_view TrimRight(std::u16string_view text, std::u16string_view characters = {});

/// Whether a media type, whose parameters don't count, fits a list such as "text/html, image/*".
bool MatchMimeType(std::u16string_view list, std::u16string_view type);

/// In the short way of writing: 99 is "ic", 1999 "mim". Nothing for 0, digits from 100,000 on.
std::u16string FormatRomanNumeral(std::uint32_t number, bool upper);

/// A byte becomes a character and the other way round, without any code page.
std::u16string WidenString(std::string_view bytes);
std::string NarrowString(std::u16string_view text);

/// All line ends in one form, whatever the text has: "\r\n", "\r" or "\n".
std::u16string ReplaceLineEnds(std::u16string_view text, std::u16string_view end = u"\n");

/// Whether two texts differ in nothing but the kind of their blanks: XHTML keeps several beside each other only as
/// no-break spaces.
bool EqualsIgnoringNbsp(std::u16string_view a, std::u16string_view b);

/// Ends words for searching and selecting. Quotes and "_" belong to words.
bool IsWordSeparator(char16_t character);
inline bool IsSentenceEnd(char16_t character)
{
    return character == '.' || character == '!' || character == '?';
}

/// The code page that a byte-order mark stands for; 0 without one.
std::uint32_t GetCodePageFromBOM(std::string_view bytes);
/// The whole stream as text without its byte-order mark, which rules over `code_page`. With 0 the code page is guessed.
/// Code 0x4008 for an empty stream.
std::u16string ReadStreamText(IStream& stream, std::uint32_t code_page = 0);

/// Names that are a prefix with a number. Generators that share a counter never make the same number twice.
template<class Character>
class CUniqueNameGenerator {
public:
    /// Makes the first name. Both arguments must live as long as the generator.
    CUniqueNameGenerator(const std::basic_string<Character>& prefix, std::uint32_t& counter)
        : prefix_(prefix),
          counter_(counter)
    {
        MakeNext();
    }
    void MakeNext()
    {
        const std::string number = std::to_string(counter_++);
        name_ = prefix_;
        name_.append(number.begin(), number.end());
    }
    const std::basic_string<Character>& GetName() const { return name_; }

private:
    const std::basic_string<Character>& prefix_;
    std::uint32_t& counter_;
    std::basic_string<Character> name_;
};

} // namespace QV
