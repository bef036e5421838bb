// What a signature of a package has to cover, and the digests of it.
#pragma once

#include "xps/Package.h"

#include <set>

namespace QV::XPS {

struct SSignedPart {
    std::string name;
    /// Without it pages would look otherwise.
    bool is_content = false;
    /// For relationships, which are signed by their types: others may come and go.
    bool is_relationships = false;
    std::vector<std::u16string_view> types;
};

/// In the order in which signatures list them, each part once. For the flags see `SignFlag`.
std::vector<SSignedPart> ListSignedParts(CPackage& package, std::uint32_t flags);

/// Which relationships of a part count.
struct SRelationshipsFilter {
    std::set<std::u16string, std::less<>> types;
    std::set<std::u16string, std::less<>> ids;
};

/// Of what the archive holds: flush its parts before. `variant`: see `ISignature`. Empty for a missing part.
std::string DigestPart(OPC::Package& package, std::string_view name, std::uint32_t variant);
/// The same for markup whose spelling doesn't count.
std::string DigestMarkup(OPC::Package& package, std::string_view name, bool with_comments, std::uint32_t variant);
/// Those of a missing part count as none.
std::string DigestRelationships(OPC::Package& package, std::string_view name, const SRelationshipsFilter& filter,
                                std::uint32_t variant);

} // namespace QV::XPS
