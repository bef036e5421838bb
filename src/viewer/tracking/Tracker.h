// Makes, moves, resizes and turns a rectangle with the pointer.
#pragma once

#include "content/objects/ShapeBase.h"
#include "viewer/ViewerInput.h"
#include "viewer/tracking/TrackerStyle.h"

#include <vector>

namespace QV::Viewer {

/// One bit each, so that sets of them are masks.
namespace TrackerHit {
constexpr std::uint32_t None = 0;
constexpr std::uint32_t TopLeft = 0x1;
constexpr std::uint32_t TopRight = 0x2;
constexpr std::uint32_t BottomLeft = 0x4;
constexpr std::uint32_t BottomRight = 0x8;
constexpr std::uint32_t Corners = 0xF;
constexpr std::uint32_t Top = 0x10;
constexpr std::uint32_t Left = 0x20;
constexpr std::uint32_t Right = 0x40;
constexpr std::uint32_t Bottom = 0x80;
constexpr std::uint32_t Edges = 0xF0;
/// The inside: moves all.
constexpr std::uint32_t Inside = 0x100;
constexpr std::uint32_t Rotation = 0x200;
/// A point that bends a curve; trackers only draw these.
constexpr std::uint32_t Curve = 0x400;
} // namespace TrackerHit

/// Steps in which lines are turned while Control is held, in degrees.
constexpr double LineAngleStep = 45;

/// What became of a pointer message.
enum class TrackerResult : std::uint32_t { NotHandled = 0, Handled = 1, /** To be drawn again. */ Changed = 2 };

/// Belongs to a tool, which applies the result to its object. The rectangle lies on a page, the pointer in the view.
/// Handles are hit where they were drawn last: draw once before the first press.
class CTracker final : public CTrackerStyle, public Content::IHandleStyle {
public:
    /// `points_down` says that the y axis of the page points down.
    CTracker(bool points_down, std::uint32_t allowed_edits);

    // With fixed edges, only single ones can be moved.

    std::uint32_t GetEditFlags() const override;
    void SetEditFlags(std::uint32_t flags) override;

    /// From the page to the view. False for one that can't be turned back.
    bool SetViewMatrix(const qv_matrix& matrix);
    void SetRect(const qv_rect& rect);
    /// Where everything stays inside.
    void SetReferenceRect(const qv_rect& rect) { reference_ = rect; }
    /// One part of what is selected. True for the first one.
    bool AddRect(const qv_rect& rect);
    /// Draws only as many parts as can be told apart.
    void SetLimitRectList(bool on) { limits_parts_ = on; }
    void Reset();

    void SetCreating(bool on);
    bool IsCreating() const { return is_creating_; }
    bool IsTracking() const { return is_tracking_; }
    void EndTracking() { is_tracking_ = false; }
    std::uint32_t GetActiveHit() const { return is_tracking_ ? active_ : TrackerHit::None; }
    bool IsMoving() const { return GetActiveHit() == TrackerHit::Inside; }
    void SetKeepAspect(bool on) { keeps_aspect_ = on; }
    /// Control keeps proportions and makes squares, Shift the middle.
    void EnableModifiers(bool on) { has_modifiers_ = on; }
    bool GetModifiersEnabled() const { return has_modifiers_; }
    /// Around the handles.
    void SetHitMargin(double margin) { margin_ = margin; }
    double GetHitMargin() const override { return margin_; }
    /// By how much the object is turned already, in degrees.
    void SetObjectAngle(double degrees) { object_angle_ = degrees; }
    /// With the drag that is going on.
    double GetTotalAngle() const { return object_angle_ + drag_angle_; }

    TrackerResult OnMouseEvent(std::int32_t x, std::int32_t y, std::uint32_t message);
    std::uint32_t HitTest(const qv_point& point) const;
    /// 0 for the usual one, 1 inside, 3 to 6 corners, 7 to 10 edges, 11 moving, 12 turning.
    std::uint32_t GetCursor(const qv_point& point) const;

    /// With the drag that is going on, but not turned.
    qv_rect GetRect() const;
    /// What is being made.
    qv_rect GetTrackedRect(bool in_view) const;
    const qv_rect& GetObjectRect() const { return object_; }
    /// What the drag does to the object.
    const qv_matrix& GetMatrix() const { return edit_; }

    /// `outer` turns the frame in place of the object's own angle, `edits` take the place of the style's flags.
    void Draw(Graphics::IDrawingContextEx& context, const qv_matrix* outer = nullptr,
              std::optional<std::uint32_t> edits = {});
    // For shapes that draw their own handles.

    double GetHandleSize(Content::HandleKind kind) const override { return GetHandleLook(kind).size; }
    double GetHandleDistance() const override { return GetLook().rotation_distance; }
    Graphics::ShapeStyle GetFrameStyle() const override { return ToShapeStyle(GetFrameLook()); }
    Graphics::ShapeStyle GetConnectorStyle() const override { return ToShapeStyle(GetLook().curve_lines); }
    void DrawHandle(Graphics::IDrawingContextEx& context, const qv_point& center,
                    Content::HandleKind kind) const override;

    /// Answers where it can be hit.
    qv_rect DrawHandle(Graphics::IDrawingContextEx& context, const qv_point& point, std::uint32_t hit,
                       const qv_matrix* outer = nullptr, double angle = 0) const;

private:
    struct Hit {
        std::uint32_t code;
        qv_rect rect;
    };
    class Painter;

    bool Press(const qv_point& point);
    void Move(qv_point point);
    void UpdateEdit();
    void UpdateMove(const qv_point& by);
    void Resize(qv_point by);
    bool KeepsProportions() const { return keeps_aspect_ || has_control_; }
    bool IsUpright() const { return std::int64_t(object_angle_) % 90 == 0; }
    std::uint32_t GetPageHandle(std::uint32_t handle) const;
    qv_size GetMinimumSize() const;
    qv_point KeepProportions(const qv_point& by, std::uint32_t& handle) const;
    void FinishProportions(std::uint32_t handle);
    using CTrackerStyle::GetHandleLook;
    const HandleLook& GetHandleLook(Content::HandleKind kind) const;
    std::uint32_t GetHandleMask(std::uint32_t edits) const;
    qv_rect GetViewRect() const;

    const bool points_down_;
    qv_matrix view_;
    qv_matrix to_page_;
    qv_matrix edit_;
    qv_rect object_;
    qv_rect reference_;
    std::vector<qv_rect> parts_;
    std::vector<Hit> hits_;
    std::uint32_t mask_ = 0x1FF;
    std::uint32_t drawn_edits_ = 0;
    double margin_ = 1;

    qv_point start_;
    qv_point current_;
    std::uint32_t active_ = TrackerHit::None;
    /// Width to height, when the drag began.
    double aspect_ = 1;
    double object_angle_ = 0;
    double drag_angle_ = 0;
    bool is_creating_ = false;
    bool is_tracking_ = false;
    bool moves_fixed_edges_ = false;
    bool limits_parts_ = false;
    bool keeps_aspect_ = false;
    bool has_modifiers_ = true;
    bool has_control_ = false;
    bool has_shift_ = false;
};

} // namespace QV::Viewer
