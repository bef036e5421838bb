// The appearances that annotations bring along, drawn over the page.
#include "graphics/pages/PageRenderer.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;

bool CPageRenderer::IsShown(const CAnnotInfo& annotation) const
{
    const bool prints = options_.Has(PDFRenderFlag::Printing);
    if (options_.Has(PDFRenderFlag::LeaveToTools) && annotation.GetDictionary().GetFlags() & ObjectFlag::DrawnByTool)
        return false;
    if ((prints || options_.Has(PDFRenderFlag::PrintableOnly)) && !annotation.IsPrintable()) return false;
    if (!prints && !annotation.IsViewable(true)) return false;
    return annotation.GetType() != AnnotationType::Popup && annotation.IsLayerVisible();
}

qv_matrix CPageRenderer::GetAnnotationMatrix(const CAnnotInfo& annotation, IStreamObject& appearance,
                                             const qv_rect& rect) const
{
    const qv_matrix matrix = annotation.GetAppearanceMatrix(appearance, rect, page_rotation_);
    const bool stops_growing = annotation.HasFlag(AnnotFlag::NoZoom) && options_.resolution > 0;
    if (!stops_growing || options_.Has(PDFRenderFlag::Printing)) return matrix;
    const double zoom = painter_.GetMatrix().GetMaxScale() * 72 / options_.resolution;
    return zoom > 1 ? matrix * qv_matrix::ScalingAt(rect.GetTopLeft(), 1 / zoom, 1 / zoom) : matrix;
}

bool CPageRenderer::NeedsGroup(IDictionary& annotation)
{
    const CAnnotInfo info(annotation);
    IStreamObject* form = info.GetAppearanceStream();
    // Where the file has none, highlights are drawn so that they blend.
    return form ? painter_.BlendsIn(*form) : info.IsHighlight();
}

void CPageRenderer::StartAnnotation(IDictionary& annotation, const qv_rect& page_box, std::int32_t page_rotation)
{
    page_box_ = page_box;
    page_rotation_ = page_rotation;
    annotations_ = {&annotation};
}

bool CPageRenderer::BeginNextAnnotation()
{
    while (next_annotation_ < annotations_.size()) {
        const CAnnotInfo annotation(*annotations_[next_annotation_++]);
        if (!IsShown(annotation)) continue;
        try {
            const SAppearance appearance = annotation.GetAppearance(page_box_);
            if (!appearance.form) continue;
            IStreamObject& form = *appearance.form;
            if (appearance.rect.IsEmpty() || ArrayToRect(form.GetArray("BBox")).IsEmpty()) continue;
            // Pages may end with states and clips that they never gave back, and within a path.
            painter_.PopAllClips();
            walker_.ForgetPath();
            path_ = {};
            walker_.GetState() = {};
            walker_.GetState().matrix = GetAnnotationMatrix(annotation, form, appearance.rect);
            // An opaque one would hide its text.
            painter_.SetHighlight(annotation.IsHighlight() && !painter_.BlendsIn(form));
            if (walker_.BeginForm(form)) return true;
        } catch (const CException& error) {
            painter_.AddFailure(RenderFailure::Image);
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
    }
    return false;
}

} // namespace QV::Graphics
