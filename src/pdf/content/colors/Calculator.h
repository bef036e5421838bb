// Functions written in a small part of PostScript.
#pragma once

#include "pdf/content/colors/Function.h"

namespace QV::PDF {

class CPDFFunctionPostScript final : public CPDFFunction {
public:
    explicit CPDFFunctionPostScript(IStreamObject& stream);
    bool Evaluate(std::span<const float> inputs, FunctionNumbers& outputs) const override;

private:
    enum class Code : std::uint8_t;
    struct Instruction {
        Code code;
        /// A number, or for jumps the place to go on at.
        float number = 0;
        std::uint32_t target = 0;
    };
    class Machine;

    /// Nothing for a word that nobody knows, which does nothing.
    static std::optional<Code> FindOperator(std::string_view word);
    void Load(class CLexer& lexer, std::uint32_t depth);
    void LoadConditional(std::size_t first, std::size_t second);

    /// Procedures of "if" and "ifelse" stand in line, with jumps around them.
    std::vector<Instruction> program_;
    bool is_usable_ = false;
};

} // namespace QV::PDF
