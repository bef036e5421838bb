/*
 * Leaves the protection of a document to the host. Opening, preparing a save and converting a
 * string or stream each become an event, which `Raise` passes to `HandleCryptoEvent`; a refusal
 * there ends in a DocSecurity error. The direction is settled once, in the constructor, which
 * gives the string filter and the stream filter their event codes for enciphering or deciphering.
 * All of them share the one encryption dictionary and the host by reference, so both must outlive
 * the handler.
 */
#include "pdf/core/security/SecurityCustom.h"

#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/core/objects/RawProps.h"

namespace QV::PDF {

namespace {

class CCryptoEvent final : public ICryptoEvent {
public:
    // Opening and preparing a save have no data, so their events keep null streams and zero for
    // the object's numbers.
    CCryptoEvent(CryptoEventCode code, IDictionary& encryption, IStream* input = nullptr, IStream* output = nullptr,
                 std::uint32_t number = 0, std::uint32_t generation = 0)
        : code_(code),
          encryption_(encryption),
          input_(input),
          output_(output),
          number_(number),
          generation_(generation)
    {}
    CryptoEventCode GetCode() const override { return code_; }
    ISmartPtr<IRawProps> GetSecurityProps() const override { return CreateRawProps(encryption_); }
    StreamPtr GetInput() const override { return StreamPtr(input_); }
    StreamPtr GetOutput() const override { return StreamPtr(output_); }
    std::uint32_t GetObjectNumber() const override { return number_; }
    std::uint32_t GetGeneration() const override { return generation_; }

private:
    CryptoEventCode code_;
    IDictionary& encryption_;
    IStream* input_;
    IStream* output_;
    std::uint32_t number_;
    std::uint32_t generation_;
};

void Raise(ICryptoHandler& host, CCryptoEvent event)
{
    if (!host.HandleCryptoEvent(event)) ThrowError(Error::DocSecurity);
}

} // namespace

bool CCustomCryptoFilter::ProcessString(std::string& text, std::uint32_t number, std::uint32_t generation)
{
    const StreamPtr input = CreateMemoryStream(text.data(), text.size()), output = CreateMemoryStream();
    Raise(host_, {code_, encryption_, input.Get(), output.Get(), number, generation});
    // Read it, whatever kind of stream it has become: the old text must never take the place of the new one.
    std::string result = ReadWholeStream(*output);
    // A result shorter or longer than the stream means that reading failed. Throwing here, before
    // the assignment, leaves the caller's text as it was.
    if (result.size() != output->GetSize()) ThrowError(Error::DocSecurity);
    text = std::move(result);
    return true;
}

bool CCustomCryptoFilter::ProcessStream(IStream& input, IStream& output, std::uint32_t number, std::uint32_t generation)
{
    // The host finds both streams at their start, and the caller gets the output back at its
    // start, wherever the host stopped.
    input.Rewind();
    output.Rewind();
    Raise(host_, {code_, encryption_, &input, &output, number, generation});
    output.Rewind();
    return true;
}

CSecurityCustom::CSecurityCustom(IDictionary& encryption, ICryptoHandler& host, bool for_writing)
    : encryption_(encryption),
      host_(host),
      string_filter_(for_writing ? CryptoEventCode::EncipherString : CryptoEventCode::DecipherString, encryption, host),
      stream_filter_(for_writing ? CryptoEventCode::EncipherStream : CryptoEventCode::DecipherStream, encryption, host)
{}

void CSecurityCustom::Open()
{
    Raise(host_, {CryptoEventCode::Open, encryption_});
}

ICryptoFilter* CSecurityCustom::GetCryptFilter(CryptoDataKind kind)
{
    // Metadata and embedded files take the stream filter too: the host gets no separate event code
    // for them.
    return kind == CryptoDataKind::Strings ? &string_filter_ : &stream_filter_;
}

IDictionary* CSecurityCustom::PrepareEncryption(IDictionary&, SFileVersion&, bool)
{
    // The host has to fill the dictionary during this event, so "Filter" can be checked only
    // afterwards. The answer is the dictionary given to the constructor, not a new one.
    Raise(host_, {CryptoEventCode::PrepareSave, encryption_});
    if (!encryption_.GetName("Filter")) ThrowError(Error::DocSecurity);
    return &encryption_;
}

std::unique_ptr<IStandardSecurityHandler> CSecurityCustom::CreateUpdateHandler()
{
    return std::make_unique<CSecurityCustom>(encryption_, host_, true);
}

} // namespace QV::PDF
