/*
 * Collects what stands in one table cell, works out the width it needs, and hands it out again for
 * layout. `AddContent` stores each item and raises the needs as it comes; pictures and tables
 * whose width isn't known yet wait for `Measure`. `TakeContent` then gives the items away in the
 * same order. All three work on `filling_`, which `CloseFilling` drops, so none of them may be
 * called after it.
 */
#include "html/tables/Cell.h"

#include "base/Scripts.h"
#include "base/Unicode.h"
#include "fonts/matching/FontMetrics.h"
#include "html/source/Entity.h"
#include "html/tables/Table.h"

#include <algorithm>

namespace QV::XHTML {

namespace {

/// Lines may end around each of these letters: Chinese, Japanese and Korean.
bool IsWordByItself(char32_t character)
{
    return character >= Scripts::FirstEastAsian && character < 0xFB00;
}

// The zero width space is among them: a line may end there, though nothing is seen.
constexpr std::u16string_view Blanks = u" \t\r\n\u200B";

bool PartsWords(char16_t character)
{
    return character == u'-' || Blanks.find(character) != Blanks.npos || IsWordByItself(character);
}

ISmartPtr<Graphics::CFontMetrics> GetMetrics(const IStyle& style)
{
    if (style.GetFontObject()) return style.GetFontObject()->GetMetrics();
    const StyleWord face = MakeStyleWord(style.GetFontWeight(), style.GetFontStretch(), style.GetFontStyle() ? 2 : 0);
    return Graphics::CFontMetrics::CreateFromSystemFont({style.GetFontFamily(), face});
}

/// Of the longest word, if that is longer than `longest`. Few words are measured: the longest so far rules most out.
double MeasureWords(std::u16string_view text, const IStyle& style, double longest)
{
    const double size = style.GetFontSize();
    ISmartPtr<Graphics::CFontMetrics> metrics;
    // With size 12 and a longest width of 100, a word of 8 letters counts as 96 at most and is
    // skipped, while one of 9 letters is measured.
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find_first_of(Blanks, start), text.size());
        // Hardly a letter is wider than high.
        if (double(end - start) * size > longest) {
            // Fetched for the first word that needs measuring, so texts of short words do without
            // a font.
            if (!metrics) metrics = GetMetrics(style);
            double width = 0;
            for (std::size_t index = start; index < end;) {
                const char32_t character = NextCodePoint(text, index);
                // The font may lack these, and another one shows them.
                const double units = IsWordByItself(character) ? 1 : metrics->GetAdvance(character);
                const double advance = units * size + style.GetLetterSpacing();
                // A line may end before such a letter, so what stood in front of it doesn't count.
                width = IsWordByItself(character) ? advance : width + advance;
                longest = std::max(longest, width);
                // A line may also end behind these. The hyphen still belongs to the part before
                // it: "well-known" is measured as "well-" and "known".
                if (character == u'-' || IsWordByItself(character)) width = 0;
            }
        }
        start = end + 1;
    }
    return longest;
}

// Counts UTF-16 units, not widths, and parts words at the plain space alone.
std::size_t GetLongestWord(std::u16string_view text)
{
    std::size_t longest = 0;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find(u' ', start), text.size());
        longest = std::max(longest, end - start);
        start = end + 1;
    }
    return longest;
}

} // namespace

// The style is held on its own, because `CloseFilling` lets go of the element.
CTCell::CTCell(const ISmartPtr<CEntity>& element) : element_(element), style_(element->GetStylePtr()) {}

CTCell::~CTCell() = default;

CTCell::SDetails& CTCell::GetDetails()
{
    if (!filling_->details) filling_->details = std::make_unique<SDetails>();
    return *filling_->details;
}

// In "H<sub>2</sub>O", "H" is only remembered. "2" then gives the width of "H2", and "O" adds "2"
// to the stored width of "H" and gives that of "H2O".
void CTCell::JoinWords(const HTMLObjectPtr& item, double indent)
{
    const CEntity& text = static_cast<const CEntity&>(*item);
    const std::u16string_view letters = text.GetText();
    if (letters.empty()) return;
    const auto head = std::size_t(std::ranges::find_if(letters, PartsWords) - letters.begin());
    HTMLObjectPtr& open = filling_->open_text;
    if (open && head > 0) {
        const CEntity& before = static_cast<const CEntity&>(*open);
        const std::u16string_view last = before.GetText();
        // Counted from the end: the letters behind the last place where a line may end. For "a
        // big" these are 3.
        const auto length = std::size_t(std::find_if(last.rbegin(), last.rend(), PartsWords) - last.rbegin());
        filling_->open_width += MeasureWords(last.substr(last.size() - length), *before.GetStyle(), 0);
        const double width = filling_->open_width + MeasureWords(letters.substr(0, head), *text.GetStyle(), 0);
        needs_.word = std::max(needs_.word, indent + width);
    }
    // A text with a break inside begins a new word behind it, so the widths gathered so far no
    // longer count. Without a break, the whole text belongs to the word, and the sum goes on.
    if (!open || head < letters.size()) filling_->open_width = 0;
    open = PartsWords(letters.back()) ? nullptr : item;
}

void CTCell::AddContent(const HTMLObjectPtr& item)
{
    filling_->contents.push_back(item);
    // Kept with the indent of this moment, which later blocks change.
    if (item->GetObjectType() == ObjectType::Table) GetDetails().unmeasured.push_back({item, filling_->indent});
    if (item->GetObjectType() != ObjectType::Entity) {
        filling_->open_text = nullptr;
        return;
    }
    const CEntity& entity = static_cast<const CEntity&>(*item);
    const IStyle& style = *entity.GetStyle();
    const bool is_pseudo = entity.GetElementKind() == ElementKind::Pseudo;
    if (entity.GetElementKind() != ElementKind::Text && !is_pseudo) {
        // Only inline containers let a word go on across them; a block or a picture ends it.
        if (!IsContainerKind(entity.GetElementKind()) || style.GetDisplay() != Display::Inline)
            filling_->open_text = nullptr;
        const double insets = style.GetLeftInset(0) + style.GetRightInset(0), width = style.GetContentWidth(0, false);
        // Containers come twice, and count when they open.
        if (!entity.IsClosed()) needs_.box = std::max(needs_.box, filling_->indent + insets + width);
        if (entity.GetElementKind() == ElementKind::Image && width <= 0)
            GetDetails().unmeasured.push_back({item, filling_->indent + insets});
        // Closing takes off what opening added, so both must see the same insets. Text in two
        // nested blocks with insets of 10 and 5 has an indent of 15.
        if (IsContainerKind(entity.GetElementKind()) && entity.IsBlockDisplay())
            filling_->indent += entity.IsClosed() ? -insets : insets;
        return;
    }
    // A pseudo element brings its text in the same item, so its insets count here and don't change
    // the indent for what follows.
    const double indent = filling_->indent + (is_pseudo ? style.GetLeftInset(0) + style.GetRightInset(0) : 0);
    constexpr std::size_t most_of_short_text = 15;
    constexpr double letter_width = 0.8;
    const std::u16string& text = entity.GetText();
    needs_.characters += std::uint32_t(text.size());
    // A rough width without any font: a longest word of 5 letters at size 10 gives 40.
    if (text.size() <= most_of_short_text)
        needs_.short_text =
            std::max(needs_.short_text, double(GetLongestWord(text)) * letter_width * style.GetFontSize());
    // The stored need includes an indent, so this one is taken off to compare and added again.
    // With a need of 50 and an indent of 20, only words wider than 30 raise it; one of 40 makes it
    // 60.
    needs_.word = indent + MeasureWords(text, style, std::max(needs_.word - indent, 0.0));
    JoinWords(item, indent);
}

void CTCell::Measure(const PictureMeasure& measure_picture)
{
    if (!filling_->details) return;
    // The list is emptied as it is taken, so a second call doesn't count the same items again.
    for (const auto& [item, indent] : std::exchange(GetDetails().unmeasured, {})) {
        SCellNeeds needs;
        if (item->GetObjectType() == ObjectType::Table)
            needs = static_cast<CTable&>(*item).Measure(measure_picture);
        else
            needs.box = measure_picture(static_cast<CEntity&>(*item));
        needs.word += indent;
        needs.box += indent;
        needs_.Add(needs);
    }
}

HTMLObjectPtr CTCell::TakeContent()
{
    // A source takes precedence over stored content, and its items pass through unchanged.
    if (filling_->details && filling_->details->source) return filling_->details->source();
    // Frees the list. With both the index and the size at 0, further calls answer null again.
    if (filling_->next_content == filling_->contents.size()) {
        filling_->contents = {};
        filling_->next_content = 0;
        return nullptr;
    }
    HTMLObjectPtr item = std::move(filling_->contents[filling_->next_content++]);
    if (item->GetObjectType() != ObjectType::Entity) return item;
    CEntity& entity = static_cast<CEntity&>(*item);
    if (!IsContainerKind(entity.GetElementKind())) return item;
    std::vector<CEntity*>& open = GetDetails().open_elements;
    // Both entries of a container are the same object, so its closed flag can't tell them apart.
    // The stack does: an element that is on top already has come before, and this is its end.
    const bool is_closed = !open.empty() && open.back() == &entity;
    if (is_closed)
        open.pop_back();
    else
        open.push_back(&entity);
    entity.SetClosed(is_closed);
    return item;
}

void CTCell::CloseFilling()
{
    element_ = nullptr;
    filling_ = nullptr;
    // Content may never have been laid out, and then there is no context.
    if (context_) context_->CloseFilling();
}

// The width counts only when the context is made; later calls return the existing one as it is.
const PlaceContextPtr& CTCell::OpenContext(double width)
{
    if (!context_) context_ = MakeRef<CXHTMLPlaceContext>(width, style_, element_);
    return context_;
}

} // namespace QV::XHTML
