// Shows all documents that have no controller of their own.
#pragma once

#include "platform/documents/OutlineItem.h"
#include "viewer/DocController.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

/// A link as hosts hear of it.
class CLinkItem final : public CRefCounter<ILinkItem> {
public:
    explicit CLinkItem(const ISmartPtr<IHotSpot>& hot_spot);

    bool IsLocal() const override { return local_ != nullptr; }
    std::uint32_t GetPageIndex() const override;
    qv_point GetPoint() const override;
    std::u16string GetTarget() const override;
    /// Whether it is found again there: documents answer another object each time.
    bool IsSameLink(IHotSpot& other) const;
    IHotSpot& GetHotSpot() const { return *hot_spot_; }

private:
    ISmartPtr<IHotSpot> hot_spot_;
    /// One of the two, or none.
    IHotSpotLocalLink* local_;
    IHotSpotExtLink* external_;
};

class CCustomController final : public CRefCounter<IViewerDocController> {
public:
    CCustomController(CCanvas& canvas, CViewerConfig& config, IBaseDocument& source, IDocumentProvider& viewable);

    bool DrawPage(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_point& origin) override;
    void DrawOverlay(Graphics::IDrawingContextEx& target) override;
    bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnKey(std::uint32_t key, std::uint32_t flags) override;
    void DrawPageImage(Graphics::IDrawingContextEx& context, std::int32_t page, const qv_matrix& matrix,
                       bool draw_controls) override;
    /// Follows links and entries of tables of contents that are such places.
    void Navigate(IRefObject& object) override;
    void SetFocused(bool focused) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::int32_t page, qv_matrix& matrix, std::uint32_t flags) override;
    void SetTool(bool tool_mode, ITool* tool) override;
    void Refresh(bool tool_mode, ITool* tool) override { SetTool(tool_mode, tool); }
    void DropObjects() override;
    ControllerKind GetControllerKind() const override { return IsXPS() ? ControllerKind::XPS : ControllerKind::Other; }
    void OnHighlight(IRefObject* object, std::int32_t page, bool about_to_change) override;
    double GetUnitsPerInch() const override { return viewable_->GetUnitsPerInch(); }
    IDocumentProvider& GetViewable() const override { return *viewable_; }
    IBaseDocument& GetSourceDocument() const override { return *source_; }
    ISmartPtr<Content::IRichContentEx> GetPageContent(std::int32_t page, qv_rect& box, qv_matrix& matrix,
                                                      std::uint32_t options, bool& uses_matrix) override;

private:
    using LinkPtr = ISmartPtr<CLinkItem>;

    bool IsXPS() const;
    /// The kinds of annotations that are drawn with the pages.
    std::uint32_t GetAnnotationMask() const;
    qv_matrix GetPageMatrix(std::int32_t page) const;
    ISmartPtr<IHotSpot> FindLink(std::int32_t x, std::int32_t y) const;
    bool Tell(const LinkPtr& link, LinkAction action);
    void OnLinkHover(std::int32_t x, std::int32_t y);
    void OnLinkPress();
    void OnLinkRelease();

    CCanvas& canvas_;
    CViewerConfig& config_;
    const ISmartPtr<IBaseDocument> source_;
    const ISmartPtr<IDocumentProvider> viewable_;
    /// Under the pointer, and where the button went down.
    LinkPtr link_;
    LinkPtr pressed_link_;
    bool is_tool_mode_ = false;
};

} // namespace QV::Viewer
