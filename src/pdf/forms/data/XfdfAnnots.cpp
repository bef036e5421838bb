#include "pdf/forms/data/XfdfAnnots.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/LineEndings.h"
#include "pdf/annots/ShapeAnnots.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/AnnotsEx.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/forms/data/XfdfObjects.h"
#include "platform/text/DateText.h"
#include "platform/text/TextBuilder.h"
#include "platform/xml/XmlFunctions.h"
#include "system/Random.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

using namespace AnnotationType;
constexpr std::uint32_t Shapes = Line | Square | Circle | Polygon | PolyLine;
constexpr std::uint32_t Cloudy = Square | Circle | Polygon | FreeText;
constexpr std::uint32_t WithElement = Markup & ~(Redact | Projection);
constexpr std::uint32_t All = WithElement | Popup;

/// How an attribute and an entry of the annotation stand for each other.
enum class Kind {
    Text,
    Name,
    Number,
    Date,
    Color,
    Flags,
    /// All numbers of an array.
    Numbers,
    /// The first one, the fourth, the third and the second.
    TurnedMargins,
    /// Two numbers of an array, or one.
    Start,
    End,
    First,
    Second,
    StartEnding,
    EndEnding,
    Alignment,
    BorderWidth,
    BorderStyle,
    CloudIntensity,
    Caption,
    CaptionPlace,
    Open
};

struct SAttribute {
    std::u16string_view name;
    /// Of the annotations that have it.
    std::uint32_t types;
    Kind kind;
    std::string_view key = {};
    /// What a missing number stands for; it is not written.
    double otherwise = 0;
    /// As old files spell it.
    bool is_only_read = false;
};

/// Both writing and reading go through it.
constexpr SAttribute Attributes[] = {
    {u"flags", All, Kind::Flags, "F"},
    {u"color", WithElement, Kind::Color, "C"},
    {u"subject", WithElement, Kind::Text, "Subj"},
    {u"title", WithElement, Kind::Text, "T"},
    {u"opacity", All, Kind::Number, "CA", 1},
    {u"rect", All, Kind::Numbers, "Rect"},
    {u"date", All, Kind::Date, "M"},
    {u"name", All, Kind::Text, "NM"},
    {u"open", Popup, Kind::Open, "Open"},
    {u"icon", Text | Stamp | FileAttachment | Sound, Kind::Name, "Name"},
    {u"justification", FreeText, Kind::Alignment, "Q"},
    {u"IT", FreeText | Line | Polygon | PolyLine, Kind::Name, "IT"},
    {u"rotation", FreeText, Kind::Number, "Rotate"},
    {u"callout", FreeText, Kind::Numbers, "CL"},
    {u"start", Line, Kind::Start, "L"},
    {u"end", Line, Kind::End, "L"},
    {u"head", FreeText, Kind::Name, "LE"},
    {u"head", Line | PolyLine, Kind::StartEnding, "LE"},
    {u"tail", Line | PolyLine, Kind::EndEnding, "LE"},
    {u"interior-color", Shapes, Kind::Color, "IC"},
    {u"leaderLength", Line, Kind::Number, "LL"},
    {u"leaderExtend", Line, Kind::Number, "LLE"},
    {u"leader-offset", Line, Kind::Number, "LLO"},
    {u"leader_offset", Line, Kind::Number, "LLO", 0, true},
    {u"leaderOffset", Line, Kind::Number, "LLO", 0, true},
    {u"caption", Line, Kind::Caption, "Cap"},
    {u"caption-style", Line, Kind::CaptionPlace, "CP"},
    {u"caption-offset-h", Line, Kind::First, "CO"},
    {u"caption-offset-v", Line, Kind::Second, "CO"},
    {u"fringe", FreeText | Caret, Kind::Numbers, "RD"},
    {u"fringe", Square | Circle, Kind::TurnedMargins, "RD"},
    {u"width", Shapes | FreeText | Ink, Kind::BorderWidth},
    {u"style", Shapes | FreeText | Ink, Kind::BorderStyle},
    {u"intensity", Cloudy, Kind::CloudIntensity},
    {u"coords", TextMarkup, Kind::Numbers, "QuadPoints"},
    {u"replyType", WithElement, Kind::Name, "RT"},
    {u"state", WithElement, Kind::Text, "State"},
    {u"statemodel", WithElement, Kind::Text, "StateModel"},
};

constexpr struct {
    std::u16string_view word;
    std::uint32_t flag;
} FlagWords[] = {
    {u"invisible", 0x1},      {u"hidden", 0x2}, {u"print", 0x4},     {u"readonly", 0x40}, {u"locked", 0x80},
    {u"togglenoview", 0x100}, {u"nozoom", 0x8}, {u"norotate", 0x10}, {u"noview", 0x20},
};

/// Told apart by their first letters, the way files spell them.
constexpr struct {
    std::u16string_view start;
    std::uint32_t type;
} Elements[] = {
    {u"ca", Caret},          {u"ci", Circle},     {u"fr", FreeText}, {u"fi", FileAttachment},
    {u"h", Highlight},       {u"i", Ink},         {u"l", Line},      {u"polygon", Polygon},
    {u"polyline", PolyLine}, {u"squi", Squiggly}, {u"squa", Square}, {u"str", StrikeOut},
    {u"sta", Stamp},         {u"so", Sound},      {u"t", Text},      {u"u", Underline},
};

constexpr SChoiceName<BorderStyle> Styles[] = {{"solid", BorderStyle::Solid},
                                               {"dash", BorderStyle::Dashed},
                                               {"bevelled", BorderStyle::Beveled},
                                               {"inset", BorderStyle::Inset},
                                               {"underline", BorderStyle::Underline}};
constexpr CChoiceEntry<BorderStyle> StyleWord{"", Styles, BorderStyle::Solid, true};

// Values as texts

std::u16string ToText(double number)
{
    return FromUtf8(FormatNumber(number));
}

std::u16string ToText(std::span<const double> numbers)
{
    CTextBuilder text;
    text.AppendNumbers(numbers, u',');
    return text.GetText();
}

double ToNumber(std::u16string_view text)
{
    return ParseNumber<double>(ToUtf8(text)).value_or(0);
}

/// Whatever stands between them.
std::vector<double> ToNumbers(std::u16string_view text)
{
    const std::string bytes = ToUtf8(text);
    std::vector<double> numbers;
    for (std::string_view rest = bytes; !rest.empty();) {
        std::size_t used = 0;
        const std::optional<double> number = ParseNumber<double>(rest, &used);
        if (number) numbers.push_back(*number);
        rest.remove_prefix(std::max<std::size_t>(used, 1));
    }
    return numbers;
}

std::vector<double> ReadNumbers(const IArray* array)
{
    std::vector<double> numbers(array ? array->GetCount() : 0);
    for (std::uint32_t index = 0; index < numbers.size(); ++index)
        if (const INumeric* number = array->GetNumeric(index)) numbers[index] = number->GetValue();
    return numbers;
}

std::vector<double> ReadNumbers(const IDictionary& annotation, std::string_view key)
{
    return ReadNumbers(annotation.GetArray(key));
}

/// The numbers from `first` on; those before them stay as they are.
void StoreNumbers(IDictionary& annotation, std::string_view key, std::span<const double> numbers, std::size_t first = 0)
{
    std::vector<double> all = ReadNumbers(annotation, key);
    all.resize(std::max(all.size(), first + numbers.size()));
    std::ranges::copy(numbers, all.begin() + std::ptrdiff_t(first));
    annotation.Set(key, MakeNumberArray(annotation.GetFactory(), all));
}

std::u16string WriteColor(const CColorValue& color)
{
    const CColorValue rgb = color.ToRGB8();
    const std::span<const std::uint8_t> bytes = rgb.GetBytes();
    return u'#' + ToHexWString({reinterpret_cast<const char*>(bytes.data()), 3});
}

std::optional<CColorValue> ReadColor(std::u16string_view text)
{
    if (!text.starts_with(u'#')) return std::nullopt;
    std::uint32_t rgb = 0;
    const std::string digits = ToUtf8(text.substr(1, 6));
    std::from_chars(digits.data(), digits.data() + digits.size(), rgb, 16);
    return CColorValue(ColorKind::RGB,
                       {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255});
}

std::u16string WriteFlags(std::uint32_t flags)
{
    std::u16string text;
    for (const auto& row : FlagWords)
        if (flags & row.flag) text += (text.empty() ? u"" : u",") + std::u16string(row.word);
    return text;
}

std::uint32_t ReadFlags(std::u16string_view text)
{
    std::uint32_t flags = 0;
    while (!text.empty()) {
        const std::size_t length = std::min(text.find(u','), text.size());
        for (const auto& row : FlagWords)
            if (row.word == text.substr(0, length)) flags |= row.flag;
        text.remove_prefix(std::min(length + 1, text.size()));
    }
    return flags;
}

constexpr std::u16string_view Alignments[] = {u"left", u"centered", u"right"};

/// Nothing for what the annotation doesn't have.
std::optional<std::u16string> GetAttribute(IDictionary& annotation, const SAttribute& row)
{
    const std::vector<double> numbers = ReadNumbers(annotation, row.key);
    switch (row.kind) {
    case Kind::Text: return CTextEntry(row.key).Get(&annotation);
    case Kind::Name: return CNameEntry(row.key).Get(&annotation);
    case Kind::Number: {
        const double number = annotation.GetNumber(row.key, row.otherwise);
        return number == row.otherwise ? std::nullopt : std::optional(ToText(number));
    }
    case Kind::Date: return CTextEntry(row.key).Get(&annotation);
    case Kind::Color: {
        const CColorValue color = CColorEntry(row.key).Get(&annotation);
        return color.GetKind() == ColorKind::None ? std::nullopt : std::optional(WriteColor(color));
    }
    // Without the attribute a new comment is printed.
    case Kind::Flags: return WriteFlags(std::uint32_t(annotation.GetNumber(row.key, 0)));
    case Kind::Numbers: return numbers.empty() ? std::nullopt : std::optional(ToText(numbers));
    case Kind::TurnedMargins:
        return numbers.size() < 4 ? u"0,0,0,0" : ToText(std::vector{numbers[0], numbers[3], numbers[2], numbers[1]});
    case Kind::Start:
    case Kind::End: {
        const std::size_t first = row.kind == Kind::Start ? 0 : 2;
        if (numbers.size() < 4) return std::nullopt;
        return ToText(std::span(numbers).subspan(first, 2));
    }
    case Kind::First:
    case Kind::Second: {
        const std::size_t index = row.kind == Kind::First ? 0 : 1;
        return index < numbers.size() && numbers[index] ? std::optional(ToText(numbers[index])) : std::nullopt;
    }
    case Kind::StartEnding:
    case Kind::EndEnding:
        return FromUtf8(LineEndingName(GetLineEnding(annotation, row.kind == Kind::StartEnding ? 0 : 1)));
    case Kind::Alignment: {
        const double alignment = annotation.GetNumber(row.key, 0);
        return alignment == 1 || alignment == 2 ? std::optional(std::u16string(Alignments[int(alignment)]))
                                                : std::nullopt;
    }
    case Kind::BorderWidth: return ToText(CAnnotDesign(annotation).GetBorderWidth());
    case Kind::BorderStyle: {
        if (CloudyBorder::IsCloudy(annotation)) return u"cloudy";
        const BorderStyle style = CAnnotDesign(annotation).GetBorderStyle();
        return style == BorderStyle::Solid ? std::nullopt : std::optional(FromUtf8(StyleWord.GetName(style)));
    }
    case Kind::CloudIntensity:
        return CloudyBorder::IsCloudy(annotation) ? std::optional(ToText(CloudyBorder::GetIntensity(annotation)))
                                                  : std::nullopt;
    case Kind::Caption: return CFlagEntry(row.key).Get(&annotation) ? std::optional(u"yes") : std::nullopt;
    case Kind::CaptionPlace:
        if (!CFlagEntry("Cap").Get(&annotation)) return std::nullopt;
        return annotation.GetNameValue(row.key) == "Top" ? u"Top" : u"Inline";
    case Kind::Open: return CFlagEntry(row.key).Get(&annotation) ? std::optional(u"yes") : std::nullopt;
    }
    return std::nullopt;
}

void SetAttribute(IDictionary& annotation, const SAttribute& row, std::u16string_view text)
{
    CObjectStorage& storage = annotation.GetFactory();
    const std::vector<double> numbers = ToNumbers(text);
    switch (row.kind) {
    case Kind::Text: annotation.Set(row.key, storage.MakeTextString(text)); break;
    case Kind::Name:
        if (!text.empty()) annotation.Set(row.key, storage.MakeName(EncodeName(text)));
        break;
    case Kind::Number: annotation.Set(row.key, storage.MakeNumber(ToNumber(text))); break;
    case Kind::Date: {
        qv_datetime date;
        const std::string bytes = ToUtf8(text);
        if (ParsePDFDate(date, bytes))
            annotation.Set(row.key, storage.MakeString(bytes.starts_with("D:") ? bytes : FormatDateTime(date, true)));
        break;
    }
    case Kind::Color:
        if (const std::optional<CColorValue> color = ReadColor(text)) CColorEntry(row.key).Set(annotation, *color);
        break;
    case Kind::Flags: annotation.Set(row.key, storage.MakeNumber(ReadFlags(text))); break;
    case Kind::Numbers: annotation.Set(row.key, MakeNumberArray(storage, numbers)); break;
    case Kind::TurnedMargins:
        if (numbers.size() >= 4 && numbers != std::vector<double>(numbers.size()))
            annotation.Set(row.key,
                           MakeNumberArray(storage, std::array{numbers[0], numbers[3], numbers[2], numbers[1]}));
        break;
    case Kind::Start:
    case Kind::End:
        if (numbers.size() >= 2)
            StoreNumbers(annotation, row.key, std::span(numbers).first(2), row.kind == Kind::Start ? 0 : 2);
        break;
    case Kind::First:
    case Kind::Second: {
        const double number = ToNumber(text);
        // Two of them or none.
        if (!annotation.GetArray(row.key)) StoreNumbers(annotation, row.key, std::array{0.0, 0.0});
        StoreNumbers(annotation, row.key, {&number, 1}, row.kind == Kind::First ? 0 : 1);
        break;
    }
    case Kind::StartEnding:
    case Kind::EndEnding: {
        const std::uint32_t index = row.kind == Kind::StartEnding ? 0 : 1;
        const LineEnding other = GetLineEnding(annotation, 1 - index);
        IArray* endings = storage.MakeArray();
        for (std::uint32_t end = 0; end < 2; ++end)
            endings->Add(storage.MakeName(LineEndingName(end == index ? ParseLineEnding(ToUtf8(text)) : other)));
        annotation.Set(row.key, endings);
        break;
    }
    case Kind::Alignment:
        for (std::size_t index = 0; index < std::size(Alignments); ++index)
            if (text.starts_with(Alignments[index][0])) annotation.Set(row.key, storage.MakeNumber(double(index)));
        break;
    case Kind::BorderWidth: CAnnotDesign(annotation).SetBorderWidth(std::max(ToNumber(text), 0.0)); break;
    case Kind::BorderStyle:
        if (text == u"cloudy")
            CloudyBorder::SetCloudy(annotation, true);
        else
            CAnnotDesign(annotation).SetBorderStyle(StyleWord.Find(ToUtf8(text)).value_or(BorderStyle::Solid));
        break;
    case Kind::CloudIntensity:
        if (CloudyBorder::IsCloudy(annotation)) CloudyBorder::SetIntensity(annotation, ToNumber(text));
        break;
    case Kind::Caption:
    case Kind::Open: CFlagEntry(row.key).Set(annotation, text == u"yes"); break;
    case Kind::CaptionPlace:
        CFlagEntry("Cap").Set(annotation, true);
        annotation.Set(row.key, storage.MakeName(text == u"Top" ? "Top" : "Inline"));
        break;
    }
}

void WriteAttributes(IDictionary& annotation, std::uint32_t type, XML::Node& element)
{
    for (const SAttribute& row : Attributes) {
        if (!(row.types & type) || row.is_only_read) continue;
        if (const std::optional<std::u16string> text = GetAttribute(annotation, row))
            element.SetAttribute(row.name, *text);
    }
}

void ReadAttributes(const XML::Node& element, std::uint32_t type, IDictionary& annotation)
{
    for (const SAttribute& row : Attributes)
        if (const XML::Attribute* attribute = row.types & type ? element.FindAttribute(row.name) : nullptr)
            SetAttribute(annotation, row, attribute->GetValue());
}

// Texts

void WriteText(XML::Node& element, std::u16string_view name, const std::optional<std::u16string>& text)
{
    if (text) element.AddChild(name)->AppendText(ToXmlLines(*text));
}

XML::DocumentPtr ParseRichText(std::u16string_view text)
{
    const XML::DocumentPtr document = MakeRef<XML::Document>();
    document->SetLoadOptions(XML::LoadOption::WhiteSpace);
    const std::string bytes = ToUtf8(text);
    try {
        document->LoadFromMemory(bytes.data(), bytes.size());
    } catch (const CException&) {
        return nullptr;
    }
    return document->GetRoot() ? document : nullptr;
}

void WriteRichText(XML::Node& element, const std::u16string& text)
{
    XML::Node& holder = *element.AddChild(u"contents-richtext");
    if (const XML::DocumentPtr document = ParseRichText(text))
        holder.AddChild(document->GetRoot()->GetName())->CopyFrom(*document->GetRoot(), true);
    else
        holder.AppendText(text);
}

/// Other programs write it as elements; old files have it as one text.
void ReadRichText(const XML::Node& holder, IDictionary& annotation)
{
    XML::DocumentPtr parsed;
    const XML::Node* body = FindElement(holder);
    std::u16string text = XML::GetInnerText(&holder);
    if (body) {
        const StreamPtr bytes = CreateMemoryStream();
        body->GetDocument().SaveNode(*bytes, *body);
        text = FromUtf8(ReadWholeStream(*bytes));
    } else {
        parsed = text.starts_with(u'<') ? ParseRichText(text) : nullptr;
        if (!parsed) return;
        body = parsed->GetRoot();
    }
    annotation.Set("RC", MakeTextObject(annotation.GetOwner(), text));
    if (!annotation.Get("Contents"))
        annotation.Set("Contents", annotation.GetFactory().MakeTextString(GetPlainText(*body)));
}

std::u16string WritePoints(const std::vector<double>& numbers)
{
    std::u16string text;
    for (std::size_t index = 0; index + 1 < numbers.size(); index += 2)
        text += (index ? u";" : u"") + ToText(std::span(numbers).subspan(index, 2));
    return text;
}

void WriteChildren(IDictionary& annotation, std::uint32_t type, XML::Node& element, std::uint32_t flags)
{
    WriteText(element, u"contents", CTextEntry("Contents").Get(&annotation));
    if (const std::optional<std::u16string> text = ReadTextObject(annotation.Get("RC"))) WriteRichText(element, *text);
    if (type == FreeText) {
        WriteText(element, u"defaultstyle", CTextEntry("DS").Get(&annotation));
        WriteText(element, u"defaultappearance", CTextEntry("DA").Get(&annotation));
    }
    if (type & (Polygon | PolyLine) && annotation.GetArray("Vertices"))
        element.AddChild(u"vertices")->AppendText(WritePoints(ReadNumbers(annotation, "Vertices")));
    if (IArray* strokes = type == Ink ? annotation.GetArray("InkList") : nullptr) {
        XML::Node& list = *element.AddChild(u"inklist");
        for (std::uint32_t index = 0; index < strokes->GetCount(); ++index)
            if (IArray* stroke = strokes->GetArray(index); stroke && stroke->GetCount())
                list.AddChild(u"gesture")->AppendText(WritePoints(ReadNumbers(stroke)));
    }
    if (type == Stamp && flags & FormDataFlag::IncludeStampAppearance) WriteXfdfAppearance(annotation, element);
    if (type == FileAttachment) WriteXfdfFile(annotation, element);
    if (type == Sound) WriteXfdfSound(annotation, element, flags & FormDataFlag::IncludeSoundData);
    if (IDictionary* popup = annotation.GetDictionary("Popup"))
        WriteAttributes(*popup, Popup, *element.AddChild(u"popup"));
}

void ReadChildren(const XML::Node& element, std::uint32_t type, IDictionary& annotation)
{
    CObjectStorage& storage = annotation.GetFactory();
    const auto read_text = [&](std::u16string_view name, std::string_view key) {
        if (const XML::Node* node = FindXfdfChild(element, name))
            annotation.Set(key, storage.MakeTextString(FromXmlLines(XML::GetInnerText(node))));
    };
    const auto read_points = [&](const XML::Node& node) {
        return MakeNumberArray(storage, ToNumbers(XML::GetInnerText(&node)));
    };
    read_text(u"contents", "Contents");
    if (const XML::Node* text = FindXfdfChild(element, u"contents-richtext")) ReadRichText(*text, annotation);
    if (type == FreeText) {
        read_text(u"defaultstyle", "DS");
        read_text(u"defaultappearance", "DA");
    }
    const XML::Node* vertices = type & (Polygon | PolyLine) ? FindXfdfChild(element, u"vertices") : nullptr;
    if (vertices) annotation.Set("Vertices", read_points(*vertices));
    if (const XML::Node* strokes = type == Ink ? FindXfdfChild(element, u"inklist") : nullptr) {
        IArray* list = storage.MakeArray();
        for (const XML::Node* node = strokes->GetFirstChild(); node; node = node->GetNextSibling())
            if (node->GetType() == XML::NodeType::Element) list->Add(read_points(*node));
        annotation.Set("InkList", list);
    }
    if (type == Stamp) ReadXfdfAppearance(element, annotation);
    if (type == FileAttachment) ReadXfdfFile(element, annotation);
    if (type == Sound) ReadXfdfSound(element, annotation);
}

// Threads of answers

/// Answers are what their own kind says, too. Empty for those that have no element.
std::u16string GetElementName(const IDictionary& annotation, std::uint32_t& type)
{
    const std::string_view own_name = annotation.GetNameValue("Subtype");
    for (type = Text; type <= Sound; type <<= 1) {
        if (!(type & WithElement) || GetAnnotTypeName(type) != own_name) continue;
        return Ascii::ToLower(FromUtf8(own_name));
    }
    return {};
}

std::uint32_t GetElementType(std::u16string_view name)
{
    for (const auto& row : Elements)
        if (name.starts_with(row.start)) return row.type;
    return 0;
}

struct SElement {
    const XML::Node* node;
    std::uint32_t type;
    std::uint32_t page;
    bool is_found = false;
};

/// All comments, and those answers that lead to one of them.
std::vector<SElement> ListElements(const XML::Node& annotations, std::size_t page_count)
{
    std::vector<SElement> elements;
    std::unordered_multimap<std::u16string_view, std::size_t> answers;
    std::vector<std::size_t> next;
    for (const XML::Node* node = annotations.GetFirstChild(); node; node = node->GetNextSibling()) {
        const std::uint32_t type = node->GetType() == XML::NodeType::Element ? GetElementType(node->GetLocalName()) : 0;
        const std::int32_t page = type ? node->GetAttributeInt(u"page") : -1;
        if (page < 0 || std::size_t(page) >= page_count) continue;
        const std::u16string_view answered = node->GetAttributeValue(u"inreplyto");
        if (answered.empty())
            next.push_back(elements.size());
        else
            answers.emplace(answered, elements.size());
        elements.push_back({node, type, std::uint32_t(page)});
    }
    while (!next.empty()) {
        SElement& element = elements[next.back()];
        next.pop_back();
        if (std::exchange(element.is_found, true)) continue;
        const std::u16string_view name = element.node->GetAttributeValue(u"name");
        const auto [first, last] = answers.equal_range(name);
        for (auto answer = first; answer != last && !name.empty(); ++answer) next.push_back(answer->second);
    }
    std::erase_if(elements, [](const SElement& one) { return !one.is_found; });
    return elements;
}

void ReadElement(const XML::Node& element, std::uint32_t type, CAnnotsEx& list, IDictionary& annotation)
{
    ReadAttributes(element, type, annotation);
    if (const XML::Node* popup = FindXfdfChild(element, u"popup")) {
        list.ResetPopup(annotation);
        ReadAttributes(*popup, Popup, *annotation.GetDictionary("Popup"));
    }
    ReadChildren(element, type, annotation);
}

} // namespace

const XML::Node* FindXfdfChild(const XML::Node& parent, std::u16string_view name)
{
    const XML::Node* node = parent.GetFirstChild();
    while (node && (node->GetType() != XML::NodeType::Element || node->GetLocalName() != name))
        node = node->GetNextSibling();
    return node;
}

const XML::Node* FindElement(const XML::Node& parent)
{
    const XML::Node* node = parent.GetFirstChild();
    while (node && node->GetType() != XML::NodeType::Element) node = node->GetNextSibling();
    return node;
}

std::u16string GetPlainText(const XML::Node& body)
{
    return XML::GetInnerText(&body, u"\r");
}

std::u16string ToXmlLines(std::u16string_view text)
{
    std::u16string lines;
    for (std::size_t index = 0; index < text.size(); ++index) {
        const bool is_pair = text[index] == u'\r' && index + 1 < text.size() && text[index + 1] == u'\n';
        if (!is_pair) lines += text[index] == u'\r' ? u'\n' : text[index];
    }
    return lines;
}

std::u16string FromXmlLines(std::u16string text)
{
    std::ranges::replace(text, u'\n', u'\r');
    return text;
}

void WriteXfdfAnnots(CDocProps& document, const SFormDataOptions& options, XML::Node& annotations)
{
    const std::vector<SExportedAnnot> exported =
        ListExportedAnnots(document, options, WithElement | AnnotationType::Reply);
    // Answers name what they are about: those without a name get one here alone.
    std::unordered_map<const IDictionary*, std::u16string> names;
    for (const SExportedAnnot& one : exported) {
        const IString* name = one.annotation->GetString("NM");
        names[one.annotation] = name && !name->GetBytes().empty() ? name->GetText() : FromUtf8(OS::NewGuidText());
    }
    for (const auto& [annotation, page] : exported) {
        std::uint32_t type = 0;
        const std::u16string element_name = GetElementName(*annotation, type);
        if (element_name.empty()) continue;
        XML::Node& element = *annotations.AddChild(element_name);
        element.SetAttributeInt(u"page", std::int32_t(page));
        element.SetAttribute(u"name", names[annotation]);
        WriteAttributes(*annotation, type, element);
        if (const auto answered = names.find(annotation->GetDictionary("IRT")); answered != names.end())
            element.SetAttribute(u"inreplyto", answered->second);
        WriteChildren(*annotation, type, element, options.flags);
    }
}

void ImportXfdfAnnots(CDocProps& document, const XML::Node& annotations, std::uint32_t flags)
{
    const std::vector<IDictionary*> pages = document.GetPageList();
    const std::vector<SElement> elements = ListElements(annotations, pages.size());
    std::unordered_map<std::u16string_view, IDictionary*> names;
    std::vector<IDictionary*> imported;
    for (const SElement& element : elements) {
        CAnnotsEx list(*pages[element.page]);
        imported.push_back(&list.CreateItem(element.type));
        names.try_emplace(element.node->GetAttributeValue(u"name"), imported.back());
        try {
            ReadElement(*element.node, element.type, list, *imported.back());
        } catch (const CException&) {
            Log::WriteLine(2, "A comment of the form data is incomplete.");
        }
    }
    for (std::size_t index = 0; index < elements.size(); ++index) {
        const auto answered = names.find(elements[index].node->GetAttributeValue(u"inreplyto"));
        if (answered != names.end() && !answered->first.empty())
            imported[index]->Set("IRT", imported[index]->GetFactory().MakeReference(answered->second));
        FinishImportedAnnot(*imported[index], flags);
    }
}

} // namespace QV::PDF
