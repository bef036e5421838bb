// How the frame around what is selected looks, and what can be done with it.
#pragma once

#include "graphics/contexts/DrawingContext.h"

namespace QV::Viewer {

/// Hosts store the numbers.
enum class HandleShape : std::uint32_t {
    Square = 1,
    Circle = 2,
    Bracket = 3,
    SquareOutline = 4,
    CircleOutline = 5,
    RoundedSquare = 6,
    Diamond = 7,
    DiamondOutline = 8
};

struct LineLook {
    double width = 1;
    Graphics::DashCode dash = Graphics::DashCode::Solid;
    CColorValue color = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 120});
    /// 0 to 1.
    double opacity = 1;
};

struct HandleLook {
    HandleShape shape = HandleShape::Square;
    /// From the middle to a side.
    double size = 4;
    CColorValue color = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 255});
};

/// Lengths are pixels.
struct TrackerLook {
    /// Of what is made or resized, on the page; at least 0.1.
    qv_size minimum_size{12, 6};
    LineLook frame{};
    HandleLook handles{};
    CColorValue fill_color = CColorValue::FromBytes(ColorKind::RGB8, {128, 128, 255});
    double fill_opacity = 0;
    /// Around single parts of what is selected, the last one and all others.
    LineLook last_part{};
    LineLook other_parts{};

    // While the object itself is edited.
    LineLook editing_frame{1, Graphics::DashCode::Solid, CColorValue::FromBytes(ColorKind::RGB8, {128, 128, 128}), 1};
    HandleLook editing_handles{HandleShape::RoundedSquare, 5, CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0})};
    /// Of shapes, at the points that bend a curve, and the lines to them.
    HandleLook curve_handles{HandleShape::Diamond, 5, CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 0})};
    LineLook curve_lines{1, Graphics::DashCode::Dot, CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 128}), 1};
    /// Turns the object. It stands so far above the frame.
    HandleLook rotation_handle{HandleShape::Circle, 7, CColorValue::FromBytes(ColorKind::RGB8, {0, 128, 0})};
    double rotation_distance = 20;
};

/// What a tracker allows.
namespace TrackerEdit {
constexpr std::uint32_t Move = 1;
constexpr std::uint32_t Resize = 2;
constexpr std::uint32_t Rotate = 4;
// Single edges; the others stay at those of the reference rectangle.
constexpr std::uint32_t LeftEdge = 0x1000;
constexpr std::uint32_t TopEdge = 0x2000;
constexpr std::uint32_t RightEdge = 0x4000;
constexpr std::uint32_t BottomEdge = 0x8000;
constexpr std::uint32_t Edges = 0xF000;
/// Without handles, though edges can be moved.
constexpr std::uint32_t HideHandles = 0x10000;
} // namespace TrackerEdit

class ITrackerStyle {
public:
    virtual std::uint32_t GetEditFlags() const = 0;
    /// Keeps those that the tool allows.
    virtual void SetEditFlags(std::uint32_t flags) = 0;
    virtual const TrackerLook& GetLook() const = 0;
    /// Sizes that are too small to be seen are raised. Code 0x4007 for a minimum size below 0.1.
    virtual void SetLook(const TrackerLook& look) = 0;

protected:
    ~ITrackerStyle() = default;
};

class CTrackerStyle : public ITrackerStyle {
public:
    explicit CTrackerStyle(std::uint32_t allowed_edits) : allowed_edits_(allowed_edits) {}

    std::uint32_t GetEditFlags() const override { return edits_; }
    void SetEditFlags(std::uint32_t flags) override { edits_ = flags & allowed_edits_; }
    const TrackerLook& GetLook() const override { return look_; }
    void SetLook(const TrackerLook& look) override;

    /// The object is being edited, or it is a shape whose points can be had as well.
    void SetEditorMode(bool on) { is_editor_ = on; }
    void SetShapeMode(bool on) { is_shape_ = on; }
    bool IsShapeMode() const { return is_shape_; }
    const LineLook& GetFrameLook() const { return is_editor_ || is_shape_ ? look_.editing_frame : look_.frame; }
    const HandleLook& GetHandleLook() const { return is_editor_ || is_shape_ ? look_.editing_handles : look_.handles; }

protected:
    ~CTrackerStyle() = default;
    bool HasFixedEdges() const { return allowed_edits_ & TrackerEdit::Edges; }

private:
    const std::uint32_t allowed_edits_;
    std::uint32_t edits_ = 0;
    TrackerLook look_;
    bool is_editor_ = false;
    bool is_shape_ = false;
};

/// For one line of such a look.
Graphics::ShapeStyle ToShapeStyle(const LineLook& line);

} // namespace QV::Viewer
