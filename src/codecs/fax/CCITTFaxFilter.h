#pragma once

#include "codecs/Filter.h"

namespace QV::Filters {

/// Fax pages of Group 3 and 4. Rows start on whole bytes; black is 0 unless "BlackIs1" says otherwise.
///
/// Damaged data end quietly with the rows that they gave. Besides the filter's own parameters, "Height" ends the data
/// after that many rows.
class CCCITTFaxFilter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
    /// Writes Group 4 data from all whole rows of the input, in which black is 1.
    void Encode(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters
