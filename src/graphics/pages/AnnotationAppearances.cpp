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
    return annotation.GetType() != AnnotationType::Popup && annotation.IsLayerVisible(options_.layer_use);
}

qv_matrix CPageRenderer::GetAnnotationMatrix(const CAnnotInfo& annotation, IStreamObject& appearance,
                                             const qv_rect& rect) const
{
    // Pages may lie across the paper, with all that is on them. Some pictures have their origin at the bottom.
    const qv_matrix& view = painter_.GetMatrix();
    const bool is_for_paper = options_.Has(PDFRenderFlag::Printing) || options_.Has(PDFRenderFlag::PrintableOnly);
    const bool is_in_view = !is_for_paper && view.GetDeterminant() < 0;
    const qv_matrix matrix =
        annotation.GetAppearanceMatrix(appearance, rect, is_in_view ? GetPageTurn(view) : page_rotation_);
    const bool stops_growing = annotation.HasFlag(AnnotFlag::NoZoom) && options_.resolution > 0;
    if (!stops_growing || options_.Has(PDFRenderFlag::Printing)) return matrix;
    const double zoom = view.GetMaxScale() * 72 / options_.resolution;
    return zoom > 1 ? matrix * qv_matrix::ScalingAt(rect.GetTopLeft(), 1 / zoom, 1 / zoom) : matrix;
}

bool CPageRenderer::AddAnnotations(IArray& list)
{
    bool blends = false;
    for (IDictionary* dictionary : ListFromBelow(&list)) {
        const CAnnotInfo info(*dictionary);
        // One of a kind that nobody knows still has an appearance to show.
        const std::uint32_t type = info.GetType();
        if ((type && !(type & annotation_mask_)) || !IsShown(info)) continue;
        Annotation annotation{info, info.GetStoredAppearance(page_box_)};
        if (info.IsHighlight() && annotation.stored && info.IsLost(*annotation.stored)) annotation.stored.reset();
        annotations_.push_back(annotation);
        // Where the file has none, highlights are drawn so that they blend.
        IStreamObject* form = annotation.stored ? annotation.stored->form : nullptr;
        blends = blends || (form ? painter_.BlendsIn(*form) : !annotation.stored && info.IsHighlight());
    }
    return blends;
}

void CPageRenderer::StartAnnotation(IDictionary& annotation, const qv_rect& page_box, std::int32_t page_rotation)
{
    page_box_ = page_box;
    page_rotation_ = page_rotation;
    const CAnnotInfo info(annotation);
    if (IsShown(info)) annotations_.push_back({info, {}});
}

/// Of thousands of forms, none is still at hand when its turn comes. What one holds was made just before it, and so
/// lies in front of it.
static void FetchAhead(const IStreamObject* form)
{
    if (!form) return;
    constexpr std::ptrdiff_t line = 64, before = 6 * line;
    const auto* start = reinterpret_cast<const std::uint8_t*>(form);
    for (std::ptrdiff_t place = -before; place <= line; place += line) __builtin_prefetch(start + place);
}

bool CPageRenderer::BeginNextAnnotation()
{
    while (next_annotation_ < annotations_.size()) {
        const auto& [annotation, stored] = annotations_[next_annotation_++];
        // While this one is drawn.
        if (next_annotation_ < annotations_.size() && annotations_[next_annotation_].stored)
            FetchAhead(annotations_[next_annotation_].stored->form);
        try {
            const SAppearance appearance = [&] {
                const PDF::Content::CContentWalker::CInside inside(walker_);
                return stored && !annotation.IsLost(*stored) ? *stored : annotation.GetAppearance(page_box_);
            }();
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
