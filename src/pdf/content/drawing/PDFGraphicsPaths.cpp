// Paths of the drawing interface.
#include "base/Arcs.h"
#include "pdf/content/drawing/PDFGraphics.h"

namespace QV::PDF::Content {

void CPDFGraphics::SetTransform(const qv_matrix& matrix)
{
    // A path may go on in new units, from the same place.
    if (matrix.IsInvertible()) {
        const qv_matrix change = transform_ * matrix.GetInverse();
        current_ = current_.Transformed(change);
        start_ = start_.Transformed(change);
        if (last_control_) last_control_ = last_control_->Transformed(change);
    }
    transform_ = matrix;
}

void CPDFGraphics::EndPath(Graphics::PathEnd mode)
{
    using Graphics::PathEnd;
    CContentStream& content = *content_;
    const auto add_either = [&]<class NonZero, class EvenOdd>(NonZero*, EvenOdd*) {
        if (is_even_odd_)
            content.Add<EvenOdd>();
        else
            content.Add<NonZero>();
    };
    if (mode == PathEnd::Clip || mode == PathEnd::ClipAndDiscard)
        add_either(static_cast<Operator_W*>(nullptr), static_cast<Operator_W_a*>(nullptr));
    switch (mode) {
    case PathEnd::Clip: break;
    case PathEnd::Discard:
    case PathEnd::ClipAndDiscard: content.Add<Operator_n>(); break;
    case PathEnd::Stroke: content.Add<Operator_S>(); break;
    case PathEnd::Fill: add_either(static_cast<Operator_f*>(nullptr), static_cast<Operator_f_a*>(nullptr)); break;
    case PathEnd::FillAndStroke:
        add_either(static_cast<Operator_B*>(nullptr), static_cast<Operator_B_a*>(nullptr));
        break;
    }
}

void CPDFGraphics::MoveTo(const qv_point& point)
{
    EndText();
    const qv_point mapped = Map(point);
    content_->Add<Operator_m>(mapped.x, mapped.y);
    current_ = start_ = point;
    last_control_.reset();
}

void CPDFGraphics::ClosePath()
{
    content_->Add<Operator_h>();
    current_ = start_;
    last_control_.reset();
}

void CPDFGraphics::LineTo(std::span<const qv_point> points)
{
    for (const qv_point& point : points) {
        const qv_point mapped = Map(point);
        content_->Add<Operator_l>(mapped.x, mapped.y);
        current_ = point;
    }
    last_control_.reset();
}

// Only a rectangle whose sides lie along the axes has an operator.
void CPDFGraphics::AddRectangle(const qv_rect& rect)
{
    if (transform_ != qv_matrix()) {
        const qv_point corners[] = {
            {rect.GetMaxX(), rect.y}, {rect.GetMaxX(), rect.GetMaxY()}, {rect.x, rect.GetMaxY()}};
        MoveTo(rect.GetOrigin());
        LineTo(corners);
        ClosePath();
        return;
    }
    EndText();
    content_->Add<Operator_re>(rect.x, rect.y, rect.width, rect.height);
    current_ = start_ = rect.GetOrigin();
    last_control_.reset();
}

static bool IsSameWhenWritten(const qv_point& a, const qv_point& b)
{
    return float(a.x) == float(b.x) && float(a.y) == float(b.y);
}

void CPDFGraphics::WriteCurve(const qv_point& control1, const qv_point& control2, const qv_point& end)
{
    const qv_point first = Map(control1), second = Map(control2), last = Map(end);
    if (IsSameWhenWritten(second, last))
        content_->Add<Operator_y>(first.x, first.y, last.x, last.y);
    else if (IsSameWhenWritten(first, Map(current_)))
        content_->Add<Operator_v>(second.x, second.y, last.x, last.y);
    else
        content_->Add<Operator_c>(first.x, first.y, second.x, second.y, last.x, last.y);
    current_ = end;
    last_control_ = control2;
}

void CPDFGraphics::CurveTo(std::span<const qv_point> points)
{
    for (; points.size() >= 3; points = points.subspan(3)) WriteCurve(points[0], points[1], points[2]);
}

void CPDFGraphics::QuadTo(std::span<const qv_point> points)
{
    const auto blend = [](const qv_point& from, const qv_point& to) {
        return qv_point(from.x + (to.x - from.x) * 2 / 3, from.y + (to.y - from.y) * 2 / 3);
    };
    for (; points.size() >= 2; points = points.subspan(2))
        WriteCurve(blend(current_, points[0]), blend(points[1], points[0]), points[1]);
    last_control_.reset();
}

void CPDFGraphics::SmoothCurveTo(std::span<const qv_point> points)
{
    for (; points.size() >= 2; points = points.subspan(2)) {
        const qv_point control = last_control_ ? current_ + current_ - *last_control_ : current_;
        WriteCurve(control, points[0], points[1]);
    }
}

void CPDFGraphics::ArcTo(const qv_point& radii, double rotation, const qv_point& end, bool is_large, bool is_positive)
{
    std::vector<qv_point> curves;
    Graphics::EllipticalArcToBeziers({current_, end, radii, rotation, is_large, is_positive}, curves);
    if (curves.size() == 1)
        LineTo(curves);
    else
        CurveTo(curves);
    last_control_.reset();
}

void CPDFGraphics::Clip(const qv_rect& rect)
{
    AddRectangle(rect);
    content_->Add<Operator_W>();
    content_->Add<Operator_n>();
}

} // namespace QV::PDF::Content
