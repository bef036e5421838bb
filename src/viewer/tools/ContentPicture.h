// The picture of a page that is edited object by object.
#pragma once

#include "content/RichContent.h"
#include "system/Timer.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

/// Kept as long as content and view stay the same. After a change of the zoom it is shown stretched until the view has
/// been at rest for a while, as the configuration says.
class CContentPicture final : private OS::ITimer {
public:
    CContentPicture(CCanvas& canvas, const CViewerConfig& config) : canvas_(canvas), config_(config) {}

    /// `matrix` leads from the content to the page as it is shown at zoom 1.
    void Draw(Graphics::IDrawingContextEx& target, Content::CRichContent& content, std::int32_t page,
              const qv_rect& box, const qv_matrix& matrix);
    void Drop();

private:
    void OnTimer() override;
    void DrawObjects(Graphics::IDrawingContextEx& target, Content::CRichContent& content, const qv_rect& box,
                     const qv_matrix& matrix) const;

    CCanvas& canvas_;
    const CViewerConfig& config_;
    CPageCache::Found kept_;
    /// Of the content, when it was drawn.
    std::uint64_t change_ = 0;
    ISmartPtr<IRefObject> timer_;
};

} // namespace QV::Viewer
