#include "pdf/core/writing/StreamWriter.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "pdf/core/security/SecurityHandler.h"
#include "pdf/core/signatures/PendingSignature.h"
#include "platform/Log.h"
#include "platform/text/TextBuilder.h"

namespace QV::PDF {

IStreamWriter::IStreamWriter(const StreamPtr& output, IXrefHelper* generations)
    : output_(output),
      generations_(generations)
{
    if (!output) ThrowError(Error::InvalidParam);
}

void IStreamWriter::Empty()
{
    if (buffer_.empty()) return;
    output_->Write(buffer_.data(), std::uint32_t(buffer_.size()));
    buffer_.clear();
}

const StreamPtr& IStreamWriter::Flush()
{
    Empty();
    return output_;
}

std::uint64_t IStreamWriter::GetPosition()
{
    return output_->GetPosition() + buffer_.size();
}

void IStreamWriter::SeekTo(std::uint64_t position)
{
    Empty();
    output_->Seek(position);
}

void IStreamWriter::WriteBytes(std::string_view bytes)
{
    if (buffer_.size() + bytes.size() > BufferSize) Empty();
    if (bytes.size() <= BufferSize) {
        buffer_ += bytes;
        return;
    }
    for (; !bytes.empty(); bytes.remove_prefix(std::min<std::size_t>(bytes.size(), 1 << 30)))
        output_->Write(bytes.data(), std::uint32_t(std::min<std::size_t>(bytes.size(), 1 << 30)));
}

void IStreamWriter::CopyFrom(IStream& data, std::uint64_t size)
{
    Empty();
    data.Rewind();
    data.CopyTo(*output_, size);
}

void IStreamWriter::Separate()
{
    if (needs_blank_) WriteChar(' ');
    needs_blank_ = true;
}

void IStreamWriter::WriteKeyword(std::string_view keyword)
{
    Separate();
    WriteBytes(keyword);
}

void IStreamWriter::WriteDelimiter(std::string_view token)
{
    WriteBytes(token);
    // What follows an opening bracket stands right behind it.
    needs_blank_ = token != "[" && token != "<<";
}

void IStreamWriter::WriteUInt(std::uint64_t value)
{
    char digits[20];
    const char* end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    WriteKeyword({digits, std::size_t(end - digits)});
}

void IStreamWriter::WriteNumber(double value)
{
    // From here on the shortest text has less than six decimals, and more would be made up.
    constexpr double has_few_decimals = 9e9;
    if (!std::isfinite(value)) value = 0;
    if (std::fabs(value) < has_few_decimals) {
        WriteKeyword(FormatNumber(value));
        return;
    }
    char text[400];
    char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
    // Other programs refuse objects with whole numbers of more than 64 bits, but take any with a point.
    constexpr double too_large_for_whole = 9.2e18;
    if (std::fabs(value) >= too_large_for_whole) *end++ = '.';
    WriteKeyword({text, std::size_t(end - text)});
}

void IStreamWriter::WriteFloat(float value)
{
    char text[64];
    double decimal = 0;
    constexpr float all_are_exact = 1 << 24;
    if (std::fabs(value) < all_are_exact && value == std::trunc(value))
        decimal = value;
    else if (std::isfinite(value))
        std::from_chars(text, std::to_chars(text, text + sizeof text, value).ptr, decimal);
    WriteNumber(decimal);
}

void IStreamWriter::WriteExactNumber(float value)
{
    // From here on six decimals give it back. What is left of rounding counts as 0.
    constexpr float has_few_decimals = 16, counts_as_zero = 1e-12f;
    if (!(std::fabs(value) < has_few_decimals && std::fabs(value) > counts_as_zero) || value == std::trunc(value)) {
        WriteFloat(value);
        return;
    }
    char text[64];
    const char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
    std::string digits(text, std::size_t(end - text));
    if (std::fabs(value) < 1) digits.erase(digits.find("0."), 1);
    WriteKeyword(digits);
}

static bool NeedsEscape(std::uint8_t byte)
{
    // Some readers take a vertical tab for white space.
    const CharClass kind = CharClasses[byte];
    return kind != CharClass::Regular || byte >= 0x80 || byte == '#' || byte == '\v';
}

void AppendName(std::string& text, std::string_view name)
{
    text += '/';
    for (const char character : name) {
        const std::uint8_t byte = std::uint8_t(character);
        if (NeedsEscape(byte)) {
            text += '#';
            Ascii::AppendHex(text, byte, 2);
        } else {
            text += character;
        }
    }
}

void AppendLiteralString(std::string& text, std::string_view bytes)
{
    text += '(';
    for (const char byte : bytes) {
        if (byte == '\n') {
            text += "\\n";
        } else if (byte == '\r') {
            text += "\\r";
        } else {
            if (byte == '(' || byte == ')' || byte == '\\') text += '\\';
            text += byte;
        }
    }
    text += ')';
}

void IStreamWriter::WriteName(std::string_view name)
{
    std::string text;
    AppendName(text, name);
    WriteBytes(text);
    needs_blank_ = true;
}

void IStreamWriter::WriteHexBytes(std::string_view bytes)
{
    for (const char byte : bytes) {
        WriteChar(Ascii::CapitalDigits[std::uint8_t(byte) >> 4]);
        WriteChar(Ascii::CapitalDigits[std::uint8_t(byte) & 15]);
    }
}

void IStreamWriter::WriteString(std::string_view bytes, bool hexadecimal)
{
    std::string protected_bytes;
    if (string_filter_ && !string_filter_->IsIdentity()) {
        protected_bytes = bytes;
        string_filter_->ProcessString(protected_bytes, number_, generation_);
        bytes = protected_bytes;
    }
    if (hexadecimal) {
        WriteChar('<');
        WriteHexBytes(bytes);
        WriteChar('>');
    } else {
        std::string text;
        AppendLiteralString(text, bytes);
        WriteBytes(text);
    }
    needs_blank_ = true;
}

void IStreamWriter::BeginObject(std::uint32_t number, std::uint32_t generation)
{
    number_ = number;
    generation_ = generation;
    WriteUInt(number);
    WriteUInt(generation);
    WriteKeyword("obj");
}

void IStreamWriter::SetSecurityHandler(IStandardSecurityHandler* handler)
{
    security_ = handler;
    string_filter_ = handler ? handler->GetCryptFilter(CryptoDataKind::Strings) : nullptr;
}

StreamPtr IStreamWriter::EncryptStream(const StreamPtr& data, IStreamObject& stream)
{
    if (!security_) return data;
    ICryptoFilter& filter = FindCryptFilter(*security_, stream);
    if (filter.IsIdentity()) return data;
    const ISmartPtr<ISmartStream> enciphered = CreateMemoryStream();
    enciphered->SetMemoryLimit(16 << 20);
    data->Rewind();
    filter.ProcessStream(*data, *enciphered, number_, generation_);
    return enciphered;
}

void IStreamWriter::SetSignature(IPendingSignature* signature)
{
    signature_ = signature;
    if (signature) signature->Prepare();
}

void IStreamWriter::SetSignaturePlaceholders(std::uint64_t contents, std::uint64_t contents_end,
                                             std::uint64_t byte_range)
{
    contents_ = contents;
    contents_end_ = contents_end;
    byte_range_ = byte_range;
}

/// In memory too, or verifying before the next load would find no signature.
static void StoreSignature(IDictionary& dictionary, const std::string& value, const std::uint64_t (&range)[4])
{
    CObjectStorage& storage = dictionary.GetFactory();
    IArray* array = storage.MakeArray(true);
    for (const std::uint64_t number : range)
        array->GetElements().Add(storage.GetHeap(), storage.MakeNumber(double(number), true));
    IString* contents = storage.MakeString(value, true);
    contents->AddFlags(ObjectFlag::Hexadecimal);
    dictionary.GetEntries().Set(storage, "ByteRange", array);
    dictionary.GetEntries().Set(storage, "Contents", contents);
}

void IStreamWriter::PatchSignature()
{
    Flush();
    if (!signature_ || contents_ == 0) return;
    const std::uint64_t size = output_->GetSize();
    const std::uint64_t range[4] = {0, contents_, contents_end_, size - contents_end_};
    SeekTo(byte_range_);
    Glue();
    for (const std::uint64_t number : range) WriteUInt(number);
    Flush();

    std::string value = signature_->Sign(*output_, contents_, contents_end_);
    const std::size_t room = std::size_t(contents_end_ - contents_ - 2) / 2;
    if (value.size() > room) ThrowError(Error::OutOfRange);
    if (!value.empty()) {
        Log::WriteLine(5, "Serialize signature, pos ", contents_);
        SeekTo(contents_ + 1);
        WriteHexBytes(value);
        Log::WriteLine(5, "Serialize signature, len ", value.size());
        value.resize(room);
        StoreSignature(signature_->GetSignatureDictionary(), value, range);
    }
    Flush();
    output_->Seek(0, SeekOrigin::End);
}

} // namespace QV::PDF
