// Borders around boxes, drawn as objects of a page.
#pragma once

#include "content/objects/RichCollection.h"
#include "content/paint/Brushes.h"
#include "content/paint/Path.h"
#include "content/paint/Pen.h"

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
/// The side of a border that lies in the shade.
CColorValue GetDarkerShade(const CColorValue& color);
void AddQuad(Content::CPath& path, const qv_point& p1, const qv_point& p2, const qv_point& p3, const qv_point& p4);

} // namespace QV::XHTML
