// What the signs and words of formulas mean to those beside them.
#pragma once

#include <string_view>

namespace QV::OOXML::Word {

/// Marks belong to the letter or number behind them, accents and suffixes to that in front.
enum class SignKind { Letter, Digit, Mark, Suffix, Opening, Closing, Operator };
SignKind GetSignKind(char16_t sign);

bool IsDivision(char16_t sign);
/// They only say how to read a formula, and would part words that are searched for.
bool IsInvisible(char16_t sign);
/// "sin", "log" and the like.
bool IsFunctionName(std::u16string_view text);

/// Some programs name accents by signs that stand alone: behind its letter, "^" would be a power.
char16_t GetAccent(char16_t sign);

} // namespace QV::OOXML::Word
