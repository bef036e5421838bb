// Holds a text of XML against schemas.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace QV::XML {

/// Hears what a validator finds, and gives out the schemas. Both may throw, which ends the validation.
class IXmlCallback {
public:
    /// Warnings and errors alike, in English.
    virtual void OnError(std::uint32_t number, std::u16string_view text) = 0;
    /// Schemas name others as they like, and so does the text: answer nothing but what belongs to the set in use.
    virtual std::optional<std::string> ReadSchema(std::u16string_view location) = 0;

protected:
    ~IXmlCallback() = default;
};

class CXmlValidator {
public:
    /// False when its module is missing, or a library of that.
    static bool IsAvailable();

    explicit CXmlValidator(IXmlCallback& callback) : callback_(callback) {}

    /// Each namespace has one schema.
    void AddSchema(std::u16string_view uri, std::u16string_view location);
    /// False when it isn't available or breaks off. Otherwise a text without errors is valid. Nothing but the schemas
    /// is ever opened.
    bool Validate(std::string_view text);

private:
    IXmlCallback& callback_;
    std::u16string locations_;
};

} // namespace QV::XML
