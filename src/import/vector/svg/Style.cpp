/*
 * Turns names and texts of properties into the fields of a CStyle. SetProperty is the way in: it
 * stores variables, finds the property in a sorted table, puts variables into the value, and calls
 * the setter or, for "inherit", the function that copies from the parent. Values that descendants
 * take over lie in a block that styles share, so writing to them goes through ChangeInherited,
 * which copies the block first if others hold it. Values of the element alone lie in own_ and
 * start afresh in each style. Many setters keep the earlier value when they can't read the new
 * one.
 */
#include "import/vector/svg/Style.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "css/ValueReader.h"

#include <set>

namespace QV::SVG {

namespace {

// SetChoice casts the meaning to the type of the field, which may be a bool, an int or an enum.
struct SWord {
    std::string_view text;
    int meaning;
};

/// Scripts write it with a capital.
bool IsNone(std::string_view value)
{
    // Five letters are one more than the word has: "None" matches, while "nonesuch" is cut to
    // "nones" and doesn't.
    return Ascii::ToLower(std::string(value.substr(0, 5))) == "none";
}

/// "normal", or some of the three parts, each at most once.
bool IsPaintOrder(std::string_view value)
{
    if (value == "normal" || value == "initial") return true;
    // Each word is taken out once it is read. In "fill fill" the second finds nothing to erase,
    // the loop stops before the end, and the value is refused.
    std::set<std::string> left{"fill", "stroke", "markers"};
    CSS::CValueReader reader(value);
    while (reader.HasValue() && left.erase(reader.GetText())) reader.Next();
    return !value.empty() && reader.GetKind() == CSS::ValueKind::End;
}

} // namespace

/// How each property takes a value, and how it takes that of the parent.
struct CStyle::SSetters {
    using Setter = void (*)(CStyle& style, std::string_view value);
    using Inheriter = void (*)(CStyle& style, const CStyle& parent);
    struct SProperty {
        std::string_view name;
        Setter set;
        /// Null for short forms, which take them from their properties.
        Inheriter inherit;
    };
    static const SProperty* Find(std::string_view name);

    // The type of the member pointer picks the overload. Writing to an inherited field may first
    // copy the block, so that parents and siblings keep their values.
    template<class T>
    static T& Get(CStyle& style, T SInherited::*member)
    {
        return style.ChangeInherited().*member;
    }
    template<class T>
    static T& Get(CStyle& style, T SOwn::*member)
    {
        return style.own_.*member;
    }
    // Reading leaves the block shared. A const style picks these overloads, as the parent does in
    // Inherit.
    template<class T>
    static const T& Get(const CStyle& style, T SInherited::*member)
    {
        return (*style.inherited_).*member;
    }
    template<class T>
    static const T& Get(const CStyle& style, T SOwn::*member)
    {
        return style.own_.*member;
    }
    template<auto Member>
    static void Inherit(CStyle& style, const CStyle& parent)
    {
        // The reference into the parent stays valid even if the left side makes a new block, since
        // the parent holds on to its own.
        Get(style, Member) = Get(parent, Member);
    }

    template<auto Member>
    static void SetText(CStyle& style, std::string_view value)
    {
        Get(style, Member) = value;
    }
    /// Leaves what is no paint at all as if it weren't there.
    template<auto Member>
    static void SetPaint(CStyle& style, std::string_view value)
    {
        // Stored in one spelling, whatever capitals it came with.
        if (IsNone(value))
            Get(style, Member) = "none";
        else if (value.starts_with("url") || value == "context-fill" || value == "context-stroke" ||
                 ParsePaintColor(value, {}))
            Get(style, Member) = value;
    }
    template<auto Member>
    static void SetShare(CStyle& style, std::string_view value)
    {
        if (const std::optional<double> share = ParseShare(value)) Get(style, Member) = *share;
    }
    /// What the word at the front of the value stands for.
    template<auto Member, const auto& Words>
    static void SetChoice(CStyle& style, std::string_view value)
    {
        // Only the front is compared, so "oblique 10deg" counts as "oblique". No word in one of
        // these tables begins with another of the same table, so their order doesn't matter; a new
        // word has to keep to that.
        const auto word =
            std::ranges::find_if(Words, [&](const SWord& known) { return value.starts_with(known.text); });
        if (word == std::end(Words)) return;
        auto& choice = Get(style, Member);
        choice = std::decay_t<decltype(choice)>(word->meaning);
    }
    /// Stays a text, since percentages depend on where it is used.
    template<auto Member>
    static void SetLength(CStyle& style, std::string_view value)
    {
        std::string_view text = value;
        // Reading is only a test: the number is dropped and the whole text kept.
        if (ParseLength(text, {})) Get(style, Member) = value;
    }

    static void SetColor(CStyle& style, std::string_view value)
    {
        if (const std::optional<SVG::SColor> color = ParseColor(value)) Get(style, &SInherited::color) = *color;
    }
    static void SetDecoration(CStyle& style, std::string_view value)
    {
        if (value.find(',') == value.npos) Get(style, &SInherited::text_decoration) = value;
    }
    /// What isn't named comes last, the area before the line.
    static void SetPaintOrder(CStyle& style, std::string_view value)
    {
        // A missing word is found at npos, which is larger than any place. So "stroke" alone gives
        // true, "fill" alone false, and "normal" or "markers" compare npos with itself and give
        // false.
        if (IsPaintOrder(value)) Get(style, &SInherited::is_stroke_first) = value.find("stroke") < value.find("fill");
    }
    static void SetMiterLimit(CStyle& style, std::string_view value)
    {
        const std::optional<double> limit = ParseNumber(value);
        // A limit below 1 is passed over, and the earlier one stays.
        if (limit && *limit >= 1) Get(style, &SInherited::miter_limit) = *limit;
    }
    static void SetMarkers(CStyle& style, std::string_view value)
    {
        for (const auto member : {&SInherited::marker_start, &SInherited::marker_mid, &SInherited::marker_end})
            Get(style, member) = value;
    }
    static void InheritMarkers(CStyle& style, const CStyle& parent)
    {
        for (const auto member : {&SInherited::marker_start, &SInherited::marker_mid, &SInherited::marker_end})
            Get(style, member) = Get(parent, member);
    }
    static void SetFontWeight(CStyle& style, std::string_view value);
    static void SetFontStretch(CStyle& style, std::string_view value);
    static void SetFontSize(CStyle& style, std::string_view value);
    static void SetFont(CStyle& style, std::string_view value);
    static void InheritFont(CStyle& style, const CStyle& parent);
};

namespace {

constexpr SWord Visibilities[] = {{"visible", true}, {"hidden", false}, {"collapse", false}};
constexpr SWord Overflows[] = {{"visible", true}, {"auto", true}, {"hidden", false}, {"scroll", false}};
constexpr SWord FillRules[] = {{"evenodd", true}, {"nonzero", false}};
constexpr SWord MaskTypes[] = {{"alpha", true}, {"luminance", false}};
// These numbers leave through GetStrokeLineCap unchanged, so they have to stay those of PDF, as do
// those of the joins.
constexpr SWord LineCaps[] = {{"butt", 0}, {"round", 1}, {"square", 2}};
constexpr SWord LineJoins[] = {{"miter", 0}, {"round", 1}, {"bevel", 2}};
// Must follow the order of TextAnchor, to which SetChoice casts them.
constexpr SWord Anchors[] = {{"start", 0}, {"middle", 1}, {"end", 2}};
constexpr SWord FontStyles[] = {{"normal", 0}, {"oblique", 1}, {"italic", 2}};

/// From 1 on, with 5 for "normal".
constexpr std::string_view Stretches[] = {"ultra-condensed", "extra-condensed", "condensed",
                                          "semi-condensed",  "normal",          "semi-expanded",
                                          "expanded",        "extra-expanded",  "ultra-expanded"};

constexpr std::pair<std::string_view, double> FontSizes[] = {
    {"xx-small", 9}, {"x-small", 10}, {"small", 13}, {"medium", 16}, {"large", 18}, {"x-large", 24}, {"xx-large", 32}};

/// What is separated by blanks, the first one.
std::string_view TakeWord(std::string_view& text)
{
    text = TrimBlanks(text);
    // Without a blank the search gives npos, which the minimum turns into the whole length. From
    // "12px  Arial" the word is "12px", and "Arial" is left in text.
    const std::size_t length = std::min(text.find_first_of(" \t\r\n\f"), text.size());
    const std::string_view word = text.substr(0, length);
    text = TrimBlanks(text.substr(length));
    return word;
}

} // namespace

void CStyle::SSetters::SetFontWeight(CStyle& style, std::string_view value)
{
    // The relative words start from the parent and not from this style, so setting the weight
    // twice doesn't add up. With a parent of 400, "bolder" gives 700 and "lighter" 100.
    const int parent = style.parent_ ? style.parent_->GetFontWeight() : 400;
    int weight = 400;
    // Has to be tested before "bold", with which it begins. What matches none of the cases,
    // "normal" among them, ends as 400.
    if (value.starts_with("bolder"))
        weight = parent < 350 ? 400 : parent < 550 ? 700 : 900;
    else if (value.starts_with("lighter"))
        weight = parent < 550 ? 100 : parent < 750 ? 400 : 700;
    else if (value.starts_with("bold"))
        weight = 700;
    else if (const std::optional<double> number = ParseNumber(value); number && *number >= 1 && *number <= 1000)
        weight = std::clamp(int(*number), 100, 900);
    Get(style, &SInherited::font_weight) = weight;
}

void CStyle::SSetters::SetFontStretch(CStyle& style, std::string_view value)
{
    // Stretches counts from 1, so "condensed" at index 2 becomes 3. From a parent of 9 "wider"
    // stays at 9, and from 1 "narrower" stays at 1.
    const int parent = style.parent_ ? style.parent_->GetFontStretch() : 5;
    int stretch = 5;
    if (value.starts_with("wider")) {
        stretch = std::min(parent + 1, 9);
    } else if (value.starts_with("narrower")) {
        stretch = std::max(parent - 1, 1);
    } else {
        const auto word = std::ranges::find(Stretches, value);
        if (word != std::end(Stretches)) stretch = int(word - std::begin(Stretches)) + 1;
    }
    Get(style, &SInherited::font_stretch) = stretch;
}

void CStyle::SSetters::SetFontSize(CStyle& style, std::string_view value)
{
    constexpr double step = 1.2;
    // Relative sizes count from the parent, so a later declaration replaces an earlier one and
    // doesn't build on it. With a parent of 20, "larger" gives 24.
    const double parent = style.parent_ ? style.parent_->GetFontSize() : 16;
    const auto word = std::ranges::find(FontSizes, value, &std::pair<std::string_view, double>::first);
    // Marks that nothing was read. A negative length fails the same test below, while 0 is stored.
    double size = -1;
    if (word != std::end(FontSizes))
        size = word->second;
    else if (value == "larger")
        size = parent * step;
    else if (value == "smaller")
        size = parent / step;
    else if (const auto length = ParseLength(value, {style.inherited_->inch, parent, parent}))
        size = *length;
    if (size >= 0) Get(style, &SInherited::font_size) = size;
}

// Style, weight and stretch in any order, the size with or without a line height, the families.
void CStyle::SSetters::SetFont(CStyle& style, std::string_view value)
{
    // In "italic bold 12px/1.5 Arial" the first two words are noted, "12px/1.5" is none of the
    // known words and so has to be the size, and "Arial" is left for the families. Nothing is
    // stored before that point. Parts that weren't named are then set to "normal", which overrides
    // what was set or inherited before.
    std::string_view rest = value, slant = "normal", weight = "normal", stretch = "normal";
    while (!rest.empty()) {
        std::string_view word = TakeWord(rest);
        if (word == "normal" || word == "small-caps") continue;
        // A bare number such as "700" is a weight, but "100px" has more than three characters and
        // goes on to be the size.
        const bool is_weight = word.starts_with("bold") || word == "lighter" ||
                               (word.size() == 3 && word.ends_with("00") && Ascii::IsDigit(word[0]));
        if (std::ranges::find(FontStyles, word, &SWord::text) != std::end(FontStyles)) {
            slant = word;
        } else if (is_weight) {
            weight = word;
        } else if (std::ranges::find(Stretches, word) != std::end(Stretches)) {
            stretch = word;
        } else {
            const std::size_t slash = word.find('/');
            // The line height may stand apart.
            if (rest.starts_with('/')) rest = TrimBlanks(rest.substr(1)), TakeWord(rest);
            // In "12px/ 1.5" the word ends with the slash, so the next word is the line height. It
            // is read past and not stored.
            if (slash != word.npos && slash + 1 == word.size()) TakeWord(rest);
            // A size without families makes the whole value void, and the style stays as it was.
            if (rest.empty()) return;
            // Without a slash the length is npos, which takes the whole word.
            SetFontSize(style, word.substr(0, slash));
            SetText<&SInherited::font_family>(style, rest);
            SetChoice<&SInherited::font_style, FontStyles>(style, slant);
            SetFontWeight(style, weight);
            SetFontStretch(style, stretch);
            return;
        }
    }
}

// Has to copy the same five fields that SetFont sets.
void CStyle::SSetters::InheritFont(CStyle& style, const CStyle& parent)
{
    Inherit<&SInherited::font_family>(style, parent);
    Inherit<&SInherited::font_size>(style, parent);
    Inherit<&SInherited::font_style>(style, parent);
    Inherit<&SInherited::font_weight>(style, parent);
    Inherit<&SInherited::font_stretch>(style, parent);
}

const CStyle::SSetters::SProperty* CStyle::SSetters::Find(std::string_view name)
{
    using I = SInherited;
    using O = SOwn;
    // In the order of their names.
    static constexpr SProperty properties[] = {
        {"baseline-shift", SetText<&O::baseline_shift>, Inherit<&O::baseline_shift>},
        {"clip-path", SetText<&O::clip_path>, Inherit<&O::clip_path>},
        {"clip-rule", SetChoice<&I::is_clip_even_odd, FillRules>, Inherit<&I::is_clip_even_odd>},
        {"color", SetColor, Inherit<&I::color>},
        {"display", [](CStyle& style, std::string_view value) { style.own_.is_displayed = !IsNone(value); },
         Inherit<&O::is_displayed>},
        {"fill", SetPaint<&I::fill>, Inherit<&I::fill>},
        {"fill-opacity", SetShare<&I::fill_opacity>, Inherit<&I::fill_opacity>},
        {"fill-rule", SetChoice<&I::is_fill_even_odd, FillRules>, Inherit<&I::is_fill_even_odd>},
        {"font", SetFont, InheritFont},
        {"font-family", SetText<&I::font_family>, Inherit<&I::font_family>},
        {"font-size", SetFontSize, Inherit<&I::font_size>},
        {"font-stretch", SetFontStretch, Inherit<&I::font_stretch>},
        {"font-style", SetChoice<&I::font_style, FontStyles>, Inherit<&I::font_style>},
        {"font-weight", SetFontWeight, Inherit<&I::font_weight>},
        {"letter-spacing", SetText<&I::letter_spacing>, Inherit<&I::letter_spacing>},
        {"marker", SetMarkers, InheritMarkers},
        {"marker-end", SetText<&I::marker_end>, Inherit<&I::marker_end>},
        {"marker-mid", SetText<&I::marker_mid>, Inherit<&I::marker_mid>},
        {"marker-start", SetText<&I::marker_start>, Inherit<&I::marker_start>},
        {"mask", SetText<&O::mask>, Inherit<&O::mask>},
        {"mask-type", SetChoice<&O::is_alpha_mask, MaskTypes>, Inherit<&O::is_alpha_mask>},
        {"opacity", SetShare<&O::opacity>, Inherit<&O::opacity>},
        {"overflow", SetChoice<&O::shows_overflow, Overflows>, Inherit<&O::shows_overflow>},
        {"paint-order", SetPaintOrder, Inherit<&I::is_stroke_first>},
        {"stop-color", SetPaint<&O::stop_color>, Inherit<&O::stop_color>},
        {"stop-opacity", SetShare<&O::stop_opacity>, Inherit<&O::stop_opacity>},
        {"stroke", SetPaint<&I::stroke>, Inherit<&I::stroke>},
        {"stroke-dasharray", SetText<&I::dash_array>, Inherit<&I::dash_array>},
        {"stroke-dashoffset", SetLength<&I::dash_offset>, Inherit<&I::dash_offset>},
        {"stroke-linecap", SetChoice<&I::line_cap, LineCaps>, Inherit<&I::line_cap>},
        {"stroke-linejoin", SetChoice<&I::line_join, LineJoins>, Inherit<&I::line_join>},
        {"stroke-miterlimit", SetMiterLimit, Inherit<&I::miter_limit>},
        {"stroke-opacity", SetShare<&I::stroke_opacity>, Inherit<&I::stroke_opacity>},
        {"stroke-width", SetLength<&I::stroke_width>, Inherit<&I::stroke_width>},
        {"text-anchor", SetChoice<&I::text_anchor, Anchors>, Inherit<&I::text_anchor>},
        {"text-decoration", SetDecoration, Inherit<&I::text_decoration>},
        {"visibility", SetChoice<&I::is_visible, Visibilities>, Inherit<&I::is_visible>},
        {"word-spacing", SetText<&I::word_spacing>, Inherit<&I::word_spacing>},
    };
    // The search below halves the table and would miss names that are out of order. With this, a
    // property put in the wrong place stops the build.
    static_assert(std::ranges::is_sorted(properties, {}, &SProperty::name));
    const auto found = std::ranges::lower_bound(properties, name, {}, &SProperty::name);
    // The search gives the first name that isn't smaller, so an unknown name lands on its
    // neighbour and has to be compared.
    return found != std::end(properties) && found->name == name ? found : nullptr;
}

CStyle::CStyle(double inch) : inherited_(std::make_shared<SInherited>())
{
    // Nobody shares the block yet, so it is written without ChangeInherited.
    inherited_->inch = inch;
}

// The block is read from parent_, since the argument has been moved from by then. That needs
// parent_ declared before inherited_. The parent must not be null.
CStyle::CStyle(StylePtr parent) : parent_(std::move(parent)), inherited_(parent_->inherited_) {}

CStyle::SInherited& CStyle::ChangeInherited()
{
    // A new child shares its parent's block, so its first change makes a copy and later ones write
    // to that copy. A child keeps the block it was made with, so a style has to be complete before
    // children are made from it.
    if (inherited_.use_count() > 1) inherited_ = std::make_shared<SInherited>(*inherited_);
    return *inherited_;
}

void CStyle::SetProperty(std::string_view name, std::string_view value)
{
    // Variables lie in the inherited block, which is how descendants come to see them.
    if (name.starts_with("--")) return ChangeInherited().variables.Set(name, value);
    const SSetters::SProperty* property = SSetters::Find(name);
    if (!property) return;
    // Has to live until the setter returns, since value may point into it.
    std::optional<std::string> replaced;
    if (CSS::HasVariables(value)) {
        // Variables are put in at once, with the values they have now. One that is set later
        // doesn't change this property.
        replaced = inherited_->variables.Replace(value);
        if (!replaced) return;
        value = *replaced;
    }
    // Only after the variables, whose texts may bring blanks along. Setters that compare whole
    // words rely on it.
    value = TrimBlanks(value);
    if (value != "inherit")
        property->set(*this, value);
    else if (parent_)
        property->inherit(*this, *parent_);
}

} // namespace QV::SVG
