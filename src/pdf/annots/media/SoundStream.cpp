#include "pdf/annots/media/SoundStream.h"

#include "pdf/core/objects/StreamData.h"

namespace QV::PDF {

IStreamObject& CSoundStream::Make()
{
    if (!Find()) {
        CObjectStorage& storage = owner_->GetFactory();
        owner_->Set("Sound", storage.MakeReference(WriteStreamData(owner_->GetOwner(), CreateMemoryStream())));
    }
    return *Find();
}

StreamPtr CSoundStream::GetDecodedSamples() const
{
    IStreamObject* sound = Find();
    return sound ? sound->GetDecodedData() : nullptr;
}

void CSoundStream::GetSamples(const StreamPtr& target) const
{
    if (!target) ThrowError(Error::InvalidParam);
    const StreamPtr samples = GetDecodedSamples();
    if (!samples) return;
    samples->Rewind();
    CopyStreamRange(*samples, *TakeHostStream(target), samples->GetSize());
}

// The source may fail, or read from this very sound: its data are ready before anything changes.
void CSoundStream::SetSamples(const StreamPtr& source)
{
    if (!source) ThrowError(Error::InvalidParam);
    const EncodingStep flate{"FlateDecode"};
    const StreamPtr plain = TakeHostStream(source);
    // The filter's own bytes would make the shortest data longer.
    const std::span<const EncodingStep> steps(&flate, plain->GetSize() > 10 ? 1 : 0);
    const StreamPtr data = EncodeData(plain, steps);
    IStreamObject& sound = Make();
    std::vector<std::string> keys;
    for (const auto& entry : sound.GetEntries()) keys.emplace_back(entry.key);
    for (const std::string& key : keys) sound.Remove(key);
    SetEncodedData(sound, data, steps);
}

} // namespace QV::PDF
