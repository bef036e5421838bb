// The fonts of a PDF document, as pages, forms and hosts see them.
#pragma once

#include "pdf/core/text/FontBuilder.h"
#include "pdf/core/text/FontEncoding.h"
#include "pdf/core/text/GlyphMetrics.h"

namespace QV::PDF {

class IDictionary;
class IPDFAContext;

enum class FontType : std::uint32_t {
    Unknown = 0,
    /// Multiple-master fonts too.
    Type1 = 1,
    TrueType = 2,
    Type3 = 4,
    /// Composite, with CFF or Type 1 outlines.
    CIDFontType0 = 8,
    /// Composite, with TrueType outlines.
    CIDFontType2 = 16
};

namespace FontStyle {
constexpr std::uint32_t Bold = 1;
constexpr std::uint32_t Italic = 2;

/// How letters get a style that was not found: with a pen of this width in em around them, and leaning by this much.
constexpr float BoldPen = 0.025f;
constexpr double Slant = 0.3;
} // namespace FontStyle

class IFont : public IRefObject {
public:
    virtual FontType GetFontType() const = 0;
    /// Of the program in use, which may be a substitute.
    virtual FontKind GetProgramKind() const = 0;
    virtual bool IsEmbedded() const = 0;
    virtual bool IsSubset() const = 0;
    virtual bool IsSymbolic() const = 0;
    /// Bold and italic as far as the name asks for them and no face of that name was found; see `FontStyle`.
    virtual std::uint32_t GetStyle() const = 0;
    /// Without subset prefix and style.
    virtual std::u16string GetName() const = 0;
    /// Empty when the font names none.
    virtual std::u16string GetBaseEncoding() const = 0;
    virtual bool HasDifferences() const = 0;
    /// Puts the glyphs that the document uses into the file.
    virtual bool Embed() = 0;
    /// Family and name for a list of fonts; empty when nothing is known.
    virtual std::u16string GetDisplayName() = 0;

protected:
    ~IFont() = default;
};

/// Whether a font that carries no program may answer with that of another font.
enum class Substitutes {
    /// Finds one: for drawing and measuring.
    Allowed,
    /// Finds none, but answers with one that was found before.
    IfFound,
    /// The font's own program or none. The standard fonts count as its own.
    Refused
};

/// What a document shows with a font; with all of them where several share a descendant font. Glyphs have the numbers
/// of the font's program.
struct FontUsage {
    /// Perhaps more than is shown: fonts with the same program can share a copy that has all of theirs.
    GlyphSet glyphs;
    /// The glyph of each CID, in composite fonts; and how wide the document says that shown glyphs are, in em.
    std::map<std::uint16_t, std::uint16_t> cids;
    GlyphWidths widths;
    /// Some code has no glyph.
    bool shows_missing_glyph = false;
    /// Text may be typed later, or not all could be read.
    bool needs_all_glyphs = false;

    /// Null when the font must stay whole. One that no text uses may be that of a field.
    const GlyphSet* GetSelection() const { return needs_all_glyphs || glyphs.empty() ? nullptr : &glyphs; }
};

/// The wrapper of a font dictionary.
class IFontEx : public IFont {
public:
    /// The font of a dictionary, the same each time; null for none, and for a dictionary that is in use as something
    /// else.
    static ISmartPtr<IFontEx> FromObject(IDictionary* object);

    /// Null when there is none. Its glyph numbers are those of `IFontEncoding::GetGlyphIndex`.
    virtual ISmartPtr<IFontFile> GetFontProgram(Substitutes substitutes) = 0;
    virtual void SetFontProgram(const ISmartPtr<IFontFile>& program) = 0;
    /// The font as a TrueType or OpenType file that can be installed, that of a substitute when none is embedded.
    virtual StreamPtr CreateProgramStream() = 0;
    virtual IFontEncoding& GetEncoding() = 0;
    virtual IGlyphMetrics& GetGlyphMetrics() = 0;
    /// Writes the held program into the file, cut to what is used; without `usage` whole. `widths` replace the
    /// program's advances. False, and the font as it was, when it cannot be embedded. Glyphs may have other numbers
    /// afterwards, but for those who write with the font's builder.
    virtual bool EmbedFontProgram(const FontUsage* usage, const GlyphWidths* widths) = 0;
    /// Leaves out the widths of glyphs that are not used. Without a set the document's pages are searched for them.
    virtual bool WriteWidths(const GlyphSet* glyphs) = 0;
    /// For text that is written with the font as it is, once its codes are known. Letters that the font hasn't shown
    /// before would be boxes in other programs, where the file holds a cut program of ours, or pile up, where it lists
    /// no widths for them.
    virtual void PrepareForText(std::string_view codes) = 0;
    /// Mends what PDF/A forbids, and reports it. The dictionary may hold another kind of font afterwards: ask for its
    /// object again.
    virtual void ConvertForPDFA(IPDFAContext& context, const FontUsage& usage) = 0;
    /// The same each time.
    virtual ISmartPtr<IFontBuilder> GetFontBuilder() = 0;
    /// The installed family that comes nearest, and how near: 100 is the font itself, 0 is none.
    virtual std::uint32_t GetFontInfo(std::u16string& family) = 0;
    /// In em. False when the font does not state them.
    virtual bool GetAscentDescent(double& ascent, double& descent) const = 0;
    virtual bool IsComposite() const = 0;

protected:
    ~IFontEx() = default;
};

/// The program of a Type 3 font: it has no outlines, each glyph is a content stream.
class IStreamObject;
class IType3Glyphs : public IFontFile {
public:
    /// Null when the code has none, and once the font is gone.
    virtual IStreamObject* GetGlyphProcedure(std::uint32_t code) = 0;

protected:
    ~IType3Glyphs() = default;
};

} // namespace QV::PDF
