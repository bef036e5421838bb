/*
 * Turns glyph names into numbers, and numbers into widths and outlines, for a Type 1 font. A
 * number leads to a charstring, which a parser runs; the parser gets this font as its source of
 * subroutines and components. Widths come from the same run without a builder. When the font
 * stands in for another, masters are chosen to fit the width asked for before anything is drawn.
 */
#include "fonts/programs/Type1Font.h"

#include "base/Unicode.h"
#include "fonts/programs/MultipleMaster.h"
#include "fonts/programs/Type1Cipher.h"

#include <numbers>

namespace QV {

std::u16string CType1Font::GetName() const
{
    return options_.name.empty() ? FromUtf8(font_name_) : options_.name;
}

void CType1Font::WriteProgram(IStream& target) const
{
    if (!options_.is_open) return CFontFile::WriteProgram(target);
    const std::string font = MakeUsualType1(GetFontData().GetBytes());
    target.Write(font.data(), std::uint32_t(font.size()));
}

std::string CType1Font::GetDigest() const
{
    std::string digest = CFontFile::GetDigest();
    if (IsMultipleMaster())
        digest += std::to_string(options_.design_weight) + "," + std::to_string(options_.italic_angle);
    return digest;
}

std::uint16_t CType1Font::FindGlyph(std::uint32_t, std::string_view name, char32_t) const
{
    const auto found = glyph_map_.find(name);
    return found == glyph_map_.end() ? 0 : found->second;
}

bool CType1Font::GetGlyphNames(std::set<std::string>& names) const
{
    for (const auto& [name, glyph] : glyph_map_) names.emplace(name);
    return true;
}

bool CType1Font::GetBuiltInEncoding(std::array<std::string, 256>& names) const
{
    if (encoding_.empty()) return false;
    std::copy(encoding_.begin(), encoding_.end(), names.begin());
    return true;
}

CFontData CType1Font::GetSubr(std::int32_t number, bool) const
{
    // A negative number becomes a huge one by the cast and so fails the same check.
    return std::uint32_t(number) < subrs_.size() ? Open(subrs_[std::uint32_t(number)]) : CFontData();
}

CFontData CType1Font::GetComponent(std::string_view glyph_name) const
{
    // An unknown name gives glyph 0, as `FindGlyph` answers 0 for it.
    return GetCharstring(FindGlyph(0, glyph_name, 0));
}

// A font made from masters says which instance of them it is.
MasterWeights CType1Font::GetMasterWeights() const
{
    return own_weights_.count && !IsMultipleMaster()
               ? own_weights_
               : CMasterDesign(font_name_, options_.design_weight, 0).GetWeights();
}

double CType1Font::GetAdvanceWidth(std::uint16_t glyph) const
{
    if (glyph >= charstrings_.size()) return 0;
    CCharstringParser parser(CharstringFormat::Type1, nullptr, matrix_, *this);
    parser.SetMasterWeights(GetMasterWeights());
    parser.Run(GetCharstring(glyph));
    qv_point advance(parser.GetWidth().value_or(0), 0);
    // A width is a distance, so the matrix's translation must not count: 500 units at a scale of
    // 0.001 give 0.5 em.
    matrix_.TransformVectors(&advance, 1);
    return advance.GetLength();
}

void CType1Font::GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width) const
{
    if (glyph >= charstrings_.size()) return;
    qv_matrix matrix = matrix_;
    if (options_.italic_angle != 0) {
        // Either sign of the angle leans the glyph the same way. 12 degrees give about 0.21; 20
        // would give 0.36 and are held at 0.3.
        const double slant = std::fabs(std::tan(options_.italic_angle * std::numbers::pi / 180));
        matrix *= {1, 0, std::min(slant, 0.3), 1, 0, 0};
    }
    MasterWeights masters = GetMasterWeights();
    // `FitGlyph` also replaces `masters`, so it must run before the parser gets them. Its matrix
    // applies first, in the charstring's units.
    if (IsMultipleMaster() && width > 0) matrix = FitGlyph(GetCharstring(glyph), width * 1000, masters) * matrix;

    builder.BeginGlyph(glyph);
    CCharstringParser parser(CharstringFormat::Type1, &builder, matrix, *this);
    parser.SetMasterWeights(masters);
    parser.Run(GetCharstring(glyph));
    builder.EndGlyph();
}

// Chooses the masters that make the glyph as wide as asked for, in 1/1000 em. A font without masters is stretched. The
// matrix also centres the glyph in what is left of that width.
qv_matrix CType1Font::FitGlyph(const CFontData& charstring, double width, MasterWeights& masters) const
{
    constexpr double most_narrow = 0.6, most_wide = 1.4;
    // Each call overwrites `masters`, so the last one decides what is drawn: the first run finds
    // how the masters blend into the width, the second uses the solved design.
    const auto measure = [&](double design_width, MasterWeights& blend) {
        const CMasterDesign design(font_name_, options_.design_weight, design_width);
        masters = design.GetWeights();
        CCharstringParser parser(CharstringFormat::Type1, nullptr, matrix_, *this);
        parser.SetMasterWeights(masters);
        parser.Run(charstring);
        blend = parser.GetLastBlend();
        return std::fabs(parser.GetWidth().value_or(0));
    };
    MasterWeights blend;
    measure(width, blend);
    const double solved = CMasterDesign(font_name_, options_.design_weight, width).SolveWidthAxis(width, blend);
    const double own_width = measure(solved, blend);
    // Asked for 1000, a glyph of 500 without a blend would need 2 and gets 1.4: it becomes 700
    // wide, and 150 are left on either side.
    const double stretch =
        blend.count == 0 && own_width > 0 ? std::clamp(width / own_width, most_narrow, most_wide) : 1;
    return {stretch, 0, 0, 1, (width - own_width * stretch) / 2, 0};
}

} // namespace QV
