// What all font programs have in common.
#pragma once

#include "base/FontData.h"
#include "base/SharedRefCounter.h"
#include "platform/text/FontFile.h"

#include <functional>
#include <mutex>

namespace QV {

/// Answers for what a kind of program does not have. Documents keep programs that their thread shares, and may go to
/// another one: what a program finds out late, it finds out once for all threads.
template<class Interface>
class CFontFileDefaults : public CSharedRefCounter<Interface> {
public:
    bool IsMultipleMaster() const override { return false; }
    bool IsSymbolic() const override { return true; }
    std::uint16_t GetGlyphIndex(char32_t) const override { return 0; }
    std::uint16_t GetVerticalGlyph(std::uint16_t glyph) const override { return glyph; }
    bool GetGlyphNames(std::set<std::string>&) const override { return false; }
    bool GetBuiltInEncoding(std::array<std::string, 256>&) const override { return false; }
    double GetAscent() const override { return 0; }
    double GetDescent() const override { return 0; }
    double GetLineGap() const override { return 0.1; }
    double GetLineSpacing(double size) const override
    {
        return size * std::max(1.0, std::fabs(this->GetAscent()) + std::fabs(this->GetDescent()) +
                                        std::fabs(this->GetLineGap()));
    }
    qv_rect GetBBox() const override { return {}; }
    std::uint16_t GetWeight() const override { return 400; }
    std::uint16_t GetWidthClass() const override { return 5; }
    bool IsItalic() const override { return false; }
    double GetItalicAngle() const override { return 0; }
    double GetAverageWidth() const override { return 0; }
    double GetStrikeoutPosition() const override { return 0; }
    double GetStrikeoutThickness() const override { return 0; }
    bool HasCMap() const override { return false; }
    std::uint32_t CountMappedCodes(std::u16string_view) const override { return 0; }
    void GetUnicodeRanges(std::vector<char32_t>&) const override {}
    void WriteTrueType(IStream&, const GlyphWidths*, const CharacterGlyphs*) const override {}
    GlyphNumbers WriteSubset(IStream&, const GlyphSet*, const GlyphWidths*, const CharacterGlyphs*) const override
    {
        return {};
    }
    void WriteProgram(IStream&) const override {}
    std::string GetDigest() const override { return {}; }
    std::uint16_t FindNamedText(std::u16string_view) const override { return 0; }
};

/// The characters of the basic plane that a program's character map knows, with their glyphs.
void ForEachCharacter(const IFontFile& program,
                      const std::function<void(char16_t character, std::uint16_t glyph)>& visit);

/// Which face of a collection to open: the first one from `index` on with exactly this name, or else with this name and
/// a weight behind it. Without a name the one at `index`.
struct FaceChoice {
    std::uint32_t index = 0;
    std::u16string_view name;
    /// Which of the font's names is compared: 1 the family, 4 the full name, 6 the PostScript name.
    std::uint16_t name_id = 1;
};

/// Reads its font where it lies in memory; nobody may write to the stream meanwhile.
class CFontFile : public CFontFileDefaults<IFontFile> {
public:
    /// Opens a font of any kind; null when the stream holds none.
    static ISmartPtr<IFontFile> Create(const StreamPtr& source, const FaceChoice& face = {});

    void WriteProgram(IStream& target) const override;
    GlyphNumbers WriteSubset(IStream& target, const GlyphSet*, const GlyphWidths*,
                             const CharacterGlyphs*) const override
    {
        WriteProgram(target);
        return {};
    }
    std::string GetDigest() const override;
    std::uint16_t FindNamedText(std::u16string_view text) const override;

protected:
    /// The part of a stream that starts at `offset`; a `length` of 0 means up to the end.
    explicit CFontFile(const StreamPtr& source, std::uint64_t offset = 0, std::uint32_t length = 0);

    const CFontData& GetFontData() const { return data_; }
    /// Where the view lies: a program inside this one is opened there.
    const StreamPtr& GetSourceStream() const { return source_; }
    std::uint64_t GetFontOffset() const { return offset_; }
    /// A suffix that no other name of a font written by this process has.
    static std::u16string MakeNameSuffix();

private:
    StreamPtr source_;
    std::uint64_t offset_;
    CFontData data_;
    mutable std::once_flag has_digest_, has_texts_;
    mutable std::string digest_;
    /// By the texts of their names; made when the first one is asked for.
    mutable std::map<std::u16string, std::uint16_t, std::less<>> texts_;
};

} // namespace QV
