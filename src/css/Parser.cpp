/*
 * Turns the text of a style sheet or a "style" attribute into rules, imports and declarations.
 * `CParser` looks one token ahead: `token_` is the next one that nobody has used, and each reader
 * leaves it behind what it has read. `ReadUpTo` gathers tokens in `tokens_` up to a mark, and the
 * readers then interpret them. Each call of it replaces `tokens_`, so they must be used up before
 * anything else is read. Malformed pieces are dropped one by one, while reading goes on behind
 * them.
 */
#include "css/Parser.h"

#include "base/Ascii.h"
#include "css/ValueReader.h"

#include <algorithm>

namespace QV::CSS {

namespace {

/// The bracket that closes what a token opens; 0 when it opens nothing.
char GetClosingBracket(const SToken& token)
{
    if (token.kind == TokenKind::Function || token.IsMark('(')) return ')';
    if (token.IsMark('[')) return ']';
    return token.IsMark('{') ? '}' : '\0';
}

class CParser {
public:
    explicit CParser(std::string_view text, const CUri& folder = {}) : text_(text), folder_(folder), tokenizer_(text)
    {
        // The readers expect `token_` to be filled from the start.
        Step();
    }

    SSheet ReadSheet();
    /// Up to the "}" of the block, or to the end of the text.
    std::vector<SDeclaration> ReadDeclarations(bool in_block);

private:
    bool IsAtEnd() const { return token_.kind == TokenKind::End; }
    void Step() { token_ = tokenizer_.Next(); }
    /// Reads on to one of these marks, which stays, past everything in brackets. False at the end.
    bool ReadUpTo(std::string_view marks);
    void SkipBlock();
    void ReadAtRule(SSheet& sheet);
    void ReadImport(SSheet& sheet);
    void ReadRule(SSheet& sheet);

    std::string_view text_;
    CUri folder_;
    CTokenizer tokenizer_;
    SToken token_;
    /// What `ReadUpTo` has read.
    std::vector<SToken> tokens_;
};

// `open` is a stack of the closing brackets still awaited, and marks count only while it is empty.
// In "url(a;b);" with ";" wanted, the first ";" is kept as a token and the second one ends the
// reading. A closing bracket that doesn't fit the innermost open one is stored like any other
// token.
bool CParser::ReadUpTo(std::string_view marks)
{
    tokens_.clear();
    std::string open;
    for (; !IsAtEnd(); Step()) {
        if (open.empty() && token_.kind == TokenKind::Mark && marks.find(token_.mark) != std::string_view::npos)
            return true;
        if (!open.empty() && token_.IsMark(open.back()))
            open.pop_back();
        else if (const char closing = GetClosingBracket(token_))
            open += closing;
        // Moves the token out, so its kind and mark must have been looked at before; `Step` then
        // fills it anew.
        tokens_.push_back(std::move(token_));
    }
    return false;
}

// Expects `token_` at the "{" and leaves it behind the matching "}". Blocks inside are passed as a
// whole.
void CParser::SkipBlock()
{
    Step();
    ReadUpTo("}");
    Step();
}

SSheet CParser::ReadSheet()
{
    SSheet sheet;
    while (!IsAtEnd()) {
        if (token_.kind == TokenKind::Blank || token_.kind == TokenKind::CommentMark)
            Step();
        else if (token_.kind == TokenKind::AtWord)
            ReadAtRule(sheet);
        else
            ReadRule(sheet);
    }
    return sheet;
}

void CParser::ReadAtRule(SSheet& sheet)
{
    // Copied, since the next `Step` replaces the token.
    const std::string name = Ascii::ToLower(token_.text);
    Step();
    if (!ReadUpTo(";{")) return;
    if (token_.IsMark(';')) {
        // Behind rules they mean nothing.
        if (name == "import" && sheet.rules.empty()) ReadImport(sheet);
        Step();
    } else if (name == "font-face") {
        Step();
        // The empty list of selectors marks it as a font. It counts as a rule, so imports behind
        // it are ignored.
        sheet.rules.push_back({{}, ReadDeclarations(true)});
    } else {
        SkipBlock();
    }
}

// `token_` still stands at the ";" here, which is where the text of the media ends.
void CParser::ReadImport(SSheet& sheet)
{
    const auto is_blank = [](const SToken& token) { return token.kind == TokenKind::Blank; };
    const auto address = std::ranges::find_if_not(tokens_, is_blank);
    if (address == tokens_.end() || (address->kind != TokenKind::String && address->kind != TokenKind::Url)) return;
    auto media = std::find_if_not(address + 1, tokens_.end(), is_blank);
    // Where it ranks among the page's sheets.
    if (media != tokens_.end() && media->text == "layer") {
        const bool is_named = media->kind == TokenKind::Function;
        media = is_named ? std::find_if(media, tokens_.end(), [](auto& token) { return token.IsMark(')'); }) : media;
        if (media != tokens_.end()) ++media;
    }
    // For `@import "a.css" print;` this is "print". Without media the text is empty.
    const std::size_t start = media == tokens_.end() ? token_.start : media->start;
    if (IsForPages(text_.substr(start, token_.start - start))) sheet.imports.push_back(address->text);
}

void CParser::ReadRule(SSheet& sheet)
{
    if (!ReadUpTo("{")) return;
    // The source is cut at the "{" but not at its front, because the tokens' `start` counts from
    // the beginning of the whole text.
    std::optional<std::vector<SSelector>> selectors = ParseSelectors(tokens_, text_.substr(0, token_.start));
    // `token_` is still at the "{", as `SkipBlock` needs it.
    if (!selectors) return SkipBlock();
    Step();
    std::vector<SDeclaration> declarations = ReadDeclarations(true);
    sheet.rules.push_back({std::move(*selectors), std::move(declarations)});
}

// In a block, `token_` must already be behind the "{". Outside of one, "}" ends nothing and
// becomes part of the declaration it stands in.
std::vector<SDeclaration> CParser::ReadDeclarations(bool in_block)
{
    std::vector<SDeclaration> declarations;
    while (!IsAtEnd()) {
        if (token_.kind == TokenKind::Blank) {
            Step();
            continue;
        }
        if (token_.kind == TokenKind::AtWord) {
            // A block of its own ends it, without a semicolon.
            if (ReadUpTo(in_block ? ";{}" : ";{") && token_.IsMark('{')) {
                SkipBlock();
                continue;
            }
        } else {
            ReadUpTo(in_block ? ";}" : ";");
            if (std::optional<SDeclaration> declaration = MakeDeclaration(tokens_, folder_))
                declarations.push_back(std::move(*declaration));
        }
        // Asked before `Step`, which takes the ";" or "}" away; `ReadSheet` thus goes on behind
        // the block.
        const bool is_end = token_.IsMark('}');
        Step();
        if (is_end) break;
    }
    return declarations;
}

} // namespace

SSheet ParseSheet(std::string_view text, const CUri& folder)
{
    return CParser(text, folder).ReadSheet();
}

std::vector<SDeclaration> ParseDeclarations(std::string_view text)
{
    return CParser(text).ReadDeclarations(false);
}

bool IsForPages(std::string_view media)
{
    // No media means all. One fitting kind is enough: "only screen" counts, "screen and
    // (min-width: 600px)" doesn't, but with ", print" behind it the list does.
    const std::vector<std::string_view> kinds = SplitAtCommas(media);
    return kinds.empty() || std::ranges::any_of(kinds, [](std::string_view kind) {
               std::string name = Ascii::ToLower(std::string(kind));
               // Keeps sheets from programs of the last century.
               if (name.starts_with("only ")) name.erase(0, 5);
               return name == "all" || name == "screen" || name == "print";
           });
}

} // namespace QV::CSS
