#include "pdf/content/AnnotInfo.h"

#include "pdf/core/ValueConversions.h"

namespace QV::PDF {

CAnnotInfo::CAnnotInfo(IDictionary& annotation) : annotation_(annotation), type_(GetAnnotTypeBit(annotation)), flags_(0)
{
    if (const INumeric* flags = annotation.GetNumeric("F")) flags_ = flags->GetInteger();
}

qv_rect CAnnotInfo::GetRect(const qv_rect& page_box) const
{
    const qv_rect rect = ArrayToRect(annotation_.GetArray("Rect"));
    IDictionary* print =
        annotation_.GetNameValue("Subtype") == "Watermark" ? annotation_.GetDictionary("FixedPrint") : nullptr;
    if (!print) return rect;
    qv_rect size(0, 0, rect.width, rect.height);
    size.Transform(ArrayToMatrix(print->GetArray("Matrix")));
    return {page_box.x + print->GetNumber("H", 0) * page_box.width,
            page_box.y + print->GetNumber("V", 0) * page_box.height, size.width, size.height};
}

bool CAnnotInfo::IsViewable(bool ignore_toggle) const
{
    if (HasFlag(AnnotFlag::Hidden) || (HasFlag(AnnotFlag::Invisible) && !type_)) return false;
    const bool is_toggled = !ignore_toggle && HasFlag(AnnotFlag::ToggleNoView);
    return HasFlag(AnnotFlag::NoView) == is_toggled;
}

bool CAnnotInfo::IsPrintable() const
{
    const bool is_on_paper = type_ != AnnotationType::Popup && type_ != AnnotationType::Reply;
    return is_on_paper && !HasFlag(AnnotFlag::Hidden) && HasFlag(AnnotFlag::Print);
}

IStreamObject* CAnnotInfo::GetAppearanceStream(AppearanceKind kind) const
{
    IDictionary* appearances = annotation_.GetDictionary("AP");
    if (!appearances) return nullptr;
    IObject* appearance = kind == AppearanceKind::Down       ? appearances->Get("D")
                          : kind == AppearanceKind::Rollover ? appearances->Get("R")
                                                             : nullptr;
    if (!appearance) appearance = appearances->Get("N");
    if (IDictionary* states = As<IDictionary>(appearance)) return states->GetStream(annotation_.GetNameValue("AS"));
    return As<IStreamObject>(appearance);
}

// The form's box, seen through its own matrix, fills the rectangle.
qv_matrix CAnnotInfo::GetAppearanceMatrix(IStreamObject& appearance, const qv_rect& rect,
                                          std::int32_t page_rotation) const
{
    qv_rect box = ArrayToRect(appearance.GetArray("BBox"));
    box.Transform(ArrayToMatrix(appearance.GetArray("Matrix")));
    qv_matrix matrix = qv_matrix::Translation(-box.x, -box.y);
    if (box.width != 0 && box.height != 0) matrix.Scale(rect.width / box.width, rect.height / box.height, true);
    matrix.Translate(rect.x, rect.y, true);
    if (HasFlag(AnnotFlag::NoRotate) && page_rotation) matrix.RotateAt(rect.GetTopLeft(), page_rotation, true);
    return matrix;
}

} // namespace QV::PDF
