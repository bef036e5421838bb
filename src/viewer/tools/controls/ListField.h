// The items of a choice field: a list on the page, or the one that a combo box opens.
#pragma once

#include "pdf/forms/FieldAppearance.h"
#include "viewer/tools/controls/WidgetControl.h"

namespace QV::Controls {

class CListField final : public CWidgetControl<IControlList> {
public:
    explicit CListField(const ISmartPtr<PDF::IWidget>& widget);
    /// For a combo box, which places it. Where other texts can be typed, `pick` gets the text of an item instead of the
    /// field; it answers whether somebody took it.
    using Pick = std::function<bool(const std::u16string& text)>;
    CListField(const ISmartPtr<PDF::IWidget>& widget, Pick pick);

    ControlKind GetControlKind() const override { return ControlKind::List; }
    bool IsVisible() const override { return drops_down_ ? is_visible_ : CWidgetControl::IsVisible(); }
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    /// `Finished` when a list that drops down is to be closed. A press beside such a list closes it at once, and isn't
    /// used up.
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;
    InputResult OnKey(std::uint32_t key, std::uint32_t flags) override;
    void Commit(bool force) override;

    qv_rect GetPartRect(ListPart part) const override { return parts_[std::size_t(part)]; }
    std::uint32_t GetItemCount() const override { return field_ ? field_->GetOptionCount() : 0; }
    std::uint32_t GetTopIndex() const override { return top_; }
    std::int32_t GetFocusIndex() const override { return focus_; }
    std::optional<ListItem> GetItem(std::uint32_t index) const override;
    double GetScaledFontSize() const override { return line_.font_size * GetZoom(); }
    SFontChoice GetItemFont() const override;
    double GetScaledBorderWidth() const override { return drops_down_ ? 0 : design_.border_width * GetZoom(); }
    TextAlignment GetAlignment() const override { return design_.alignment; }

    /// Below the box of a combo, or above it when there is more room. Both lie before the widget's matrix.
    void PlaceBeside(const qv_rect& box, const qv_matrix& matrix, const qv_rect& view, const ControlLook& look);
    /// Keys start there. For a list that has just dropped down, and has its place.
    void FocusChosenItem();

private:
    void OnPlacementChanged() override;
    qv_rect GetHitRect() const override;
    qv_rect& Part(ListPart part) { return parts_[std::size_t(part)]; }
    const qv_rect& Part(ListPart part) const { return parts_[std::size_t(part)]; }
    void PlaceParts();
    void PlaceScrollBar();
    double GetItemHeight() const { return std::max(line_.height * GetZoom(), 1.0); }
    qv_rect GetItemRect(std::uint32_t index) const;
    /// -1 for none.
    std::int32_t FindItem(const qv_point& point) const;
    /// False when that changes nothing.
    bool ScrollTo(double top);
    void ShowItem(std::uint32_t index);
    InputResult ChooseItem(std::int32_t index);
    /// The value's look on the page.
    void StoreLook();
    InputResult MoveFocus(std::int32_t index);
    InputResult OnPress(const qv_point& point);
    InputResult OnRelease(const qv_point& point);
    InputResult OnDrag(const qv_point& point);

    enum class Zone { Scroll, Items, Outside };
    Zone FindZone(const qv_point& point) const;

    const ISmartPtr<PDF::IFieldChoice> field_;
    const bool drops_down_;
    const Pick pick_;
    const PDF::SOptionLine line_;
    std::array<qv_rect, 7> parts_{};
    std::uint32_t top_ = 0;
    std::uint32_t largest_top_ = 0;
    std::int32_t focus_ = -1;
    std::int32_t pressed_ = -1;
    bool is_modified_ = false;
    /// By the user, since it was stored.
    bool was_scrolled_ = false;

    Zone drag_zone_ = Zone::Outside;
    qv_point press_;
    std::uint32_t top_at_press_ = 0;
    bool has_scrolled_ = false;
};

} // namespace QV::Controls
