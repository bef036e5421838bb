/*
 * Finds colour spaces that depend on a device and gives them an ICC profile, unless the output
 * intent already says what they mean. ReadIntent has to run first: until then covered_ is 0 and
 * Cover and ConvertSpace would replace all device colours. Cover adds default spaces to resources,
 * ConvertSpace exchanges a single entry, and both take the space from GetProfileSpace, which makes
 * one for each device colour and shares it. ConvertProfile mends the data of profiles that the
 * document brings along, if need be with that of the same shared spaces.
 */
#include "pdf/transform/archives/ColorsToPDFA.h"

#include "codecs/images/ColorProfile.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/transform/archives/ContentToPDFA.h"
#include "platform/App.h"

namespace QV::PDF {

/// What the samples of pictures and the steps of gradients name.
static std::uint32_t FindColorsOfResources(const IDictionary& resources)
{
    std::uint32_t colors = 0;
    const auto add = [&](std::string_view category, const auto& find) {
        IDictionary* entries = resources.GetDictionary(category);
        if (!entries) return;
        for (const auto& entry : entries->GetEntries()) colors |= find(entry.key, ResolveObject(entry.value));
    };
    const auto of_space = [](IDictionary* holder, std::string_view key) {
        return holder ? FindDeviceColors(holder->Get(key)) : 0;
    };
    // Entries such as DefaultRGB are what AddDefaultSpace sets or replaces, so they don't count as
    // a use of device colours.
    add("ColorSpace",
        [](std::string_view key, IObject* space) { return key.starts_with("Default") ? 0 : FindDeviceColors(space); });
    add("XObject", [&](std::string_view, IObject* object) {
        IDictionary* drawn = AsDictionary(object);
        return of_space(drawn, "ColorSpace");
    });
    add("Shading", [&](std::string_view, IObject* object) { return of_space(AsDictionary(object), "ColorSpace"); });
    // A pattern without a "Shading" has no colour space to look at here and adds nothing.
    add("Pattern", [&](std::string_view, IObject* object) {
        IDictionary* pattern = AsDictionary(object);
        return of_space(pattern ? AsDictionary(pattern->Get("Shading")) : nullptr, "ColorSpace");
    });
    return colors;
}

void CColorsToPDFA::ReadIntent()
{
    // Needs an output intent with a profile stream in the catalog. A profile with an N of 1 covers
    // neither RGB nor CMYK, so both still get spaces of their own.
    const IDictionary* intent = catalog_.GetArray("OutputIntents")->GetDictionary(0);
    const double components = intent->GetStream("DestOutputProfile")->GetNumber("N", 3);
    covered_ = components == 3 ? DeviceColor::RGB : components == 4 ? DeviceColor::CMYK : 0;
}

void CColorsToPDFA::ConvertSpace(IDictionary& holder, std::string_view key)
{
    // At most one bit comes back, which GetProfileSpace needs as its key. Under an RGB intent
    // covered_ is 1: DeviceCMYK gives 2 & ~1 = 2 and is replaced, DeviceRGB gives 0 and stays.
    const std::uint32_t color = FindDeviceColors(holder.Get(key)) & ~covered_;
    if (!color) return;
    holder.Set(key, holder.GetFactory().MakeReference(&GetProfileSpace(color)));
    Warn(PDFASubject::DeviceColor);
}

void CColorsToPDFA::Cover(IDictionary& resources, std::uint32_t colors)
{
    // One bit at a time, since each has its own key among the default spaces. Colours of 3 under
    // an RGB intent leave only CMYK.
    for (const std::uint32_t color : {DeviceColor::RGB, DeviceColor::CMYK})
        if (colors & ~covered_ & color) AddDefaultSpace(resources, color);
}

void CColorsToPDFA::CoverOwn(IDictionary& resources)
{
    Cover(resources, FindColorsOfResources(resources));
}

void CColorsToPDFA::AddDefaultSpace(IDictionary& resources, std::uint32_t color)
{
    const char* key = color == DeviceColor::RGB ? "DefaultRGB" : "DefaultCMYK";
    IDictionary& spaces = EnsureDictionary(resources, "ColorSpace", false);
    // One that says nothing more helps nobody.
    if (spaces.Get(key) && !FindDeviceColors(spaces.Get(key))) return;
    spaces.Set(key, catalog_.GetOwner().GetObjectStorage().MakeReference(&GetProfileSpace(color)));
    Warn(PDFASubject::DeviceColor);
}

IArray& CColorsToPDFA::GetProfileSpace(std::uint32_t color)
{
    CObjectStorage& storage = catalog_.GetOwner().GetObjectStorage();
    // A reference into the map: what is assigned below stays there for later calls.
    IArray*& space = default_spaces_[color];
    if (!space) {
        const bool is_rgb = color == DeviceColor::RGB;
        const StreamPtr profile = CApp::Instance().OpenMainStorageStream(is_rgb ? u"icm/rgb.icm" : u"icm/cmyk.icm");
        if (!profile) Refuse(PDFASubject::DeviceColor);
        IStreamObject* stream = WriteStreamData(catalog_.GetOwner(), profile);
        stream->Set("N", storage.MakeNumber(is_rgb ? 3 : 4));
        space = storage.MakeArray();
        space->Add(storage.MakeName("ICCBased"));
        space->Add(storage.MakeReference(stream));
    }
    return *space;
}

/// Readers take a profile that they can't use for plain colours of so many components.
void CColorsToPDFA::ConvertProfile(IArray& space)
{
    // A profile that several spaces share is handled once, with the first of them.
    IStreamObject* stream = space.GetStream(1);
    if (!stream || !profiles_.Enter(stream) || IsArchiveProfile(*stream, context_.GetLevel() >> 4, false)) return;
    const std::string data = ReadWholeStream(*stream->GetDecodedData());
    ISmartPtr<Encoders::CColorProfile> profile =
        Encoders::CColorProfile::Create({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()});
    const double components = stream->GetNumber("N", 0);
    // Common programs give greys the profile of a coloured space, and mean those of the device.
    constexpr float usual_grey[] = {0.9505f, 1, 1.089f, 2.2f};
    if (components == 1 && !(profile && profile->GetChannelCount() == 1))
        profile = Encoders::CColorProfile::CreateCalibrated(usual_grey);
    // One that is only too new has colours of its own.
    if (profile && profile->GetChannelCount() == components && !profile->IsSRGB()) {
        const std::string old = profile->WriteVersion2();
        if (old.empty()) Refuse(PDFASubject::Other);
        // Written into the same stream, so that the spaces that refer to it need no change.
        WriteStreamData(catalog_.GetOwner(), CreateMemoryStream(old.data(), old.size()), stream);
        Warn(PDFASubject::Other);
        return;
    }
    // What gets here has no readable profile, one whose channels don't match N, or sRGB. An N of 3
    // with a profile of four channels gets the data of the stored RGB profile, because content
    // gives three numbers for each colour. For other counts there is no profile to put in.
    if (components != 3 && components != 4) Refuse(PDFASubject::Other);
    const IArray& usual = GetProfileSpace(components == 3 ? DeviceColor::RGB : DeviceColor::CMYK);
    WriteStreamData(catalog_.GetOwner(), usual.GetStream(1)->GetDecodedData(), stream);
    Warn(PDFASubject::Other);
}

} // namespace QV::PDF
