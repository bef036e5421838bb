#include "ooxml/word/ParagraphReader.h"

#include "base/Ascii.h"
#include "fonts/SymbolCharacters.h"
#include "ooxml/Limits.h"
#include "ooxml/Values.h"
#include "ooxml/word/Formula.h"
#include "ooxml/word/PropertyReader.h"
#include "system/CodePages.h"

#include <algorithm>

namespace QV::OOXML::Word {

namespace {

/// The next word of a field's instruction, such as `PAGE \* roman \* MERGEFORMAT`.
std::u16string_view TakeWord(std::u16string_view& text)
{
    text.remove_prefix(std::min(text.find_first_not_of(u" \t\r\n"), text.size()));
    const std::u16string_view word = text.substr(0, text.find_first_of(u" \t\r\n"));
    text.remove_prefix(word.size());
    return word;
}

std::optional<NumberFormat> ParseFieldFormat(std::u16string_view word)
{
    // Capitals say which letters are meant.
    if (word == u"roman") return NumberFormat::LowerRoman;
    if (word == u"ROMAN" || word == u"Roman") return NumberFormat::UpperRoman;
    if (word == u"alphabetic") return NumberFormat::LowerLetter;
    if (word == u"ALPHABETIC" || word == u"Alphabetic") return NumberFormat::UpperLetter;
    if (Ascii::ToLower(std::u16string(word)) == u"arabic") return NumberFormat::Decimal;
    return std::nullopt;
}

std::optional<CPageNumber> ParsePageField(std::u16string_view instruction)
{
    const std::u16string name = Ascii::ToLower(std::u16string(TakeWord(instruction)));
    if (name != u"page" && name != u"numpages") return std::nullopt;
    CPageNumber number{.is_count = name == u"numpages", .format = {}, .saved = {}};
    for (auto word = TakeWord(instruction); !word.empty(); word = TakeWord(instruction))
        if (word == u"\\*")
            if (const auto format = ParseFieldFormat(TakeWord(instruction))) number.format = format;
    return number;
}

/// Empty for fields that are filled in with text.
std::u16string GetFormChoice(const XML::Node* data)
{
    if (const XML::Node* box = FindChild(data, u"checkBox")) {
        const XML::Node* state = FindChild(box, u"checked");
        if (!state) state = FindChild(box, u"default");
        return state && IsTrueElement(*state) ? u"\u2612" : u"\u2610";
    }
    const XML::Node* list = FindChild(data, u"ddList");
    const XML::Node* chosen = FindChild(list, u"result");
    if (!chosen) chosen = FindChild(list, u"default");
    std::int32_t index = GetIntAttribute(chosen, u"val").value_or(0);
    for (const XML::Node& entry : CElements(list))
        if (entry.GetLocalName() == u"listEntry" && index-- == 0)
            return std::u16string(GetAttribute(&entry, u"val").value_or(u""));
    return {};
}

/// Drawings have attributes of their own for it, older shapes a style like those of web pages.
bool IsHiddenShape(const XML::Node& element)
{
    if (element.GetLocalName() == u"anchor" || element.GetLocalName() == u"inline") return IsHiddenDrawing(element);
    std::u16string style = Ascii::ToLower(std::u16string(GetAttribute(&element, u"style").value_or(u"")));
    std::erase_if(style, [](char16_t unit) { return unit == u' ' || unit == u'\n'; });
    return style.find(u"visibility:hidden") != style.npos;
}

bool IsDigit(char16_t unit)
{
    return OS::GetCharacterKind(unit) == OS::CharacterKind::Digit;
}

/// Bookmarks don't count.
bool EndsWithDigit(const std::vector<CInline>& content)
{
    const auto is_mark = [](const CInline& item) { return std::holds_alternative<CBookmarkStart>(item.content); };
    const auto last = std::find_if_not(content.rbegin(), content.rend(), is_mark);
    const auto* text = last == content.rend() ? nullptr : std::get_if<CPlainText>(&last->content);
    return text && IsDigit(text->text.back());
}

} // namespace

std::shared_ptr<const CParagraph> CParagraphReader::Read(const XML::Node& element, bool is_from_box,
                                                         std::vector<std::u16string> bookmarks)
{
    paragraph_->is_from_box = is_from_box;
    static const auto none = std::make_shared<const CParagraphProperties>();
    const XML::Node* properties = FindChild(&element, u"pPr", MainNamespace);
    paragraph_->properties =
        properties ? std::make_shared<const CParagraphProperties>(ReadParagraphProperties(properties)) : none;
    for (std::u16string& name : bookmarks) Add(CBookmarkStart{std::move(name)});
    ReadContent(element);
    while (!fields_.empty()) EndLostField();
    return paragraph_;
}

void CParagraphReader::ReadContent(const XML::Node& container)
{
    for (const XML::Node& child : CContents(&container)) {
        const std::u16string_view name = child.GetLocalName();
        if (name == u"r") ReadRun(child);
        if (name == u"hyperlink") ReadHyperlink(child);
        if (name == u"fldSimple") ReadSimpleField(child);
        if (name == u"oMath" || name == u"oMathPara") ReadFormula(child);
        if (name == u"bookmarkStart") {
            run_ = nullptr;
            Add(CBookmarkStart{std::u16string(GetAttribute(&child, u"name").value_or(u""))});
        }
    }
}

void CParagraphReader::ReadHyperlink(const XML::Node& element)
{
    const std::u16string_view anchor = GetAttribute(&element, u"anchor").value_or(u"");
    const auto outer =
        std::exchange(link_, std::make_shared<const CHyperlink>(
                                 CHyperlink{source_.GetTarget(GetAttribute(&element, u"id")), std::u16string(anchor)}));
    ReadContent(element);
    link_ = outer;
}

void CParagraphReader::ReadSimpleField(const XML::Node& element)
{
    BeginField();
    fields_.back().instruction = GetAttribute(&element, u"instr").value_or(u"");
    BeginResult();
    ReadContent(element);
    EndField();
}

void CParagraphReader::ReadFormula(const XML::Node& element)
{
    std::vector<SFormulaText> parts = Word::ReadFormula(element);
    if (parts.empty()) return;
    // A half behind a two isn't 21 halves.
    if (EndsWithDigit(paragraph_->content) && IsDigit(parts.front().text.front())) AddText(u" ");
    // Between Hebrew and Arabic words, too, formulas run to the right.
    const std::u16string direction = u"\u200E";
    parts.insert(parts.begin(), {direction, parts.front().run});
    parts.push_back({direction, parts.back().run});
    const XML::Node* last = nullptr;
    CRunProperties properties;
    for (const SFormulaText& part : parts) {
        // A run may have many parts.
        if (part.run != last) properties = ReadRunProperties(FindChild(part.run, u"rPr", MainNamespace));
        last = part.run;
        CRunProperties run = properties;
        if (part.height != RunVerticalAlignment::Baseline) run.vertical_alignment = part.height;
        run_ = std::make_shared<const CRunProperties>(std::move(run));
        run_start_ = paragraph_->content.size();
        part.text == u"\n" ? Add(CBreak()) : AddText(part.text);
    }
}

// Runs.

void CParagraphReader::ReadRun(const XML::Node& element)
{
    const XML::Node* properties = FindChild(&element, u"rPr", MainNamespace);
    run_ = properties ? std::make_shared<const CRunProperties>(ReadRunProperties(properties)) : nullptr;
    run_start_ = paragraph_->content.size();
    for (const XML::Node& child : CElements(&element)) ReadRunChild(child);
}

void CParagraphReader::ReadRunChild(const XML::Node& element)
{
    const std::u16string_view name = element.GetLocalName();
    if (name == u"t") {
        std::u16string text = XML::GetInnerText(&element);
        // Where a file is broken into lines, its text isn't.
        std::replace(text.begin(), text.end(), u'\n', u' ');
        return AddText(text);
    }
    if (name == u"tab" || name == u"ptab") return AddText(u"\t");
    if (name == u"noBreakHyphen") return AddText(u"\u2011");
    if (name == u"sym") return ReadSymbol(element);
    if (name == u"cr") return Add(CBreak());
    if (name == u"br") {
        const auto type = GetAttribute(&element, u"type");
        return Add(CBreak{type == u"column" ? BreakType::Column : type == u"page" ? BreakType::Page : BreakType::Line});
    }
    if (name == u"fldChar") return ReadFieldMark(element);
    if (name == u"instrText") {
        if (!fields_.empty()) fields_.back().instruction += XML::GetInnerText(&element);
        return;
    }
    if (name == u"footnoteReference" || name == u"endnoteReference")
        return ReadNoteReference(element, name.front() == u'e');
    if (name == u"footnoteRef" || name == u"endnoteRef") return AddText(own_number_);
    if (name == u"AlternateContent") return ReadAlternatives(element);
    if (name == u"drawing") {
        Add(std::make_shared<const CDrawing>(ReadDrawing(element, source_)));
        FindTextBoxes(element);
    }
    if (name == u"pict" || name == u"object") {
        if (auto picture = ReadOlderPicture(element, source_))
            Add(std::make_shared<const CDrawing>(std::move(*picture)));
        FindTextBoxes(element);
    }
    if (name == u"ruby") {
        const auto outer = run_;
        for (const XML::Node& run : CContents(FindChild(&element, u"rubyBase")))
            if (run.GetLocalName() == u"r") ReadRun(run);
        run_ = outer;
        run_start_ = paragraph_->content.size();
    }
}

void CParagraphReader::ReadSymbol(const XML::Node& element)
{
    const auto code = char16_t(ParseHexNumber(GetAttribute(&element, u"char").value_or(u"")));
    if (!code) return;
    const auto character = GetSymbolCharacter(GetAttribute(&element, u"font").value_or(u""), code);
    // Other fonts may be named with codes of the private range, too.
    const bool is_private = code >= 0xF020 && code <= 0xF0FF;
    const char16_t shown = character.value_or(is_private ? char16_t(code - 0xF000) : code);
    AddText({&shown, 1});
}

void CParagraphReader::ReadNoteReference(const XML::Node& element, bool is_endnote)
{
    if (run_ && run_->vanish.value_or(false)) return;
    const std::int32_t id = GetIntAttribute(&element, u"id").value_or(0);
    // The author's own mark follows as text.
    const bool has_own_mark = IsTrueValue(GetAttribute(&element, u"customMarkFollows").value_or(u""));
    notes_.Add({is_endnote, id}, has_own_mark);
    if (!has_own_mark) AddText(notes_.GetNumber({is_endnote, id}));
}

/// Groups of shapes, which may hold a picture, are an alternative to something older. So are single pictures in files
/// of some programs.
void CParagraphReader::ReadAlternatives(const XML::Node& element)
{
    for (const XML::Node& choice : CElements(&element)) {
        if (choice.GetLocalName() != u"Choice") continue;
        const auto first = CElements(&choice).begin();
        if (first == CElements(&choice).end() || (*first).GetLocalName() != u"drawing") continue;
        CDrawing drawing = ReadDrawing(*first, source_);
        const bool is_picture = drawing.graphic && drawing.graphic->kind == Drawing::GraphicKind::Picture;
        if (!is_picture && GetAttribute(&choice, u"Requires") != u"wpg") continue;
        Add(std::make_shared<const CDrawing>(std::move(drawing)));
        FindTextBoxes(element);
        return;
    }
    if (FindTextBoxes(element)) return;
    // Signs that newer programs write in a way of their own stand here as letters. Pictures only stand in for shapes.
    for (const XML::Node& child : CElements(FindChild(&element, u"Fallback")))
        if (child.GetLocalName() != u"pict") ReadRunChild(child);
}

bool CParagraphReader::FindTextBoxes(const XML::Node& element)
{
    if (run_ && run_->vanish.value_or(false)) return true;
    if (IsHiddenShape(element)) return true;
    if (element.GetLocalName() == u"txbxContent") {
        text_boxes_.push_back(&element);
        return true;
    }
    const bool has_alternatives = element.GetLocalName() == u"AlternateContent";
    bool is_found = false;
    for (const XML::Node& child : CElements(&element)) {
        is_found |= FindTextBoxes(child);
        // All alternatives have the same text.
        if (is_found && has_alternatives) break;
    }
    return is_found;
}

// Fields.

void CParagraphReader::ReadFieldMark(const XML::Node& element)
{
    const auto type = GetAttribute(&element, u"fldCharType");
    if (type == u"begin") return BeginField(FindChild(&element, u"ffData"));
    if (fields_.empty()) return;
    if (type == u"separate") BeginResult();
    if (type == u"end") EndField();
}

void CParagraphReader::BeginField(const XML::Node* data)
{
    // Damaged files open more and more of them.
    if (fields_.size() == Limits::NestedFields) EndField();
    fields_.push_back(
        {.instruction = {}, .has_result = false, .number = {}, .run = run_, .choice = GetFormChoice(data)});
}

void CParagraphReader::BeginResult()
{
    SField& field = fields_.back();
    field.has_result = true;
    field.number = ParsePageField(field.instruction);
}

void CParagraphReader::EndField()
{
    if (!fields_.back().has_result) BeginResult();
    const SField field = std::move(fields_.back());
    fields_.pop_back();
    if (!field.choice.empty() && !field.has_text) {
        const auto outer = std::exchange(run_, field.run);
        run_start_ = paragraph_->content.size();
        AddText(field.choice);
        run_start_ = paragraph_->content.size();
        run_ = outer;
    }
    if (!field.number) return;
    const bool is_hidden = std::any_of(fields_.begin(), fields_.end(),
                                       [](const SField& outer) { return outer.number || !outer.has_result; });
    if (is_hidden) return;
    const auto outer = std::exchange(run_, field.run);
    Add(*field.number);
    run_ = outer;
}

/// Some never end, or in a later paragraph. What follows a page number then counts as its result, so that stays text.
void CParagraphReader::EndLostField()
{
    SField& field = fields_.back();
    if (!field.number || field.number->saved.empty()) return EndField();
    const std::optional<CPageNumber> number = std::exchange(field.number, std::nullopt);
    const auto run = field.run;
    EndField();
    run_ = run;
    run_start_ = paragraph_->content.size();
    AddText(number->saved);
}

/// The results of fields within the instruction of another one only serve to calculate its own result.
bool CParagraphReader::IsHidden() const
{
    return !fields_.empty() &&
           std::any_of(fields_.begin(), fields_.end() - 1, [](const SField& field) { return !field.has_result; });
}

// The list.

template<class Content>
void CParagraphReader::Add(Content content)
{
    paragraph_->content.push_back({std::move(content), run_, link_});
}

void CParagraphReader::AddText(std::u16string_view text)
{
    if (text.empty() || IsHidden()) return;
    for (SField& field : fields_) field.has_text = true;
    for (SField& field : fields_) {
        if (!field.number) continue;
        // The number looks as it did.
        if (field.number->saved.empty()) field.run = run_;
        field.number->saved += text;
        return;
    }
    std::vector<CInline>& content = paragraph_->content;
    auto* last = content.size() > run_start_ ? std::get_if<CPlainText>(&content.back().content) : nullptr;
    if (last)
        last->text += text;
    else
        Add(CPlainText{std::u16string(text)});
}

} // namespace QV::OOXML::Word
