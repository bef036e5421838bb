// Names that style sheets give to values: "--accent: #08f", used as "var(--accent)".
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace QV::CSS {

/// The value of a name, which comes in small letters; null for one that nobody has set.
using VariableFinder = std::function<const std::string*(std::string_view name)>;

bool HasVariables(std::string_view value);
/// With values in the place of names: what stands behind the comma where the name has none, as in "var(--accent,
/// #08f)". Nothing where a value is missing, so that the declaration doesn't count.
std::optional<std::string> ReplaceVariables(std::string_view value, const VariableFinder& find);

/// The names that hold for an element. A child begins with a copy: it shares those of its parents, and what it sets
/// itself stays its own.
class CVariables {
public:
    /// The name in small letters.
    void Set(std::string_view name, std::string_view value);
    std::optional<std::string> Replace(std::string_view value) const;

private:
    struct SScope {
        std::shared_ptr<const SScope> outer;
        std::map<std::string, std::string, std::less<>> values;
    };
    const std::string* Find(std::string_view name) const;

    /// The innermost element that sets any; null for none.
    std::shared_ptr<SScope> scope_;
};

} // namespace QV::CSS
