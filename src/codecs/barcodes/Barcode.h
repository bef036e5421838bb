// Barcodes of two dimensions, drawn and read. A host gets one from `IAppFactory::CreateBarcode`.
#pragma once

#include "platform/graphics/BitmapData.h"

#include <string>
#include <string_view>

namespace QV::Barcode {

enum class Symbology : std::uint32_t { PDF417 = 1, QRCode = 2, DataMatrix = 3 };

/// How the small squares of a symbol, its modules, fill the picture.
enum class ScaleMode : std::uint32_t {
    /// Taller or wider ones where the symbology allows that, else as `KeepAspect`.
    Fill = 1,
    KeepAspect = 2,
    /// Each has the size that was set.
    FixedModules = 3
};

/// Sizes are in pixels. Whether they fit is seen in `IBarcode::Encode`.
class IEncodeOptions : public IRefObject {
public:
    virtual std::uint32_t GetWidth() const = 0;
    virtual void SetWidth(std::uint32_t width) = 0;
    virtual std::uint32_t GetHeight() const = 0;
    virtual void SetHeight(std::uint32_t height) = 0;
    /// Only for `FixedModules`, as the next one.
    virtual std::uint32_t GetModuleWidth() const = 0;
    virtual void SetModuleWidth(std::uint32_t width) = 0;
    virtual std::uint32_t GetModuleHeight() const = 0;
    virtual void SetModuleHeight(std::uint32_t height) = 0;
    virtual ScaleMode GetScaleMode() const = 0;
    virtual void SetScaleMode(ScaleMode mode) = 0;

protected:
    ~IEncodeOptions() = default;
};

class IEncodePDF417 : public IEncodeOptions {
public:
    /// 1 the usual one, 2 truncated, 3 for health care, 4 the small one, 5 that for health care. Others count as 1.
    virtual std::uint32_t GetVariant() const = 0;
    virtual void SetVariant(std::uint32_t variant) = 0;
    /// 0 to 8; -1 for what suits the text.
    virtual std::int32_t GetECLevel() const = 0;
    virtual void SetECLevel(std::int32_t level) = 0;
    /// 0 for what suits the text; more than 22 count as 22.
    virtual std::uint32_t GetColumns() const = 0;
    virtual void SetColumns(std::uint32_t columns) = 0;

protected:
    ~IEncodePDF417() = default;
};

/// Has a level or a size: setting one forgets the other.
class IEncodeQRcode : public IEncodeOptions {
public:
    /// 2 for health care; others are the usual one.
    virtual std::uint32_t GetVariant() const = 0;
    virtual void SetVariant(std::uint32_t variant) = 0;
    /// 1 to 4, for 7, 15, 25 and 30 % that may be lost; 0 for what suits the text.
    virtual std::uint32_t GetECLevel() const = 0;
    virtual void SetECLevel(std::uint32_t level) = 0;
    /// The most modules across; less than 21 for what suits the text.
    virtual std::uint32_t GetSize() const = 0;
    virtual void SetSize(std::uint32_t size) = 0;

protected:
    ~IEncodeQRcode() = default;
};

class IEncodeDataMatrix : public IEncodeOptions {
public:
    /// A number from 1 for 10 × 10 modules to 24 for 144 × 144, from 25 on for oblong ones; 0 for what suits the text.
    virtual std::uint32_t GetSize() const = 0;
    virtual void SetSize(std::uint32_t size) = 0;
    virtual bool GetSquareOnly() const = 0;
    virtual void SetSquareOnly(bool on) = 0;

protected:
    ~IEncodeDataMatrix() = default;
};

class IBarcode : public IRefObject {
public:
    virtual Symbology GetSymbology() const = 0;
    /// The same object each time; ask it with `QueryInterface` for what the symbology adds.
    virtual ISmartPtr<IEncodeOptions> GetEncoder() = 0;
    /// Black on white, in the middle of the picture, without a margin of its own. Codes: 0x4007 for an empty text,
    /// 0x4008 for one that the symbol can't hold, and for a symbol that the picture can't.
    virtual ISmartPtr<Graphics::IBitmapDataEx> Encode(std::u16string_view text) = 0;
    /// The text of a symbol of this kind somewhere in the picture; nothing when none is found.
    virtual std::optional<std::u16string> Decode(Graphics::IBitmapData& picture) = 0;

protected:
    ~IBarcode() = default;
};

/// Code 0x4007 for an unknown symbology.
ISmartPtr<IBarcode> CreateBarcode(Symbology symbology);

} // namespace QV::Barcode
