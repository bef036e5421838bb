// The selection of pages in a pane of thumbnails.
#pragma once

#include "viewer/Viewers.h"

#include <vector>

namespace QV::Viewer {

class CCanvas;

/// Belongs to its canvas.
class CViewerThumbs final : public IViewerThumbs {
public:
    explicit CViewerThumbs(CCanvas& canvas) : canvas_(canvas) {}

    bool IsMultiSelect() const override { return is_multi_select_; }
    // A change of mode drops the selection and the anchor, so several pages can't remain selected
    // in single mode.
    void SetMultiSelect(bool on) override;
    CColorValue GetSelectionColor() const override { return color_; }
    // Just stored: unlike a change of the selection, this raises no event.
    void SetSelectionColor(const CColorValue& color) override { color_ = color; }
    std::uint32_t GetSelectionWidth() const override { return width_; }
    void SetSelectionWidth(std::uint32_t width) override { width_ = width; }
    // Click works whatever this says, so whoever passes clicks on has to ask.
    bool GetSelectsByClick() const override { return selects_by_click_; }
    void SetSelectsByClick(bool on) override { selects_by_click_ = on; }
    std::uint32_t GetSelectedCount() const override { return std::uint32_t(selection_.size()); }
    // The index counts in page order, not in the order of the clicks; one past the end throws.
    std::int32_t GetSelectedPage(std::uint32_t index) const override;
    bool IsSelected(std::int32_t page) const override;
    // -1 clears the selection but leaves the anchor, and a page that the canvas lacks throws.
    void SetSelected(std::int32_t page, bool on) override;
    void ClearSelection() override;
    std::uint32_t GetLabelSize() const override { return label_size_; }
    void SetLabelSize(std::uint32_t size) override { label_size_ = size; }
    LabelMode GetLabelMode() const override { return label_mode_; }
    void SetLabelMode(LabelMode mode) override { label_mode_ = mode; }
    // Ignores a page that isn't there. Shift and Control count only when each is the sole
    // modifier; other combinations select the page alone.
    void Click(std::int32_t page, std::uint32_t modifiers) override;

private:
    // Takes the list as it is: it has to be sorted and without repeats.
    void Select(std::vector<std::int32_t> pages);

    CCanvas& canvas_;
    /// Sorted.
    std::vector<std::int32_t> selection_;
    bool is_multi_select_ = false;
    bool selects_by_click_ = true;
    /// From where ranges reach; -1 for nowhere.
    std::int32_t anchor_ = -1;
    CColorValue color_ = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 0});
    std::uint32_t width_ = 4;
    LabelMode label_mode_ = LabelMode::None;
    std::uint32_t label_size_ = 12;
};

} // namespace QV::Viewer
