// Finding objects that don't stand where the cross-reference data say.
#pragma once

#include "pdf/core/reading/Lexer.h"

#include <map>
#include <optional>

namespace QV::PDF {

/// In a map by number and generation: what stands under both, else what has the number alone. Damaged files name wrong
/// generations.
template<class Map>
auto FindObjectNumber(Map& objects, std::uint32_t number, std::uint32_t generation)
{
    const auto exact = objects.find({number, generation});
    if (exact != objects.end()) return exact;
    const auto any = objects.lower_bound({number, 0});
    return any != objects.end() && any->first.first == number ? any : objects.end();
}

/// Knows all headers "number generation obj" of a file. Making one reads the file once, but parses no object.
class CObjectSearch final : private CLexer {
public:
    explicit CObjectSearch(const StreamPtr& file);

    struct SPlace {
        std::uint32_t generation;
        std::uint64_t position;
    };
    /// The last object in the file that has these numbers, or one of another generation when there is none.
    std::optional<SPlace> Find(std::uint32_t number, std::uint32_t generation) const;

private:
    bool FindKeyword();
    void NoteHeader();

    std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint64_t> places_;
};

} // namespace QV::PDF
