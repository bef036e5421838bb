// Backgrounds and borders of what stands on a page, and the areas of its links.
#pragma once

#include "content/objects/RichCollection.h"
#include "html/flow/Anchor.h"
#include "html/flow/Borders.h"

#include <vector>

namespace QV::XHTML {

class ILayouter;
class IStyle;

/// The padding box of an element, or of the part of it that stands in a line. Borders lie outside of it.
struct CDecorBox {
    qv_rect box;
    ISmartPtr<IStyle> style;
    /// Among the objects of the target: below the content.
    std::uint32_t index = 0;
    /// May be null.
    AnchorPtr anchor;
    /// False: only the anchor counts.
    bool is_decorated = true;
    /// `FragmentFlag::Opens` and `Closes`: which ends of an inline element lie here.
    std::uint32_t flags = 0;
};

/// What the style paints itself; with `include_ancestors` also what the inline elements around it do.
bool HasDecoration(const IStyle& style, bool ignore_borders, bool include_ancestors);

enum class BorderPlace {
    /// Below the content, as the background.
    BelowContent,
    AboveContent,
    /// Somebody else draws them.
    None
};
/// One box. Without a layouter there are neither background pictures nor links.
void DrawBoxDecoration(Content::CRichCollection& target, const CDecorBox& box, ILayouter* layouter, std::uint32_t edges,
                       BorderPlace borders);
/// The boxes of a line, in the order of reading: each inline element around them is one box, and each link one area.
void DrawInlineDecorations(Content::CRichCollection& target, const std::vector<CDecorBox>& boxes, ILayouter& layouter);

/// Cuts a box off at the end of a page. Answers the edges that are left.
std::uint32_t ClipBoxToArea(qv_rect& box, const qv_rect& area);

} // namespace QV::XHTML
