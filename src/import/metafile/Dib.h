// The pictures in records: a header with its colours, and the pixels apart from it.
#pragma once

#include "base/Guards.h"
#include "import/metafile/GDIObjects.h"

#include <optional>

namespace QV::GDI {

struct SDib {
    CRecordData info, bits;
    /// What the colour table has: colours, numbers in the palette, or nothing, and pixels are such numbers.
    enum Usage : std::uint32_t { Colors = 0, PaletteNumbers = 1, PalettePixels = 2 };
    std::uint32_t usage = Colors;

    bool IsEmpty() const { return info.IsEmpty(); }
};
/// Where a record has place and size of both parts, one after the other. Code 0x4005 for what lies outside.
SDib ReadDib(const CRecordData& record, std::uint64_t offset, std::uint32_t usage);

struct SDibPicture {
    ISmartPtr<Graphics::IBitmapDataEx> bitmap;
    /// Of the whole picture, as it says; fewer rows may be there.
    std::int64_t height = 0;
    /// How many rows are missing below the bitmap.
    std::int64_t bottom = 0;
    bool is_top_down = false;

    explicit operator bool() const { return bool(bitmap); }
};

/// A band of a picture: its rows begin with this one in the order of memory.
struct SScanLines {
    std::uint32_t first = 0;
    std::uint32_t count = 0;
};

/// Indexed, RGB24, or RGBA32 with the colours as they are, no longer multiplied by alpha. Empty for what can't be read.
/// Each pixel as large as any may be.
void TakePixels(COutputBudget& budget, std::uint64_t width, std::uint64_t height);

/// `palette` is that of the state, and may be null. `pixels` pays for the picture.
SDibPicture DecodeDib(const SDib& dib, const PalettePtr& palette, bool has_alpha, COutputBudget& pixels,
                      const std::optional<SScanLines>& band = std::nullopt);

/// For pictures of one bit: the stencil that paints where the pixels have this value.
ISmartPtr<Graphics::IBitmapDataEx> MakeStencil(Graphics::IBitmapDataEx& bitmap, std::uint32_t painted);
/// The colour of a pixel value.
ColorRef GetPaletteColor(Graphics::IBitmapDataEx& bitmap, std::uint32_t index);

} // namespace QV::GDI
