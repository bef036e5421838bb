// Texts of metafiles, in the fonts that this machine or the file has for them.
#pragma once

#include "import/metafile/FormCanvas.h"
#include "import/metafile/Import.h"
#include "system/text/Analysis.h"

namespace QV::Metafile {

using GlyphCharacters = std::map<std::uint16_t, char16_t>;

/// The font that a name stands for. Lengths are in em.
struct CTextFace {
    CTextFace(CImport& import, const SFontChoice& wanted);

    SFontChoice wanted;
    ISmartPtr<IFontFile> program;
    /// Came with the file, and has perhaps nothing but the glyphs that it shows. Null for others.
    ISmartPtr<PDF::IFontEx> loaded;
    /// Glyph numbers of the file are those of this font.
    bool has_name = false;
    bool lacks_bold = false, lacks_slant = false;
    /// Both above 0.
    double ascent = 0.8, descent = 0.2;
    double line_gap = 0;
    double strikeout_position = 0.224609375, strikeout_thickness = 0.0498046875;

    /// What the glyphs of `program`, which is not null, show, as far as single characters say it.
    const GlyphCharacters& GetCharacters() const;

private:
    mutable GlyphCharacters characters_;
};

/// One line in the order of display.
class CTextLine {
public:
    /// `right_to_left` is the direction of the paragraph.
    static CTextLine FromText(CImport& import, const CTextFace& face, std::u16string_view text, bool right_to_left);
    /// `glyphs` are numbers of glyphs in the font that was named. Where another one takes its place, those that no list
    /// knows are left out.
    static CTextLine FromGlyphs(CImport& import, const CTextFace& face, std::u16string_view glyphs);

    /// In em.
    double GetWidth() const;
    /// How far each unit of the text moves on, in em. Nothing changes in lines that run from right to left. Where a
    /// wider font takes the place of the one that was named, its letters become as narrow as there is room.
    void SetAdvances(std::span<const double> advances);
    /// The same without the kerning of the font.
    std::vector<double> GetUnitWidths() const;

    /// Shows it from the origin of the matrix on, a unit for an em.
    void Show(CFormCanvas& canvas, double size, const qv_matrix& matrix) const;
    /// `matrix` leads from em to the path.
    void AddOutlines(Drawing::GeometryBuilder& path, const qv_matrix& matrix) const;
    /// Makes all of it narrower, or wider.
    void Stretch(double factor) { stretch_ *= factor; }

private:
    struct SPart {
        ISmartPtr<PDF::IFontEx> font;
        ISmartPtr<IFontFile> program;
        std::vector<Text::ShapedGlyph> glyphs;
        std::vector<std::u16string> texts;
    };
    /// Each unit is a character, or with `shown` the number of a glyph that shows one of these.
    static SPart MapGlyphs(const ISmartPtr<PDF::IFontEx>& font, const ISmartPtr<IFontFile>& program,
                           std::u16string_view units, const GlyphCharacters* shown = nullptr);

    std::vector<SPart> parts_;
    std::size_t length_ = 0;
    bool runs_left_ = false;
    bool has_other_font_ = false;
    /// Lengths of the parts are without it.
    double stretch_ = 1;
};

} // namespace QV::Metafile
