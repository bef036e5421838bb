#include "xps/convert/PDFToMarkup.h"

#include "base/Unicode.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/content/interpreter/ContentBounds.h"
#include "pdf/core/AnnotationTypes.h"

namespace QV::XPS {

using namespace PDF;

static PDF::Content::GraphicsState MakeState(const qv_matrix& matrix)
{
    PDF::Content::GraphicsState state;
    state.matrix = matrix;
    return state;
}

CPDFToMarkup::CPDFToMarkup(CPartsFromPDF& parts, PDF::IPageEx& source, SMarkupTarget target,
                           std::uint32_t annotation_mask)
    : parts_(parts),
      source_(source),
      root_(target.root),
      folder_(target.folder),
      // They are no drawings here.
      annotation_mask_(annotation_mask & ~AnnotationType::Link),
      matrix_(source.GetDisplayMatrix(1, 0, 0, 0, 96)),
      markup_(std::move(target)),
      content_(parts, markup_, MakeState(matrix_))
{}

void CPDFToMarkup::Convert()
{
    content_.Run(source_.GetContentStream(), source_.GetResourceDictionary(), &source_.GetDictionary());
    ConvertAnnotations();
    CoverMissedAreas();
    markup_.Finish();
    if (!markup_.HasVisuals()) return;
    const std::string dictionary = ToUtf8(parts_.GetResources().GetSharedDictionaryName());
    root_.InsertChild(nullptr, u"FixedPage.Resources")
        ->AddChild(u"ResourceDictionary")
        ->SetAttribute(u"Source", MakeRelativePath(dictionary, folder_));
}

void CPDFToMarkup::ConvertAnnotations()
{
    IArray* list = annotation_mask_ ? source_.GetDictionary().GetArray("Annots") : nullptr;
    if (!list) return;
    for (IDictionary* dictionary : ListFromBelow(list)) {
        const CAnnotInfo annotation(*dictionary);
        const std::uint32_t type = annotation.GetType();
        if ((type && !(type & annotation_mask_)) || type == AnnotationType::Popup) continue;
        if (!annotation.IsViewable(true) || !annotation.IsLayerVisible(OnExport)) continue;
        try {
            ConvertAnnotation(annotation);
        } catch (const CException& error) {
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
    }
}

void CPDFToMarkup::ConvertAnnotation(const CAnnotInfo& annotation)
{
    const SAppearance appearance = annotation.GetAppearance(source_.GetBoxRect());
    if (!appearance.form || appearance.rect.IsEmpty()) return;
    IStreamObject& form = *appearance.form;
    // An opaque one would hide its text.
    const bool hides_text = annotation.IsHighlight() && !PDF::Content::CanBlend(form.GetDictionary("Resources"));
    const qv_matrix place = annotation.GetAppearanceMatrix(form, appearance.rect, source_.GetRotate());
    content_.RunForm(form, MakeState(place * matrix_), hides_text ? 0.5 : 1);
}

void CPDFToMarkup::CoverMissedAreas()
{
    const std::vector<qv_rect>& areas = content_.GetMissedAreas();
    if (areas.empty()) return;
    markup_.ResetState();
    markup_.SetMask(nullptr);
    Drawing::GeometryBuilder builder;
    for (const qv_rect& area : areas) builder.AddRectangle(area);
    const Drawing::GeometryPtr shape = builder.Finish();
    const qv_rect shown = shape->GetBounds();
    constexpr double dots = 200, most_pixels = 1 << 25, longest_side = 16000;
    const double scale = std::min({dots / 96, std::sqrt(most_pixels / (shown.width * shown.height)),
                                   longest_side / std::max(shown.width, shown.height)});
    const double columns = std::ceil(shown.width * scale), rows = std::ceil(shown.height * scale);
    const qv_matrix matrix = matrix_ * qv_matrix::Translation(-shown.x, -shown.y) * qv_matrix::Scaling(scale, scale);
    const auto context = Graphics::CBitmapContext::Create(std::uint32_t(columns), std::uint32_t(rows), {96, 96}, false);
    context->SetBlockExponent(0);
    context->Open();
    context->EraseBackground(CColorValue(ColorKind::RGB, {1, 1, 1}), 1, true);
    source_.Draw(*context, &matrix, 0, annotation_mask_);
    context->Close();
    const double width = columns / scale, height = rows / scale;
    markup_.AddPicture(
        {parts_.AddPicture(context->CreateBitmapData(false)), {width, 0, 0, -height, shown.x, shown.y + height}},
        *shape);
}

void CPDFToMarkup::ListResources(CPage& page) const
{
    for (const std::string& part : markup_.GetParts()) page.AddRequiredResource(part);
    if (markup_.HasVisuals()) page.AddRequiredResource(ToUtf8(parts_.GetResources().GetSharedDictionaryName()));
}

} // namespace QV::XPS
