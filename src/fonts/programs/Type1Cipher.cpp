/*
 * Runs the cipher of Type 1 fonts in both directions: a byte is combined with the high half of a
 * 16-bit key, which then moves on by the enciphered byte, so both directions must feed that one
 * and not the clear one.
 */
#include "fonts/programs/Type1Cipher.h"

#include "fonts/programs/PostScriptReader.h"

namespace QV {

static std::uint16_t GetNextKey(std::uint16_t key, std::uint8_t enciphered)
{
    return std::uint16_t((enciphered + key) * 52845 + 22719);
}

void DecipherType1(std::uint8_t* bytes, std::size_t count, Type1Key first_key)
{
    std::uint16_t key = std::uint16_t(first_key);
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint8_t enciphered = bytes[i];
        bytes[i] = std::uint8_t(enciphered ^ key >> 8);
        key = GetNextKey(key, enciphered);
    }
}

std::string MakeOpenType1(std::string_view font)
{
    const std::size_t begin = CPostScriptReader::FindCipher(font);
    if (begin == font.npos || begin + 1 >= font.size()) return {};
    std::string open(font);
    DecipherType1(reinterpret_cast<std::uint8_t*>(open.data()) + begin + 1, open.size() - begin - 1, Type1Key::Private);
    // Deciphering gives bytes whatever it is fed, so a word that the private part must contain
    // tells whether they make sense.
    return open.find("/Private", begin) == open.npos ? std::string() : open;
}

std::string MakeUsualType1(std::string_view open)
{
    const std::size_t begin = CPostScriptReader::FindCipher(open);
    if (begin == open.npos) return {};
    std::string font(open);
    std::uint16_t key = std::uint16_t(Type1Key::Private);
    for (std::size_t i = begin + 1; i < font.size(); ++i) {
        font[i] = char(std::uint8_t(font[i]) ^ key >> 8);
        // `font[i]` is enciphered by now, as the next key needs it.
        key = GetNextKey(key, std::uint8_t(font[i]));
    }
    return font;
}

} // namespace QV
