// The fields of a form in the order of its tree, and by name.
#pragma once

#include "pdf/core/objects/DocObject.h"

#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace QV::PDF {

/// Read when somebody asks, and again once the tree may have changed. Of several nodes with one name the last one
/// counts.
class CFieldIndex final : public CBaseMemObject {
public:
    /// That of the form's document, up to date.
    static const CFieldIndex& Get(IDictionary& form);
    /// Only `Find` and `Add` are up to date then. Thousands of fields are made without reading all again for each.
    static CFieldIndex& GetNames(IDictionary& form);

    /// Those that have a value, not the groups.
    const std::vector<IDictionary*>& GetFields() const { return fields_; }
    /// A node that stands in the tree now. Others with this name count no more.
    void Add(std::u16string_view full_name, IDictionary& node);
    /// A field or group, or a node that is neither yet; null when there is none. Leading and double dots don't count.
    IDictionary* Find(std::u16string_view full_name) const;
    /// `IsField` for a node that was found here, remembered.
    bool IsField(IDictionary& node);
    /// Its place among the fields, or -1.
    std::int32_t IndexOf(const IDictionary& field) const;

private:
    friend class CKnownTreeEdits;
    class CReader;

    bool IsCurrent(const IDictionary& form) const;
    void Read(IDictionary& form);

    const IDictionary* form_ = nullptr;
    std::optional<std::uint64_t> tree_number_;
    /// Fields were added since the order was read.
    bool is_order_old_ = false;
    std::vector<IDictionary*> fields_;
    std::unordered_map<const IDictionary*, std::uint32_t> places_;
    std::unordered_map<std::u16string, IDictionary*> names_;
    std::unordered_set<const IDictionary*> known_fields_;
};

/// While one lives, edits of the tree leave the index true, or `CFieldIndex::Add` tells it of them.
class CKnownTreeEdits {
public:
    explicit CKnownTreeEdits(IDOMService& service);
    ~CKnownTreeEdits();
    CKnownTreeEdits(const CKnownTreeEdits&) = delete;
    CKnownTreeEdits& operator=(const CKnownTreeEdits&) = delete;

private:
    CFieldIndex& index_;
    const CObjectStorage& storage_;
    bool is_current_;
};

} // namespace QV::PDF
