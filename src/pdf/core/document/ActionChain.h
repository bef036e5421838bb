// Actions that follow each other. The first one stands under a key of its owner; each may name another one in "Next",
// or several.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <functional>
#include <vector>

namespace QV::PDF {

struct SActionPlace {
    IDictionary* action;
    IDictionary* holder;
    std::string_view key;
    /// Where "Next" names several.
    IArray* list;
    std::uint32_t index;

    void Set(IObject* value) const
    {
        if (list)
            list->Set(index, value);
        else
            holder->Set(key, value);
    }
};

/// In the order in which they run, each once: files have them in circles. The key must live as long as the result.
std::vector<SActionPlace> ListActions(IDictionary& owner, std::string_view key);

/// Takes out those that are not to be kept, and answers how many that were. What followed one takes its place; where
/// only one can stand, the others follow the first.
std::size_t FilterActions(IDictionary& owner, std::string_view key,
                          const std::function<bool(const IDictionary&)>& is_kept);

} // namespace QV::PDF
