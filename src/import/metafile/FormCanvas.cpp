#include "import/metafile/FormCanvas.h"

#include "graphics/shapes/PathHelper.h"

namespace QV::Metafile {

CFormCanvas::CFormCanvas(PDF::IDOMService& document, const qv_rect& box, const qv_matrix& device, CStepBudget& points)
    : form_(document, box),
      box_(box),
      device_(device),
      points_(points)
{
    // On every device a line is at least as wide as a pixel.
    PDF::IDictionary* settings = form_->GetFactory().MakeDictionary();
    settings->Set("SA", form_->GetFactory().MakeBoolean(true));
    form_->SetExtGState(*settings);
}

static bool IsUsable(const qv_matrix& matrix)
{
    return std::isfinite(matrix.a + matrix.b + matrix.c + matrix.d + matrix.e + matrix.f) && matrix.IsInvertible();
}

bool CFormCanvas::Begin(const CArea& clip, const CArea& outer_clip, const qv_matrix& matrix)
{
    if (clip.IsEmpty() || outer_clip.IsEmpty() || !IsUsable(matrix)) return false;
    if (clip == clip_ && outer_clip == outer_clip_) return SetMatrix(matrix);
    EndMatrix();
    if (std::exchange(has_clip_, false)) form_->RestoreState();
    clip_ = clip;
    outer_clip_ = outer_clip;
    has_clip_ = !clip.IsEverything() || !outer_clip.IsEverything();
    if (has_clip_) form_->SaveState();
    AddClip(clip);
    AddClip(outer_clip);
    return SetMatrix(matrix);
}

void CFormCanvas::AddClip(const CArea& clip)
{
    if (clip.IsEverything()) return;
    points_.Take(clip.GetPointCount());
    // Programs draw beyond the bounds that they state.
    qv_rect whole = box_;
    whole.InflateXY(box_.width, box_.height);
    whole.Transform(device_.GetInverse());
    if (const Drawing::GeometryPtr shape = clip.GetShape(whole))
        AddPath(*shape, device_);
    else
        form_->AddRectangle({});
    form_->EndPath(Graphics::PathEnd::ClipAndDiscard);
}

// A matrix always begins from the form's own: as differences from one to the next they would drift apart.
bool CFormCanvas::SetMatrix(const qv_matrix& matrix)
{
    if (!IsUsable(matrix)) return false;
    if (matrix == matrix_) return true;
    EndMatrix();
    matrix_ = matrix;
    has_matrix_ = matrix != qv_matrix();
    if (has_matrix_) form_->Transform(matrix);
    return true;
}

void CFormCanvas::EndMatrix()
{
    if (std::exchange(has_matrix_, false)) form_->RestoreState();
    matrix_ = {};
}

void CFormCanvas::AddPath(const Drawing::Geometry& path, const qv_matrix& matrix)
{
    points_.Take(path.GetPath().points.size());
    Graphics::ReplayGeometry(path, matrix, *form_);
}

void CFormCanvas::SetBoldPen(double font_size)
{
    PDF::Content::StrokeState pen;
    pen.width = 0.01 * font_size;
    pen.miter_limit = 1;
    form_->SetPen(pen);
}

ISmartPtr<PDF::IXOFormEx> CFormCanvas::Finish()
{
    EndMatrix();
    if (std::exchange(has_clip_, false)) form_->RestoreState();
    return form_.Finish();
}

} // namespace QV::Metafile
