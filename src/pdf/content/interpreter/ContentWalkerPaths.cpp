// Paths, colours and shadings.
#include "pdf/content/interpreter/ContentWalker.h"

namespace QV::PDF::Content {

void CContentWalker::Handle(const Operator_m& op)
{
    BeginFigure(op.x, op.y);
}

void CContentWalker::BeginFigure(double x, double y)
{
    current_ = figure_start_ = {x, y};
    has_path_ = true;
    receiver_.MoveTo(x, y);
}

// l, c, v, y. Without a point to go on from they draw nothing.
void CContentWalker::Handle(const Operator_l& op)
{
    if (!has_path_) return;
    current_ = {op.x, op.y};
    receiver_.LineTo(op.x, op.y);
}

void CContentWalker::Handle(const Operator_c& op)
{
    if (!has_path_) return;
    current_ = {op.x3, op.y3};
    receiver_.CurveTo(op.x1, op.y1, op.x2, op.y2, op.x3, op.y3);
}

void CContentWalker::Handle(const Operator_v& op)
{
    if (!has_path_) return;
    receiver_.CurveTo(current_.x, current_.y, op.x2, op.y2, op.x3, op.y3);
    current_ = {op.x3, op.y3};
}

void CContentWalker::Handle(const Operator_y& op)
{
    if (!has_path_) return;
    current_ = {op.x3, op.y3};
    receiver_.CurveTo(op.x1, op.y1, op.x3, op.y3, op.x3, op.y3);
}

void CContentWalker::Handle(const Operator_re& op)
{
    BeginFigure(op.x, op.y);
    receiver_.LineTo(double(op.x) + op.width, op.y);
    receiver_.LineTo(double(op.x) + op.width, double(op.y) + op.height);
    receiver_.LineTo(op.x, double(op.y) + op.height);
    receiver_.ClosePath();
}

void CContentWalker::Handle(const Operator_h&)
{
    current_ = figure_start_;
    receiver_.ClosePath();
}

/// The clip that W asked for begins once the path is painted.
void CContentWalker::PaintPath(std::optional<Drawing::FillRule> fill, bool stroke)
{
    has_path_ = false;
    receiver_.PaintPath({fill, stroke, std::exchange(pending_clip_, std::nullopt)});
}

void CContentWalker::Handle(const Operator_b&)
{
    receiver_.ClosePath();
    PaintPath(Drawing::FillRule::NonZero, true);
}
void CContentWalker::Handle(const Operator_B&)
{
    PaintPath(Drawing::FillRule::NonZero, true);
}
void CContentWalker::Handle(const Operator_b_a&)
{
    receiver_.ClosePath();
    PaintPath(Drawing::FillRule::EvenOdd, true);
}
void CContentWalker::Handle(const Operator_B_a&)
{
    PaintPath(Drawing::FillRule::EvenOdd, true);
}
void CContentWalker::Handle(const Operator_f&)
{
    PaintPath(Drawing::FillRule::NonZero, false);
}
void CContentWalker::Handle(const Operator_F&)
{
    PaintPath(Drawing::FillRule::NonZero, false);
}
void CContentWalker::Handle(const Operator_f_a&)
{
    PaintPath(Drawing::FillRule::EvenOdd, false);
}
void CContentWalker::Handle(const Operator_s&)
{
    receiver_.ClosePath();
    PaintPath({}, true);
}
void CContentWalker::Handle(const Operator_S&)
{
    PaintPath({}, true);
}
void CContentWalker::Handle(const Operator_n&)
{
    PaintPath({}, false);
}
void CContentWalker::Handle(const Operator_W&)
{
    pending_clip_ = Drawing::FillRule::NonZero;
}
void CContentWalker::Handle(const Operator_W_a&)
{
    pending_clip_ = Drawing::FillRule::EvenOdd;
}

void CContentWalker::SelectColorSpace(ColorState& color, std::string_view name)
{
    IObject* source;
    const ColorSpacePtr space = FindColorSpace(name, source);
    if (GetState().are_colors_locked || !space) return;
    color.space = space;
    color.source = source;
    color.pattern = nullptr;
    color.count = space->GetComponentCount();
    space->GetInitialColor({color.components, color.count});
}

void CContentWalker::SetDeviceColor(ColorState& color, ColorSpaceFamily family, std::initializer_list<float> components)
{
    if (GetState().are_colors_locked) return;
    color.space = GetDeviceSpace(family);
    color.source = nullptr;
    color.pattern = nullptr;
    color.count = std::uint32_t(components.size());
    std::copy(components.begin(), components.end(), color.components);
}

template<OperatorId Id>
void CContentWalker::SetColor(ColorState& color, const ColorOperator<Id>& op)
{
    if (GetState().are_colors_locked) return;
    color.count = std::min<std::uint32_t>(op.count, MostComponents);
    std::copy_n(op.components, color.count, color.components);
    color.pattern = op.pattern.data() ? AsDictionary(FindResource("Pattern", op.pattern)) : nullptr;
}

void CContentWalker::Handle(const Operator_CS& op)
{
    SelectColorSpace(GetState().stroke_color, op.name);
}
void CContentWalker::Handle(const Operator_cs& op)
{
    SelectColorSpace(GetState().fill_color, op.name);
}
void CContentWalker::Handle(const Operator_G& op)
{
    SetDeviceColor(GetState().stroke_color, ColorSpaceFamily::DeviceGray, {op.gray});
}
void CContentWalker::Handle(const Operator_g& op)
{
    SetDeviceColor(GetState().fill_color, ColorSpaceFamily::DeviceGray, {op.gray});
}
void CContentWalker::Handle(const Operator_RG& op)
{
    SetDeviceColor(GetState().stroke_color, ColorSpaceFamily::DeviceRGB, {op.r, op.g, op.b});
}
void CContentWalker::Handle(const Operator_rg& op)
{
    SetDeviceColor(GetState().fill_color, ColorSpaceFamily::DeviceRGB, {op.r, op.g, op.b});
}
void CContentWalker::Handle(const Operator_K& op)
{
    SetDeviceColor(GetState().stroke_color, ColorSpaceFamily::DeviceCMYK, {op.c, op.m, op.y, op.k});
}
void CContentWalker::Handle(const Operator_k& op)
{
    SetDeviceColor(GetState().fill_color, ColorSpaceFamily::DeviceCMYK, {op.c, op.m, op.y, op.k});
}
void CContentWalker::Handle(const Operator_SC& op)
{
    SetColor(GetState().stroke_color, op);
}
void CContentWalker::Handle(const Operator_SCN& op)
{
    SetColor(GetState().stroke_color, op);
}
void CContentWalker::Handle(const Operator_scn& op)
{
    SetColor(GetState().fill_color, op);
}

void CContentWalker::Handle(const Operator_sh& op)
{
    if (IDictionary* shading = AsDictionary(FindResource("Shading", op.name))) receiver_.PaintShading(*shading);
}

} // namespace QV::PDF::Content
