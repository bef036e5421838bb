#include "graphics/text/TextDrawer.h"

#include "fonts/matching/SystemFaces.h"
#include "platform/App.h"

namespace QV::Graphics {

namespace {

Text::Alignment ToAlignment(std::uint32_t alignment)
{
    return alignment == 1   ? Text::Alignment::Center
           : alignment == 2 ? Text::Alignment::Trailing
                            : Text::Alignment::Leading;
}

Text::Format ToFormat(const TextDrawStyle& style)
{
    Text::Format format;
    format.font = {style.family, MakeSimpleStyle(style.flags & TextFlag::Bold, style.flags & TextFlag::Italic)};
    format.size = style.font_size;
    format.alignment = ToAlignment(style.text_alignment);
    format.wraps = !(style.flags & TextFlag::NoWrapping);
    format.has_ellipsis = style.flags & TextFlag::Ellipsis;
    return format;
}

} // namespace

bool CTextDrawer::Measure(std::u16string_view text, const qv_size& bounds, const TextDrawStyle& style, qv_rect& result)
{
    layout_ = nullptr;
    const ISmartPtr<Text::FaceSource> faces = OS::GetSystemFaces();
    const Text::Format format = ToFormat(style);
    if (!faces->GetFace(format.font)) return false;
    // A width that was measured before, and rounded since, must be wide enough.
    const double width = bounds.width + 0.5;
    layout_ = MakeRef<Text::Layout>(std::u16string(text), format, width, bounds.height, faces);
    const Text::Layout::Metrics metrics = layout_->GetMetrics();
    const double free_width = width - metrics.full_width;
    text_x_ = format.alignment == Text::Alignment::Center     ? free_width / 2
              : format.alignment == Text::Alignment::Trailing ? free_width
                                                              : 0;
    const Text::Layout::Line& first = layout_->GetLines().front();
    result.width = metrics.full_width;
    result.height = metrics.height;
    result.y = first.baseline - first.height;
    return true;
}

void CTextDrawer::Draw(Drawing::Target& target, const qv_point& origin, const Drawing::Color& color) const
{
    if (layout_)
        Text::DrawLayout(target, {origin.x - text_x_, origin.y}, *layout_, *Drawing::Brush::CreateSolid(color));
}

} // namespace QV::Graphics

namespace QV {

ISmartPtr<Graphics::ITextMeasurer> CApp::CreateTextMeasurer()
{
    return MakeRef<Graphics::CTextDrawer>();
}

} // namespace QV
