// Text fields that show their value as a barcode.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IDictionary;

/// How the barcode of one widget is printed. Setters always write.
class IBarcodeImage : public IRefObject {
public:
    /// 1 PDF417, 2 QR Code, 3 Data Matrix; 0 for others.
    virtual std::int32_t GetSymbology() const = 0;
    /// Dots per inch, in which modules are measured.
    virtual double GetResolution() const = 0;
    virtual void SetResolution(double dots_per_inch) = 0;
    /// Inches. Each time when the widget is drawn it gets its own size.
    virtual double GetWidth() const = 0;
    virtual void SetWidth(double width) = 0;
    virtual double GetHeight() const = 0;
    virtual void SetHeight(double height) = 0;
    /// Of one module, the small square that a barcode consists of. The height counts for PDF417 alone.
    virtual std::uint32_t GetXSymWidth() const = 0;
    virtual void SetXSymWidth(std::uint32_t dots) = 0;
    virtual std::uint32_t GetXSymHeight() const = 0;
    virtual void SetXSymHeight(std::uint32_t dots) = 0;
    /// How much of the symbol may be lost: 0 to 8 for PDF417, 0 to 3 for QR Code.
    virtual std::uint32_t GetECC() const = 0;
    virtual void SetECC(std::uint32_t level) = 0;
    virtual std::optional<std::u16string> GetCaption() const = 0;
    /// Nothing takes it away.
    virtual void SetCaption(std::optional<std::u16string_view> text) = 0;

protected:
    ~IBarcodeImage() = default;
};

/// Null for a widget that is no barcode.
ISmartPtr<IBarcodeImage> GetBarcodeSettings(IDictionary& widget);
/// Gives them the size that the widget has.
void FitBarcodeSettings(IDictionary& widget);
/// New settings, or none for 0. Code 0x4008, and nothing changed, for what is no text field.
void StoreBarcodeSettings(IDictionary& widget, std::int32_t symbology);

} // namespace QV::PDF
