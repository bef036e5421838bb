#include "pdf/annots/building/AppearanceBuilder.h"

#include "base/Arcs.h"
#include "pdf/annots/Design.h"
#include "pdf/annots/Limits.h"
#include "pdf/annots/building/Clouds.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

using Graphics::PathEnd;

static IStreamObject& PrepareForm(IDOMService& service, IStreamObject* reused)
{
    if (!reused) return MakeFormStream(service);
    for (const std::string_view key : {"Resources", "Matrix"}) reused->Remove(key);
    return *reused;
}

CAppearanceBuilder::CAppearanceBuilder(IDOMService& service, IStreamObject* reused)
    : service_(service),
      form_(&PrepareForm(service, reused)),
      graphics_(MakeRef<Content::CPDFGraphics>(*form_))
{
    graphics_->BeginPath(false);
}

IStreamObject& CAppearanceBuilder::WriteFormXObject(const qv_rect& box, const qv_matrix* matrix)
{
    CObjectStorage& storage = service_.GetObjectStorage();
    graphics_->EndText();
    form_->Set("BBox", RectToArray(storage, box));
    if (matrix) form_->Set("Matrix", MatrixToArray(storage, *matrix));
    if (!service_.IsEditingQuietly()) return *WriteStreamData(service_, graphics_->GetContentData(), form_);
    // What is only looked at would take longer to write and read again than to draw.
    Content::SetSharedContent(*form_, ISmartPtr(&graphics_->GetContent()));
    return *form_;
}

// Paths

void CAppearanceBuilder::AddCircle(const qv_rect& box)
{
    const double size = std::min(box.width, box.height);
    const qv_point center = box.GetCenter();
    AddEllipse({center.x - size / 2, center.y - size / 2, size, size});
}

void CAppearanceBuilder::AddEllipse(const qv_rect& box)
{
    const qv_point center = box.GetCenter();
    std::vector<qv_point> curves;
    Graphics::CenterArcToBeziers(center, {box.width / 2, box.height / 2}, std::numbers::pi / 2, -2 * std::numbers::pi,
                                 curves);
    graphics_->MoveTo({center.x, box.GetMaxY()});
    graphics_->CurveTo(curves);
    graphics_->ClosePath();
}

void CAppearanceBuilder::AddQuadrilateral(const qv_quad& corners)
{
    const qv_point others[] = {corners.p3, corners.p1, corners.p0};
    graphics_->MoveTo(corners.p2);
    graphics_->LineTo(others);
    graphics_->ClosePath();
}

void CAppearanceBuilder::AddCloudPolygon(std::span<const qv_point> corners, double radius)
{
    AddCloudOutline(*graphics_, corners, radius);
}

void CAppearanceBuilder::AddCloudEllipse(const qv_rect& box, double radius)
{
    const std::vector<qv_point> corners = GetCloudCorners(box, radius);
    if (corners.empty())
        AddEllipse(box);
    else
        AddCloudOutline(*graphics_, corners, radius);
}

void CAppearanceBuilder::SetColors(const CColorValue& fill, const CColorValue& stroke)
{
    fills_ = fill.GetCount() != 0, strokes_ = stroke.GetCount() != 0;
    graphics_->SetColor(fill, false);
    graphics_->SetColor(stroke, true);
}

void CAppearanceBuilder::PaintPath(bool fill)
{
    fill = fill && fills_;
    graphics_->EndPath(fill && strokes_ ? PathEnd::FillAndStroke
                       : fill           ? PathEnd::Fill
                       : strokes_       ? PathEnd::Stroke
                                        : PathEnd::Discard);
}

void CAppearanceBuilder::DrawSquiggle(const qv_point& from, const qv_point& to, double width, const CColorValue& color)
{
    const qv_point line = to - from;
    const double length = line.GetLength();
    if (!std::isfinite(length) || !std::isfinite(width) || !(width > 0) || !(length > 0)) return;
    const double step = std::max(2 * width, length / Limits::SquiggleWaves / 2);
    graphics_->SaveState();
    graphics_->ConcatTransform(qv_matrix::Rotation(GetLineDirection(from, to)) *
                               qv_matrix::Translation(from.x, from.y));
    graphics_->SetColor(color, true);
    graphics_->SetLineCap(1);
    graphics_->SetLineJoin(1);
    graphics_->SetLineWidth(float(width));
    std::vector<qv_point> waves;
    for (double x = 0; x < length; x += 2 * step) {
        waves.emplace_back(x + step, 1.3 * width);
        waves.emplace_back(x + 2 * step, 0);
    }
    graphics_->MoveTo({});
    graphics_->LineTo(waves);
    graphics_->EndPath(PathEnd::Stroke);
    graphics_->RestoreState();
}

// Icons

void CAppearanceBuilder::DrawXObjectFitted(const IAnnotDesignEx& design, const qv_rect& box, IImageObject& icon)
{
    auto* object = QueryInterface<IDocObject>(&icon);
    IStreamObject* stream = object ? As<IStreamObject>(&object->GetObject()) : nullptr;
    if (!stream) return;
    qv_matrix place;
    if (icon.IsRaster()) {
        const qv_rect size(0, 0, stream->GetNumber("Width", 0), stream->GetNumber("Height", 0));
        place = qv_matrix::Scaling(size.width, size.height) * design.GetIconMatrix(size, box);
    } else {
        place = ArrayToMatrix(stream->GetArray("Matrix")).GetInverse() *
                design.GetIconMatrix(ArrayToRect(stream->GetArray("BBox")), box);
    }
    graphics_->DrawXObject(*stream, &place, nullptr, true);
}

} // namespace QV::PDF
