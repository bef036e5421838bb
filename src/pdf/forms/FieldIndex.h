// The fields of a form in the order of its tree, and by name.
#pragma once

#include "pdf/core/objects/DocObject.h"

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace QV::PDF {

/// Read when somebody asks, and again once the document has changed, unless `CValueEdits` made the changes. Of several
/// nodes with one name the last one counts.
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
    /// Its place among the fields, or -1.
    std::int32_t IndexOf(const IDictionary& field) const;

private:
    friend class CValueEdits;
    friend class CHostCall;
    class CReader;

    bool IsCurrent(const IDictionary& form) const;
    void Read(IDictionary& form);

    const IDictionary* form_ = nullptr;
    std::optional<std::uint64_t> change_;
    /// Fields were added since the order was read.
    bool is_order_old_ = false;
    /// Of `CValueEdits` that keep the index good.
    std::uint32_t edits_ = 0;
    std::vector<IDictionary*> fields_;
    std::unordered_map<const IDictionary*, std::uint32_t> places_;
    std::unordered_map<std::u16string, IDictionary*> names_;
};

/// While one lives, edits leave the tree of fields as it is: thousands of values are set without reading it again.
class CValueEdits {
public:
    explicit CValueEdits(IDOMService& service);
    ~CValueEdits();
    CValueEdits(const CValueEdits&) = delete;
    CValueEdits& operator=(const CValueEdits&) = delete;

private:
    CFieldIndex& index_;
    CLifeMark& mark_;
    bool is_current_;
};

/// While one lives, the host is asked something. It may change anything, even in the middle of `CValueEdits`.
class CHostCall {
public:
    explicit CHostCall(IDOMService& service);
    ~CHostCall();
    CHostCall(const CHostCall&) = delete;
    CHostCall& operator=(const CHostCall&) = delete;

private:
    /// The host may close the document.
    const std::shared_ptr<IDOMService> service_;
};

} // namespace QV::PDF
