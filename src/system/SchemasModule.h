// What the module for XML schemas offers to the validator.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace QV::OS {

/// Hears what is wrong, and gives out schema files. Both may throw.
class ISchemaClient {
public:
    virtual void OnProblem(std::uint32_t number, std::u16string_view text) = 0;
    /// Asked for every file that the text or a schema names, as it is written there. None for what isn't to be read.
    virtual std::optional<std::string> ReadSchema(std::u16string_view location) = 0;

protected:
    ~ISchemaClient() = default;
};

struct SSchemasModule {
    static constexpr const char* Name = "schemas";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// `locations` are pairs of namespace and file, with blanks between all of them. At most so many entities are
    /// put in place of their names. The first call takes some milliseconds more. False when the text could not be
    /// read to where its problems end.
    bool (*validate)(std::string_view text, const std::u16string& locations, std::size_t entities,
                     ISchemaClient& client);
};

} // namespace QV::OS
