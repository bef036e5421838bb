#include "xps/convert/PageMarkup.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "system/drawing/Shapes.h"

#include <algorithm>

namespace QV::XPS {

using Drawing::Verb;

namespace {

/// Lengths on the page: a ten-thousandth of a unit is seen nowhere.
std::string FormatLength(double value)
{
    if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
    std::string text = FormatFixed(value, 4);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

std::u16string FormatMatrix(const qv_matrix& matrix)
{
    std::string text;
    for (const double value : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f}) {
        if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
        text.append(text.empty() ? "" : ",").append(FormatShortest(value));
    }
    return FromUtf8(text);
}

std::u16string FormatColor(const SMarkupColor& color)
{
    std::string text = "#";
    for (const float part : {color.alpha, color.rgb[0], color.rgb[1], color.rgb[2]}) {
        const int value = int(std::lround(std::clamp(part, 0.0f, 1.0f) * 255));
        for (const int digit : {value >> 4, value & 15}) text += "0123456789ABCDEF"[digit];
    }
    return FromUtf8(text);
}

/// `precise` for shapes that a matrix may enlarge.
std::u16string FormatPath(const Drawing::Geometry& shape, bool precise = false)
{
    std::string text = shape.GetFillRule() == Drawing::FillRule::NonZero ? "F1" : "F0";
    const auto* point = shape.GetPath().points.data();
    const auto add_point = [&] {
        qv_point place{point->x, point->y};
        ++point;
        shape.GetMatrix().TransformPoint(place);
        if (!std::isfinite(place.x) || !std::isfinite(place.y)) ThrowError(Error::InvalidFormat);
        text.append(" ").append(precise ? FormatShortest(place.x) : FormatLength(place.x));
        text.append(",").append(precise ? FormatShortest(place.y) : FormatLength(place.y));
    };
    for (const Verb verb : shape.GetPath().verbs) {
        switch (verb) {
        case Verb::MoveTo:
        case Verb::MoveToHollow: text += " M"; break;
        case Verb::LineTo: text += " L"; break;
        case Verb::CubicTo: text += " C"; break;
        case Verb::Close: text += " Z"; continue;
        }
        for (int count = verb == Verb::CubicTo ? 3 : 1; count; --count) add_point();
    }
    return FromUtf8(text);
}

std::u16string_view GetCapName(Drawing::Cap cap)
{
    switch (cap) {
    case Drawing::Cap::Square: return u"Square";
    case Drawing::Cap::Round: return u"Round";
    case Drawing::Cap::Triangle: return u"Triangle";
    default: return u"Flat";
    }
}

void WritePen(XML::Node& path, double width, const Drawing::StrokeStyle& style)
{
    path.SetAttribute(u"StrokeThickness", FromUtf8(FormatShortest(width)));
    if (style.start_cap != Drawing::Cap::Flat) {
        const std::u16string_view cap = GetCapName(style.start_cap);
        for (const std::u16string_view name : {u"StrokeDashCap", u"StrokeEndLineCap", u"StrokeStartLineCap"})
            path.SetAttribute(name, cap);
    }
    if (style.join != Drawing::Join::Miter)
        path.SetAttribute(u"StrokeLineJoin", style.join == Drawing::Join::Round ? u"Round" : u"Bevel");
    else if (style.GetMiterLimit() != 10)
        path.SetAttribute(u"StrokeMiterLimit", FromUtf8(FormatShortest(style.GetMiterLimit())));
    if (std::none_of(style.dashes.begin(), style.dashes.end(), [](double dash) { return dash > 0; })) return;
    std::string dashes;
    // Markup wants pairs.
    for (std::size_t round = 0; round <= style.dashes.size() % 2; ++round)
        for (const double dash : style.dashes)
            dashes.append(dashes.empty() ? "" : " ").append(FormatShortest(std::max(dash, 0.0)));
    path.SetAttribute(u"StrokeDashArray", FromUtf8(dashes));
    if (style.dash_offset) path.SetAttribute(u"StrokeDashOffset", FromUtf8(FormatShortest(style.dash_offset)));
}

/// Characters that XML can't hold become blanks, one for each, since the letters are counted.
void AppendText(std::u16string_view text, std::u16string& out)
{
    for (std::size_t index = 0; index < text.size(); ++index) {
        const char16_t unit = text[index];
        const bool is_pair = unit >= 0xD800 && unit < 0xDC00 && index + 1 < text.size() && text[index + 1] >= 0xDC00 &&
                             text[index + 1] < 0xE000;
        if (is_pair)
            out.append(text.substr(index++, 2));
        else
            out += unit < 0x20 || (unit >= 0xD800 && unit < 0xE000) || unit >= 0xFFFE ? u' ' : unit;
    }
}

} // namespace

CPageMarkup::CPageMarkup(CPage& page)
    : page_(page),
      part_(page.GetXmlPart()),
      root_(*part_->GetXmlDocument()->GetRoot())
{}

void CPageMarkup::RestoreState()
{
    if (clips_.size() > 1) clips_.pop_back();
}

qv_rect CPageMarkup::GetVisibleArea() const
{
    return clips_.back() ? clips_.back()->bounds : page_.GetArea();
}

void CPageMarkup::Clip(const Drawing::GeometryPtr& shape)
{
    // Readers of XML give up on elements that lie deep in each other.
    constexpr std::size_t deepest = 100;
    constexpr double tolerance = 0.01;
    ClipPtr& clip = clips_.back();
    qv_rect bounds = GetVisibleArea();
    bounds.Intersect(shape->GetBounds());
    SClip inner{clip, shape, bounds, clip ? clip->depth + 1 : 1};
    qv_rect box, outer_box;
    if (shape->IsRectangle({}, box)) {
        // Most change nothing.
        const qv_rect around = GetVisibleArea();
        if (box.x <= around.x && box.y <= around.y && box.x + box.width >= around.x + around.width &&
            box.y + box.height >= around.y + around.height)
            return;
        if (clip && clip->shape->IsRectangle({}, outer_box))
            inner = {clip->outer, Drawing::Geometry::CreateRectangle(bounds), bounds, clip->depth};
    }
    if (inner.depth > deepest)
        inner = {clip->outer, Drawing::Combine(*clip->shape, *shape, Drawing::CombineMode::Intersection, tolerance),
                 bounds, clip->depth};
    clip = std::make_shared<const SClip>(std::move(inner));
}

XML::Node* CPageMarkup::AddElement(std::u16string_view name, const ClipPtr& clip)
{
    if (clip && clip->bounds.IsEmpty()) return nullptr;
    std::vector<ClipPtr> wanted;
    for (ClipPtr level = clip; level; level = level->outer) wanted.push_back(level);
    std::reverse(wanted.begin(), wanted.end());
    std::size_t shared = 0;
    while (shared < open_.size() && shared < wanted.size() && open_[shared].first == wanted[shared]) ++shared;
    open_.resize(shared);
    for (; shared < wanted.size(); ++shared) {
        XML::Node* canvas = (open_.empty() ? &root_ : open_.back().second)->AddChild(u"Canvas");
        canvas->SetAttribute(u"Clip", FormatPath(*wanted[shared]->shape));
        open_.emplace_back(wanted[shared], canvas);
    }
    return (open_.empty() ? &root_ : open_.back().second)->AddChild(name);
}

void CPageMarkup::NeedPart(const std::string& part_name)
{
    if (needed_parts_.insert(part_name).second) page_.AddRequiredResource(part_name);
}

void CPageMarkup::Fill(const Drawing::Geometry& shape, const SMarkupColor& color)
{
    EndText();
    if (shape.IsEmpty()) return;
    const std::u16string data = FormatPath(shape);
    XML::Node* path = AddElement(u"Path", clips_.back());
    if (!path) return;
    path->SetAttribute(u"Data", data);
    path->SetAttribute(u"Fill", FormatColor(color));
}

void CPageMarkup::Stroke(const Drawing::Geometry& shape, const qv_matrix& matrix, double width,
                         const Drawing::StrokeStyle& style, const SMarkupColor& color)
{
    EndText();
    if (shape.IsEmpty() || !matrix.IsInvertible()) return;
    // A pen that is as wide each way needs no matrix.
    const double scale = std::sqrt(std::fabs(matrix.GetDeterminant()));
    const double tolerance = scale * 1e-4;
    const bool is_even = std::fabs(std::fabs(matrix.a) - std::fabs(matrix.d)) < tolerance &&
                         std::fabs(std::fabs(matrix.b) - std::fabs(matrix.c)) < tolerance &&
                         std::fabs(matrix.a * matrix.c + matrix.b * matrix.d) < tolerance * scale;
    const std::u16string data = is_even ? FormatPath(*shape.Transformed(matrix)) : FormatPath(shape, true);
    XML::Node* path = AddElement(u"Path", clips_.back());
    if (!path) return;
    if (!is_even) path->SetAttribute(u"RenderTransform", FormatMatrix(matrix));
    path->SetAttribute(u"Data", data);
    path->SetAttribute(u"Stroke", FormatColor(color));
    WritePen(*path, is_even ? width * scale : width, style);
}

void CPageMarkup::AddGlyph(const SMarkupGlyph& glyph)
{
    constexpr double tolerance = 0.002;
    qv_matrix way = text_ ? glyph.matrix * text_->matrix.GetInverse() : qv_matrix();
    const bool goes_on = text_ && text_->font == glyph.font && text_->color == glyph.color &&
                         text_->is_bold == glyph.is_bold && text_->clip == clips_.back() &&
                         way.IsEqual({}, 0, tolerance) && std::fabs(way.f) < tolerance && way.e >= text_->last_origin;
    if (!goes_on) {
        EndText();
        if (!glyph.matrix.IsInvertible()) return;
        text_.emplace();
        text_->font = glyph.font;
        text_->matrix = glyph.matrix;
        text_->color = glyph.color;
        text_->is_bold = glyph.is_bold;
        text_->clip = clips_.back();
        way = {};
    } else {
        text_->indices += text_->last_index + FromUtf8(FormatLength((way.e - text_->last_origin) * 100)) + u";";
    }
    const std::size_t before = text_->text.size();
    AppendText(glyph.text.empty() ? std::u16string_view(u" ") : glyph.text, text_->text);
    const std::size_t units = text_->text.size() - before;
    std::string index = units > 1 ? "(" + std::to_string(units) + ":1)" : "";
    text_->last_index = FromUtf8(index + std::to_string(glyph.index) + ",");
    text_->last_origin = way.e;
    text_->last_advance = glyph.advance;
}

void CPageMarkup::EndText()
{
    if (!text_) return;
    const SText text = *std::exchange(text_, std::nullopt);
    // The size stands in the element, as others read it; the matrix has the rest.
    const double size = std::hypot(text.matrix.c, text.matrix.d);
    const qv_matrix matrix = qv_matrix::Scaling(1 / size, -1 / size) * text.matrix;
    const std::u16string transform = FormatMatrix(matrix);
    XML::Node* glyphs = AddElement(u"Glyphs", text.clip);
    if (!glyphs) return;
    const bool is_upright = matrix.IsEqual({}, 0, 1e-6);
    if (!is_upright) glyphs->SetAttribute(u"RenderTransform", transform);
    glyphs->SetAttribute(u"OriginX", is_upright ? FromUtf8(FormatLength(matrix.e)) : u"0");
    glyphs->SetAttribute(u"OriginY", is_upright ? FromUtf8(FormatLength(matrix.f)) : u"0");
    glyphs->SetAttribute(u"FontRenderingEmSize", FromUtf8(FormatShortest(size)));
    glyphs->SetAttribute(u"FontUri", MakeRelativePath(text.font, page_.GetFolder()));
    if (text.is_bold) glyphs->SetAttribute(u"StyleSimulations", u"BoldSimulation");
    glyphs->SetAttribute(u"UnicodeString", (text.text.starts_with(u'{') ? u"{}" : u"") + text.text);
    glyphs->SetAttribute(u"Indices", text.indices + text.last_index +
                                         FromUtf8(FormatLength(std::max(text.last_advance, 0.0) * 100)));
    glyphs->SetAttribute(u"Fill", FormatColor(text.color));
    NeedPart(text.font);
}

void CPageMarkup::AddImage(const std::string& part_name, const qv_matrix& matrix, double opacity,
                           const Drawing::Geometry* shape)
{
    EndText();
    const ISmartPtr<CXPSImage> image = page_.GetResources().FindImage(part_name);
    const qv_size size = image ? image->GetSize() : qv_size();
    if (!(size.width > 0 && size.height > 0) || !matrix.IsInvertible()) return;
    const qv_matrix place = qv_matrix(1 / size.width, 0, 0, -1 / size.height, 0, 1) * matrix;
    const std::u16string transform = FormatMatrix(place);
    const std::u16string width = FromUtf8(FormatShortest(size.width)), height = FromUtf8(FormatShortest(size.height));
    const std::u16string data = shape ? FormatPath(*shape->Transformed(place.GetInverse()), true)
                                      : u"M 0,0 L " + width + u",0 " + width + u"," + height + u" 0," + height + u" Z";
    XML::Node* path = AddElement(u"Path", clips_.back());
    if (!path) return;
    path->SetAttribute(u"RenderTransform", transform);
    path->SetAttribute(u"Data", data);
    if (opacity < 1) path->SetAttribute(u"Opacity", FromUtf8(FormatLength(opacity)));
    XML::Node& brush = *path->AddChild(u"Path.Fill")->AddChild(u"ImageBrush");
    brush.SetAttribute(u"ImageSource", MakeRelativePath(part_name, page_.GetFolder()));
    for (const std::u16string_view box : {u"Viewbox", u"Viewport"}) {
        brush.SetAttribute(box, u"0,0," + width + u"," + height);
        brush.SetAttribute(std::u16string(box) + u"Units", u"Absolute");
    }
    brush.SetAttribute(u"TileMode", u"None");
    NeedPart(part_name);
}

} // namespace QV::XPS
