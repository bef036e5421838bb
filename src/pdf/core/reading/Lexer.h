// The tokens that PDF files, content streams, character maps and calculator functions share.
#pragma once

#include "pdf/core/reading/CharClass.h"
#include "platform/streams/StreamReaders.h"

#include <string>
#include <string_view>

namespace QV::PDF {

/// Raises 0x4005 for a token that breaks off or holds what it may not; the position is undefined then.
class CLexer : public CStreamIterator {
public:
    using CStreamIterator::CStreamIterator;

    /// Comments too.
    void SkipWhitespace()
    {
        // Most tokens touch or have one blank between them.
        std::uint32_t ahead;
        const std::uint8_t* bytes = GetAhead(ahead);
        const std::uint32_t blanks = ahead > 1 && IsWhitespace(bytes[0]);
        if (ahead > 1 && BeginsToken(bytes[blanks]))
            Skip(blanks);
        else
            SkipBlanks();
    }
    /// "0 R" behind a number makes a reference of it. The position stays where nothing of the kind follows.
    bool ReadReference(std::uint32_t& generation);
    /// Behind the keyword when it follows, whatever comes then; else where the comparison began.
    bool ExpectKeyword(std::string_view keyword)
    {
        SkipWhitespace();
        return PeekByte() == std::uint8_t(keyword.front()) && SkipKeyword(keyword);
    }
    /// Goes on to the next place where the bytes of the keyword stand, whatever is around them. False when there is
    /// none; the position is the end then.
    bool FindKeyword(std::string_view keyword);
    /// False, and the value 0, when no digit follows.
    bool ReadUnsigned(std::uint32_t& value);
    bool ReadUnsigned64(std::uint64_t& value);
    void SkipLineEnds();
    /// Goes back over what separates tokens and then over 1 to 10 digits, to the first of them; false when there are
    /// none.
    bool StepBackOverNumber();
    /// These read behind their first byte, which the caller has seen. The text lasts until anything else is read.
    std::string_view ReadName();
    std::string_view ReadLiteralString();
    std::string_view ReadHexadecimalString();
    /// `is_plain`: neither sign, point nor exponent. "--5" occurs in files; the second sign says nothing.
    double ReadNumber(bool& is_plain);

protected:
    /// Some number so far had an exponent or two signs, or no digits, or some hexadecimal string other signs, or half
    /// a byte: not all programs read them.
    bool HasOddTokens() const { return has_odd_tokens_; }
    bool IsAtRealEnd() { return PeekByte() == 0 && IsAtEnd(); }
    [[noreturn]] static void Fail() { ThrowError(Error::InvalidFormat); }

private:
    void SkipBlanks();
    bool SkipKeyword(std::string_view keyword);
    double ReadLongNumber(bool& is_plain);
    /// Hands on the values of the digits that follow. False when there are none.
    template<class Take>
    bool TakeDigits(const Take& take);
    double ReadExponent(bool& is_plain);
    void ReadNameEscape();
    std::uint8_t NextInString();

    std::string scratch_;
    bool has_odd_tokens_ = false;
};

} // namespace QV::PDF
