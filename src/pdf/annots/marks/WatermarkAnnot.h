// Watermarks.
#pragma once

#include "pdf/annots/Annot.h"
#include "pdf/annots/marks/Marks.h"

namespace QV::PDF {

/// Shows only what the file has for it.
class CWatermark final : public CAnnot<IWatermark> {
public:
    explicit CWatermark(IDictionary* dictionary) : CAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Watermark; }

    bool HasFixedPrint() const override { return GetPrint(); }
    void SetFixedPrint(bool fixed) override;
    double GetHorizontalOffset() const override { return GetOffset("H"); }
    void SetHorizontalOffset(double offset) override { SetOffset("H", offset); }
    double GetVerticalOffset() const override { return GetOffset("V"); }
    void SetVerticalOffset(double offset) override { SetOffset("V", offset); }
    qv_matrix GetMatrix() const override;
    void SetMatrix(const qv_matrix& matrix) override;

private:
    IDictionary* GetPrint() const { return GetObject().GetDictionary("FixedPrint"); }
    IDictionary& MakePrint()
    {
        IDictionary* own = GetOwn<IDictionary>(GetObject(), "FixedPrint");
        return own ? *own : EnsureDictionary(GetObject(), "FixedPrint", false, "FixedPrint");
    }
    double GetOffset(std::string_view key) const;
    void SetOffset(std::string_view key, double offset);
};

} // namespace QV::PDF
