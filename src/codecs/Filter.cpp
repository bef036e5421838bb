/*
 * Picks a filter object by name and looks up parameters that a caller has set. The choice goes by
 * the first letters, with names in "A" decided one step further on; the inner functions answer
 * null for a name they don't know, and the outermost turns that into a log line and an error.
 */
#include "codecs/Filter.h"

#include "codecs/fax/CCITTFaxFilter.h"
#include "codecs/filters/ASCIIFilters.h"
#include "codecs/filters/DCTFilter.h"
#include "codecs/filters/FlateFilter.h"
#include "codecs/filters/JPXFilter.h"
#include "codecs/filters/LZWFilter.h"
#include "codecs/filters/RunLengthFilter.h"
#include "codecs/jbig2/Jbig2Filter.h"
#include "platform/Log.h"

namespace QV::Filters {

// A parameter set as a boolean reads as 1 or 0 here.
std::int32_t CFilterParams::GetInteger(std::string_view name, std::int32_t otherwise) const
{
    const auto found = values_.find(name);
    return found == values_.end() ? otherwise : found->second.integer;
}

// One set as an integer gives false, whatever its value, and not `otherwise`.
bool CFilterParams::GetBoolean(std::string_view name, bool otherwise) const
{
    const auto found = values_.find(name);
    return found == values_.end() ? otherwise : found->second.boolean;
}

static std::unique_ptr<IFilter> CreateASCIIFilter(std::string_view name)
{
    // Long names differ at index 5, short ones at index 1: "ASCII85Decode" and "A85" both yield
    // '8', "ASCIIHexDecode" and "AHx" both 'H'.
    switch (name.size() < 2 ? '\0' : name[name.size() > 6 ? 5 : 1]) {
    case '8': return std::make_unique<CASCII85Filter>();
    case 'H': return std::make_unique<CASCIIHexFilter>();
    default: return nullptr;
    }
}

static std::unique_ptr<IFilter> FindFilter(std::string_view name)
{
    switch (name.empty() ? '\0' : name[0]) {
    case 'A': return CreateASCIIFilter(name);
    case 'C': return std::make_unique<CCCITTFaxFilter>();
    case 'D': return std::make_unique<CDCTFilter>();
    case 'F': return std::make_unique<CFlateFilter>();
    case 'J':
        if (name.starts_with("JB")) return std::make_unique<CJbig2Filter>();
        return name.starts_with("JP") ? std::make_unique<CJPXFilter>() : nullptr;
    case 'L': return std::make_unique<CLZWFilter>();
    case 'R': return std::make_unique<CRunLengthFilter>();
    default: return nullptr;
    }
}

std::unique_ptr<IFilter> CreateFilter(std::string_view name)
{
    std::unique_ptr<IFilter> filter = FindFilter(name);
    if (!filter) {
        Log::WriteLine(1, "Filter ", name, " non implemented.");
        ThrowError(Error::NotImplemented);
    }
    return filter;
}

} // namespace QV::Filters
