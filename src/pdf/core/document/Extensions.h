// What developers have added to a version of the format, each under a prefix of their own such as "ADBE".
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// Made where it is needed, over an entry that may be missing. Code 0x4007 for an empty prefix.
class CExtensions {
public:
    CExtensions(IDictionary& owner, std::string_view key) : owner_(owner), key_(key) {}

    /// Empty when there is none.
    std::u16string GetBaseVersion(std::u16string_view prefix) const;
    std::int32_t GetLevel(std::u16string_view prefix) const;
    /// No base version removes the extension.
    void Set(std::u16string_view prefix, std::u16string_view base_version, std::int32_t level);

private:
    const IDictionary* Find(std::u16string_view prefix) const;

    IDictionary& owner_;
    std::string_view key_;
};

} // namespace QV::PDF
