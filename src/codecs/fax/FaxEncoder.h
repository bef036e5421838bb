// Writes Group 4 fax data.
#pragma once

#include "codecs/FilterWriter.h"
#include "codecs/fax/FaxCodes.h"

#include <vector>

namespace QV::Filters {

/// Rows come in packed, black is 1.
class CG4Encoder {
public:
    CG4Encoder(std::uint32_t columns, IStream& output);

    /// All whole rows of a stream.
    void EncodeRows(const StreamPtr& rows);
    void EncodeRow(const std::uint8_t* row);
    /// Writes the mark that ends the page.
    void Finish();

private:
    void Put(FaxCode code);
    void PutRun(std::uint32_t run, bool black);

    std::uint32_t columns_;
    std::vector<std::uint8_t> above_;
    COutputBudget unlimited_{~std::uint64_t(0)};
    CFilterWriter writer_;
    std::uint64_t bits_ = 0;
    unsigned held_ = 0;
};

} // namespace QV::Filters
