// What is put on a page piece by piece: the page as it is being filled, and the base of the tables that stand in lines.
#pragma once

#include "html/flow/Layouter.h"
#include "html/source/HtmlObject.h"

#include <optional>

namespace QV::Content {
class CRichCollection;
} // namespace QV::Content

namespace QV::XHTML {

class IStyle;

/// The page, or the column, that is being filled, in its own coordinates.
struct SPageArea {
    /// What may be covered.
    qv_rect area;
    ILayouter& layouter;
    /// Where the content of this page ends and that of the next one begins. Not set: nothing was left over.
    std::optional<double> cut{};

    /// Where what floats begins among the objects of the page, and how far it reaches down.
    struct SFloats {
        std::uint32_t index;
        double bottom;
    };
    std::optional<SFloats> floats{};

    void AddFloat(std::uint32_t index, const qv_rect& box)
    {
        if (!floats || floats->bottom <= box.y) floats = {index, box.GetMaxY()};
        floats->bottom = std::max(floats->bottom, box.GetMaxY());
    }
    /// The place for the ground of a block whose content begins at `index`: below what floats over it.
    std::uint32_t GetGround(std::uint32_t index, double top) const
    {
        return floats && top < floats->bottom ? std::min(index, floats->index) : index;
    }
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

using PlacedObjectPtr = ISmartPtr<CPlacedObject>;

} // namespace QV::XHTML
