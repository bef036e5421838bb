// Writes PDF syntax: tokens with the blanks they need, protected as the file is.
#pragma once

#include "pdf/core/reading/XRefTable.h"
#include "pdf/core/security/CryptoFilter.h"

namespace QV::PDF {

class IPendingSignature;
class IStandardSecurityHandler;

/// Buffers in front of a stream. Call `Flush` when all is written: an error in the destructor could not be reported, so
/// that one writes nothing.
class IStreamWriter {
public:
    /// With `generations` the output is an update: references keep the generations that the file has.
    explicit IStreamWriter(const StreamPtr& output, IXrefHelper* generations = nullptr);

    // Tokens. A blank goes in front of those that would run into the one before, and of none else.

    /// "null", "R" and the like.
    void WriteKeyword(std::string_view keyword);
    /// Begins with a delimiter, so it needs no blank: "<<", "[", "/".
    void WriteDelimiter(std::string_view token);
    void WriteUInt(std::uint64_t value);
    /// At most six decimals, and 0 for what is no finite number. Whole numbers come back equal.
    void WriteNumber(double value);
    /// 0.1 for the float that is nearest to it, not 0.100000001.
    void WriteFloat(float value);
    /// Small ones with as many decimals as give them back: what they are a factor of may be large.
    void WriteExactNumber(float value);
    void WriteName(std::string_view name);
    /// Deciphered bytes; protected here.
    void WriteString(std::string_view bytes, bool hexadecimal);
    /// The next token needs no blank.
    void Glue() { needs_blank_ = false; }

    // Bytes as they are.

    void WriteChar(char byte)
    {
        if (buffer_.size() == BufferSize) Empty();
        buffer_ += byte;
    }
    void WriteBytes(std::string_view bytes);
    void CopyFrom(IStream& data, std::uint64_t size);
    void WriteHexBytes(std::string_view bytes);

    // The file.

    /// Where the next byte will stand.
    std::uint64_t GetPosition();
    void SeekTo(std::uint64_t position);
    /// Everything is in the stream afterwards.
    const StreamPtr& Flush();

    /// Writes "number generation obj". Strings and streams are protected with these numbers from now on.
    void BeginObject(std::uint32_t number, std::uint32_t generation);
    bool KeepsGenerations() const { return generations_ != nullptr; }
    IXrefHelper* GetXrefHelper() const { return generations_; }
    std::uint32_t GetGeneration(IObject* object) { return generations_ ? generations_->GetGeneration(object) : 0; }

    void SetSecurityHandler(IStandardSecurityHandler* handler);
    IStandardSecurityHandler* GetSecurityHandler() const { return security_; }
    /// The data as the file must hold them: another stream, or the same when nothing protects it.
    StreamPtr EncryptStream(const StreamPtr& data, IStreamObject& stream);

    // The signature that this file is to get.

    void SetSignature(IPendingSignature* signature);
    IPendingSignature* GetSignature() const { return signature_; }
    /// Where "Contents" and "ByteRange" wait for their values.
    void SetSignaturePlaceholders(std::uint64_t contents, std::uint64_t contents_end, std::uint64_t byte_range);
    /// Signs the complete file and fills both. Code 0x4003 when the signature is longer than its room.
    void PatchSignature();

private:
    static constexpr std::size_t BufferSize = 65536;

    void Separate();
    void Empty();

    StreamPtr output_;
    IXrefHelper* generations_;
    std::string buffer_;
    bool needs_blank_ = false;
    std::uint32_t number_ = 0;
    std::uint32_t generation_ = 0;

    IStandardSecurityHandler* security_ = nullptr;
    ICryptoFilter* string_filter_ = nullptr;

    IPendingSignature* signature_ = nullptr;
    std::uint64_t contents_ = 0;
    std::uint64_t contents_end_ = 0;
    std::uint64_t byte_range_ = 0;
};

/// Writes a value of the content-stream or file syntax into a text, with the same rules.
void AppendName(std::string& text, std::string_view name);
void AppendLiteralString(std::string& text, std::string_view bytes);

} // namespace QV::PDF
