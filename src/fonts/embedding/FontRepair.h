// The steps that make a font fit for archives.
#pragma once

#include "fonts/Font.h"
#include "pdf/core/document/PDFAContext.h"

#include <bitset>

namespace QV::PDF {

/// What all steps know of the font. Each gets a copy, which holds as long as the font is the same kind.
class CFontRepairStep {
public:
    CFontRepairStep(CFont& font, IPDFAContext& context, const FontUsage& usage);

protected:
    void Warn(std::uint32_t subject) const { context_.ReportError(PDFAMessage::Warning | subject); }
    /// Of the standard for archives.
    std::uint32_t GetPart() const { return context_.GetLevel() >> 4; }
    bool HasNamedEncoding() const;
    bool HasIdentityEncoding() const;
    bool IsSubset() const;
    /// What CID 0 becomes, if it is shown: later parts of the standard take it for a missing glyph, whatever it leads
    /// to.
    std::uint16_t GetNewFirstCID() const;

    CFont& font_;
    IPDFAContext& context_;
    const FontUsage& usage_;
    IDictionary& dictionary_;
    CObjectStorage& factory_;
    /// What is used has the numbers of a program that is gone.
    bool has_old_numbers_;
    /// Codes of simple fonts.
    std::bitset<256> is_shown_;
};

/// The program in the document, and the widths of its glyphs.
class CProgramRepair final : private CFontRepairStep {
public:
    explicit CProgramRepair(const CFontRepairStep& font) : CFontRepairStep(font) {}

    void EmbedProgram();
    /// For simple fonts.
    void CompleteWidths();
    /// By glyph, as the document states them; 0 says nothing where no text shows it.
    GlyphWidths CollectWidths();

private:
    bool NeedsNewProgram() const;
    GlyphWidths FindWrongWidths();
};

/// What the codes mean.
class CFontTextRepair final : private CFontRepairStep {
public:
    explicit CFontTextRepair(const CFontRepairStep& font) : CFontRepairStep(font) {}

    /// Does nothing when all that is shown has its text.
    void AddToUnicode();
    /// For simple fonts: the map that there is, or a new one.
    IObject& GetCompleteToUnicode();

private:
    struct SCode {
        std::uint32_t code, length;
        std::uint16_t cid;
    };

    bool IsGood(std::u16string_view text) const;
    std::vector<SCode> ListCodes();
    bool HasAllTexts();
    void AddCompositeToUnicode();
    IStreamObject* MakeToUnicode();
    bool KnowsAllCodes(IObject& to_unicode) const;
};

/// Fonts with codes of several bytes, and their character maps.
class CCompositeRepair final : private CFontRepairStep {
public:
    explicit CCompositeRepair(const CFontRepairStep& font) : CFontRepairStep(font) {}

    void Repair();
    /// Makes a simple font one of these. No other step may follow.
    void Convert();
    /// In such a font. CID 0 means that there is no glyph.
    static std::uint16_t GetCIDOfCode(std::uint32_t code) { return std::uint16_t(code + 1); }

private:
    bool RepairCIDSet(IDictionary& descriptor);
    void RepairCMapName(IStreamObject& cmap);
    bool HasOtherCollection() const;
    void EmbedCMap();
    void MoveFirstCID();
};

/// Fonts whose glyphs are drawings.
class CDrawnFontRepair final : private CFontRepairStep {
public:
    explicit CDrawnFontRepair(const CFontRepairStep& font) : CFontRepairStep(font) {}

    void Repair();

private:
    bool RepairGlyphs();
    IStreamObject& MakeOwnGlyph(std::uint32_t code, IStreamObject& glyph);
};

} // namespace QV::PDF
