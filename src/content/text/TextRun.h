// What a text consists of: runs of letters in one style, and the list of them.
#pragma once

#include "content/text/TextStyle.h"
#include "pdf/content/text/PageGaps.h"
#include "system/text/Analysis.h"

#include <map>
#include <memory>
#include <optional>

namespace QV::Content {

using PDF::Content::WidestLetterGap;

/// Where a run begins, if not behind the one before.
struct TextPlace {
    /// Moves the start back, in thousandths of the font size, as numbers between the strings of PDF do.
    double adjustment = 0;
    /// In the text's own space. The adjustment counts from there. Null for nearly all.
    std::shared_ptr<const qv_matrix> matrix;
    /// The content said where, rather than how far behind the last letter: other readers may find that one wider.
    bool is_fixed = false;

    bool IsSet() const { return matrix || adjustment != 0; }
};

/// How far an adjustment moves the start of a run, in the text's own space.
double GetAdjustmentLength(const CTextStyle& style, double adjustment);
/// The adjustment that moves a run so far; 0 for letters without a size.
double MakeAdjustment(const CTextStyle& style, double length);

/// The glyphs of typed letters: pages are drawn again and again while only a caret blinks. Copies begin without any,
/// since their letters change.
class CShapedLetters {
public:
    CShapedLetters() = default;
    CShapedLetters(const CShapedLetters&) {}
    CShapedLetters& operator=(const CShapedLetters&)
    {
        parts_ = nullptr;
        return *this;
    }
    /// Of the letters from `first` on, which all have one level. `text` ends with the last of them.
    const std::vector<Text::ShapedGlyph>& Get(const Text::FacePtr& face, std::u16string_view text, std::uint32_t first,
                                              std::uint8_t level);

private:
    struct Part {
        Text::FacePtr face;
        std::size_t end = 0;
        std::uint8_t level = 0;
        std::vector<Text::ShapedGlyph> glyphs;
    };
    /// By their first letter. Null until somebody asks.
    std::unique_ptr<std::map<std::uint32_t, Part>> parts_;
};

/// For a line feed among letters. `line_end` is that of another one, or null: it says how far apart lines are, which
/// holds for letters of the same font and size.
CTextStyle& GetLineEndStyle(CTextStyle* line_end, CTextStyle& letters);

struct TextRun;
/// Runs never change once made: texts, copies and undo share them.
using TextRunPtr = std::shared_ptr<const TextRun>;

/// What a run is besides what it says.
struct TextRunFrame {
    CTextStyle* style = nullptr;
    /// The font that the codes are of. The style may have got another one since.
    TextFontPtr code_font;
    /// Bytes that each unit of the text has in the codes; 0 when that differs.
    std::uint8_t unit_length = 0;
    /// Of a blank without a code, its width in em: many programs set words apart by gaps alone. 0 for all other runs.
    double gap = 0;
    TextPlace place;
};

struct TextRun : TextRunFrame {
    std::u16string text;
    /// What shows the text: codes of a document's font; for a font file "Indices" as XPS has them. Without any, the
    /// letters alone tell.
    std::string codes;
    mutable CShapedLetters shaped{};

    /// Codes may stand for no text: accents of the letter at the end of the run before.
    bool HasCodes() const { return code_font.Get() == &style->GetTextFont(); }
    /// In the codes of a document's font.
    bool HasDocumentCodes() const { return HasCodes() && style->GetDocumentFont(); }
    /// Another font shows its own blank there.
    bool IsGap() const { return gap != 0 && HasDocumentCodes(); }
    bool HasGlyphIndices() const { return HasCodes() && !style->GetDocumentFont(); }
    TextRunPtr CloneTo(CRichContent& target) const;
    /// The same letters in a style that has this one's font.
    TextRunPtr WithStyle(CTextStyle& other) const;
};

/// Codes of the document's font that the style has. Those without a text read as "?".
TextRunPtr MakeCodedRun(CTextStyle& style, std::string codes, const TextPlace& place = {});
/// Of blanks, in em.
constexpr double UsualGap = 0.28;
/// A blank for fonts of a document, also for those without one. `width` is in em.
TextRunPtr MakeGapRun(CTextStyle& style, double width, const TextPlace& place = {});
/// Text of an XPS page. Without indices each character shows its own glyph.
TextRunPtr MakeGlyphRun(CTextStyle& style, std::u16string_view text, std::string indices, const TextPlace& place = {});
/// Whether letters join, or run from right to left: from Hebrew to Burmese, Khmer, and their older codes. The codes of
/// a document show each by itself, from left to right.
bool HasJoiningLetters(std::u16string_view text);
/// Any text. What the style's font lacks gets runs of its own, in another font. Every kind of line end becomes "\n".
std::vector<TextRunPtr> MakeRuns(CTextStyle& style, std::u16string_view text);

/// The part of a run that one code, or one cluster of glyphs, stands for.
struct CodedPart {
    std::uint32_t first_byte = 0, end_byte = 0;
    std::uint32_t first_unit = 0, end_unit = 0;
};
/// Of a run with codes.
std::vector<CodedPart> GetCodedParts(const TextRun& run);

/// Positions count the UTF-16 units of the whole text.
class CTextRuns {
public:
    bool IsEmpty() const { return runs_.empty(); }
    std::size_t GetCount() const { return runs_.size(); }
    const TextRun& Get(std::size_t run) const { return *runs_[run]; }
    const std::vector<TextRunPtr>& GetList() const { return runs_; }
    std::uint32_t GetStart(std::size_t run) const { return starts_[run]; }
    std::uint32_t GetLength() const { return length_; }
    std::u16string GetText() const;
    char16_t GetUnit(std::uint32_t position) const;
    /// The run that holds a position; the number of runs for the end of the text.
    std::size_t Find(std::uint32_t position) const;
    /// The start or the end of the text, or a place between two characters.
    bool IsBetweenCharacters(std::uint32_t position) const;
    bool BeginsLine(std::uint32_t position) const { return position == 0 || GetUnit(position - 1) == u'\n'; }
    CTextRuns CloneTo(CRichContent& target) const;
    /// The units from `first` up to `end`.
    CTextRuns GetPart(std::uint32_t first, std::uint32_t end) const;

    void Append(TextRunPtr run);
    /// The style of the nearest line feed, which tells how far apart the lines of a page are. Null when there is none.
    CTextStyle* FindLineEndStyle(std::uint32_t position) const;
    /// Text at the start of a line takes the place of what stood there. New lines begin below the one they come from.
    void Insert(std::uint32_t position, std::u16string_view text, CTextStyle& style);
    /// What follows goes on where the erased text began.
    void Erase(std::uint32_t position, std::uint32_t count);
    void SetStyle(std::uint32_t position, std::uint32_t count, CTextStyle& style);
    /// Lets a run begin at a position, which isn't the end, and answers its number.
    std::size_t Split(std::uint32_t position);
    /// The same for many of them, in ascending order.
    void SplitAll(std::span<const std::uint32_t> positions);
    void SetPlace(std::size_t run, const TextPlace& place);
    /// Puts runs in the place of others, as they are.
    void Exchange(std::size_t first, std::size_t end, std::span<const TextRunPtr> runs);

private:
    /// The place that a run has, for letters of another size.
    static TextPlace GetPlaceFor(const CTextStyle& style, const TextRun& run);
    static std::vector<TextRunPtr> MakeLines(CTextStyle& style, std::u16string_view text, const TextRun& start);
    /// The same letters in another font. The old runs stand beside each other, with or without the rest of their line.
    static std::vector<TextRunPtr> SetAnew(std::span<const TextRunPtr> old_runs, bool is_line, CTextStyle& style);
    TextRunPtr FindLineStart(std::size_t next, bool begins_line) const;
    /// As `Exchange`, and joins them with their neighbours where these go on in the same way.
    void Replace(std::size_t first, std::size_t end, std::vector<TextRunPtr> runs);
    void UpdateStarts(std::size_t first);

    std::vector<TextRunPtr> runs_;
    std::vector<std::uint32_t> starts_;
    std::uint32_t length_ = 0;
};

/// What a text says, and how.
struct TextBody {
    CTextRuns runs;
    /// While there is no text: how the first letter will look, and where it will stand.
    CTextStyle* style = nullptr;
    TextPlace place;
};

} // namespace QV::Content
