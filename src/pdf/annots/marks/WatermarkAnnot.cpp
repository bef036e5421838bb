#include "pdf/annots/marks/WatermarkAnnot.h"

#include "pdf/content/annotations/AnnotPages.h"

namespace QV::PDF {

void CWatermark::SetFixedPrint(bool fixed)
{
    if (fixed)
        MakePrint();
    else
        GetObject().Remove("FixedPrint");
}

double CWatermark::GetOffset(std::string_view key) const
{
    return std::clamp(CNumberEntry(key).Get(GetPrint()), 0.0, 1.0);
}

void CWatermark::SetOffset(std::string_view key, double offset)
{
    if (!std::isfinite(offset)) ThrowError(Error::InvalidParam);
    offset = std::clamp(offset, 0.0, 1.0);
    const double step = offset - GetOffset(key);
    // Programs that don't know about paper show it at its rectangle.
    if (std::optional<qv_rect> rect = GetRect(); rect && GetPrint() && step != 0) {
        const qv_rect page = GetAnnotationPageBox(GetObject());
        if (key == "H")
            rect->x += step * page.width;
        else
            rect->y += step * page.height;
        SetRect(*rect);
    }
    CNumberEntry(key).Set(MakePrint(), offset);
}

qv_matrix CWatermark::GetMatrix() const
{
    const IDictionary* print = GetPrint();
    return ArrayToMatrix(print ? print->GetArray("Matrix") : nullptr);
}

void CWatermark::SetMatrix(const qv_matrix& matrix)
{
    if (matrix != GetMatrix()) MakePrint().Set("Matrix", MatrixToArray(GetFactory(), matrix));
}

} // namespace QV::PDF
