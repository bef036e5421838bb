// Stream data and their filters.
#pragma once

#include "base/Guards.h"
#include "pdf/core/Containers.h"

#include <string>
#include <vector>

namespace QV::PDF {

/// One step of a stream's chain, in the order of decoding. Code 0x4006 for an entry that is no name.
struct FilterStep {
    std::string_view name;
    IDictionary* params = nullptr;
};
std::vector<FilterStep> GetFilterSteps(IDictionary& stream);

/// Undoes one filter. `image` gives width and height to those that decode pictures; it may be null.
void ApplyDecodeFilter(const FilterStep& step, const StreamPtr& input, IStream& output, IDictionary* image,
                       COutputBudget* budget);

enum class Compression : std::uint8_t { None, Flate };

/// Gives a stream new plain data: its bytes, "Filter", "DecodeParms" and "Length" change together. Without a stream a
/// new one is made.
IStreamObject* WriteStreamData(IDOMService& service, const StreamPtr& plain, IStreamObject* stream = nullptr,
                               Compression compression = Compression::Flate);

} // namespace QV::PDF
