// Finding objects that don't stand where the cross-reference data say.
#pragma once

#include "pdf/core/Lexer.h"

#include <map>
#include <optional>

namespace QV::PDF {

/// Knows all headers "number generation obj" of a file. Making one reads the file once, but parses no object.
class CObjectSearch final : private CLexer {
public:
    explicit CObjectSearch(const StreamPtr& file);

    /// Position of the last object in the file that has these numbers.
    std::optional<std::uint64_t> Find(std::uint32_t number, std::uint32_t generation) const;

private:
    bool FindKeyword();
    void NoteHeader();

    std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint64_t> places_;
};

} // namespace QV::PDF
