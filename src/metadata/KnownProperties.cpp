#include "metadata/KnownProperties.h"

#include "base/Ascii.h"
#include "platform/xml/XmlFunctions.h"

#include <vector>

namespace QV::XMP {

namespace {

struct SNamespace {
    std::u16string_view uri;
    /// "=" stands before what is a Seq, "+" before a Bag, "*" before an Alt; "#" before whole numbers, "@" before
    /// dates.
    std::u16string_view names;
};

constexpr SNamespace Known[] = {
    {u"http://purl.org/dc/elements/1.1/",
     u"+contributor coverage =creator =@date *description format identifier +language +publisher +relation *rights "
     u"source +subject *title +type"},
    {u"http://ns.adobe.com/xap/1.0/", u"+Advisory BaseURL @CreateDate CreatorTool +Identifier Label @MetadataDate "
                                      u"@ModifyDate Nickname Rating *Thumbnails"},
    {u"http://ns.adobe.com/xap/1.0/rights/", u"Certificate Marked +Owner *UsageTerms WebStatement"},
    {u"http://ns.adobe.com/xap/1.0/mm/",
     u"DerivedFrom DocumentID =History InstanceID LastURL ManageTo ManageUI ManagedFrom Manager ManagerVariant "
     u"OriginalDocumentID RenditionClass RenditionOf RenditionParams #SaveID VersionID =Versions"},
    {u"http://ns.adobe.com/xap/1.0/bj/", u"+JobRef"},
    {u"http://ns.adobe.com/xap/1.0/t/pg/", u"^=Colorants ^+Fonts MaxPageSize NPages ^=PlateNames"},
    {u"http://ns.adobe.com/pdf/1.3/", u"Keywords PDFVersion Producer"},
    {u"http://ns.adobe.com/photoshop/1.0/",
     u"AuthorsPosition CaptionWriter Category City Country Credit @DateCreated Headline Instructions Source State "
     u"+SupplementalCategories TransmissionReference #Urgency"},
    {u"http://ns.adobe.com/tiff/1.0/",
     u"Artist =#BitsPerSample #Compression *Copyright @DateTime *ImageDescription #ImageLength #ImageWidth Make Model "
     u"#Orientation #PhotometricInterpretation #PlanarConfiguration =PrimaryChromaticities =ReferenceBlackWhite "
     u"#ResolutionUnit #SamplesPerPixel Software =#TransferFunction =WhitePoint XResolution =YCbCrCoefficients "
     u"#YCbCrPositioning =#YCbCrSubSampling YResolution"},
    {u"http://ns.adobe.com/exif/1.0/",
     u"ApertureValue BrightnessValue CFAPattern #ColorSpace =#ComponentsConfiguration CompressedBitsPerPixel #Contrast "
     u"#CustomRendered @DateTimeDigitized @DateTimeOriginal DeviceSettingDescription DigitalZoomRatio ExifVersion "
     u"ExposureBiasValue ExposureIndex #ExposureMode #ExposureProgram ExposureTime FNumber #FileSource Flash "
     u"FlashEnergy "
     u"FlashpixVersion FocalLength #FocalLengthIn35mmFilm #FocalPlaneResolutionUnit FocalPlaneXResolution "
     u"FocalPlaneYResolution GPSAltitude #GPSAltitudeRef GPSAreaInformation GPSDOP GPSDestBearing GPSDestBearingRef "
     u"GPSDestDistance GPSDestDistanceRef GPSDestLatitude GPSDestLongitude #GPSDifferential GPSImgDirection "
     u"GPSImgDirectionRef GPSLatitude GPSLongitude GPSMapDatum GPSMeasureMode GPSProcessingMethod GPSSatellites "
     u"GPSSpeed "
     u"GPSSpeedRef GPSStatus @GPSTimeStamp GPSTrack GPSTrackRef GPSVersionID #GainControl =#ISOSpeedRatings "
     u"ImageUniqueID "
     u"#LightSource MaxApertureValue #MeteringMode OECF #PixelXDimension #PixelYDimension RelatedSoundFile #Saturation "
     u"#SceneCaptureType #SceneType #SensingMethod #Sharpness ShutterSpeedValue SpatialFrequencyResponse "
     u"SpectralSensitivity =#SubjectArea SubjectDistance #SubjectDistanceRange =#SubjectLocation *UserComment "
     u"#WhiteBalance"},
};

/// The signs before a name; nothing for an unknown name.
std::optional<std::u16string_view> FindKind(std::u16string_view names, std::u16string_view name)
{
    constexpr std::u16string_view signs = u"^=+*#@";
    for (std::size_t place = names.find(name); place != names.npos; place = names.find(name, place + 1)) {
        const std::size_t end = place + name.size();
        std::size_t begin = place;
        while (begin && signs.find(names[begin - 1]) != signs.npos) --begin;
        if ((end == names.size() || names[end] == u' ') && (!begin || names[begin - 1] == u' '))
            return names.substr(begin, place - begin);
    }
    return std::nullopt;
}

bool IsWholeNumber(std::u16string_view text)
{
    if (!text.empty() && (text[0] == u'-' || text[0] == u'+')) text.remove_prefix(1);
    return !text.empty() && std::ranges::all_of(text, Ascii::IsDigit<char16_t>);
}

/// 2024, 2024-05 and so on down to 2024-05-31T08:30:15.5+02:00.
bool IsDate(std::u16string_view text)
{
    constexpr std::u16string_view pattern = u"0000-00-00T00:00:00";
    std::size_t length = 0;
    while (length < std::min(text.size(), pattern.size()) &&
           (pattern[length] == u'0' ? Ascii::IsDigit(text[length]) : text[length] == pattern[length]))
        ++length;
    std::u16string_view rest = text.substr(length);
    const bool has_time = length == 16 || length == pattern.size();
    if (length == pattern.size() && rest.starts_with(u'.')) {
        rest.remove_prefix(1);
        while (!rest.empty() && Ascii::IsDigit(rest[0])) rest.remove_prefix(1);
    }
    if (rest.empty()) return has_time || length == 4 || length == 7 || length == 10;
    const bool has_zone = rest.size() == 6 && (rest[0] == u'+' || rest[0] == u'-') && rest[3] == u':';
    return has_time && (rest == u"Z" || has_zone);
}

bool FitsText(std::u16string_view text, std::u16string_view kind)
{
    if (kind.ends_with(u'#')) return IsWholeNumber(text);
    return !kind.ends_with(u'@') || IsDate(text);
}

bool HasText(const XML::Node& node, std::u16string_view kind)
{
    std::u16string text;
    for (const XML::Node* child = node.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() != XML::NodeType::Element) text += child->GetValue();
    return FitsText(text, kind);
}

bool IsList(std::u16string_view kind)
{
    return !kind.empty() && kind[0] != u'#' && kind[0] != u'@';
}

bool HasKind(const XML::Node& property, std::u16string_view kind)
{
    const XML::Node* list = nullptr;
    for (const XML::Node* child = property.GetFirstChild(); child && !list; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element) list = child;
    const std::u16string_view name = list ? list->GetLocalName() : std::u16string_view();
    const bool is_list = name == u"Seq" || name == u"Bag" || name == u"Alt";
    if (!IsList(kind)) return !is_list && HasText(property, kind);
    if (name != (kind[0] == u'=' ? u"Seq" : kind[0] == u'+' ? u"Bag" : u"Alt")) return false;
    for (const XML::Node* item = list->GetFirstChild(); item; item = item->GetNextSibling())
        if (item->GetType() == XML::NodeType::Element && !HasText(*item, kind)) return false;
    return true;
}

/// Whether a property may stay. `fits` is asked for the kind that its value must have.
template<class Fits>
bool IsAllowed(std::u16string_view uri, std::u16string_view name, std::uint32_t part,
               const DescribedProperties& described, Fits fits)
{
    const auto schema = described.find(uri);
    const bool has_schema = schema != described.end();
    if (has_schema && schema->second.contains(name)) return true;
    const auto* known = std::ranges::find(Known, uri, &SNamespace::uri);
    if (known == std::end(Known)) return !has_schema;
    auto kind = FindKind(known->names, name);
    const bool is_late = kind && kind->starts_with(u'^');
    if (is_late) kind->remove_prefix(1);
    return kind && !(is_late && part == 1) && fits(*kind);
}

} // namespace

void RemoveUnknownProperties(XML::Node& rdf, std::uint32_t part, const DescribedProperties& described)
{
    for (XML::Node* holder = rdf.GetFirstChild(); holder; holder = holder->GetNextSibling()) {
        std::vector<XML::Node*> wrong;
        for (XML::Node* property = holder->GetFirstChild(); property; property = property->GetNextSibling()) {
            if (property->GetType() != XML::NodeType::Element) continue;
            const std::u16string_view uri = property->LookupNamespace(property->GetPrefix().value_or(u""));
            const auto fits = [&](std::u16string_view kind) { return HasKind(*property, kind); };
            if (!IsAllowed(uri, property->GetLocalName(), part, described, fits)) wrong.push_back(property);
        }
        for (XML::Node* property : wrong) holder->RemoveChild(*property);

        std::vector<std::u16string> wrong_names;
        for (const XML::Attribute* property = holder->GetFirstAttribute(); property;
             property = property->GetNextAttribute()) {
            if (!property->GetPrefix() || property->GetPrefix() == u"xmlns") continue;
            const std::u16string_view uri = holder->LookupNamespace(*property->GetPrefix());
            const auto fits = [&](std::u16string_view kind) {
                return !IsList(kind) && FitsText(property->GetValue(), kind);
            };
            if (!IsAllowed(uri, property->GetLocalName(), part, described, fits))
                wrong_names.emplace_back(property->GetName());
        }
        for (const std::u16string& name : wrong_names) holder->RemoveAttribute(name);
    }
}

} // namespace QV::XMP
