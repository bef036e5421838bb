/*
 * Answers questions about a list of selected page objects and works out new lists from it: what
 * kind of selection it is, what a further find adds or takes away, and how far it may be moved.
 * Objects are compared by their address or through their trunks, and holders are followed through
 * both groups and composites. ChooseFound picks one object at a point, and the line functions read
 * and write the two ends that ClassifySelection uses to tell a line.
 */
#include "viewer/tools/SelectedObjects.h"

#include "content/objects/RichCollection.h"
#include "content/objects/RichVector.h"
#include "content/paint/FigureShape.h"
#include "viewer/tracking/RichShapeTool.h"

#include <unordered_map>
#include <unordered_set>

namespace QV::Viewer {

using namespace Content;

SelectionKind ClassifySelection(const TrunkList& list)
{
    if (list.size() != 1) return list.empty() ? SelectionKind::None : SelectionKind::Several;
    IRichObject& object = *list.front()->GetObject();
    auto* group = dynamic_cast<IRichGroup*>(&object);
    // The order decides: a group with a shape counts as Shape before anything else, and only what
    // is neither line nor text is asked whether its collection is locked.
    if (group && group->GetShape()) return SelectionKind::Shape;
    if (GetLineEnds(object)) return SelectionKind::Line;
    if (const auto* text = dynamic_cast<IRichText*>(&object))
        return text->GetLength() == 0 ? SelectionKind::EmptyText : SelectionKind::Text;
    const auto* siblings = dynamic_cast<CRichCollection*>(object.GetCollection());
    return siblings && siblings->IsLocked() ? SelectionKind::ShapePart : SelectionKind::Object;
}

void DropRemoved(TrunkList& list)
{
    std::erase_if(list, [](const TrunkPtr& entry) { return !entry->IsValid(); });
}

// Both directions are tested, so afterwards the object can join the list without lying in an entry
// or holding one.
void RemoveRelatives(TrunkList& list, const IObjectTrunk& object, bool same)
{
    std::erase_if(list, [&](const TrunkPtr& entry) {
        return (same && object.IsSameObject(*entry)) || object.Contains(*entry) || entry->Contains(object);
    });
}

void DropNested(TrunkList& list)
{
    // Filled before anything is erased. If A holds B and B holds C, and all three are listed, C
    // still finds B here and goes along with it, so that only A stays.
    std::unordered_set<const IRichObject*> holders;
    for (const TrunkPtr& entry : list) holders.insert(entry->GetObject());
    std::erase_if(list, [&](const TrunkPtr& entry) { return holders.contains(entry->GetParent()); });
}

/// Groups and composites around the object, from the inside out.
static std::vector<const IRichObject*> GetHolders(const IObjectTrunk& object)
{
    std::vector<const IRichObject*> holders;
    const auto add_groups = [&](const IRichObject& inner) {
        for (const IRichObject* group = inner.GetCollection()->GetGroup(); group;
             group = group->GetCollection() ? group->GetCollection()->GetGroup() : nullptr)
            holders.push_back(group);
    };
    add_groups(*object.GetObject());
    // Levels count down from -1 until there is no composite left. Each composite may lie in groups
    // of its own, so these are added right after it.
    for (std::int32_t level = -1; const IRichObject* composite = object.GetComposite(level); --level) {
        holders.push_back(composite);
        add_groups(*composite);
    }
    return holders;
}

// With A and B selected, finding B and C gives A and C. The new ones go to the end, so the last of
// them gets the focus.
TrunkList Toggle(const TrunkList& selection, const TrunkList& found)
{
    TrunkList result = selection;
    DropRemoved(result);
    std::unordered_map<const IRichObject*, const IObjectTrunk*> selected;
    for (const TrunkPtr& entry : result) selected.emplace(entry->GetObject(), entry.Get());
    TrunkList added;
    std::unordered_set<const IRichObject*> found_objects, around_added;
    for (const TrunkPtr& object : found) {
        found_objects.insert(object->GetObject());
        const auto known = selected.find(object->GetObject());
        // The same object under a trunk that isn't equal is no repeat: the old entry goes below,
        // and the new one takes its place.
        if (known != selected.end() && known->second->Equals(*object)) continue;
        added.push_back(object);
        for (const IRichObject* holder : GetHolders(*object)) around_added.insert(holder);
    }
    // Three kinds go: what was found itself, what holds a newcomer, and what lies in something
    // found. This keeps an object from being selected along with its holder.
    std::erase_if(result, [&](const TrunkPtr& entry) {
        const std::vector<const IRichObject*> holders = GetHolders(*entry);
        return found_objects.contains(entry->GetObject()) || around_added.contains(entry->GetObject()) ||
               std::any_of(holders.begin(), holders.end(),
                           [&](const IRichObject* holder) { return found_objects.contains(holder); });
    });
    result.insert(result.end(), added.begin(), added.end());
    return result;
}

// Order counts, as the last entry has the focus. Lists of different length are never the same.
bool HaveSameObjects(const TrunkList& a, const TrunkList& b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const TrunkPtr& first, const TrunkPtr& second) { return first->IsSameObject(*second); });
}

qv_rect GetRoom(const TrunkList& list, const qv_rect& area)
{
    std::vector<std::pair<qv_rect, qv_rect>> places;
    qv_rect frame;
    for (const TrunkPtr& entry : list) {
        auto& object = static_cast<CRichTrunk&>(*entry);
        places.emplace_back(object.GetSeenBounds(), object.GetRoom(area));
        frame.UnionNonEmpty(places.back().first);
    }
    qv_rect common = area;
    for (auto [seen, room] : places) {
        // What is cut away has nothing to lose.
        if (!room.Intersects(seen)) continue;
        // Turns the room of one object into room for the whole frame, by adding its distance to
        // each side of the frame. An object from 10 to 20 in a frame from 10 to 50, with room from
        // 0 to 30, lets the frame reach 60: moved by 10, the object ends at 30.
        room.InflateByMargins(seen.x - frame.x, frame.GetMaxY() - seen.GetMaxY(), frame.GetMaxX() - seen.GetMaxX(),
                              seen.y - frame.y);
        common.Intersect(room);
    }
    return common;
}

/// Nothing below it can be seen within its bounds.
static bool IsCovering(IRichObject& object)
{
    const std::u16string blending = object.GetBlendMode();
    if (object.GetOpacity() < 1 || object.GetMask() || !(blending.empty() || blending == u"Normal")) return false;
    if (const auto* picture = dynamic_cast<IRichRaster*>(&object)) return !picture->GetMaskBrush();
    const auto* vector = dynamic_cast<IRichVector*>(&object);
    const IBrush* fill = vector ? vector->GetFillBrush() : nullptr;
    IPath* path = vector ? vector->GetPath() : nullptr;
    return fill && fill->GetKind() == BrushKind::Solid && fill->GetOpacity() >= 1 && path &&
           path->GetFigureCount() == 1 && ClassifyFigure(*path->GetFigure(0)) == FigureShape::Rectangle;
}

// Distance is compared first and area only on a tie. For a point within both a 100 by 20 text and
// a 300 by 200 frame both distances are 0, and 2000 beats 60000. On a full tie the earlier find
// stays, which is the topmost.
TrunkPtr ChooseFound(IObjectFinder& finder, const qv_point& point)
{
    TrunkPtr best;
    std::pair<double, double> least;
    while (const TrunkPtr found = finder.FindNext()) {
        const qv_rect bounds = static_cast<CRichTrunk&>(*found).GetSeenBounds();
        qv_point nearest = point;
        bounds.ClampPoint(nearest);
        const std::pair place((nearest - point).GetLength(), bounds.width * bounds.height);
        if (!best || place < least) {
            best = found;
            least = place;
        }
        // Only a covering object right under the point ends the search. It has been compared
        // itself by then.
        if (place.first == 0 && IsCovering(*found->GetObject())) break;
    }
    return best;
}

// Nothing comes back unless the vector has exactly one figure and that is classed as a line.
std::optional<LineEnds> GetLineEnds(IRichObject& object)
{
    auto* vector = dynamic_cast<CRichVector*>(&object);
    IPath* path = vector ? vector->GetPaint().path : nullptr;
    const ISmartPtr<IFigure> figure = path && path->GetFigureCount() == 1 ? path->GetFigure(0) : nullptr;
    if (!figure || ClassifyFigure(*figure) != FigureShape::Line) return std::nullopt;
    return LineEnds{figure->GetStartPoint(), figure->GetSegment(0).GetEnd()};
}

// Meant for objects that GetLineEnds accepts: another kind fails in the cast with std::bad_cast,
// and path and figure are used unchecked.
void SetLineEnds(IRichObject& line, const LineEnds& ends)
{
    auto& vector = dynamic_cast<CRichVector&>(line);
    CRichShapeTool::MoveVertices(vector, {ends.start, ends.end}, vector.GetPath()->GetFigure(0)->IsClosed());
}

} // namespace QV::Viewer
