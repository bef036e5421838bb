// The one picture class of the system: rows in a stream, which may be in memory or in a temporary file.
#pragma once

#include "base/SharedRefCounter.h"
#include "platform/graphics/BitmapData.h"

#include <array>

namespace QV::Graphics {

/// A stream for new pixels. It goes to a temporary file when it outgrows what a picture may keep in memory.
ISmartPtr<ISmartStream> CreatePixelStream(std::uint64_t size = 0);

/// Gives the row buffer of a picture back when a loop over its rows ends, however it ends.
class CBitmapRows {
public:
    explicit CBitmapRows(IBitmapData& bitmap) : bitmap_(bitmap) {}
    ~CBitmapRows() { bitmap_.GetRow(IBitmapData::ReleaseRow); }
    CBitmapRows(const CBitmapRows&) = delete;
    CBitmapRows& operator=(const CBitmapRows&) = delete;

private:
    IBitmapData& bitmap_;
};

class CStreamBitmap final : public CSharedRefCounter<IBitmapDataEx>, public IPaletteData {
public:
    /// Over rows that may still have to be written. Nothing is checked here: rows that are missing fail when they are
    /// asked for.
    CStreamBitmap(StreamPtr rows, std::uint32_t width, std::uint32_t height, PixelFormat format,
                  std::int32_t rendering_intent = 2, double resolution = 72);
    ~CStreamBitmap() override;

    /// With room for its pixels, which have no defined value yet.
    static ISmartPtr<CStreamBitmap> Create(std::uint32_t width, std::uint32_t height, PixelFormat format);
    /// A picture of the same size without any of this one's attributes; with room for its pixels.
    ISmartPtr<CStreamBitmap> CreateBlank(PixelFormat format) const;
    /// Everything but the attached object. Without the pixels the new picture's stream is empty.
    ISmartPtr<CStreamBitmap> Clone(bool with_pixels) const;

    std::uint32_t GetKind() const override;

    std::uint32_t GetWidth() const override { return width_; }
    std::uint32_t GetHeight() const override { return height_; }
    PixelFormat GetPixelFormat() const override { return format_; }
    double GetResolution() const override { return resolution_; }
    void SetResolution(double dots_per_inch) override;
    IPaletteData& GetPaletteInterface() override { return *this; }
    std::uint8_t* GetPixelBuffer() override;
    std::uint8_t* GetRow(std::uint32_t row) override;
    bool CommitRow(std::uint32_t row) override;

    ISmartPtr<IBitmapData> ConvertTo(PixelFormat format) override;
    ISmartPtr<IBitmapData> CopyRectF(double x, double y, double width, double height) override;
    ISmartPtr<IBitmapData> Rotate(std::int32_t degrees) override;
    ISmartPtr<IBitmapData> Scale(double factor, std::int32_t filter) override;
    void SaveToStream(const StreamPtr& target, ImageContainer container, std::uint32_t quality) override;

    std::uint32_t GetBitsPerComponent() const override { return GetBitsPerChannel(format_); }
    std::int32_t GetRenderingIntent() const override { return rendering_intent_; }
    void SetResolutionFrom(double dots_per_inch) override { resolution_ = dots_per_inch; }
    StreamPtr& GetStream() override
    {
        changes_unseen_ = true;
        return rows_;
    }
    PaletteArrays GetPaletteArrays() override { return NoteChange(), PaletteArrays{palette_, alternative_palette_}; }
    void SetPaletteKind(PixelFormat kind) override { palette_kind_ = kind, NoteChange(); }
    bool IsMaskInverted() const override { return mask_inverted_; }
    void SetMaskInverted(bool inverted) override { mask_inverted_ = inverted, NoteChange(); }
    void SetColorKey(std::uint32_t key) override { color_key_ = key, NoteChange(); }
    std::optional<std::uint32_t> GetColorKey() const override { return color_key_; }
    void SetColorKeyRanges(std::span<const std::uint8_t> ranges) override;
    const std::vector<std::uint8_t>& GetColorKeyRanges() const override { return color_key_ranges_; }
    ISmartPtr<IRefObject> GetAttachment() const override { return attachment_; }
    void SetAttachment(ISmartPtr<IRefObject> attachment) override { attachment_ = std::move(attachment); }
    void SetColorConverter(ISmartPtr<IRGBHelper> converter) override
    {
        color_converter_ = std::move(converter);
        NoteChange();
    }
    std::uint64_t GetPixelsNumber() override;

    void ReadBGRA(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                  std::span<std::uint8_t> out, IBitmapDataEx* mask) override;
    void ReadGrey(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                  std::span<std::uint8_t> out, std::uint32_t step) override;
    void ReadTinted(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                    std::span<std::uint8_t> out, Tint tint) override;
    ISmartPtr<IBitmapDataEx> ConvertFromRGBA(PixelFormat format, bool inverted, bool grey) override;
    ISmartPtr<IBitmapDataEx> CopyRect(std::uint32_t x, std::uint32_t y, std::uint32_t width,
                                      std::uint32_t height) override;
    ISmartPtr<IBitmapDataEx> ApplyAlphaMask(IBitmapDataEx& mask) override;
    ISmartPtr<IBitmapDataEx> ComposeWithMask(IBitmapDataEx& mask, std::int32_t filter) override;

    std::uint32_t GetPaletteCount() const override;
    PixelFormat GetPaletteKind() const override { return palette_kind_; }
    const std::uint8_t* GetPaletteData() const override;
    void SetPalette(PixelFormat kind, std::uint32_t count, const std::uint8_t* entries) override;

    const IStream& GetRows() const { return *rows_; }

    // For what makes new pictures of this one. It stands outside of the class; see `Bitmap*.cpp`.
    /// The same samples, called by another format.
    ISmartPtr<CStreamBitmap> CloneAs(PixelFormat format) const;
    /// All that says how samples are meant.
    void CopyAttributes(CStreamBitmap& target) const;
    /// Code 0x4007 for one that doesn't lie inside.
    void CheckRectangle(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height) const;
    /// As `ReadBGRA`, but what the colour key hides, too.
    void ReadHidden(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                    std::span<std::uint8_t> out)
    {
        ReadRectangle(x, y, width, height, out, nullptr, false);
    }
    /// What each sample of a grey picture is, before `IsMaskInverted`.
    using GreyTable = std::array<std::uint8_t, 256>;
    /// Pixels as numbers: alpha, red, green, blue from the highest byte.
    using ColorTable = std::array<std::uint32_t, 256>;
    /// Code 0x4008 when the stream is too short for them.
    void RequireAllRows() const;
    GreyTable GetGreyTable() const;
    ColorTable GetColorTable();
    IRGBHelper& GetColorConverter();

private:
    void NoteChange();
    const std::vector<std::uint8_t>& GetEffectivePalette() const
    {
        return alternative_palette_.empty() ? palette_ : alternative_palette_;
    }
    /// Where a row starts and how long it is; throws for rows that can't exist.
    std::uint32_t LocateRow(std::uint32_t row, std::uint64_t& start) const;
    void ReadPixels(const std::uint8_t* row, std::uint32_t x, std::uint32_t count, std::uint8_t* out,
                    const ColorTable& table);
    void ReadRectangle(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                       std::span<std::uint8_t> out, IBitmapDataEx* mask, bool with_key);

    ISmartPtr<IRGBHelper> color_converter_;
    StreamPtr rows_;
    std::uint32_t width_;
    std::uint32_t height_;
    PixelFormat format_;
    PixelFormat palette_kind_ = 0;
    std::vector<std::uint8_t> palette_;
    std::vector<std::uint8_t> alternative_palette_;
    std::vector<std::uint8_t> row_buffer_;
    bool mask_inverted_ = false;
    std::optional<std::uint32_t> color_key_;
    std::vector<std::uint8_t> color_key_ranges_;
    std::int32_t rendering_intent_;
    double resolution_;
    ISmartPtr<IRefObject> attachment_;
    /// 0 until somebody asks.
    std::uint64_t pixels_number_ = 0;
    bool changes_unseen_ = false;
};

} // namespace QV::Graphics
