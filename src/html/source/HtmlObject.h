// What all parts of a web page have in common: its elements, and the boxes, lines and tables that the layout makes of
// them.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"

namespace QV::XHTML {

class IStyle;

enum class ObjectType : std::uint8_t {
    /// An element, a text or a pseudo-element of the source.
    Entity = 1,
    Table = 2,
    Row = 3,
    Cell = 4,
    /// A cell that covers several places of the grid, as seen from one of them.
    CellRef = 5,
    Text = 6,
    Image = 7,
    Rule = 8,
    Block = 9,
    Line = 10,
    /// A region with a flow of its own; also such a region as it stands in a line.
    Context = 11
};

/// How far an object has come on its way to the pages.
enum class PlaceState : std::uint8_t {
    /// Nothing of it stands on a page yet.
    None = 0,
    /// It goes on with the next page or column.
    Part = 1,
    Done = 2
};

class CBaseHTMLObject : public CRefCounter<IRefObject> {
public:
    virtual ObjectType GetObjectType() const = 0;
    /// Null for what has none.
    virtual IStyle* GetStyle() const { return nullptr; }

    PlaceState GetState() const { return state_; }
    void SetState(PlaceState state) { state_ = state; }
    void MarkDone() { state_ = PlaceState::Done; }

private:
    PlaceState state_ = PlaceState::None;
};

using HTMLObjectPtr = ISmartPtr<CBaseHTMLObject>;

/// Has a place. Rectangles are in points; the y axis points down.
class CBoxObject : public CBaseHTMLObject {
public:
    const qv_rect& GetRect() const { return rect_; }
    void SetRect(const qv_rect& rect) { rect_ = rect; }

private:
    qv_rect rect_;
};

using BoxPtr = ISmartPtr<CBoxObject>;

} // namespace QV::XHTML
