// The appearances that annotations bring along, drawn over the page.
#include "graphics/PageRenderer.h"
#include "pdf/content/AnnotInfo.h"

namespace QV::Graphics {

using namespace PDF;

bool CPageRenderer::BeginNextAnnotation()
{
    while (next_annotation_ < annotations_.size()) {
        const CAnnotInfo annotation(*annotations_[next_annotation_++]);
        if (!annotation.IsViewable() || annotation.GetType() == AnnotationType::Popup) continue;
        if (!service_.IsLayerVisible(annotation.GetOptionalContent())) continue;
        IStreamObject* form = annotation.GetAppearanceStream();
        if (!form) continue;
        // Pages may end with states and clips that they never gave back.
        PopAllClips();
        walker_.GetState() = {};
        walker_.GetState().matrix =
            annotation.GetAppearanceMatrix(*form, annotation.GetRect(page_box_), page_rotation_);
        try {
            if (walker_.BeginForm(*form)) return true;
        } catch (const CException& error) {
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
    }
    return false;
}

} // namespace QV::Graphics
