// The tool that edits the objects of a page.
#pragma once

#include "viewer/tools/ContentPicture.h"
#include "viewer/tools/FrameToolState.h"
#include "viewer/tools/SelectedObjects.h"
#include "viewer/tools/controls/PageTextControl.h"
#include "viewer/tracking/RichShapeTool.h"

namespace QV::Viewer {

/// While it has a page, it draws that from its objects, in place of the document. Text and shapes are edited by a
/// control and by the shape tool, which get the pointer then.
class CToolPageContent final : public CFrameToolState<IToolPageContent>, private IShapeToolOwner {
public:
    CToolPageContent(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller);
    ~CToolPageContent() override;

    // ITool

    bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnKey(std::uint32_t key, std::uint32_t flags) override;
    void DrawBackLayer(Graphics::IDrawingContextEx& context) override;
    void SetController(IViewerDocController* controller) override;
    void SetFocused(bool focused) override;
    void OnPageCacheCleared() override { picture_.Drop(); }
    void Commit() override;

    // IToolState

    void SetPageIndex(std::int32_t page) override;
    void SetAutoScroll(bool on) override;
    void Reset() override;
    std::uint32_t GetCursor(std::int32_t x, std::int32_t y) override;

    // IToolPageContent

    ISmartPtr<Content::IRichContent> GetPageContent() const override { return content_; }
    IRichTextEditor* GetTextEditor() override { return text_control_ ? &text_control_->GetTextEditor() : nullptr; }
    bool GetMultiSelect() const override { return selects_several_; }
    void SetMultiSelect(bool on) override;
    ContentMode GetMode() const override { return mode_; }
    void SetMode(ContentMode mode) override;
    std::uint32_t GetOptions() const override { return options_; }
    void SetOptions(std::uint32_t options) override { options_ = options; }
    std::uint32_t GetContentFlags() const override { return content_flags_; }
    void SetContentFlags(std::uint32_t flags) override { content_flags_ = flags; }
    bool IsUndoRecording() const override;
    void SetUndoRecording(bool on) override;
    qv_point GetPressPoint() const override { return press_; }
    qv_point GetCurrentPoint() const override { return current_; }
    void Invalidate(bool page) override;
    std::uint32_t GetSelectionCount() const override { return std::uint32_t(selection_.size()); }
    std::int32_t GetFocusIndex() const override { return std::int32_t(selection_.size()) - 1; }
    TrunkPtr GetSelected(std::uint32_t index) const override;
    void Select(Content::IObjectTrunk& object, bool add, bool focus) override;
    void ClearSelection(bool keep_focus) override;

private:
    using TextControlPtr = ISmartPtr<Controls::CPageTextControl>;
    enum class LinePart { None, Start, End, /** Both ends move. */ Body };

    // IShapeToolOwner
    void NotifyFigureChanged() override { Announce(FigureEdited); }
    void NotifyShapeCreated() override { Announce(Completed); }
    void NotifyShapeChanged() override { Announce(ShapeEdited); }

    // The page
    void ReleaseContent();
    void BindContent(std::int32_t page);
    /// From the content to the page as it is shown at zoom 1.
    qv_matrix GetContentMatrix() const { return uses_matrix_ ? content_matrix_ : qv_matrix(); }
    qv_matrix GetContentView() const { return GetContentMatrix() * GetViewMatrix(page_); }
    qv_rect GetContentArea() const { return uses_matrix_ ? content_box_ : GetPageArea(); }
    void PlaceTracker();

    // Editors
    bool CanEnter(ContentMode mode) const;
    void EnterMode();
    void OpenText(const TrunkPtr& object);
    void OpenShapeTool(const TrunkPtr& object);
    void CloseEditors();
    void PlaceText();
    bool IsEditing() const { return text_control_ || shape_tool_; }
    bool SendToEditors(std::int32_t x, std::int32_t y, std::uint32_t message);

    // Selecting
    TrunkPtr FindObjectAt(const qv_point& point) const;
    TrunkList FindObjectsIn(const qv_rect& rect) const;
    std::uint32_t GetFindOptions() const;
    void SelectForShapeTool(const TrunkPtr& object);
    void SelectAt(bool toggles, bool clears);
    void SelectIn(const qv_rect& rect, bool toggles);
    /// False when the host has gone elsewhere.
    bool ReplaceSelection(TrunkList selection);
    /// Of a line that is selected.
    std::optional<LineEnds> GetSelectedLine() const;
    LinePart FindLinePart(const qv_point& point) const;
    LineEnds GetDraggedLine(LineEnds ends) const;

    // The pointer
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnDoubleClick(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool IsInserting() const;
    bool PressToInsert(std::int32_t x, std::int32_t y, std::uint32_t message, std::int32_t page);
    bool PressToSelect(std::int32_t x, std::int32_t y, std::uint32_t message, std::int32_t page);
    bool DriveTracker(std::int32_t x, std::int32_t y, std::uint32_t message);
    void KeepMarkedRect();
    /// Hosts and undo remove objects at any time. A drag ends with any of them, and changes nothing: true then.
    bool DropRemovedAndTheirDrag();
    void EndDrag(std::int32_t x, std::int32_t y, std::uint32_t message);
    /// One step for undo. The host hears of it before and afterwards.
    template<class Edit>
    void Change(Edit&& edit);
    void TransformSelection();
    void ResizeComposite(Content::IRichComposite& composite, const CRichShapeTool::Frame& frame);

    // Drawing
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    void DrawInsertion(Graphics::IDrawingContextEx& context) const;
    void DrawSelection(Graphics::IDrawingContextEx& context);
    CRichShapeTool::Frame GetFrame() const;
    void DrawObjectFrame(Graphics::IDrawingContextEx& context);
    void DrawBounds(Graphics::IDrawingContextEx& context, std::optional<std::uint32_t> edits);
    void DrawLine(Graphics::IDrawingContextEx& context, const LineEnds& ends);

    // The page that is edited
    ISmartPtr<IDocumentProvider> viewable_;
    ISmartPtr<Content::CRichContent> content_;
    /// In the space of the content.
    qv_rect content_box_;
    qv_matrix content_matrix_;
    bool uses_matrix_ = false;
    std::uint32_t content_flags_ = 0;
    CContentPicture picture_;
    /// Of the content, when the page was drawn.
    std::uint64_t drawn_change_ = 0;

    ContentMode mode_ = ContentMode::Select;
    std::uint32_t options_ = SelectOption::FollowsPress | SelectOption::Selects | SelectOption::InsideComposites;
    bool selects_several_ = false;
    TrunkList selection_;
    TextControlPtr text_control_;
    std::shared_ptr<CRichShapeTool> shape_tool_;

    // The present drag, on the page as shown
    qv_point press_;
    qv_point current_;
    std::uint32_t hit_ = TrackerHit::None;
    /// Of a frame that is moved or resized, in the space of the content.
    std::optional<qv_rect> room_;
    bool was_moved_ = false;
    LinePart line_part_ = LinePart::None;
    /// Where the ends of a selected line were drawn last, in the view.
    qv_rect start_handle_, end_handle_;
};

} // namespace QV::Viewer
