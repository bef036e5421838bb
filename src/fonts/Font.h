// The font object of a PDF document.
#pragma once

#include "base/FontChoice.h"
#include "pdf/core/objects/Containers.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/text/Font.h"
#include "platform/Kinds.h"

#include <bitset>

namespace QV::PDF {

class CFontBuilder;
struct ProgramParts;
class CFontEncoding;
class CType3Glyphs;

/// Which collection of characters a composite font for East Asian text goes by.
enum class CJKOrdering { None, Japan1, Japan2, Korea1, GB1, CNS1 };

class CFont final : public CDocObjectT<IFontEx> {
public:
    /// For `IFontEx::FromObject` alone.
    explicit CFont(IDictionary* dictionary);
    ~CFont() override;

    /// Completes the font when it has new text.
    void Flush() override;
    /// Lets go of a program that the document has.
    void Compact(std::uint32_t flags) override;
    void ReadAgain() override;

    // IFontEx

    std::uint32_t GetKind() const override { return KindFont; }
    FontType GetFontType() const override { return type_; }
    FontKind GetProgramKind() const override { return program_kind_; }
    bool IsEmbedded() const override;
    bool IsSubset() const override;
    bool IsSymbolic() const override;
    std::uint32_t GetStyle() const override { return style_; }
    std::u16string GetName() const override { return name_; }
    std::u16string GetBaseEncoding() const override;
    bool HasDifferences() const override;
    bool Embed() override;
    std::u16string GetDisplayName() override;
    ISmartPtr<IFontFile> GetFontProgram(Substitutes substitutes) override;
    void SetFontProgram(const ISmartPtr<IFontFile>& program) override;
    StreamPtr CreateProgramStream() override;
    IFontEncoding& GetEncoding() override;
    IGlyphMetrics& GetGlyphMetrics() override;
    bool EmbedFontProgram(const FontUsage* usage, const GlyphWidths* widths) override;
    bool WriteWidths(const GlyphSet* glyphs) override;
    void PrepareForText(std::string_view codes) override;
    void ConvertForPDFA(IPDFAContext& context, const FontUsage& usage) override;
    ISmartPtr<IFontBuilder> GetFontBuilder() override;
    std::uint32_t GetFontInfo(std::u16string& family) override;
    bool GetAscentDescent(double& ascent, double& descent) const override;
    bool IsComposite() const override { return type_ == FontType::CIDFontType0 || type_ == FontType::CIDFontType2; }

    // For the rest of this folder

    /// The "BaseFont" as the file has it.
    std::string_view GetBaseFont() const { return GetObject().GetNameValue("BaseFont"); }
    /// The font that a composite one is made of; null for others.
    IDictionary* GetDescendantFont() const;
    /// Null when there is none.
    IDictionary* GetDescriptor() const;
    /// The embedded program's stream; null when there is none.
    IStreamObject* GetProgramStream() const;
    /// Such as "Adobe-Japan1", or "Adobe-Japan1-6" with the supplement; empty when the font doesn't say.
    std::string GetCIDSystemInfoName(bool with_supplement) const;
    CJKOrdering GetCJKOrdering() const { return cjk_ordering_; }
    /// After the widths and maps in the dictionaries were written anew.
    void RefreshMaps();
    void RemoveEmbeddedProgram();
    /// From here on the font is what its dictionaries say.
    void Reload();
    /// The file has got a program since the font found a substitute, or one that is cut to new text.
    bool HasOldProgram() const { return (is_substitute_ || builder_) && GetProgramStream(); }
    /// Two fonts over one descendant font have one program. It is that of the first, even where their names would lead
    /// to others.
    void ShareProgram(const CFont& first);
    /// After the first font has been embedded.
    void FollowEmbedding(const CFont& first);
    /// Nothing shows text with this font yet: it was made for text that comes through its builder.
    void SetMadeForNewText() { is_made_for_new_text_ = true; }
    bool IsMadeForNewText() const { return is_made_for_new_text_; }
    /// Gives a simple font "Widths"; without a set for all codes, else for those whose glyphs are in it.
    void WriteSimpleWidths(std::uint32_t first, std::uint32_t last, const GlyphSet* glyphs);
    /// Whether the dictionary of a simple font tells these codes' widths.
    bool HasWidthsOf(const std::bitset<256>& codes);
    /// Replaces the CFF outlines of a composite font; `widths` the program's advances, if given. False when there are
    /// none.
    bool ConvertToTrueType(const GlyphWidths* widths);
    /// Tells the document's listeners about a font for East Asian text.
    void ReportCJKFont();

private:
    void ReadType();
    void ReadName();
    std::uint32_t ReadOrdering();
    void FindStyledFace();
    void FindKnownName();

    void LoadProgram(bool with_substitutes);
    ISmartPtr<IFontFile> OpenOwnProgram(bool is_symbolic);
    ISmartPtr<IFontFile> OpenSubstitute(bool is_symbolic);
    ISmartPtr<IFontFile> OpenMasterSubstitute();
    bool LooksBold() const;
    bool HasOtherScripts();
    /// What the name and the descriptor say.
    StyleWord GetWantedStyle() const;
    bool IsStandardLatin() const;
    bool MayUseStandardFont() const;
    void ForgetType3Glyphs();

    struct ProgramToEmbed;
    std::uint32_t GetMissingStyle(const ProgramParts& parts) const;
    void PrepareSimple(const IFontFile& program, const FontUsage* usage, const GlyphWidths* widths,
                       ProgramToEmbed& result);
    void PrepareComposite(const IFontFile& program, const FontUsage* usage, const GlyphWidths* widths,
                          ProgramToEmbed& result);
    void WriteProgram(ProgramToEmbed& program);
    void WriteDescriptor(const ProgramToEmbed& program);
    IDictionary* MakeDescriptor() const;
    void SetProgram(IDictionary& descriptor, const ProgramToEmbed& program) const;
    void WriteProgramNames(const ProgramToEmbed& program);
    void WriteEncoding(const std::array<std::string, 256>& names);
    bool TrimSimpleWidths(const GlyphSet& glyphs);
    bool TrimCompositeWidths(const GlyphSet& glyphs);
    /// "W" of a composite font whose codes are CIDs, for the glyphs in use.
    IArray* ListWidths(const std::function<bool(std::uint16_t glyph)>& is_used);

    FontType type_ = FontType::Unknown;
    FontKind program_kind_ = FontKind::Unknown;
    CJKOrdering cjk_ordering_ = CJKOrdering::None;
    std::uint32_t style_ = 0;
    std::u16string name_;
    ISmartPtr<IFontFile> program_;
    /// The program held is that of another font.
    bool is_substitute_ = false;
    bool has_looked_for_own_ = false;
    bool is_made_for_new_text_ = false;
    std::unique_ptr<CFontEncoding> encoding_;
    std::unique_ptr<IGlyphMetrics> metrics_;
    ISmartPtr<CFontBuilder> builder_;
};

/// The class number of a "FontStretch" name, 5 for an unknown one, and the name of a class.
std::uint16_t ParseFontStretch(std::string_view name);
std::string_view GetFontStretchName(std::uint16_t width_class);
/// "ABCDEF+" in front of the name of a font that holds only some glyphs.
bool HasSubsetPrefix(std::string_view name);

} // namespace QV::PDF
