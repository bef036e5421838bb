#include "ooxml/word/Formula.h"

#include "ooxml/word/ContentReader.h"
#include "system/CodePages.h"

#include <algorithm>
#include <span>

namespace QV::OOXML::Word {

namespace {

enum class SignKind { Letter, Digit, Mark, Opening, Closing, Operator };

SignKind GetSignKind(char16_t sign)
{
    constexpr std::u16string_view opening = u"([{⟨⌈⌊", closing = u")]}⟩⌉⌋";
    // They belong to the letter or number beside them.
    constexpr std::u16string_view marks = u".,!%°'′″|‖√∂∇∞∑∏∫∬∭∮";
    if (opening.find(sign) != opening.npos) return SignKind::Opening;
    if (closing.find(sign) != closing.npos) return SignKind::Closing;
    if (marks.find(sign) != marks.npos) return SignKind::Mark;
    // Letters in the styles that formulas have for them are pairs.
    if (sign >= 0xD800 && sign < 0xE000) return sign < 0xDC00 ? SignKind::Letter : SignKind::Mark;
    switch (OS::GetCharacterKind(sign)) {
    case OS::CharacterKind::Other: return SignKind::Operator;
    case OS::CharacterKind::Digit: return SignKind::Digit;
    case OS::CharacterKind::Mark: return SignKind::Mark;
    default: return SignKind::Letter;
    }
}

/// How much keeps a part together beside other signs, from the least: "a+b", "2a", "ab", "a".
enum class Binding { Sum, Product, Word, Single };

/// They only say how to read a formula, and would part words that are searched for.
bool IsInvisible(char16_t unit)
{
    return unit == u'\u200B' || (unit >= u'\u2061' && unit <= u'\u2064');
}

/// Some programs name accents by signs that stand alone: behind its letter, "^" would be a power.
char16_t GetAccent(char16_t sign)
{
    constexpr std::u16string_view alone = u"^ˆ~˜¯‾´`¨˙˘ˇ", accents = u"\u0302\u0302\u0303\u0303\u0304\u0305\u0301"
                                                                     u"\u0300\u0308\u0307\u0306\u030C";
    const std::size_t found = alone.find(sign);
    return found == alone.npos ? sign : accents[found];
}

/// Elements have their properties in a child: "f" in "fPr".
const XML::Node* FindProperty(const XML::Node& element, std::u16string_view name)
{
    return FindChild(FindChild(&element, std::u16string(element.GetLocalName()) + u"Pr"), name);
}

std::u16string_view GetProperty(const XML::Node& element, std::u16string_view name, std::u16string_view usual)
{
    const XML::Node* property = FindProperty(element, name);
    return property ? GetAttribute(property, u"val").value_or(u"") : usual;
}

bool IsOn(const XML::Node& element, std::u16string_view name, bool usual = false)
{
    const XML::Node* property = FindProperty(element, name);
    return property ? IsTrueElement(*property) : usual;
}

/// "sin" and the like, where a program doesn't say what belongs to it.
bool IsFunctionName(const XML::Node& element, std::u16string_view text)
{
    return element.GetLocalName() == u"r" && GetProperty(element, u"sty", u"i") == u"p" && text.size() > 1 &&
           GetSignKind(text.front()) == SignKind::Letter;
}

class CFormulaReader {
public:
    /// What stands side by side; nothing for null.
    void ReadRow(const XML::Node* row);
    std::vector<SFormulaText> TakeTexts() { return std::move(texts_); }

private:
    void ReadElement(const XML::Node& element);
    void ReadRun(const XML::Node& element);
    void ReadFraction(const XML::Node& element);
    void ReadBrackets(const XML::Node& element);
    void ReadRoot(const XML::Node& element);
    void ReadSum(const XML::Node& element);
    void ReadFunction(const XML::Node& element);
    void ReadAccent(const XML::Node& element);
    void ReadGroup(const XML::Node& element);
    void ReadScripts(const XML::Node& element);
    void ReadEquations(const XML::Node& element);

    void ReadList(const XML::Node& element, std::u16string_view separator);
    /// In brackets, unless it has at least that binding.
    void ReadPart(const XML::Node* part, Binding least);
    void ReadScript(const XML::Node* part, RunVerticalAlignment height);

    Binding GetBinding(std::size_t start) const;
    void Enclose(std::size_t start);
    bool IsOpening(std::size_t start) const { return GetSignKind(texts_[start].text.front()) == SignKind::Opening; }
    /// With a blank, where it would seem to go on with the number or letter in front.
    void SetApart(std::size_t start);
    /// Looks like its neighbour.
    void Insert(std::size_t place, std::u16string_view text);
    void Add(std::u16string_view text) { Insert(texts_.size(), text); }

    std::vector<SFormulaText> texts_;
    RunVerticalAlignment height_ = RunVerticalAlignment::Baseline;
};

void CFormulaReader::ReadRow(const XML::Node* row)
{
    const std::size_t row_start = texts_.size();
    bool follows_name = false, follows_loose = false;
    for (const XML::Node& child : CContents(row)) {
        const std::size_t start = texts_.size();
        ReadElement(child);
        if (start == texts_.size()) continue;
        const std::u16string_view name = child.GetLocalName();
        if (follows_name && name == u"f") Enclose(start);
        // What held them together is gone: the line of a fraction or a root, the room around "sin x".
        const bool is_name = IsFunctionName(child, texts_[start].text);
        const bool is_loose = is_name || name == u"f" || name == u"rad" || name == u"func";
        const bool begins_loose = (is_loose && texts_[start].text != u"√") || name == u"sPre";
        if (start > row_start && (begins_loose || follows_loose) && !(follows_name && IsOpening(start)))
            SetApart(start);
        follows_name = is_name;
        follows_loose = is_loose;
    }
}

void CFormulaReader::ReadElement(const XML::Node& element)
{
    const std::u16string_view name = element.GetLocalName();
    // Brackets and the like are marked for themselves.
    if (name == u"del" || name == u"moveFrom" || FindChild(FindProperty(element, u"ctrlPr"), u"del")) return;
    if (name == u"r") return ReadRun(element);
    if (name == u"f") return ReadFraction(element);
    if (name == u"d") return ReadBrackets(element);
    if (name == u"rad") return ReadRoot(element);
    if (name == u"nary") return ReadSum(element);
    if (name == u"func") return ReadFunction(element);
    if (name == u"acc" || name == u"bar") return ReadAccent(element);
    if (name == u"groupChr") return ReadGroup(element);
    if (name == u"sSub" || name == u"sSup" || name == u"sSubSup" || name == u"sPre" || name == u"limLow" ||
        name == u"limUpp")
        return ReadScripts(element);
    if (name == u"eqArr") return ReadEquations(element);
    if (name == u"m") return ReadList(element, u"; ");
    if (name == u"mr") return ReadList(element, u" ");
    // A phantom only keeps room free.
    if (name != u"phant" || IsOn(element, u"show", true)) ReadRow(&element);
}

void CFormulaReader::ReadRun(const XML::Node& element)
{
    for (const XML::Node& child : CElements(&element)) {
        const std::u16string_view name = child.GetLocalName();
        std::u16string text = name == u"t" ? XML::GetInnerText(&child) : u"";
        std::ranges::replace(text, u'\n', u' ');
        std::erase_if(text, &IsInvisible);
        if (name == u"br" || name == u"cr") text = u"\n";
        if (!text.empty()) texts_.push_back({text, &element, height_});
    }
}

void CFormulaReader::ReadFraction(const XML::Node& element)
{
    if (GetProperty(element, u"type", u"bar") == u"noBar") return ReadList(element, u"; ");
    ReadPart(FindChild(&element, u"num"), Binding::Product);
    Add(u"/");
    ReadPart(FindChild(&element, u"den"), Binding::Word);
}

void CFormulaReader::ReadBrackets(const XML::Node& element)
{
    const std::size_t start = texts_.size();
    ReadList(element, GetProperty(element, u"sepChr", u"|"));
    Insert(start, GetProperty(element, u"begChr", u"("));
    Add(GetProperty(element, u"endChr", u")"));
}

void CFormulaReader::ReadRoot(const XML::Node& element)
{
    if (!IsOn(element, u"degHide")) ReadScript(FindChild(&element, u"deg"), RunVerticalAlignment::Superscript);
    const std::size_t start = texts_.size();
    ReadPart(FindChild(&element, u"e"), Binding::Single);
    Insert(start, u"√");
}

/// Integrals, products and the like, too.
void CFormulaReader::ReadSum(const XML::Node& element)
{
    std::size_t start = texts_.size();
    if (!IsOn(element, u"subHide")) ReadScript(FindChild(&element, u"sub"), RunVerticalAlignment::Subscript);
    if (!IsOn(element, u"supHide")) ReadScript(FindChild(&element, u"sup"), RunVerticalAlignment::Superscript);
    const bool has_limits = start < texts_.size();
    Insert(start, GetProperty(element, u"chr", u"∫"));
    start = texts_.size();
    ReadRow(FindChild(&element, u"e"));
    if (has_limits) SetApart(start);
}

void CFormulaReader::ReadFunction(const XML::Node& element)
{
    ReadRow(FindChild(&element, u"fName"));
    const std::size_t start = texts_.size();
    ReadPart(FindChild(&element, u"e"), Binding::Product);
    if (start < texts_.size() && !IsOpening(start)) SetApart(start);
}

void CFormulaReader::ReadAccent(const XML::Node& element)
{
    const std::size_t start = texts_.size();
    ReadPart(FindChild(&element, u"e"), Binding::Single);
    const bool is_line = element.GetLocalName() == u"bar";
    const std::u16string_view line = GetProperty(element, u"pos", u"bot") == u"top" ? u"\u0305" : u"\u0332";
    std::u16string accent(is_line ? line : GetProperty(element, u"chr", u"\u0302"));
    std::ranges::transform(accent, accent.begin(), &GetAccent);
    // Not over its index.
    for (std::size_t place = texts_.size(); place > start; --place) {
        if (texts_[place - 1].height != height_) continue;
        texts_[place - 1].text += accent;
        return;
    }
}

/// A brace below or above a part of the formula, or an arrow with a text.
void CFormulaReader::ReadGroup(const XML::Node& element)
{
    const std::u16string_view sign = GetProperty(element, u"chr", u"⏟");
    const bool is_above = GetProperty(element, u"pos", u"bot") == u"top";
    const bool is_sign_on_line = is_above != (GetProperty(element, u"vertJc", u"top") == u"bot");
    const XML::Node* part = FindChild(&element, u"e");
    using enum RunVerticalAlignment;
    if (is_sign_on_line) {
        Add(sign);
        return ReadScript(part, is_above ? Subscript : Superscript);
    }
    ReadPart(part, Binding::Single);
    const RunVerticalAlignment height = std::exchange(height_, is_above ? Superscript : Subscript);
    Add(sign);
    height_ = height;
}

void CFormulaReader::ReadScripts(const XML::Node& element)
{
    const bool has_limit_above = element.GetLocalName() == u"limUpp";
    for (const XML::Node& part : CElements(&element)) {
        const std::u16string_view name = part.GetLocalName();
        // The power of "a+b" is that of b, as it looks in the file. That of a fraction is its own.
        if (name == u"e") ReadPart(&part, FindChild(&part, u"f") ? Binding::Single : Binding::Sum);
        if (name == u"sub" || (name == u"lim" && !has_limit_above)) ReadScript(&part, RunVerticalAlignment::Subscript);
        if (name == u"sup" || (name == u"lim" && has_limit_above)) ReadScript(&part, RunVerticalAlignment::Superscript);
    }
}

/// Their text says with "&" where they stand below each other, and with "#" where their number begins.
void CFormulaReader::ReadEquations(const XML::Node& element)
{
    const std::size_t start = texts_.size();
    ReadList(element, u"; ");
    const bool has_number = IsOn(element, u"maxDist");
    for (SFormulaText& part : std::span(texts_).subspan(start)) {
        std::erase(part.text, u'&');
        if (has_number) std::ranges::replace(part.text, u'#', u' ');
    }
    std::erase_if(texts_, [](const SFormulaText& part) { return part.text.empty(); });
}

void CFormulaReader::ReadList(const XML::Node& element, std::u16string_view separator)
{
    const std::size_t first = texts_.size();
    for (const XML::Node& part : CElements(&element)) {
        const std::size_t start = texts_.size();
        ReadElement(part);
        if (start > first && start < texts_.size()) Insert(start, separator);
    }
}

void CFormulaReader::ReadPart(const XML::Node* part, Binding least)
{
    const std::size_t start = texts_.size();
    ReadRow(part);
    if (GetBinding(start) < least) Enclose(start);
}

void CFormulaReader::Enclose(std::size_t start)
{
    Insert(start, u"(");
    Add(u")");
}

/// Text has two heights beside that of the line. What is raised once more is told by a sign: "x^2".
void CFormulaReader::ReadScript(const XML::Node* part, RunVerticalAlignment height)
{
    if (height_ == RunVerticalAlignment::Baseline) {
        height_ = height;
        ReadRow(part);
        height_ = RunVerticalAlignment::Baseline;
        return;
    }
    const std::size_t start = texts_.size();
    ReadPart(part, Binding::Single);
    if (start < texts_.size()) Insert(start, height == RunVerticalAlignment::Superscript ? u"^" : u"_");
}

Binding CFormulaReader::GetBinding(std::size_t start) const
{
    std::ptrdiff_t depth = 0;
    std::size_t factors = 0, letters = 0;
    SignKind previous = SignKind::Operator;
    for (std::size_t index = start; index < texts_.size(); ++index) {
        // An index or a power ends its letter or number.
        if (texts_[index].height != height_) previous = SignKind::Operator;
        if (texts_[index].height != height_) continue;
        for (const char16_t sign : texts_[index].text) {
            const SignKind kind = GetSignKind(sign);
            if (kind == SignKind::Mark) continue;
            const bool is_in_brackets = depth > 0 || kind == SignKind::Closing;
            depth += (kind == SignKind::Opening) - (kind == SignKind::Closing);
            if (!is_in_brackets && kind == SignKind::Operator) return Binding::Sum;
            if (!is_in_brackets && kind == SignKind::Letter) ++letters;
            if (!is_in_brackets && kind != previous) ++factors;
            previous = is_in_brackets ? SignKind::Closing : kind;
        }
    }
    return factors > 1 ? Binding::Product : letters > 1 ? Binding::Word : Binding::Single;
}

void CFormulaReader::SetApart(std::size_t start)
{
    if (start == 0 || start == texts_.size()) return;
    const SignKind last = GetSignKind(texts_[start - 1].text.back()), next = GetSignKind(texts_[start].text.front());
    const bool ends_before = last == SignKind::Operator || last == SignKind::Opening;
    if (!ends_before && next != SignKind::Operator && next != SignKind::Closing) Insert(start, u" ");
}

void CFormulaReader::Insert(std::size_t place, std::u16string_view text)
{
    if (text.empty()) return;
    const XML::Node* run = texts_.empty() ? nullptr : texts_[std::min(place, texts_.size() - 1)].run;
    texts_.insert(texts_.begin() + std::ptrdiff_t(place), {std::u16string(text), run, height_});
}

} // namespace

std::vector<SFormulaText> ReadFormula(const XML::Node& element)
{
    CFormulaReader reader;
    reader.ReadRow(&element);
    return reader.TakeTexts();
}

} // namespace QV::OOXML::Word
