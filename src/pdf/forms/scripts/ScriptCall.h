// The one call that most scripts of form fields consist of, such as AFNumber_Format (2, 0, 0, 0, "", true).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::PDF {

struct SScriptValue {
    enum class Kind { Other, Number, Text, Flag, List };

    Kind kind = Kind::Other;
    /// Of a string what it means, else what stands in the script.
    std::u16string text;
    double number = 0;
    std::vector<std::u16string> items;
};

/// What stands behind the call is ignored. Arguments that are missing or of another kind are 0, false or empty.
class CScriptCall {
public:
    /// Nothing for a script that doesn't begin with a name and its parenthesis.
    static std::optional<CScriptCall> Parse(std::u16string_view script);

    std::u16string_view GetName() const { return name_; }
    std::int32_t GetInteger(std::size_t index) const;
    double GetNumber(std::size_t index) const;
    bool GetFlag(std::size_t index) const;
    std::u16string GetText(std::size_t index) const;
    std::vector<std::u16string> GetList(std::size_t index) const;

private:
    const SScriptValue* Find(std::size_t index, SScriptValue::Kind kind) const;

    std::u16string name_;
    std::vector<SScriptValue> arguments_;
};

} // namespace QV::PDF
