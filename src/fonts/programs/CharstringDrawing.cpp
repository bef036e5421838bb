// The path operators of charstrings. Operands are distances, each from the point before it.
#include "fonts/programs/CharstringParser.h"

#include <cmath>

namespace QV {

void CCharstringParser::Move(double dx, double dy)
{
    point_ += {dx, dy};
    if (!builder_ || is_in_flex_) return;
    qv_point point = point_;
    matrix_.TransformPoint(point);
    builder_->MoveTo(point.x, point.y);
}

void CCharstringParser::Line(double dx, double dy)
{
    point_ += {dx, dy};
    if (!builder_) return;
    qv_point point = point_;
    matrix_.TransformPoint(point);
    builder_->LineTo(point.x, point.y);
}

void CCharstringParser::Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3)
{
    const qv_point first = point_ + qv_point(dx1, dy1);
    const qv_point second = first + qv_point(dx2, dy2);
    point_ = second + qv_point(dx3, dy3);
    const double points[] = {first.x, first.y, second.x, second.y, point_.x, point_.y};
    if (builder_) DrawAbsoluteCurve(points);
}

void CCharstringParser::DrawAbsoluteCurve(const double* points)
{
    qv_point mapped[3] = {{points[0], points[1]}, {points[2], points[3]}, {points[4], points[5]}};
    for (qv_point& point : mapped) matrix_.TransformPoint(point);
    builder_->CubicTo(mapped[0].x, mapped[0].y, mapped[1].x, mapped[1].y, mapped[2].x, mapped[2].y);
}

void CCharstringParser::Lines(std::uint32_t begin, std::uint32_t end)
{
    for (std::uint32_t i = begin; i + 1 < end; i += 2) Line(stack_[i], stack_[i + 1]);
}

void CCharstringParser::AlternatingLines(bool is_horizontal)
{
    for (std::uint32_t i = 0; i < count_; ++i, is_horizontal = !is_horizontal)
        Line(is_horizontal ? stack_[i] : 0, is_horizontal ? 0 : stack_[i]);
}

void CCharstringParser::Curves(std::uint32_t end)
{
    for (std::uint32_t i = 0; i + 6 <= end; i += 6) Curve(stack_ + i);
}

// Each curve starts along one axis and ends along the other; the very last one may end anywhere.
void CCharstringParser::AlternatingCurves(bool is_horizontal)
{
    for (std::uint32_t i = 0; i + 4 <= count_; i += 4, is_horizontal = !is_horizontal) {
        const double* d = stack_ + i;
        const double rest = count_ - i == 5 ? d[4] : 0;
        if (is_horizontal)
            Curve(d[0], 0, d[1], d[2], rest, d[3]);
        else
            Curve(0, d[0], d[1], d[2], d[3], rest);
    }
}

// Each curve starts and ends along the same axis; the very first one may start anywhere.
void CCharstringParser::ParallelCurves(bool is_horizontal)
{
    if (count_ < 4) return;
    std::uint32_t i = count_ & 1;
    double across = i ? stack_[0] : 0;
    for (; i + 4 <= count_; i += 4, across = 0) {
        const double* d = stack_ + i;
        if (is_horizontal)
            Curve(d[0], across, d[1], d[2], d[3], 0);
        else
            Curve(across, d[0], d[1], d[2], 0, d[3]);
    }
}

void CCharstringParser::Flex(std::uint32_t op)
{
    const double* d = stack_;
    switch (op & 0xFF) {
    case 34: // hflex
        if (count_ < 7) return;
        Curve(d[0], 0, d[1], d[2], d[3], 0);
        return Curve(d[4], 0, d[5], -d[2], d[6], 0);
    case 35: // flex
        if (count_ < 12) return;
        Curve(d);
        return Curve(d + 6);
    case 36: // hflex1
        if (count_ < 9) return;
        Curve(d[0], d[1], d[2], d[3], d[4], 0);
        return Curve(d[5], 0, d[6], d[7], d[8], -(d[1] + d[3] + d[7]));
    case 37: { // flex1: the last point is level with the first one, along the axis on which the others went less far
        if (count_ < 11) return;
        const double dx = d[0] + d[2] + d[4] + d[6] + d[8], dy = d[1] + d[3] + d[5] + d[7] + d[9];
        const bool is_horizontal = std::fabs(dx) > std::fabs(dy);
        Curve(d);
        return Curve(d[6], d[7], d[8], d[9], is_horizontal ? d[10] : -dx, is_horizontal ? -dy : d[10]);
    }
    }
}

// Type 1 fonts collect the points of two flat curves: the first is a reference point only.
void CCharstringParser::EndFlex()
{
    is_in_flex_ = false;
    if (!builder_ || count_ < 14) return;
    DrawAbsoluteCurve(stack_ + 2);
    DrawAbsoluteCurve(stack_ + 8);
}

} // namespace QV
