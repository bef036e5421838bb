// The sounds of annotations and actions.
#pragma once

#include "pdf/annots/media/Sounds.h"
#include "pdf/core/objects/Entries.h"

namespace QV::PDF {

/// Small, and made wherever it is needed: it keeps nothing.
class CSoundStream final : public CRefCounter<ISoundStream> {
public:
    /// `owner` has the sound under "Sound", or gets it there.
    explicit CSoundStream(IDictionary& owner) : owner_(&owner) {}

    std::uint32_t GetSampleRate() const override { return SampleRate.Get(Find()); }
    void SetSampleRate(std::uint32_t rate) override { SampleRate.Set(Make(), rate); }
    std::uint32_t GetChannels() const override { return Channels.Get(Find()); }
    void SetChannels(std::uint32_t channels) override { Channels.Set(Make(), channels); }
    std::uint32_t GetBitsPerSample() const override { return Bits.Get(Find()); }
    void SetBitsPerSample(std::uint32_t bits) override { Bits.Set(Make(), bits); }
    std::u16string GetEncoding() const override { return Encoding.Get(Find()).value_or(u"Raw"); }
    void SetEncoding(std::u16string_view name) override { SetName(Encoding, name); }
    std::optional<std::u16string> GetCompression() const override { return Packing.Get(Find()); }
    void SetCompression(std::u16string_view name) override { SetName(Packing, name); }
    void GetSamples(const StreamPtr& target) const override;
    void SetSamples(const StreamPtr& source) override;

    /// Null without a sound.
    StreamPtr GetDecodedSamples() const;

private:
    static constexpr CIntegerEntry<std::uint32_t> SampleRate{"R"}, Channels{"C", 1}, Bits{"B", 8};
    static constexpr CNameEntry Encoding{"E"}, Packing{"CO"};

    IStreamObject* Find() const { return owner_->GetStream("Sound"); }
    IStreamObject& Make();
    void SetName(const CNameEntry& entry, std::u16string_view name)
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        entry.Set(Make(), name);
    }

    CObjectHandle<IDictionary> owner_;
};

} // namespace QV::PDF
