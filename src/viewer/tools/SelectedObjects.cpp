#include "viewer/tools/SelectedObjects.h"

#include "content/objects/RichCollection.h"
#include "content/objects/RichVector.h"
#include "content/paint/FigureShape.h"
#include "viewer/tracking/RichShapeTool.h"

#include <unordered_set>

namespace QV::Viewer {

using namespace Content;

SelectionKind ClassifySelection(const TrunkList& list)
{
    if (list.size() != 1) return list.empty() ? SelectionKind::None : SelectionKind::Several;
    IRichObject& object = *list.front()->GetObject();
    auto* group = dynamic_cast<IRichGroup*>(&object);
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

void RemoveRelatives(TrunkList& list, const IObjectTrunk& object, bool same)
{
    std::erase_if(list, [&](const TrunkPtr& entry) {
        return (same && object.IsSameObject(*entry)) || object.Contains(*entry) || entry->Contains(object);
    });
}

void DropNested(TrunkList& list)
{
    std::unordered_set<const IRichObject*> holders;
    for (const TrunkPtr& entry : list) holders.insert(entry->GetObject());
    std::erase_if(list, [&](const TrunkPtr& entry) { return holders.contains(entry->GetParent()); });
}

TrunkList Toggle(const TrunkList& selection, const TrunkList& found)
{
    TrunkList result = selection;
    for (const TrunkPtr& object : found) {
        const auto known =
            std::find_if(result.begin(), result.end(), [&](const TrunkPtr& entry) { return entry->Equals(*object); });
        if (known != result.end()) {
            result.erase(known);
            continue;
        }
        RemoveRelatives(result, *object, true);
        result.push_back(object);
    }
    return result;
}

bool HaveSameObjects(const TrunkList& a, const TrunkList& b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const TrunkPtr& first, const TrunkPtr& second) { return first->IsSameObject(*second); });
}

std::optional<LineEnds> GetLineEnds(IRichObject& object)
{
    auto* vector = dynamic_cast<CRichVector*>(&object);
    IPath* path = vector ? vector->GetPaint().path : nullptr;
    const ISmartPtr<IFigure> figure = path && path->GetFigureCount() == 1 ? path->GetFigure(0) : nullptr;
    if (!figure || ClassifyFigure(*figure) != FigureShape::Line) return std::nullopt;
    return LineEnds{figure->GetStartPoint(), figure->GetSegment(0).GetEnd()};
}

void SetLineEnds(IRichObject& line, const LineEnds& ends)
{
    auto& vector = dynamic_cast<CRichVector&>(line);
    CRichShapeTool::MoveVertices(vector, {ends.start, ends.end}, vector.GetPath()->GetFigure(0)->IsClosed());
}

} // namespace QV::Viewer
