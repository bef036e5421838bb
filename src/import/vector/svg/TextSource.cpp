/*
 * Flattens a text element with all its children into one string, and notes how each stretch looks
 * and what each unit is told about its place. The constructor runs three steps in a fixed order:
 * ReadElement walks the tree and fills text, spans, paths and lists, RemoveLastBlank trims the
 * end, and PlaceLetters turns the lists into places for the final text. ReadElement and ReadChild
 * call each other on the way down and hand on the look of the element around. Blanks are folded
 * across element borders, so the two flags for them live in the object and rely on reading in
 * document order.
 */
#include "import/vector/svg/TextSource.h"

#include "import/vector/svg/Outlines.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::SVG {

CTextSource::CTextSource(CTree& tree, XML::Node& element, const StylePtr& style, const SLengths& lengths)
    : tree_(tree),
      lengths_(lengths)
{
    ReadElement(element, {.style = style});
    // Before PlaceLetters, which makes one place for each unit that is left.
    RemoveLastBlank();
    PlaceLetters();
}

// The nearest element with a value decides, so `default` inside `preserve` folds blanks again.
// With no value up to the top, blanks are folded.
static bool KeepsBlanks(const XML::Node& node)
{
    for (const XML::Node* at = &node; at; at = at->GetParent())
        if (const std::u16string_view value = at->GetAttributeValue(u"xml:space"); !value.empty())
            return value == u"preserve";
    return false;
}

void CTextSource::OpenLists(const XML::Node& element, const STextSpan& look)
{
    SLengths lengths = lengths_;
    // `lengths_` was made for the whole text, but an em here is that of the element: at size 20,
    // `dx="1em"` is 20.
    lengths.em = look.style->GetFontSize();
    const auto read = [&](std::u16string_view name, Axis axis) {
        return ParseLengthList(GetAttribute(element, name).value_or(""), lengths.GetUnits(axis));
    };
    lists_.push_back({std::uint32_t(text_.size()), 0, read(u"x", Axis::X), read(u"y", Axis::Y), read(u"dx", Axis::X),
                      read(u"dy", Axis::Y), ParseNumberList(GetAttribute(element, u"rotate").value_or(""))});
}

void CTextSource::ReadElement(XML::Node& element, const STextSpan& look)
{
    const std::size_t index = lists_.size();
    OpenLists(element, look);
    for (XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling()) {
        const XML::NodeType type = child->GetType();
        if (type == XML::NodeType::Text || type == XML::NodeType::CDATA)
            AddText(child->GetValue(), KeepsBlanks(element), look);
        else if (IsSvgElement(*child))
            ReadChild(*child, look);
    }
    // By index, since the elements inside have added lists of their own: the last one may be
    // theirs, and a reference would dangle once the vector has grown.
    lists_[index].end = std::uint32_t(text_.size());
}

/// How far letters are moved up from those around them.
static double ReadBaselineShift(const CStyle& style, const CStyle& parent, const SLengths& lengths)
{
    const std::string& shift = style.GetBaselineShift();
    // Shares are taken from the size around the element: at 10, `super` goes up by 4 and `sub`
    // down by 2. Rises add up in ReadChild, so `super` within `super` at the same size gives 8.
    const double em = parent.GetFontSize();
    if (shift == "sub") return -0.2 * em;
    if (shift == "super") return 0.4 * em;
    std::string_view text = shift;
    return ParseLength(text, {lengths.inch, em, style.GetFontSize()}).value_or(0);
}

void CTextSource::ReadChild(XML::Node& child, const STextSpan& parent)
{
    const std::u16string_view name = child.GetLocalName();
    STextSpan look = parent;
    // Takes in the parent's opacity, not the child's: with 0.5 on the text and 0.5 on a tspan, the
    // letters of the tspan get 0.5 here, and those of a tspan inside it 0.25.
    look.opacity *= parent.style->GetOpacity();
    look.style = tree_.MakeElementStyle(parent.style, child);
    if (!look.style->IsDisplayed()) return;
    look.rise += ReadBaselineShift(*look.style, *parent.style, lengths_);
    if (name == u"tspan" || name == u"a") return ReadElement(child, look);
    if (name == u"textPath") return AddTextPath(child, look);
    if (name != u"tref") return;
    // Stands for the letters of another text, but looks like this one.
    const XML::Node* target = tree_.FindTarget(child);
    if (!target || !IsSvgElement(*target)) return;
    OpenLists(child, look);
    AddText(XML::GetInnerText(target), KeepsBlanks(child), look);
    // No element was opened in between, so the last list is still the one from OpenLists above.
    lists_.back().end = std::uint32_t(text_.size());
}

void CTextSource::AddTextPath(XML::Node& element, STextSpan look)
{
    XML::Node* target = tree_.FindTarget(element);
    if (!target || target->GetLocalName() != u"path") return;
    std::shared_ptr<const CLineWalk> line = tree_.GetTextLine(*target);
    if (!line) return ReadElement(element, look);
    const std::string offset = GetAttribute(element, u"startOffset").value_or("");
    const bool is_share = offset.find('%') != offset.npos;
    SLengths lengths = lengths_;
    // Against a viewport of 1, `50%` reads as 0.5, the share that STextPath expects.
    if (is_share) lengths.viewport = {1, 1};
    look.path = std::int32_t(paths_.size());
    paths_.push_back({std::move(line), lengths.Read(offset, Axis::X).value_or(0), is_share});
    ReadElement(element, look);
}

void CTextSource::AddText(std::u16string_view text, bool keeps_blanks, const STextSpan& look)
{
    const std::uint32_t first = std::uint32_t(text_.size());
    for (const char16_t character : text) {
        const bool is_blank = character == ' ' || character == '\t' || character == '\n' || character == '\r';
        // Of several blanks in a row the first one stays, even if they belong to different
        // elements: "a " and then " b" give "a b". The flag starts as true, which drops blanks at
        // the beginning of the text.
        if (!is_blank || keeps_blanks || !ends_with_blank_) {
            text_ += is_blank ? u' ' : character;
            has_loose_end_ = is_blank && !keeps_blanks;
        }
        ends_with_blank_ = is_blank;
    }
    // A stretch of nothing but dropped blanks gets no span, so no span is empty and
    // RemoveLastBlank can rely on the last one to own the last unit.
    if (text_.size() == first) return;
    spans_.push_back(look);
    spans_.back().first = first;
    spans_.back().end = std::uint32_t(text_.size());
}

void CTextSource::RemoveLastBlank()
{
    if (!has_loose_end_) return;
    text_.pop_back();
    if (--spans_.back().end == spans_.back().first) spans_.pop_back();
}

void CTextSource::PlaceLetters()
{
    places_.resize(text_.size());
    // Elements inside come behind those around them, and so their values hold.
    for (const SLists& lists : lists_) {
        std::size_t letter = 0;
        // The ends were noted before RemoveLastBlank, so one may lie a unit behind the text.
        const std::uint32_t end = std::min(lists.end, std::uint32_t(text_.size()));
        for (std::uint32_t unit = lists.first; unit < end; ++unit) {
            // The second half of a surrogate pair.
            if (unit && (text_[unit] & 0xFC00) == 0xDC00) {
                places_[unit].rotation = places_[unit - 1].rotation;
                continue;
            }
            STextPlace& place = places_[unit];
            if (letter < lists.x.size()) place.x = lists.x[letter];
            if (letter < lists.y.size()) place.y = lists.y[letter];
            if (letter < lists.dx.size()) place.dx = lists.dx[letter];
            if (letter < lists.dy.size()) place.dy = lists.dy[letter];
            // The last rotation holds for all further letters: "10 20" on four letters gives 10,
            // 20, 20, 20. The other lists just run out.
            if (!lists.rotations.empty())
                place.rotation = lists.rotations[std::min(letter, lists.rotations.size() - 1)];
            ++letter;
        }
    }
}

} // namespace QV::SVG
