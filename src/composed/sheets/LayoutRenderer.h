// Draws a sheet.
#pragma once

#include "composed/sheets/LayoutDocument.h"
#include "graphics/contexts/DrawingContext.h"

#include <optional>

namespace QV::Layout {

/// What lies behind the pages, one page after the other with its own decorations, then what lies over them. Where the
/// context wants blocks, each block is a page. What can't be drawn is left out; the result code tells of it.
class CLayoutRenderer final : public Graphics::IRenderer {
public:
    CLayoutRenderer(Graphics::IDrawingContextEx& context, CPage& sheet, std::uint32_t annotation_mask);

    void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) override;
    bool RenderNextBlock() override;
    std::uint32_t GetResultCode() const override { return result_; }

private:
    void DrawPlaceholder(std::uint32_t index);
    void DrawSourcePage(const CPlaceholder& placeholder, std::uint32_t page);
    void DrawDecoration(const DecoPtr& decoration, const SDecoPlace& place, const qv_point& corner);
    template<class Draw>
    void Try(const char* what, std::uint32_t index, Draw draw);

    /// Sheets may be removed between two blocks.
    ISmartPtr<CPage> sheet_;
    ISmartPtr<CLayoutDocument> document_;
    std::uint32_t sheet_index_;
    std::uint32_t annotation_mask_;
    Drawing::TargetPtr context_target_, target_;
    Graphics::RenderOptions options_;
    bool draws_all_;
    std::optional<Drawing::ClipGuard> area_;
    std::uint32_t flags_ = 0;
    std::uint32_t next_ = 0;
    std::uint32_t result_ = 0;
};

} // namespace QV::Layout
