/*
 * Walks the tree of a formula, makes objects for its elements and works out how much room they
 * take. Convert starts with the row of "math"; from there ConvertElement finds the handler for a
 * child, which makes its objects in the collection it is given and returns their box, and the
 * caller moves that box to its place. Contexts go down as copies and boxes come back up. Positions
 * in a group count from the start of its own baseline, so an outer group can move an inner one as
 * a whole.
 */
#include "import/vector/mathml/Converter.h"

#include "content/objects/RichText.h"
#include "import/vector/Limits.h"
#include "import/vector/mathml/Group.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::SVG {

using namespace Content;

CMathMLConverter::CMathMLConverter(CRichContent& content, const SFontChoice& font, double font_size)
    : content_(content),
      font_(font),
      font_size_(font_size)
{}

MathBoxPtr CMathMLConverter::Convert(const XML::Node& math, double resolution)
{
    if (math.GetType() != XML::NodeType::Element || math.GetLocalName() != u"math") return {};
    const CMathContext context(resolution, font_size_, math);
    // Reads colours and direction of "math" a second time, which changes nothing, as both are set
    // rather than added to.
    const SMathBox box = LayoutRow(content_.GetObjects(), math, context);
    return box.HasInk() ? MathBoxPtr(box) : std::nullopt;
}

CMathMLConverter::Handler CMathMLConverter::FindHandler(const XML::Node& element)
{
    using Self = CMathMLConverter;
    // Must stay sorted by name, because the search below halves the range; an entry out of order
    // may not be found. Elements that share ConvertRow show their children side by side.
    static constexpr std::pair<std::u16string_view, Handler> handlers[] = {
        {u"maction", &Self::ConvertRow},
        {u"maligngroup", &Self::ConvertRow},
        {u"malignmark", &Self::ConvertRow},
        {u"menclose", &Self::ConvertRow},
        {u"merror", &Self::ConvertRow},
        {u"mfenced", &Self::ConvertFenced},
        {u"mfrac", &Self::ConvertFraction},
        {u"mi", &Self::ConvertToken},
        {u"mlabeledtr", &Self::ConvertRow},
        {u"mlongdiv", &Self::ConvertRow},
        {u"mmultiscripts", &Self::ConvertSubSup},
        {u"mn", &Self::ConvertToken},
        {u"mo", &Self::ConvertToken},
        {u"mover", &Self::ConvertOver},
        {u"mpadded", &Self::ConvertRow},
        {u"mphantom", &Self::ConvertPhantom},
        {u"mroot", &Self::ConvertRoot},
        {u"mrow", &Self::ConvertRow},
        {u"ms", &Self::ConvertToken},
        {u"mscarries", &Self::ConvertRow},
        {u"mscarry", &Self::ConvertRow},
        {u"msgroup", &Self::ConvertRow},
        {u"msline", &Self::ConvertRow},
        {u"mspace", &Self::ConvertSpace},
        {u"msqrt", &Self::ConvertSqrt},
        {u"msrow", &Self::ConvertRow},
        {u"mstack", &Self::ConvertRow},
        {u"mstyle", &Self::ConvertStyle},
        {u"msub", &Self::ConvertSub},
        {u"msubsup", &Self::ConvertSubSup},
        {u"msup", &Self::ConvertSup},
        {u"mtable", &Self::ConvertTable},
        {u"mtd", &Self::ConvertRow},
        {u"mtext", &Self::ConvertToken},
        {u"mtr", &Self::ConvertRow},
        {u"munder", &Self::ConvertUnder},
        {u"munderover", &Self::ConvertUnderOver},
        {u"semantics", &Self::ConvertSemantics},
    };
    if (element.GetType() != XML::NodeType::Element) return nullptr;
    const std::u16string_view name = element.GetLocalName();
    const auto handler = std::ranges::lower_bound(handlers, name, {}, &std::pair<std::u16string_view, Handler>::first);
    // The search gives the first name that isn't smaller, which may be another one, so the names
    // are compared again. Names that the table lacks, such as "annotation", get null and are left
    // out by ConvertElement.
    return handler == std::end(handlers) || handler->first != name ? nullptr : handler->second;
}

MathBoxPtr CMathMLConverter::ConvertElement(Collection& collection, const XML::Node& element,
                                            const CMathContext& context)
{
    const Handler handler = FindHandler(element);
    if (!handler) return {};
    // Handlers come back here for the children, so the recursion is as deep as the document nests.
    // The guard has to live until the handler returns.
    const CDepthGuard depth(depth_, Limits::DrawingDepth);
    return (this->*handler)(collection, element, context);
}

// Adds exactly one object to `collection`, a group, even when no child gives a box; ConvertPhantom
// relies on that. Text directly in the row has no handler and is skipped.
SMathBox CMathMLConverter::LayoutRow(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    CMathContext context(parent, element);
    context.ApplyDir(element);
    CGroup row(collection);
    double pen = 0;
    // Children are made in the row's own collection, since Append sets their place relative to the
    // row. From right to left the pen runs into negative x, and the box with it.
    for (const XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling())
        if (const MathBoxPtr box = ConvertElement(row.GetChildren(), *child, context))
            row.Append(*box, 0, context.IsRightToLeft(), pen);
    return row.Finish(context);
}

/// The letters of a text, as far as they are wide, and the ink.
static SMathBox MeasureText(const CRichText& text)
{
    // Lines of formulas stand closer than those of texts, for which fonts say how high they are.
    constexpr double usual_ascent = 0.8, usual_descent = 0.25, room = 0.05;
    SMathBox box;
    for (const TextRunPtr& run : text.GetRuns().GetList()) {
        const double size = run->style->GetFontSize();
        const ISmartPtr<Graphics::CFontMetrics> metrics = run->style->GetTextFont().GetMetrics();
        const Text::FacePtr face = metrics ? metrics->GetFace() : nullptr;
        if (!face) continue;
        for (const Text::ShapedGlyph& glyph :
             Text::ShapeText(*face, run->text, Text::GetBidiLevels(run->text, false))) {
            const qv_rect ink = face->GetOutline(glyph.glyph).GetBounds();
            // Outlines are in parts of an em with y upwards, so the signs turn and the highest
            // point becomes the top.
            if (ink.height > 0)
                box.IncludeInk(-(ink.GetMaxY() + glyph.offset_y) * size, -(ink.y + glyph.offset_y) * size);
            // Accents that combine with the letter before them have no room of their own.
            if (glyph.advance == 0 && box.right == 0 && !ink.IsEmpty())
                box.left = ink.x * size, box.right = ink.GetMaxX() * size;
            else
                box.right += glyph.advance * size;
        }
        box.top = std::min(box.top, -usual_ascent * size);
        box.bottom = std::max(box.bottom, usual_descent * size);
        if (!box.HasInk()) continue;
        // Tall signs push the lines apart. At size 10, ink from -11 to 4 goes beyond the usual -8
        // and 2.5, and with 0.5 of room on each side the box reaches from -11.5 to 4.5.
        box.top = std::min(box.top, box.ink_top - room * size);
        box.bottom = std::max(box.bottom, box.ink_bottom + room * size);
    }
    return box;
}

MathBoxPtr CMathMLConverter::AddText(Collection& collection, std::u16string_view text, const CMathContext& context)
{
    // Before the object is made, so that an empty text leaves none behind.
    if (text.empty()) return {};
    auto& object = static_cast<CRichText&>(collection.CreateObject(collection.GetCount(), ObjectType::Text));
    ITextStyle& style = content_.CreateDefaultTextStyle();
    style.SetFontByName(font_.family, context.GetScriptFontSize(), GetWeight(font_.style), GetSlant(font_.style) != 0,
                        GetStretch(font_.style));
    style.SetFillColor(context.GetColor());
    object.InsertText(0, text, &style);
    // Only after the text is in, because the measuring goes through the runs of the object.
    SMathBox box = MeasureText(object);
    box.object = &object;
    return box;
}

MathBoxPtr CMathMLConverter::ConvertToken(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    CMathContext context(parent);
    context.ApplyTokenAttributes(element);
    CGroup token(collection);
    const auto add_text = [&](const XML::Node& node) {
        return AddText(token.GetChildren(), NormalizeMathText(XML::GetInnerText(&node)), context);
    };
    // One child with a handler is enough to make the token a row. Otherwise the text of all its
    // nodes becomes a single object, so letters are shaped together.
    bool is_row = false;
    for (const XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling())
        is_row |= FindHandler(*child) != nullptr;
    if (!is_row) {
        if (const MathBoxPtr text = add_text(element)) token.Place(*text, 0, 0);
        return token.Finish(context);
    }
    // Programs put whole formulas into one sign, such as an equals sign with an exclamation mark above.
    double pen = 0;
    for (const XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling()) {
        const MathBoxPtr box =
            FindHandler(*child) ? ConvertElement(token.GetChildren(), *child, context) : add_text(*child);
        // Blanks between the elements become an empty text, for which add_text gives no box.
        if (box) token.Append(*box, 0, context.IsRightToLeft(), pen);
    }
    return token.Finish(context);
}

MathBoxPtr CMathMLConverter::ConvertStyle(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    CMathContext context(parent);
    context.ApplyStyleAttributes(element);
    // LayoutRow reads only colours and direction again, not "mathsize", so "big" adds its one
    // point just once.
    return LayoutRow(collection, element, context);
}

MathBoxPtr CMathMLConverter::ConvertRow(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    return LayoutRow(collection, element, parent);
}

// Makes no object, only room. A negative width is allowed: "negativethinmathspace" at 12 points
// gives -2, and Append then moves the pen back over what came before.
MathBoxPtr CMathMLConverter::ConvertSpace(Collection&, const XML::Node& element, const CMathContext& parent)
{
    const auto read = [&](std::u16string_view name) {
        return ParseMathLength(element.GetAttributeValue(name), parent.GetUnits(), parent.GetFontSize()).value_or(0);
    };
    SMathBox box;
    box.right = read(u"width");
    // Heights count upwards from the baseline, while y grows downwards.
    box.top = -read(u"height");
    box.bottom = read(u"depth");
    return box;
}

MathBoxPtr CMathMLConverter::ConvertPhantom(Collection& collection, const XML::Node& element,
                                            const CMathContext& parent)
{
    SMathBox box = LayoutRow(collection, element, parent);
    // The row's group is the last object, as LayoutRow has just added it, and its parts go with
    // it. The box keeps the size, but its pointer has to be cleared, or Place would move an object
    // that is gone.
    collection.Remove(collection.GetCount() - 1);
    box.object = nullptr;
    return box;
}

// The others say the same in other languages.
MathBoxPtr CMathMLConverter::ConvertSemantics(Collection& collection, const XML::Node& element,
                                              const CMathContext& parent)
{
    // Blanks may stand before the first element. No group is made here: the child's box is passed
    // on as it is.
    const XML::Node* child = element.GetFirstChild();
    while (child && child->GetType() != XML::NodeType::Element) child = child->GetNextSibling();
    return child ? ConvertElement(collection, *child, parent) : std::nullopt;
}

MathBoxPtr CMathMLConverter::ConvertFenced(Collection& collection, const XML::Node& element, const CMathContext& parent)
{
    const CMathContext context(parent, element);
    // A missing attribute gives the usual sign, but an empty one stays empty, and AddText then
    // adds nothing. So a fence can be left out with "open" set to an empty text.
    const auto read = [&](std::u16string_view name, std::u16string_view usual) {
        const XML::Attribute* attribute = element.FindAttribute(name);
        return attribute ? NormalizeMathText(attribute->GetValue()) : std::u16string(usual);
    };
    std::u16string separators = read(u"separators", u",");
    std::erase(separators, u' ');
    CGroup row(collection);
    double pen = 0;
    const auto append = [&](const MathBoxPtr& box) {
        if (box) row.Append(*box, 0, context.IsRightToLeft(), pen);
    };
    append(AddText(row.GetChildren(), read(u"open", u"("), context));
    std::size_t index = 0;
    for (const XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling()) {
        // Blanks between the elements must not count, or they would get separators.
        if (child->GetType() != XML::NodeType::Element) continue;
        // The last separator stands for all further ones.
        if (index && !separators.empty())
            append(AddText(row.GetChildren(), separators.substr(std::min(index, separators.size()) - 1, 1), context));
        append(ConvertElement(row.GetChildren(), *child, context));
        ++index;
    }
    append(AddText(row.GetChildren(), read(u"close", u")"), context));
    return row.Finish(context);
}

} // namespace QV::SVG
