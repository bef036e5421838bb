// Formatted text as notes, form fields and text boxes hold it: letters, each with a style.
//
// Positions and counts are UTF-16 units. Between two paragraphs stands one "\r"; line feeds that come in become such.
// `IApplication::CreateRichText` makes an empty text.
#pragma once

#include "base/FontChoice.h"
#include "platform/graphics/ColorValue.h"
#include "platform/streams/Stream.h"
#include "platform/text/AutoText.h"

#include <string>
#include <string_view>
#include <vector>

namespace QV::XML {
class Document;
class Node;
} // namespace QV::XML

namespace QV::XHTML {

/// What styles can differ in.
namespace StylePart {
constexpr std::uint32_t Align = 0x01;
constexpr std::uint32_t VerticalAlign = 0x02;
constexpr std::uint32_t FontSize = 0x04;
constexpr std::uint32_t Italic = 0x08;
constexpr std::uint32_t Weight = 0x10;
constexpr std::uint32_t FontFamily = 0x20;
constexpr std::uint32_t Color = 0x40;
constexpr std::uint32_t Underline = 0x80;
constexpr std::uint32_t StrikeOut = 0x100;
constexpr std::uint32_t Stretch = 0x200;
constexpr std::uint32_t LineHeight = 0x400;
constexpr std::uint32_t LetterSpacing = 0x800;
constexpr std::uint32_t All = 0xFFF;
} // namespace StylePart

/// From one baseline to the next.
struct SLineHeight {
    /// Numbers and em multiply the font size, and so do percents.
    enum Unit : std::uint32_t { Number = 0, Em = 1, Percent = 2, Points = 3, Picas = 4 };

    double value = 1.2;
    Unit unit = Em;

    double ToPoints(double font_size) const
    {
        switch (unit) {
        case Points: return value;
        case Picas: return value * 12;
        case Percent: return value / 100 * font_size;
        default: return value * font_size;
        }
    }

    bool operator==(const SLineHeight&) const = default;
};

/// How letters look; lengths are in points. Many letters share one style, so whoever changes a few of them clones it
/// first.
class IRichTextStyle : public IRefObject {
public:
    virtual std::u16string GetFontFamily() const = 0;
    virtual void SetFontFamily(std::u16string_view family) = 0;
    virtual double GetFontSize() const = 0;
    virtual void SetFontSize(double size) = 0;
    virtual bool IsItalic() const = 0;
    virtual void SetItalic(bool italic) = 0;
    /// 100 to 900; 400 is normal, 700 bold.
    virtual std::uint32_t GetWeight() const = 0;
    virtual void SetWeight(std::uint32_t weight) = 0;
    /// 1 to 9; 5 is normal.
    virtual std::uint32_t GetStretch() const = 0;
    virtual void SetStretch(std::uint32_t stretch) = 0;
    virtual bool IsUnderline() const = 0;
    virtual void SetUnderline(bool underline) = 0;
    virtual bool IsStrikeOut() const = 0;
    virtual void SetStrikeOut(bool strike_out) = 0;
    /// Always of kind RGB, whatever was set.
    virtual CColorValue GetColor() const = 0;
    virtual void SetColor(const CColorValue& color) = 0;
    virtual TextAlignment GetAlign() const = 0;
    virtual void SetAlign(TextAlignment alignment) = 0;
    virtual SLineHeight GetLineHeight() const = 0;
    /// A number alone counts em: `SetLineHeight({1.5})`.
    virtual void SetLineHeight(const SLineHeight& height) = 0;
    virtual double GetLetterSpacing() const = 0;
    virtual void SetLetterSpacing(double spacing) = 0;
    /// How far the baseline is raised.
    virtual double GetVerticalAlign() const = 0;
    virtual void SetVerticalAlign(double shift) = 0;

    virtual ISmartPtr<IRichTextStyle> Clone() const = 0;
    /// Takes over what a style attribute says; what it doesn't name, or names in an unknown way, stays.
    virtual void ParseCSS(std::u16string_view css) = 0;
    /// The text of a style attribute that sets these `StylePart`s.
    virtual std::u16string WriteCSS(std::uint32_t parts) const = 0;
    /// The `StylePart`s that differ; 0 for equal styles.
    virtual std::uint32_t Compare(const IRichTextStyle& other) const = 0;

protected:
    ~IRichTextStyle() = default;
};

using RichTextStylePtr = ISmartPtr<IRichTextStyle>;

inline SFontChoice GetFaceOf(const IRichTextStyle& style)
{
    return {style.GetFontFamily(), MakeStyleWord(style.GetWeight(), style.GetStretch(), style.IsItalic() ? 2 : 0)};
}

/// What editors need. Ranges that don't lie in the text are code 0x4003, empty ones and a missing style 0x4007. Text
/// that was loaded as plain text can't be changed, nor has it styles: code 0x4008.
class IRichText : public IRefObject {
public:
    virtual std::uint32_t GetLength() const = 0;
    virtual std::u16string GetText() const = 0;
    /// Of the last letter; without text the style that the first one will get.
    virtual RichTextStylePtr GetEndStyle() = 0;
    virtual RichTextStylePtr GetStyleAt(std::uint32_t index) const = 0;
    /// The text keeps this very style, not a copy.
    virtual void SetStyle(std::uint32_t start, std::uint32_t count, const RichTextStylePtr& style) = 0;
    /// Without a style the text looks as that before it.
    virtual void InsertText(std::uint32_t position, std::u16string_view text, const RichTextStylePtr& style) = 0;
    virtual void InsertParagraphBreak(std::uint32_t position) = 0;
    /// When nothing is left, the next text looks as the last letter did.
    virtual void Delete(std::uint32_t start, std::uint32_t count) = 0;

protected:
    ~IRichText() = default;
};

/// A stretch of one paragraph in one style, ready to be drawn: tabs are four blanks.
struct TextRun {
    std::u16string text;
    RichTextStylePtr style;
    /// Each letter has a byte in WinAnsiEncoding.
    bool has_simple_letters = true;
};

/// The whole text, as documents store and draw it.
class IRichTextEx : public IRichText {
public:
    // The values of notes and fields in PDF files: XHTML, and the style that holds where it says nothing.

    /// Replaces the text. Code 0x4005, and the old text stays, for a value that is no XML; an empty one is no text.
    virtual void LoadRichValue(std::u16string_view rich_value, std::u16string_view default_style) = 0;
    virtual void SaveRichValue(std::u16string& rich_value, std::u16string& default_style) = 0;

    /// Fills an empty document; answers the style of its body.
    virtual std::u16string WriteXHTML(XML::Document& document) = 0;
    /// Replaces the text by that of an element, most often "body".
    virtual void ReadXHTML(const XML::Node& element) = 0;
    /// Replaces the text, plain one too, by that of an XHTML file.
    virtual void LoadXHTML(IStream& stream) = 0;
    /// The same for plain text. Without a code page it is guessed.
    virtual void LoadPlainText(IStream& stream, std::uint32_t code_page) = 0;
    /// False for what was loaded as plain text.
    virtual bool IsRich() const = 0;

    virtual char16_t GetCharAt(std::uint32_t index) const = 0;
    /// What stands from `position` to the end of its paragraph; `position` moves behind that. An empty paragraph is one
    /// blank.
    virtual std::vector<TextRun> GetParagraphRuns(std::uint32_t& position) = 0;

    // Texts that name a page number or a title.

    /// From now on the text is what the source makes of the pattern; null ends that. Another source deletes the text.
    /// It must live until it is taken back.
    virtual void SetAutoTextSource(Content::IAutoText* source) = 0;
    virtual Content::IAutoText* GetAutoTextSource() const = 0;
    /// Null without a source.
    virtual Content::IAutoTextPattern* GetAutoTextPattern() = 0;
    /// Whether there is a source and a pattern.
    virtual bool IsAutoText() const = 0;
    /// Asks the source anew, for the page with this index.
    virtual void UpdateAutoText(std::uint32_t page) = 0;

protected:
    ~IRichTextEx() = default;
};

} // namespace QV::XHTML
