// What a document says of itself: named values, some of them sets of others.
#pragma once

#include "base/DateTime.h"
#include "base/RefObject.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace QV::OOXML {

enum class PropertyKind : std::uint32_t { Text = 1, Number = 2, Date = 3, Bool = 4, Composite = 10 };

/// Codes: 0x4003 for an index past the end; 0x4007 for a name that isn't there; 0x4008 for a value of another kind, or
/// of one that this set never has.
class IProperties {
public:
    virtual ~IProperties() = default;

    virtual std::uint32_t GetCount() const = 0;
    virtual std::u16string GetName(std::uint32_t index) const = 0;
    virtual PropertyKind GetType(std::uint32_t index) const = 0;

    /// Nothing for a value without a text.
    virtual std::optional<std::u16string> GetText(std::u16string_view name) const = 0;
    virtual double GetNumber(std::u16string_view name) const = 0;
    /// Universal time where the file says so, else as it is written; all zero for what is no date.
    virtual qv_datetime GetDate(std::u16string_view name) const = 0;
    virtual bool GetBool(std::u16string_view name) const = 0;
    /// Belongs to this set.
    virtual const IProperties* GetProperties(std::u16string_view name) const = 0;
};

} // namespace QV::OOXML
