#include "codecs/Filter.h"

#include "codecs/FlateFilter.h"
#include "codecs/LZWFilter.h"
#include "platform/Log.h"

namespace QV::Filters {

std::int32_t CFilterParams::GetInteger(std::string_view name, std::int32_t otherwise) const
{
    const auto found = values_.find(name);
    return found == values_.end() ? otherwise : found->second.integer;
}

bool CFilterParams::GetBoolean(std::string_view name, bool otherwise) const
{
    const auto found = values_.find(name);
    return found == values_.end() ? otherwise : found->second.boolean;
}

std::unique_ptr<IFilter> CreateFilter(std::string_view name)
{
    switch (name.empty() ? '\0' : name[0]) {
    case 'F': return std::make_unique<CFlateFilter>();
    case 'L': return std::make_unique<CLZWFilter>();
    default: Log::WriteLine(1, "Filter ", name, " non implemented."); ThrowError(Error::NotImplemented);
    }
}

} // namespace QV::Filters
