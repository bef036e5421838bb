// What is put on a page piece by piece: the page as it is being filled, and the base of the tables that stand in lines.
#pragma once

#include "html/flow/Layouter.h"
#include "html/source/HtmlObject.h"

#include <optional>
#include <vector>

namespace QV::Content {
class CRichCollection;
} // namespace QV::Content

namespace QV::XHTML {

class IStyle;

class CPlacedObject;
using PlacedObjectPtr = ISmartPtr<CPlacedObject>;

/// A box with a place of its own, wherever the text is.
struct SPositioned {
    PlacedObjectPtr box;
    qv_point place;
};

/// The page, or the column, that is being filled, in its own coordinates.
struct SPageArea {
    /// What may be covered.
    qv_rect area;
    ILayouter& layouter;
    /// Where the content of this page ends and that of the next one begins. Not set: nothing was left over.
    std::optional<double> cut{};

    /// What offsets of positioned boxes count from, without borders.
    qv_rect container{};
    /// Takes those that are met; the body of the page shows them above all others.
    std::vector<SPositioned>* positioned = nullptr;

    double GetBottom() const { return area.y + area.height; }
    /// Whether the next page has more room for what begins here.
    bool MayWait(double top) const { return layouter.PageHasContent() && top > area.y + GeometryTolerance; }
    /// Nothing begins from here on.
    double GetEnd() const { return std::min(cut.value_or(GetBottom()), GetBottom()); }
    /// The earliest end counts.
    void EndAt(double y)
    {
        if (!cut || y < *cut) cut = y;
    }
};

/// Tables and regions with a flow of their own, as lines know them. `target` gets the objects that show them.
class CPlacedObject : public CBoxObject {
public:
    /// Puts on the page what fits. Called for one page after the other, with the origin moved up by what the pages
    /// before have taken, until all is done. The objects keep how far they have come. Whoever fills a page has a
    /// `CCopyScope` for it, so that all of its texts share their styles.
    virtual PlaceState Place(Content::CRichCollection& target, const qv_point& origin, SPageArea& page) = 0;
    /// What stands on the baseline of a line that the object is in, from its upper edge.
    virtual double GetBaseline() const { return GetRect().height; }
};

/// How far an element stands from its place in the flow (position: relative). `width`: what percentages count from.
qv_point GetRelativeOffset(const IStyle& style, double width);

/// The offsets of its style count from an element in a text, not from a block.
bool IsPositionedInText(const IStyle& style);
/// Where a box stands by the offsets of its style; without any at `usual`.
qv_point GetPositionedPlace(const CPlacedObject& box, const qv_rect& container, const qv_point& usual);

} // namespace QV::XHTML
