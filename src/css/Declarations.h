// One property with its value, as the text that `CValueReader` reads.
#pragma once

#include "css/Tokenizer.h"
#include "platform/web/Uri.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace QV::CSS {

struct SDeclaration {
    /// In small letters.
    std::string name;
    /// UTF-8 without escapes and comments, with one blank between values.
    std::string value;
};

/// From the tokens between two semicolons. Nothing for what is no declaration, and for values with units that no reader
/// knows, so that an earlier declaration of the same property holds. "!important" is dropped. Addresses count from
/// `folder`, unless that is empty.
std::optional<SDeclaration> MakeDeclaration(std::span<const SToken> tokens, const CUri& folder);

} // namespace QV::CSS
