#include "codecs/filters/LZ77Filter.h"

#include "platform/streams/StreamReaders.h"

namespace QV::Filters {

static void CopyFromBefore(std::string& text, std::size_t distance, std::size_t length)
{
    if (distance == 0 || distance > text.size()) ThrowError(Error::InvalidFormat);
    // The copy may reach into what it writes itself.
    for (; length; --length) text.push_back(text[text.size() - distance]);
}

void CLZ77Filter::Decode(const StreamPtr& input, IStream& output)
{
    if (!input) ThrowError(Error::InvalidParam);
    std::string text;
    CStreamIterator source(input, 0);
    const auto next = [&] {
        if (source.IsAtEnd()) ThrowError(Error::InvalidFormat);
        return source.Next();
    };
    while (!source.IsAtEnd()) {
        const std::uint8_t code = source.Next();
        if (code >= 1 && code <= 8) {
            for (int left = code; left; --left) text.push_back(char(next()));
        } else if (code < 0x80) {
            text.push_back(char(code));
        } else if (code < 0xC0) {
            const unsigned pair = unsigned(code) << 8 | next();
            CopyFromBefore(text, pair >> 3 & 0x7FF, (pair & 7) + 3);
        } else {
            text.push_back(' ');
            text.push_back(char(code ^ 0x80));
        }
    }
    if (!text.empty()) Put(output, text.data(), std::uint32_t(text.size()));
}

} // namespace QV::Filters
