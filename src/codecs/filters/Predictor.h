// The stage behind Flate and LZW that turns differences back into samples.
#pragma once

#include "platform/streams/Stream.h"
#include "system/ByteStream.h"

#include <vector>

namespace QV::Filters {

struct PredictorParams {
    std::int32_t predictor = 1;
    std::int32_t columns = 1;
    std::int32_t colors = 1;
    std::int32_t bits = 8;
    bool IsValid() const;
};

/// Takes the unpacked bytes piece by piece and puts out rows. Invalid parameters give nothing; a last row that breaks
/// off is filled up from the row before it.
class CPredictorSink final : public IByteSink {
public:
    CPredictorSink(const PredictorParams& params, IStream& output);

    void Write(const void* data, std::size_t count) override;
    /// Call at the end of the data.
    void Finish();

private:
    /// A whole row with the byte in front of it, if it has one.
    void AddRow(const std::uint8_t* coded);
    void Flush();

    PredictorParams params_;
    IStream& output_;
    bool is_png_;
    /// Bytes of the pixel to the left.
    std::size_t pixel_ = 0;
    std::size_t row_ = 0;
    std::size_t coded_row_ = 0;
    /// The start of a row whose rest is still to come.
    std::vector<std::uint8_t> pending_;
    /// The row before these, then those that wait to be written.
    std::vector<std::uint8_t> rows_;
    std::size_t row_count_ = 0;
    std::size_t room_ = 0;
};

} // namespace QV::Filters
