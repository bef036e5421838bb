// Pictures in drawings.
#include "pdf/content/images/Images.h"
#include "base/Unicode.h"
#include "codecs/cryptography/Hashes.h"
#include "codecs/images/ImageFiles.h"
#include "import/vector/svg/Importer.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "pdf/content/xoforms/PictureForms.h"
#include "pdf/core/DocProps.h"
#include "platform/Log.h"
#include "platform/documents/DocLoader.h"
#include "platform/web/DataUrl.h"

namespace QV::PDF {

using SVG::Axis;

static IStreamObject& GetStreamOf(IImageObject& object)
{
    return static_cast<IStreamObject&>(QueryInterface<IDocObject>(&object)->GetObject());
}

/// The picture that a step makes; null when it can't.
template<class Make>
static auto TryToMake(Make make) -> decltype(make())
{
    try {
        return make();
    } catch (const CException& error) {
        // Running out of memory says nothing about the picture, so it goes on to the caller. Any
        // other CException becomes null, which lets LoadPixels and LoadPicture try the next way to
        // read the file.
        if (error.GetCode() == Error::OutOfMemory) throw;
        return nullptr;
    }
}

// Asks the document to make an image straight from the file, and if that fails, decodes it to a
// bitmap first. Results are kept by the digest of the bytes, so one picture under two addresses
// becomes one image.
ISmartPtr<IXOImage> CSVGImporter::LoadPixels(const StreamPtr& file)
{
    Encoders::CEncoderSHA hasher(1);
    file->Rewind();
    const auto [known, is_new] =
        document_.GetCache<SDrawingImports>().pictures.try_emplace(Encoders::DigestStream(hasher, *file));
    // A reference into the map, so the assignments below fill the entry itself. It stays null when
    // both ways fail, and the same bytes then get null at once without being decoded again.
    ISmartPtr<IXOImage>& image = known->second;
    if (!is_new) return image;
    budget_.AddPicture(file->GetSize());
    CDocProps& document = document_.GetDocProps();
    image = TryToMake([&] {
        // Hashing has already read the file, and a failed try may stop anywhere in it, so each
        // reader rewinds first.
        file->Rewind();
        return document.CreateImageFromStream(file);
    });
    if (!image)
        image = TryToMake([&] {
            file->Rewind();
            return document.CreateImageFromBitmap(Graphics::DecodeImage(file, nullptr, false, &budget_.pixels),
                                                  ImageFilter::Unknown, 50);
        });
    return image;
}

// Pixels come first; what LoadPixels can't read is tried as a drawing and becomes a form. Each
// failure gives an SPicture with a null object, which DrawImage tests.
CSVGImporter::SPicture CSVGImporter::LoadPicture(const std::string& address, const qv_size& size)
{
    const std::u16string path = FromUtf8(address);
    ILoadProvider* loader = options_.loader;
    const StreamPtr file = IsDataUrl(path) ? OpenDataUrl(path) : loader ? loader->OpenFile(path, u"image/*") : nullptr;
    if (!file) return {};
    if (const ISmartPtr<IXOImage> image = LoadPixels(file)) {
        const double width = image->GetWidth(), height = image->GetHeight();
        // PDF paints an image into the unit square with its top at y = 1, while y runs down in a
        // drawing. For 200 by 100 pixels the matrix takes (0, 1) to (0, 0) and (0, 0) to (0, 100).
        return {&GetStreamOf(*image), {0, 0, width, height}, {width, 0, 0, -height, 0, height}};
    }
    // What this file refers to counts from its own place.
    const SDrawingOptions options{std::int32_t(options_.resolution), size, options_.image_options,
                                  loader ? loader->FindFile(path) : nullptr};
    const ISmartPtr<IXOForm> form = TryToMake([&] { return MakePictureForm(document_.GetDocProps(), file, options); });
    if (!form) return {};
    qv_rect box = form->GetBBox();
    // Painting a form applies its own matrix, so the box has to be taken through it as well.
    box.Transform(form->GetMatrix());
    MakeFormGroup(GetStreamOf(*form));
    // Turns the form over within its own box: with y = 10 and height 30 the last number is 50, so
    // 10 goes to 40 and 40 to 10.
    return {&GetStreamOf(*form), box, {1, 0, 0, -1, 0, 2 * box.y + box.height}};
}

/// A side that isn't given follows from the other one, or from the picture.
static qv_rect FindImagePlace(const XML::Node& element, const SVG::SLengths& lengths, const qv_size& picture)
{
    const std::optional<double> width = lengths.Find(element, u"width", Axis::X),
                                height = lengths.Find(element, u"height", Axis::Y);
    // DrawImage has made sure that both sides are above 0. For a picture of 200 by 100 the ratio
    // is 2: a width of 50 alone gives a height of 25, a height of 50 alone gives a width of 100.
    const double ratio = picture.width / picture.height;
    return {lengths.Get(element, u"x", Axis::X), lengths.Get(element, u"y", Axis::Y),
            width.value_or(height ? *height * ratio : picture.width),
            height.value_or(width ? *width / ratio : picture.height)};
}

void CSVGImporter::DrawImage(XML::Node& element, const SElementContext& context)
{
    const SVG::StylePtr style = tree_.MakeElementStyle(context.style, element);
    const std::string address = SVG::GetHref(element);
    const qv_matrix matrix = SVG::ReadTransformAttribute(element);
    if (!style->IsDisplayed() || !style->IsVisible() || address.empty() || !matrix.IsInvertible()) return;
    const SVG::SLengths lengths = GetLengths(context, *style);
    const qv_size size(lengths.Get(element, u"width", Axis::X), lengths.Get(element, u"height", Axis::Y));
    // The size is part of the key because percentages in a drawing shown as a picture depend on
    // it. Failures are kept too, so each address and size is loaded and logged once.
    const auto [known, is_new] = pictures_.try_emplace({address, size.width, size.height});
    SPicture& picture = known->second;
    if (is_new) {
        picture = LoadPicture(std::string(SVG::TrimBlanks(address)), size);
        if (!picture.object) Log::WriteLine(3, "SVG: picture left out: ", address.substr(0, 100));
    }
    if (!picture.object) {
        // Import refuses a drawing that painted nothing when this is set.
        lacks_pictures_ = true;
        return;
    }
    if (!(picture.box.width > 0 && picture.box.height > 0)) return;
    const qv_rect place = FindImagePlace(element, lengths, picture.box.GetSize());
    if (!(place.width > 0 && place.height > 0)) return;
    const SVG::SAspectRatio ratio =
        SVG::ParsePreserveAspectRatio(SVG::GetAttribute(element, u"preserveAspectRatio").value_or(""));

    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(matrix);
    // The place is known beforehand, so clips and masks that count from the box of the element can
    // use it.
    ApplyClipAndMask({context.surface, context.viewport, context.opacity, style}, *style, place,
                     [&](const SElementContext& inner) {
                         Content::CPDFGraphics& target = inner.GetGraphics();
                         inner.surface.AddBox(place);
                         inner.surface.AddPainted(place);
                         const float opacity = float(inner.opacity * style->GetOpacity());
                         target.SetOpacity(opacity, opacity);
                         // Comes before the next matrix, as the place is in the units of the
                         // element. It cuts off what sticks out when the picture is scaled to
                         // cover its place.
                         if (!style->IsOverflowVisible()) target.Clip(place);
                         // Goes from the object to the box of the picture first, and from there
                         // into the place.
                         target.ConcatTransform(picture.matrix * ViewBoxToMatrix(place, picture.box, ratio));
                         target.DrawXObject(*picture.object);
                     });
    graphics.RestoreState();
}

} // namespace QV::PDF
