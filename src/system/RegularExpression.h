// Patterns that describe texts.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace QV::OS {

/// A part of a text, in UTF-16 units.
struct STextRange {
    std::uint32_t start;
    std::uint32_t length;
};

/// Patterns come from users and files: one that would take for ever gives up.
class CRegularExpression {
public:
    /// Code 0x4007 for a pattern that is none.
    CRegularExpression(std::u16string_view pattern, bool match_case);
    ~CRegularExpression();

    /// From front to back, up to the first match without any characters. Code 0x400A when it gives up.
    std::vector<STextRange> FindAll(std::u16string_view text);

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

} // namespace QV::OS
