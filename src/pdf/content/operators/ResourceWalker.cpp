/*
 * Walks the graph of resources with a stack of its own and reports what it meets to the callback.
 * Walk takes items from the stack, and Visit resolves each one, drops what was met before, reports
 * the rest and pushes what it leads to. The visited set outlives a single walk, so circles end and
 * later walks skip what earlier ones saw. When the callback answers false, the pending items of
 * that walk are dropped.
 */
#include "pdf/content/operators/ResourceWalker.h"

#include "pdf/core/objects/DocObject.h"

namespace QV::PDF {

bool CResourceWalker::Walk(const Item& first)
{
    // A callback may start a walk of its own with this walker.
    const std::size_t bottom = pending_.size();
    pending_.push_back(first);
    while (pending_.size() > bottom) {
        // Copied, not referenced: Visit pushes onto the same vector, which may move its contents.
        const Item item = pending_.back();
        pending_.pop_back();
        if (!Visit(item)) {
            // Drops only the items of this walk. Those below `bottom` belong to an outer walk that
            // is still running.
            pending_.resize(bottom);
            return false;
        }
    }
    return true;
}

bool CResourceWalker::Visit(const Item& item)
{
    IObject* object = ResolveObject(item.object);
    IDictionary* dictionary = AsDictionary(object);
    // Null, objects of the wrong type and those already met are passed over without ending the
    // walk. Enter stands last, so that an object refused for its type isn't marked as visited.
    // Only colour spaces may be something other than a dictionary.
    if (!object || (!dictionary && item.kind != Kind::ColorSpace) || !visited_.Enter(object)) return true;
    const std::size_t first = pending_.size();
    bool goes_on = true;
    switch (item.kind) {
    case Kind::Resources: goes_on = VisitResources(*dictionary); break;
    case Kind::ExtGState: goes_on = VisitExtGState(*dictionary); break;
    case Kind::ColorSpace: goes_on = callback_.OnColorSpace(*object); break;
    case Kind::Pattern: goes_on = VisitPattern(*dictionary); break;
    case Kind::Shading: goes_on = callback_.OnShading(*dictionary); break;
    case Kind::XObject:
        if (IStreamObject* stream = As<IStreamObject>(object)) goes_on = VisitXObject(*stream);
        break;
    case Kind::Font: goes_on = VisitFont(*dictionary); break;
    }
    // The stack gives back the last item first. If A, B and C were pushed, turning them round
    // leaves A on top, so they are visited in the order they were pushed.
    std::reverse(pending_.begin() + std::ptrdiff_t(first), pending_.end());
    return goes_on;
}

void CResourceWalker::PushCategory(IDictionary& resources, std::uint32_t wanted, std::string_view category, Kind kind)
{
    // A category that wasn't asked for isn't even looked up, so nothing that is reachable only
    // through it is found.
    IDictionary* entries = Has(wanted) ? resources.GetDictionary(category) : nullptr;
    if (!entries) return;
    for (const auto& entry : entries->GetEntries()) Push(kind, entry.value);
}

bool CResourceWalker::VisitResources(IDictionary& resources)
{
    // Reported whatever kinds were asked for, as there is no flag for resource dictionaries.
    if (!callback_.OnResources(resources)) return false;
    PushCategory(resources, ResourceKind::Font, "Font", Kind::Font);
    PushCategory(resources, ResourceKind::XObject, "XObject", Kind::XObject);
    PushCategory(resources, ResourceKind::ExtGState, "ExtGState", Kind::ExtGState);
    PushCategory(resources, ResourceKind::ColorSpace, "ColorSpace", Kind::ColorSpace);
    PushCategory(resources, ResourceKind::Pattern, "Pattern", Kind::Pattern);
    PushCategory(resources, ResourceKind::Shading, "Shading", Kind::Shading);
    return true;
}

bool CResourceWalker::VisitExtGState(IDictionary& settings)
{
    if (!callback_.OnExtGState(settings)) return false;
    IDictionary* mask = Has(ResourceKind::XObject) ? settings.GetDictionary("SMask") : nullptr;
    // The group of a soft mask is a form, so it goes the way of one and its own resources are
    // walked too.
    if (mask) Push(Kind::XObject, mask->GetStream("G"));
    IArray* font = Has(ResourceKind::Font) ? settings.GetArray("Font") : nullptr;
    // The array holds a font and its size, so only the first element matters.
    if (font && font->GetCount()) Push(Kind::Font, font->GetDictionary(0));
    return true;
}

bool CResourceWalker::VisitPattern(IDictionary& pattern)
{
    if (!callback_.OnPattern(pattern)) return false;
    // Only tiling patterns are drawn content.
    IStreamObject* cell = As<IStreamObject>(&pattern);
    // Calls VisitXObject directly and doesn't push the cell: it is already in the visited set
    // under the same pointer, so Visit would drop it.
    return !cell || cell->GetNumber("PatternType", 0) != 1 || VisitXObject(*cell);
}

bool CResourceWalker::VisitXObject(IStreamObject& object)
{
    // Without the flag a tiling pattern still gets here. It isn't reported as an XObject then, but
    // its resources are walked all the same.
    if (Has(ResourceKind::XObject) && !callback_.OnXObject(object)) return false;
    Push(Kind::Resources, object.GetDictionary("Resources"));
    return true;
}

bool CResourceWalker::VisitFont(IDictionary& font)
{
    if (Has(ResourceKind::Font) && !callback_.OnFont(font)) return false;
    // Only Type3 fonts have glyphs that are content streams. These are reported as XObjects, so
    // without that flag there is nothing more to enter.
    if (!Has(ResourceKind::XObject) || font.GetNameValue("Subtype") != "Type3") return true;
    if (IDictionary* glyphs = font.GetDictionary("CharProcs"))
        for (const auto& entry : glyphs->GetEntries()) Push(Kind::XObject, entry.value);
    Push(Kind::Resources, font.GetDictionary("Resources"));
    return true;
}

void CResourceWalker::WalkPage(IDictionary& page, bool with_annotations)
{
    // A page met before is skipped as a whole. Walking it again with annotations after a walk
    // without them finds nothing until ResetVisited.
    if (!visited_.Enter(&page)) return;
    // Resources may stand at a parent in the page tree. Pages that share one such dictionary have
    // it reported once.
    WalkResources(GetInherited<IDictionary>(&page, "Resources"));
    IArray* annotations = with_annotations ? page.GetArray("Annots") : nullptr;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
        if (IDictionary* annotation = annotations->GetDictionary(index)) WalkAnnotation(*annotation);
}

void CResourceWalker::WalkAnnotation(IDictionary& annotation)
{
    IDictionary* appearances = annotation.GetDictionary("AP");
    for (const char* key : {"N", "R", "D"}) {
        IObject* appearance = appearances ? appearances->Get(key) : nullptr;
        // An appearance is either one stream or a dictionary with a stream for each state, as
        // check boxes have.
        if (IDictionary* states = As<IDictionary>(appearance)) {
            // The values may be references, so they are resolved before the cast, which comes
            // earlier than the resolving in Visit.
            for (const auto& entry : states->GetEntries())
                if (!WalkXObject(As<IStreamObject>(ResolveObject(entry.value)))) break;
        } else {
            // A missing appearance arrives here as null, which the walk passes over.
            WalkXObject(As<IStreamObject>(appearance));
        }
    }
}

} // namespace QV::PDF
