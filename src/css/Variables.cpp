/*
 * Puts values in the place of "var(…)" and keeps the names that elements set. `ReplaceVariables`
 * lets a `CReplacer` copy the text up to each call and then append the value of the name, or what
 * stands behind the comma. Both go through `Append` again, so calls inside of them are resolved
 * too. `CVariables::Replace` does the same with its own `Find`, which searches the scopes from the
 * innermost outwards.
 */
#include "css/Variables.h"

#include "base/Ascii.h"
#include "css/Limits.h"
#include "css/Tokenizer.h"

#include <algorithm>

namespace QV::CSS {

namespace {

constexpr std::string_view Call = "var(";

std::size_t FindCall(std::string_view value)
{
    // Looks for brackets and compares what stands in front, so that capitals match too. In "a
    // var(--b)" the bracket is at 5 and the call at 5 + 1 - 4 = 2. A name character before it
    // makes it another function, as in "myvar(".
    for (std::size_t start = value.find('('); start != value.npos; start = value.find('(', start + 1)) {
        // With fewer than three characters in front, the subtraction below would wrap around.
        if (start + 1 < Call.size()) continue;
        const std::size_t first = start + 1 - Call.size();
        const bool is_name = first > 0 && IsNameCharacter(value[first - 1]);
        if (!is_name && Ascii::ToLower(std::string(value.substr(first, Call.size()))) == Call) return first;
    }
    return value.npos;
}

/// Takes what stands before the closing bracket, and that with it.
std::string_view TakeArguments(std::string_view& text)
{
    std::size_t end = 0;
    // Counting the depth keeps "rgb(1, 2, 3)" whole behind the comma of a call.
    for (std::uint32_t depth = 1; end < text.size(); ++end) {
        depth += text[end] == '(';
        depth -= text[end] == ')';
        if (depth == 0) break;
    }
    const std::string_view arguments = text.substr(0, end);
    // Without a closing bracket all the rest are arguments, and there is nothing behind them to
    // remove.
    text.remove_prefix(std::min(end + 1, text.size()));
    return arguments;
}

class CReplacer {
public:
    explicit CReplacer(const VariableFinder& find) : find_(find) {}

    bool Append(std::string_view value)
    {
        for (std::size_t call = FindCall(value); call != value.npos; call = FindCall(value)) {
            // Names may lead to each other, or to many others.
            if (calls_left_ == 0) return false;
            // One count for all levels, so a name that leads to itself comes to an end too.
            --calls_left_;
            text += value.substr(0, call);
            value.remove_prefix(call + Call.size());
            if (!AppendCall(TakeArguments(value))) return false;
        }
        text += value;
        // Every level checks this, so names that multiply each other stop soon after the limit is
        // passed.
        return text.size() <= Limits::ReplacedValue;
    }

    std::string text;

private:
    bool AppendCall(std::string_view arguments)
    {
        const std::size_t comma = std::min(arguments.find(','), arguments.size());
        // `VariableFinder` expects small letters.
        std::string name = Ascii::ToLower(std::string(arguments.substr(0, comma)));
        std::erase_if(name, IsBlank);
        // A known name decides alone: if its value can't be resolved, the part behind the comma
        // isn't tried.
        if (const std::string* known = find_ ? find_(name) : nullptr) return Append(*known);
        // "var(--a,)" has an empty part behind the comma, which counts and adds nothing.
        return comma < arguments.size() && Append(arguments.substr(comma + 1));
    }

    const VariableFinder& find_;
    std::uint32_t calls_left_ = Limits::NamesInValue;
};

} // namespace

bool HasVariables(std::string_view value)
{
    return FindCall(value) != value.npos;
}

std::optional<std::string> ReplaceVariables(std::string_view value, const VariableFinder& find)
{
    CReplacer replacer(find);
    if (!replacer.Append(value)) return std::nullopt;
    return std::move(replacer.text);
}

void CVariables::Set(std::string_view name, std::string_view value)
{
    // The count is 0 without a scope and above 1 once a copy shares it. Both call for a new scope
    // with the old one around it; writing into a shared one would change the names of other
    // elements.
    if (scope_.use_count() != 1) scope_ = std::make_shared<SScope>(SScope{scope_, {}});
    scope_->values.insert_or_assign(std::string(name), std::string(value));
}

// An inner value hides an outer one of the same name. The pointer leads into the map, so use it
// before the name is set again.
const std::string* CVariables::Find(std::string_view name) const
{
    for (const SScope* scope = scope_.get(); scope; scope = scope->outer.get())
        if (const auto found = scope->values.find(name); found != scope->values.end()) return &found->second;
    return nullptr;
}

std::optional<std::string> CVariables::Replace(std::string_view value) const
{
    return ReplaceVariables(value, [this](std::string_view name) { return Find(name); });
}

} // namespace QV::CSS
