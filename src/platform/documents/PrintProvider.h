// Printing a document, and showing what will be printed.
#pragma once

#include "platform/documents/Document.h"

#include "base/Geometry.h"

#include <string>
#include <string_view>

namespace QV::Graphics {
class IBitmapData;
}

namespace QV {

enum class PageSet : std::uint32_t { All = 0, Odd = 1, Even = 2, Range = 3 };
enum class ScaleMode : std::uint32_t { ActualSize = 0, FitArea = 1, ShrinkToArea = 2, FitPaper = 3, ShrinkToPaper = 4 };

/// All but `Bitmap` print alike: shapes stay shapes, and text stays text.
enum class PrintMode : std::uint32_t { Default = 0, Plain = 1, /** Each sheet is one picture. */ Bitmap = 2, Fine = 3 };

class IPrintProgress {
public:
    /// False cancels the job.
    virtual bool OnSheet(std::uint32_t page, std::uint32_t sheet, std::uint32_t sheet_count) = 0;

protected:
    ~IPrintProgress() = default;
};

/// Lengths are in units of 1/96 inch.
class IPrintProvider : public IRefObject {
public:
    virtual PageSet GetPageSet() const = 0;
    virtual void SetPageSet(PageSet set) = 0;
    virtual std::u16string GetPageRange() const = 0;
    /// Such as "1-3;5". Only for the page set `Range`, else code 0x4008.
    virtual void SetPageRange(std::u16string_view range) = 0;
    virtual bool GetReverseOrder() const = 0;
    virtual void SetReverseOrder(bool reverse) = 0;
    virtual ScaleMode GetScaleMode() const = 0;
    virtual void SetScaleMode(ScaleMode mode) = 0;
    virtual bool GetAutoRotate() const = 0;
    virtual void SetAutoRotate(bool rotate) = 0;
    virtual bool GetCenter() const = 0;
    virtual void SetCenter(bool center) = 0;
    virtual std::uint32_t GetSheetCount() = 0;
    /// Uses up its target: code 0x4008 without one, 0x4007 without sheets. A sheet that fails doesn't keep the others
    /// from being printed; code 0x400A tells of it afterwards.
    virtual void Print(IPrintProgress* progress) = 0;

    virtual PrintMode GetPrintMode() const = 0;
    virtual void SetPrintMode(PrintMode mode) = 0;
    /// Flags for the document's pages, see `DrawPageEx`.
    virtual std::uint32_t GetDrawOptions() const = 0;
    virtual void SetDrawOptions(std::uint32_t options) = 0;
    /// The kinds of annotations that are printed: from the start only the fields of forms.
    virtual std::uint32_t GetRenderFlags() const = 0;
    virtual void SetRenderFlags(std::uint32_t flags) = 0;
    /// Each page gets the paper that suits it best.
    virtual bool GetAutoPaper() const = 0;
    virtual void SetAutoPaper(bool automatic) = 0;

    /// The whole paper with the sheet on it, as large as fits; null for a sheet that isn't there.
    virtual ISmartPtr<Graphics::IBitmapData> RenderSheetBitmap(std::uint32_t sheet, std::uint32_t max_width,
                                                               std::uint32_t max_height) = 0;
    /// For a further job. Codes: 0x4003 for a printer that isn't there.
    virtual void PreparePrint(const SPrintTarget& target) = 0;
    /// For hosts that ask the user themselves: prints PDF pages of this size into the stream. Without one only the
    /// paper is set. Code 0x4007 for paper without size, or without resolution.
    virtual void PrepareTarget(const StreamPtr& output, const qv_size& paper, const qv_rect& printable,
                               std::uint32_t resolution) = 0;
};

} // namespace QV
