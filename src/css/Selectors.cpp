/*
 * Turns the tokens in front of a rule's block into selectors and says under which key each is
 * filed. `ParseSelectors` splits at commas and gives every part to a `CSelectorParser` of its own,
 * which reads compound by compound from left to right and turns their order round at the end.
 * There are two ways to fail: an answer of false means malformed and costs the whole rule, while
 * `is_usable` set to false only takes this one selector out. That is why unsupported parts are
 * still read to their end.
 */
#include "css/Selectors.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"

#include <algorithm>

namespace QV::CSS {

namespace {

// Packed into one number, so that comparing numbers compares ids first, then classes, then tags.
// "p.note:first-child" has 1 + 0x100 + 0x100 = 0x201. Up to 255 of one rank stay below the next.
constexpr std::uint32_t IdRank = 0x10000, ClassRank = 0x100, TagRank = 1;

/// Reads one selector. Operations answer false for what no selector may hold.
class CSelectorParser {
public:
    explicit CSelectorParser(std::span<const SToken> tokens) : tokens_(tokens) {}
    bool Parse();

    SSelector selector;

private:
    // Behind the last token it answers an end token, so callers can ask for kinds and marks
    // without checking the range.
    const SToken& Peek() const
    {
        static const SToken End;
        return position_ < tokens_.size() ? tokens_[position_] : End;
    }
    bool TakeMark(char mark)
    {
        if (!Peek().IsMark(mark)) return false;
        ++position_;
        return true;
    }
    bool SkipBlanks()
    {
        const std::size_t start = position_;
        while (Peek().kind == TokenKind::Blank) ++position_;
        return position_ > start;
    }
    bool SkipBehind(char bracket);
    void AddCondition(SCondition condition, std::uint32_t rank);
    bool ReadCompound();
    bool ReadTag();
    bool ReadCondition();
    bool ReadClass();
    bool ReadAttribute();
    bool ReadPseudo();
    void AddPseudoClass(std::string_view name);
    bool ReadPseudoFunction(std::string_view name);

    std::span<const SToken> tokens_;
    std::size_t position_ = 0;
};

// A compound's `is_child` is set from the mark to its left. For "div > p" it belongs to "p", and
// once the order is turned round the next compound is "div", the parent.
bool CSelectorParser::Parse()
{
    SkipBlanks();
    while (true) {
        if (!ReadCompound()) return false;
        const bool has_blank = SkipBlanks();
        if (Peek().kind == TokenKind::End) break;
        // What generates content has nothing inside.
        if (selector.pseudo_element != PseudoElement::None) return false;
        bool is_child = false;
        if (TakeMark('>'))
            is_child = true;
        else if (TakeMark('+') || TakeMark('~'))
            selector.is_usable = false;
        else if (!has_blank)
            return false;
        // A selector that stops behind ">" fails in the next `ReadCompound`, which finds nothing.
        SkipBlanks();
        selector.compounds.push_back({});
        selector.compounds.back().is_child = is_child;
    }
    std::ranges::reverse(selector.compounds);
    return true;
}

bool CSelectorParser::ReadCompound()
{
    if (selector.compounds.empty()) selector.compounds.push_back({});
    const std::size_t start = position_;
    if (!ReadTag()) return false;
    while (Peek().kind != TokenKind::End && Peek().kind != TokenKind::Blank && !Peek().IsMark('>') &&
           !Peek().IsMark('+') && !Peek().IsMark('~'))
        if (!ReadCondition()) return false;
    // Refuses empty compounds, as in "> p" or between two commas.
    return position_ > start;
}

bool CSelectorParser::ReadTag()
{
    SCompound& compound = selector.compounds.back();
    const auto read_name = [&] {
        if (Peek().kind == TokenKind::Word)
            compound.tag = Ascii::ToLower(tokens_[position_++].text);
        else if (TakeMark('*'))
            compound.tag = '*';
        else
            return false;
        return true;
    };
    // The answer doesn't matter: ".note" has no name, and the tag stays empty.
    read_name();
    // What stood in front of "|" was a namespace; the name behind it replaces it in `tag`.
    if (TakeMark('|')) {
        selector.is_usable = false;
        if (!read_name()) return false;
    }
    if (!compound.tag.empty() && compound.tag != "*") selector.specificity += TagRank;
    return true;
}

void CSelectorParser::AddCondition(SCondition condition, std::uint32_t rank)
{
    selector.compounds.back().conditions.push_back(std::move(condition));
    selector.specificity += rank;
}

bool CSelectorParser::ReadCondition()
{
    // ":before:hover" means nothing.
    if (selector.pseudo_element != PseudoElement::None) return false;
    if (Peek().kind == TokenKind::Hash) {
        const std::string& id = tokens_[position_++].text;
        // A hash may begin with a digit, an id in a selector may not.
        if (Ascii::IsDigit(id.front())) return false;
        AddCondition({SCondition::Id, id, {}}, IdRank);
        return true;
    }
    if (TakeMark('.')) return ReadClass();
    if (TakeMark('[')) return ReadAttribute();
    return TakeMark(':') && ReadPseudo();
}

bool CSelectorParser::ReadClass()
{
    if (Peek().kind != TokenKind::Word) return false;
    AddCondition({SCondition::Class, tokens_[position_++].text, {}}, ClassRank);
    return true;
}

// Brackets inside of strings don't count, as a string is one token.
bool CSelectorParser::SkipBehind(char bracket)
{
    while (Peek().kind != TokenKind::End)
        if (tokens_[position_++].IsMark(bracket)) return true;
    return false;
}

bool CSelectorParser::ReadAttribute()
{
    SkipBlanks();
    if (Peek().kind != TokenKind::Word) return false;
    SCondition condition{SCondition::HasAttribute, {}, FromUtf8(Ascii::ToLower(tokens_[position_++].text))};
    SkipBlanks();
    if (TakeMark('=')) {
        SkipBlanks();
        if (Peek().kind != TokenKind::Word && Peek().kind != TokenKind::String) return false;
        condition.kind = SCondition::AttributeEquals;
        condition.value = tokens_[position_++].text;
        SkipBlanks();
    }
    // Anything but "]" here is a comparison or flag that isn't supported, such as "[href^=x]" or
    // "[type=a i]". The selector becomes unusable, but is malformed only if the "]" is missing.
    if (TakeMark(']')) {
        AddCondition(std::move(condition), ClassRank);
        return true;
    }
    selector.is_usable = false;
    return SkipBehind(']');
}

bool CSelectorParser::ReadPseudo()
{
    const bool is_element = TakeMark(':');
    const SToken& token = Peek();
    if (token.kind != TokenKind::Word && token.kind != TokenKind::Function) return false;
    ++position_;
    const std::string name = Ascii::ToLower(token.text);
    // With "::" the name is withheld, so that "::first-child" isn't taken for the pseudo-class; an
    // empty name makes the selector unusable. ":before" and "::before" mean the same.
    if (token.kind == TokenKind::Function) return ReadPseudoFunction(is_element ? std::string_view() : name);
    if (name == "before" || name == "after") {
        selector.pseudo_element = name == "before" ? PseudoElement::Before : PseudoElement::After;
        selector.specificity += TagRank;
    } else {
        AddPseudoClass(is_element ? std::string_view() : name);
    }
    return true;
}

void CSelectorParser::AddPseudoClass(std::string_view name)
{
    if (name == "first-child")
        AddCondition({SCondition::ChildNumber, {}, {}, 1}, ClassRank);
    else if (name == "last-child")
        AddCondition({SCondition::LastChildNumber, {}, {}, 1}, ClassRank);
    else if (name == "link")
        AddCondition({SCondition::Link, {}, {}}, ClassRank);
    else if (name == "root")
        AddCondition({SCondition::Root, {}, {}}, ClassRank);
    else
        selector.is_usable = false;
}

bool CSelectorParser::ReadPseudoFunction(std::string_view name)
{
    SkipBlanks();
    const SToken& argument = Peek();
    std::optional<std::uint32_t> number;
    // Digits only: a sign or a fraction makes the argument unsupported.
    if (argument.kind == TokenKind::Number && std::ranges::all_of(argument.text, Ascii::IsDigit<char>))
        number = ParseNumber<std::uint32_t>(argument.text);
    else if (argument.kind == TokenKind::Word && Ascii::ToLower(argument.text) == "odd")
        number = SCondition::Odd;
    else if (argument.kind == TokenKind::Word && Ascii::ToLower(argument.text) == "even")
        number = SCondition::Even;
    if (number) ++position_;
    SkipBlanks();
    const bool is_last = name == "nth-last-child";
    if (number && (is_last || name == "nth-child") && TakeMark(')')) {
        AddCondition({is_last ? SCondition::LastChildNumber : SCondition::ChildNumber, {}, {}, *number}, ClassRank);
        return true;
    }
    selector.is_usable = false;
    // The function's token has already opened one bracket. In ":not(:is(a))" the depth goes from 1
    // to 2 and back to 0, and reading stops behind the last ")".
    std::uint32_t depth = 1;
    while (depth > 0 && Peek().kind != TokenKind::End) {
        const SToken& token = tokens_[position_++];
        if (token.kind == TokenKind::Function || token.IsMark('(')) ++depth;
        if (token.IsMark(')')) --depth;
    }
    return depth == 0;
}

} // namespace

static SSelectorKey GetConditionKey(const SCondition& condition)
{
    if (condition.kind == SCondition::Class) return {SSelectorKey::Class, condition.value};
    if (condition.kind == SCondition::Id) return {SSelectorKey::Id, condition.value};
    return {};
}

// The key points into the selector's own strings and is valid only as long as they are. "p.note"
// is filed under the class "note", "p:first-child" under the tag "p".
SSelectorKey SSelector::GetKey() const
{
    const SCompound& subject = compounds.front();
    if (subject.tag == "*") return {};
    if (!subject.tag.empty()) {
        // Sheets have hundreds of rules for paragraphs of one class each: only those of the class are worth a look.
        for (const SCondition& condition : subject.conditions)
            if (const SSelectorKey key = GetConditionKey(condition); key.kind != SSelectorKey::None) return key;
        return {SSelectorKey::Tag, subject.tag};
    }
    if (subject.conditions.empty()) return {};
    // Without a tag only the first condition decides: ".note:first-child" gets a key,
    // ":first-child.note" gets none.
    const SCondition& first = subject.conditions.front();
    return first.kind == SCondition::Root ? SSelectorKey{SSelectorKey::Tag, RootKey} : GetConditionKey(first);
}

std::optional<std::vector<SSelector>> ParseSelectors(std::span<const SToken> tokens, std::string_view source)
{
    std::vector<SSelector> selectors;
    std::uint32_t depth = 0;
    // Runs once more behind the last token, to finish the selector that no comma ends.
    for (std::size_t start = 0, index = 0; index <= tokens.size(); ++index) {
        if (index < tokens.size()) {
            const SToken& token = tokens[index];
            if (token.kind == TokenKind::Function || token.IsMark('(') || token.IsMark('[')) ++depth;
            if ((token.IsMark(')') || token.IsMark(']')) && depth > 0) --depth;
            // Commas in brackets belong to the selector: ":is(a, b), p" gives two, and the second
            // stays usable.
            if (depth > 0 || !token.IsMark(',')) continue;
        }
        CSelectorParser parser(tokens.subspan(start, index - start));
        if (!parser.Parse()) return std::nullopt;
        // `Parse` has refused an empty part, so `tokens[start]` exists. For "h1, p {" the texts
        // are "h1" and " p ", with their blanks.
        const std::size_t from = tokens[start].start, to = index < tokens.size() ? tokens[index].start : source.size();
        parser.selector.text = source.substr(from, to - from);
        selectors.push_back(std::move(parser.selector));
        start = index + 1;
    }
    return selectors;
}

} // namespace QV::CSS
