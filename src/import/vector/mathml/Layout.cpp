// Parts of formulas that stand above, below and beside each other.
#include "fonts/matching/FontMetrics.h"
#include "import/vector/mathml/Group.h"

namespace QV::SVG {

namespace {

// Lays out fractions, roots, scripts, limits and tables of a formula as boxes around a baseline,
// with y growing downwards. The conversion methods derive their own context from that of the
// parent, let ConvertElement put the children into the collection of a CGroup, move the boxes they
// get back into place, and end with Finish. Roots and scripts share a pen that Append moves on, to
// the left in right-to-left formulas. Fractions, limits and tables compute their places from the
// measured edges and use Place.
constexpr std::u16string_view RadicalSign = u"\u221A";
/// Of bars, in em.
constexpr double BarThickness = 0.05;

/// The elements in one, in their order.
std::vector<const XML::Node*> GetElements(const XML::Node& parent)
{
    std::vector<const XML::Node*> elements;
    for (const XML::Node* child = parent.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element) elements.push_back(child);
    return elements;
}

/// For what stands beside, above or below another part.
CMathContext MakeScriptContext(const CMathContext& context, int levels)
{
    // Display style goes off even for 0 levels, which ConvertLimits uses to keep accents at their
    // size. The index of a root goes down by 2.
    CMathContext script(context);
    script.AddScriptLevel(levels);
    script.SetDisplayStyle(false);
    return script;
}

// At a font size of 20 the usual bar is 1 thick, "thin" gives 0.5 and "thick" 2. A text that can't
// be read falls back to the usual one. Negative lengths end at 0, which ConvertFraction takes as
// no bar.
double ReadBarThickness(const XML::Node& fraction, const CMathContext& context)
{
    const double usual = BarThickness * context.GetFontSize();
    const std::u16string_view text = fraction.GetAttributeValue(u"linethickness");
    if (text == u"thin") return usual / 2;
    if (text == u"thick") return usual * 2;
    return std::max(ParseMathLength(text, context.GetUnits(), usual).value_or(usual), 0.0);
}

/// Which part of the free room is in front of it.
double ReadAlignment(const XML::Node& fraction, std::u16string_view name)
{
    const std::u16string_view text = fraction.GetAttributeValue(name);
    // A missing or unknown value centres. Left and right are meant literally, also in
    // right-to-left formulas.
    return text == u"left" ? 0 : text == u"right" ? 1 : 0.5;
}

} // namespace

// The height at which fraction bars and the middle of tables lie, relative to the baseline;
// negative is above it. It is the middle of a box one font size high that reaches below the
// baseline by the descent. With the fallback share of 0.25 and a size of 12 that is (0.25 - 0.5) *
// 12 = -3.
double CMathMLConverter::GetAxis(const CMathContext& context) const
{
    const auto metrics = Graphics::CFontMetrics::CreateFromSystemFont(font_);
    const double share = metrics && metrics->IsValid() ? metrics->GetDescentShare() : 0.25;
    return (share - 0.5) * context.GetScriptFontSize();
}

// Takes the first two children that yield a box as upper and lower part; one without a box is
// skipped, and the next takes its place. With fewer than two there is no bar, and a single part
// stays on the baseline.
MathBoxPtr CMathMLConverter::ConvertFraction(Collection& collection, const XML::Node& element,
                                             const CMathContext& parent)
{
    CMathContext context(parent, element);
    // A fraction in display style only loses that style for its parts, which keep their script
    // level. One that is already inline, such as a fraction within a fraction, makes them a level
    // smaller.
    if (context.IsDisplayStyle())
        context.SetDisplayStyle(false);
    else
        context.AddScriptLevel(1);
    CGroup group(collection);
    std::vector<SMathBox> parts;
    for (const XML::Node* child : GetElements(element))
        if (parts.size() < 2)
            if (const MathBoxPtr box = ConvertElement(group.GetChildren(), *child, context)) parts.push_back(*box);
    if (parts.size() < 2) {
        if (!parts.empty()) group.Place(parts[0], 0, 0);
        return group.Finish(context);
    }
    const SMathBox &upper = parts[0], &lower = parts[1];
    // The axis comes from the parent, because the bar has to line up with the text around the
    // fraction and not with its smaller parts.
    const double thickness = ReadBarThickness(element, context), half = thickness / 2, axis = GetAxis(parent);
    if (element.GetAttributeValue(u"bevelled") == u"true") {
        // Each in its corner, with the bar between them.
        const bool is_reversed = context.IsRightToLeft();
        const SMathBox &left = is_reversed ? lower : upper, &right = is_reversed ? upper : lower;
        const auto get_height = [](const SMathBox& box) { return box.bottom - box.top; };
        // Tells the parts apart by address, so the box has to come in by reference: a copy would
        // always count as the lower one. The upper part ends half a bar above the axis, the lower
        // one begins half a bar below it.
        const auto get_shift = [&](const SMathBox& box) {
            return &box == &upper ? axis - half - box.bottom : axis + half - box.top;
        };
        group.Place(left, -half - left.right, get_shift(left));
        group.Place(right, half - right.left, get_shift(right));
        // Along a slope of 45 degrees a height needs sqrt(2) times its length. With an upper part
        // 8 high and a lower one 10 high, the bar begins 14.1 before the origin and is 25.5 long,
        // so it spans both heights. Its left end is down beside the lower part, or up beside the
        // upper one when reversed.
        const qv_rect bar(-std::numbers::sqrt2 * get_height(is_reversed ? upper : lower), -half,
                          std::numbers::sqrt2 * (get_height(upper) + get_height(lower)), thickness);
        // Turned about the origin first and moved to the axis afterwards; the other way round the
        // move would be turned as well.
        const qv_matrix turn = qv_matrix::Rotation(is_reversed ? 45 : -45) * qv_matrix::Translation(0, axis);
        if (thickness > 0) group.AddBar(bar, context.GetColor(), turn);
        return group.Finish(context);
    }
    const double width = std::max(upper.GetWidth(), lower.GetWidth());
    // Subtracting box.left makes the edge of the box count instead of its origin. A part 8 wide in
    // a width of 20 begins at 0, 6 or 12 for left, centre and right.
    const auto get_left = [&](const SMathBox& box, std::u16string_view name) {
        return (width - box.GetWidth()) * ReadAlignment(element, name) - box.left;
    };
    // By their edges, wherever their own baselines are.
    group.Place(upper, get_left(upper, u"numalign"), axis - half - upper.bottom);
    group.Place(lower, get_left(lower, u"denomalign"), axis + half - lower.top);
    // A thickness of 0 leaves out the bar but keeps the arrangement, as binomial coefficients need
    // it.
    if (thickness > 0) group.AddBar({0, axis - half, width, thickness}, context.GetColor());
    return group.Finish(context);
}

// Appends the sign and then the body at the pen, with a bar above the body. Without a body only
// the sign is drawn, and the pen ends behind it.
void CMathMLConverter::AddRadical(CGroup& group, const SMathBox* body, const CMathContext& context, double& pen)
{
    const double bar = BarThickness * context.GetFontSize();
    const bool is_reversed = context.IsRightToLeft();
    const MathBoxPtr sign = AddText(group.GetChildren(), RadicalSign, context);
    // Room for the bar itself and for a gap of the same thickness below it.
    double top = body ? body->ink_top - 2 * bar : 0;
    if (sign) {
        // As high as the body, from its lowest to its highest point.
        const double height = sign->ink_bottom - sign->ink_top, bottom = body ? body->ink_bottom : sign->ink_bottom;
        // The sign is stretched but not squeezed. If it is 10 high and the body reaches from -20
        // to 5 with a bar of 0.5, top is -21 and the scale 2.6. For a body from -4 to 2 the top
        // moves up from -5 to -8, and the scale stays 1.
        top = std::min(top, bottom - height);
        const double scale = height > 0 ? (bottom - top) / height : 1;
        // Maps the lowest ink of the sign to bottom and the highest to top. Reversed, x becomes
        // right - x, which mirrors the sign within its own width.
        const qv_matrix shape(is_reversed ? -1 : 1, 0, 0, scale, is_reversed ? sign->right : 0,
                              bottom - sign->ink_bottom * scale);
        sign->object->SetMatrix(shape);
        // The box is written anew, since the one from AddText still has the height before
        // stretching.
        group.Append({sign->object, 0, sign->right, top, bottom, top, bottom}, 0, is_reversed, pen);
    }
    if (!body) return;
    group.Append(*body, 0, is_reversed, pen);
    // Append has already moved the pen past the body. Its left edge is therefore a width behind
    // the pen, or at the pen itself when that runs to the left.
    const double left = is_reversed ? pen : pen - body->GetWidth();
    group.AddBar({left, top, body->GetWidth(), bar}, context.GetColor());
}

// The element is laid out as a row of its own, so however many children it has, they stand under
// one sign.
MathBoxPtr CMathMLConverter::ConvertSqrt(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    const CMathContext context(parent, element);
    CGroup group(collection);
    const SMathBox body = LayoutRow(group.GetChildren(), element, context);
    double pen = 0;
    AddRadical(group, &body, context, pen);
    return group.Finish(context);
}

// The first child is the body and the second the index, but the index is placed first because it
// stands in front of the sign. Further children are ignored, and without any the group stays
// empty.
MathBoxPtr CMathMLConverter::ConvertRoot(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    const CMathContext context(parent, element);
    CGroup group(collection);
    const std::vector<const XML::Node*> children = GetElements(element);
    if (children.empty()) return group.Finish(context);
    double pen = 0;
    // The index is raised by a quarter of the font size and moves the pen on, so that the sign
    // begins behind it.
    if (children.size() > 1)
        if (const MathBoxPtr index = ConvertElement(group.GetChildren(), *children[1], MakeScriptContext(context, 2)))
            group.Append(*index, -0.25 * context.GetFontSize(), context.IsRightToLeft(), pen);
    const MathBoxPtr body = ConvertElement(group.GetChildren(), *children[0], context);
    AddRadical(group, body ? &*body : nullptr, context, pen);
    return group.Finish(context);
}

// Sets one pair as a column at the pen and moves the pen once, by the wider of the two. Either
// script may be null or yield no box; the other is then placed alone.
void CMathMLConverter::AddScripts(CGroup& group, const SScripts& scripts, const CMathContext& context, bool is_before,
                                  double& pen)
{
    const CMathContext small = MakeScriptContext(context, 1);
    const auto convert = [&](const XML::Node* script) {
        return script ? ConvertElement(group.GetChildren(), *script, small) : std::nullopt;
    };
    const MathBoxPtr lower = convert(scripts.lower), upper = convert(scripts.upper);
    // The shift grows if the scripts would touch. At a font size of 10 with a rise of 2.5, an
    // upper one whose ink ends at 0 and a lower one whose ink begins at -5 need 0 - 2.5 + 0.5 + 5
    // = 3 instead of the usual 1.
    double drop = scripts.drop;
    // Two that stand above each other keep apart.
    if (lower && upper)
        drop = std::max(drop, upper->ink_bottom - scripts.rise + BarThickness * context.GetFontSize() - lower->ink_top);
    const double lower_width = lower ? lower->GetWidth() : 0, upper_width = upper ? upper->GetWidth() : 0,
                 width = std::max(lower_width, upper_width);
    const int forwards = context.IsRightToLeft() ? -1 : 1;
    const auto place = [&](const SMathBox& box, double dy) {
        // Close to what they belong to.
        double start = is_before ? pen + forwards * (width - box.GetWidth()) : pen;
        // Append moves start, a copy, so both scripts begin from the same pen. In front of the
        // base the narrower one is pushed towards it: 6 wide in a column of 10, it begins 4
        // further on.
        group.Append(box, dy, context.IsRightToLeft(), start);
    };
    if (lower) place(*lower, drop);
    if (upper) place(*upper, -scripts.rise);
    pen += forwards * width;
}

// Reads the children as base, then scripts, and sorts these into pairs in front of and behind the
// base. From base, a, b, mprescripts, c, d come the pair c, d in front and a, b behind.
MathBoxPtr CMathMLConverter::ConvertScripts(Collection& collection, const XML::Node& element,
                                            const CMathContext& parent, bool has_lower, bool has_upper)
{
    const CMathContext context(parent, element);
    const auto read = [&](std::u16string_view name, double usual) {
        return ParseMathLength(element.GetAttributeValue(name), context.GetUnits(), usual).value_or(usual);
    };
    const double drop = read(u"subscriptshift", 0.1 * context.GetFontSize()),
                 rise = read(u"superscriptshift", 0.25 * context.GetFontSize());
    const std::vector<const XML::Node*> children = GetElements(element);
    std::vector<SScripts> before, behind;
    // Only one element has more than one pair, and some in front of what they belong to.
    std::vector<SScripts>* pairs = &behind;
    // The index moves on inside the loop. Each round for mmultiscripts takes at least one child as
    // long as has_lower or has_upper is set; with neither it would stand still.
    for (std::size_t index = 1; index < children.size();) {
        const auto begins_others = [&] { return children[index]->GetLocalName() == u"mprescripts"; };
        if (begins_others()) {
            pairs = &before;
            ++index;
            continue;
        }
        // Null where this kind of element has no such script, the children are used up or
        // mprescripts follows, so a pair may stay incomplete without taking a child from the next
        // group.
        const auto take = [&](bool is_there) {
            return is_there && index < children.size() && !begins_others() ? children[index++] : nullptr;
        };
        // Lower is taken before upper, in the order in which the children are written.
        const XML::Node *lower = take(has_lower), *upper = take(has_upper);
        pairs->push_back({lower, upper, drop, rise});
        if (element.GetLocalName() != u"mmultiscripts") break;
    }
    CGroup group(collection);
    double pen = 0;
    // The pen passes the pairs in front, the base and the pairs behind in this order, so a base
    // without a box simply leaves no room between them.
    for (const SScripts& scripts : before) AddScripts(group, scripts, context, true, pen);
    if (!children.empty())
        if (const MathBoxPtr base = ConvertElement(group.GetChildren(), *children[0], context))
            group.Append(*base, 0, context.IsRightToLeft(), pen);
    for (const SScripts& scripts : behind) AddScripts(group, scripts, context, false, pen);
    return group.Finish(context);
}

// Centres base, lower and upper on the widest of them. The base keeps its baseline, which becomes
// that of the whole.
MathBoxPtr CMathMLConverter::ConvertLimits(Collection& collection, const XML::Node& element, const CMathContext& parent,
                                           bool has_lower, bool has_upper)
{
    const CMathContext context(parent, element);
    const double gap = 0.1 * context.GetFontSize();
    const std::vector<const XML::Node*> children = GetElements(element);
    CGroup group(collection);
    const auto convert = [&](std::size_t index, std::u16string_view accent) -> MathBoxPtr {
        if (index >= children.size()) return {};
        const bool is_accent = element.GetAttributeValue(accent) == u"true";
        return ConvertElement(group.GetChildren(), *children[index], MakeScriptContext(context, is_accent ? 0 : 1));
    };
    const MathBoxPtr base =
        children.empty() ? std::nullopt : ConvertElement(group.GetChildren(), *children[0], context);
    const MathBoxPtr lower = has_lower ? convert(1, u"accentunder") : std::nullopt;
    // Without a lower part the upper one is the second child, otherwise the third.
    const MathBoxPtr upper = has_upper ? convert(has_lower ? 2 : 1, u"accent") : std::nullopt;
    double width = 0;
    for (const MathBoxPtr* box : {&base, &lower, &upper})
        if (*box) width = std::max(width, (*box)->GetWidth());
    const auto place = [&](const SMathBox& box, double dy) {
        group.Place(box, (width - box.GetWidth()) / 2 - box.left, dy);
    };
    const SMathBox middle = base.value_or(SMathBox());
    if (base) place(*base, 0);
    // Measured from ink to ink. If the ink of the base begins at -7, the gap is 1 and the ink of
    // the upper part ends at 0, the upper part moves to -7 - 1 - 0 = -8.
    if (lower) place(*lower, middle.ink_bottom + gap - lower->ink_top);
    if (upper) place(*upper, middle.ink_top - gap - upper->ink_bottom);
    return group.Finish(context);
}

// Works in two passes, since a column is only as wide as its widest cell in any row: the first
// converts and measures all cells, the second places them. Every child element counts as a row and
// each of its child elements as a cell.
MathBoxPtr CMathMLConverter::ConvertTable(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    CMathContext context(parent, element);
    const std::u16string_view display = element.GetAttributeValue(u"displaystyle");
    if (display == u"true" || display == u"false") context.SetDisplayStyle(display == u"true");
    const double column_gap = 0.8 * context.GetFontSize(), row_gap = 0.4 * context.GetFontSize();

    CGroup table(collection);
    struct SRow {
        std::vector<SMathBox> cells;
        double top = 0, bottom = 0;
    };
    std::vector<SRow> rows;
    std::vector<double> widths;
    for (const XML::Node* child : GetElements(element)) {
        SRow& row = rows.emplace_back();
        const CMathContext row_context(context, *child);
        for (const XML::Node* cell : GetElements(*child)) {
            // A cell without a box still takes its column, so that those behind it don't move up.
            const SMathBox box = ConvertElement(table.GetChildren(), *cell, row_context).value_or(SMathBox());
            // One new column is enough, because a row grows by one cell at a time.
            if (widths.size() <= row.cells.size()) widths.push_back(0);
            widths[row.cells.size()] = std::max(widths[row.cells.size()], box.GetWidth());
            // Top and bottom begin at 0, so the baseline lies within the row even if all its cells
            // are above or below it.
            row.top = std::min(row.top, box.top);
            row.bottom = std::max(row.bottom, box.bottom);
            row.cells.push_back(box);
        }
    }
    // The loop adds a gap for each row, one more than there are between them. Two rows of 10 with
    // a gap of 4 give -4 + 14 + 14 = 24.
    double height = rows.empty() ? 0 : -row_gap;
    for (const SRow& row : rows) height += row.bottom - row.top + row_gap;
    // Half of the table is above the axis. With a height of 24 and an axis of -2.5 it reaches from
    // -14.5 to 9.5.
    double y = GetAxis(context) - height / 2;
    for (const SRow& row : rows) {
        double x = 0;
        for (std::size_t column = 0; column < row.cells.size(); ++column) {
            const SMathBox& cell = row.cells[column];
            const double place = x + (widths[column] - cell.GetWidth()) / 2 - cell.left;
            // Puts the baseline of the row at y - row.top, the same for all its cells, so that its
            // highest cell touches y.
            table.Place(cell, place, y - row.top);
            x += widths[column] + column_gap;
        }
        y += row.bottom - row.top + row_gap;
    }
    return table.Finish(context);
}

} // namespace QV::SVG
