// Selectors, as rules have them: "div.note > p:first-child".
//
// What isn't supported (siblings, most pseudo-classes, comparing parts of attributes) makes a selector unusable, but
// not its rule.
#pragma once

#include "css/Tokenizer.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace QV::CSS {

enum class PseudoElement : std::uint32_t { None = 0, Before = 1, After = 2 };

/// One demand on an element beside its name.
struct SCondition {
    enum Kind : std::uint8_t { Id, Class, HasAttribute, AttributeEquals, ChildNumber, LastChildNumber, Link, Root };
    /// For `number`.
    static constexpr std::uint32_t Odd = 0xFFFFFFFF, Even = 0xFFFFFFFE;

    Kind kind;
    /// Of the id, the class or the attribute.
    std::string value{};
    /// In small letters.
    std::u16string attribute{};
    /// Counted from 1, from the first or the last child.
    std::uint32_t number = 0;
};

/// All that is said of one element.
struct SCompound {
    /// In small letters; empty for any.
    std::string tag;
    std::vector<SCondition> conditions;
    /// The next compound describes the parent, not just any ancestor.
    bool is_child = false;
};

/// Where rules for ":root" are looked up, beside the name of the outermost element.
inline constexpr std::string_view RootKey = ":root";

/// Where the rules of an element are looked up: under its name, its classes and its id.
struct SSelectorKey {
    enum Kind : std::uint8_t { None, Tag, Class, Id };

    Kind kind = None;
    std::string_view text;
};

struct SSelector {
    /// None for selectors that begin with "*", an attribute or a pseudo-class other than ":root": they
    /// never apply.
    SSelectorKey GetKey() const;

    /// The element itself first, then what stands to the left.
    std::vector<SCompound> compounds;
    PseudoElement pseudo_element = PseudoElement::None;
    std::uint32_t specificity = 0;
    bool is_usable = true;
    /// As the sheet writes it.
    std::string_view text;
};

/// From the tokens in front of a "{", which were read from `source`. Nothing when one of the selectors is malformed:
/// the whole rule goes then.
std::optional<std::vector<SSelector>> ParseSelectors(std::span<const SToken> tokens, std::string_view source);

} // namespace QV::CSS
