/*
 * Keeps the barcode settings of a text field in the widget's "PMD" dictionary and draws the
 * field's value with them. The wrapper class reads and writes that dictionary directly, while free
 * functions create, remove or resize the settings. For drawing, the box and the settings are
 * turned into encoder options in dots, and the resulting bitmap becomes an image centred in the
 * widget. When there is no bitmap, a cross takes its place.
 */
#include "base/Numbers.h"
#include "codecs/barcodes/Barcode.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/forms/BarcodeSettings.h"
#include "pdf/forms/FieldAppearance.h"

namespace QV::PDF {

namespace {

using Barcode::Symbology;

// The numbers are cast to `Barcode::Symbology` when drawing, so they must keep the values of that
// enumeration.
constexpr SChoiceName<std::int32_t> Symbologies[] = {{"PDF417", 1}, {"QRCode", 2}, {"DataMatrix", 3}};
constexpr CChoiceEntry<std::int32_t> SymbologyName{"Symbology", Symbologies, 0};
// Without an entry 300 dots per inch apply, which makes a dot 72 / 300 = 0.24 points.
constexpr CNumberEntry Resolution{"Resolution", 300}, Width{"Width"}, Height{"Height"};
constexpr CIntegerEntry<std::uint32_t> ModuleWidth{"XSymWidth"}, ModuleHeight{"XSymHeight"}, Level{"ECC"};
constexpr CTextEntry Caption{"Caption"};

// Has no fields of its own: each getter reads the dictionary anew, so changes made there directly
// show up at once.
class CBarcodeImage final : public CDocObjectT<IBarcodeImage> {
public:
    explicit CBarcodeImage(IDictionary* settings) : CDocObjectT(settings) {}

    std::int32_t GetSymbology() const override { return SymbologyName.Get(&GetObject()); }
    double GetResolution() const override { return Resolution.Get(&GetObject()); }
    void SetResolution(double dots_per_inch) override { Resolution.Write(GetObject(), dots_per_inch); }
    double GetWidth() const override { return Width.Get(&GetObject()); }
    void SetWidth(double width) override { Width.Write(GetObject(), width); }
    double GetHeight() const override { return Height.Get(&GetObject()); }
    void SetHeight(double height) override { Height.Write(GetObject(), height); }
    std::uint32_t GetXSymWidth() const override { return ModuleWidth.Get(&GetObject()); }
    void SetXSymWidth(std::uint32_t dots) override { ModuleWidth.Write(GetObject(), dots); }
    std::uint32_t GetXSymHeight() const override { return ModuleHeight.Get(&GetObject()); }
    void SetXSymHeight(std::uint32_t dots) override { ModuleHeight.Write(GetObject(), dots); }
    std::uint32_t GetECC() const override { return Level.Get(&GetObject()); }
    void SetECC(std::uint32_t level) override { Level.Write(GetObject(), level); }
    std::optional<std::u16string> GetCaption() const override { return Caption.Get(&GetObject()); }
    void SetCaption(std::optional<std::u16string_view> text) override { Caption.Write(GetObject(), text); }
};

/// Null when the field has no value, or one that the barcode can't hold, or not at this size.
ISmartPtr<Graphics::IBitmapDataEx> DrawBarcode(const IBarcodeImage& settings, const qv_rect& box,
                                               std::u16string_view value)
{
    using namespace Barcode;
    const std::int32_t symbology = settings.GetSymbology();
    if (symbology == 0 || value.empty()) return nullptr;
    const ISmartPtr<IBarcode> barcode = CreateBarcode(Symbology(symbology));
    const ISmartPtr<IEncodeOptions> encoder = barcode->GetEncoder();
    IEncodeOptions& options = *encoder;
    // The box is in points, 72 to the inch: at 300 dots per inch, a width of 144 points becomes
    // 600 dots.
    const double dots = settings.GetResolution() / 72;
    options.SetWidth(ClampTo<std::uint32_t>(box.width * dots));
    options.SetHeight(ClampTo<std::uint32_t>(box.height * dots));
    options.SetModuleWidth(settings.GetXSymWidth());
    // Modules are square, so the width serves for both sides. The PDF417 branch below replaces
    // this height and therefore has to come later.
    options.SetModuleHeight(settings.GetXSymWidth());
    options.SetScaleMode(ScaleMode::FixedModules);
    // The encoder's interface decides which options apply. Data Matrix matches neither branch and
    // keeps square modules of fixed size; its "ECC" is not read. For QR Code a level of 5 is cut
    // to 3 and passed on as 4.
    if (auto* pdf417 = QueryInterface<IEncodePDF417>(&options)) {
        pdf417->SetECLevel(ClampTo<std::int32_t>(double(settings.GetECC())));
        pdf417->SetModuleHeight(settings.GetXSymHeight());
        pdf417->SetScaleMode(ScaleMode::Fill);
    } else if (auto* qr_code = QueryInterface<IEncodeQRcode>(&options)) {
        // Files count the levels from 0.
        qr_code->SetECLevel(std::min(settings.GetECC(), 3U) + 1);
    }
    try {
        return barcode->Encode(value);
    } catch (const CException& error) {
        // Just this code means that the value or the size doesn't suit the barcode, which the
        // caller shows as a cross. Other errors go on to the caller, as do those from setting the
        // options, which happens outside the `try`.
        if (error.GetCode() != Error::InvalidUse) throw;
        return nullptr;
    }
}

} // namespace

ISmartPtr<IBarcodeImage> GetBarcodeSettings(IDictionary& widget)
{
    return GetWrapper<IBarcodeImage, CBarcodeImage>(GetOwn<IDictionary>(widget, "PMD"));
}

void FitBarcodeSettings(IDictionary& widget)
{
    IDictionary* settings = GetOwn<IDictionary>(widget, "PMD");
    const qv_rect rect = ArrayToRect(widget.GetArray("Rect"));
    // An empty rectangle leaves the stored size alone instead of setting it to zero.
    if (!settings || rect.IsEmpty()) return;
    // Points to inches: a widget of 144 by 72 points gets 2 by 1.
    Width.Set(*settings, rect.width / 72);
    Height.Set(*settings, rect.height / 72);
}

void StoreBarcodeSettings(IDictionary& widget, std::int32_t symbology)
{
    if (symbology == 0) {
        // Comes before the check of the field type, so settings can be removed from a widget of
        // any type.
        widget.Remove("PMD");
        return;
    }
    // Checked before anything is created or set, so that a refusal leaves the widget as it was.
    if (GetFieldType(widget) != FieldType::Text) ThrowError(Error::InvalidUse);
    CObjectStorage& storage = widget.GetFactory();
    IDictionary* settings = storage.MakeDictionary();
    settings->Set("Type", storage.MakeName("PaperMetaData"));
    // Starting values: one inch each way, which `FitBarcodeSettings` replaces with the real size,
    // and modules of one dot.
    for (const std::string_view key : {"Version", "Width", "Height", "XSymWidth", "XSymHeight"})
        settings->Set(key, storage.MakeNumber(1));
    // An unknown number still makes a dictionary, but without "Symbology". It then reads back as
    // 0, and drawing yields the cross.
    const bool is_known = symbology >= 1 && symbology <= 3;
    if (is_known) SymbologyName.Write(*settings, symbology);
    if (is_known && Symbology(symbology) != Symbology::DataMatrix) settings->Set("ECC", storage.MakeNumber(0));
    NoteOwnPart(*settings);
    widget.Set("PMD", storage.MakeReference(settings));
}

/// A red cross stands for what can't be shown, so that nobody prints a form without its barcode unseen.
void CFieldAppearance::DrawBarcode(CAppearanceBuilder& builder, const IBarcodeImage& settings) const
{
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    // The namespace is needed, since the member of the same name hides the free function. A field
    // without text passes an empty value, for which there is no picture.
    const auto picture = PDF::DrawBarcode(settings, box_, ReadFieldText(field_).value_or(u""));
    if (!picture) {
        graphics.SetLineWidth(2);
        builder.SetColors({}, {ColorKind::RGB, {1, 0, 0}});
        // The first line runs from the lower left corner to the upper right, the second from the
        // upper left to the lower right.
        for (const bool rises : {true, false}) {
            const qv_point end(box_.width, rises ? box_.height : 0);
            graphics.MoveTo({0, rises ? 0 : box_.height});
            graphics.LineTo({&end, 1});
        }
        builder.PaintPath();
        return;
    }
    // The way back from dots to points: 600 dots at 300 per inch are 144 points. The bitmap's own
    // size counts, as it may differ from the one asked for.
    const double points = 72 / settings.GetResolution();
    const double width = picture->GetWidth() * points, height = picture->GetHeight() * points;
    const ISmartPtr<IXOImage> image =
        widget_.GetOwner().GetDocProps().CreateImageFromBitmap(picture, ImageFilter::Flate, 50);
    graphics.SaveState();
    // An image fills the unit square, so the matrix scales it to its size and moves it to the
    // middle: 144 points in a box of 200 start at 28. The saved state keeps this matrix from what
    // is drawn later.
    graphics.ConcatTransform({width, 0, 0, height, (box_.width - width) / 2, (box_.height - height) / 2});
    graphics.DrawXObject(*As<IStreamObject>(&QueryInterface<IDocObject>(image.Get())->GetObject()));
    graphics.RestoreState();
}

} // namespace QV::PDF
