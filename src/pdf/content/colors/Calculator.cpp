#include "pdf/content/colors/Calculator.h"

#include "base/Numbers.h"
#include "pdf/core/reading/Lexer.h"

namespace QV::PDF {

enum class CPDFFunctionPostScript::Code : std::uint8_t {
    Number,
    Jump,
    JumpIfFalse,
    Abs,
    Add,
    And,
    Atan,
    Bitshift,
    Ceiling,
    Copy,
    Cos,
    Cvi,
    Cvr,
    Div,
    Dup,
    Eq,
    Exch,
    Exp,
    False,
    Floor,
    Ge,
    Gt,
    Idiv,
    Index,
    Le,
    Ln,
    Log,
    Lt,
    Mod,
    Mul,
    Ne,
    Neg,
    Not,
    Or,
    Pop,
    Roll,
    Round,
    Sin,
    Sqrt,
    Sub,
    True,
    Truncate,
    Xor
};

/// The stack of one evaluation. Whatever breaks its rules ends it.
class CPDFFunctionPostScript::Machine {
public:
    bool Run(const std::vector<Instruction>& program)
    {
        for (std::size_t place = 0; place < program.size() && is_running_; ++place) {
            const Instruction& instruction = program[place];
            switch (instruction.code) {
            case Code::Number: Push(instruction.number); break;
            case Code::Jump: place = instruction.target - 1; break;
            case Code::JumpIfFalse:
                if (Pop() == 0) place = instruction.target - 1;
                break;
            default: Execute(instruction.code);
            }
        }
        return is_running_;
    }
    void GetResults(FunctionNumbers& outputs) const
    {
        outputs.clear();
        for (std::size_t index = 0; index < count_; ++index) outputs.push_back(float(stack_[index].value));
    }

    void Push(double value, bool is_boolean = false)
    {
        if (count_ == Size)
            is_running_ = false;
        else
            stack_[count_++] = {value, is_boolean};
    }

private:
    static constexpr std::size_t Size = 10'000;
    struct Value {
        double value;
        /// Results of comparisons: "not" means something else for them than for numbers.
        bool is_boolean;
    };

    double Pop() { return PopValue().value; }
    Value PopValue()
    {
        if (count_ == 0) {
            is_running_ = false;
            return {0, false};
        }
        return stack_[--count_];
    }

    template<class Operation>
    void Combine(Operation operation)
    {
        const double b = Pop(), a = Pop();
        Push(operation(a, b));
    }
    /// Whole numbers, which have nothing that stands for a division by 0.
    template<class Operation>
    void Divide(Operation operation)
    {
        const double b = std::trunc(Pop()), a = std::trunc(Pop());
        if (b == 0) is_running_ = false;
        Push(operation(a, b));
    }
    template<class Operation>
    void Compare(Operation operation)
    {
        const double b = Pop(), a = Pop();
        Push(operation(a, b), true);
    }
    template<class Operation>
    void CombineBits(Operation operation)
    {
        const Value b = PopValue(), a = PopValue();
        Push(operation(ClampTo<std::int32_t>(a.value), ClampTo<std::int32_t>(b.value)), a.is_boolean && b.is_boolean);
    }

    void Execute(Code code);
    void ExecuteLogic(Code code);
    void ExecuteStack(Code code);
    void Roll();

    Value stack_[Size];
    std::size_t count_ = 0;
    bool is_running_ = true;
};

void CPDFFunctionPostScript::Machine::Roll()
{
    const std::int32_t shift = ClampTo<std::int32_t>(Pop()), size = ClampTo<std::int32_t>(Pop());
    if (size < 0 || std::size_t(size) > count_) {
        is_running_ = false;
        return;
    }
    if (size == 0) return;
    const std::int32_t left = ((-shift) % size + size) % size;
    Value* first = stack_ + count_ - size;
    std::rotate(first, first + left, first + size);
}

void CPDFFunctionPostScript::Machine::ExecuteStack(Code code)
{
    switch (code) {
    case Code::Pop: Pop(); break;
    case Code::Dup: {
        const Value top = PopValue();
        Push(top.value, top.is_boolean);
        Push(top.value, top.is_boolean);
        break;
    }
    case Code::Exch: {
        const Value b = PopValue(), a = PopValue();
        Push(b.value, b.is_boolean);
        Push(a.value, a.is_boolean);
        break;
    }
    case Code::Copy: {
        const std::int32_t size = ClampTo<std::int32_t>(Pop());
        if (size < 0 || std::size_t(size) > count_) {
            is_running_ = false;
            break;
        }
        const std::size_t first = count_ - std::size_t(size);
        for (std::size_t index = 0; index < std::size_t(size); ++index)
            Push(stack_[first + index].value, stack_[first + index].is_boolean);
        break;
    }
    case Code::Index: {
        const std::int32_t depth = ClampTo<std::int32_t>(Pop());
        if (depth < 0 || std::size_t(depth) >= count_)
            is_running_ = false;
        else
            Push(stack_[count_ - 1 - std::size_t(depth)].value, stack_[count_ - 1 - std::size_t(depth)].is_boolean);
        break;
    }
    default: Roll();
    }
}

void CPDFFunctionPostScript::Machine::Execute(Code code)
{
    constexpr double degree = std::numbers::pi / 180;
    switch (code) {
    case Code::Abs: Push(std::fabs(Pop())); break;
    case Code::Add: Combine([](double a, double b) { return a + b; }); break;
    case Code::Sub: Combine([](double a, double b) { return a - b; }); break;
    case Code::Mul: Combine([](double a, double b) { return a * b; }); break;
    case Code::Div: Combine([](double a, double b) { return a / b; }); break;
    case Code::Idiv: Divide([](double a, double b) { return std::trunc(a / b); }); break;
    case Code::Mod: Divide([](double a, double b) { return std::fmod(a, b); }); break;
    case Code::Neg: Push(-Pop()); break;
    case Code::Ceiling: Push(std::ceil(Pop())); break;
    case Code::Floor: Push(std::floor(Pop())); break;
    case Code::Round: Push(std::floor(Pop() + 0.5)); break;
    case Code::Truncate:
    case Code::Cvi: Push(std::trunc(Pop())); break;
    case Code::Cvr: break;
    case Code::Sqrt: Push(std::sqrt(std::max(Pop(), 0.0))); break;
    case Code::Exp: Combine([](double a, double b) { return std::pow(a, b); }); break;
    case Code::Ln: Push(std::log(Pop())); break;
    case Code::Log: Push(std::log10(Pop())); break;
    case Code::Sin: Push(std::sin(Pop() * degree)); break;
    case Code::Cos: Push(std::cos(Pop() * degree)); break;
    case Code::Atan:
        Combine([](double a, double b) {
            const double angle = std::atan2(a, b) / degree;
            return angle < 0 ? angle + 360 : angle;
        });
        break;
    default: ExecuteLogic(code);
    }
}

void CPDFFunctionPostScript::Machine::ExecuteLogic(Code code)
{
    switch (code) {
    case Code::Eq: Compare([](double a, double b) { return a == b; }); break;
    case Code::Ne: Compare([](double a, double b) { return a != b; }); break;
    case Code::Gt: Compare([](double a, double b) { return a > b; }); break;
    case Code::Ge: Compare([](double a, double b) { return a >= b; }); break;
    case Code::Lt: Compare([](double a, double b) { return a < b; }); break;
    case Code::Le: Compare([](double a, double b) { return a <= b; }); break;
    case Code::And: CombineBits([](std::int32_t a, std::int32_t b) { return a & b; }); break;
    case Code::Or: CombineBits([](std::int32_t a, std::int32_t b) { return a | b; }); break;
    case Code::Xor: CombineBits([](std::int32_t a, std::int32_t b) { return a ^ b; }); break;
    case Code::Bitshift:
        CombineBits([](std::int32_t a, std::int32_t b) {
            return b >= 32 || b <= -32 ? 0
                   : b >= 0            ? std::int32_t(std::uint32_t(a) << b)
                                       : std::int32_t(std::uint32_t(a) >> -b);
        });
        break;
    case Code::Not: {
        const Value top = PopValue();
        Push(top.is_boolean ? top.value == 0 : double(~ClampTo<std::int32_t>(top.value)), top.is_boolean);
        break;
    }
    case Code::True: Push(1, true); break;
    case Code::False: Push(0, true); break;
    default: ExecuteStack(code);
    }
}

CPDFFunctionPostScript::CPDFFunctionPostScript(IStreamObject& stream) : CPDFFunction(Type::PostScript, &stream)
{
    try {
        CLexer lexer(stream.GetDecodedData(), 0);
        // Code 0x4003 without any program.
        while (lexer.Next() != '{') {
        }
        Load(lexer, 0);
        is_usable_ = true;
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
    }
}

std::optional<CPDFFunctionPostScript::Code> CPDFFunctionPostScript::FindOperator(std::string_view word)
{
    static constexpr std::pair<std::string_view, Code> operators[] = {
        {"abs", Code::Abs},
        {"add", Code::Add},
        {"and", Code::And},
        {"atan", Code::Atan},
        {"bitshift", Code::Bitshift},
        {"ceiling", Code::Ceiling},
        {"copy", Code::Copy},
        {"cos", Code::Cos},
        {"cvi", Code::Cvi},
        {"cvr", Code::Cvr},
        {"div", Code::Div},
        {"dup", Code::Dup},
        {"eq", Code::Eq},
        {"exch", Code::Exch},
        {"exp", Code::Exp},
        {"false", Code::False},
        {"floor", Code::Floor},
        {"ge", Code::Ge},
        {"gt", Code::Gt},
        {"idiv", Code::Idiv},
        {"index", Code::Index},
        {"le", Code::Le},
        {"ln", Code::Ln},
        {"log", Code::Log},
        {"lt", Code::Lt},
        {"mod", Code::Mod},
        {"mul", Code::Mul},
        {"ne", Code::Ne},
        {"neg", Code::Neg},
        {"not", Code::Not},
        {"or", Code::Or},
        {"pop", Code::Pop},
        {"roll", Code::Roll},
        {"round", Code::Round},
        {"sin", Code::Sin},
        {"sqrt", Code::Sqrt},
        {"sub", Code::Sub},
        {"true", Code::True},
        {"truncate", Code::Truncate},
        {"xor", Code::Xor},
    };
    const auto* found = std::ranges::find(operators, word, &std::pair<std::string_view, Code>::first);
    return found == std::end(operators) ? std::nullopt : std::optional(found->second);
}

void CPDFFunctionPostScript::Load(CLexer& lexer, std::uint32_t depth)
{
    if (depth > 32 || program_.size() > 100'000) ThrowError(Error::InvalidFormat);
    // Where the procedures that wait for their "if" begin: each behind room for one jump.
    std::vector<std::size_t> procedures;
    for (;;) {
        lexer.SkipWhitespace();
        const std::uint8_t byte = lexer.PeekByte();
        // A program that breaks off ends there.
        if (lexer.IsAtEnd()) return;
        if (byte == '}') {
            lexer.Next();
            return;
        }
        if (byte == '{') {
            lexer.Next();
            procedures.push_back(program_.size());
            program_.push_back({Code::JumpIfFalse});
            Load(lexer, depth + 1);
            continue;
        }
        if (IsDigit(byte) || byte == '-' || byte == '+' || byte == '.') {
            bool is_plain;
            program_.push_back({Code::Number, float(lexer.ReadNumber(is_plain))});
            continue;
        }
        const std::string word(lexer.ReadName());
        if (word.empty()) lexer.Next();
        if (word == "if" && procedures.size() == 1) {
            program_[procedures[0]].target = std::uint32_t(program_.size());
            procedures.clear();
        } else if (word == "ifelse" && procedures.size() == 2) {
            LoadConditional(procedures[0], procedures[1]);
            procedures.clear();
        } else if (const std::optional<Code> code = FindOperator(word)) {
            if (!procedures.empty()) ThrowError(Error::InvalidFormat);
            program_.push_back({*code});
        }
    }
}

/// The room before the second procedure becomes the jump over it.
void CPDFFunctionPostScript::LoadConditional(std::size_t first, std::size_t second)
{
    program_[first].target = std::uint32_t(second + 1);
    program_[second] = {Code::Jump, 0, std::uint32_t(program_.size())};
}

bool CPDFFunctionPostScript::Evaluate(std::span<const float> inputs, FunctionNumbers& outputs) const
{
    if (!is_usable_ || inputs.empty()) return false;
    Machine machine;
    for (std::size_t index = 0; index < inputs.size(); ++index)
        machine.Push(index < input_count_ ? ClampInput(inputs[index], index) : inputs[index]);
    if (!machine.Run(program_)) return false;
    machine.GetResults(outputs);
    // What a program leaves below its results is no result.
    if (output_count_ && outputs.size() > output_count_)
        outputs.erase(outputs.begin(), outputs.end() - std::ptrdiff_t(output_count_));
    ClampOutputs(outputs);
    return true;
}

} // namespace QV::PDF
