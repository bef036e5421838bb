// The one way through all that objects show: groups, masks, forms and pattern cells, each once.
#pragma once

#include "content/objects/BaseObject.h"

#include <functional>

namespace QV::Content {

/// What to do with forms that nobody has looked into yet.
enum class Unopened { PassOver, Open };

/// The content itself and all that its objects lead to. Each comes once, however often it is shown, so that no walk
/// over them runs in circles.
std::vector<ISmartPtr<CRichContent>> ListContents(CRichContent& root, Unopened unopened);

/// The objects of a list, those in groups and the masks of all. Groups come before their children.
void VisitObjects(const CRichCollection& objects, const std::function<void(CBaseObject&)>& visit);

/// The same for one object.
void VisitObject(CBaseObject& object, const std::function<void(CBaseObject&)>& visit);

/// The objects as they are painted, each with the way from its own space to the view of the root. What a form holds
/// comes as often as the form is shown; pages that hold more than can be looked over end early.
void VisitPlaced(CRichContent& root, const std::function<void(CBaseObject&, const qv_matrix&)>& visit);

} // namespace QV::Content
