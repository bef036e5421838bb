// The stage behind Flate and LZW that turns differences back into samples.
#pragma once

#include "base/Guards.h"
#include "codecs/Filter.h"

#include <vector>

namespace QV::Filters {

struct PredictorParams {
    std::int32_t predictor = 1;
    std::int32_t columns = 1;
    std::int32_t colors = 1;
    std::int32_t bits = 8;
    bool IsValid() const;
};

/// Rows out of order or invalid parameters give nothing; a last row that breaks off is filled up from the row before
/// it.
class CPredictorReader {
public:
    /// Reads the stream from its start.
    CPredictorReader(const StreamPtr& source, const PredictorParams& params);
    void DecodeTo(IStream& output, COutputBudget& budget);

private:
    bool ReadRow();
    void UndoPng(int type);
    void UndoTiff();

    PredictorParams params_;
    StreamPtr source_;
    /// Bytes of the pixel to the left; that many zero bytes stand before each row.
    std::size_t pixel_ = 0;
    std::size_t row_ = 0;
    std::vector<std::uint8_t> current_;
    std::vector<std::uint8_t> above_;
};

} // namespace QV::Filters
