// Entries of a PDF graphics state that objects have no property for: blend mode, overprint and the like.
#pragma once

#include "pdf/core/objects/Object.h"

#include <map>
#include <optional>
#include <string>

namespace QV::Content {

class CRichContent;

/// Many objects share one, so it never changes once an object has it. To change an entry, copy the entries.
class CRichExtState {
public:
    /// An object of the document, or a name, which stands in contents outside of documents, too.
    struct Value {
        PDF::IObject* object = nullptr;
        std::string name;

        bool operator==(const Value&) const = default;
    };
    /// By the keys of an ExtGState dictionary.
    using Entries = std::map<std::string, Value, std::less<>>;

    explicit CRichExtState(Entries entries) : entries_(std::move(entries)) {}

    const Entries& GetEntries() const { return entries_; }
    /// Empty when there is none.
    std::string GetBlendMode() const;
    /// Its number, -1 for Normal. Nothing when none is set: that of the group or composite around the object counts.
    std::optional<std::int8_t> FindBlendMode() const;
    /// For an object of another content; entries that can't be taken there are left out.
    const CRichExtState* CloneTo(CRichContent& target) const;

private:
    Entries entries_;
};

} // namespace QV::Content
