// Drawings as forms: what they show, and how large they are.
#include "base/Ascii.h"
#include "base/Unicode.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Dom.h"
#include "platform/documents/DocLoader.h"
#include "platform/graphics/BitmapData.h"

using namespace QV;
using namespace QV::PDF;

namespace {

// Puts the content into a root element that knows both href and xlink:href. The default viewBox of
// 100 by 100 lets the tests below use drawing coordinates as pixels. Attributes use single quotes,
// which saves escaping in the C++ literals.
std::string Wrap(std::string_view content, std::string_view attributes = "viewBox='0 0 100 100'")
{
    return "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' " +
           std::string(attributes) + '>' + std::string(content) + "</svg>";
}

// An empty size leaves the size to the drawing. Without a loader, nothing outside the drawing can
// be fetched. The document belongs to the caller, who keeps it while looking at the form.
ISmartPtr<IXOForm> Import(CDom& document, std::string_view drawing, const qv_size& size = {},
                          ILoadProvider* loader = nullptr)
{
    return document.GetDocProps().ImportSVGStream(Tools::MakeStream(drawing), 0, size, 0, loader);
}

/// The colour at a place that is counted from the upper left corner, as "rrggbb".
std::string GetColor(IXOForm& form, std::uint32_t x, std::uint32_t y)
{
    const ISmartPtr<Graphics::IBitmapData> picture = form.RenderToBitmap({}, nullptr, 0);
    // Pixels take three bytes each. Nothing checks the place, so x and y have to lie inside the
    // picture.
    const std::uint8_t* pixel = picture->GetRow(y) + 3 * std::size_t(x);
    std::string color;
    // Small digits, two for each part, so that the result can be compared directly with the
    // expected strings.
    for (int part = 0; part < 3; ++part) Ascii::AppendHex(color, pixel[part], 2, Ascii::SmallDigits);
    return color;
}

// The document is a local variable here and stays alive until the form has been rendered.
std::string GetColor(const std::string& drawing, std::uint32_t x, std::uint32_t y, ILoadProvider* loader = nullptr)
{
    CDom document;
    return GetColor(*Import(document, drawing, {}, loader), x, y);
}

} // namespace

// Each case looks at one pixel, chosen so that a wrong reading gives a different colour. Where a
// value makes no sense, the attribute must count as absent: stroke-width='thick' falls back to the
// 20 of its group, so the line at y = 50 reaches from 40 to 60 and covers y = 57. The same holds
// for paint-order: 'fill fill' inside a group with 'stroke' leaves the inherited order in force,
// while 'normal' is valid and replaces it.
TEST(SvgImport, DrawsWhatBrowsersDraw)
{
    // Black is the default fill, so it shows that a shape was drawn without a paint of its own.
    // White is the untouched background and shows that nothing was drawn at that place.
    constexpr std::string_view white = "ffffff", red = "ff0000", lime = "00ff00", blue = "0000ff", black = "000000";
    // Lengths in gradients and patterns are fractions of the painted box unless units say
    // otherwise. A pattern of .5 on a box of 100 repeats after 50, so x = 87 lies 37 into its
    // tile, in the blue half that starts at 25. In the reflected gradient a period is 20 wide and
    // starts at 40: red to 45, blue to 60, then mirrored, blue to 75. So 72 is blue, while 2 lies
    // in a forward period that is red from 0 to 5.
    struct {
        // Clips and masks work on the box of the element that uses them: half of a group 40 wide
        // starting at x = 20 ends at 40, so x = 50 is cut off. The shapes in a clip add up even
        // where they overlap and run in opposite directions, and an empty clip hides everything. A
        // mask counts brightness by default, which is why its shapes are filled with white or
        // turned white by a filter. With mask-type='alpha' a black shape lets the drawing through
        // as well.
        const char* content;
        // Marker places follow from the reference point, the direction and the line width. For
        // auto-start-reverse, a mark of 9 by 2 is doubled by the line width to 18 by 4 and turned
        // half round at (50, 50), so it covers x from 32 to 50 and y from 46 to 50, with (40, 48)
        // inside. For 0.25turn, the 20 by 9 mark at (50, 50) points down and covers x from 41 to
        // 50 and y from 50 to 70.
        std::uint32_t x, y;
        std::string_view color;
    } const cases[] = {
        // Structure.
        {"<g fill='red'><rect width='50' height='50'/></g>", 20, 20, red},
        {"<g display='none'><rect width='50' height='50' display='inline'/></g>", 20, 20, white},
        {"<symbol id='s' viewBox='0 0 1 1'><rect width='1' height='1'/></symbol>"
         "<use href='#s' x='50' width='50' height='50' fill='red'/>",
         75, 25, red},
        {"<svg x='50' y='50' width='20' height='20'><rect width='50' height='50'/></svg>", 60, 60, black},
        {"<svg x='50' y='50' width='20' height='20'><rect width='50' height='50'/></svg>", 80, 60, white},
        {"<g display='none'><rect id='r' width='50' height='50'/></g><use xlink:href='#r'/>", 20, 20, black},
        {"<switch><rect systemLanguage='en' width='99' height='99' fill='red'/><rect width='99' height='99'/></switch>",
         20, 20, black},
        // Paint.
        {"<g color='red'><rect width='50' height='50' fill='CurrentColor'/></g>", 20, 20, red},
        {"<rect width='50' height='50' fill='url(#none) lime'/>", 20, 20, lime},
        {"<rect width='50' height='50' fill='nonsense'/>", 20, 20, black},
        {"<line x1='50' x2='50' y2='99' stroke='red' stroke-width='0'/>", 50, 50, white},
        {"<path d='M0 50H99' stroke='red' stroke-width='9' stroke-dasharray='0'/>", 50, 50, red},
        {"<linearGradient id='g'><stop stop-color='red'/><stop offset='.5' stop-color='red'/>"
         "<stop offset='.5' stop-color='blue'/></linearGradient><rect x='20' width='60' height='60' fill='url(#g)'/>",
         70, 20, blue},
        // Blue from a quarter of each period on: the second one runs backwards, and so does the one before the first.
        {"<linearGradient id='g' x1='.4' x2='.6' spreadMethod='reflect'><stop stop-color='red'/><stop offset='.25' "
         "stop-color='red'/><stop offset='.25' stop-color='blue'/></linearGradient>"
         "<rect width='100' height='100' fill='url(#g)'/>",
         72, 20, blue},
        {"<linearGradient id='g' x1='.4' x2='.6' spreadMethod='reflect'><stop stop-color='red'/><stop offset='.25' "
         "stop-color='red'/><stop offset='.25' stop-color='blue'/></linearGradient>"
         "<rect width='100' height='100' fill='url(#g)'/>",
         2, 20, red},
        {"<radialGradient id='g' cx='.2'><stop stop-color='lime'/><stop offset='.9' stop-color='lime'/>"
         "<stop offset='.9' stop-color='red'/></radialGradient><rect width='100' height='100' fill='url(\"#g\")'/>",
         20, 50, lime},
        {"<pattern id='p' width='.5' height='.5'><rect width='25' height='50' fill='red'/>"
         "<rect x='25' width='25' height='50' fill='blue'/></pattern><rect width='100' height='100' fill='url(#p)'/>",
         87, 87, blue},
        // Colours that share a place: the outermost ones show before and behind the gradient.
        {"<linearGradient id='g' x1='.4' x2='.6'><stop stop-color='red'/><stop stop-color='blue'/><stop offset='1' "
         "stop-color='blue'/><stop offset='1' stop-color='lime'/></linearGradient>"
         "<rect width='100' height='100' fill='url(#g)'/>",
         20, 50, red},
        {"<linearGradient id='g' x1='.4' x2='.6'><stop stop-color='red'/><stop stop-color='blue'/><stop offset='1' "
         "stop-color='blue'/><stop offset='1' stop-color='lime'/></linearGradient>"
         "<rect width='100' height='100' fill='url(#g)'/>",
         80, 50, lime},
        {"<linearGradient id='g'><stop stop-color='red'/></linearGradient><linearGradient id='g'><stop "
         "stop-color='blue'/></linearGradient><rect width='100' height='100' fill='url(#g)'/>",
         50, 50, red},
        {"<path d='M10 60L90 50L10 40' fill='none' stroke='red' stroke-width='8' stroke-miterlimit='-20'/>", 97, 50,
         white},
        {"<rect width='50' height='50' fill='var(--none, red)'/>", 20, 20, red},
        {"<style>:root {--x: blue} g {--y: var(--x)} rect {fill: var(--y, red)}</style>"
         "<g><rect width='50' height='50'/></g>",
         20, 20, blue},
        // Too narrow to be seen as stripes.
        {"<linearGradient id='g' spreadMethod='repeat' x2='1e-9'><stop stop-color='red'/><stop offset='1' "
         "stop-color='blue'/></linearGradient><rect width='99' height='99' fill='url(#g)'/>",
         50, 50, "800080"},
        {"<path d='M10 10L50 50 90 90'/>", 50, 50, white},
        // The area shows through the inner half of its line, also through that of letters.
        {"<rect x='20' y='20' width='60' height='60' fill='blue' stroke='red' stroke-opacity='.5' stroke-width='20'/>",
         25, 50, "80007f"},
        {"<text y='90' font-size='90' font-family='DejaVu Sans' fill='blue' stroke='red' stroke-opacity='.5' "
         "stroke-width='20'>\u2588</text>",
         5, 50, "80007f"},
        {"<g paint-order='stroke'><rect x='20' y='20' width='60' height='60' fill='blue' stroke='red' "
         "stroke-width='20'/></g>",
         25, 50, blue},
        {"<text y='90' font-size='90' font-family='DejaVu Sans' fill='blue' stroke='red' stroke-width='20' "
         "style='paint-order: markers stroke'>\u2588</text>",
         5, 50, blue},
        // An order that makes no sense counts for nothing.
        {"<rect width='60' height='60' fill='blue' stroke='red' stroke-width='20' paint-order='stroke stroke'/>", 5, 30,
         red},
        {"<rect width='60' height='60' fill='blue' stroke='red' stroke-width='20' paint-order='stroke invalid'/>", 5,
         30, red},
        {"<g paint-order='stroke'><rect width='60' height='60' fill='blue' stroke='red' stroke-width='20' "
         "paint-order='fill fill'/></g>",
         5, 30, blue},
        {"<g paint-order='stroke'><rect width='60' height='60' fill='blue' stroke='red' stroke-width='20' "
         "paint-order='normal'/></g>",
         5, 30, red},
        {"<rect width='50' height='50' fill='None' stroke='red'/>", 20, 20, white},
        {"<pattern id='p' width='9' height='9' patternTransform='scale(0)' patternUnits='userSpaceOnUse'><rect "
         "width='9' height='9'/></pattern><rect width='99' height='99' fill='url(#p) red'/>",
         50, 50, white},
        {"<path d='M50 50H50' stroke='red' stroke-width='20' stroke-linecap='square'/>", 42, 42, red},
        {"<g stroke='red' stroke-width='20'><path stroke-width='thick' d='M0 50H99'/></g>", 50, 57, red},
        // Clips and masks.
        {"<clipPath id='d'><rect width='50' height='99'/></clipPath><clipPath id='c'><use href='#r' "
         "clip-path='url(#d)'/></clipPath><rect id='r' width='99' height='99' clip-path='url(#c)'/>",
         75, 50, white},
        {"<clipPath id='c'><circle r='.5' cx='.5' cy='.5'/></clipPath><g transform='scale(100)'>"
         "<rect width='1' height='1' clip-path='url(#c)'/></g>",
         20, 20, black},
        {"<clipPath id='c'/><rect width='99' height='99' clip-path='url(#c)'/>", 50, 50, white},
        {"<clipPath id='c'><path d='M0 0V99H60V0z'/><path d='M40 0H99V99H40z'/></clipPath>"
         "<rect width='99' height='99' clip-path='url(#c)'/>",
         50, 50, black},
        {"<clipPath id='c' clipPathUnits='objectBoundingBox'><rect width='.5' height='1'/></clipPath>"
         "<g clip-path='url(#c)'><rect x='20' width='40' height='40'/></g>",
         50, 20, white},
        {"<clipPath id='h' clipPathUnits='objectBoundingBox'><rect width='.5' height='1'/></clipPath><clipPath id='c' "
         "clip-path='url(#h)'><rect width='99' height='99'/></clipPath>"
         "<g clip-path='url(#c)'><rect width='99' height='99'/></g>",
         25, 50, black},
        {"<mask id='m' fill='white'><rect width='50' height='99'/></mask>"
         "<g mask='url(#m)' fill='none'><rect width='99' height='99' fill='red'/></g>",
         25, 50, red},
        {"<mask id='m' fill='white'><rect width='50' height='99'/></mask><mask id='n' fill='white'>"
         "<rect width='99' height='99'/></mask><g mask='url(#m)'><rect width='99' height='99' mask='url(#n)'/></g>",
         75, 50, white},
        {"<mask id='m' mask-type='alpha'><rect width='50' height='99'/></mask>"
         "<rect width='99' height='99' mask='url(#m)'/>",
         25, 50, black},
        {"<filter id='f'><feColorMatrix values='0 0 0 0 1 0 0 0 0 1 0 0 0 0 1 0 0 0 1 0'/></filter><mask id='m'>"
         "<g filter='url(#f)'><rect width='50' height='99'/></g></mask><rect width='99' height='99' mask='url(#m)'/>",
         25, 50, black},
        // Text goes on where it leaves a line.
        {"<path id='l' d='M0 90H99' fill='none'/><text font-size='40' font-family='DejaVu Sans'><textPath href='#l'>"
         "\u2588</textPath><tspan fill='red'>\u2588</tspan></text>",
         45, 80, red},
        // Two lines of text along one path.
        {"<path id='l' d='M0 40H99' fill='none'/><text font-size='40' font-family='DejaVu Sans'><textPath href='#l'>"
         "<tspan x='0'>\u2588</tspan><tspan x='0' dy='40' fill='red'>\u2588</tspan></textPath></text>",
         10, 65, red},
        // Markers: the tip of an arrow that is drawn around its middle, and a start that looks backwards.
        {"<marker id='m' viewBox='0 -5 10 10' refX='10' markerWidth='10' markerHeight='10' orient='auto'>"
         "<path d='M0-5L10 0L0 5'/></marker><path d='M50 0V80' stroke='red' marker-end='url(#m)'/>",
         51, 72, black},
        {"<marker id='m' markerWidth='9' markerHeight='9' orient='auto-start-reverse'><rect width='9' height='2'/>"
         "</marker><path d='M50 50H90' stroke-width='2' stroke='red' marker-start='url(#m)'/>",
         40, 48, black},
        {"<marker id='m' markerWidth='20' markerHeight='20' orient='0.25turn'><rect width='20' height='9'/></marker>"
         "<path d='M50 50H90' marker-start='url(#m)'/>",
         45, 65, black},
        {"<marker id='m' refX='50%' markerUnits='userSpaceOnUse' markerWidth='9' markerHeight='9'>"
         "<rect x='40' width='20' height='9'/></marker><path d='M30 50H90' marker-start='url(#m)'/>",
         25, 55, black},
        // One arrow for lines of all colours.
        {"<marker id='m' markerUnits='userSpaceOnUse' markerWidth='20' markerHeight='20'><rect width='20' height='20' "
         "fill='context-stroke'/></marker><g marker-end='url(#m)'><path d='M0 0H50' stroke='red'/>"
         "<path d='M0 50H50' stroke='lime'/></g>",
         60, 60, lime},
        // Each shows the other one at its end, whichever was drawn first.
        {"<marker id='a' markerUnits='userSpaceOnUse'><path d='M0 0H20' marker-end='url(#b)'/><rect width='9' "
         "height='9' fill='red'/></marker><marker id='b' markerUnits='userSpaceOnUse'><path d='M0 0H20' "
         "marker-end='url(#a)'/><rect width='9' height='9'/></marker><path d='M0 0H9' marker-end='url(#a)'/>"
         "<path d='M0 50H9' marker-end='url(#b)'/>",
         32, 54, red},
    };
    // The message carries the content, since the cases have no names.
    for (const auto& [content, x, y, color] : cases) EXPECT_EQ(GetColor(Wrap(content), x, y), color) << content;
}

// Sizes stated in the drawing come first, a missing side follows from the proportions of the
// viewBox, and the size given by the caller is the place to fit into or the base of percentages.
TEST(SvgImport, SizesFollowFromWhatIsSaid)
{
    const struct {
        const char* attributes;
        // The given size is what the caller offers, and zero in it means unknown. A viewBox of 24
        // by 12 in 100 by 100 keeps its proportions and becomes 100 by 50. With {300, 0} and a
        // viewBox of 3 by 4, the height follows as 300 * 4 / 3 = 400. Half of 400 is 200, and an
        // inch is 72.
        qv_size given, size;
    } cases[] = {
        {"width='200' height='100'", {}, {200, 100}},
        {"viewBox='0 0 24 12'", {}, {24, 12}},
        {"viewBox='0 0 24 12'", {100, 100}, {100, 50}},
        {"viewBox='0 0 24 12' width='48'", {}, {48, 24}},
        {"viewBox='0 0 24 12' width='100%' height='100%'", {}, {24, 12}},
        // Covers of books. Nobody knows how high their place is.
        {"viewBox='0 0 3 4' width='100%' height='100%'", {300, 0}, {300, 400}},
        {"width='50%' height='1in'", {400, 300}, {200, 72}},
        {"", {}, {30, 20}},
    };
    for (const auto& [attributes, given, size] : cases) {
        CDom document;
        // The rect starts at x = 5. In the last case, with neither size nor viewBox, the form
        // takes the extent of what is drawn, 30 by 20, and not the 35 that counting from zero
        // would give.
        const qv_rect box =
            Import(document, Wrap("<rect x='5' width='30' height='20'/>", attributes), given)->GetBBox();
        EXPECT_EQ(box.GetSize(), size) << attributes;
    }
}

/// The files of a drawing in a folder.
class CFiles final : public ILoadProvider {
public:
    // Looks the path up in UTF-8 and ignores the second argument. A missing file gives a null
    // stream, which the import has to cope with. Each call makes a new stream, so one file can be
    // opened again, also while it is being read.
    StreamPtr OpenFile(std::u16string_view path, std::u16string_view) override
    {
        const auto found = files.find(ToUtf8(path));
        return found == files.end() ? nullptr : Tools::MakeStream(found->second);
    }
    // The same object answers for any path, so the map above decides alone what exists. The import
    // gets it as a plain pointer, and the tests keep it alive until the call returns.
    ILoadProvider* FindFile(std::u16string_view) override { return this; }

    std::map<std::string, std::string> files;
};

// Pictures can be reached by name through the loader or be contained in the address itself, and
// both have to look the same.
TEST(SvgImport, PicturesComeFromTheLoaderAndFromAddresses)
{
    CFiles files;
    files.files["red.svg"] = Wrap("<rect width='100' height='100' fill='red'/>");
    // This drawing shows itself as a picture, so loading has to stop at some depth. The rect at y
    // = 90 lies below the picture and shows that the rest is still drawn.
    files.files["self.svg"] =
        Wrap("<image href='self.svg' width='50' height='50'/><rect y='90' width='9' height='9'/>");
    // The markup is percent-encoded, including its quotes, so it can stand inside the
    // single-quoted href.
    const std::string inner =
        "data:image/svg+xml;charset=utf-8,%3Csvg xmlns=%22http://www.w3.org/2000/svg%22 "
        "viewBox=%220 0 2 2%22%3E%3Crect width=%222%22 height=%222%22 fill=%22red%22/%3E%3C/svg%3E";
    // Begins with the quote that closes the href left open by the callers. The picture is 20 by 20
    // and moved by 60, so it covers x from 60 to 80, and (70, 10) lies inside.
    const std::string place = "' width='20' height='20' transform='translate(60 0)'/>";
    for (const std::string& address : {std::string("red.svg"), inner})
        EXPECT_EQ(GetColor(Wrap("<image href='" + address + place), 70, 10, &files), "ff0000") << address;
    // What is missing doesn't cost the rest.
    EXPECT_EQ(GetColor(Wrap("<image href='missing.png" + place + "<rect width='9' height='9'/>"), 4, 4, &files),
              "000000");
    EXPECT_EQ(GetColor(files.files["self.svg"], 4, 94, &files), "000000");
    CDom document;
    // The same missing picture is an error when nothing else is drawn, because the form would be
    // empty.
    EXPECT_EQ(Tools::CodeOf([&] { Import(document, Wrap("<image href='missing.png" + place), {}, &files); }),
              Error::InvalidFormat);
}

// Drawings that are short to write but endless, or enormous, when followed literally. The import
// may draw a part or refuse with InvalidFormat, but it has to come back, and with no other code.
TEST(SvgImport, HostileDrawingsEnd)
{
    // Each level uses the one before it twice, so u30 alone stands for 2^30, more than a billion
    // rects. A guard against circles doesn't help here, since no element contains itself; the
    // amount of work has to be bounded too.
    std::string doubled = "<rect id='u0' width='1' height='1'/>", chain;
    for (int index = 1; index <= 30; ++index) {
        const std::string use = "<use href='#u" + std::to_string(index - 1) + "'/>";
        doubled += "<g id='u" + std::to_string(index) + "'>" + use + use + "</g>";
    }
    // Each use refers to the next one, 100,000 deep, and the last refers to an id that doesn't
    // exist. Following them by recursion without a limit could exhaust the stack.
    for (int index = 0; index < 100'000; ++index)
        chain += "<use id='c" + std::to_string(index) + "' href='#c" + std::to_string(index + 1) + "'/>";
    // The tag is left open so that each drawing can add its own attribute before closing it.
    const std::string shown = "<rect width='9' height='9'";
    // After the two growing drawings come references that lead back to themselves: a mask, a clip,
    // a pattern and a marker directly, the gradients by way of each other. The last two have no
    // circle but numbers at the edge: nested scales of 1e11 on a rect of 1e11 multiply to 1e33,
    // and an arc has one radius of almost nothing.
    const std::string drawings[] = {
        doubled,
        chain,
        "<mask id='m'><rect width='9' height='9' mask='url(#m)'/></mask>" + shown + " mask='url(#m)'/>",
        "<clipPath id='c'><rect width='9' height='9' clip-path='url(#c)'/></clipPath>" + shown +
            " clip-path='url(#c)'/>",
        "<linearGradient id='a' href='#b'/><linearGradient id='b' href='#a'/>" + shown + " fill='url(#a)'/>",
        "<pattern id='p' width='2' height='2'>" + shown + " fill='url(#p)'/></pattern>" + shown + " fill='url(#p)'/>",
        "<marker id='m'><path d='M0 0H9' marker-end='url(#m)'/></marker><path d='M0 0H9' marker-end='url(#m)'/>",
        "<g transform='scale(1e11)'><g transform='scale(1e11)'><rect x='1e11' width='1e11' height='1e11'/></g></g>",
        "<path d='M1e11 1e11l1e11 1e11a1e-9 1e11 0 0 1 1 1' stroke='red' stroke-width='1e11'/>",
    };
    for (const std::string& drawing : drawings) {
        CDom document;
        const std::uint32_t code = Tools::CodeOf([&] { Import(document, Wrap(drawing)); });
        // Only the start of the drawing is printed, because the chain alone is more than three
        // million characters long.
        EXPECT_TRUE(code == 0 || code == Error::InvalidFormat) << drawing.substr(0, 80) << ": " << code;
    }
}

// The counterpart to the test above: limits on work must not refuse an ordinary drawing in which
// many shapes use the same paint.
TEST(SvgImport, ManyShapesMayShareOnePaint)
{
    // Repeats the text count times; zero or less gives an empty string.
    const auto repeat = [](int count, const std::string& text) {
        std::string all;
        while (count-- > 0) all += text;
        return all;
    };
    const std::string dots = repeat(300, "<circle r='1'/>");
    // Each paint has 300 parts. If they were counted or built again for each of the 1000 shapes,
    // that would make 300,000 parts from a drawing that defines them once.
    const std::string shared = "<pattern id='p' width='9' height='9' patternUnits='userSpaceOnUse'>" + dots +
                               "</pattern><clipPath id='c'>" + dots + "</clipPath><linearGradient id='g'>" +
                               repeat(300, "<stop/>") + "</linearGradient>";
    for (const char* paint : {"fill='url(#p)'", "clip-path='url(#c)'", "fill='url(#g)'"}) {
        CDom document;
        const std::string shape = std::string("<rect width='9' height='9' ") + paint + "/>";
        // Success is required here; being refused with InvalidFormat would fail the test.
        EXPECT_EQ(Tools::CodeOf([&] { Import(document, Wrap(shared + repeat(1000, shape))); }), 0u) << paint;
    }
}

TEST(SvgImport, WhatIsScaledToNothingIsLeftOut)
{
    // Some viewers of PDF ignore a matrix that can't be inverted, and would show these at full size.
    const std::string none = " transform='scale(0)'", rect = "<rect width='99' height='99'";
    // The zero scale is tried on a group, a shape, a text, an inner svg and the root. The marker
    // reaches it another way: its size is measured in line widths, and the line has a width of 0.
    const std::string drawings[] = {
        Wrap("<g" + none + ">" + rect + "/></g>"),
        Wrap(rect + none + "/>"),
        Wrap("<text y='50'" + none + ">text</text>"),
        Wrap("<svg" + none + ">" + rect + "/></svg>"),
        Wrap(rect + "/>", "viewBox='0 0 99 99'" + none),
        Wrap("<marker id='m'>" + rect + "/></marker><path d='M0 0H9' stroke-width='0' marker-end='url(#m)'/>"),
    };
    for (const std::string& drawing : drawings) {
        CDom document;
        // The import isn't wrapped in CodeOf, so these drawings must give a form although nothing
        // of them is visible. An exception would fail the test.
        const ISmartPtr<IXOForm> form = Import(document, drawing);
        const std::string content = Tools::ReadAll(*QueryInterface<IXOFormEx>(form)->GetStream().GetDecodedData());
        // A matrix is written as six numbers before its operator, and a scale of zero makes the
        // first four 0. Finding them means that the shape was written with such a matrix instead
        // of being left out.
        EXPECT_EQ(content.find("0 0 0 0 "), content.npos) << drawing << content;
    }
}

/// A page with one drawing, as others read it.
static bool SaveOnPage(const Tools::CTempFolder& folder, const std::string& drawing)
{
    CDom document;
    document.GetDocProps().GetPages()->AddPage()->PlaceXObject(*Import(document, drawing), {}, false);
    document.SaveToFile(FromUtf8(folder / "out.pdf"), false);
    // Tells whether qpdf accepts the file. The file stays in the folder as out.pdf, where the
    // commands of the caller expect it.
    return folder.Run("qpdf --check out.pdf");
}

TEST(SvgImport, WordsOfTextsAreFoundInOrder)
{
    const Tools::CTempFolder folder;
    // ASSERT ends the test here, since the commands below need a readable file.
    ASSERT_TRUE(SaveOnPage(
        folder, Wrap("<text x='200' y='30' text-anchor='middle' font-size='20'>Hello <tspan "
                     "fill='red'>red</tspan>\n  <tspan>World</tspan><tspan x='10' dy='1.2em' text-anchor='start'>next "
                     "line</tspan></text><text x='10' y='90' font-size='20'>\xD7\xA9\xD7\x9C\xD7"
                     "\x95\xD7\x9D 10<tspan baseline-shift='super'>2</tspan></text>",
                     "width='400' height='100'")))
        << folder.output;
    // Repeated blanks and line breaks are reduced to one, so the searches don't depend on how wide
    // the gaps are laid out. "Hello red World" runs through two tspans with a line break in the
    // source between them, which must come out as a single space.
    ASSERT_TRUE(folder.Run("pdftotext -layout out.pdf - | tr -s ' \\n\\f'"));
    EXPECT_NE(folder.output.find("Hello red World"), std::string::npos) << folder.output;
    EXPECT_NE(folder.output.find("next line"), std::string::npos) << folder.output;
    // The second text is searched for by the same UTF-8 bytes with which it was written, so its
    // letters must come back in reading order, whatever the order in which they were placed.
    EXPECT_NE(folder.output.find("\xD7\xA9\xD7\x9C\xD7\x95\xD7\x9D"), std::string::npos) << folder.output;
    // The anchor counts for the three words together: they don't lie on each other.
    ASSERT_TRUE(
        folder.Run("pdftotext -bbox out.pdf - | sed -n 's/.*xMin=\"\\([0-9]*\\).*xMax=\"\\([0-9]*\\).*/\\1 \\2/p' "
                   "| head -3 | awk 'NR>1 && $1<last {print \"overlap\"} {last=$2}'"));
    // The command takes the left and right edges of the first three words in whole points and
    // prints a line when a word starts before the one in front of it ends. No output therefore
    // means no overlap. Centring each tspan by itself would put all three around x = 200.
    EXPECT_EQ(folder.output, "");
}

// Gradient, transparency, mask and clip are kept outside the operators of a form. They have to
// come along when the form is copied to another document and survive when its content is taken
// apart and written back.
TEST(SvgImport, FormsLookTheSameElsewhere)
{
    const std::string drawing =
        Wrap("<linearGradient id='g'><stop stop-color='red'/><stop offset='.5' stop-color='red'/><stop offset='.5' "
             "stop-color='blue' stop-opacity='.5'/></linearGradient><mask id='m' fill='white'><rect width='100' "
             "height='50'/>"
             "</mask><clipPath id='c'><circle cx='50' cy='50' r='40'/></clipPath><g mask='url(#m)'>"
             "<rect width='100' height='100' fill='url(#g)' clip-path='url(#c)'/></g>");
    CDom document;
    const ISmartPtr<IXOForm> form = Import(document, drawing);
    // The second document is held in a variable of its own so that it is still there when the copy
    // is rendered below.
    const ISmartPtr<CDoc> other = CDoc::Create();
    const ISmartPtr<IXOForm> copy = form->CopyToDocument(*other);
    const ISmartPtr<IXOForm> edited = form->Clone();
    {
        // The content is read into objects and handed back unchanged to RCtoCS, so any difference
        // in the picture comes from that round trip. The inner scope releases the objects before
        // the form is rendered.
        const auto objects = edited->CreateRichContent(0);
        QueryInterface<IXOFormEx>(edited)->RCtoCS(*objects);
    }
    for (const ISmartPtr<IXOForm>& shown : {form, copy, edited}) {
        // (30, 30) lies in the left, red half, inside the circle and the mask.
        EXPECT_EQ(GetColor(*shown, 30, 30), "ff0000");
        // The right half is blue at half opacity over white, which leaves red and green at 7f and
        // blue at ff.
        EXPECT_EQ(GetColor(*shown, 70, 30), "7f7fff");
        // The mask ends at y = 50, so nothing shows at y = 70 although the circle reaches down to
        // 90.
        EXPECT_EQ(GetColor(*shown, 30, 70), "ffffff");
        // The corner is about 68 away from the centre of the clip, whose radius is 40.
        EXPECT_EQ(GetColor(*shown, 2, 2), "ffffff");
    }
}
