#include "metadata/KnownProperties.h"

#include "platform/xml/XmlFunctions.h"

#include <vector>

namespace QV::XMP {

namespace {

struct SNamespace {
    std::u16string_view uri;
    /// "=" stands before what is a Seq, "+" before a Bag, "*" before an Alt.
    std::u16string_view names;
};

constexpr SNamespace Known[] = {
    {u"http://purl.org/dc/elements/1.1/",
     u"+contributor coverage =creator =date *description format identifier +language +publisher +relation *rights "
     u"source +subject *title +type"},
    {u"http://ns.adobe.com/xap/1.0/", u"+Advisory BaseURL CreateDate CreatorTool +Identifier Label MetadataDate "
                                      u"ModifyDate Nickname Rating *Thumbnails"},
    {u"http://ns.adobe.com/xap/1.0/rights/", u"Certificate Marked +Owner *UsageTerms WebStatement"},
    {u"http://ns.adobe.com/xap/1.0/mm/",
     u"DerivedFrom DocumentID =History InstanceID LastURL ManageTo ManageUI ManagedFrom Manager ManagerVariant "
     u"OriginalDocumentID RenditionClass RenditionOf RenditionParams SaveID VersionID =Versions"},
    {u"http://ns.adobe.com/xap/1.0/bj/", u"+JobRef"},
    {u"http://ns.adobe.com/xap/1.0/t/pg/", u"MaxPageSize NPages"},
    {u"http://ns.adobe.com/pdf/1.3/", u"Keywords PDFVersion Producer"},
    {u"http://ns.adobe.com/photoshop/1.0/",
     u"AuthorsPosition CaptionWriter Category City Country Credit DateCreated Headline Instructions Source State "
     u"+SupplementalCategories TransmissionReference Urgency"},
    {u"http://ns.adobe.com/tiff/1.0/",
     u"Artist =BitsPerSample Compression *Copyright DateTime *ImageDescription ImageLength ImageWidth Make Model "
     u"Orientation PhotometricInterpretation PlanarConfiguration =PrimaryChromaticities =ReferenceBlackWhite "
     u"ResolutionUnit SamplesPerPixel Software =TransferFunction =WhitePoint XResolution =YCbCrCoefficients "
     u"YCbCrPositioning =YCbCrSubSampling YResolution"},
    {u"http://ns.adobe.com/exif/1.0/",
     u"ApertureValue BrightnessValue CFAPattern ColorSpace =ComponentsConfiguration CompressedBitsPerPixel Contrast "
     u"CustomRendered DateTimeDigitized DateTimeOriginal DeviceSettingDescription DigitalZoomRatio ExifVersion "
     u"ExposureBiasValue ExposureIndex ExposureMode ExposureProgram ExposureTime FNumber FileSource Flash FlashEnergy "
     u"FlashpixVersion FocalLength FocalLengthIn35mmFilm FocalPlaneResolutionUnit FocalPlaneXResolution "
     u"FocalPlaneYResolution GPSAltitude GPSAltitudeRef GPSAreaInformation GPSDOP GPSDestBearing GPSDestBearingRef "
     u"GPSDestDistance GPSDestDistanceRef GPSDestLatitude GPSDestLongitude GPSDifferential GPSImgDirection "
     u"GPSImgDirectionRef GPSLatitude GPSLongitude GPSMapDatum GPSMeasureMode GPSProcessingMethod GPSSatellites "
     u"GPSSpeed "
     u"GPSSpeedRef GPSStatus GPSTimeStamp GPSTrack GPSTrackRef GPSVersionID GainControl =ISOSpeedRatings ImageUniqueID "
     u"LightSource MaxApertureValue MeteringMode OECF PixelXDimension PixelYDimension RelatedSoundFile Saturation "
     u"SceneCaptureType SceneType SensingMethod Sharpness ShutterSpeedValue SpatialFrequencyResponse "
     u"SpectralSensitivity =SubjectArea SubjectDistance SubjectDistanceRange =SubjectLocation *UserComment "
     u"WhiteBalance"},
};

/// The sign before a name, a blank for a plain one; nothing for an unknown name.
char16_t FindKind(std::u16string_view names, std::u16string_view name)
{
    for (std::size_t place = names.find(name); place != names.npos; place = names.find(name, place + 1)) {
        const std::size_t end = place + name.size();
        if (end < names.size() && names[end] != u' ') continue;
        const char16_t before = place ? names[place - 1] : u' ';
        if (before == u' ' || before == u'=' || before == u'+' || before == u'*') return before;
    }
    return 0;
}

bool HasKind(const XML::Node& property, char16_t kind)
{
    for (const XML::Node* child = property.GetFirstChild(); child; child = child->GetNextSibling()) {
        if (child->GetType() != XML::NodeType::Element) continue;
        const std::u16string_view name = child->GetLocalName();
        const bool is_list = name == u"Seq" || name == u"Bag" || name == u"Alt";
        return kind == u' ' ? !is_list : name == (kind == u'=' ? u"Seq" : kind == u'+' ? u"Bag" : u"Alt");
    }
    return kind == u' ';
}

} // namespace

void RemoveUnknownProperties(XML::Node& rdf, const std::function<bool(std::u16string_view uri)>& is_described)
{
    for (XML::Node* holder = rdf.GetFirstChild(); holder; holder = holder->GetNextSibling()) {
        std::vector<XML::Node*> wrong;
        for (XML::Node* property = holder->GetFirstChild(); property; property = property->GetNextSibling()) {
            if (property->GetType() != XML::NodeType::Element) continue;
            const std::u16string_view uri = property->LookupNamespace(property->GetPrefix().value_or(u""));
            const auto* known = std::ranges::find(Known, uri, &SNamespace::uri);
            if (known == std::end(Known) || is_described(uri)) continue;
            const char16_t kind = FindKind(known->names, property->GetLocalName());
            if (!kind || !HasKind(*property, kind)) wrong.push_back(property);
        }
        for (XML::Node* property : wrong) holder->RemoveChild(*property);
    }
}

} // namespace QV::XMP
