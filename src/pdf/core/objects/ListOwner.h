// Wrappers that offer lists of others, for `CListEntry`.
#pragma once

#include "pdf/core/objects/Entries.h"

namespace QV::PDF {

/// `Base` is a `CDocObjectT`. Objects of hosts that belong to another document raise 0x4007.
template<class Base>
class CListOwner : public Base {
protected:
    explicit CListOwner(IDictionary* dictionary) : Base(dictionary) {}

    template<class List, class I>
    auto GetNext(const List& list, const I* previous) const
    {
        return list.GetNext(&this->GetObject(), previous ? &GetDictionaryOf(*previous, this->GetObject()) : nullptr);
    }
    /// Null removes the whole list.
    template<class List, class I>
    void Remove(const List& list, const I* item)
    {
        if (item)
            list.Remove(this->GetObject(), GetDictionaryOf(*item, this->GetObject()));
        else
            this->GetObject().Remove(list.key);
    }
};

} // namespace QV::PDF
