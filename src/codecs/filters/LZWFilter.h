#pragma once

#include "codecs/filters/FlateFilter.h"

namespace QV::Filters {

class CLZWFilter final : public CPredictedFilter {
private:
    void Expand(const StreamPtr& input, IByteSink& output) override;
};

} // namespace QV::Filters
