// Many programs let all links to one address share an action. Whoever edits it for one link gets a copy, which takes
// the place of the shared one at the first change.
#pragma once

#include "pdf/core/document/ActionChain.h"

namespace QV::PDF {

/// Where the first of an object's actions stands: under a key of the object itself, or of its triggers.
struct SActionSlot {
    IDictionary* owner;
    std::string_view key;
    bool is_trigger = false;

    /// Null when there is none.
    IDictionary* FindHolder() const { return is_trigger ? owner->GetDictionary("AA") : owner; }
    /// As they stand in the document.
    std::vector<SActionPlace> List() const
    {
        IDictionary* holder = FindHolder();
        return holder ? ListActions(*holder, key) : std::vector<SActionPlace>();
    }
};

/// The same in the same order, as this object alone may change them. Only looking at them leaves the document as it is.
/// The key must live as long as the document.
std::vector<IDictionary*> GetOwnActions(const SActionSlot& slot);
/// The first of them; null when there is none.
IDictionary* GetOwnAction(IDictionary& owner, std::string_view key);
/// The one of them that stands for this action, be it the shared one or its copy; null when it isn't there.
IDictionary* FindOwnAction(const SActionSlot& slot, const IDictionary& action);
/// They stand in the document from now on. For those who change how the actions follow each other.
void TakeOwnActions(const SActionSlot& slot);
/// This new action belongs to one object.
void NoteOwnAction(const IDictionary& action);

} // namespace QV::PDF
