// Objects of a page that are selected together. An object is never selected along with one that holds it.
#pragma once

#include "content/Objects.h"

#include <optional>
#include <vector>

namespace QV::Viewer {

using TrunkPtr = ISmartPtr<Content::IObjectTrunk>;
/// The last one has the focus.
using TrunkList = std::vector<TrunkPtr>;

/// How a selection is shown and edited.
enum class SelectionKind {
    None,
    Object,
    Several,
    Shape,
    /** A part of a shape, which can't be moved alone. */ ShapePart,
    Line,
    EmptyText,
    Text
};
SelectionKind ClassifySelection(const TrunkList& list);

/// Those that were removed from the page, as undo does it, can't be asked anything any more.
void DropRemoved(TrunkList& list);
/// Takes out what holds the object or lies in it, and with `same` the object itself.
void RemoveRelatives(TrunkList& list, const Content::IObjectTrunk& object, bool same);
/// Takes out what lies in another one.
void DropNested(TrunkList& list);
/// Selected ones that were found are left out, all others come in.
TrunkList Toggle(const TrunkList& selection, const TrunkList& found);
bool HaveSameObjects(const TrunkList& a, const TrunkList& b);
/// Where the frame around them all may go within an area, so that none leaves a clip that it shares with others.
qv_rect GetRoom(const TrunkList& list, const qv_rect& area);

/// Of all that was found at a point, topmost first, what is nearest to it, and of this the smallest: a frame or a
/// gradient around a text isn't meant by who clicks the text. What is hidden there doesn't count. Null for nothing.
TrunkPtr ChooseFound(Content::IObjectFinder& finder, const qv_point& point);

/// Of a single straight line, in its own space.
struct LineEnds {
    qv_point start, end;
};
std::optional<LineEnds> GetLineEnds(Content::IRichObject& object);
void SetLineEnds(Content::IRichObject& line, const LineEnds& ends);

} // namespace QV::Viewer
