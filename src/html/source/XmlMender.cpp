/*
 * Rewrites a text into well-formed XML in one pass from front to back. The constructor calls
 * PassNext until the root has closed or the source ends; each step copies the text before the next
 * "<" and then passes a mark, an end tag or a start tag. `rest_` is the unread part of the source,
 * `text_` the result, and `open_` the stack of elements whose end tag is still to be written.
 * Start tags are pushed there, and CloseTo is the one place that pops them. Names in `open_` are
 * views of the source, so the source has to live until the constructor returns.
 */
#include "html/source/XmlMender.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "html/Limits.h"
#include "platform/xml/XmlDocument.h"

#include <algorithm>
#include <charconv>
#include <set>
#include <unordered_map>
#include <utility>

namespace QV::XHTML {

namespace {

/// The length of "&amp;", "&#65;" and the like at the start of a text; 0 for an "&" that stands for itself.
std::size_t GetReferenceLength(std::string_view text)
{
    // The ";" is looked for in the first 40 bytes only. Without that bound each "&" of a text
    // without ";" would cost a search to its end.
    constexpr std::size_t longest = 40;
    const std::size_t end = text.substr(0, longest).find(';');
    // This also turns away a lone "&" and "&;", so that `text[1]` exists below.
    if (end == text.npos || end < 2) return 0;
    // In "&#65;" the ";" is at 4 and the name is "65"; the result is then 5. "&#;" has an empty
    // name and gives 0.
    const std::string_view name = text.substr(text[1] == '#' ? 2 : 1, end - (text[1] == '#' ? 2 : 1));
    const auto is_part = [](char unit) {
        return Ascii::IsLetter(unit) || Ascii::IsDigit(unit) || unit == '.' || unit == '-' || unit == '_';
    };
    const bool is_name = !name.empty() && std::ranges::all_of(name, is_part);
    return is_name && (text[1] == '#' || Ascii::IsLetter(text[1])) ? end + 1 : 0;
}

/// No reference may mean a character that XML doesn't have.
bool MeansCharacter(std::string_view reference)
{
    // Names pass whatever they stand for. A reference has to have passed GetReferenceLength, which
    // makes sure that something follows the "#".
    if (reference[1] != '#') return true;
    const bool is_hexadecimal = reference[2] == 'x';
    // `last` is the ";": of "&#x41;" only "41" is read.
    const char *first = reference.data() + (is_hexadecimal ? 3 : 2), *last = reference.data() + reference.size() - 1;
    std::uint32_t character = 0;
    const auto [end, error] = std::from_chars(first, last, character, is_hexadecimal ? 16 : 10);
    const bool is_control = character < ' ' && character != '\t' && character != '\n' && character != '\r';
    const bool is_none = (character >= 0xD800 && character < 0xE000) || character == 0xFFFE || character == 0xFFFF;
    // Digits have to reach up to the ";": "&#12ab;" stops at "a" and means nothing. A number too
    // large for 32 bits comes back as an error.
    return error == std::errc() && end == last && !is_control && !is_none && character < 0x110000;
}

/// What no text may hold, however it is written.
bool IsLost(char unit)
{
    // Where `char` is signed, the bytes of letters beyond ASCII are negative. Without the cast
    // they would count as control characters and be lost.
    return std::uint8_t(unit) < ' ' && unit != '\t' && unit != '\n' && unit != '\r';
}

std::string_view GetName(std::string_view text)
{
    return text.substr(0, text.find_first_of(" \t\r\n/<>=\"'&"));
}

/// Others are signs of the text, as in "a < b" and "<3".
bool BeginsTag(std::string_view text)
{
    // Reads `text[1]`, so the text needs two bytes at least; PassNext sees to that.
    return XML::IsName(FromUtf8(GetName(text.substr(text[1] == '/' ? 2 : 1))));
}

using Level = CXmlMender::Level;

// The name is compared as it is written, prefix and case included. What isn't in the table, such
// as emphasis, is `Any` and never makes EndBefore close something.
Level GetLevel(std::string_view name)
{
    static const std::unordered_map<std::string_view, Level> levels{
        {"description", Level::Part}, {"body", Level::Part},     {"binary", Level::Part},
        {"section", Level::Section},  {"title", Level::Block},   {"epigraph", Level::Block},
        {"annotation", Level::Block}, {"poem", Level::Block},    {"table", Level::Block},
        {"stanza", Level::Row},       {"tr", Level::Row},        {"p", Level::Line},
        {"v", Level::Line},           {"subtitle", Level::Line}, {"text-author", Level::Line},
        {"td", Level::Line},          {"th", Level::Line},
    };
    const auto found = levels.find(name);
    return found == levels.end() ? Level::Any : found->second;
}

/// They have no content, and many programs write them as HTML does.
bool IsAlwaysEmpty(std::string_view name)
{
    return name == "image" || name == "empty-line" || name == "br" || name == "hr" || name == "img";
}

// A section may stand in a section and a title in a poem. A paragraph or a row that meets its like
// has lost its end tag instead.
bool MayHoldItsLike(Level level)
{
    return level == Level::Section || level == Level::Block;
}

} // namespace

// A byte-order mark of the source itself isn't doubled: it stands before the root, where AddText
// drops text. The loop ends as the root closes, so whatever follows it is left out.
CXmlMender::CXmlMender(std::string_view source) : rest_(source), text_("\xEF\xBB\xBF")
{
    text_.reserve(source.size() + source.size() / 16);
    while (!rest_.empty() && !(has_root_ && open_.empty())) PassNext();
    // Elements are still open here when the source ends too early.
    CloseTo(0);
}

// Each way through has to take at least one byte from `rest_`, or the constructor would loop
// forever.
void CXmlMender::PassNext()
{
    const std::size_t length = std::min(rest_.find('<'), rest_.size());
    AddText(rest_.substr(0, length));
    rest_.remove_prefix(length);
    // A single "<" at the very end can't begin anything and is written as a sign. This branch also
    // keeps `rest_[1]` below within the text.
    if (rest_.size() < 2) {
        AddText(std::exchange(rest_, {}));
    } else if (rest_[1] == '!' || rest_[1] == '?') {
        PassMark();
    } else if (!BeginsTag(rest_)) {
        AddText("<");
        rest_.remove_prefix(1);
    } else if (rest_[1] == '/') {
        PassEndTag();
    } else {
        PassStartTag();
    }
}

/// Nothing but marks and tags may stand outside of the root.
void CXmlMender::AddText(std::string_view text)
{
    if (!open_.empty()) AddSigns(text);
}

// Serves both text and attribute values. "AT&T &amp; &#0;" becomes "AT&amp;T &amp; ": the first
// "&" is replaced, the reference is kept, and the one to character 0 is dropped.
void CXmlMender::AddSigns(std::string_view text)
{
    while (!text.empty()) {
        std::size_t length = std::min(text.find_first_of("&<"), text.size());
        std::ranges::remove_copy_if(text.substr(0, length), std::back_inserter(text_), IsLost);
        text.remove_prefix(length);
        if (text.empty()) break;
        // A "<" has no reference and gets 0, the same as an "&" that stands for itself.
        length = text.front() == '&' ? GetReferenceLength(text) : 0;
        if (!length)
            text_ += text.front() == '&' ? "&amp;" : "&lt;";
        else if (MeansCharacter(text.substr(0, length)))
            text_ += text.substr(0, length);
        // Without a reference it is the sign alone that has been dealt with, hence one byte.
        text.remove_prefix(std::max<std::size_t>(length, 1));
    }
}

/// Comments and instructions say nothing to readers. Of marks that break off, what follows is text.
void CXmlMender::PassMark()
{
    struct Mark {
        std::string_view begin, end;
    };
    // "<!" has to be last, since it also begins the first two. One of them always matches, for
    // PassNext comes here only with "<!" or "<?". The place in this list is also the place in
    // `breaks_off_`.
    static constexpr Mark marks[] = {{"<![CDATA[", "]]>"}, {"<!--", "-->"}, {"<?", "?>"}, {"<!", ">"}};
    const auto mark = std::ranges::find_if(marks, [&](const Mark& each) { return rest_.starts_with(each.begin); });
    // Thousands of them may break off: one search to the end of the text is enough.
    bool& breaks_off = breaks_off_[std::size_t(mark - marks)];
    // The search starts behind the opening signs, so that "<!-->" isn't ended by its own dashes.
    // Once an end is missing it stays missing, because `rest_` only gets shorter.
    std::size_t end = breaks_off ? rest_.npos : rest_.find(mark->end, mark->begin.size());
    breaks_off = end == rest_.npos;
    // A document type may declare names, in brackets. There is one at most.
    const bool is_type = rest_.starts_with("<!DOCTYPE") && !has_root_ && !std::exchange(has_type_, true);
    // In `<!DOCTYPE a [<!ENTITY b "c">]>` the first ">" belongs to the entity. The right one comes
    // after the "]", which has to be within Limits::Prolog; otherwise the mark counts as broken
    // off.
    if (is_type && rest_.substr(0, end).find('[') != rest_.npos)
        end = rest_.find('>', rest_.substr(0, Limits::Prolog).find(']'));
    const bool is_whole = end != rest_.npos;
    const std::string_view part = rest_.substr(0, is_whole ? end + mark->end.size() : mark->begin.size());
    // Only the document type and CDATA inside an element are kept, and the XML declaration goes
    // with the other instructions. CDATA doesn't pass AddSigns, because "&" and "<" stand for
    // themselves in it.
    if (is_whole && (is_type || (mark == marks && !open_.empty())))
        std::ranges::remove_copy_if(part, std::back_inserter(text_), IsLost);
    rest_.remove_prefix(part.size());
}

// Tags

void CXmlMender::SkipBlanks()
{
    rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\r\n"), rest_.size()));
}

// May be empty, and then nothing is taken. Callers that loop have to move on by themselves.
std::string_view CXmlMender::TakeName()
{
    const std::string_view name = GetName(rest_);
    rest_.remove_prefix(name.size());
    return name;
}

void CXmlMender::PassStartTag()
{
    rest_.remove_prefix(1);
    const std::string_view name = TakeName();
    const Level level = GetLevel(name);
    // End tags that are due have to be written before `start` is noted. Taking the new tag back at
    // the limit would remove them, too, if they came later.
    EndBefore(level);
    const std::size_t start = text_.size();
    (text_ += '<') += name;
    // PassAttributes has to stand first: it takes the attributes out of `rest_`, which is needed
    // for "br" as well. Such elements aren't pushed, so a later "</br>" finds nothing to end and
    // is dropped.
    const bool is_empty = PassAttributes() || IsAlwaysEmpty(name);
    text_ += is_empty ? "/>" : ">";
    has_root_ = true;
    // Its content goes on in the element around.
    if (open_.size() == Limits::OpenElements)
        text_.resize(start);
    else if (!is_empty)
        open_.push_back({name, level});
}

// Goes on to the end of the tag and writes only attributes that have a name and a value. One
// without "=" is left out.
bool CXmlMender::PassAttributes()
{
    // XML allows each name once in a tag; the first one stays.
    std::set<std::string_view> names;
    while (true) {
        SkipBlanks();
        // The tag has lost its ">". The "<" is left for PassNext, which begins the next tag with
        // it.
        if (rest_.empty() || rest_.front() == '<') return false;
        const bool is_empty = rest_.starts_with("/>");
        if (is_empty || rest_.front() == '>') {
            rest_.remove_prefix(is_empty ? 2 : 1);
            return is_empty;
        }
        const std::string_view name = TakeName();
        SkipBlanks();
        if (rest_.starts_with('=')) {
            rest_.remove_prefix(1);
            SkipBlanks();
            const std::string_view value = TakeValue();
            // The value has been taken by now, so a refused attribute leaves nothing behind that
            // could be read as another one.
            if (!XML::IsName(FromUtf8(name)) || !names.insert(name).second) continue;
            // A value can't hold both kinds of quotes, since TakeValue ends it at the kind that it
            // began with, or at either if it had none.
            const char quote = value.find('"') == value.npos ? '"' : '\'';
            ((text_ += ' ') += name) += '=';
            text_ += quote;
            AddSigns(value);
            text_ += quote;
        } else if (name.empty() && !rest_.empty() && rest_.front() != '<' && rest_.front() != '>') {
            // A stray "/" or quote is taken by nothing else; without this step the loop would stay
            // at it.
            rest_.remove_prefix(1);
        }
    }
}

std::string_view CXmlMender::TakeValue()
{
    const bool is_quoted = rest_.starts_with('"') || rest_.starts_with('\'');
    std::size_t end = is_quoted ? rest_.find(rest_.front(), 1) : rest_.find_first_of(" \t\r\n<>\"'");
    // A tag in between tells that the second quote is missing.
    const std::size_t tag_end = rest_.substr(0, end).find('>');
    // In `"x>text<b c="d">` the next quote belongs to another tag. There is a ">" and then a "<"
    // before it, so the value ends at the ">" and is "x". A ">" alone, as in "a>b", is part of the
    // value.
    const bool breaks_off = is_quoted && rest_.substr(0, end).find('<', tag_end) != rest_.npos;
    if (breaks_off) end = tag_end;
    // `is_quoted` counts as 1 here and skips the opening quote.
    const std::string_view value = rest_.substr(0, end).substr(is_quoted);
    rest_.remove_prefix(std::min(end, rest_.size()));
    // After a value that breaks off, `rest_` begins with the ">" that PassAttributes still needs.
    if (is_quoted && !breaks_off && !rest_.empty()) rest_.remove_prefix(1);
    return value;
}

void CXmlMender::PassEndTag()
{
    rest_.remove_prefix(2);
    const std::string_view name = TakeName();
    const std::size_t end = rest_.find_first_of("<>");
    // A ">" is taken with the tag, but a "<" begins the next one and stays.
    rest_.remove_prefix(end == rest_.npos ? rest_.size() : end + (rest_[end] == '>'));
    const auto found = std::ranges::find(open_.rbegin(), open_.rend(), name, &Element::name);
    // Counts back from the innermost element. With body, p and emphasis open, "</p>" gives depth
    // 1: emphasis and p are closed and body stays. An end tag without a partner is dropped.
    if (found != open_.rend()) CloseTo(std::size_t(open_.rend() - found) - 1);
}

void CXmlMender::EndBefore(Level level)
{
    if (level == Level::Any) return;
    std::size_t depth = open_.size();
    // Goes from the innermost element outwards and stops before the root, which no start tag may
    // close. With body, section, p and emphasis open below the root, a new p skips emphasis, moves
    // `depth` to the old p and stops at section. CloseTo then ends emphasis and p.
    for (std::size_t outer = depth; outer > 1; --outer) {
        const Level around = open_[outer - 1].level;
        // Emphasis may hold paragraphs.
        if (around == Level::Any) continue;
        if (around < level || (around == level && MayHoldItsLike(level))) break;
        depth = outer - 1;
    }
    CloseTo(depth);
}

// Writes the innermost end tag first. Nothing happens when no more than `depth` elements are open.
void CXmlMender::CloseTo(std::size_t depth)
{
    for (; open_.size() > depth; open_.pop_back()) ((text_ += "</") += open_.back().name) += '>';
}

} // namespace QV::XHTML
