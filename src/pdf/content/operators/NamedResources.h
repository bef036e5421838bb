// What operators draw with by name.
#pragma once

#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/operators/ContentStream.h"

#include <optional>

namespace QV::PDF::Content {

struct SNamedResource {
    Resource category;
    std::string_view name;
};
/// Nothing for operators that name none. Device colour spaces are no resources.
std::optional<SNamedResource> GetNamedResource(const IOperator& op);

/// Whether all that the content draws with stands in these resources. Of marks only those of layers count. Without
/// resources, or with empty ones, it counts on those of whoever shows it, which is well.
bool HasAllResources(const CContentStream& content, const IDictionary* resources);

} // namespace QV::PDF::Content
