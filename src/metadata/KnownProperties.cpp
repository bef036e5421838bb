/*
 * Takes out of an XMP packet, in place, the properties that one part of the standard or the
 * packet's own description refuses. KeepKnownProperties walks the children of the RDF node, first
 * their child elements and then their attributes, and IsAllowed decides by the packet's
 * descriptions and then by the table Known. FindKind turns a name into signs, and HasKind or
 * FitsText holds the value against them. Values are simplified before that test; languages and
 * parameter names are written after it, on what stays. What fails is noted during a walk and
 * removed after it.
 */
#include "metadata/KnownProperties.h"

#include "base/Ascii.h"
#include "metadata/Properties.h"
#include "platform/xml/XmlFunctions.h"

#include <vector>

namespace QV::XMP {

namespace {

struct SKnownProperties {
    std::u16string_view uri;
    /// "=" stands before what is a Seq, "+" before a Bag, "*" before an Alt; "#" before whole numbers, "%" before
    /// others,
    /// "@" before dates, "!" before "True" or "False", "&" before structures.
    std::u16string_view names;
};

// The signs before a name have a fixed order: "^" first, which IsAllowed refuses for part 1 and
// otherwise takes off, then the sign of a list, which IsList reads at the front, then the kind of
// a value, which FitsText reads at the back. So "=#BitsPerSample" is a Seq of whole numbers. A
// name without signs takes any text. A space parts the names, also where two literals meet;
// without it, both names there would be unknown.
constexpr SKnownProperties Known[] = {
    {u"http://purl.org/dc/elements/1.1/",
     u"+contributor coverage =creator =@date *description format identifier +language +publisher +relation *rights "
     u"source +subject *title +type"},
    {u"http://ns.adobe.com/xap/1.0/", u"+Advisory BaseURL @CreateDate CreatorTool +Identifier Label @MetadataDate "
                                      u"@ModifyDate Nickname Rating *Thumbnails"},
    {u"http://ns.adobe.com/xap/1.0/rights/", u"Certificate Marked +Owner *UsageTerms WebStatement"},
    {u"http://ns.adobe.com/xap/1.0/mm/",
     u"&DerivedFrom DocumentID =History InstanceID LastURL ManageTo ManageUI &ManagedFrom Manager ManagerVariant "
     u"OriginalDocumentID RenditionClass &RenditionOf RenditionParams #SaveID VersionID =Versions"},
    {u"http://ns.adobe.com/xap/1.0/bj/", u"+JobRef"},
    {u"http://ns.adobe.com/xap/1.0/t/pg/", u"^=Colorants ^+Fonts &MaxPageSize NPages ^=PlateNames"},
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
     u"ApertureValue BrightnessValue &CFAPattern #ColorSpace =#ComponentsConfiguration CompressedBitsPerPixel "
     u"#Contrast "
     u"#CustomRendered @DateTimeDigitized @DateTimeOriginal &DeviceSettingDescription DigitalZoomRatio ExifVersion "
     u"ExposureBiasValue ExposureIndex #ExposureMode #ExposureProgram ExposureTime FNumber #FileSource &Flash "
     u"FlashEnergy "
     u"FlashpixVersion FocalLength #FocalLengthIn35mmFilm #FocalPlaneResolutionUnit FocalPlaneXResolution "
     u"FocalPlaneYResolution GPSAltitude #GPSAltitudeRef GPSAreaInformation GPSDOP GPSDestBearing GPSDestBearingRef "
     u"GPSDestDistance GPSDestDistanceRef GPSDestLatitude GPSDestLongitude #GPSDifferential GPSImgDirection "
     u"GPSImgDirectionRef GPSLatitude GPSLongitude GPSMapDatum GPSMeasureMode GPSProcessingMethod GPSSatellites "
     u"GPSSpeed "
     u"GPSSpeedRef GPSStatus @GPSTimeStamp GPSTrack GPSTrackRef GPSVersionID #GainControl =#ISOSpeedRatings "
     u"ImageUniqueID "
     u"#LightSource MaxApertureValue #MeteringMode &OECF #PixelXDimension #PixelYDimension RelatedSoundFile "
     u"#Saturation "
     u"#SceneCaptureType #SceneType #SensingMethod #Sharpness ShutterSpeedValue &SpatialFrequencyResponse "
     u"SpectralSensitivity =#SubjectArea SubjectDistance #SubjectDistanceRange =#SubjectLocation *UserComment "
     u"#WhiteBalance"},
    {u"http://ns.adobe.com/exif/1.0/aux/", u"Lens SerialNumber"},
    {u"http://ns.adobe.com/camera-raw-settings/1.0/",
     u"!AutoBrightness !AutoContrast !AutoExposure !AutoShadows #BlueHue #BlueSaturation #Brightness CameraProfile "
     u"#ChromaticAberrationB #ChromaticAberrationR #ColorNoiseReduction #Contrast %CropAngle %CropBottom %CropHeight "
     u"%CropLeft %CropRight %CropTop #CropUnits %CropWidth %Exposure #GreenHue #GreenSaturation !HasCrop !HasSettings "
     u"#LuminanceSmoothing RawFileName #RedHue #RedSaturation #Saturation #ShadowTint #Shadows #Sharpness #Temperature "
     u"#Tint =ToneCurve ToneCurveName Version #VignetteAmount #VignetteMidpoint WhiteBalance"},
    {u"http://ns.adobe.com/xmp/1.0/DynamicMedia/",
     u"absPeakAudioFilePath album altTapeName &altTimecode artist audioChannelType audioCompressor @audioModDate "
     u"#audioSampleRate audioSampleType &beatSpliceParams composer +contributedMedia copyright &duration engineer "
     u"fileDataRate genre instrument &introTime key logComment !loop =markers @metadataModDate %numberOfBeats &outCue "
     u"&projectRef pullDown relativePeakAudioFilePath &relativeTimestamp @releaseDate &resampleParams scaleType scene "
     u"@shotDate shotLocation shotName speakerPlacement &startTimecode stretchMode tapeName %tempo &timeScaleParams "
     u"timeSignature #trackNumber +tracks videoAlphaMode &videoAlphaPremultipleColor !videoAlphaUnityIsTransparent "
     u"videoColorSpace videoCompressor videoFieldOrder videoFrameRate &videoFrameSize @videoModDate "
     u"videoPixelAspectRatio videoPixelDepth"},
};

/// The signs before a name; nothing for an unknown name.
std::optional<std::u16string_view> FindKind(std::u16string_view names, std::u16string_view name)
{
    constexpr std::u16string_view signs = u"^=+*#@%!&";
    // A hit may lie inside a longer name, so the search goes on until one stands alone. "Hue" is
    // found in "#BlueHue", but the character before it is "e", neither a sign nor a space, so that
    // hit doesn't count.
    for (std::size_t place = names.find(name); place != names.npos; place = names.find(name, place + 1)) {
        const std::size_t end = place + name.size();
        std::size_t begin = place;
        while (begin && signs.find(names[begin - 1]) != signs.npos) --begin;
        // For "creator" in the first entry, begin steps back over "=", which is the answer. For
        // "format" there is no sign, and the answer is an empty view: a known name with plain
        // text, unlike nullopt.
        if ((end == names.size() || names[end] == u' ') && (!begin || names[begin - 1] == u' '))
            return names.substr(begin, place - begin);
    }
    return std::nullopt;
}

bool IsWholeNumber(std::u16string_view text)
{
    if (!text.empty() && (text[0] == u'-' || text[0] == u'+')) text.remove_prefix(1);
    // A sign alone is refused, since all_of would say yes where no digit is left.
    return !text.empty() && std::ranges::all_of(text, Ascii::IsDigit<char16_t>);
}

/// 2024, 2024-05 and so on down to 2024-05-31T08:30:15.5+02:00.
bool IsDate(std::u16string_view text)
{
    constexpr std::u16string_view pattern = u"0000-00-00T00:00:00";
    std::size_t length = 0;
    // Counts how far the text follows the pattern, with any digit for a 0. It may end at 4 (year),
    // 7 (month), 10 (day), 16 (minutes) or 19 (seconds). An hour alone, 13, is refused.
    while (length < std::min(text.size(), pattern.size()) &&
           (pattern[length] == u'0' ? Ascii::IsDigit(text[length]) : text[length] == pattern[length]))
        ++length;
    std::u16string_view rest = text.substr(length);
    const bool has_time = length == 16 || length == pattern.size();
    // Of "2024-05-31T08:30:15.5+02:00", 19 characters match, ".5" is taken off here, and "+02:00"
    // is left as the zone. A zone needs a time, so "2024-05-31Z" fails.
    if (length == pattern.size() && rest.starts_with(u'.')) {
        rest.remove_prefix(1);
        while (!rest.empty() && Ascii::IsDigit(rest[0])) rest.remove_prefix(1);
    }
    if (rest.empty()) return has_time || length == 4 || length == 7 || length == 10;
    const bool has_zone = rest.size() == 6 && (rest[0] == u'+' || rest[0] == u'-') && rest[3] == u':';
    return has_time && (rest == u"Z" || has_zone);
}

/// With a point in it, or without.
bool IsNumber(std::u16string_view text)
{
    const std::size_t point = text.find(u'.');
    const bool has_fraction = point != text.npos;
    // Without a point, substr gets npos and gives the whole text. Digits must stand before the
    // point but needn't follow it: "-0.5" and "12." pass, ".5" doesn't.
    return IsWholeNumber(text.substr(0, point)) &&
           (!has_fraction || std::ranges::all_of(text.substr(point + 1), Ascii::IsDigit<char16_t>));
}

bool FitsText(std::u16string_view text, std::u16string_view kind)
{
    // The last sign decides, so a list's kind such as "=#" can be passed on unchanged for its
    // items. A "=" alone falls to the default and takes any text, so whoever has a plain value
    // must ask IsList first.
    switch (kind.empty() ? u' ' : kind.back()) {
    case u'#': return IsWholeNumber(text);
    case u'%': return IsNumber(text);
    case u'@': return IsDate(text);
    case u'!': return text == u"True" || text == u"False";
    case u'&': return false;
    default: return true;
    }
}

bool HasText(const XML::Node& node, std::u16string_view kind)
{
    // The text may be in several pieces, so they are joined before the test. Child elements add
    // nothing to it.
    std::u16string text;
    for (const XML::Node* child = node.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() != XML::NodeType::Element) text += child->GetValue();
    return FitsText(text, kind);
}

bool IsList(std::u16string_view kind)
{
    return kind.starts_with(u'=') || kind.starts_with(u'+') || kind.starts_with(u'*');
}

bool HasKind(const XML::Node& property, std::u16string_view kind)
{
    const XML::Node* list = nullptr;
    for (const XML::Node* child = property.GetFirstChild(); child; child = child->GetNextSibling()) {
        if (child->GetType() != XML::NodeType::Element) continue;
        // A second child element is wrong for all but a structure, whose fields may be several
        // elements. There, list ends up as the last of them.
        if (list && kind != u"&") return false;
        list = child;
    }
    const std::u16string_view name = list ? list->GetLocalName() : std::u16string_view();
    const bool is_list = name == u"Seq" || name == u"Bag" || name == u"Alt";
    // The fields of structures are elements or attributes.
    if (kind == u"&") return !is_list && (list || property.GetFirstAttribute());
    if (!IsList(kind)) return !is_list && HasText(property, kind);
    // Without a child element, name is empty and matches none of the three, so list isn't null
    // after this line.
    if (name != (kind[0] == u'=' ? u"Seq" : kind[0] == u'+' ? u"Bag" : u"Alt")) return false;
    // An empty list passes. For "=#", the items "8", "8", "8" pass, while one "x" among them
    // refuses the whole property.
    for (const XML::Node* item = list->GetFirstChild(); item; item = item->GetNextSibling())
        if (item->GetType() == XML::NodeType::Element && !HasText(*item, kind)) return false;
    return true;
}

/// Texts to choose from are told apart by their languages.
void NameLanguages(XML::Node& property)
{
    XML::Node* texts = property.GetFirstChild();
    if (!XML::NodeMatches(texts, u"Alt", Namespace::RDF) || property.GetLocalName() == u"Thumbnails") return;
    // Of two bare items that follow each other directly, the first gets x-default and the second
    // x-other. A language that is there stays.
    for (XML::Node* item = texts->GetFirstChild(); item; item = item->GetNextSibling())
        if (item->GetType() == XML::NodeType::Element && !item->FindAttribute(u"xml:lang"))
            item->SetAttribute(u"xml:lang", item->GetPreviousSibling() ? u"x-other" : u"x-default");
}

/// Calls `action` for an element and all below it.
template<class Action>
void ForEachElement(XML::Node& top, Action action)
{
    std::vector<XML::Node*> pending{&top};
    while (!pending.empty()) {
        XML::Node& element = *pending.back();
        pending.pop_back();
        // The action comes before the children are read, as it may replace them: SimplifyValue
        // clears all below its element, and pointers gathered earlier would be left to nodes that
        // are gone. An action may change its own element and what is below, but not the siblings
        // still pending.
        action(element);
        for (XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling())
            if (child->GetType() == XML::NodeType::Element) pending.push_back(child);
    }
}

/// A text may stand one level further in, where there is room for remarks. Some readers don't look for it there.
void SimplifyValue(XML::Node& element)
{
    // Takes null for a parent and answers with null, so that two steps can be chained. A parent
    // with a second child, such as a remark, gives null too, and the value then stays as it is.
    const auto get_only_child = [](const XML::Node* parent, std::u16string_view name) {
        const XML::Node* child = parent && parent->GetChildCount() == 1 ? parent->GetFirstChild() : nullptr;
        return XML::NodeMatches(child, name, Namespace::RDF) ? child : nullptr;
    };
    const XML::Node* value = get_only_child(get_only_child(&element, u"Description"), u"value");
    if (!value || value->GetChildCount() != 1 || value->GetFirstChild()->GetType() != XML::NodeType::Text) return;
    // A copy, because the node that holds the text is among those cleared next.
    const std::u16string text(value->GetFirstChild()->GetValue());
    element.ClearChildren();
    element.AppendText(text);
}

/// Some programs write "params" for what they did to a file, which archives call "parameters".
void NameParameters(XML::Node& element)
{
    constexpr std::u16string_view uri = u"http://ns.adobe.com/xap/1.0/sType/ResourceEvent#", old_name = u"params";
    // Keeps the prefix as written: "stEvt:params" becomes "stEvt:parameters". It takes the prefix
    // without asking, so callers make sure that there is one.
    const auto make_name = [](const auto& named) { return std::u16string(*named.GetPrefix()) + u":parameters"; };
    if (element.HasPrefix() && element.MatchesName(uri, old_name)) element.SetName(make_name(element));
    // The field may be an attribute of the element instead. One without a prefix is passed over,
    // as XML gives it no namespace.
    const XML::Attribute* attribute = element.GetFirstAttribute();
    while (attribute && (attribute->GetLocalName() != old_name || !attribute->GetPrefix() ||
                         element.LookupNamespace(*attribute->GetPrefix()) != uri))
        attribute = attribute->GetNextAttribute();
    if (!attribute) return;
    const std::u16string written(attribute->GetName()), value(attribute->GetValue());
    element.SetAttribute(make_name(*attribute), value);
    element.RemoveAttribute(written);
}

/// Whether a property may stay. `fits` is asked for the kind that its value must have.
template<class Fits>
bool IsAllowed(std::u16string_view uri, std::u16string_view name, std::uint32_t part,
               const DescribedProperties& described, Fits fits)
{
    // What the packet describes itself passes first, without a look at its value.
    const auto schema = described.find(uri);
    const bool has_schema = schema != described.end();
    if (has_schema && schema->second.contains(name)) return true;
    const auto* known = std::ranges::find(Known, uri, &SKnownProperties::uri);
    // A namespace outside the table passes if the packet doesn't describe it either. If it does,
    // the name is missing from that description, and the property goes.
    if (known == std::end(Known)) return !has_schema;
    auto kind = FindKind(known->names, name);
    // The first part of the standard knows this one as a text, not as a list.
    if (kind && part == 1 && name == u"SupplementalCategories") kind = u"";
    // For Fonts, kind is "^+". With "^" taken off, "+" is left, which HasKind can read.
    const bool is_late = kind && kind->starts_with(u'^');
    if (is_late) kind->remove_prefix(1);
    return kind && !(is_late && part == 1) && fits(*kind);
}

} // namespace

void KeepKnownProperties(XML::Node& rdf, std::uint32_t part, const DescribedProperties& described)
{
    std::set<std::pair<std::u16string, std::u16string>> seen;
    // The order of these tests matters: emplace is last, so a refused copy doesn't stand in the
    // way of a good one. With Orientation as "x" and then as "1", the second stays. Of two good
    // copies in the packet, the first one met stays, be it element or attribute.
    const auto is_good = [&](std::u16string_view uri, std::u16string_view name, const auto& fits) {
        // Each property is there once, and the frame isn't one.
        return !uri.empty() && uri != Namespace::RDF && IsAllowed(uri, name, part, described, fits) &&
               seen.emplace(uri, name).second;
    };
    for (XML::Node* holder = rdf.GetFirstChild(); holder; holder = holder->GetNextSibling()) {
        std::vector<XML::Node*> wrong;
        for (XML::Node* property = holder->GetFirstChild(); property; property = property->GetNextSibling()) {
            if (property->GetType() != XML::NodeType::Element) continue;
            // Has to come before the test: a number inside rdf:Description and rdf:value isn't
            // text of the property itself, and HasKind would refuse it.
            ForEachElement(*property, SimplifyValue);
            const std::u16string_view uri = property->LookupNamespace(property->GetPrefix().value_or(u""));
            const auto fits = [&](std::u16string_view kind) { return HasKind(*property, kind); };
            if (!is_good(uri, property->GetLocalName(), fits)) {
                wrong.push_back(property);
                continue;
            }
            NameLanguages(*property);
            if (property->GetLocalName() == u"History") ForEachElement(*property, NameParameters);
        }
        for (XML::Node* property : wrong) holder->RemoveChild(*property);

        std::vector<std::u16string> wrong_names;
        for (const XML::Attribute* property = holder->GetFirstAttribute(); property;
             property = property->GetNextAttribute()) {
            // An attribute without a prefix is treated as if it had "xml", so it is passed over
            // like xml:lang and the xmlns declarations.
            const std::u16string_view prefix = property->GetPrefix().value_or(u"xml");
            const std::u16string_view uri = holder->LookupNamespace(prefix);
            if (prefix.starts_with(u"xml") || uri == Namespace::RDF) continue;
            const auto fits = [&](std::u16string_view kind) {
                // An attribute can't hold items, so list kinds are refused before FitsText, which
                // would take any text for "=".
                return !IsList(kind) && FitsText(property->GetValue(), kind);
            };
            if (!is_good(uri, property->GetLocalName(), fits)) wrong_names.emplace_back(property->GetName());
        }
        for (const std::u16string& name : wrong_names) holder->RemoveAttribute(name);
    }
}

} // namespace QV::XMP
