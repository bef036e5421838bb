// Texts and pictures of a page.
#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "html/layout/ContentWalk.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Dom.h"
#include "platform/Log.h"
#include "platform/text/TextHelpers.h"

#include <cmath>

namespace QV::XHTML {

/// Old books count their pictures in decimals, newer ones in base 32.
static std::u16string MakeBookPicturePath(std::u16string_view index)
{
    constexpr std::u16string_view digits = u"0123456789ABCDEFGHIJKLMNOPQRSTUV";
    std::u16string path;
    // Digits come from the last to the first, so each goes in front: 45 gives 45 % 32 = 13, a D,
    // then a 1, and so "1D". Zero, or an index that can't be read, still passes once because the
    // path is empty, and gives "0".
    for (auto number = ParseNumber<std::uint32_t>(ToUtf8(index)).value_or(0); number || path.empty(); number /= 32)
        path.insert(path.begin(), digits[number % 32]);
    return u"kindle:embed:" + path;
}

void CContentWalk::BreakLine(const IStyle& style, CXHTMLPlaceContext& context)
{
    if (!context.FlushLine(BreaksLines())) context.NewLine(style.GetLineHeight());
}

void CContentWalk::AddText(CEntity& element, CXHTMLPlaceContext& context)
{
    const IStyle& style = *element.GetStyle();
    // Pages close gaps by letters without a size.
    constexpr double smallest = 0.01;
    // Written as a negation so that a size that isn't a number is left out, too.
    if (!(style.GetFontSize() >= smallest)) return;
    const bool is_added = element.GetElementKind() == ElementKind::Pseudo;
    // Text of pseudo elements is taken from a budget of the document, counted before soft hyphens
    // go. When that doesn't cover it, the whole text is dropped.
    if (is_added && !source_.GetDocument().GetBudget().added_text.TryTake(element.GetText().size())) return;
    const bool keeps_blanks = style.GetWhiteSpace() == WhiteSpace::Pre;
    std::u16string text = element.GetText();
    std::erase(text, u'\u00AD');
    if (!keeps_blanks && context.SwallowsSpace() && text.starts_with(u' ')) text.erase(0, 1);

    // Each \r ends a line. "ab\r\rc" gives the fragment "ab", two breaks and the fragment "c": an
    // empty stretch makes no fragment, but its break still counts.
    for (std::size_t first = 0; first < text.size();) {
        const std::size_t end = std::min(text.find(u'\r', first), text.size());
        if (end > first) {
            const auto fragment =
                MakeRef<CContentFragment>(std::u16string_view(text).substr(first, end - first),
                                          &text_styles_.Get(style), element.GetStylePtr(), GetAnchor());
            if (context.IsBlockStart()) {
                const double indent = context.GetCurrentBlockStyle().GetTextIndent(context.GetBlockWidth());
                // An indent above nine tenths of the room is ignored, such as 95 of 100. The block
                // start is cleared either way, so later fragments don't get the indent.
                if (indent <= 0.9 * context.GetAvailableWidth()) fragment->SetInsets(indent, 0);
                context.ClearBlockStart();
            }
            context.AddFragment(fragment);
        }
        if (end < text.size()) BreakLine(style, context);
        first = end + 1;
    }
}

ImagePtr CContentWalk::LoadPicture(CEntity& element, double limit)
{
    std::u16string path;
    if (HasLayoutFlag(LayoutFlag::FB2)) {
        path = element.GetAddress(settings_.link_attribute);
    } else {
        path = element.GetAddress(u"src");
        if (path.empty() && settings_.layout_flags)
            if (const std::u16string index = element.GetAttributeW(u"recindex"); !index.empty())
                path = MakeBookPicturePath(index);
    }
    return source_.LoadImage(path, limit, element.GetStyle()->GetResolution(true));
}

void CContentWalk::AddPicture(CEntity& element, CXHTMLPlaceContext& context)
{
    PlacePicture(LoadPicture(element, std::min(context.GetAvailableWidth(), settings_.size.height)), element, context);
}

double CContentWalk::MeasurePicture(CEntity& element)
{
    const ImagePtr picture = LoadPicture(element, std::min(settings_.size.width, settings_.size.height));
    if (!picture) return 0;
    const qv_size size = picture->GetSize();
    const double height = element.GetStyle()->GetHeight(0, true);
    // A height from the style takes the width along: 200 by 100 at a height of 50 is 100 wide. A
    // `widest` of 0 sets no limit.
    const double width = height > 0 && size.height > 0 ? size.width * height / size.height : size.width;
    const double widest = element.GetStyle()->GetMaxWidth(0).value_or(0);
    return widest > 0 ? std::min(width, widest) : width;
}

/// Drawings and formulas look like the text around them where they say nothing else.
static XML::Node& TakeTextLook(CEntity& element, bool is_formula)
{
    XML::Node& node = element.GetNode();
    const IStyle& style = *element.GetStyle();
    const auto set = [&](std::u16string_view name, const std::u16string& value) {
        // What the element says itself wins. The values go into the node that the drawing is made
        // from, so this has to come before CreateFromFormula and CreateFromSvg.
        if (!node.FindAttribute(name)) node.SetAttribute(name, value);
    };
    const CColorValue color = style.GetColor();
    std::u16string text = u"#";
    for (const float part : color.GetFloats().first(3))
        Ascii::AppendHex(text, std::uint32_t(std::lround(part * 255)), 2, Ascii::SmallDigits);
    set(is_formula ? u"mathcolor" : u"color", text);
    set(is_formula ? u"mathsize" : u"font-size", WidenString(FormatShortest(style.GetFontSize()) + "pt"));
    if (!is_formula) set(u"font-family", style.GetFontFamily());
    return node;
}

void CContentWalk::AddDrawing(CEntity& element, CXHTMLPlaceContext& context)
{
    ImagePtr drawing;
    CRCDocProvider& document = source_.GetDocument();
    try {
        const bool is_formula = element.GetTagName() == "math";
        XML::Node& node = TakeTextLook(element, is_formula);
        drawing = is_formula
                      ? CXHTMLImage::CreateFromFormula(node, document)
                      : CXHTMLImage::CreateFromSvg(node, context.GetAvailableWidth(), source_.GetLoader(), document);
    } catch (const CException& error) {
        // Lack of memory goes on to the caller. After other errors of this kind the drawing stays
        // null, and PlacePicture still runs, since it closes the block that PassBlock opened.
        if (error.GetCode() == Error::OutOfMemory) throw;
        Log::WriteLine(4, "XHTML drawing is wrong: ", error.GetCode());
    }
    PlacePicture(drawing, element, context);
}

/// What the style says of the size; `width` and `height` are those of the picture. Percents count from `room`.
static qv_size ApplySize(const IStyle& style, qv_size size, const qv_size& room)
{
    // A height in percent gives way to a width: with both, `height` is 0 here and follows from the
    // picture's shape below.
    const double width = style.GetWidth(room.width, true), part = style.GetHeightFraction();
    // Nothing says how high its place will be, unless a page does.
    const double height = part <= 0   ? style.GetHeight(0, true)
                          : width > 0 ? 0
                                      : part * style.GetHeightBase(room.height);
    // For a picture of 400 by 200, a width of 100 gives 100 by 50, a height of 100 gives 200 by
    // 100, and both together may stretch it. The divisions need sides above 0, which PlacePicture
    // checks before.
    if (width > 0 && height > 0)
        size = {width, height};
    else if (width > 0)
        size = {width, size.height * width / size.width};
    else if (height > 0)
        size = {size.width * height / size.height, height};
    // A height set by the style stays when the width is cut. Otherwise it shrinks in step: 400 by
    // 200 with a `widest` of 100 becomes 100 by 50.
    const double widest = style.GetMaxWidth(room.width).value_or(0);
    if (widest <= 0 || size.width <= widest) return size;
    return {widest, height > 0 ? size.height : size.height * widest / size.width};
}

void CContentWalk::PlacePicture(const ImagePtr& picture, CEntity& element, CXHTMLPlaceContext& context)
{
    const IStyle& style = *element.GetStyle();
    const bool floats = style.GetFloat() != FloatSide::None;
    const bool is_block = element.IsBlockDisplay() && !floats;
    const double room = context.GetAvailableWidth(), page = settings_.size.height;
    qv_size size = picture ? picture->GetSize() : qv_size();
    if (size.width > 0 && size.height > 0) {
        const bool is_free = HasLayoutFlag(LayoutFlag::FB2);
        // The block has taken its part of the room already.
        if (!is_free) size = ApplySize(style, size, {is_block ? context.GetBlockWidth() : room, page});
        if (is_free || HasImportFlag(ImportFlag::ShrinkPictures | ImportFlag::FitPictures)) {
            // The 1.0 keeps small pictures from growing. 600 by 300 in a room of 300 and a page of
            // 400 is scaled by 0.5, to 300 by 150.
            const double scale = std::min({1.0, room / size.width, page / size.height});
            size = {size.width * scale, size.height * scale};
        }
        // In a line the fragment itself has to hold the insets. They are added after the scaling,
        // which is for the picture alone.
        if (!is_block) {
            size.width += style.GetLeftInset(room) + style.GetRightInset(room);
            size.height += style.GetTopInset(room) + style.GetBottomInset(room);
        }
        context.AddFragment(MakeRef<CContentFragment>(picture, element.GetStylePtr(), GetAnchor(), size));
        // A float leaves the start of the block as it is, so text behind it can still get the
        // indent in AddText.
        if (!floats) context.ClearBlockStart();
    }
    if (!is_block) return;
    // PassBlock opened this block, and it has to be closed even without a picture. The line goes
    // first, while its block is still the current one.
    FlushLine(context);
    context.CloseBlock();
}

} // namespace QV::XHTML
