// The tables by which a reader finds a page in a file that has not arrived whole.
#pragma once

#include "platform/streams/Stream.h"

#include <vector>

namespace QV::PDF {

/// One object of the file, or an object stream, which stands for all objects in it. Offsets are those of the file
/// without the hint stream.
struct SHintObject {
    std::uint32_t number = 0;
    std::uint64_t offset = 0;
    std::uint64_t length = 0;
};

struct SPageHints {
    std::uint32_t object_count = 0;
    std::uint64_t offset = 0;
    std::uint64_t length = 0;
    /// Positions in the list of shared objects.
    std::vector<std::uint32_t> shared;
};

struct SLinearizationHints {
    std::vector<SPageHints> pages;
    /// Those of the first page, then those that later pages share.
    std::vector<SHintObject> shared;
    std::uint32_t first_page_count = 0;
    std::vector<SHintObject> outlines;
};

/// Answers the data. `shared_table` and `outline_table` get the places of these tables in it; the latter is 0 without
/// outlines.
StreamPtr MakeHintTables(const SLinearizationHints& hints, std::uint64_t& shared_table, std::uint64_t& outline_table);

} // namespace QV::PDF
