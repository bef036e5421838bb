// Stream data and their filters.
#pragma once

#include "base/Guards.h"
#include "codecs/Filter.h"
#include "pdf/core/objects/Containers.h"

#include <span>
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
void ApplyFilter(const FilterStep& step, const StreamPtr& input, IStream& output, IDictionary* image,
                 COutputBudget* budget);

/// One filter that data go through, as "Filter" and "DecodeParms" will name it.
struct EncodingStep {
    std::string_view filter;
    /// For the encoder; null for its defaults.
    const Filters::IFilterParams* params = nullptr;
    /// For those who read the file; may be null.
    IDictionary* decode_params = nullptr;
};
/// In the order of decoding, so the last step comes first here. The plain data are read from their start.
StreamPtr EncodeData(const StreamPtr& plain, std::span<const EncodingStep> steps);
/// With Flate, the one filter that all new data may use.
StreamPtr PackData(const StreamPtr& plain);
/// Gives a stream its encoded data: bytes, "Filter", "DecodeParms" and "Length" change together.
void SetEncodedData(IStreamObject& stream, const StreamPtr& data, std::span<const EncodingStep> steps);

enum class Compression : std::uint8_t { None, Flate };

/// Both of the above at once. Without a stream a new one is made.
IStreamObject* WriteStreamData(IDOMService& service, const StreamPtr& plain, IStreamObject* stream = nullptr,
                               Compression compression = Compression::Flate);

} // namespace QV::PDF
