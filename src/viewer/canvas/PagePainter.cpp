/*
 * Paints the visible pages of a canvas in slices of time. Begin fills the background, draws the
 * frames and decides about the cache. Then DrawNextBlocks walks the pages from position_ and
 * answers true when it stops early, so the same painter has to be called again to go on. A page
 * goes straight to the target, or into a picture of its own that is copied there after each block.
 * has_begun_, has_failed_ and picture_ describe the page at position_ and carry over between
 * calls.
 */
#include "viewer/canvas/PagePainter.h"

#include "graphics/contexts/BitmapContext.h"
#include "platform/Log.h"
#include "viewer/OptionsGuard.h"

namespace QV::Viewer {

namespace {

using Clock = std::chrono::steady_clock;
using Graphics::IDrawingContextEx;

/// Around the text of a label, in pixels.
constexpr double LabelMargin = 4;

} // namespace

// The origin and the list of pages are those of this moment: a canvas that scrolls afterwards
// needs another painter.
CPagePainter::CPagePainter(CCanvas& canvas, const CViewerConfig& config, const DocControllerPtr& controller,
                           const qv_rect& area)
    : canvas_(canvas),
      config_(config),
      controller_(controller),
      area_(area),
      origin_(canvas.GetDocumentOrigin()),
      cache_(canvas.GetPageCache()),
      pages_(canvas.GetVisiblePages())
{}

qv_rect CPagePainter::GetViewRect(std::int32_t page) const
{
    // GetPageRect counts from the document's origin: a page at x 300 with an origin of -200 is
    // drawn at x 100.
    qv_rect rect;
    canvas_.GetPageRect(page, rect);
    rect.x += origin_.x;
    rect.y += origin_.y;
    return rect;
}

bool CPagePainter::Begin(IDrawingContextEx& target)
{
    target.EraseBackground(config_.GetBackgroundColor(), 1, true);
    // The cache serves all visible pages or none: those it lacks must fit into its budget
    // together. Otherwise even pages that it has are drawn anew.
    std::uint64_t needed = 0;
    for (const std::int32_t page : pages_) needed += DrawFrame(target, page);
    uses_cache_ = cache_ && needed <= cache_->GetBudget();
    return DrawNextBlocks(target);
}

/// Answers how many bytes the picture of the page will take.
std::uint64_t CPagePainter::DrawFrame(IDrawingContextEx& target, std::int32_t page)
{
    qv_rect rect = GetViewRect(page);
    const bool is_kept = cache_ && cache_->Has(page);
    // Four bytes a pixel: a page of 800 by 1000 pixels needs 3,200,000.
    const std::uint64_t bytes = is_kept ? 0 : std::uint64_t(rect.width) * std::uint64_t(rect.height) * 4;
    target.DrawRectangle(rect, {.color = config_.GetPageColor()}, true);

    const CViewerThumbs* thumbs = canvas_.GetThumbs();
    const bool is_selected = thumbs && thumbs->IsSelected(page);
    const double width = is_selected ? thumbs->GetSelectionWidth() : config_.GetPageBorderWidth();
    if (width == 0) return bytes;
    // A stroke lies half on either side of its line. For a width of 4 the rectangle grows by 2,
    // which keeps the frame off the page.
    rect.InflateXY(width / 2, width / 2);
    const CColorValue color = is_selected ? thumbs->GetSelectionColor() : config_.GetPageBorderColor();
    target.DrawRectangle(rect, {.color = color, .strokes = true, .width = width}, true);
    return bytes;
}

// position_ moves on only when a page is finished or skipped. A limit of 0 means no clock: all
// pages are then drawn to their end in this call.
bool CPagePainter::DrawNextBlocks(IDrawingContextEx& target)
{
    // All pages share the time of one block: a pane of thumbnails has hundreds.
    const std::uint32_t limit = target.GetOptions().block_milliseconds;
    const auto end = Clock::now() + std::chrono::milliseconds(limit);
    OptionsGuard options(target);
    for (; position_ < pages_.size(); ++position_) {
        const std::int32_t page = pages_[position_];
        // A page that has gone since the list was made gets an empty place, so the test below
        // skips it.
        const qv_rect place = canvas_.HasPage(page) ? GetViewRect(page) : qv_rect();
        // Without a controller no page is wanted, which is why DrawBlock and DrawLabel can use it
        // unchecked.
        const bool is_wanted = controller_ && !controller_->GetViewable().IsMarkedPage(std::uint32_t(page));
        if (!is_wanted || qv_rect(place).Intersect(area_).IsEmpty()) continue;

        if (limit) {
            // A page gets what the earlier ones left: 20 milliseconds when 30 of 50 are gone. Less
            // than a whole one counts as over, because passing on 0 would mean no limit.
            const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now()).count();
            if (left <= 0) return true;
            options.LimitBlocks(std::uint32_t(left));
        }
        while (DrawPage(target, page, place)) {
            if (limit) return true;
        }
        DrawLabel(target, page, place);
        // Both belong to the page just finished. If they stayed, the next page would be taken for
        // its continuation.
        has_begun_ = false;
        picture_ = nullptr;
    }
    return false;
}

// True while the page has more to draw. The cache is asked before the first block only, and a
// picture found there finishes the page at once. Without a picture the blocks go directly to the
// target, and nothing is kept.
bool CPagePainter::DrawPage(IDrawingContextEx& target, std::int32_t page, const qv_rect& place)
{
    if (uses_cache_ && !has_begun_) {
        if (const CPageCache::Found found = cache_->Find(page); found.picture) {
            Log::WriteLine(5, "Page from cache: ", page);
            DrawPagePicture(target, canvas_, found, place);
            return false;
        }
        picture_ = CreatePicture(target, place);
    }
    if (picture_) return DrawToPicture(target, page, place);
    if (!has_begun_) Log::WriteLine(5, "Page w/o cache: ", page);
    return DrawBlock(target, page, place.GetOrigin());
}

/// Null when there can't be one of that size.
CPagePainter::Picture CPagePainter::CreatePicture(const IDrawingContextEx& target, const qv_rect& place) const
{
    // A side below 1 would be cut to 0 pixels by the casts.
    constexpr double largest = Drawing::Bitmap::LargestSide;
    if (place.width < 1 || place.height < 1 || place.width > largest || place.height > largest) return nullptr;
    try {
        Picture picture = target.CreateCompatibleContext(std::uint32_t(place.width), std::uint32_t(place.height));
        picture->EraseBackground(config_.GetPageColor(), 1, true);
        // Copying it is much faster so, and scrolling does little else.
        picture->GetBitmap()->SetOpaque(true);
        return picture;
    } catch (const CException& error) {
        Log::WriteLine(5, "Page without picture: ", error.what());
        return nullptr;
    }
}

bool CPagePainter::DrawToPicture(IDrawingContextEx& target, std::int32_t page, const qv_rect& place)
{
    if (!has_begun_) Log::WriteLine(5, "Page to cache: ", page);
    // The picture holds nothing but this page, so the page starts at its corner. It reaches the
    // cache only when complete and without failure, but is shown after every block.
    const bool has_more = DrawBlock(*picture_, page, {});
    if (!has_more && !has_failed_) cache_->Add(page, picture_);
    DrawPagePicture(target, canvas_, {picture_, canvas_.GetZoom(), canvas_.GetRotation()}, place);
    return has_more;
}

bool CPagePainter::DrawBlock(IDrawingContextEx& target, std::int32_t page, const qv_point& origin)
{
    try {
        // The mark is set before drawing starts, so the next call continues instead of starting
        // over.
        if (std::exchange(has_begun_, true)) return target.ContinueRendering(false);
        Log::WriteLine(6, "Page block");
        has_failed_ = false;
        return controller_->DrawPage(target, page, origin);
    } catch (const std::exception& error) {
        Log::WriteLine(2, "Page block failed ", error.what());
        // Keeps the partial picture out of the cache. The answer false lets the caller go on to
        // the next page.
        has_failed_ = true;
        target.ContinueRendering(true);
        return false;
    }
}

void CPagePainter::DrawLabel(IDrawingContextEx& target, std::int32_t page, const qv_rect& place) const
{
    const CViewerThumbs* thumbs = canvas_.GetThumbs();
    if (!thumbs || thumbs->GetLabelMode() == LabelMode::None) return;
    const double border = config_.GetPageBorderWidth();
    const CColorValue frame = thumbs->IsSelected(page) ? thumbs->GetSelectionColor() : config_.GetPageBorderColor();
    const bool is_below = thumbs->GetLabelMode() == LabelMode::BelowPage;
    // Label sizes are for 96 pixels an inch: 12 becomes 18 at 144.
    Graphics::TextDrawStyle style{.font_size = double(thumbs->GetLabelSize()) * config_.GetResolution() / 96,
                                  .flags = Graphics::TextFlag::Ellipsis,
                                  .family = u"Calibri",
                                  .horizontal_placement = is_below ? 1u : 3u,
                                  .vertical_placement = is_below ? 0u : 6u};
    const std::u16string label = controller_->GetViewable().GetPageLabel(std::uint32_t(page));
    // The label takes the gap under the page, less a border above and below: with a gap of 20 and
    // a border of 1 it is 18 high and reaches 10 beyond the page on either side.
    if (is_below) {
        const double gap = config_.GetPageGap();
        const qv_rect rect{place.x - gap / 2, place.GetMaxY() + border, place.width + gap, gap - 2 * border};
        const CColorValue background = config_.GetBackgroundColor();
        return target.DrawText(style, rect, label, frame, &background, LabelMargin);
    }
    const qv_rect rect(place.x, place.y + border, place.width + border, place.height);
    target.DrawText(style, rect, label, config_.GetPageColor(), &frame, LabelMargin);
}

void DrawPagePicture(IDrawingContextEx& target, const CCanvas& canvas, const CPageCache::Found& found,
                     const qv_rect& place)
{
    // Ratios from 1 to just below 1.001 count as unchanged, and the picture is copied without a
    // matrix.
    const double ratio = canvas.GetZoom() / found.zoom;
    if (std::trunc(ratio * 1000) == 1000 && found.rotation == canvas.GetRotation())
        return found.picture->DrawContext(target, place.x, place.y, nullptr);
    const Drawing::PixelSize size = found.picture->GetBitmap()->GetSize();
    // Turning and scaling work about the origin, so the picture's middle goes there first and then
    // to the middle of the place. At ratio 2 a picture of 200 by 100 moves by -100 and -50,
    // doubles, and moves by 200 and 100 into its place of 400 by 200.
    qv_matrix matrix = qv_matrix::Translation(-size.width / 2.0, -size.height / 2.0);
    matrix.Rotate(double(canvas.GetRotation()) - found.rotation, true);
    matrix.Scale(ratio, ratio, true);
    matrix.Translate(place.width / 2, place.height / 2, true);
    found.picture->DrawContext(target, place.x, place.y, &matrix);
}

void DrawHighlight(IDrawingContextEx& target, CCanvas& canvas, const CViewerConfig& config)
{
    const std::int32_t page = canvas.GetHighlightPage();
    if (!canvas.IsVisible(page)) return;
    const Graphics::RegionPtr region = canvas.GetHighlightRegion();
    if (!region) return;
    target.DrawRegion(*region, canvas.GetPageViewMatrix(page), IDrawingContextEx::RegionMode::Highlight, 0,
                      {.color = config.GetAccentColor()});
}

} // namespace QV::Viewer
