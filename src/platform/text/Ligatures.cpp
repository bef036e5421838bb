#include "platform/text/Ligatures.h"

#include <iterator>

namespace QV {

std::u16string SplitLigatures(std::u16string_view text)
{
    static constexpr std::u16string_view letters[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"st", u"st"};
    constexpr char16_t first = 0xFB00;
    std::u16string result;
    for (const char16_t unit : text) {
        if (unit >= first && unit < first + std::size(letters))
            result += letters[unit - first];
        else
            result += unit;
    }
    return result;
}

} // namespace QV
