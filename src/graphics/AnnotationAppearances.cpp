// The appearances that annotations bring along, drawn over the page.
#include "graphics/PageRenderer.h"
#include "pdf/core/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;

namespace {

constexpr std::int32_t Hidden = 2;
constexpr std::int32_t NoView = 32;

/// The stream for the state that the annotation is in.
IStreamObject* FindAppearance(IDictionary& annotation)
{
    IDictionary* appearances = annotation.GetDictionary("AP");
    IObject* normal = appearances ? appearances->Get("N") : nullptr;
    if (IDictionary* states = As<IDictionary>(normal)) return states->GetStream(annotation.GetNameValue("AS"));
    return As<IStreamObject>(normal);
}

/// The form's box, seen through its own matrix, fills the annotation's rectangle.
qv_matrix PlaceAppearance(IStreamObject& form, const qv_rect& rect)
{
    qv_rect box = ArrayToRect(form.GetArray("BBox"));
    box.Transform(ArrayToMatrix(form.GetArray("Matrix")));
    if (box.width == 0 || box.height == 0) return qv_matrix::Translation(rect.x - box.x, rect.y - box.y);
    return qv_matrix::Translation(-box.x, -box.y) *
           qv_matrix::Scaling(rect.width / box.width, rect.height / box.height) *
           qv_matrix::Translation(rect.x, rect.y);
}

} // namespace

bool CPageRenderer::BeginNextAnnotation()
{
    while (next_annotation_ < annotations_.size()) {
        IDictionary& annotation = *annotations_[next_annotation_++];
        const std::int32_t flags = std::int32_t(annotation.GetNumber("F", 0));
        if (flags & (Hidden | NoView) || annotation.GetNameValue("Subtype") == "Popup") continue;
        if (!service_.IsLayerVisible(annotation.GetDictionary("OC"))) continue;
        IStreamObject* form = FindAppearance(annotation);
        if (!form) continue;
        // Pages may end with states and clips that they never gave back.
        PopAllClips();
        walker_.GetState() = {};
        walker_.GetState().matrix = PlaceAppearance(*form, ArrayToRect(annotation.GetArray("Rect")));
        try {
            if (walker_.BeginForm(*form)) return true;
        } catch (const CException& error) {
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
    }
    return false;
}

} // namespace QV::Graphics
