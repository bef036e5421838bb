/*
 * Runs the charstrings of Type 1 and Type 2 fonts as a small stack machine. Run reads the bytes,
 * pushes numbers and hands operators to Execute or ExecuteEscape, which draw, keep state or call
 * subroutines through Run again. Stack, current point, stem count and byte budget belong to the
 * object, so a subroutine works on what its caller left. Path and hint operators clear the stack,
 * while calls and arithmetic keep it. Without a builder, the run ends as soon as the width is
 * settled.
 */
#include "fonts/programs/CharstringParser.h"

#include "base/Numbers.h"
#include "fonts/FontTables.h"

#include <cmath>
#include <cstdlib>

namespace QV {

namespace {

// One list serves both formats. Names such as abs and sqrt hide the library functions here, so
// those need their std:: prefix.
enum Operator : std::uint32_t {
    hstem = 1,
    vstem = 3,
    vmoveto = 4,
    rlineto = 5,
    hlineto = 6,
    vlineto = 7,
    rrcurveto = 8,
    closepath = 9,
    callsubr = 10,
    return_ = 11,
    hsbw = 13,
    endchar = 14,
    hstemhm = 18,
    hintmask = 19,
    cntrmask = 20,
    rmoveto = 21,
    hmoveto = 22,
    vstemhm = 23,
    rcurveline = 24,
    rlinecurve = 25,
    vvcurveto = 26,
    hhcurveto = 27,
    shortint = 28,
    callgsubr = 29,
    vhcurveto = 30,
    hvcurveto = 31,
    dotsection = EscapedOperators + 0,
    vstem3 = EscapedOperators + 1,
    hstem3 = EscapedOperators + 2,
    and_ = EscapedOperators + 3,
    or_ = EscapedOperators + 4,
    not_ = EscapedOperators + 5,
    seac = EscapedOperators + 6,
    sbw = EscapedOperators + 7,
    abs = EscapedOperators + 9,
    add = EscapedOperators + 10,
    sub = EscapedOperators + 11,
    div = EscapedOperators + 12,
    neg = EscapedOperators + 14,
    eq = EscapedOperators + 15,
    callothersubr = EscapedOperators + 16,
    pop = EscapedOperators + 17,
    drop = EscapedOperators + 18,
    put = EscapedOperators + 20,
    get = EscapedOperators + 21,
    ifelse = EscapedOperators + 22,
    random = EscapedOperators + 23,
    mul = EscapedOperators + 24,
    sqrt = EscapedOperators + 26,
    dup = EscapedOperators + 27,
    exch = EscapedOperators + 28,
    index = EscapedOperators + 29,
    roll = EscapedOperators + 30,
    setcurrentpoint = EscapedOperators + 33,
    hflex = EscapedOperators + 34,
    flex = EscapedOperators + 35,
    hflex1 = EscapedOperators + 36,
    flex1 = EscapedOperators + 37
};

std::int32_t ReadInteger32(const std::uint8_t* bytes)
{
    return std::int32_t(std::uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]);
}

} // namespace

void CCharstringParser::Run(const CFontData& charstring)
{
    // The budget is charged with the full length at each call, so short subroutines that call each
    // other again and again use it up even when the depth stays within its limit.
    if (depth_ > FontLimits::SubroutineDepth || !bytes_.TryTake(charstring.GetSize())) return;
    ++depth_;
    const std::uint8_t* position = charstring.GetData();
    const std::uint8_t* const end = position + charstring.GetSize();
    while (position < end) {
        const std::uint8_t byte = *position++;
        const bool is_type2 = format_ == CharstringFormat::Type2;
        if (byte >= 32 || (byte == shortint && is_type2)) {
            if (!ReadNumber(byte, position, end)) break;
        } else if (is_type2 && (byte == hintmask || byte == cntrmask)) {
            SkipMask(position, end);
        } else if (byte == EscapedOperators >> 8) {
            if (position == end || ExecuteEscape(EscapedOperators + *position++) == Then::Stop) break;
        } else if (Execute(byte) == Then::Stop) {
            break;
        }
        // Set once a measuring run has settled its width. Each level of nested calls tests it, so
        // all of them end.
        if (is_finished_) break;
    }
    --depth_;
}

bool CCharstringParser::ReadNumber(std::uint8_t byte, const std::uint8_t*& position, const std::uint8_t* end)
{
    if (byte >= 32 && byte <= 246) {
        Push(byte - 139);
        return true;
    }
    const int length = byte == 255 ? 4 : byte == shortint ? 2 : 1;
    if (end - position < length) return false;
    if (byte == 255) {
        const std::int32_t value = ReadInteger32(position);
        // In Type 2 the lower 16 bits are the fraction: 98304 gives 1.5. In Type 1 the same bytes
        // are a whole number.
        Push(format_ == CharstringFormat::Type2 ? value / 65536.0 : value);
    } else if (byte == shortint) {
        Push(std::int16_t(position[0] << 8 | position[1]));
    } else {
        // 248 and 10 give 256 + 10 + 108 = 374; 251 and 10 give -10 - 108 = -118.
        Push(byte <= 250 ? (byte - 247) * 256 + *position + 108 : -(byte - 251) * 256 - *position - 108);
    }
    position += length;
    return true;
}

// Stems may stand before the mask without an operator of their own.
void CCharstringParser::SkipMask(const std::uint8_t*& position, const std::uint8_t* end)
{
    // Stems come in pairs, so an odd count means that the width is in front: of 5 operands the
    // first is the width, and the others make two stems.
    TakeWidth(count_ & ~1u);
    stems_ += count_ / 2;
    Clear();
    // The mask has one bit for each stem, in whole bytes: 9 stems take 2. With a wrong stem count,
    // mask bytes would run as operators, so the stem operators must keep counting even though they
    // draw nothing.
    position += std::min<std::ptrdiff_t>((stems_ + 7) / 8, end - position);
}

CCharstringParser::Then CCharstringParser::Execute(std::uint32_t op)
{
    switch (op) {
    case hstem:
    case vstem:
    case hstemhm:
    case vstemhm:
        TakeWidth(count_ & ~1u);
        stems_ += count_ / 2;
        break;
    case rmoveto:
        TakeWidth(2);
        if (count_ < 2) break;
        Move(Top(1), Top());
        Drop(2);
        // The stack must outlive the moves of a flex, because it gathers the points that EndFlex
        // draws.
        if (is_in_flex_) return Then::GoOn;
        break;
    case hmoveto:
    case vmoveto:
        TakeWidth(1);
        if (count_ < 1) break;
        Move(op == hmoveto ? Top() : 0, op == hmoveto ? 0 : Top());
        Drop(1);
        if (is_in_flex_) return Then::GoOn;
        break;
    case rlineto: Lines(0, count_); break;
    case hlineto: AlternatingLines(true); break;
    case vlineto: AlternatingLines(false); break;
    case rrcurveto: Curves(count_); break;
    case rcurveline:
        if (count_ < 8) break;
        Curves(count_ - 2);
        // The line starts behind the last whole curve: of 14 operands, 12 make two curves and the
        // line begins at index 12.
        Lines((count_ - 2) / 6 * 6, count_);
        break;
    case rlinecurve:
        if (count_ < 8) break;
        Lines(0, count_ - 6);
        Curve(stack_ + ((count_ - 6) & ~1u));
        break;
    case vvcurveto: ParallelCurves(false); break;
    case hhcurveto: ParallelCurves(true); break;
    case vhcurveto: AlternatingCurves(false); break;
    case hvcurveto: AlternatingCurves(true); break;
    case closepath:
        if (builder_) builder_->ClosePath();
        break;
    case callsubr: CallSubr(false); return Then::GoOn;
    case callgsubr: CallSubr(true); return Then::GoOn;
    case return_: return Then::Stop;
    case hsbw:
        if (count_ >= 2) return SetSideBearing({stack_[0], 0}, stack_[1]);
        break;
    case endchar: return EndGlyph();
    default: Clear(); return Then::Stop;
    }
    Clear();
    return Then::GoOn;
}

CCharstringParser::Then CCharstringParser::ExecuteEscape(std::uint32_t op)
{
    switch (op) {
    case vstem3:
    case hstem3: stems_ += count_ / 2; break;
    case sbw:
        if (count_ >= 3) return SetSideBearing({stack_[0], stack_[1]}, stack_[2]);
        break;
    case seac:
        // The accent's charstring starts at its own side bearing, which the lowest of the five
        // operands repeats. It is taken off here so that it does not count twice: with side
        // bearings of 50 for the letter and 30 for the accent and a distance of 120, the accent is
        // shifted by 140 and starts at 170.
        if (count_ >= 5)
            DrawAccented(&Top(3), side_bearing_ - Top(4));
        else if (count_ == 4)
            DrawAccented(stack_, side_bearing_);
        break;
    case setcurrentpoint:
        // After a flex the stack is empty, so the point that its moves have reached stays.
        if (count_ >= 2) point_ = {stack_[0], stack_[1]};
        break;
    case callothersubr: CallOtherSubr(); return Then::GoOn;
    case pop: return Then::GoOn;
    case hflex:
    case flex:
    case hflex1:
    case flex1: Flex(op); break;
    case dotsection:
    case put:
    case get:
    case index:
    case roll: break;
    case and_:
    case or_:
    case not_:
    case abs:
    case add:
    case sub:
    case div:
    case neg:
    case eq:
    case drop:
    case ifelse:
    case random:
    case mul:
    case sqrt:
    case dup:
    case exch: Calculate(op); return Then::GoOn;
    default: Clear(); return Then::Stop;
    }
    Clear();
    return Then::GoOn;
}

// Type 2: the first operator that clears the stack may find one operand too many, the width.
void CCharstringParser::TakeWidth(std::uint32_t expected_operands)
{
    if (has_width_ || format_ != CharstringFormat::Type2) return;
    has_width_ = true;
    // The width lies at the bottom and is not removed, so callers take their operands from the top
    // or count them in pairs.
    if (count_ > expected_operands) width_ = stack_[0];
    is_finished_ = IsMeasuring();
}

CCharstringParser::Then CCharstringParser::SetSideBearing(const qv_point& point, double width)
{
    point_ = point;
    side_bearing_ = point.x;
    width_ = width;
    Clear();
    is_finished_ = IsMeasuring();
    return Then::GoOn;
}

CCharstringParser::Then CCharstringParser::EndGlyph()
{
    // Four operands describe an accented letter, so 4 mean no width and 5 a width before them.
    // With fewer than four, the first operand is the width.
    TakeWidth(count_ >= 4 ? 4 : 0);
    if (count_ >= 4) DrawAccented(&Top(3), 0);
    return Then::Stop;
}

// Operands: where the accent goes, and the codes of letter and accent in the standard encoding.
void CCharstringParser::DrawAccented(const double* operands, double side_bearing_difference)
{
    const std::uint32_t codes[] = {ClampTo<std::uint32_t>(operands[2]), ClampTo<std::uint32_t>(operands[3])};
    // A component cannot have components of its own; otherwise accented letters that name each
    // other would recurse without end.
    if (IsMeasuring() || is_component_ || codes[0] > 255 || codes[1] > 255) return;
    const qv_point origins[] = {{}, {operands[0] + side_bearing_difference, operands[1]}};
    for (int part = 0; part < 2; ++part) {
        const qv_matrix matrix = qv_matrix::Translation(origins[part].x, origins[part].y) * matrix_;
        // Each part gets a parser of its own, with a fresh stack, point and budget, and its width
        // does not replace that of the whole letter.
        CCharstringParser component(format_, builder_, matrix, font_);
        component.is_component_ = true;
        component.masters_ = masters_;
        component.Run(
            font_.GetComponent(FontTables::GetGlyphName(FontTables::Encoding::Standard, std::uint8_t(codes[part]))));
    }
}

void CCharstringParser::CallSubr(bool is_global)
{
    if (count_ < 1) return;
    const std::int32_t number = ClampTo<std::int32_t>(Top());
    // The number must go before the call, since the subroutine finds its operands on the same
    // stack.
    Drop(1);
    Run(font_.GetSubr(number, is_global));
}

// The font's own PostScript procedures, known by their numbers. Their results stay on the stack, where "pop" expects
// them.
void CCharstringParser::CallOtherSubr()
{
    if (count_ < 2) return Clear();
    const std::int32_t number = ClampTo<std::int32_t>(Top());
    const std::int32_t arguments = ClampTo<std::int32_t>(Top(1));
    const std::int32_t blends[] = {1, 2, 3, 4, 6};
    switch (number) {
    case 0: EndFlex(); return Clear();
    case 1:
        is_in_flex_ = true;
        Drop(2);
        break;
    case 2:
        // The two operands of the call are overwritten, so each flex point adds two values to the
        // stack.
        Top(1) = point_.x;
        Top() = point_.y;
        break;
    // What remains on top is the argument, a subroutine number for the callsubr after the "pop".
    case 3: Drop(2); break;
    case 14:
    case 15:
    case 16:
    case 17:
    case 18:
        Drop(2);
        // Procedures 14 to 18 blend 1, 2, 3, 4 or 6 values. With 3 masters, procedure 15 must have
        // 2 * 3 = 6 arguments.
        if (arguments == blends[number - 14] * std::int32_t(masters_.count)) Blend(blends[number - 14]);
        break;
    default: Clear();
    }
}

// The operands are the first master's values, then for each value the differences of the other masters.
void CCharstringParser::Blend(std::uint32_t results)
{
    if (masters_.count < 2 || count_ < results * masters_.count) return;
    const std::uint32_t differences = masters_.count - 1;
    // With two masters and two results, the operands 100 200 10 20 and a second weight of 0.5 give
    // 105 and 210. The first weight is not needed, because the weights add up to 1 and the others
    // count differences from the first master.
    double* const values = stack_ + count_ - results * masters_.count;
    const double* difference = values + results;
    // Only the last result is kept, and a later blend overwrites it. The array named weights holds
    // a value and differences here, not shares.
    if (IsMeasuring()) {
        last_blend_.count = masters_.count;
        last_blend_.weights[0] = values[results - 1];
        std::copy_n(difference + (results - 1) * differences, differences, last_blend_.weights + 1);
    }
    for (std::uint32_t result = 0; result < results; ++result)
        for (std::uint32_t master = 1; master < masters_.count; ++master)
            values[result] += *difference++ * masters_.weights[master];
    Drop(results * differences);
}

void CCharstringParser::Calculate(std::uint32_t op)
{
    static constexpr std::uint32_t two_operands[] = {and_, or_, add, sub, div, mul, eq, exch};
    const bool needs_two = std::find(std::begin(two_operands), std::end(two_operands), op) != std::end(two_operands);
    // Top does not check its depth, so too few operands must be caught before a case reads them.
    if (count_ < (op == ifelse ? 4u : needs_two ? 2u : op == random ? 0u : 1u)) return;
    switch (op) {
    case and_: return ReplaceTwo(Top(1) != 0 && Top() != 0);
    case or_: return ReplaceTwo(Top(1) != 0 || Top() != 0);
    case add: return ReplaceTwo(Top(1) + Top());
    case sub: return ReplaceTwo(Top(1) - Top());
    case mul: return ReplaceTwo(Top(1) * Top());
    case div: return ReplaceTwo(Top(1) / Top());
    case eq: return ReplaceTwo(Top(1) == Top());
    case exch: return std::swap(Top(1), Top());
    case not_: Top() = Top() == 0; return;
    case abs: Top() = std::fabs(Top()); return;
    case neg: Top() = -Top(); return;
    case sqrt: Top() = std::sqrt(Top()); return;
    case drop: return Drop(1);
    case dup: return Push(Top());
    // A font that draws by chance would look different each time it is cached.
    case random: return Push(0.5);
    case ifelse:
        // 10 20 1 2 leaves 10, as 1 is not above 2; 10 20 3 2 leaves 20.
        if (Top(1) > Top()) Top(3) = Top(2);
        return Drop(3);
    }
}

void CCharstringParser::ReplaceTwo(double result)
{
    Drop(1);
    Top() = result;
}

} // namespace QV
