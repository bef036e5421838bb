// Printing a document, and showing what will be printed.
#pragma once

#include "base/RefObject.h"

#include <string>
#include <string_view>

namespace QV {

enum class PageSet : std::uint32_t { All = 0, Odd = 1, Even = 2, Range = 3 };
enum class ScaleMode : std::uint32_t { ActualSize = 0, FitArea = 1, ShrinkToArea = 2, FitPaper = 3, ShrinkToPaper = 4 };

class IPrintProgress {
public:
    /// False cancels the job.
    virtual bool OnSheet(std::uint32_t page, std::uint32_t sheet, std::uint32_t sheet_count) = 0;

protected:
    ~IPrintProgress() = default;
};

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
    virtual void Print(IPrintProgress* progress) = 0;
};

} // namespace QV
