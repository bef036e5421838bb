#include "pdf/annots/icons/IconAnnots.h"

#include "media/WaveData.h"
#include "pdf/annots/AnnotPlacement.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/document/FileRef.h"

namespace QV::PDF {

using Media::WaveFormat;

IStreamObject* GetColoredIcon(IDictionary& annotation, std::int32_t picture)
{
    IStreamObject* icon = annotation.GetOwner().GetAppearanceTemplate(picture);
    const SIcon<AttachmentIcon>* clip = FindIcon(AttachmentIcon::Paperclip);
    return icon ? RecolorAppearance(*icon, AnnotEntry::Color.Get(&annotation), AnnotEntry::Opacity.Get(&annotation),
                                    picture == clip->picture)
                : nullptr;
}

void CStickyNote::ConvertToPDFA(IPDFAContext& context)
{
    CIconAnnot::ConvertToPDFA(context);
    constexpr std::uint32_t stays_as_it_is = AnnotFlag::NoZoom | AnnotFlag::NoRotate;
    if (GetFlags() & stays_as_it_is) return;
    LeaveTurningToViewers();
    SetFlags(GetFlags() | stays_as_it_is);
    context.ReportError(PDFAMessage::Warning | PDFASubject::AnnotFlags);
}

// Attached files

ISmartPtr<IFileRef> CAttachment::GetFileSpec() const
{
    return GetFileRef(GetObject().GetDictionary("FS"));
}

void CAttachment::SetFileSpec(const IFileRef& file)
{
    SetReference(GetObject(), "FS", file);
}

// Sounds

namespace {

struct SEncoding {
    std::u16string_view name;
    WaveFormat format;
};
constexpr SEncoding Encodings[] = {{u"Signed", WaveFormat::Linear},
                                   {u"Raw", WaveFormat::Linear},
                                   {u"ALaw", WaveFormat::ALaw},
                                   {u"muLaw", WaveFormat::MuLaw}};

/// Turns the order of bytes in each sample. Their highest byte comes first on the side of the document, where `flips`
/// changes samples with a sign to those without, and back.
StreamPtr TurnSamples(IStream& source, std::uint32_t bits, bool flips, bool from_document)
{
    const std::uint32_t length = std::max(bits / 8, 1u);
    const StreamPtr target = CreateMemoryStream();
    std::vector<std::uint8_t> block(4096 * length);
    source.Rewind();
    while (const std::uint32_t count = source.Read(block.data(), std::uint32_t(block.size()))) {
        for (std::uint32_t start = 0; start + length <= count; start += length) {
            std::uint8_t* sample = &block[start];
            const std::uint8_t sign = flips ? 0x80 : 0;
            if (from_document) sample[0] ^= sign;
            std::reverse(sample, sample + length);
            if (!from_document) sample[0] ^= sign;
        }
        target->Write(block.data(), count);
    }
    return target;
}

/// In .wav files short samples have no sign and long ones do; documents name it.
bool HasOtherSign(std::u16string_view encoding, std::uint32_t bits)
{
    return encoding == (bits > 8 ? u"Raw" : u"Signed");
}

} // namespace

void CSound::ExportWave(const StreamPtr& target) const
{
    if (!target) ThrowError(Error::InvalidParam);
    const CSoundStream sound(GetObject());
    // Files write the names in their own ways.
    const std::u16string written = sound.GetEncoding();
    const auto known = std::ranges::find(Encodings, written.substr(0, 1),
                                         [](const SEncoding& encoding) { return encoding.name.substr(0, 1); });
    const std::u16string_view encoding = known == std::end(Encodings) ? written : known->name;
    Media::SWaveData wave;
    wave.format = known == std::end(Encodings) ? WaveFormat(0) : known->format;
    wave.channels = std::uint16_t(std::min(sound.GetChannels(), 0xFFFFu));
    wave.sample_rate = sound.GetSampleRate();
    wave.bits_per_sample = std::uint16_t(std::min(sound.GetBitsPerSample(), 64u));
    StreamPtr samples = sound.GetDecodedSamples();
    if (!samples) samples = CreateMemoryStream();
    wave.samples = TurnSamples(*samples, wave.bits_per_sample, HasOtherSign(encoding, wave.bits_per_sample), true);
    Media::WriteWaveFile(wave, *TakeHostStream(target));
}

void CSound::ImportWave(const StreamPtr& source)
{
    if (!source) ThrowError(Error::InvalidParam);
    const std::optional<Media::SWaveData> wave = Media::ReadWaveFile(TakeHostStream(source));
    if (!wave) ThrowError(Error::InvalidUse);
    const std::u16string_view encoding = std::ranges::find(Encodings, wave->format, &SEncoding::format)->name;
    const ISmartPtr<ISoundStream> sound = GetSoundStream();
    sound->SetSamples(
        TurnSamples(*wave->samples, wave->bits_per_sample, HasOtherSign(encoding, wave->bits_per_sample), false));
    sound->SetSampleRate(wave->sample_rate);
    sound->SetChannels(wave->channels);
    sound->SetBitsPerSample(wave->bits_per_sample);
    sound->SetEncoding(encoding);
}

// Windows for texts

ISmartPtr<IAnnot> CPopup::GetParent() const
{
    // Damaged files let windows belong to each other, or to themselves.
    IDictionary* parent = GetObject().GetDictionary("Parent");
    const bool is_missing = !parent || GetAnnotTypeBit(*parent) == AnnotationType::Popup;
    return is_missing ? nullptr : QueryInterface<IAnnot>(CreateAnnot(*parent));
}

ISmartPtr<IMarkupAnnot> CPopup::GetMarkup() const
{
    ISmartPtr<IMarkupAnnot> parent = QueryInterface<IMarkupAnnot>(GetParent());
    if (!parent) ThrowError(Error::InvalidUse);
    return parent;
}

} // namespace QV::PDF
