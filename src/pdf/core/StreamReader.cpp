/*
 * Turns the bytes of a PDF file into objects by recursive descent: ParseObject looks at one byte
 * and hands over to the routine for that kind of object, which calls it again for nested values.
 * The routines share the reading position, the scratch buffer of names and strings, the nesting
 * depth, and the number and generation of the current object, which deciphering strings needs.
 * ReadIndirectObject sets those numbers before it parses, and ReadObjectAt calls it for an offset
 * from the cross-reference data. Malformed input ends in Fail, while routines that only look ahead
 * report false or go back.
 */
#include "pdf/core/StreamReader.h"

#include "base/Guards.h"
#include "base/Numbers.h"
#include "pdf/core/CryptoFilter.h"
#include "pdf/core/Limits.h"
#include "platform/Log.h"

namespace QV::PDF {

void CStreamReader::SkipWhitespace()
{
    for (;;) {
        const std::uint8_t byte = PeekByte();
        switch (CharClasses[byte]) {
        case CharClass::Whitespace:
        case CharClass::EndOfLine:
            // Zero counts as whitespace, so a zero met at the end must stop the loop, which would
            // otherwise go on for ever.
            if (byte == 0 && IsAtEnd()) return;
            Next();
            break;
        case CharClass::Comment:
            // The first step takes the percent sign. The line end stays, and the outer loop skips
            // it as whitespace.
            do Next();
            while (CharClasses[PeekByte()] != CharClass::EndOfLine && !IsAtRealEnd());
            break;
        default: return;
        }
    }
}

// On false the position is at the next token, behind any whitespace and comments, so callers can
// try one keyword after another at the same place.
bool CStreamReader::ExpectKeyword(std::string_view keyword)
{
    SkipWhitespace();
    std::uint32_t ahead;
    const std::uint8_t* bytes = GetAhead(ahead);
    if (ahead >= keyword.size()) {
        if (std::memcmp(bytes, keyword.data(), keyword.size()) != 0) return false;
        Advance(std::uint32_t(keyword.size()));
        return true;
    }
    // Fewer bytes are buffered than the keyword has, so it is read byte by byte across the
    // buffer's edge, and a mismatch goes back to its start.
    const std::uint64_t start = GetPosition();
    for (const char expected : keyword) {
        if (IsAtRealEnd() || Next() != std::uint8_t(expected)) {
            SetPosition(start);
            return false;
        }
    }
    return true;
}

// On false the value is 0 and nothing but whitespace and comments has been passed.
bool CStreamReader::ReadUnsigned64(std::uint64_t& value)
{
    SkipWhitespace();
    value = 0;
    if (!IsDigit(PeekByte())) return false;
    while (IsDigit(PeekByte())) value = value * 10 + (Next() - '0');
    return true;
}

bool CStreamReader::ReadUnsigned(std::uint32_t& value)
{
    std::uint64_t wide;
    const bool found = ReadUnsigned64(wide);
    value = std::uint32_t(wide);
    return found;
}

void CStreamReader::SkipLineEnds()
{
    while (CharClasses[PeekByte()] == CharClass::EndOfLine) Next();
}

// Moves back to the first digit of the number before the position, passing whitespace and
// delimiters on the way. In "12 0 obj", a call from the "o" stops at the "0" and a second call at
// the "1". It returns false when there is no digit or more than ten.
bool CStreamReader::StepBackOverNumber()
{
    if (GetPosition() == 0) return false;
    Prev();
    while (!IsRegular(PeekByte())) {
        if (GetPosition() == 0) return false;
        Prev();
    }
    int digits = 0;
    while (IsDigit(PeekByte()) && ++digits <= 10) {
        // The number begins the file, so the position is already on its first digit and the step
        // forward below must not happen.
        if (GetPosition() == 0) return true;
        Prev();
    }
    if (digits == 0 || digits > 10) return false;
    Next();
    return true;
}

// is_plain stays true only for bare digits without sign or point, since only such a number can
// begin a reference. For "-3.25" it is false, and the value is 3 + 25 / 100, negated at the end.
double CStreamReader::ReadNumber(bool& is_plain)
{
    is_plain = true;
    bool is_negative = false;
    if (PeekByte() == '+' || PeekByte() == '-') {
        is_negative = Next() == '-';
        is_plain = false;
    }
    double value = 0;
    while (IsDigit(PeekByte())) value = value * 10 + (Next() - '0');
    if (PeekByte() == '.') {
        Next();
        is_plain = false;
        double place = 1;
        double fraction = 0;
        while (IsDigit(PeekByte())) {
            const int digit = Next() - '0';
            // Digits beyond the seventeenth decimal place are read but not counted, so that a long
            // fraction can't make the two sums grow without bound.
            if (place >= 1e17) continue;
            fraction = fraction * 10 + digit;
            place *= 10;
        }
        value += fraction / place;
    }
    return is_negative ? -value : value;
}

// The result points into scratch_ and lasts only until the next name or string is read. Who needs
// it longer must copy it.
std::string_view CStreamReader::ReadName()
{
    // Nearly every name lies in one piece in the buffer and has no escapes.
    std::uint32_t ahead;
    const std::uint8_t* bytes = GetAhead(ahead);
    std::uint32_t length = 0;
    while (length < ahead && IsRegular(bytes[length]) && bytes[length] != '#') ++length;
    scratch_.assign(reinterpret_cast<const char*>(bytes), length);
    if (length) Advance(length);
    // Takes over where the buffer ended or an escape begins. "A#20B" has "A" from the fast part,
    // then 2 and 0 join to 0x20, giving "A B".
    while (IsRegular(PeekByte())) {
        std::uint8_t byte = Next();
        if (byte == '#') {
            const int high = GetHexValue(PeekByte());
            // A number sign must have two hexadecimal digits behind it; otherwise the whole object
            // is refused.
            if (high < 0) Fail();
            Next();
            const int low = GetHexValue(PeekByte());
            if (low < 0) Fail();
            Next();
            byte = std::uint8_t(high << 4 | low);
        }
        scratch_ += char(byte);
    }
    return scratch_;
}

std::uint8_t CStreamReader::NextInString()
{
    // A string that is still open at the end of the file is an error, not a shorter string.
    if (IsAtRealEnd()) Fail();
    return Next();
}

std::string_view CStreamReader::ReadLiteralString()
{
    scratch_.clear();
    // The opening parenthesis has already been read, hence depth 1. Balanced inner pairs belong to
    // the text: "a(b)c)" gives "a(b)c".
    for (int depth = 1;;) {
        std::uint8_t byte = NextInString();
        if (byte == '(') {
            ++depth;
        } else if (byte == ')') {
            if (--depth == 0) return scratch_;
        } else if (byte == '\r') {
            byte = '\n';
        } else if (byte == '\\') {
            byte = NextInString();
            switch (byte) {
            case '\r':
            case '\n': continue;
            case 'n': byte = '\n'; break;
            case 'r': byte = '\r'; break;
            case 't': byte = '\t'; break;
            case 'b': byte = '\b'; break;
            case 'f': byte = '\f'; break;
            // Any other escaped character stands for itself without the backslash, so an escaped
            // parenthesis doesn't change the depth. Octal digits make one byte out of up to three:
            // for "\101", 1, then 8, then 65, the letter A.
            default:
                if (byte >= '0' && byte <= '7') {
                    byte -= '0';
                    for (int more = 0; more < 2 && PeekByte() >= '0' && PeekByte() <= '7'; ++more)
                        byte = std::uint8_t(byte * 8 + (Next() - '0'));
                }
            }
        }
        scratch_ += char(byte);
    }
}

std::string_view CStreamReader::ReadHexadecimalString()
{
    scratch_.clear();
    // -1 means that no first digit is waiting for its second.
    for (int high = -1;;) {
        SkipWhitespace();
        const std::uint8_t byte = NextInString();
        if (byte == '>') {
            // An odd last digit counts as if 0 followed: "901>" gives the bytes 0x90 and 0x10.
            if (high >= 0) scratch_ += char(high << 4);
            return scratch_;
        }
        const int digit = GetHexValue(byte);
        if (digit < 0) Fail();
        if (high < 0) {
            high = digit;
        } else {
            scratch_ += char(high << 4 | digit);
            high = -1;
        }
    }
}

// Returns null only at "]", which it leaves unread: that ends the loop of ParseArray, and the
// other callers treat it as an error.
IObject* CStreamReader::ParseObject()
{
    SkipWhitespace();
    const std::uint8_t byte = PeekByte();
    switch (byte) {
    case 'n':
        if (!ExpectKeyword("null")) Fail();
        return storage_.MakeNull(true);
    case 't':
        if (!ExpectKeyword("true")) Fail();
        return storage_.MakeBoolean(true, true);
    case 'f':
        if (!ExpectKeyword("false")) Fail();
        return storage_.MakeBoolean(false, true);
    case '(': Next(); return ParseString(ReadLiteralString());
    case '/': Next(); return storage_.MakeName(ReadName(), true);
    case '[': return ParseArray();
    case ']': return nullptr;
    case '<':
        // Tried before the hexadecimal string, which begins with the same character. When it
        // fails, the position is still on the first "<".
        if (ExpectKeyword("<<")) return ParseDictionaryOrStream();
        Next();
        return ParseString(ReadHexadecimalString());
    default:
        if (!IsDigit(byte) && byte != '+' && byte != '-' && byte != '.') Fail();
        return ParseNumberOrReference();
    }
}

IObject* CStreamReader::ParseNumberOrReference()
{
    bool is_plain;
    const double value = ReadNumber(is_plain);
    // Three tokens must be seen before a number is known to be a reference. "12 0 R" becomes one,
    // while for "12 0 15" the position returns to just behind 12 and the 0 is read again as the
    // next element.
    if (is_plain && IsWhitespace(PeekByte())) {
        const std::uint64_t behind = GetPosition();
        std::uint32_t generation;
        if (ReadUnsigned(generation) && ExpectKeyword("R"))
            return storage_.MakeReference(ClampTo<std::uint32_t>(value), generation);
        SetPosition(behind);
    }
    return storage_.MakeNumber(value, true);
}

// Strings are deciphered while they are read, with the numbers of the object that holds them, so
// number_ and generation_ must be right by then.
IObject* CStreamReader::ParseString(std::string_view bytes)
{
    if (!decryptor_) return storage_.MakeString(bytes, true);
    std::string plain(bytes);
    decryptor_->ProcessString(plain, number_, generation_);
    return storage_.MakeString(plain, true);
}

IObject* CStreamReader::ParseArray()
{
    // Bounds the recursion through ParseObject, so that input nested very deeply can't use up the
    // stack.
    const CDepthGuard guard(depth_, Limits::ParseDepth);
    Next();
    IArray* array = storage_.MakeArray(true);
    while (IObject* element = ParseObject()) array->GetElements().Add(storage_.GetHeap(), element);
    if (!ExpectKeyword("]")) Fail();
    return array;
}

IObject* CStreamReader::ParseDictionaryOrStream()
{
    const CDepthGuard guard(depth_, Limits::ParseDepth);
    IDictionary* dictionary = storage_.MakeDictionary(true);
    IDictEntries& entries = dictionary->GetEntries();
    for (;;) {
        SkipWhitespace();
        if (PeekByte() == '>' || IsAtRealEnd()) break;
        Next();
        // Kept in the storage before the value is read, because a name or string in the value
        // overwrites scratch_.
        const std::string_view key = storage_.Keep(ReadName());
        IObject* value = ParseObject();
        if (!value) Fail();
        entries.Append(storage_.GetHeap(), key, value);
        if (key == "EF") NoteEmbeddedFiles(value);
    }
    if (!ExpectKeyword(">>")) Fail();
    // Entries are appended as they come and sorted once, before ParseStream looks up "Length".
    entries.Sort();
    if (IStreamObject* stream = ParseStream(dictionary)) return stream;
    return dictionary;
}

// The reference and the file stream may be read in either order. A target that is loaded already
// is flagged here; for a later one the number is remembered, and ReadIndirectObject sets the flag.
void CStreamReader::NoteEmbeddedFiles(IObject* value)
{
    IDictionary* files = As<IDictionary>(value);
    if (!files) return;
    for (const auto& entry : files->GetEntries()) {
        if (entry.value->GetType() != ObjectType::Indirect) continue;
        auto* reference = static_cast<IIndirect*>(entry.value);
        embedded_files_.insert(reference->GetReferencedNumber());
        if (IStreamObject* loaded = As<IStreamObject>(reference->GetLoadedTarget()))
            loaded->AddFlags(ObjectFlag::EmbeddedFile);
    }
}

IStreamObject* CStreamReader::ParseStream(IDictionary* dictionary)
{
    if (!ExpectKeyword("stream")) return nullptr;
    while (PeekByte() == ' ') Next();
    // Takes CR LF, a single LF or a single CR as the line end, and the data begin right behind it.
    if (PeekByte() == '\r') Next();
    if (PeekByte() == '\n') Next();
    const std::uint64_t start = GetPosition();

    // The length may stand in an object of its own, which is then read through this same reader.
    const std::uint32_t number = number_, generation = generation_;
    INumeric* stated = dictionary->GetNumeric("Length");
    // Reading the length from its own object has put that object's numbers here, so those of the
    // stream's object are put back.
    number_ = number, generation_ = generation;
    std::uint64_t length = stated ? ClampTo<std::uint64_t>(stated->GetValue()) : 0;

    const std::uint64_t size = GetStreamSize();
    // Comparing with what is left after start avoids the sum of start and length, which a huge
    // stated length could make wrap around.
    bool is_right = start <= size && length <= size - start;
    if (is_right) {
        SetPosition(start + length);
        SkipLineEnds();
        // The stated length counts only if "endstream" follows the data; line ends in between are
        // allowed. A missing length is tried as 0 in the same way.
        is_right = ExpectKeyword("endstream");
    }
    if (!is_right) {
        length = FindStreamEnd(start) - start;
        // Replaces a wrong or missing length by the one found, as a direct number, so that the
        // entry agrees with the data.
        dictionary->GetEntries().Set(storage_, "Length", storage_.MakeNumber(double(length), true));
    }
    IStreamObject* stream = storage_.MakeStream(CreateStreamSection(GetStream(), start, length), true);
    stream->SetEntries(dictionary->GetEntries());
    if (marks_streams_) stream->AddFlags(ObjectFlag::Enciphered);
    return stream;
}

/// "endstream" ends the data when what can follow a stream follows: page text may hold the word too.
bool CStreamReader::IsEndOfStreamData(std::uint64_t keyword_position)
{
    SetPosition(keyword_position);
    if (!ExpectKeyword("endstream")) return false;
    const std::uint64_t behind = GetPosition();
    std::uint32_t ignored;
    SkipWhitespace();
    // Each failed attempt leaves the position at the same token, so the alternatives can follow
    // one another. The last one recognises the header of a next object, such as "7 0 obj".
    const bool is_end = IsAtRealEnd() || ExpectKeyword("endobj") || ExpectKeyword("xref") || ExpectKeyword("trailer") ||
                        ExpectKeyword("startxref") ||
                        (ReadUnsigned(ignored) && ReadUnsigned(ignored) && ExpectKeyword("obj"));
    // Back to just behind "endstream", where FindStreamEnd lets the reading go on.
    SetPosition(behind);
    return is_end;
}

std::uint64_t CStreamReader::FindStreamEnd(std::uint64_t start)
{
    // An earlier search from this place or before it found no end up to the end of the file, so
    // this one can't either. Without the check, a file with many unended streams would be scanned
    // to its end for each of them.
    if (start >= no_stream_end_from_) Fail();
    SetPosition(start);
    for (;;) {
        std::uint32_t ahead;
        const std::uint8_t* bytes = GetAhead(ahead);
        if (ahead == 0) {
            no_stream_end_from_ = std::min(no_stream_end_from_, start);
            Fail();
        }
        // Only an "e" can begin the keyword, so all bytes before the next one are passed in one
        // step.
        const void* found = std::memchr(bytes, 'e', ahead);
        if (!found) {
            Advance(ahead);
            continue;
        }
        Advance(std::uint32_t(static_cast<const std::uint8_t*>(found) - bytes));
        const std::uint64_t position = GetPosition();
        if (!IsEndOfStreamData(position)) {
            SetPosition(position + 1);
            continue;
        }
        // One line end before the keyword belongs to it, not to the data.
        const std::uint64_t behind = GetPosition();
        std::uint64_t end = position;
        SetPosition(end);
        // The order takes off LF and then a CR before it. With data "abc" and CR LF from 100 on,
        // the keyword is at 105 and the end moves to 104 and then 103. An empty stream stops at
        // its start.
        for (const std::uint8_t part : {'\n', '\r'}) {
            if (end <= start) break;
            SetPosition(end - 1);
            if (PeekByte() == part) --end;
        }
        SetPosition(behind);
        return end;
    }
}

IObject* CStreamReader::ReadIndirectObject(std::uint32_t& number, std::uint32_t& generation)
{
    if (!ReadUnsigned(number) || !ReadUnsigned(generation) || !ExpectKeyword("obj")) Fail();
    // Set before parsing, since the strings inside are deciphered with them.
    number_ = number;
    generation_ = generation;
    IObject* object = ParseObject();
    if (!object) Fail();
    // An object that is itself only a reference stands for another one and must not be given this
    // number or flag.
    if (object->GetType() == ObjectType::Indirect) return object;
    object->AddFlags(ObjectFlag::Indirect);
    object->SetObjectNumber(number);
    if (object->IsContainer()) static_cast<CContainer*>(object)->SetParent(nullptr);
    if (object->GetType() == ObjectType::Stream && embedded_files_.contains(number))
        object->AddFlags(ObjectFlag::EmbeddedFile);
    return object;
}

IObject* CStreamReader::ReadObjectAt(std::uint64_t offset, std::uint32_t number, std::uint32_t generation,
                                     std::uint32_t* found_number)
{
    IObject* object = nullptr;
    // A reading that fails half-way leaves its nesting behind: the guards have taken it back by then.
    try {
        // Offsets count from the file's header, so its position is added; a sum too large for the
        // type is reported as a format error.
        SetPosition(AddSizes(base_offset_, offset, Error::InvalidFormat));
        std::uint32_t read_number, read_generation;
        object = ReadIndirectObject(read_number, read_generation);
        if (number != 0 && (read_number != number || read_generation != generation)) Fail();
        if (found_number) *found_number = read_number;
    } catch (const CException& error) {
        // Trouble with the document's security is passed on to the caller; other errors are only
        // logged as a damaged object.
        if (error.GetCode() == Error::DocSecurity) throw;
        Log::WriteLine(2, "Invalid object num=", number, " gen=", generation, " at offset ", offset);
    }
    return object;
}

} // namespace QV::PDF
