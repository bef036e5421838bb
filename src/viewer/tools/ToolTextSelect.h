// The tool that selects text.
#pragma once

#include "pdf/content/text/TextOptions.h"
#include "platform/text/SelectionIndexes.h"
#include "viewer/ToolKinds.h"
#include "viewer/ToolState.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

/// Text is selected on one page at a time. Fingers select words, whose ends can be dragged by handles.
class CToolTextSelect final : public CToolState<IToolTextSelect, IToolTextSelectEx> {
public:
    CToolTextSelect(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CToolState(ToolKind::TextSelect, canvas, config, controller)
    {}

    std::uint32_t GetKind() const override { return KindTextSelection; }
    void SetPageIndex(std::int32_t) override { ThrowError(Error::InvalidUse); }
    void Reset() override;
    /// Control and A take the whole text of the page.
    bool OnKey(std::uint32_t key, std::uint32_t flags) override;

    bool GetIgnoreDoubleClick() const override { return ignores_double_click_; }
    void SetIgnoreDoubleClick(bool on) override { ignores_double_click_ = on; }
    bool GetWordMode() const override { return selects_at_once_; }
    void SetWordMode(bool on) override { selects_at_once_ = on; }
    std::uint32_t GetTextFlags() const override { return text_flags_; }
    void SetTextFlags(std::uint32_t flags) override { text_flags_ = flags; }
    qv_point GetBeginPoint() const override { return begin_; }
    std::u16string GetSelectedText() const override;
    Graphics::RegionPtr GetSelectionRegion() const override;
    bool IsEndInSecondHalf() const override;

private:
    enum class Handle { None, Start, End };
    /// Stands a little away from the corner of the selection that it moves.
    struct HandlePlace {
        qv_point point;
        qv_point offset;
    };
    using Text = ISmartPtr<CTextRegion>;
    /// Lines stay in the order in which they are drawn, so that columns can be selected one by one.
    static constexpr std::uint32_t UsualText =
        PDF::Content::TextOption::Spaces | PDF::Content::TextOption::Lines | PDF::Content::TextOption::DropDuplicates |
        PDF::Content::TextOption::OrderCharacters | PDF::Content::TextOption::RightToLeft;

    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnDoubleClick(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;

    void ReadText(std::int32_t page);
    void ReadChangedText();
    bool BeginDrag();
    bool PressAtOnce();
    bool SelectTo(const qv_point& point);
    /// False when the host has gone elsewhere.
    bool SelectWord();
    void SelectPage(std::int32_t page);
    void SetRange(std::int32_t start, std::int32_t end);
    void UpdateRegion();
    void SetHighlight(bool on);
    /// In pixels.
    double GetLength(double millimetres) const { return config_.GetResolution() * millimetres / 25.4; }
    HandlePlace GetHandle(Handle handle) const;
    Handle FindHandle(const qv_point& point) const;

    bool ignores_double_click_ = false;
    bool selects_at_once_ = false;
    std::uint32_t text_flags_ = UsualText;

    Text text_;
    /// Of the document, when its text was read.
    std::uint64_t text_change_ = 0;
    Graphics::CSelectionIndexes selection_;
    /// What is highlighted, on the page.
    qv_quad_list region_;
    /// Pixels for one unit of the page.
    double scale_ = 1;

    qv_point begin_;
    qv_point end_;
    ViewPoint press_;
    bool was_dragged_ = false;
    bool is_touch_ = false;
    Handle handle_ = Handle::None;
    /// The canvas hears of the selection, and resets all tools in doing so.
    bool is_notifying_ = false;
};

} // namespace QV::Viewer
