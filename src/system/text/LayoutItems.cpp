/*
 * Turns a text and its style changes into shaped items and the clusters that lines are later built
 * from. Styles, character boundaries, direction levels and faces are found first, each for the
 * whole text; where one of them changes, a new item may have to begin. Each item is shaped and
 * spaced as a whole, then its glyphs are grouped into clusters in the order of the text. The steps
 * hand their results on through the members of one maker, which append to what is there, so their
 * order is fixed and a maker serves for one text.
 */
#include "system/text/LayoutItems.h"

#include "base/Scripts.h"
#include "base/Unicode.h"

#include <array>
#include <cmath>
#include <set>

namespace QV::Text {

namespace {

// A property that is set replaces the old value even if it is a null effect, which is how an
// effect is taken away.
void Apply(const StyleChange& change, Style& style)
{
    if (change.font) style.font = *change.font;
    if (change.size) style.size = *change.size;
    if (change.underline) style.underline = *change.underline;
    if (change.strikethrough) style.strikethrough = *change.strikethrough;
    if (change.letter_spacing) style.letter_spacing = *change.letter_spacing;
    if (change.rise) style.rise = *change.rise;
    if (change.line_height) style.line_height = *change.line_height;
    if (change.effect) style.effect = *change.effect;
}

/// The changes that count at one place of a text, of which others may overlap: for each property the last one that sets
/// it.
class StyleSweep {
public:
    explicit StyleSweep(const std::vector<StyledRange>& changes) : changes_(changes) {}

    void Begin(std::uint32_t index)
    {
        // Indices follow the order of the changes, so the greatest one in a set is the latest
        // change and wins.
        ForEachProperty(index, [&](std::set<std::uint32_t>& setters) { setters.insert(index); });
    }
    void End(std::uint32_t index)
    {
        ForEachProperty(index, [&](std::set<std::uint32_t>& setters) { setters.erase(index); });
    }
    void ApplyTo(Style& style) const
    {
        // Each winner is applied whole, in ascending order. If change 0 sets font and size and
        // change 1 sets size, both are in here: 0 sets the two, then 1 replaces the size. What a
        // change sets without being the winner is thus overwritten by a later one.
        std::set<std::uint32_t> last;
        for (const std::set<std::uint32_t>& setters : setters_)
            if (!setters.empty()) last.insert(*setters.rbegin());
        for (const std::uint32_t index : last) Apply(changes_[index].change, style);
    }

private:
    static constexpr std::size_t PropertyCount = 8;

    // `Begin` and `End` both go through here, so a change leaves exactly the sets it has entered.
    template<class Action>
    void ForEachProperty(std::uint32_t index, Action&& action)
    {
        const StyleChange& change = changes_[index].change;
        const bool are_set[PropertyCount] = {change.font.has_value(),           change.size.has_value(),
                                             change.underline.has_value(),      change.strikethrough.has_value(),
                                             change.letter_spacing.has_value(), change.rise.has_value(),
                                             change.line_height.has_value(),    change.effect.has_value()};
        for (std::size_t property = 0; property < PropertyCount; ++property)
            if (are_set[property]) action(setters_[property]);
    }

    const std::vector<StyledRange>& changes_;
    std::array<std::set<std::uint32_t>, PropertyCount> setters_;
};

class ItemMaker {
public:
    explicit ItemMaker(const LayoutSource& source)
        : source_(source),
          text_(source.text),
          format_(source.format),
          faces_(source.faces)
    {}

    LayoutItems Make(const std::vector<StyledRange>& changes);

private:
    void FindStyles(const std::vector<StyledRange>& changes);
    void FindFaces();
    void FindFaces(std::uint32_t first, std::uint32_t end, const Style& style);
    void FindLevels();
    void MakeItems();
    void AddItem(std::uint32_t first, std::uint32_t end, const FacePtr& face);
    void SpaceGlyphs(const Style& style, std::vector<ShapedGlyph>& glyphs) const;
    void MakeClusters();

    const LayoutSource& source_;
    const std::u16string& text_;
    const Format& format_;
    FaceSource* faces_;
    LayoutItems result_;
    std::vector<std::uint8_t> levels_;
    // Ends count from the start of the text and must ascend up to its size, since `MakeItems`
    // walks along them without looking for the end of the list.
    std::vector<FaceStretch> faces_of_text_;
};

void ItemMaker::FindStyles(const std::vector<StyledRange>& changes)
{
    const std::uint32_t size = std::uint32_t(text_.size());
    struct Border {
        std::uint32_t place, change;
        bool is_end;
    };
    std::vector<Border> borders;
    for (std::uint32_t index = 0; index < changes.size(); ++index) {
        const StyledRange& range = changes[index];
        // A range may begin right at the end of the text; in an empty text that is the one place
        // that can have a style.
        if (range.first >= range.end || range.first > size) continue;
        borders.push_back({std::min(range.first, size), index, false});
        // What is typed behind the text goes on in the style of its end.
        if (range.end < size) borders.push_back({range.end, index, true});
    }
    // The order within one place doesn't matter: borders there belong to different changes, as no
    // range is empty, and the sets come out the same.
    std::ranges::sort(borders, {}, &Border::place);
    // One more than the text has units, for an empty line at its end.
    result_.style_of_unit.resize(size + 1);
    StyleSweep sweep(changes);
    auto next = borders.begin();
    for (std::uint32_t place = 0; place <= size;) {
        for (; next != borders.end() && next->place == place; ++next)
            next->is_end ? sweep.End(next->change) : sweep.Begin(next->change);
        // In a text of 10 units, a change from 2 to 5 gives three styles: for 0 to 1, for 2 to 4,
        // and for 5 to 10. All borders at `place` are used up by now, so `end` lies behind it.
        const std::uint32_t end = next == borders.end() ? size + 1 : next->place;
        Style style{format_.font, format_.size};
        sweep.ApplyTo(style);
        std::fill(result_.style_of_unit.begin() + place, result_.style_of_unit.begin() + end,
                  std::uint32_t(result_.styles.size()));
        result_.styles.push_back(std::move(style));
        place = end;
    }
}

/// A font goes on through all that differs in other ways only.
void ItemMaker::FindFaces()
{
    const std::uint32_t size = std::uint32_t(text_.size());
    for (std::uint32_t first = 0; first < size;) {
        const Style& style = result_.styles[result_.style_of_unit[first]];
        std::uint32_t end = first + 1;
        while (end < size && (result_.style_of_unit[end] == result_.style_of_unit[end - 1] ||
                              result_.styles[result_.style_of_unit[end]].font == style.font ||
                              !result_.boundaries[end].begins_character))
            ++end;
        FindFaces(first, end, style);
        first = end;
    }
}

void ItemMaker::FindFaces(std::uint32_t first, std::uint32_t end, const Style& style)
{
    const auto find_others = [&](std::uint32_t start, std::uint32_t behind) {
        std::ranges::move(faces_->GetFaces(text_, result_.boundaries, start, behind, style.font),
                          std::back_inserter(faces_of_text_));
    };
    // The face of the format stands for the font of the format alone. Other fonts come from the
    // source, and without a source there is no face.
    if (!format_.face || style.font != format_.font)
        return faces_ ? find_others(first, end) : faces_of_text_.push_back({end, nullptr});
    const auto shows = [&](std::uint32_t start, std::uint32_t behind) {
        for (std::size_t unit = start; unit < behind;) {
            const char32_t character = NextCodePoint(text_, unit);
            // A character that needs no glyph doesn't drive the text to another face.
            if (!NeedsNoGlyph(character) && !format_.face->HasCharacter(character)) return false;
        }
        return true;
    };
    while (first < end) {
        const auto [next, is_shown] = FindStretch(text_, result_.boundaries, first, end, shows);
        // Without a source the face of the format takes even what it can't show.
        if (is_shown || !faces_)
            faces_of_text_.push_back({next, format_.face});
        else
            find_others(first, next);
        first = next;
    }
}

void ItemMaker::FindLevels()
{
    const std::uint32_t size = std::uint32_t(text_.size());
    for (std::uint32_t first = 0; first < size;) {
        const bool is_right_to_left = source_.GetParagraph(first).is_right_to_left;
        std::uint32_t end = first;
        // Neighbouring paragraphs of one direction are analysed together. If the list ends at 10
        // in a text of 30, `GetParagraph` goes on answering the last one with its end of 10; the
        // lower bound then moves on by one unit at a time instead of standing still.
        while (end < size && source_.GetParagraph(end).is_right_to_left == is_right_to_left)
            end = std::clamp(source_.GetParagraph(end).end, end + 1, size);
        std::ranges::copy(GetBidiLevels(std::u16string_view(text_).substr(first, end - first), is_right_to_left),
                          std::back_inserter(levels_));
        first = end;
    }
}

/// All glyphs of a character move together.
void ItemMaker::SpaceGlyphs(const Style& style, std::vector<ShapedGlyph>& glyphs) const
{
    // Advances are in em, so the lengths below are divided by the size, which must not be 0.
    if (!(style.size > 0) || (style.letter_spacing == 0 && !format_.comb)) return;
    for (std::size_t first = 0, end = 0; first < glyphs.size(); first = end) {
        double width = 0;
        for (; end < glyphs.size() && glyphs[end].cluster == glyphs[first].cluster; ++end) width += glyphs[end].advance;
        double added = style.letter_spacing / style.size;
        if (format_.comb) {
            // At size 10, with a cell of 20, a pitch of 24 and a character 0.6 em wide, the glyphs
            // move by (2 - 0.6) / 2 = 0.7 em. The last one gets 2.4 - 0.6 = 1.8 em more, so that
            // the character takes up one pitch. Letter spacing doesn't count in a comb.
            const double moved = (format_.comb->cell / style.size - width) / 2;
            for (std::size_t index = first; index < end; ++index) glyphs[index].offset_x += float(moved);
            added = format_.comb->pitch / style.size - width;
        }
        glyphs[end - 1].advance += float(added);
    }
}

void ItemMaker::AddItem(std::uint32_t first, std::uint32_t end, const FacePtr& face)
{
    Item item{first, end, result_.style_of_unit[first], levels_[first], face, {}};
    // Line breaks and tabs stay without glyphs; `MakeClusters` gives them a cluster of width 0.
    if (face && !IsLineBreak(text_[first]) && text_[first] != '\t') {
        const auto joins = [](char16_t unit) { return unit >= Scripts::EndOfEuropean; };
        const std::u16string_view text = std::u16string_view(text_).substr(first, end - first);
        // One unit from `Scripts::EndOfEuropean` on is enough to let the whole item have its
        // ligatures.
        const bool keeps_letters = format_.is_for_documents && std::ranges::none_of(text, joins);
        const std::uint32_t shaping =
            (keeps_letters ? Shaping::NoLigatures : 0) | (format_.comb ? Shaping::NoKerning : 0);
        ShapeRun(*face, text_, first, end, item.level & 1, item.glyphs, shaping);
        const Style& style = result_.styles[item.style];
        // Before `SpaceGlyphs`, because a comb centres characters by the widths they have in the
        // end.
        if (faces_) faces_->FitAdvances(style.font, *face, text_, end, item.glyphs);
        SpaceGlyphs(style, item.glyphs);
    }
    result_.items.push_back(std::move(item));
}

void ItemMaker::MakeItems()
{
    std::uint32_t start = 0;
    FacePtr face;
    auto stretch = faces_of_text_.begin();
    const auto is_alone = [this](std::uint32_t unit) { return IsLineBreak(text_[unit]) || text_[unit] == '\t'; };
    for (const std::uint32_t end : GetRunEnds(text_, levels_)) {
        for (std::uint32_t unit = start; unit < end;) {
            std::uint32_t next = unit + 1;
            while (next < end && !result_.boundaries[next].begins_character) ++next;
            const std::uint32_t style = result_.style_of_unit[unit];
            while (stretch->end <= unit) ++stretch;
            // A tab or line break takes the face of its style, not one found for its character, so
            // a line with nothing else still gets the height of the chosen font.
            const FacePtr wanted = is_alone(unit) ? source_.GetFace(result_.styles[style].font) : stretch->face;
            // Styles are compared by index, so an item has one style. `start` is asked too, since
            // text behind a tab must not join the tab's item.
            const bool continues = unit > start && wanted == face && style == result_.style_of_unit[start] &&
                                   !is_alone(unit) && !is_alone(start);
            if (!continues) {
                if (unit > start) AddItem(start, unit, face);
                start = unit;
                face = wanted;
            }
            unit = next;
        }
        // An item doesn't reach across the end of a run, even if face and style go on.
        if (end > start) AddItem(start, end, face);
        start = end;
    }
}

void ItemMaker::MakeClusters()
{
    for (std::uint32_t index = 0; index < result_.items.size(); ++index) {
        const Item& item = result_.items[index];
        const std::size_t first_cluster = result_.clusters.size();
        const double size = result_.styles[item.style].size;
        for (std::uint32_t glyph = 0; glyph < item.glyphs.size(); ++glyph) {
            const ShapedGlyph& shaped = item.glyphs[glyph];
            // Neighbouring glyphs of one cluster are counted together, but not with the last
            // cluster of the item before.
            if (result_.clusters.size() == first_cluster || result_.clusters.back().first != shaped.cluster)
                result_.clusters.push_back({shaped.cluster, 0, index, glyph, glyph, 0});
            result_.clusters.back().end_glyph = glyph + 1;
            result_.clusters.back().width += shaped.advance * size;
        }
        // Must come before the ends are set below. An item from 3 to 6 with glyphs for 5, 4 and 3
        // becomes 3, 4, 5, with the ends 4, 5 and 6. Glyphs within a cluster keep the order of
        // display.
        if (item.level & 1)
            std::reverse(result_.clusters.begin() + std::ptrdiff_t(first_cluster), result_.clusters.end());
        if (result_.clusters.size() == first_cluster)
            result_.clusters.push_back({item.first, item.end, index, 0, 0, 0});
        // A cluster reaches to the next one, so units without a glyph of their own belong to the
        // one before: starts at 0, 1 and 4 give the second one the units 1 to 3.
        for (std::size_t cluster = first_cluster; cluster < result_.clusters.size(); ++cluster)
            result_.clusters[cluster].end =
                cluster + 1 < result_.clusters.size() ? result_.clusters[cluster + 1].first : item.end;
    }
}

LayoutItems ItemMaker::Make(const std::vector<StyledRange>& changes)
{
    FindStyles(changes);
    result_.boundaries = GetBoundaries(text_);
    FindLevels();
    FindFaces();
    MakeItems();
    MakeClusters();
    return std::move(result_);
}

} // namespace

// Null if the source is missing and the format has no face for this font.
FacePtr LayoutSource::GetFace(const SFontChoice& font) const
{
    if (format.face && font == format.font) return format.face;
    return faces ? faces->GetFace(font) : nullptr;
}

Paragraph LayoutSource::GetParagraph(std::uint32_t unit) const
{
    if (paragraphs.empty()) return {std::uint32_t(text.size()), format.alignment, format.is_right_to_left};
    // The ends must ascend. With ends at 5 and 9, unit 4 is in the first paragraph and unit 5 in
    // the second; unit 9 and what follows get the second as well.
    const auto found = std::ranges::partition_point(paragraphs, [&](const Paragraph& one) { return one.end <= unit; });
    return found == paragraphs.end() ? paragraphs.back() : *found;
}

LayoutItems MakeItems(const LayoutSource& source, const std::vector<StyledRange>& changes)
{
    return ItemMaker(source).Make(changes);
}

} // namespace QV::Text
