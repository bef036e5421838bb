/*
 * Moves texts, dates and dictionary keys between their stored form and program values. Reading
 * accepts a string or a stream, writing picks one of the two by encoded length, and the key lookup
 * tries a second spelling before it settles on the UTF-8 name.
 */
#include "pdf/core/objects/TextObject.h"

#include "base/Unicode.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/text/TextString.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

/// In bytes.
static constexpr std::size_t LongestString = 32767;

std::optional<std::u16string> ReadTextObject(IObject* object)
{
    object = ResolveObject(object);
    if (const IString* string = As<IString>(object)) return string->GetText();
    IStreamObject* stream = As<IStreamObject>(object);
    if (!stream) return std::nullopt;
    const std::string bytes = ReadWholeStream(*stream->GetDecodedData());
    const bool has_mark =
        bytes.starts_with("\xFE\xFF") || bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xEF\xBB\xBF");
    return has_mark || !IsValidUtf8(bytes) ? DecodeTextString(bytes) : FromUtf8(bytes);
}

IObject* MakeTextObject(IDOMService& service, std::u16string_view text)
{
    CObjectStorage& storage = service.GetObjectStorage();
    const std::string bytes = EncodeTextString(text);
    // Counts encoded bytes, not characters: 32767 still make a string, 32768 go into a stream.
    if (bytes.size() <= LongestString) return storage.MakeString(bytes);
    // Without a mark it could be taken for UTF-8.
    const std::string marked = EncodeTextString(text, true);
    return storage.MakeReference(WriteStreamData(service, CreateMemoryStream(marked.data(), marked.size())));
}

std::optional<qv_datetime> ReadDate(const IString* text)
{
    qv_datetime date;
    return text && ParsePDFDate(date, ToUtf8(text->GetText())) ? std::optional(date) : std::nullopt;
}

std::string FindKeyOfText(const IDictionary& dictionary, std::u16string_view text)
{
    const std::string name = EncodeName(text);
    if (dictionary.GetRaw(name)) return name;
    std::string old_name;
    for (std::size_t index = 0; index < text.size();) {
        // NextCodePoint moves the index on. A character that windows-1252 lacks ends the search,
        // since no old key can spell it.
        const std::optional<unsigned char> byte = ToWindows1252(NextCodePoint(text, index));
        if (!byte) return name;
        old_name += char(*byte);
    }
    // For "é" this tries the byte E9 after C3 A9 wasn't found.
    return dictionary.GetRaw(old_name) ? old_name : name;
}

} // namespace QV::PDF
