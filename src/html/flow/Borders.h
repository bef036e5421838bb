// Borders around boxes, drawn as objects of a page.
#pragma once

#include "content/objects/RichCollection.h"
#include "content/paint/Brushes.h"
#include "content/paint/Path.h"
#include "content/paint/Pen.h"

#include <functional>

namespace QV::XHTML {

class IStyle;

/// As styles number them; the thicker of two equally wide borders has the higher number.
enum class BorderStyle : std::uint32_t { None, Hidden, Inset, Groove, Outset, Ridge, Dotted, Dashed, Solid, Double };

/// Sides of a box.
namespace Edge {
constexpr std::uint32_t Left = 1;
constexpr std::uint32_t Right = 2;
constexpr std::uint32_t Top = 4;
constexpr std::uint32_t Bottom = 8;
constexpr std::uint32_t All = 15;
} // namespace Edge

/// The borders of these sides, outside of `box`. They stand at `index` among the objects.
void DrawBorders(Content::CRichCollection& target, const qv_rect& box, const IStyle& style, std::uint32_t index,
                 std::uint32_t edges);

// Tables whose cells share their borders draw each line by itself.

/// Null for a clear colour.
Content::CBaseBrush* CreateColorBrush(Content::CRichContent& content, const CColorValue& color);
/// Null for lines without gaps.
Content::CDashStyle* CreateDashPattern(Content::CRichContent& content, BorderStyle style, double width);
/// Calls `fill` for each strip of a border without gaps: from one part of its width to another, counted from its outer
/// edge. Light comes from the upper left; `is_lower` for borders at the bottom and at the right.
void FillStrips(BorderStyle style, const CColorValue& color, bool is_lower,
                const std::function<void(double from, double to, const CColorValue& color)>& fill);
void AddQuad(Content::CPath& path, const qv_point& p1, const qv_point& p2, const qv_point& p3, const qv_point& p4);

} // namespace QV::XHTML
