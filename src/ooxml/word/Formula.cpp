/*
 * Flattens the tree of a formula into one line of text pieces, each with its height and the run
 * whose looks it takes. `ReadRow` goes through the children and `ReadElement` picks a reader for
 * each, which calls them again for its parts. The readers share `texts_`, `height_` and `end_`:
 * they note where their output starts, append to it, and then look back from there to add
 * brackets, signs or blanks. As nested rows overwrite `end_`, a reader that has its own end must
 * set it after its parts.
 */
#include "ooxml/word/Formula.h"

#include "ooxml/word/ContentReader.h"
#include "ooxml/word/FormulaSigns.h"

#include <algorithm>
#include <span>

namespace QV::OOXML::Word {

namespace {

/// How much keeps a part together beside other signs, from the least: "a+b", "2a", "ab", "a".
enum class Binding { Sum, Product, Word, Single };

/// Elements have their properties in a child: "f" in "fPr".
const XML::Node* FindProperty(const XML::Node& element, std::u16string_view name)
{
    return FindChild(FindChild(&element, std::u16string(element.GetLocalName()) + u"Pr"), name);
}

// `usual` stands in only for a property that is absent. One that is there without a value gives
// empty text, which `Insert` ignores: that is how a bracket can be left out on one side.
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

/// What a part ends with. On one line, what comes next would seem to belong to a fraction, a root or an argument, which
/// end loose. Behind the name of a function it does belong to that.
enum class End { Tight, Loose, FunctionName };

/// Whether it would seem to belong to what stands in front. `first`: its first letters.
bool BeginsLoose(const XML::Node& element, std::u16string_view first)
{
    // A root without a degree begins with its own sign, which is clear enough. One with a degree
    // begins with the degree, which would look like a power of what stands in front.
    const std::u16string_view name = element.GetLocalName();
    return name == u"f" || name == u"sPre" || (name == u"rad" && first != u"√") || IsFunctionName(first);
}

class CFormulaReader {
public:
    /// What stands side by side; nothing for null. `before`: what it stands behind.
    void ReadRow(const XML::Node* row, End before = End::Tight);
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

    // No piece may be empty between the steps, since `front()` and `back()` are called on them
    // unchecked.
    std::vector<SFormulaText> texts_;
    // Given to each piece as it is added. Whoever changes it must put it back.
    RunVerticalAlignment height_ = RunVerticalAlignment::Baseline;
    End end_ = End::Tight;
};

void CFormulaReader::ReadRow(const XML::Node* row, End before)
{
    const std::size_t row_start = texts_.size();
    // If the row adds nothing, this is what `end_` keeps, unless a child has changed it.
    end_ = before;
    for (const XML::Node& child : CContents(row)) {
        const std::size_t start = texts_.size();
        const End previous = end_;
        ReadElement(child);
        if (start == texts_.size()) continue;
        const bool is_first = start == row_start, begins_loose = BeginsLoose(child, texts_[start].text);
        // Without brackets "a/" before the fraction b/c would read as (a/b)/c; this makes it
        // "a/(b/c)".
        const bool is_divisor = !is_first && IsDivision(texts_[start - 1].text.back());
        if (child.GetLocalName() == u"f" && (is_divisor || previous == End::FunctionName)) Enclose(start);
        // Asked after `Enclose`, so that new brackets count as well: "sin(a/b)" gets no blank,
        // "sin x" does.
        const bool is_argument = previous == End::FunctionName && IsOpening(start);
        // After a loose end or a function name even the first child is set apart, because `before`
        // speaks of what stands in front of the row. After a tight end only a loose beginning
        // inside the row is.
        if (previous != End::Tight ? !is_argument : begins_loose && !is_first) SetApart(start);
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
    // The rows come back to `ReadElement` as "mr" and their cells are read as plain rows, so a
    // matrix of two by two becomes "1 2; 3 4".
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
        // A line feed within the text is only a blank; "\n" is kept for the breaks below.
        std::ranges::replace(text, u'\n', u' ');
        std::erase_if(text, &IsInvisible);
        if (name == u"br" || name == u"cr") text = u"\n";
        if (text.empty()) continue;
        end_ = IsFunctionName(text) ? End::FunctionName : End::Tight;
        // The piece points at the run in the tree, so the tree must outlive the result.
        texts_.push_back({text, &element, height_});
    }
}

void CFormulaReader::ReadFraction(const XML::Node& element)
{
    if (GetProperty(element, u"type", u"bar") == u"noBar") {
        ReadList(element, u"; ");
    } else {
        // Above the line a product needs no brackets, below it does: "2a/b", but "b/(2a)", which
        // would otherwise seem to multiply by a.
        ReadPart(FindChild(&element, u"num"), Binding::Product);
        Add(u"/");
        ReadPart(FindChild(&element, u"den"), Binding::Word);
    }
    end_ = End::Loose;
}

void CFormulaReader::ReadBrackets(const XML::Node& element)
{
    const std::size_t start = texts_.size();
    // The content comes first, so that the opening bracket can take the looks of the first piece.
    // Two parts give "(a|b)" where the file names no signs.
    ReadList(element, GetProperty(element, u"sepChr", u"|"));
    Insert(start, GetProperty(element, u"begChr", u"("));
    Add(GetProperty(element, u"endChr", u")"));
    end_ = End::Tight;
}

void CFormulaReader::ReadRoot(const XML::Node& element)
{
    if (!IsOn(element, u"degHide")) ReadScript(FindChild(&element, u"deg"), RunVerticalAlignment::Superscript);
    // Taken behind the degree, so that the sign lands between the degree and what is under the
    // root. A number such as "12" stays bare, "ab" becomes "√(ab)".
    const std::size_t start = texts_.size();
    ReadPart(FindChild(&element, u"e"), Binding::Single);
    Insert(start, u"√");
    end_ = End::Loose;
}

/// Integrals, products and the like, too.
void CFormulaReader::ReadSum(const XML::Node& element)
{
    const std::size_t start = texts_.size();
    if (!IsOn(element, u"subHide")) ReadScript(FindChild(&element, u"sub"), RunVerticalAlignment::Subscript);
    if (!IsOn(element, u"supHide")) ReadScript(FindChild(&element, u"sup"), RunVerticalAlignment::Superscript);
    // Must be known before the sign is inserted, which adds a piece itself. With limits the body
    // gets a blank, so that it doesn't run into the upper one.
    const bool has_limits = start < texts_.size();
    Insert(start, GetProperty(element, u"chr", u"∫"));
    ReadRow(FindChild(&element, u"e"), has_limits ? End::Loose : End::Tight);
}

void CFormulaReader::ReadFunction(const XML::Node& element)
{
    ReadRow(FindChild(&element, u"fName"));
    // Marks the argument, not the name. `SetApart` puts no blank before an operator, so a leading
    // minus gets its own below.
    const std::size_t start = texts_.size();
    ReadRow(FindChild(&element, u"e"), End::FunctionName);
    // "cos −x" subtracts nothing.
    if (start < texts_.size() && texts_[start].text.starts_with(u'−')) Insert(start, u" ");
    end_ = End::Loose;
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
        // Goes back from the end to the last piece at the height of the line: for x with an index
        // that is x, for "(a+b)" the closing bracket. If there is none, the accent is dropped.
        if (texts_[place - 1].height != height_) continue;
        texts_[place - 1].text += accent;
        break;
    }
    end_ = End::Tight;
}

/// A brace below or above a part of the formula, or an arrow with a text.
void CFormulaReader::ReadGroup(const XML::Node& element)
{
    const std::u16string_view sign = GetProperty(element, u"chr", u"⏟");
    const bool is_above = GetProperty(element, u"pos", u"bot") == u"top";
    // The sign stays on the line when `pos` and `vertJc` name the same side. With both "bot" the
    // part is raised above the sign; with "bot" and "top", the usual values, the part stays and
    // the sign goes below.
    const bool is_sign_on_line = is_above != (GetProperty(element, u"vertJc", u"top") == u"bot");
    const XML::Node* part = FindChild(&element, u"e");
    using enum RunVerticalAlignment;
    if (is_sign_on_line) {
        Add(sign);
        return ReadScript(part, is_above ? Subscript : Superscript);
    }
    ReadPart(part, Binding::Single);
    // Changed only after the part is read, which keeps the outer height. That one is restored
    // below, as the group may itself stand in an index.
    const RunVerticalAlignment height = std::exchange(height_, is_above ? Superscript : Subscript);
    Add(sign);
    height_ = height;
}

void CFormulaReader::ReadScripts(const XML::Node& element)
{
    const bool has_limit_above = element.GetLocalName() == u"limUpp";
    End end = End::Tight;
    for (const XML::Node& part : CElements(&element)) {
        const std::u16string_view name = part.GetLocalName();
        if (name == u"sub" || (name == u"lim" && !has_limit_above)) ReadScript(&part, RunVerticalAlignment::Subscript);
        if (name == u"sup" || (name == u"lim" && has_limit_above)) ReadScript(&part, RunVerticalAlignment::Superscript);
        if (name != u"e") continue;
        const std::size_t start = texts_.size();
        ReadRow(&part);
        // The power of "a+b" is that of b, as it looks in the file. That of a fraction or a root is its own.
        if (FindChild(&part, u"f") || FindChild(&part, u"rad")) Enclose(start);
        // Only the base decides how the whole ends. An index read after it overwrites `end_`, and
        // "sin" with a power must still count as the name of a function.
        end = end_;
    }
    end_ = end;
}

/// Their text says with "&" where they stand below each other, and with "#" where their number begins.
void CFormulaReader::ReadEquations(const XML::Node& element)
{
    const std::size_t start = texts_.size();
    ReadList(element, u"; ");
    const bool has_number = IsOn(element, u"maxDist");
    // Only the pieces added here are touched. Equations "x&=1" and "y&=2" become "x=1; y=2".
    for (SFormulaText& part : std::span(texts_).subspan(start)) {
        std::erase(part.text, u'&');
        if (has_number) std::ranges::replace(part.text, u'#', u' ');
    }
    const auto is_empty = [](const SFormulaText& part) { return part.text.empty(); };
    // A piece that held nothing but "&" is empty by now and must go, as later steps read its first
    // and last sign.
    texts_.erase(std::remove_if(texts_.begin() + std::ptrdiff_t(start), texts_.end(), is_empty), texts_.end());
}

void CFormulaReader::ReadList(const XML::Node& element, std::u16string_view separator)
{
    const std::size_t first = texts_.size();
    for (const XML::Node& part : CElements(&element)) {
        const std::size_t start = texts_.size();
        ReadElement(part);
        // The separator goes in front of a part once both sides have text. Empty parts thus leave
        // none behind: a, nothing, b gives "a|b" in brackets.
        if (start > first && start < texts_.size()) Insert(start, separator);
    }
}

void CFormulaReader::ReadPart(const XML::Node* part, Binding least)
{
    const std::size_t start = texts_.size();
    ReadRow(part);
    // Measured after reading, when the text is known. A part without text counts as `Single` and
    // never gets brackets.
    if (GetBinding(start) < least) Enclose(start);
}

void CFormulaReader::Enclose(std::size_t start)
{
    Insert(start, u"(");
    Add(u")");
    end_ = End::Tight;
}

/// Text has two heights beside that of the line. What is raised once more is told by a sign: "x^2".
void CFormulaReader::ReadScript(const XML::Node* part, RunVerticalAlignment height)
{
    // On the line the height itself shows how far the script reaches, so it needs no brackets.
    // Within another script only the sign tells, so anything looser than `Single` is enclosed.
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

// Measures what was added from `start` on. A lone sign is `Single` even if it is an operator.
// Otherwise an operator outside brackets decides at once, and the rest depends on the counts: "2a"
// has two factors, "ab" one factor of two letters, "12" one factor without letters.
Binding CFormulaReader::GetBinding(std::size_t start) const
{
    // Also the sign of a limit from above.
    if (start + 1 == texts_.size() && texts_[start].text.size() == 1) return Binding::Single;
    std::ptrdiff_t depth = 0;
    std::size_t factors = 0, letters = 0;
    SignKind previous = SignKind::Operator;
    for (std::size_t index = start; index < texts_.size(); ++index) {
        // An index or a power ends its letter or number.
        if (texts_[index].height != height_) previous = SignKind::Operator;
        // What stands in a script doesn't loosen the part: a sum in the power of x leaves x
        // `Single`.
        if (texts_[index].height != height_) continue;
        for (const char16_t sign : texts_[index].text) {
            const SignKind kind = GetSignKind(sign);
            if (kind == SignKind::Mark || kind == SignKind::Suffix) continue;
            // Taken before `depth` changes, so an opening bracket counts as outside and begins a
            // factor, while its closing one belongs to the inside.
            const bool is_in_brackets = depth > 0 || kind == SignKind::Closing;
            depth += (kind == SignKind::Opening) - (kind == SignKind::Closing);
            if (!is_in_brackets && kind == SignKind::Operator) return Binding::Sum;
            if (!is_in_brackets && kind == SignKind::Letter) ++letters;
            if (!is_in_brackets && kind != previous) ++factors;
            // Leaving brackets as `Closing` lets the next opening one differ from it: "(a)(b)" has
            // two factors, "(a+b)" only one.
            previous = is_in_brackets ? SignKind::Closing : kind;
        }
    }
    return factors > 1 ? Binding::Product : letters > 1 ? Binding::Word : Binding::Single;
}

void CFormulaReader::SetApart(std::size_t start)
{
    // Nothing stands in front, and `start - 1` would wrap around.
    if (start == 0) return;
    const SignKind last = GetSignKind(texts_[start - 1].text.back()), next = GetSignKind(texts_[start].text.front());
    // An operator or a bracket already parts the two: "1/2+x" needs no blank, "1/2 x" does.
    const bool ends_before = last == SignKind::Operator || last == SignKind::Opening;
    const bool goes_on = next == SignKind::Operator || next == SignKind::Closing || next == SignKind::Suffix;
    if (!ends_before && !goes_on) Insert(start, u" ");
}

void CFormulaReader::Insert(std::size_t place, std::u16string_view text)
{
    if (text.empty()) return;
    // Looks are taken from the piece that will follow, or from the last one at the end. The run is
    // null while there is no piece at all, so callers of `ReadFormula` can meet null. After the
    // insertion `place` is the new piece, and indexes behind it have moved by one.
    const XML::Node* run = texts_.empty() ? nullptr : texts_[std::min(place, texts_.size() - 1)].run;
    texts_.insert(texts_.begin() + std::ptrdiff_t(place), {std::u16string(text), run, height_});
}

} // namespace

// The element's own name isn't looked at; its children are read as one row, on the line.
std::vector<SFormulaText> ReadFormula(const XML::Node& element)
{
    CFormulaReader reader;
    reader.ReadRow(&element);
    return reader.TakeTexts();
}

} // namespace QV::OOXML::Word
