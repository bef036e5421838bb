#include "xps/convert/PDFToMarkup.h"

#include "pdf/content/images/ImageRaster.h"
#include "pdf/content/interpreter/StrokePen.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/graphics/BitmapData.h"

namespace QV::XPS {

using namespace PDF;
using PDF::Content::PathRule;

static Drawing::FillRule ToFillRule(PathRule rule)
{
    return rule == PathRule::EvenOdd ? Drawing::FillRule::EvenOdd : Drawing::FillRule::NonZero;
}

static PDF::Content::GraphicsState MakeState(const qv_matrix& matrix)
{
    PDF::Content::GraphicsState state;
    state.matrix = matrix;
    return state;
}

CPDFToMarkup::CPDFToMarkup(CPartsFromPDF& parts, PDF::IPageEx& source, CPage& target, std::uint32_t annotation_mask)
    : parts_(parts),
      source_(source),
      annotation_mask_(annotation_mask),
      markup_(target),
      page_matrix_(source.GetDisplayMatrix(1, 0, 0, 0, 96)),
      walker_(*this, parts.GetService(), MakeState(page_matrix_))
{}

void CPDFToMarkup::Convert()
{
    walker_.Begin(source_.GetContentStream(), source_.GetResourceDictionary(), &source_.GetDictionary());
    walker_.Run();
    ConvertAnnotations();
    CoverAreas();
}

void CPDFToMarkup::ConvertAnnotations()
{
    IArray* list = annotation_mask_ ? source_.GetDictionary().GetArray("Annots") : nullptr;
    if (!list) return;
    for (IDictionary* dictionary : ListFromBelow(list)) {
        const CAnnotInfo annotation(*dictionary);
        const std::uint32_t type = annotation.GetType();
        if ((type && !(type & annotation_mask_)) || type == AnnotationType::Popup) continue;
        if (!annotation.IsViewable(true) || !annotation.IsLayerVisible()) continue;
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
    // Pages may end with states that they never gave back, and within a path.
    markup_.ResetState();
    walker_.ForgetPath();
    path_ = {};
    hidden_depth_ = 0;
    marked_content_.clear();
    walker_.GetState() = MakeState(
        annotation.GetAppearanceMatrix(*appearance.form, appearance.rect, source_.GetRotate()) * page_matrix_);
    // What marks text must not hide it.
    if (annotation.IsHighlight()) Cover(GetFormBounds(*appearance.form));
    if (walker_.BeginForm(*appearance.form)) walker_.Run();
}

// Colours

std::optional<SMarkupColor> CPDFToMarkup::GetColor(const PDF::Content::ColorState& color, float alpha)
{
    SMarkupColor result{alpha, {}};
    if (color.pattern) return result;
    if (color.space && color.space->LeavesNoMarks()) return std::nullopt;
    color.Convert(result.rgb, walker_.GetState().intent);
    return result;
}

bool CPDFToMarkup::IsBeyondMarkup(const PDF::Content::ColorState* color) const
{
    const GraphicsState& state = walker_.GetState();
    return state.blend_mode != -1 || state.soft_mask || (color && color->pattern);
}

void CPDFToMarkup::Cover(qv_rect bounds)
{
    bounds.Transform(GetMatrix());
    bounds.Intersect(markup_.GetVisibleArea());
    if (!bounds.IsEmpty()) covered_.push_back(bounds);
}

// Shapes

void CPDFToMarkup::Paint(const Drawing::Geometry& shape, bool fills, bool strokes)
{
    const GraphicsState& state = walker_.GetState();
    const qv_matrix matrix = GetMatrix();
    if ((fills && IsBeyondMarkup(&state.fill_color)) || (strokes && IsBeyondMarkup(&state.stroke_color))) {
        qv_rect bounds = shape.GetBounds();
        // Corners may reach out further than the pen is wide.
        const double pen = strokes ? state.stroke.width * std::max(state.stroke.miter_limit, 1.0) / 2 : 0;
        return Cover({bounds.x - pen, bounds.y - pen, bounds.width + 2 * pen, bounds.height + 2 * pen});
    }
    if (fills)
        if (const auto color = GetColor(state.fill_color, state.fill_alpha))
            markup_.Fill(*shape.Transformed(matrix), *color);
    if (!strokes || !matrix.IsInvertible()) return;
    const auto color = GetColor(state.stroke_color, state.stroke_alpha);
    if (!color) return;
    // The thinnest line that a screen has: markup draws none without a width.
    constexpr double thinnest = 1.0 / 3;
    const double width = state.stroke.width > 0 ? state.stroke.width : thinnest / matrix.GetMaxScale();
    Drawing::StrokeStyle style = PDF::Content::MakeSolidPen(state.stroke);
    if (state.stroke.dashes)
        for (const float dash : *state.stroke.dashes) style.dashes.push_back(dash / width);
    style.dash_offset = state.stroke.phase / width;
    markup_.Stroke(shape, matrix, width, style, *color);
}

void CPDFToMarkup::PaintPath(const PDF::Content::PathPaint& paint)
{
    const Drawing::GeometryPtr path =
        std::exchange(path_, {}).Finish(ToFillRule(paint.fill.value_or(PathRule::NonZero)));
    if (path->IsEmpty()) return;
    if (IsVisible() && (paint.fill || paint.stroke)) Paint(*path, paint.fill.has_value(), paint.stroke);
    if (paint.clip) markup_.Clip(path->WithRule(ToFillRule(*paint.clip))->Transformed(GetMatrix()));
}

void CPDFToMarkup::PaintShading(IDictionary&)
{
    if (!IsVisible()) return;
    const qv_rect area = markup_.GetVisibleArea();
    if (!area.IsEmpty()) covered_.push_back(area);
}

// Text

void CPDFToMarkup::ShowGlyph(const PDF::Content::ShownGlyph& glyph)
{
    PDF::IFontEx& font = glyph.font;
    if (font.GetFontType() == FontType::Type3) return;
    const GraphicsState& state = walker_.GetState();
    const PDF::Content::TextState& text = state.text;
    const PDF::Content::GlyphOutline outline = outlines_.Get(font, glyph.code, glyph.width);
    const qv_matrix matrix = GetOutlineMatrix(glyph);
    if (text.IsClip()) {
        has_text_clip_ = true;
        if (outline.geometry) text_clip_.Append(*outline.geometry, matrix * GetMatrix());
    }
    if (!IsVisible()) return;

    const std::string& part = parts_.GetFont(font);
    const bool is_plain = text.mode == 0 && !IsBeyondMarkup(&state.fill_color) && !part.empty();
    if (!is_plain && outline.geometry && !outline.geometry->IsEmpty() && (text.IsFilled() || text.IsStroked()))
        Paint(*outline.geometry->Transformed(matrix), text.IsFilled(), text.IsStroked());
    const std::uint16_t index = font.GetEncoding().GetGlyphIndex(glyph.code);
    if (part.empty() || (!index && !font.IsComposite() && !font.IsEmbedded())) return;
    // Over drawn letters lie clear ones, which can be found.
    std::optional<SMarkupColor> color = SMarkupColor{0, {}};
    if (is_plain) color = GetColor(state.fill_color, state.fill_alpha);
    if (!color) return;
    std::u16string said;
    font.GetEncoding().GetUnicode(glyph.code, said, true);
    markup_.AddGlyph({part, index, said, glyph.width, matrix * GetMatrix(), *color,
                      is_plain && !font.IsEmbedded() && font.GetStyle() & FontStyle::Bold});
}

void CPDFToMarkup::EndText()
{
    if (!std::exchange(has_text_clip_, false)) return;
    markup_.Clip(std::exchange(text_clip_, {}).Finish());
}

// Pictures and forms

void CPDFToMarkup::DrawImage(IStreamObject& image)
{
    if (!IsVisible() || !parts_.GetService().IsLayerVisible(image.GetDictionary("OC"))) return;
    const GraphicsState& state = walker_.GetState();
    if (IsBeyondMarkup(image.GetBoolean("ImageMask") ? &state.fill_color : nullptr)) return Cover({0, 0, 1, 1});
    const std::string& part = parts_.GetImage(image, state);
    if (!part.empty()) markup_.AddImage(part, GetMatrix(), state.fill_alpha);
}

void CPDFToMarkup::DrawInlineImage(const PDF::Content::Operator_BI& op, IDictionary* resources)
{
    DrawImage(*GetImageObject(op, parts_.GetService(), resources));
}

bool CPDFToMarkup::BeginForm(IStreamObject& form)
{
    if (!IsVisible() || !parts_.GetService().IsLayerVisible(form.GetDictionary("OC"))) return false;
    const qv_rect box = ArrayToRect(form.GetArray("BBox"));
    markup_.Clip(Drawing::Geometry::CreateRectangle(box)->Transformed(GetMatrix()));
    GraphicsState& state = walker_.GetState();
    if (!form.GetDictionary("Group")) return true;
    // A group is as clear as a whole, and not each thing in it.
    if (IsBeyondMarkup() || state.fill_alpha < 1) Cover(box);
    state.fill_alpha = state.stroke_alpha = 1;
    state.blend_mode = -1;
    state.soft_mask = nullptr;
    return true;
}

void CPDFToMarkup::BeginMarkedContent(std::string_view tag, IDictionary* properties)
{
    const bool hides = tag == "OC" && properties && !parts_.GetService().IsLayerVisible(properties);
    marked_content_.push_back(hides);
    hidden_depth_ += hides;
}

void CPDFToMarkup::EndMarkedContent()
{
    if (marked_content_.empty()) return;
    hidden_depth_ -= marked_content_.back();
    marked_content_.pop_back();
}

void CPDFToMarkup::CoverAreas()
{
    if (covered_.empty()) return;
    markup_.ResetState();
    const qv_rect page = markup_.GetVisibleArea();
    constexpr double dots = 200, most_pixels = 1 << 25;
    const double scale = std::min(dots / 96, std::sqrt(most_pixels / (page.width * page.height)));
    const qv_matrix matrix = source_.GetDisplayMatrix(1, 0, 0, 0, 96 * scale);
    const ISmartPtr<Graphics::IBitmapData> picture = source_.RenderToBitmap({}, &matrix, 0, annotation_mask_);
    picture->SetResolution(96);
    const std::string part = parts_.GetResources().AddBitmap(picture, Graphics::ImageContainer::PNG, {})->GetName();
    Drawing::GeometryBuilder shape;
    for (const qv_rect& area : covered_) shape.AddRectangle(area);
    const double width = picture->GetWidth() / scale, height = picture->GetHeight() / scale;
    markup_.AddImage(part, {width, 0, 0, -height, 0, height}, 1, shape.Finish().Get());
}

} // namespace QV::XPS
