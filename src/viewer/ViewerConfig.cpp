/*
 * Keeps the options of a viewer consistent while a host sets them. Setters that have a rule clamp
 * or widen the value at once, and GetRenderOptions reads the results directly. The viewer hears of
 * changes only through the event that Apply sends.
 */
#include "viewer/ViewerConfig.h"

namespace QV::Viewer {

using namespace PDF::AnnotationType;

namespace {

constexpr std::uint32_t ChoosableTypes = 0x0FFFFFFF & ~Popup;
/// How long one block of a page may take: pointer and keys wait for it.
constexpr std::uint32_t BlockMilliseconds = 15;

} // namespace

void CViewerConfigPDF::SetAnnotMaskA(std::uint32_t mask)
{
    drawn_ = (mask & ChoosableTypes) | reached_;
}

void CViewerConfigPDF::SetAnnotMaskB(std::uint32_t mask)
{
    reached_ = (mask & ChoosableTypes) | edited_;
    drawn_ |= reached_;
}

void CViewerConfigPDF::SetAnnotMaskC(std::uint32_t mask)
{
    edited_ = (mask & ChoosableTypes) | (edits_fields_ ? Widget : 0);
    reached_ |= edited_;
    drawn_ |= reached_;
}

void CViewerConfigPDF::SetWidgetFlag(bool on)
{
    edits_fields_ = on;
    // Turned off, Widget stays in edited_ until the mask is set the next time.
    if (on) SetAnnotMaskC(edited_);
}

Graphics::RenderOptions CViewerConfig::GetRenderOptions() const
{
    Graphics::RenderOptions options;
    options.text_antialias_mode = text_antialias_mode_;
    options.resample_filter = resample_filter_;
    options.block_exponent = std::int32_t(std::min(block_exponent_, 31u));
    options.block_milliseconds = block_exponent_ ? BlockMilliseconds : 0;
    options.resolution = look_.resolution;
    options.outline_color = look_.text_color;
    return options;
}

void CViewerConfig::SetViewMode(ViewMode mode)
{
    if (mode == ViewMode::Thumbnails) LimitThumbnails();
    view_mode_ = mode;
}

void CViewerConfig::SetResolution(std::uint32_t resolution)
{
    look_.resolution = std::max(resolution, 32u);
}

std::uint32_t CViewerConfig::SetCacheLimit(std::uint32_t units)
{
    return cache_limit_ = std::min(units, 1024u);
}

void CViewerConfig::SetVerticalMargin(std::uint32_t margin)
{
    // Too small a margin becomes the gap: 3 with a gap of 7 gives 7.
    vertical_margin_ = std::max(margin, page_gap_);
}

void CViewerConfig::SetHorizontalMargin(std::uint32_t margin)
{
    horizontal_margin_ = std::max(margin, page_gap_);
}

void CViewerConfig::SetPageGap(std::uint32_t gap)
{
    // The lower bound of 1 can't clash with the margins, which are never below the gap and so
    // never below 1.
    page_gap_ = std::min({std::max(gap, 1u), vertical_margin_, horizontal_margin_});
}

void CViewerConfig::SetScrollStep(std::uint32_t step)
{
    scroll_step_ = std::max(step, 4u);
}

void CViewerConfig::LimitThumbnails()
{
    follows_links_ = false;
    pdf_.SetControllerMode(0);
    // This comes before the masks: while the flag is on, an edit mask of 0 would still get Widget,
    // and mask B keeps whatever C holds.
    pdf_.SetWidgetFlag(false);
    pdf_.SetAnnotMaskC(0);
    pdf_.SetAnnotMaskB(0);
}

void CViewerConfig::Apply()
{
    // Setters called since the mode was chosen may have switched some of it on again.
    if (ShowsThumbnails()) LimitThumbnails();
    ViewerEvent event(EventCode::Configured);
    listener_.OnEvent(event);
}

} // namespace QV::Viewer
