/*
 * Draws a page's content by way of a kept picture, or directly where the picture would be too
 * large. `Draw` makes the picture, and shows it stretched while zoom or rotation differ from those
 * it was made for. The timer then drops it and asks for a repaint, whose `Draw` makes a new one.
 */
#include "viewer/tools/ContentPicture.h"

#include "viewer/OptionsGuard.h"
#include "viewer/canvas/PagePainter.h"

namespace QV::Viewer {

/// Budgets for pictures are set in these units.
constexpr double BudgetUnit = 1'232'896;

void CContentPicture::Drop()
{
    kept_ = {};
    timer_ = nullptr;
}

void CContentPicture::OnTimer()
{
    Drop();
    canvas_.RaiseEvent(EventCode::Repaint);
}

void CContentPicture::DrawObjects(Graphics::IDrawingContextEx& target, Content::CRichContent& content,
                                  const qv_rect& box, const qv_matrix& matrix) const
{
    // The rest of a block would have nobody who asks for it.
    OptionsGuard options(target);
    options.DrawInOneGo();
    target.StartRendering(Graphics::CreateRichContentRenderer(target, content), &matrix, &box,
                          config_.GetPDFInteractionFlags());
}

void CContentPicture::Draw(Graphics::IDrawingContextEx& target, Content::CRichContent& content, std::int32_t page,
                           const qv_rect& box, const qv_matrix& matrix)
{
    qv_rect place;
    if (!canvas_.IsVisible(page) || !canvas_.GetPageRect(page, place)) return;
    const qv_point origin = canvas_.GetDocumentOrigin();
    place.x += origin.x;
    place.y += origin.y;
    const qv_matrix view = matrix * canvas_.GetPageViewMatrix(page);

    if (std::exchange(change_, content.GetChangeNumber()) != change_) kept_ = {};
    const bool is_current = kept_.picture && kept_.zoom == canvas_.GetZoom() && kept_.rotation == canvas_.GetRotation();
    const std::uint32_t delay = config_.GetCacheRetention();
    // Without a delay nothing is shown stretched: the old picture goes at once and a new one is
    // made below.
    if (!is_current && delay == 0) kept_ = {};
    const double width = std::floor(place.width), height = std::floor(place.height);
    // With a limit of 1, a page of 500 by 600 pixels counts 1,200,000 and is kept; one of 600 by
    // 600 counts 1,440,000 and is drawn directly.
    const bool can_keep = width >= 1 && height >= 1 && width * height * 4 < config_.GetCacheLimit() * BudgetUnit;
    if (!kept_.picture && can_keep) {
        const auto picture = target.CreateCompatibleContext(std::uint32_t(width), std::uint32_t(height));
        picture->EraseBackground(config_.GetPageColor(), 1, true);
        // Shifted so that the page's corner, say at (120, 80) on the target, falls on (0, 0) of
        // the picture.
        DrawObjects(*picture, content, box, view * qv_matrix::Translation(-place.x, -place.y));
        kept_ = {picture, canvas_.GetZoom(), canvas_.GetRotation()};
    } else if (kept_.picture && !is_current) {
        // Replaced on every draw with a stale picture, so the delay counts from the last one.
        timer_ = OS::CreateTimer(this, delay);
    }
    if (kept_.picture) return DrawPagePicture(target, canvas_, kept_, place);
    target.DrawRectangle(place, {.color = config_.GetPageColor()}, false);
    DrawObjects(target, content, box, view);
}

} // namespace QV::Viewer
