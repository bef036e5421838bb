// The parameters of one stream filter, from its dictionary.
#pragma once

#include "codecs/Filter.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// Values set here stand in for those that the dictionary, which may be null, does not have.
class CFilterParamsDom final : public Filters::CFilterParams {
public:
    explicit CFilterParamsDom(IDictionary* dictionary) : dictionary_(dictionary) {}

    std::int32_t GetInteger(std::string_view name, std::int32_t otherwise) const override;
    bool GetBoolean(std::string_view name, bool otherwise) const override;
    StreamPtr GetObject(std::string_view name) const override;

private:
    IDictionary* dictionary_;
};

} // namespace QV::PDF
