// Where the data of inline images end.
#pragma once

#include "base/Guards.h"
#include "platform/streams/Stream.h"

#include <optional>
#include <string_view>

namespace QV::PDF::Content {

/// The position behind data that begin at `start`, by what the filter itself says. Nothing for filters that don't tell
/// and for damaged data. What has to be decoded for that is taken from the budget.
std::optional<std::uint64_t> FindDataEnd(const StreamPtr& stream, std::uint64_t start, std::string_view filter,
                                         COutputBudget& budget);

} // namespace QV::PDF::Content
