// Finding objects that don't stand where the cross-reference data say.
#pragma once

#include "pdf/core/reading/Lexer.h"

#include <map>
#include <vector>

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

    struct SHeader {
        std::uint32_t number;
        std::uint32_t generation;
        std::uint64_t position;
        /// Of "obj".
        std::uint64_t keyword;
    };
    /// In the order of the file.
    const std::vector<SHeader>& GetHeaders() const { return headers_; }
    /// The last object in the file that has these numbers, or one of another generation; null when there is none.
    const SHeader* Find(std::uint32_t number, std::uint32_t generation);

private:
    std::vector<SHeader> headers_;
    /// Indexes of the last ones; made when first needed.
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::size_t> last_;
};

} // namespace QV::PDF
