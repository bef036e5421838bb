// Names that style sheets give to values: "--accent: #08f", used as "var(--accent)".
#pragma once

#include <functional>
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

} // namespace QV::CSS
