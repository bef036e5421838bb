/*
 * Carries entries of an annotation dictionary over to attributes of an XFDF element and back. The
 * table Attributes drives both ways: a row ties an attribute name to the annotation types that
 * have it, to a key and to an SKind, a pair of functions that turn the entry into text and text
 * into the entry. WriteXfdfAttributes and ReadXfdfAttributes walk the rows from top to bottom and
 * pick them by type. The annotation is the state the rows share, so on reading a row can build on
 * what rows above it have stored. ReadNumbers and WriteNumbers serve the kinds that hold lists.
 */
#include "pdf/forms/data/XfdfAttributes.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/shapes/LineEndings.h"
#include "pdf/annots/shapes/ShapeAnnots.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/text/DateText.h"
#include "platform/text/TextBuilder.h"

namespace QV::PDF {

namespace {

using AttributeText = std::optional<std::u16string>;
// Declared ahead because the functions of SKind take a row, while a row in turn refers to its
// SKind.
struct SAttribute;

/// How a text and an entry stand for each other.
struct SKind {
    /// Nothing for what the annotation doesn't have.
    AttributeText (*write)(IDictionary& annotation, const SAttribute& row);
    // Runs just for an attribute that the element has, so a missing one leaves the entry alone.
    // The text may still be empty or nonsense, and the kind decides what happens then.
    void (*read)(std::u16string_view text, IDictionary& annotation, const SAttribute& row);
};

struct SAttribute {
    // Two rows may share a name as long as their types don't overlap, as those for `head` and
    // `fringe` do.
    std::u16string_view name;
    /// Of the annotations that have it.
    std::uint32_t types;
    // Held by reference, so a kind has to live as long as the table; the constants below do.
    const SKind& kind;
    // Left empty for kinds that ignore the row and go through CAnnotDesign or CloudyBorder
    // instead.
    std::string_view key = {};
    /// Of a number: what a missing one stands for, which isn't written. Of a part of an array: its place there.
    double number = 0;
    /// As old files spell it.
    bool is_only_read = false;
};

// Text that doesn't parse counts as 0, so callers can't tell it from a written zero.
double ReadNumber(std::u16string_view text)
{
    return ParseNumber<double>(ToUtf8(text)).value_or(0);
}

// Puts a new array in place of the old one. Whoever wants to keep parts of the old one has to read
// it first, as StorePart does.
void StoreNumbers(IDictionary& annotation, std::string_view key, std::span<const double> numbers)
{
    annotation.Set(key, MakeNumberArray(annotation.GetFactory(), numbers));
}

/// A part of an array, which gets so many numbers when it is shorter.
void StorePart(IDictionary& annotation, const SAttribute& row, std::span<const double> numbers, std::size_t all)
{
    // Starts from what is there so that the other parts survive: with CO [5 0], a row number of 1
    // and the single number 7, the result is [5 7].
    std::vector<double> values = ReadNumbers(annotation.GetArray(row.key));
    // Lengthens the list with zeros but doesn't cut it. `all` must reach at least to the row's
    // number plus the count of new numbers, or the copy would run past the end: 2 + 2 = 4 for the
    // end of a line, 1 + 1 = 2 for the vertical offset.
    values.resize(std::max(values.size(), all));
    std::ranges::copy(numbers, values.begin() + std::ptrdiff_t(row.number));
    StoreNumbers(annotation, row.key, values);
}

constexpr SKind String{
    [](IDictionary& annotation, const SAttribute& row) { return CTextEntry(row.key).Get(&annotation); },
    [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
        // Empty text is stored too, whereas Name below skips it.
        annotation.Set(row.key, annotation.GetFactory().MakeTextString(text));
    }};

constexpr SKind Name{
    [](IDictionary& annotation, const SAttribute& row) { return CNameEntry(row.key).Get(&annotation); },
    [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
        // An empty attribute would make an empty name, so the entry stays as it was.
        if (!text.empty()) annotation.Set(row.key, annotation.GetFactory().MakeName(EncodeName(text)));
    }};

// Here row.number is the default. For opacity it is 1, so a CA of 1 and a missing CA both give no
// attribute, while 0.5 is written.
constexpr SKind Number{[](IDictionary& annotation, const SAttribute& row) {
                           const double number = annotation.GetNumber(row.key, row.number);
                           // A missing entry comes back as row.number itself, so the exact
                           // comparison holds for it.
                           return number == row.number ? AttributeText() : FromUtf8(FormatNumber(number));
                       },
                       [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                           // A value equal to the default is stored as well, since it may have to
                           // replace another one.
                           annotation.Set(row.key, annotation.GetFactory().MakeNumber(ReadNumber(text)));
                       }};

// False and missing look the same when written: there is no attribute. On reading, anything but
// the exact word `yes` turns the flag off.
constexpr SKind Yes{[](IDictionary& annotation, const SAttribute& row) {
                        return CFlagEntry(row.key).Get(&annotation) ? AttributeText(u"yes") : std::nullopt;
                    },
                    [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                        CFlagEntry(row.key).Set(annotation, text == u"yes");
                    }};

// The stored string is written without a check; only reading looks at whether it is a date.
constexpr SKind Date{
    [](IDictionary& annotation, const SAttribute& row) { return CTextEntry(row.key).Get(&annotation); },
    [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
        qv_datetime date;
        const std::string bytes = ToUtf8(text);
        if (!ParsePDFDate(date, bytes)) return;
        // Text that already has the PDF prefix is kept to the letter. Other dates that parse are
        // built anew from their parts.
        const std::string stored = bytes.starts_with("D:") ? bytes : FormatDateTime(date, true);
        annotation.Set(row.key, annotation.GetFactory().MakeString(stored));
    }};

constexpr SKind Color{
    [](IDictionary& annotation, const SAttribute& row) {
        const CColorValue color = CColorEntry(row.key).Get(&annotation);
        // No colour is told by a missing attribute, which keeps it apart from black.
        if (color.GetKind() == ColorKind::None) return AttributeText();
        // Colours of other kinds are brought to RGB first, because exactly three bytes are taken
        // below.
        const CColorValue rgb = color.ToRGB8();
        return AttributeText(u'#' + ToHexWString({reinterpret_cast<const char*>(rgb.GetBytes().data()), 3}));
    },
    [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
        // A colour in any other notation is ignored, and the entry stays.
        if (!text.starts_with(u'#')) return;
        // Stays 0, which is black, when no hexadecimal digit follows the sign.
        std::uint32_t rgb = 0;
        const std::string digits = ToUtf8(text.substr(1, 6));
        std::from_chars(digits.data(), digits.data() + digits.size(), rgb, 16);
        // The shift binds tighter than the mask. #FF8000 gives the parts 255, 128 and 0, stored as
        // 1, 128/255 and 0.
        const auto part = [&](int shift) { return float(rgb >> shift & 255) / 255; };
        CColorEntry(row.key).Set(annotation, {ColorKind::RGB, {part(16), part(8), part(0)}});
    }};

// The order here is that of the written words, not of the bits: 0x4C gives
// "print,readonly,nozoom". Reading doesn't depend on it.
constexpr struct {
    std::u16string_view word;
    std::uint32_t flag;
} FlagWords[] = {
    {u"invisible", 0x1},      {u"hidden", 0x2}, {u"print", 0x4},     {u"readonly", 0x40}, {u"locked", 0x80},
    {u"togglenoview", 0x100}, {u"nozoom", 0x8}, {u"norotate", 0x10}, {u"noview", 0x20},
};
/// Written even when there are none: without the attribute new comments are printed.
constexpr SKind Flags{[](IDictionary& annotation, const SAttribute& row) {
                          // Bits without a word in the table don't get into the text.
                          const std::uint32_t flags = CIntegerEntry<std::uint32_t>(row.key).Get(&annotation);
                          std::u16string text;
                          for (const auto& word : FlagWords)
                              if (flags & word.flag) text.append(text.empty() ? u"" : u",").append(word.word);
                          return AttributeText(text);
                      },
                      [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                          // Starts from none, so the attribute replaces the flags that the
                          // annotation had, and empty text clears them.
                          std::uint32_t flags = 0;
                          while (!text.empty()) {
                              // After the last word there is no comma; find then returns npos,
                              // which is cut down to what is left.
                              const std::size_t length = std::min(text.find(u','), text.size());
                              // A word has to match exactly, blanks and case included; one that
                              // doesn't is passed over.
                              for (const auto& word : FlagWords)
                                  if (word.word == text.substr(0, length)) flags |= word.flag;
                              // The extra 1 is for the comma. With "print,hidden" 6 characters go
                              // first, then min(7, 6) = 6, which ends the loop; removing more than
                              // there is would be undefined. The flags are then 4 | 2 = 6.
                              text.remove_prefix(std::min(length + 1, text.size()));
                          }
                          annotation.Set(row.key, annotation.GetFactory().MakeNumber(flags));
                      }};

constexpr SKind Numbers{[](IDictionary& annotation, const SAttribute& row) {
                            const std::vector<double> numbers = ReadNumbers(annotation.GetArray(row.key));
                            return numbers.empty() ? AttributeText() : WriteNumbers(numbers);
                        },
                        [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                            // Replaces the array as a whole, whatever its former length.
                            StoreNumbers(annotation, row.key, ReadNumbers(text));
                        }};

/// Shapes have them in another order, and write them always.
constexpr SKind Margins{[](IDictionary& annotation, const SAttribute& row) {
                            std::vector<double> numbers = ReadNumbers(annotation.GetArray(row.key));
                            // A missing or short RD is filled with zeros, so a shape without
                            // margins gets four zeros rather than no attribute.
                            numbers.resize(4);
                            // Exchanging the second and the fourth number is its own inverse, so
                            // reading does the same: RD [1 2 3 4] becomes 1,4,3,2 and turns back
                            // again.
                            std::swap(numbers[1], numbers[3]);
                            return AttributeText(WriteNumbers(numbers));
                        },
                        [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                            std::vector<double> numbers = ReadNumbers(text);
                            numbers.resize(4);
                            std::swap(numbers[1], numbers[3]);
                            // Four zeros are what the writer puts for missing margins, so they
                            // don't create an entry.
                            if (numbers != std::vector<double>(4)) StoreNumbers(annotation, row.key, numbers);
                        }};

/// One end of a line.
constexpr SKind Point{[](IDictionary& annotation, const SAttribute& row) {
                          const std::vector<double> numbers = ReadNumbers(annotation.GetArray(row.key));
                          // A line needs both of its points; with fewer than four numbers neither
                          // end is written. L [10 20 30 40] gives 10,20 for the row at 0 and 30,40
                          // for the row at 2.
                          return numbers.size() < 4
                                     ? AttributeText()
                                     : WriteNumbers(std::span(numbers).subspan(std::size_t(row.number), 2));
                      },
                      [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                          const std::vector<double> numbers = ReadNumbers(text);
                          // Takes the first two numbers and ignores further ones. When `start`
                          // comes first on a new line, the other point is 0,0 until `end` fills it
                          // in.
                          if (numbers.size() >= 2) StorePart(annotation, row, std::span(numbers).first(2), 4);
                      }};

/// One direction of an offset.
constexpr SKind Offset{[](IDictionary& annotation, const SAttribute& row) {
                           const std::vector<double> numbers = ReadNumbers(annotation.GetArray(row.key));
                           const std::size_t index = std::size_t(row.number);
                           // An offset of 0 is left out like a missing one.
                           return index < numbers.size() && numbers[index]
                                      ? AttributeText(FromUtf8(FormatNumber(numbers[index])))
                                      : AttributeText();
                       },
                       [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                           const double number = ReadNumber(text);
                           StorePart(annotation, row, {&number, 1}, 2);
                       }};

constexpr SKind Ending{
    [](IDictionary& annotation, const SAttribute& row) {
        // Written in each case, because GetLineEnding gives an ending to name even for an
        // annotation without the entry.
        return AttributeText(FromUtf8(LineEndingName(GetLineEnding(annotation, std::uint32_t(row.number)))));
    },
    [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
        // Goes through the parsed ending and back to its name, so the file's own spelling doesn't
        // reach the entry.
        const std::string_view name = LineEndingName(ParseLineEnding(ToUtf8(text)));
        CObjectStorage& storage = annotation.GetFactory();
        IArray* endings = storage.MakeArray();
        // The end that this row isn't about is read from the annotation while the old array is
        // still in place. With LE [None OpenArrow], `head` as Circle gives [Circle OpenArrow];
        // `tail` can then follow without undoing it.
        for (std::uint32_t end = 0; end < 2; ++end)
            endings->Add(storage.MakeName(end == row.number ? name : LineEndingName(GetLineEnding(annotation, end))));
        annotation.Set(row.key, endings);
    }};

// The place in this list is the number that Q holds.
constexpr std::u16string_view Alignments[] = {u"left", u"centered", u"right"};
constexpr SKind Alignment{[](IDictionary& annotation, const SAttribute& row) {
                              const double index = annotation.GetNumber(row.key, 0);
                              // Left, at 0, is the default and isn't written; a number outside the
                              // list is treated the same way.
                              return index == 1 || index == 2 ? AttributeText(Alignments[int(index)]) : AttributeText();
                          },
                          [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                              // The first letter decides, so "center" works as well as "centered".
                              // Text with another first letter, or none, changes nothing.
                              for (std::size_t index = 0; index < std::size(Alignments); ++index)
                                  if (text.starts_with(Alignments[index][0]))
                                      annotation.Set(row.key, annotation.GetFactory().MakeNumber(double(index)));
                          }};

constexpr SKind Width{[](IDictionary& annotation, const SAttribute&) {
                          return AttributeText(FromUtf8(FormatNumber(CAnnotDesign(annotation).GetBorderWidth())));
                      },
                      [](std::u16string_view text, IDictionary& annotation, const SAttribute&) {
                          // Widths below 0 are raised to 0, as is text that is no number.
                          CAnnotDesign(annotation).SetBorderWidth(std::max(ReadNumber(text), 0.0));
                      }};

constexpr SChoiceName<BorderStyle> StyleNames[] = {{"solid", BorderStyle::Solid},
                                                   {"dash", BorderStyle::Dashed},
                                                   {"bevelled", BorderStyle::Beveled},
                                                   {"inset", BorderStyle::Inset},
                                                   {"underline", BorderStyle::Underline}};
// Used for its translation between words and styles alone: GetName and Find are given no
// annotation.
constexpr CChoiceEntry<BorderStyle> StyleWord{"", StyleNames, BorderStyle::Solid, true};
constexpr SKind Style{
    [](IDictionary& annotation, const SAttribute&) {
        // Asked first because cloudy is no BorderStyle: CloudyBorder keeps it apart, and the word
        // would otherwise be lost behind the plain style.
        if (CloudyBorder::IsCloudy(annotation)) return AttributeText(u"cloudy");
        const BorderStyle style = CAnnotDesign(annotation).GetBorderStyle();
        return style == BorderStyle::Solid ? AttributeText() : FromUtf8(StyleWord.GetName(style));
    },
    [](std::u16string_view text, IDictionary& annotation, const SAttribute&) {
        if (text == u"cloudy")
            CloudyBorder::SetCloudy(annotation, true);
        else
            CAnnotDesign(annotation).SetBorderStyle(StyleWord.Find(ToUtf8(text)).value_or(BorderStyle::Solid));
    }};

constexpr SKind Dashes{[](IDictionary& annotation, const SAttribute&) {
                           const std::vector<float> dashes = CAnnotDesign(annotation).GetBorderDashArray();
                           // A single dash of 3 is what PDF assumes without an array, so it needs
                           // no attribute.
                           const bool is_usual = dashes.empty() || dashes == std::vector<float>{3};
                           return is_usual ? AttributeText()
                                           : WriteNumbers(std::vector<double>(dashes.begin(), dashes.end()));
                       },
                       [](std::u16string_view text, IDictionary& annotation, const SAttribute&) {
                           const std::vector<double> dashes = ReadNumbers(text);
                           // Dashes go into the annotation's BS dictionary, made if needed;
                           // without a number nothing is touched.
                           if (!dashes.empty()) StoreNumbers(EnsureOwnDictionary(annotation, "BS"), "D", dashes);
                       }};

constexpr SKind Intensity{[](IDictionary& annotation, const SAttribute&) {
                              if (!CloudyBorder::IsCloudy(annotation)) return AttributeText();
                              return AttributeText(FromUtf8(FormatNumber(CloudyBorder::GetIntensity(annotation))));
                          },
                          [](std::u16string_view text, IDictionary& annotation, const SAttribute&) {
                              // Has an effect only once the border is cloudy, which the `style`
                              // row sets. That row has to stay above `intensity` in the table.
                              if (CloudyBorder::IsCloudy(annotation))
                                  CloudyBorder::SetIntensity(annotation, ReadNumber(text));
                          }};

/// Old files say by it alone that there is a caption.
constexpr SKind CaptionPlace{[](IDictionary& annotation, const SAttribute& row) {
                                 // Without a caption there is no place to tell. Writing the
                                 // attribute anyway would switch the caption on when the file is
                                 // read.
                                 if (!CFlagEntry("Cap").Get(&annotation)) return AttributeText();
                                 return AttributeText(annotation.GetNameValue(row.key) == "Top" ? u"Top" : u"Inline");
                             },
                             [](std::u16string_view text, IDictionary& annotation, const SAttribute& row) {
                                 CFlagEntry("Cap").Set(annotation, true);
                                 annotation.Set(row.key,
                                                annotation.GetFactory().MakeName(text == u"Top" ? "Top" : "Inline"));
                             }};

namespace On {
using namespace AnnotationType;
constexpr std::uint32_t Shapes = Line | Square | Circle | Polygon | PolyLine;
constexpr std::uint32_t Cloudy = Square | Circle | Polygon | FreeText;
constexpr std::uint32_t Bordered = Shapes | FreeText | Ink;
constexpr std::uint32_t Icons = AnnotationType::Text | Stamp | FileAttachment | Sound;
constexpr std::uint32_t All = Markup | Popup;
} // namespace On

// Order matters on reading, for a later row overwrites an earlier one with the same key: an old
// spelling such as `intent` wins over `IT` if an element has both. The 0 before `true` just fills
// the place of the number.
constexpr SAttribute Attributes[] = {
    {u"flags", On::All, Flags, "F"},
    {u"color", On::Markup, Color, "C"},
    {u"subject", On::Markup, String, "Subj"},
    {u"title", On::Markup, String, "T"},
    {u"opacity", On::All, Number, "CA", 1},
    {u"rect", On::All, Numbers, "Rect"},
    {u"date", On::All, Date, "M"},
    {u"creationdate", On::Markup, Date, "CreationDate"},
    {u"name", On::All, String, "NM"},
    {u"open", On::Popup, Yes, "Open"},
    {u"icon", On::Icons, Name, "Name"},
    {u"justification", On::FreeText, Alignment, "Q"},
    {u"IT", On::FreeText | On::Line | On::Polygon | On::PolyLine, Name, "IT"},
    {u"intent", On::FreeText | On::Line | On::Polygon | On::PolyLine, Name, "IT", 0, true},
    {u"rotation", On::FreeText, Number, "Rotate"},
    {u"callout", On::FreeText, Numbers, "CL"},
    {u"start", On::Line, Point, "L", 0},
    {u"end", On::Line, Point, "L", 2},
    {u"head", On::FreeText, Name, "LE"},
    {u"head", On::Line | On::PolyLine, Ending, "LE", 0},
    {u"tail", On::Line | On::PolyLine, Ending, "LE", 1},
    {u"interior-color", On::Shapes, Color, "IC"},
    {u"leaderLength", On::Line, Number, "LL"},
    {u"leaderExtend", On::Line, Number, "LLE"},
    {u"leader-offset", On::Line, Number, "LLO"},
    {u"leader_offset", On::Line, Number, "LLO", 0, true},
    {u"leaderOffset", On::Line, Number, "LLO", 0, true},
    {u"caption", On::Line, Yes, "Cap"},
    {u"caption-style", On::Line, CaptionPlace, "CP"},
    {u"caption-offset-h", On::Line, Offset, "CO", 0},
    {u"caption-offset-v", On::Line, Offset, "CO", 1},
    {u"fringe", On::FreeText | On::Caret, Numbers, "RD"},
    {u"fringe", On::Square | On::Circle, Margins, "RD"},
    {u"width", On::Bordered, Width},
    {u"style", On::Bordered, Style},
    {u"dashes", On::Bordered, Dashes},
    {u"intensity", On::Cloudy, Intensity},
    {u"coords", On::TextMarkup, Numbers, "QuadPoints"},
    {u"replyType", On::Markup, Name, "RT"},
    {u"state", On::Markup, String, "State"},
    {u"statemodel", On::Markup, String, "StateModel"},
};

} // namespace

// `type` has to be a single kind because rows with the same name differ by type. With FreeText and
// Line together, `head` would be set twice, and the second would win.
void WriteXfdfAttributes(IDictionary& annotation, std::uint32_t type, XML::Node& element)
{
    for (const SAttribute& row : Attributes) {
        // Old spellings are left out here but stay in the table for ReadXfdfAttributes.
        const bool is_written = row.types & type && !row.is_only_read;
        if (const AttributeText text = is_written ? row.kind.write(annotation, row) : AttributeText())
            element.SetAttribute(row.name, *text);
    }
}

// Attributes that no row for this type names are ignored, and entries without an attribute keep
// their values.
void ReadXfdfAttributes(const XML::Node& element, std::uint32_t type, IDictionary& annotation)
{
    for (const SAttribute& row : Attributes)
        if (const XML::Attribute* attribute = row.types & type ? element.FindAttribute(row.name) : nullptr)
            row.kind.read(attribute->GetValue(), annotation, row);
}

std::u16string WriteNumbers(std::span<const double> numbers)
{
    CTextBuilder text;
    text.AppendNumbers(numbers, u',');
    return text.GetText();
}

std::vector<double> ReadNumbers(std::u16string_view text)
{
    const std::string bytes = ToUtf8(text);
    std::vector<double> numbers;
    for (std::string_view rest = bytes; !rest.empty();) {
        std::size_t used = 0;
        if (const std::optional<double> number = ParseNumber<double>(rest, &used)) numbers.push_back(*number);
        // Moves on by at least one byte, or a separator, from which no number can be read, would
        // hold the loop forever.
        rest.remove_prefix(std::max<std::size_t>(used, 1));
    }
    return numbers;
}

std::vector<double> ReadNumbers(const IArray* array)
{
    // The list is as long as the array and starts with zeros, so a foreign object leaves a 0 in
    // its place and the numbers after it keep theirs. For null it is empty and the loop doesn't
    // run.
    std::vector<double> numbers(array ? array->GetCount() : 0);
    for (std::uint32_t index = 0; index < numbers.size(); ++index)
        if (const INumeric* number = array->GetNumeric(index)) numbers[index] = number->GetValue();
    return numbers;
}

} // namespace QV::PDF
