/*
 * Turns the tokens of one declaration into a name in small letters and a value text in a uniform
 * spelling. MakeDeclaration checks the name and the colon, cuts "!important" off the end and feeds
 * what is left to a CValueWriter, token by token. The writer carries the text so far, the number
 * of open parentheses and whether a blank is due. The first token it refuses drops the whole
 * declaration. Finish moves the text out, so it comes once and last.
 */
#include "css/Declarations.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/web/DataUrl.h"

#include <algorithm>

namespace QV::CSS {

namespace {

// The same eight units as in the keyword table of Keywords.cpp.
bool IsKnownUnit(std::string_view unit)
{
    const std::string small = Ascii::ToLower(std::string(unit));
    const auto units = {"em", "ex", "px", "cm", "mm", "in", "pt", "pc"};
    return std::ranges::find(units, small) != units.end();
}

std::string ReplaceAll(std::string_view text, char character, std::string_view replacement)
{
    std::string result;
    for (const char each : text) {
        if (each == character)
            result += replacement;
        else
            result += each;
    }
    return result;
}

/// The reader of values knows no escapes: the text gets the quotes that it doesn't hold. Where it holds both, a curly
/// apostrophe says the same.
std::string Quote(std::string_view text)
{
    if (text.find('"') == std::string::npos) return '"' + std::string(text) + '"';
    return '\'' + ReplaceAll(text, '\'', "\u2019") + '\'';
}

/// References to parts of the page itself stay, and so do files that stand in the address.
std::string Locate(const std::string& address, const CUri& folder)
{
    const std::u16string text = FromUtf8(address);
    if (text.empty() || text.starts_with(u'#') || folder.IsEmpty() || IsDataUrl(text)) return address;
    return ToUtf8(CUri(text, &folder).ToString());
}

// Quotes and parentheses would blur where the address ends, so such an address goes into double
// quotes. A double quote inside becomes its percent escape and can't close them early.
std::string QuoteUrl(const std::string& address)
{
    if (address.find_first_of("\"'()") == std::string::npos) return address;
    return '"' + ReplaceAll(address, '"', "%22") + '"';
}

/// Escapes may put blanks, quotes and separators into a word, as in `Arial\ Black`.
std::string WriteWord(const std::string& word)
{
    // That example arrives as one word with a blank in it and leaves as "Arial Black" in quotes;
    // bare, it would read as two words.
    return std::ranges::all_of(word, IsNameCharacter) ? word : Quote(word);
}

class CValueWriter {
public:
    explicit CValueWriter(const CUri& folder) : folder_(folder) {}
    /// False when this can't stand in a value.
    bool Add(const SToken& token);
    /// The value, if it is whole and holds anything.
    std::optional<std::string> Finish();

private:
    bool AddMark(char mark);
    void AddValue(std::string_view text);
    void OpenFunction(std::string_view text);

    // Only a reference: the folder must outlive the writer.
    const CUri& folder_;
    std::string text_;
    // Counts plain parentheses inside functions too. While it is above zero, units and marks pass
    // that are refused outside.
    std::uint32_t open_functions_ = 0;
    /// What comes next needs no blank before it.
    bool is_separated_ = true;
};

void CValueWriter::AddValue(std::string_view text)
{
    if (!is_separated_) text_ += ' ';
    text_ += text;
    is_separated_ = false;
}

// The name may be empty, for a plain parenthesis inside a function. AddValue still puts the blank
// that is due, so "f(a (b))" keeps its shape.
void CValueWriter::OpenFunction(std::string_view text)
{
    AddValue(text);
    text_ += '(';
    ++open_functions_;
    is_separated_ = true;
}

bool CValueWriter::AddMark(char mark)
{
    if (mark == '(' && open_functions_ > 0) {
        OpenFunction({});
        return true;
    }
    if (mark == ')' && open_functions_ > 0) {
        text_ += mark;
        --open_functions_;
        is_separated_ = false;
        return true;
    }
    // Parentheses that fit were dealt with above. What gets here is refused: a parenthesis outside
    // a function, and square or curly brackets anywhere.
    const bool is_bracket = std::string_view("()[]{}").find(mark) != std::string_view::npos;
    if (is_bracket || (open_functions_ == 0 && mark != ',' && mark != '/')) return false;
    text_ += mark;
    // Outside functions a blank follows the mark, inside none does: "a , b" becomes "a, b", but
    // "rgb(1 , 2 , 3)" becomes "rgb(1,2,3)".
    is_separated_ = open_functions_ > 0;
    return true;
}

bool CValueWriter::Add(const SToken& token)
{
    switch (token.kind) {
    // Blanks of the source are dropped; AddValue sets its own where one is due.
    case TokenKind::Blank: return true;
    case TokenKind::Word: AddValue(WriteWord(token.text)); return true;
    case TokenKind::String: AddValue(Quote(token.text)); return true;
    case TokenKind::Hash: AddValue('#' + token.text); return true;
    case TokenKind::Url: AddValue("url(" + QuoteUrl(Locate(token.text, folder_)) + ')'); return true;
    case TokenKind::Number:
    case TokenKind::Percentage: AddValue(token.text); return true;
    case TokenKind::Dimension:
        AddValue(token.text);
        // "12px" with a number length of 2 leaves "px" to look up. The text is already added when
        // the unit is refused, which does no harm as MakeDeclaration then gives the writer up.
        return open_functions_ > 0 || IsKnownUnit(std::string_view(token.text).substr(token.number_length));
    case TokenKind::Function: OpenFunction(token.text); return true;
    case TokenKind::Mark: return AddMark(token.mark);
    default: return false;
    }
}

std::optional<std::string> CValueWriter::Finish()
{
    // The end of the text closes what is open.
    text_.append(open_functions_, ')');
    // A declaration such as "color:" has no value and comes to nothing.
    if (text_.empty()) return std::nullopt;
    return std::move(text_);
}

std::span<const SToken> TrimBlanks(std::span<const SToken> tokens)
{
    while (!tokens.empty() && tokens.front().kind == TokenKind::Blank) tokens = tokens.subspan(1);
    while (!tokens.empty() && tokens.back().kind == TokenKind::Blank) tokens = tokens.first(tokens.size() - 1);
    return tokens;
}

// "red ! important" leaves "red" and a blank, which the writer ignores. Without the "!" the word
// is an ordinary part of the value and stays.
std::span<const SToken> TakeImportantOff(std::span<const SToken> tokens)
{
    tokens = TrimBlanks(tokens);
    if (tokens.empty() || tokens.back().kind != TokenKind::Word || Ascii::ToLower(tokens.back().text) != "important")
        return tokens;
    const std::span<const SToken> before = TrimBlanks(tokens.first(tokens.size() - 1));
    return !before.empty() && before.back().IsMark('!') ? before.first(before.size() - 1) : tokens;
}

} // namespace

std::optional<SDeclaration> MakeDeclaration(std::span<const SToken> tokens, const CUri& folder)
{
    tokens = TrimBlanks(tokens);
    if (tokens.empty() || tokens.front().kind != TokenKind::Word) return std::nullopt;
    // Refers to the caller's token, not to the span, so it stays good when the span is narrowed
    // below.
    const std::string& name = tokens.front().text;
    tokens = TrimBlanks(tokens.subspan(1));
    if (tokens.empty() || !tokens.front().IsMark(':')) return std::nullopt;
    CValueWriter writer(folder);
    for (const SToken& token : TakeImportantOff(tokens.subspan(1)))
        if (!writer.Add(token)) return std::nullopt;
    std::optional<std::string> value = writer.Finish();
    if (!value) return std::nullopt;
    return SDeclaration{Ascii::ToLower(name), std::move(*value)};
}

} // namespace QV::CSS
