// Charstrings: the small programs that are the glyphs of Type 1 and CFF fonts.
#pragma once

#include "base/FontData.h"
#include "base/Guards.h"
#include "base/Matrix.h"
#include "fonts/Limits.h"
#include "platform/text/GlyphBuilder.h"

#include <optional>

namespace QV {

/// Operators behind the byte 12 count from here, also in the dictionaries of CFF fonts.
constexpr std::uint32_t EscapedOperators = 12 << 8;

enum class CharstringFormat { Type1 = 1, Type2 = 2 };

/// What a charstring needs of its font.
class IPSSubrs {
public:
    /// Empty when there is none.
    virtual CFontData GetSubr(std::int32_t number, bool is_global) const = 0;
    /// The charstring of one part of an accented letter; that of glyph 0 for an unknown name.
    virtual CFontData GetComponent(std::string_view glyph_name) const = 0;

protected:
    ~IPSSubrs() = default;
};

/// The share of each master in an instance of a multiple-master font.
struct MasterWeights {
    static constexpr std::uint32_t MaximumCount = 16;

    std::uint32_t count = 0;
    double weights[MaximumCount] = {};
};

/// Runs one glyph: draws it into a builder, or, without a builder, runs until its advance is known. Made on the stack
/// for each glyph. What is damaged is skipped; what was drawn before stays.
class CCharstringParser {
public:
    /// `matrix` maps the charstring's units to those of the builder.
    CCharstringParser(CharstringFormat format, IGlyphBuilder* builder, const qv_matrix& matrix, const IPSSubrs& font)
        : format_(format),
          builder_(builder),
          matrix_(matrix),
          font_(font)
    {}

    void Run(const CFontData& charstring);

    /// Type 1: the advance. Type 2: what the font's nominal width must be raised by, or nothing when the font's default
    /// width holds.
    const std::optional<double>& GetWidth() const { return width_; }

    void SetMasterWeights(const MasterWeights& masters) { masters_ = masters; }
    /// Of the last blend in a run without a builder, which is that of the advance: the first master's value and the
    /// differences of the others from it.
    const MasterWeights& GetLastBlend() const { return last_blend_; }

private:
    enum class Then { GoOn, Stop };

    /// Reads the number that starts with `byte`; false when it is cut off.
    bool ReadNumber(std::uint8_t byte, const std::uint8_t*& position, const std::uint8_t* end);
    void SkipMask(const std::uint8_t*& position, const std::uint8_t* end);
    Then Execute(std::uint32_t op);
    Then ExecuteEscape(std::uint32_t op);

    void TakeWidth(std::uint32_t expected_operands);
    Then SetSideBearing(const qv_point& point, double width);
    void CallSubr(bool is_global);
    void CallOtherSubr();
    void Blend(std::uint32_t results);
    void DrawAccented(const double* operands, double side_bearing_difference);
    Then EndGlyph();

    void Move(double dx, double dy);
    void Line(double dx, double dy);
    void Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3);
    void Curve(const double* d) { Curve(d[0], d[1], d[2], d[3], d[4], d[5]); }
    void DrawAbsoluteCurve(const double* points);
    void Lines(std::uint32_t begin, std::uint32_t end);
    void AlternatingLines(bool is_horizontal);
    void Curves(std::uint32_t end);
    void AlternatingCurves(bool is_horizontal);
    void ParallelCurves(bool is_horizontal);
    void Flex(std::uint32_t op);
    void EndFlex();
    void Calculate(std::uint32_t op);
    void ReplaceTwo(double result);

    void Push(double value)
    {
        if (count_ < FontLimits::CharstringOperands) stack_[count_++] = value;
    }
    void Clear() { count_ = 0; }
    void Drop(std::uint32_t count) { count_ -= std::min(count, count_); }
    double& Top(std::uint32_t depth = 0) { return stack_[count_ - 1 - depth]; }
    bool IsMeasuring() const { return !builder_; }

    CharstringFormat format_;
    IGlyphBuilder* builder_;
    qv_matrix matrix_;
    const IPSSubrs& font_;
    qv_point point_;
    double side_bearing_ = 0;
    std::optional<double> width_;
    std::uint32_t stems_ = 0;
    std::uint32_t depth_ = 0;
    std::uint32_t count_ = 0;
    CStepBudget bytes_{FontLimits::CharstringBytes};
    bool has_width_ = false;
    bool is_in_flex_ = false;
    bool is_finished_ = false;
    bool is_component_ = false;
    MasterWeights masters_;
    MasterWeights last_blend_;
    double stack_[FontLimits::CharstringOperands];
};

} // namespace QV
