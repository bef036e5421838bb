/*
 * Draws small trees of XFA nodes into a bitmap and checks where their pixels land. The nodes are
 * plain structs that implement the renderer's interfaces and hand back whatever a test put into
 * their public fields. Trees are linked by bare pointers, so the nodes have to outlive the
 * drawing. A sheet wraps the nodes in a page, renders it in one go and returns the result code.
 * Most tests then search for a box by its unique shade of red, while the last one compares a large
 * sample page with stored pictures at two resolutions.
 */
#include "graphics/appearance/xfa/XFA.h"
#include "graphics/pages/ContentPainter.h"

#include "graphics/ReferencePicture.h"

using namespace QV;
using namespace QV::Graphics;
using namespace QV::XFA;

namespace {

// Answers what groups and leaves have in common straight from public fields, so a test sets up a
// node by assignment. The kind is a template argument and can't change during a node's life. A
// node that nobody touched is visible, printable and without a border.
template<class Interface, ObjectKind Kind>
struct Node : Interface {
    ObjectKind GetKind() const override { return Kind; }
    Presence GetPresence() const override { return presence; }
    bool IsPrintable() const override { return is_printable; }
    std::optional<Border> GetBorder() const override { return border; }
    qv_rect GetRect() const override { return rect; }
    XFA::Margins GetMargins() const override { return margins; }

    qv_rect rect;
    Presence presence = Presence::Visible;
    bool is_printable = true;
    std::optional<Border> border;
    XFA::Margins margins;
};

// Adds what only nodes with content have: text settings, a transform, a caption and a value.
// Groups derive from the plain node instead and get none of these.
template<class Interface, ObjectKind Kind>
struct Leaf : Node<Interface, Kind> {
    Font GetFont() const override { return font; }
    Para GetPara() const override { return para; }
    qv_matrix GetTransform() const override { return transform; }
    std::optional<Caption> GetCaption() const override { return caption; }
    Value GetValue() const override { return value; }

    Font font{.family = u"Arial"};
    Para para;
    qv_matrix transform;
    std::optional<Caption> caption;
    Value value;
};
using Draw = Leaf<IDrawNode, ObjectKind::Draw>;

// A fixed list whose flags and selection aren't tied together: indexes 1 and 2, Pears and Plums,
// count as selected even while multiple selection is off. The single selected index is the first
// in the list, here 1, or none when the list is empty.
struct Choices final : IChoices {
    bool IsDropDown() const override { return is_drop_down; }
    bool IsMultiSelect() const override { return is_multi_select; }
    std::uint32_t GetItemCount() const override { return std::uint32_t(items.size()); }
    // An index past the end throws std::out_of_range instead of reading beyond the list.
    std::u16string GetItem(std::uint32_t index) const override { return items.at(index); }
    bool IsSelected(std::uint32_t index) const override { return std::ranges::count(selected, index); }
    std::optional<std::uint32_t> GetSelectedIndex() const override
    {
        return selected.empty() ? std::nullopt : std::optional(selected.front());
    }
    std::optional<std::u16string> GetEntry() const override { return std::nullopt; }

    bool is_drop_down = false, is_multi_select = false;
    std::vector<std::u16string> items{u"Apples", u"Pears", u"Plums"};
    std::vector<std::uint32_t> selected{1, 2};
};

struct Field final : Leaf<IFieldNode, ObjectKind::Field> {
    std::optional<Widget> GetWidget() const override { return widget; }
    bool IsOn() const override { return is_on; }
    // Points into the field itself, so it's valid only as long as the field is. It's never null,
    // whatever kind of widget the field has.
    const IChoices* GetChoices() const override { return &choices; }
    ISmartPtr<IBitmapDataEx> GetImage() const override
    {
        // The flag wins over any image that is set, so a test can let the renderer run into an
        // error in the middle of a page.
        if (has_broken_image) ThrowError(Error::InvalidFormat);
        return image;
    }
    std::optional<std::u16string> GetFormattedText() const override { return formatted; }

    std::optional<Widget> widget;
    bool is_on = false, has_broken_image = false;
    Choices choices;
    ISmartPtr<IBitmapDataEx> image;
    std::optional<std::u16string> formatted;
};

// Children are bare pointers that the group doesn't own. Nothing stops a group from being listed
// twice or from containing itself.
struct Group final : Node<INodeGroup, ObjectKind::Subform> {
    ObjectList GetChildren() const override { return children; }
    SubformLayout GetLayout() const override { return layout; }
    Table GetTable() const override { return table; }

    ObjectList children;
    SubformLayout layout = SubformLayout::Positioned;
    Table table;
};

struct ContentArea final : IContent {
    ObjectKind GetKind() const override { return ObjectKind::ContentArea; }
    bool IsPrintable() const override { return true; }
    qv_rect GetRect() const override { return rect; }
    ObjectList GetObjects() const override { return objects; }

    qv_rect rect;
    ObjectList objects;
};

struct Page final : IPage {
    ObjectList GetObjects() const override { return objects; }
    ObjectList objects;
};

CColorValue MakeColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
{
    return CColorValue::FromBytes(ColorKind::RGB8, {red, green, blue});
}

/// One point a pixel, unless it is scaled.
struct Sheet {
    // The size is given in points and multiplied by the pixels per point, and a fraction of a
    // pixel is cut off. The matrix scales by the same factor, so nodes are always described in
    // points.
    explicit Sheet(std::uint32_t width = 100, std::uint32_t height = 100, double pixels = 1)
        : context(
              CBitmapContext::Create(std::uint32_t(width * pixels), std::uint32_t(height * pixels), {96, 96}, false)),
          matrix(qv_matrix::Scaling(pixels, pixels))
    {
        // White has full green and blue, so bare paper can't be mistaken for a box, whose green
        // and blue are 0.
        context->EraseBackground(MakeColor(255, 255, 255), 1, true);
    }
    /// Answers the result code.
    std::uint32_t DrawPage(const ObjectList& objects, std::uint32_t flags = 0, const qv_rect* area = nullptr)
    {
        // Declared before the renderer, which was created from it, and so destroyed after it.
        Page page;
        page.objects = objects;
        const RendererPtr renderer = CreateXFARenderer(*context, page);
        renderer->StartRendering(&matrix, area, flags);
        // The whole page has to be done in a single block. As this only notes a failure and goes
        // on, the result code is returned either way.
        EXPECT_FALSE(renderer->RenderNextBlock());
        return renderer->GetResultCode();
    }
    // Drops the top byte, which leaves red, green and blue as 0xRRGGBB.
    std::uint32_t GetPixel(int x, int y) const { return context->GetBitmap()->GetPixels(y)[x] & 0xFFFFFF; }

    ISmartPtr<CBitmapContext> context;
    qv_matrix matrix;
};

/// A node of one colour, by which its place is found.
Draw MakeBox(double width, double height, std::uint8_t red)
{
    // The edge is hidden because a visible outline would give the rim another colour, and the box
    // would be found too small. The position stays at 0, 0, so any other place comes from the
    // container.
    Draw box;
    box.rect = {0, 0, width, height};
    box.value = RectangleValue{{Edge{.presence = Presence::Hidden}}, Fill{.color = MakeColor(red, 0, 0)}};
    return box;
}

/// All zero when the colour isn't there.
qv_rect FindBox(const Sheet& sheet, std::uint8_t red)
{
    // Grows by one pixel for each exact match, so blended pixels at a blurred edge don't count.
    // Matches from (5, 5) to (64, 14) give the edges 5, 5, 65, 15 and thus {5, 5, 60, 10}. Gaps
    // inside the bounds go unnoticed.
    Drawing::PixelRect box;
    const Drawing::PixelSize size = sheet.context->GetBitmap()->GetSize();
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
            if (sheet.GetPixel(x, y) == std::uint32_t(red) << 16) box = box.United({x, y, x + 1, y + 1});
    return {double(box.left), double(box.top), double(box.right - box.left), double(box.bottom - box.top)};
}

} // namespace

TEST(XFARenderer, SubformsPlaceTheirChildren)
{
    // Stands for a box that isn't drawn, and has to equal what the search answers when it finds
    // nothing.
    const qv_rect nowhere;
    const struct {
        const char* name;
        SubformLayout layout;
        Presence second;
        qv_rect places[3];
    } cases[] = {
        {"down", SubformLayout::TopToBottom, Presence::Visible, {{5, 5, 60, 10}, {5, 15, 30, 20}, {5, 35, 40, 10}}},
        {"a gap", SubformLayout::TopToBottom, Presence::Invisible, {{5, 5, 60, 10}, nowhere, {5, 35, 40, 10}}},
        {"no gap", SubformLayout::TopToBottom, Presence::Hidden, {{5, 5, 60, 10}, nowhere, {5, 15, 40, 10}}},
        {"lines", SubformLayout::LeftToRight, Presence::Visible, {{5, 5, 60, 10}, {65, 5, 30, 20}, {5, 25, 40, 10}}},
        {"mirrored",
         SubformLayout::RightToLeft,
         Presence::Visible,
         {{35, 5, 60, 10}, {5, 5, 30, 20}, {55, 25, 40, 10}}},
    };
    // Margins of 5 leave 90 points from 5 to 95. Downwards, the boxes start at 5, 5 + 10 = 15 and
    // 15 + 20 = 35. An invisible box keeps its room, a hidden one gives it up, so the third moves
    // up to 15. In lines, 60 + 30 fills the 90 exactly, and the third box wraps below the taller
    // neighbour at 5 + 20 = 25. Mirrored, the same lines start at the right: 95 - 60 = 35, 35 - 30
    // = 5 and 95 - 40 = 55.
    for (const auto& [name, layout, second, places] : cases) {
        SCOPED_TRACE(name);
        Draw boxes[] = {MakeBox(60, 10, 100), MakeBox(30, 20, 150), MakeBox(40, 10, 200)};
        boxes[1].presence = second;
        Group group;
        group.layout = layout;
        group.rect = {0, 0, 100, 100};
        group.margins = {5, 5, 5, 5};
        group.children = {&boxes[0], &boxes[1], &boxes[2]};
        Sheet sheet;
        EXPECT_EQ(sheet.DrawPage({&group}), 0u);
        EXPECT_EQ(FindBox(sheet, 100), places[0]);
        EXPECT_EQ(FindBox(sheet, 150), places[1]);
        EXPECT_EQ(FindBox(sheet, 200), places[2]);
    }
}

TEST(XFARenderer, CellsTakeTheWidthOfTheirColumns)
{
    // The boxes have no size of their own, so whatever is found was sized by the columns and the
    // row.
    Draw boxes[] = {MakeBox(0, 0, 100), MakeBox(0, 0, 150), MakeBox(0, 0, 200)};
    // The number beside each cell is how many columns it spans. From the left, 2 covers 10 + 20 =
    // 30 points, -1 is taken as one column of 30, and the huge number is cut to the one column
    // left, 40. Adding it to a column index unchecked could overflow.
    TableRow row{.size = {100, 10}, .cells = {{&boxes[0], 2}, {&boxes[1], -1}, {&boxes[2], 2'000'000'000}}};
    TableRow hidden = row;
    // This row comes first in the table but must take no height, as the other one is expected at
    // the very top.
    hidden.presence = Presence::Hidden;
    for (const bool is_right_to_left : {false, true}) {
        row.is_right_to_left = is_right_to_left;
        Group group;
        group.layout = SubformLayout::Table;
        group.table = {{10, 20, 30, 40}, {hidden, row}};
        Sheet sheet;
        sheet.DrawPage({&group});
        // Here the cells are taken from the last to the first, so the huge span meets all four
        // columns and gets 10 + 20 + 30 + 40 = 100 points.
        if (is_right_to_left) {
            // The one that takes all columns is the first.
            EXPECT_EQ(FindBox(sheet, 200), qv_rect(0, 0, 100, 10));
            continue;
        }
        EXPECT_EQ(FindBox(sheet, 100), qv_rect(0, 0, 30, 10));
        EXPECT_EQ(FindBox(sheet, 150), qv_rect(30, 0, 30, 10));
        EXPECT_EQ(FindBox(sheet, 200), qv_rect(60, 0, 40, 10));
    }
}

TEST(XFARenderer, PaperLeavesOutWhatIsForScreens)
{
    // Both start at 0, 0, and the larger one is listed first. The small one is painted over it and
    // leaves a rim of 10 points, so both colours can be found when nothing is left out.
    Draw shown = MakeBox(10, 10, 100), screen_only = MakeBox(20, 20, 200);
    screen_only.is_printable = false;
    for (const std::uint32_t flags : {0u, PDFRenderFlag::Printing, PDFRenderFlag::PrintableOnly}) {
        Sheet sheet;
        sheet.DrawPage({&screen_only, &shown}, flags);
        // Without flags both boxes show; either flag alone is enough to drop the one that isn't
        // printable.
        EXPECT_EQ(FindBox(sheet, 200).IsEmpty(), flags != 0);
        EXPECT_FALSE(FindBox(sheet, 100).IsEmpty());
    }
}

/// The page's own nodes lie below, wherever they are in its list. The context's transform comes last, since sheets hold
/// their place there.
TEST(XFARenderer, ContentLiesOnThePageWithinTheArea)
{
    const Draw below = MakeBox(100, 100, 100), above = MakeBox(10, 10, 200);
    ContentArea area;
    area.rect = {20, 30, 50, 50};
    area.objects = {&above};
    Sheet sheet;
    const qv_matrix place = qv_matrix::Translation(7, 0);
    sheet.context->GetTarget().SetTransform(place);
    const qv_rect visible(0, 0, 50, 35);
    sheet.DrawPage({&area, &below}, 0, &visible);
    // The box sits at the corner of the content area, (20, 30), and the transform moves it to 27.
    // The visible area ends at 35, which leaves 5 of its 10 points in height.
    EXPECT_EQ(FindBox(sheet, 200), qv_rect(27, 30, 10, 5));
    // The visible area is cut out before the transform applies, so the clip moves along: 50 points
    // wide, but starting at 7.
    EXPECT_EQ(FindBox(sheet, 100), qv_rect(7, 0, 50, 35));
    // The renderer has to put the target's transform back as it found it.
    EXPECT_EQ(sheet.context->GetTarget().GetTransform(), place);
}

/// A form inside itself, and 30 of which each shows the next one twice.
TEST(XFARenderer, EndsWhateverContainsWhat)
{
    Group itself;
    itself.children = {&itself};
    EXPECT_EQ(Sheet().DrawPage({&itself}), RenderFailure::TooMuch);

    // Sized once and never grown, since the links below are pointers into it.
    std::vector<Group> chain(30);
    // Each of the first 29 groups lists its successor twice, so the last one would be visited 2^29
    // times, over 500 million. The nesting is only 30 deep, so a limit on depth alone wouldn't be
    // enough to end this soon; the amount of work has to be limited too.
    for (std::size_t index = 1; index < chain.size(); ++index)
        chain[index - 1].children = {&chain[index], &chain[index]};
    EXPECT_EQ(Sheet().DrawPage({&chain[0]}), RenderFailure::TooMuch);
}

TEST(XFARenderer, SaysThatAPictureIsMissing)
{
    Field broken;
    broken.rect = {0, 0, 20, 20};
    broken.widget = {.kind = WidgetKind::ImageEdit};
    broken.has_broken_image = true;
    const Draw next = MakeBox(10, 10, 100);
    Sheet sheet;
    // The error thrown by the field must not escape or stop the page: it becomes the result code,
    // and the node after it is still drawn.
    EXPECT_EQ(sheet.DrawPage({&broken, &next}), RenderFailure::Image);
    EXPECT_FALSE(FindBox(sheet, 100).IsEmpty());
}

TEST(XFARenderer, PasswordsTellNoMoreThanTheirLength)
{
    // Holds a copy of the first password's pixels, because each sheet is gone at the end of its
    // round.
    std::vector<Drawing::Pixel> first;
    // Narrow letters, wide letters and characters outside the basic plane must all look alike. The
    // last password has eight UTF-16 units but four characters, so counting units would show twice
    // as many marks.
    for (const char16_t* password : {u"iiii", u"WWWW", u"\U0001F511\U0001F511\U0001F511\U0001F511"}) {
        Field field;
        field.rect = {0, 0, 100, 20};
        field.widget = {.kind = WidgetKind::Password};
        field.value = password;
        Sheet sheet;
        sheet.DrawPage({&field});
        const std::span row(sheet.context->GetBitmap()->GetPixels(6), 100);
        if (first.empty()) first.assign(row.begin(), row.end());
        EXPECT_TRUE(std::ranges::equal(row, first));
        // Empty rows would be equal too, so at least five dark pixels are needed to prove that
        // something was drawn.
        EXPECT_GT(std::ranges::count_if(row, [](Drawing::Pixel pixel) { return (pixel & 255) < 128; }), 4);
    }
}

// Real forms set lines closer than letters are high.
TEST(XFARenderer, SmallPrintIsShownWhole)
{
    const auto count_rows = [](double line_height) {
        Draw text;
        text.rect = {0, 0, 80, 30};
        text.font.size = 20;
        text.para = {.vertical_alignment = Text::VerticalAlignment::Bottom, .line_height = line_height};
        text.value = u"Ng";
        Sheet sheet;
        sheet.DrawPage({&text});
        // Counts the pixel rows with at least one dark pixel; the break keeps a row from counting
        // twice. The comparison takes the colour as one number, which for grey text amounts to
        // darker than the middle.
        int rows = 0;
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 80; ++x)
                if (sheet.GetPixel(x, y) < 0x808080) {
                    ++rows;
                    break;
                }
        return rows;
    };
    // A line height of 16 is less than the font size of 20. If the line were clipped to it, the
    // top of the N or the tail of the g would be lost and fewer rows counted.
    EXPECT_EQ(count_rows(16), count_rows(0));
}

TEST(XFARenderer, CaptionsTakeTheirPartOfTheField)
{
    // Fills the widget's part of the field, which makes that part visible to the search. The edge
    // is hidden so that the fill reaches the rim.
    const Border frame{.edges = {Edge{.presence = Presence::Hidden}}, .fill = Fill{.color = MakeColor(100, 0, 0)}};
    const struct {
        Caption caption;
        qv_rect widget;
    } cases[] = {
        {{.reserve = 30}, {30, 0, 70, 50}},
        {{.placement = Placement::Right, .reserve = 30}, {0, 0, 70, 50}},
        {{.placement = Placement::Top, .reserve = 30}, {0, 30, 100, 20}},
        {{.placement = Placement::Bottom, .reserve = 30}, {0, 0, 100, 20}},
        {{.placement = Placement::Inline, .reserve = 30}, {0, 0, 100, 50}},
        {{.reserve = 120}, {}},
        {{.presence = Presence::Invisible, .reserve = 30}, {30, 0, 70, 50}},
        {{.presence = Presence::Hidden, .reserve = 30}, {0, 0, 100, 50}},
    };
    // The caption's reserve is taken off the side it's placed on, the left by default: 100 - 30
    // leaves 70 in width, 50 - 30 leaves 20 in height. Inline takes nothing. A reserve of 120 is
    // more than the whole width, so no widget is drawn at all. As with subforms, invisible keeps
    // the room and hidden frees it.
    for (const auto& [caption, widget] : cases) {
        Field field;
        field.rect = {0, 0, 100, 50};
        field.caption = caption;
        field.widget = Widget{.border = frame};
        Sheet sheet;
        sheet.DrawPage({&field});
        EXPECT_EQ(FindBox(sheet, 100), widget) << &caption - &cases[0].caption;
    }
}

namespace {

/// One of everything, 300 by 260 points.
class Sampler {
public:
    Sampler()
    {
        AddTable();
        AddFills();
        AddWidgets();
        AddShapes();
        AddTexts();
    }
    const ObjectList& GetObjects() const { return objects_; }

private:
    // Moves the node to the heap, where the shared pointer owns it and the object list only points
    // to it. The returned reference stays good while more nodes are added, as the growing vectors
    // move pointers and not nodes. Callers rely on this to change a node after adding it.
    template<class T>
    T& Add(T node)
    {
        const auto kept = std::make_shared<T>(std::move(node));
        kept_.push_back(kept);
        objects_.push_back(kept.get());
        return *kept;
    }
    static Border MakeFrame(const CColorValue& color = MakeColor(0, 0, 0), double thickness = 0.5)
    {
        return {.edges = {Edge{.thickness = thickness, .color = color}}};
    }

    // The columns add up to 20 + 70 + 50 = 140 and the three rows to 45, the size of the group.
    // Only the group goes into the object list; the cells are reached through its table.
    void AddTable()
    {
        Group group;
        group.rect = {5, 5, 140, 45};
        group.layout = SubformLayout::Table;
        group.table.column_widths = {20, 70, 50};
        const Edge line{.cap = Drawing::Cap::Square, .color = MakeColor(0, 0, 160)};
        for (int row = 0; row < 3; ++row) {
            TableRow cells{.size = {140, 15}};
            cells.border = Border{.edges = {line, line, line, line}};
            if (row == 0) cells.border->fill = Fill{.color = MakeColor(210, 220, 255)};
            const char16_t* texts[3][3] = {{u"No.", u"What is ordered", u"Price"},
                                           {u"1", u"A chair", u"99.00"},
                                           {u"2", u"A table that is too long for its cell", u"1,250.00"}};
            for (int column = 0; column < 3; ++column) {
                auto cell = std::make_shared<Draw>();
                cell->font.size = 8;
                cell->font.weight = row == 0 ? 700 : 400;
                cell->margins = {2, 0, 2, 0};
                cell->para.alignment = column == 2 ? TextAlignment::Right : TextAlignment::Left;
                cell->para.vertical_alignment = Text::VerticalAlignment::Center;
                cell->value = std::u16string(texts[row][column]);
                cells.cells.push_back({cell.get()});
                // The table holds just the bare pointer, so without this the cell would be gone at
                // the end of the round.
                kept_.push_back(cell);
            }
            group.table.rows.push_back(cells);
        }
        Add(group);
    }

    void AddFills()
    {
        double x = 155;
        for (const FillKind kind :
             {FillKind::Solid, FillKind::Linear, FillKind::Radial, FillKind::Pattern, FillKind::Stipple}) {
            Draw box;
            box.rect = {x, 5, 24, 20};
            box.border = MakeFrame();
            box.border->fill = Fill{kind, MakeColor(255, 230, 120), MakeColor(200, 60, 0), GradientDirection::ToBottom};
            Add(box);
            x += 28;
        }
        x = 155;
        for (const Hand hand : {Hand::Even, Hand::Left, Hand::Right}) {
            Draw box;
            box.rect = {x, 30, 24, 18};
            box.border = MakeFrame(MakeColor(0, 120, 0), 3);
            box.border->hand = hand;
            box.border->fill = Fill{.color = MakeColor(230, 255, 230)};
            Add(box);
            x += 32;
        }
    }

    // Every field made here has a caption, a widget and a border with a first edge, so callers may
    // dereference these without asking. They go on to set values through the reference, which is
    // the kept field and not a copy.
    Field& AddField(const qv_rect& rect, const char16_t* caption, WidgetKind kind)
    {
        Field field;
        field.rect = rect;
        field.font.size = 8;
        field.margins = {1, 1, 1, 1};
        field.caption = Caption{.reserve = 45, .value = std::u16string(caption)};
        field.widget = Widget{.kind = kind, .border = MakeFrame(MakeColor(120, 120, 120))};
        field.para.margins.left = 2;
        return Add(field);
    }

    void AddWidgets()
    {
        AddField({5, 60, 140, 12}, u"Name", WidgetKind::Text).value = u"Anna";
        // Has only formatted text and no value, unlike the field above it.
        AddField({5, 76, 140, 12}, u"Price", WidgetKind::Text).formatted = u"1,234.50 €";
        AddField({5, 92, 140, 12}, u"Password", WidgetKind::Password).value = u"secret";
        Field& lines = AddField({5, 108, 140, 32}, u"Remarks", WidgetKind::Text);
        lines.value = u"Several lines of text, which are broken where the field ends";
        lines.widget->is_multiline = true;
        lines.caption->placement = Placement::Top;
        lines.caption->reserve = 0;
        // This list and the next have the same two entries selected and differ in whether they
        // allow several.
        AddField({5, 142, 140, 28}, u"Fruit", WidgetKind::ChoiceList);
        Field& several = AddField({5, 171, 140, 28}, u"Fruits", WidgetKind::ChoiceList);
        several.choices.is_multi_select = true;
        AddField({5, 201, 140, 12}, u"One fruit", WidgetKind::ChoiceList).choices.is_drop_down = true;
        Field& button = AddField({5, 220, 60, 16}, u"Send", WidgetKind::Button);
        button.caption->para = {.alignment = TextAlignment::Center,
                                .vertical_alignment = Text::VerticalAlignment::Center};
        button.widget->border->fill = Fill{.color = MakeColor(225, 225, 225)};
        button.widget->border->edges[0]->thickness = 1;

        double x = 155;
        for (const char32_t mark : {0, 0x25CF, 0x25A0, 0x25C6, 0x2714}) {
            // The square and the round variant of a mark stand one below the other, so x moves on
            // only after both.
            for (const bool is_round : {false, true}) {
                Field check;
                check.rect = {x, is_round ? 74.0 : 58.0, 20, 12};
                check.margins = {1, 1, 1, 1};
                check.widget = Widget{.kind = WidgetKind::CheckButton, .border = MakeFrame()};
                check.widget->mark = mark;
                check.widget->is_round = is_round;
                check.is_on = true;
                Add(check);
            }
            x += 20;
        }
        Field& picture = AddField({155, 95, 100, 40}, u"Photo", WidgetKind::ImageEdit);
        // Twice as wide as high, which isn't the shape of the space left in the field. The disc
        // has equal extents in both directions, so uneven scaling would show in it.
        const auto sun = CBitmapContext::Create(200, 100, {96, 96}, false);
        sun->EraseBackground(MakeColor(120, 180, 255), 1, true);
        sun->DrawEllipse({100, 60}, {30, 30}, {.color = MakeColor(255, 220, 0)});
        picture.image = sun->CreateBitmapData(true);
    }

    // Each shape is 30 by 20, so the circular arc differs from the plain one, which may follow the
    // rectangle. The last two cover a quarter and three quarters.
    void AddShapes()
    {
        const Fill fill{
            .kind = FillKind::Linear, .color = MakeColor(255, 255, 255), .end_color = MakeColor(80, 120, 255)};
        const ArcValue arcs[] = {{.fill = fill},
                                 {.is_circular = true, .fill = fill},
                                 {.start = 0, .sweep = 90, .fill = fill},
                                 {.start = 0, .sweep = 270, .fill = fill}};
        double x = 155;
        for (const ArcValue& arc : arcs) {
            Draw shape;
            shape.rect = {x, 145, 30, 20};
            shape.value = arc;
            Add(shape);
            x += 35;
        }
        double y = 172;
        for (const DashCode dash :
             {DashCode::Solid, DashCode::Dash, DashCode::Dot, DashCode::DashDot, DashCode::DashDotDot}) {
            Draw line;
            // The end points are page coordinates, since the node's own rectangle is left at its
            // default.
            line.value = LineValue{{155, y}, {290, y}, Edge{.thickness = 1, .dash = dash}};
            Add(line);
            y += 4;
        }
    }

    // One node is reused for all four texts. Adding takes a copy, so later changes don't reach the
    // texts already added, but whatever isn't reset carries over to the next one, as the grey
    // border does.
    void AddTexts()
    {
        Draw text;
        text.border = MakeFrame(MakeColor(200, 200, 200));
        text.font.size = 10;
        text.rect = {155, 195, 60, 30};
        text.font.horizontal_scale = 50;
        text.font.vertical_scale = 150;
        text.para.vertical_alignment = Text::VerticalAlignment::Bottom;
        text.value = u"Narrow text at the bottom";
        Add(text);
        // Replaces the whole font, which also drops the narrow and tall scaling of the first text.
        text.font = {.family = u"Times New Roman", .size = 10, .is_italic = true, .color = MakeColor(160, 0, 0)};
        text.rect = {220, 195, 75, 30};
        text.para = {.alignment = TextAlignment::Center, .line_height = 14};
        text.value = u"Two lines in the middle";
        Add(text);
        text.rect = {155, 232, 60, 20};
        // The centre is read from the rectangle, so the rectangle has to be set first. It's (185,
        // 242) here.
        text.transform.RotateAt(text.rect.GetCenter(), -15, true);
        text.value = u"Turned";
        Add(text);
        // Without this the next text would be turned as well, around the centre of the previous
        // one.
        text.transform = {};
        text.rect = {220, 232, 75, 20};
        text.para = {};
        // Hebrew runs from right to left. The comma and the full stop have no strong direction of
        // their own, so their places show whether the text was ordered properly.
        text.value = u"שלום, עולם.";
        Add(text);
    }

    // Keeps nodes of different types alive in one list. A shared pointer to void still destroys
    // each object as the type it was made with.
    std::vector<std::shared_ptr<void>> kept_;
    ObjectList objects_;
};

} // namespace

/// The references were looked at once.
TEST(XFARenderer, PagesLookAsTheyDid)
{
    // Shared by both resolutions, so the same nodes are rendered twice and only the scale differs.
    const Sampler sampler;
    for (const int resolution : {96, 300}) {
        // A point is 1/72 inch, so 96 gives 4/3 pixels a point and a bitmap of 400 by 346, and 300
        // gives 1250 by 1083.
        Sheet sheet(300, 260, resolution / 72.0);
        EXPECT_EQ(sheet.DrawPage(sampler.GetObjects()), 0u);
        // The folder is joined to the literal after it by the compiler, so the macro has to be a
        // string literal. The pictures are named xfa-96.png and xfa-300.png.
        Tools::ExpectLook(*sheet.context, TEST_FOLDER "/graphics/appearance",
                          "xfa-" + std::to_string(resolution) + ".png");
    }
}
