/*
 * Finds an entry that a dictionary may inherit, by climbing its "Parent" entries up to the nearest
 * value of the wanted type, for a limited number of steps.
 */
#include "pdf/core/DocObject.h"

#include "pdf/core/Limits.h"

namespace QV::PDF {

IObject* GetInheritedValue(IDictionary* dictionary, std::string_view key, ObjectType type)
{
    // Damaged files have parents in circles.
    for (std::uint32_t step = 0; dictionary && step < Limits::ParentSteps; ++step) {
        IObject* value = dictionary->Get(key);
        // A value of another type doesn't end the search; the parent is asked next.
        if (value && value->GetType() == type) return value;
        dictionary = dictionary->GetDictionary("Parent");
    }
    return nullptr;
}

} // namespace QV::PDF
