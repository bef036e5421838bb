// What the letters of editable content come from.
#pragma once

#include "content/TextStyles.h"
#include "fonts/encodings/UnicodeMap.h"
#include "fonts/matching/FontMetrics.h"
#include "pdf/core/objects/Containers.h"
#include "pdf/core/text/Font.h"

#include <optional>
#include <unordered_map>

namespace QV::Content {

class CRichContent;
class CTextFont;
using TextFontPtr = ISmartPtr<CTextFont>;

/// A font of the document, whose strings hold codes; a font file; or a face by its name. Never changes, and styles
/// share it.
class CTextFont final : public CRefCounter<IRefObject>, public IFont {
public:
    static TextFontPtr FromDocument(const ISmartPtr<PDF::IFontEx>& font);
    /// The face with this index in a collection. Code 0x4005 for what is no font file.
    static TextFontPtr FromFile(const StreamPtr& file, std::uint32_t face = 0);
    /// An installed face or one of the host. When there is no such family, what stands in for it has its own name.
    static TextFontPtr FromFace(SFontChoice face);

    // IFont

    std::u16string GetFaceName() const override;
    std::u16string GetFullName() const override;
    bool IsItalic() const override;
    std::uint32_t GetWeight() const override;
    std::uint32_t GetStretch() const override;

    /// Null for all others.
    PDF::IFontEx* GetDocumentFont() const { return document_font_.Get(); }
    /// Null for all but font files.
    const ISmartPtr<IFontFile>& GetProgram() const { return program_; }
    /// The face, or the one that is nearest to this font.
    SFontChoice GetFace() const;
    /// Of the font, or of the nearest face for one of the document. Ask once for each run.
    ISmartPtr<Graphics::CFontMetrics> GetMetrics() const;
    /// From one baseline to the next, in em.
    double GetLineFactor() const;
    /// Of letters of size 1, to tell gaps and lines from each other. Fonts whose glyphs are drawings have any.
    double GetLetterHeight() const;
    /// The size of another font that looks like size 1 of this one: 1 unless its glyphs are drawings of odd units.
    double GetUsualSize() const;

    /// The codes by which a document's font shows a text; nothing when it lacks some of it, and for other fonts.
    std::optional<std::string> Encode(std::u16string_view text) const;
    /// What composite fonts of documents say that their codes mean; null for all others.
    const CUMap* GetUnicodeMap() const;
    /// Whether there is a glyph for each character. Those that were emptied when a font was cut don't count.
    bool CanShow(std::u16string_view text) const;
    bool IsSame(const CTextFont& other) const;
    /// For another content than `source`: fonts of a document come along.
    TextFontPtr CloneTo(CRichContent& target, const CRichContent& source) const;

private:
    ISmartPtr<PDF::IFontEx> document_font_;
    ISmartPtr<IFontFile> program_;
    /// For faces by name since somebody has asked; null for fonts of the document.
    mutable ISmartPtr<Graphics::CFontMetrics> metrics_;
    /// Of the object that it was read from: text that is written gives the font another one.
    mutable ISmartPtr<CUMap> unicode_map_;
    mutable const PDF::IObject* unicode_map_source_ = nullptr;
    /// 0 until somebody has asked.
    mutable double letter_height_ = 0;
    /// For the characters of a font file that somebody has asked for.
    mutable std::unordered_map<char32_t, bool> is_emptied_;
    SFontChoice face_;
};

} // namespace QV::Content
