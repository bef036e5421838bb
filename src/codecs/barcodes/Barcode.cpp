/*
 * Draws two-dimensional barcodes into one-bit pictures and reads them back from pictures. An
 * encoder object stores what the host wishes; `Encode` turns it into settings, lets the barcodes
 * module lay out the symbol as a grid of dark and light modules, and scales that grid into the
 * middle of a white picture. The setters take whatever they get, so sizes that don't fit come to
 * light when a text is encoded. `Decode` goes the other way: it copies the picture in grey into a
 * white frame and hands that to the module.
 */
#include "codecs/barcodes/Barcode.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "codecs/barcodes/Limits.h"
#include "codecs/images/StreamBitmap.h"
#include "platform/App.h"
#include "system/BarcodesModule.h"
#include "system/Module.h"

#include <algorithm>
#include <cstring>

namespace QV::Barcode {

namespace {

// Serves for the picture's size and for the pixels that one module takes.
struct SSize {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};

/// What the barcode asks its encoder.
class IEncoder {
public:
    // Translates the stored options into the module's terms; called anew for each `Encode`, so
    // later changes by the host count.
    virtual SSymbolSettings GetSettings() const = 0;
    /// Modules may be taller than wide.
    virtual bool AllowsStretch() const { return false; }

protected:
    // Not virtual, and protected so that nobody deletes an encoder through this side: its life
    // hangs on the reference count that comes with `I`.
    ~IEncoder() = default;
};

// The options that all symbologies share. Width and height start at 0, and `Encode` refuses that
// with `InvalidUse` until the host has set both; the same holds for the module size under
// `FixedModules`.
template<class I>
class CEncoder : public CRefCounter<I>, public IEncoder {
public:
    std::uint32_t GetWidth() const final { return size_.width; }
    void SetWidth(std::uint32_t width) final { size_.width = width; }
    std::uint32_t GetHeight() const final { return size_.height; }
    void SetHeight(std::uint32_t height) final { size_.height = height; }
    std::uint32_t GetModuleWidth() const final { return module_.width; }
    void SetModuleWidth(std::uint32_t width) final { module_.width = width; }
    std::uint32_t GetModuleHeight() const final { return module_.height; }
    void SetModuleHeight(std::uint32_t height) final { module_.height = height; }
    ScaleMode GetScaleMode() const final { return mode_; }
    void SetScaleMode(ScaleMode mode) final { mode_ = mode; }

private:
    SSize size_;
    SSize module_;
    ScaleMode mode_ = ScaleMode::Fill;
};

class CEncodePDF417 final : public CEncoder<IEncodePDF417> {
public:
    std::uint32_t GetVariant() const override { return variant_; }
    void SetVariant(std::uint32_t variant) override { variant_ = variant; }
    std::int32_t GetECLevel() const override { return level_; }
    void SetECLevel(std::int32_t level) override { level_ = level; }
    std::uint32_t GetColumns() const override { return columns_; }
    void SetColumns(std::uint32_t columns) override { columns_ = columns; }

    SSymbolSettings GetSettings() const override
    {
        constexpr int symbologies[] = {55, 56, 106, 84, 108};
        // Variant 5 takes the last entry; 0, 6 and above fall back to the first instead of reading
        // outside the table.
        const bool is_known = variant_ >= 1 && variant_ <= std::size(symbologies);
        // Limited while still unsigned: a huge number of columns becomes 22, where a cast before
        // that could make it negative.
        return {symbologies[is_known ? variant_ - 1 : 0], level_, int(std::min(columns_, 22U))};
    }
    bool AllowsStretch() const override { return true; }

private:
    std::uint32_t variant_ = 1;
    std::int32_t level_ = -1;
    std::uint32_t columns_ = 0;
};

class CEncodeQRcode final : public CEncoder<IEncodeQRcode> {
public:
    std::uint32_t GetVariant() const override { return variant_; }
    void SetVariant(std::uint32_t variant) override { variant_ = variant; }
    std::uint32_t GetECLevel() const override { return level_; }
    // Both setters clear the other value, so level and size are never both set.
    void SetECLevel(std::uint32_t level) override { level_ = level, size_ = 0; }
    std::uint32_t GetSize() const override { return size_; }
    void SetSize(std::uint32_t size) override { size_ = size, level_ = 0; }

    SSymbolSettings GetSettings() const override
    {
        // Each version has four modules more across than the one before.
        const int version = size_ < 21 ? 0 : int(std::min((size_ - 21) / 4 + 1, 40U));
        // Rounds down, so that the symbol gets no wider than asked: 21 to 24 give version 1, 25
        // gives 2, and 177 or more gives 40. Below 21 it is 0, which leaves the choice open.
        return {variant_ == 2 ? 104 : 58, int(level_), version};
    }

private:
    std::uint32_t variant_ = 1;
    std::uint32_t level_ = 0;
    std::uint32_t size_ = 0;
};

class CEncodeDataMatrix final : public CEncoder<IEncodeDataMatrix> {
public:
    std::uint32_t GetSize() const override { return size_; }
    void SetSize(std::uint32_t size) override { size_ = size; }
    bool GetSquareOnly() const override { return is_square_; }
    void SetSquareOnly(bool on) override { is_square_ = on; }

    // The size goes through unchecked; one that the module doesn't accept shows as a missing
    // result in `Encode`.
    SSymbolSettings GetSettings() const override { return {71, 1, int(size_), is_square_ ? 100 : 0}; }

private:
    std::uint32_t size_ = 0;
    bool is_square_ = false;
};

// Asked for on encoding and decoding alone, so a barcode can be created and set up without the
// module.
const BarcodesModule& GetModule()
{
    const auto* module = OS::OpenModule<BarcodesModule>();
    if (!module) ThrowError(Error::NotImplemented);
    return *module;
}

/// Pixels for each module. Code 0x4008 when there is less than one.
SSize GetModuleSize(const IEncodeOptions& options, const SModules& modules, bool can_stretch)
{
    // Whole pixels only: a picture 100 wide has 4 for each of 21 modules, and the 16 left over
    // become margin.
    const SSize largest{options.GetWidth() / modules.columns, options.GetHeight() / modules.rows};
    const std::uint32_t side = std::min(largest.width, largest.height);
    SSize size;
    // A mode outside the enumeration matches no case and leaves 0 × 0, which the check below
    // refuses.
    switch (options.GetScaleMode()) {
    case ScaleMode::Fill: size = can_stretch ? largest : SSize{side, side}; break;
    case ScaleMode::KeepAspect: size = {side, side}; break;
    case ScaleMode::FixedModules: size = {options.GetModuleWidth(), options.GetModuleHeight()}; break;
    }
    // Can fail for `FixedModules` alone, as the other modes never go beyond `largest`. `Draw` and
    // `DrawRow` rely on it: their subtractions for the margins would wrap around otherwise.
    const bool fits = size.width <= largest.width && size.height <= largest.height;
    if (!fits || !size.width || !size.height) ThrowError(Error::InvalidUse);
    return size;
}

/// One byte for eight pixels, the left one in the highest bit; 0 is black.
std::vector<std::uint8_t> DrawRow(const SModules& modules, std::uint32_t row, std::uint32_t width, std::uint32_t scale)
{
    std::vector<std::uint8_t> pixels((std::size_t(width) + 7) / 8, 0xFF);
    // Half of what is left over: (100 - 21 * 4) / 2 = 8. An odd pixel goes to the right side.
    std::uint32_t x = (width - modules.columns * scale) / 2;
    for (std::uint32_t column = 0; column < modules.columns; ++column) {
        const bool is_dark = modules.dark[std::size_t(row) * modules.columns + column];
        // `x` runs on from module to module and is not reset. The row starts out white, so dark
        // pixels just clear their bit: `x` = 10 means byte 1 and mask 0x20.
        for (const std::uint32_t end = x + scale; x < end; ++x)
            if (is_dark) pixels[x / 8] &= std::uint8_t(~(0x80 >> x % 8));
    }
    return pixels;
}

ISmartPtr<Graphics::IBitmapDataEx> Draw(const SModules& modules, const IEncodeOptions& options, bool can_stretch)
{
    const std::uint32_t width = options.GetWidth(), height = options.GetHeight();
    // Stands before the picture is made, so that an excessive size costs no memory.
    if (MultiplySizes(width, height) > Limits::Pixels) ThrowError(Error::InvalidUse);
    const SSize scale = GetModuleSize(options, modules, can_stretch);
    const ISmartPtr<Graphics::CStreamBitmap> picture =
        Graphics::CStreamBitmap::Create(width, height, Graphics::PixelGrey1);
    const Graphics::CBitmapRows rows(*picture);
    const std::uint32_t top = (height - modules.rows * scale.height) / 2;
    const std::vector<std::uint8_t> white((std::size_t(width) + 7) / 8, 0xFF);
    std::vector<std::uint8_t> drawn;
    for (std::uint32_t y = 0; y < height; ++y) {
        // The first test must come first: above the symbol `y - top` would wrap around.
        const bool is_drawn = y >= top && (y - top) / scale.height < modules.rows;
        // A row of modules is drawn on its first line and reused for the rest: with `top` 8 and a
        // height of 4, at 8, 12, 16 and so on. The first line of the symbol always draws, so
        // `drawn` is never copied while empty.
        if (is_drawn && (y - top) % scale.height == 0)
            drawn = DrawRow(modules, (y - top) / scale.height, width, scale.width);
        std::memcpy(picture->GetRow(y), (is_drawn ? drawn : white).data(), white.size());
        picture->CommitRow(y);
    }
    return picture;
}

class CBarcode final : public CRefCounter<IBarcode> {
public:
    explicit CBarcode(Symbology symbology) : symbology_(symbology)
    {
        switch (symbology) {
        case Symbology::PDF417: encoder_ = MakeRef<CEncodePDF417>(); break;
        case Symbology::QRCode: encoder_ = MakeRef<CEncodeQRcode>(); break;
        case Symbology::DataMatrix: encoder_ = MakeRef<CEncodeDataMatrix>(); break;
        // The one place where a host's number is checked, as `CreateBarcode` casts it unseen.
        default: ThrowError(Error::InvalidParam);
        }
    }

    Symbology GetSymbology() const override { return symbology_; }
    ISmartPtr<IEncodeOptions> GetEncoder() override { return encoder_; }
    ISmartPtr<Graphics::IBitmapDataEx> Encode(std::u16string_view text) override
    {
        if (text.empty()) ThrowError(Error::InvalidParam);
        // The host sees the options, this class the settings behind them; both are sides of the
        // same object.
        const auto* encoder = QueryInterface<IEncoder>(encoder_.Get());
        const std::optional<SModules> modules = GetModule().encode(encoder->GetSettings(), ToUtf8(text));
        if (!modules) ThrowError(Error::InvalidUse);
        return Draw(*modules, *encoder_, encoder->AllowsStretch());
    }
    std::optional<std::u16string> Decode(Graphics::IBitmapData& picture) override;

private:
    Symbology symbology_;
    ISmartPtr<IEncodeOptions> encoder_;
};

// A symbol that fills its picture is found only with white around it.
std::optional<std::u16string> CBarcode::Decode(Graphics::IBitmapData& picture)
{
    constexpr std::uint32_t frame = 4;
    const ISmartPtr<Graphics::IBitmapData> grey = picture.ConvertTo(Graphics::PixelGrey8);
    // In 64 bits, so that the frame can't make a large width overflow.
    const std::uint64_t width = std::uint64_t(grey->GetWidth()) + 2 * frame;
    const std::uint64_t height = std::uint64_t(grey->GetHeight()) + 2 * frame;
    if (MultiplySizes(width, height) > Limits::Pixels) ThrowError(Error::InvalidUse);
    std::vector<std::uint8_t> pixels(width * height, 0xFF);
    const Graphics::CBitmapRows rows(*grey);
    // Leaves the frame white: for a picture 100 wide, `width` is 108 and the first row starts at
    // byte 4 * 108 + 4 = 436.
    for (std::uint32_t y = 0; y < grey->GetHeight(); ++y)
        std::memcpy(pixels.data() + (y + frame) * width + frame, grey->GetRow(y), grey->GetWidth());
    // The enumeration's numbers go to the module as they are, so they can't be changed on this
    // side alone.
    const auto text =
        GetModule().decode(std::uint32_t(symbology_), pixels.data(), std::uint32_t(width), std::uint32_t(height));
    return text ? std::optional(FromUtf8(*text)) : std::nullopt;
}

} // namespace

ISmartPtr<IBarcode> CreateBarcode(Symbology symbology)
{
    return MakeRef<CBarcode>(symbology);
}

} // namespace QV::Barcode

namespace QV {

// Any number may come in; the constructor of `CBarcode` throws `InvalidParam` for those it doesn't
// know.
ISmartPtr<Barcode::IBarcode> CAppFactory::CreateBarcode(std::uint32_t kind)
{
    return Barcode::CreateBarcode(Barcode::Symbology(kind));
}

} // namespace QV
