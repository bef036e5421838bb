// Reads the value of one property, whether it comes from a style sheet, a "style" attribute or another attribute.
#pragma once

#include "css/Keywords.h"
#include "platform/graphics/ColorValue.h"

#include <string>
#include <string_view>
#include <vector>

namespace QV::CSS {

enum class ValueKind : std::uint32_t {
    End = 0,
    /// Not yet read.
    None = 1,
    /// A "," or "/" follows the value at hand; the next step gives that value, the first of the list.
    ListStart = 2,
    /// The value at hand belongs to the list no more; the next step gives it. Where the text ends with the list, `End`
    /// comes at once.
    ListEnd = 3,
    /// Text in quotes, or a word that is nothing else.
    String = 4,
    Keyword = 5,
    Number = 6,
    /// A number with a unit, which is a keyword of the general group.
    Dimension = 7,
    /// 50% is 0.5.
    Percentage = 8,
    Color = 9,
    /// What stands in "format(…)".
    Format = 10,
    /// What stands in "url(…)".
    Url = 11
};

/// Gives one value after the other. It stands on the first one from the start:
///
///     for (CValueReader reader(text); reader.HasValue(); reader.Next()) …
///
/// "12px/1.5 Arial" is: list start, 12px, 1.5, list end, "Arial", end.
class CValueReader {
public:
    /// UTF-8.
    explicit CValueReader(std::string_view text);
    /// False at the end.
    bool Next();

    ValueKind GetKind() const { return kind_; }
    /// Neither the end nor a mark of a list.
    bool HasValue() const { return kind_ > ValueKind::ListEnd; }

    // What a value of another kind doesn't set stays as it was: ask for the kind first.

    /// Of a keyword or a unit.
    Group GetGroup() const { return group_; }
    std::uint32_t GetId() const { return id_; }
    double GetNumber() const { return number_; }
    /// Centimetres, inches and so on in points. Pixels, em and everything else stay as they are.
    double GetPoints() const;
    /// Kind RGBA.
    const CColorValue& GetColor() const { return color_; }
    /// UTF-8: the inside of strings and terms, other values as they are written.
    const std::string& GetText() const { return value_; }
    std::u16string GetWideString() const;
    /// All from the value at hand to the end of the text, as it is written.
    std::string_view GetRest() const { return std::string_view(text_).substr(start_); }

    bool IsString() const { return kind_ == ValueKind::String; }
    bool IsKeyword() const { return kind_ == ValueKind::Keyword; }
    bool IsKeyword(Group group) const { return IsKeyword() && group_ == group; }
    /// One of the words that many properties share, see `General`.
    bool IsGeneral(std::uint32_t id) const { return IsKeyword(Group::General) && id_ == id; }
    bool IsNormal() const { return IsGeneral(General::Normal); }
    bool IsAuto() const { return IsGeneral(General::Auto); }
    bool IsNone() const { return IsGeneral(General::None); }
    bool IsInherit() const { return IsGeneral(General::Inherit); }
    bool IsInitial() const { return IsGeneral(General::Initial); }
    bool IsMedium() const { return IsGeneral(General::Medium); }
    bool IsAlignKeyword() const { return IsKeyword(Group::Align); }
    bool IsVerticalAlignKeyword() const { return IsKeyword(Group::VerticalAlign); }

private:
    bool IsSeparator(std::size_t position) const;
    std::size_t SkipBlanks(std::size_t position) const;
    std::size_t FindValueEnd(std::size_t position) const;
    void Classify(std::string_view value);
    bool ReadKeyword(std::string_view value);
    bool ReadNumber(std::string_view value);
    bool ReadColor(std::string_view value);
    bool ReadUrl(std::string_view value);
    bool ReadFormat(std::string_view value);

    ValueKind kind_ = ValueKind::None;
    Group group_ = Group::General;
    std::uint32_t id_ = 0;
    double number_ = 0;
    CColorValue color_{ColorKind::RGBA, {0, 0, 0, 1}};
    std::string value_;
    std::string text_;
    /// Of the value at hand, and behind it.
    std::size_t start_ = 0;
    std::size_t position_ = 0;
    bool in_list_ = false;
    /// Values of the open list so far.
    std::uint32_t list_count_ = 0;
};

/// Pieces between commas that stand outside of parentheses and quotes, without blanks around them.
std::vector<std::string_view> SplitAtCommas(std::string_view text);

/// A list of font families as one text with commas between the names. Words without quotes up to the next comma are one
/// name; generic families become the fonts that stand for them.
std::u16string ReadFontFamilies(std::string_view text);

} // namespace QV::CSS
