// The sets of properties that packages hold. They are read whole, and never change.
#pragma once

#include "ooxml/package/Properties.h"
#include "platform/xml/XmlDocument.h"

#include <memory>
#include <vector>

namespace QV::OOXML {

/// Values of given types; see `Properties.h` for the codes.
class CProperties : public IProperties {
public:
    /// The elements of a "vector" or an "array"; others have none. Their names are the type with a number.
    static std::unique_ptr<CProperties> FromList(const XML::Node& list);
    /// What the children of a property that a user has set say, by the names of their types.
    static std::unique_ptr<CProperties> FromValues(const XML::Node& property);

    std::uint32_t GetCount() const override { return std::uint32_t(entries_.size()); }
    std::u16string GetName(std::uint32_t index) const override { return GetEntry(index).name; }
    PropertyKind GetType(std::uint32_t index) const override;
    std::optional<std::u16string> GetText(std::u16string_view name) const override;
    double GetNumber(std::u16string_view name) const override;
    qv_datetime GetDate(std::u16string_view name) const override;
    bool GetBool(std::u16string_view name) const override;
    const IProperties* GetProperties(std::u16string_view name) const override;

protected:
    struct SEntry {
        std::u16string name;
        /// Not set for a type that nobody knows.
        std::optional<PropertyKind> kind;
        std::optional<std::u16string> text;
        std::unique_ptr<IProperties> properties;
    };

    /// With the value that an element has by its type.
    static SEntry ReadValue(std::u16string name, const XML::Node& element);
    /// Null when there is none.
    const SEntry* FindEntry(std::u16string_view name) const;
    const SEntry& GetEntry(std::uint32_t index) const;
    /// A value of that kind, or an error.
    virtual const SEntry& Require(std::u16string_view name, PropertyKind kind) const;

    std::vector<SEntry> entries_;
};

// Each from the root of its part, in the order of the file, but user's properties in that of their names.

/// All have a text.
class CCoreSettings final : public CProperties {
public:
    explicit CCoreSettings(const XML::Node* root);
    std::optional<std::u16string> GetText(std::u16string_view name) const override;

private:
    const SEntry& Require(std::u16string_view name, PropertyKind kind) const override;
};

class CAppSettings final : public CProperties {
public:
    explicit CAppSettings(const XML::Node* root);
    std::optional<std::u16string> GetText(std::u16string_view name) const override;

private:
    const SEntry& Require(std::u16string_view name, PropertyKind kind) const override;
};

/// Each is a set with one value, whose name is its type.
class CCustomSettings final : public CProperties {
public:
    explicit CCustomSettings(const XML::Node* root);

private:
    const SEntry& Require(std::u16string_view name, PropertyKind kind) const override;
};

} // namespace QV::OOXML
