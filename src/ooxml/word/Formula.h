// Formulas as people type them on one line: "(a+b)/2", "√(x+1)".
#pragma once

#include "ooxml/Markup.h"
#include "ooxml/word/TextProperties.h"

#include <string>
#include <vector>

namespace QV::OOXML::Word {

/// Letters and signs that look alike.
struct SFormulaText {
    /// A line feed stands alone, for a break.
    std::u16string text;
    /// The run with their properties; null when there is none.
    const XML::Node* run = nullptr;
    RunVerticalAlignment height = RunVerticalAlignment::Baseline;
};

/// What "oMath" and "oMathPara" say, in the order of reading.
std::vector<SFormulaText> ReadFormula(const XML::Node& element);

} // namespace QV::OOXML::Word
