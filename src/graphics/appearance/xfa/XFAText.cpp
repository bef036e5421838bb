#include "graphics/appearance/xfa/XFAText.h"

#include "fonts/matching/FontMetrics.h"
#include "fonts/matching/SystemFaces.h"

namespace QV::Graphics {

using namespace XFA;

static Text::Format MakeFormat(std::u16string_view text, const Font& font, const Para& para, bool wraps)
{
    Text::Format format;
    format.font = {font.family, MakeSimpleStyle(font.weight >= 700, font.is_italic)};
    format.size = font.size;
    format.wraps = wraps;
    format.is_right_to_left = Text::StartsRightToLeft(text);
    const bool begins_at_side = (para.alignment == TextAlignment::Right) == format.is_right_to_left;
    format.alignment = para.alignment == TextAlignment::Center ? Text::Alignment::Center
                       : begins_at_side                        ? Text::Alignment::Leading
                                                               : Text::Alignment::Trailing;
    return format;
}

namespace {

struct LineHeights {
    Text::LineSpacing spacing;
    /// Of all lines.
    double total = 0;
};

} // namespace

static LineHeights GetLineHeights(const Text::Format& format, double line_height, std::u16string_view first_line,
                                  std::size_t line_count)
{
    const auto metrics = CFontMetrics::CreateFromSystemFont(format.font);
    const double size = format.size;
    // Lies between two lines, but not below the last one.
    const double leading = 0.2 * size;
    const double descent = metrics->GetDescent() * size;
    const double ascent = std::max(metrics->GetAscent() * size, size - descent);
    const double lines = double(line_count);
    if (line_height > 0) {
        // Forms set small print closer than its letters are high. The last line shows them whole all the same.
        const double text_height = std::max(line_height - leading, ascent + descent);
        return {{line_height, text_height - descent}, line_height * (lines - 1) + text_height};
    }
    // Accents on capitals need more room than the other lines leave them.
    const double gap = metrics->GetInkHeight(first_line) > 1 ? std::max(metrics->GetExtraHeight() * size, 0.0) : 0;
    const double height = leading + ascent + descent;
    return {{height, ascent + gap}, height * lines - leading + gap};
}

bool DrawFormText(Drawing::Target& target, std::u16string_view text, const qv_rect& rect, const Font& font,
                  const Para& para, bool wraps)
{
    const qv_rect box = para.margins.Cut(rect);
    const double scale_x = font.horizontal_scale / 100.0, scale_y = font.vertical_scale / 100.0;
    if (text.empty() || box.IsEmpty() || scale_x == 0 || scale_y == 0) return true;
    const ISmartPtr<Text::FaceSource> faces = OS::GetSystemFaces();
    const Text::Format format = MakeFormat(text, font, para, wraps);
    if (!faces->GetFace(format.font)) return false;

    // Letters are laid out as they are, and scaled when they are drawn. A width that was measured before, and rounded
    // since, must be wide enough.
    const qv_size size(box.width / scale_x + 0.5, box.height / scale_y);
    const auto layout = MakeRef<Text::Layout>(std::u16string(text), format, size.width, size.height, faces);
    const std::vector<Text::Layout::Line>& lines = layout->GetLines();
    const LineHeights heights =
        GetLineHeights(format, para.line_height, text.substr(0, lines.front().length), lines.size());
    layout->SetLineSpacing(heights.spacing);
    const double free_height = std::max(size.height - heights.total, 0.0) * scale_y;
    qv_point origin = box.GetOrigin();
    if (para.vertical_alignment == Text::VerticalAlignment::Center) origin.y += free_height / 2;
    if (para.vertical_alignment == Text::VerticalAlignment::Bottom) origin.y += free_height;

    const Drawing::ClipGuard clip(target, *Drawing::Geometry::CreateRectangle(box));
    const Drawing::StateGuard state(target);
    target.SetTransform(qv_matrix::ScalingAt(origin, scale_x, scale_y) * target.GetTransform());
    Text::DrawLayout(target, origin, *layout, *Drawing::Brush::CreateSolid(ToDrawingColor(font.color)));
    return true;
}

} // namespace QV::Graphics
