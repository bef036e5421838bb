// Pen strokes in files: what is written comes back, here and elsewhere, and damage ends with an error.
#include "platform/graphics/Ink.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "platform/App.h"

#include "pdf/PDFFiles.h"

#include <random>
#include <sstream>

using namespace QV;

namespace {

ISmartPtr<Graphics::IInkImageEx> ReadInk(std::string_view bytes)
{
    return CApp::Instance().GetFactory().CreateInkImage(Tools::MakeStream(bytes));
}

ISmartPtr<Graphics::IInkImageEx> MakeInk()
{
    // Without a stream the factory makes an empty picture, to which strokes can be added.
    return CApp::Instance().GetFactory().CreateInkImage(nullptr);
}

std::string WriteInk(Graphics::IInkImageEx& ink)
{
    const StreamPtr stream = CreateMemoryStream();
    ink.WriteTo(*stream);
    return Tools::ReadAll(*stream);
}

void AddStroke(Graphics::IInkImageEx& ink, const std::vector<qv_point>& points, double width, const CColorValue& color,
               const qv_matrix& transform = {}, std::uint32_t flags = 0)
{
    // Strokes are appended, so their indexes follow the order of the calls. The tests rely on this
    // when they ask for a stroke by its number.
    const auto stroke = ink.CreateStroke(ink.AtEnd);
    for (const qv_point& point : points) stroke->InsertPoint(stroke->GetCount(), point);
    stroke->SetWidth(width);
    stroke->SetColor(color);
    stroke->SetTransform(transform);
    stroke->SetFlags(flags);
}

/// As `ReadInk.py` prints it.
std::string Describe(Graphics::IInkLineSegmentEx& stroke, std::string_view transform)
{
    std::ostringstream text;
    const CColorValue color = stroke.GetColor();
    // Parts of a colour go from 0 to 1 in floats; rounding brings back the byte, as .2f * 255 is
    // 51 again.
    const auto get_byte = [&](int index) { return std::uint32_t(std::lround(color.GetFloats()[index] * 255)); };
    // The line begins with the colour as one decimal number, its opacity, the lowest eight bits of
    // the flags and their highest four. Flags of 0x10000003 are therefore printed as 3 and 1.
    text << (get_byte(0) << 16 | get_byte(1) << 8 | get_byte(2)) << ' ' << get_byte(3) << ' '
         << (stroke.GetFlags() & 0xFF) << ' ' << (stroke.GetFlags() >> 28) << ' ' << stroke.GetWidth() << ' '
         << transform;
    // A stream prints a double with six digits, which would turn 2147483647 into 2.14748e+09. As
    // whole numbers the largest coordinates stay exact and match the script's output.
    for (std::uint32_t index = 0; index < stroke.GetCount(); ++index)
        text << ' ' << std::int64_t(stroke.GetPoint(index).x) << ',' << std::int64_t(stroke.GetPoint(index).y);
    return text.str() + '\n';
}

const CColorValue Black(ColorKind::RGB, {0, 0, 0}), Red(ColorKind::RGBA, {1, 0, 0, .2f});

} // namespace

TEST(Ink, StrokesComeBackHereAndElsewhere)
{
    const auto ink = MakeInk();
    // The largest 32-bit number. Together with `-most - 1` it makes neighbouring points whose
    // distance, 4294967295, doesn't fit into 32 bits itself, so whatever packs differences has to
    // cope with that.
    const double most = 2147483647;
    ink->SetBounds({-5, 10, 100, 200});
    AddStroke(*ink, {{1, 2}}, 1, Black);
    // This one has no points and is left out of the file. All indexes behind it are therefore
    // lower by one after reading.
    AddStroke(*ink, {}, 3, Red);
    AddStroke(*ink, {{0, 0}, {10, -10}, {20, -20}, {30, -30}}, 1, Red, {}, 0x10000003);
    AddStroke(*ink, {{most, -most - 1}, {-most - 1, most}, {0, 0}, {most, 1}}, 200, Black, {2, 0, 0, 2, 5, 0});
    AddStroke(*ink, {{-most - 1, most}, {7, 7}}, 1, Black, {2, 0, 0, 3, 0, 0});
    AddStroke(*ink, {{5, 7}, {6, 9}}, 1, Black, qv_matrix::Rotation(2));
    // One entry for each stroke that is written, in the order of the file. The first number tells
    // the form: 16 is followed by all six numbers of the matrix, 18 by the two of a scaling, 19 by
    // a turn in hundredths, so 2 becomes 200.0.
    std::vector<std::string> transforms = {"16 1.0 0.0 0.0 1.0 0.0 0.0", "16 1.0 0.0 0.0 1.0 0.0 0.0",
                                           "16 2.0 0.0 0.0 2.0 5.0 0.0", "18 2.0 3.0", "19 200.0"};
    // From the finest hand to scribbling, so that each way of packing has its turn.
    std::mt19937 random(7);
    // The generator has a fixed seed, and its numbers are taken with `%` rather than through a
    // distribution, whose results may differ between libraries. Each run thus packs the same
    // points.
    for (const int reach : {1, 3, 6, 12, 20, 40, 1000, 100000, 1000000000}) {
        std::vector<qv_point> points;
        // Each x is a random step of at most `reach` plus half of the x before, so it stays below
        // twice the reach. With the largest reach that is 2,000,000,000, which still fits into 32
        // bits.
        for (int index = 0; index < 200; ++index)
            points.emplace_back(double(int(random() % (2 * reach + 1)) - reach) +
                                    (points.empty() ? 0 : points.back().x) / 2,
                                std::trunc(std::sin(index / 9.0) * reach * 2));
        // Fractions of x are kept while the points build on each other and cut off only here. The
        // comparison below needs whole numbers, as `Describe` prints nothing else.
        for (qv_point& point : points) point.x = std::trunc(point.x);
        AddStroke(*ink, points, 1, Black);
        // These strokes have no transformation of their own, so they share the text of the first.
        // The list has to grow with each stroke, or the lines expected from the script would be
        // off by one.
        transforms.push_back(transforms[0]);
    }

    const std::string bytes = WriteInk(*ink);
    const auto again = ReadInk(bytes);
    // Reading builds the strokes with changes of its own, which must not count as changes by the
    // user.
    EXPECT_FALSE(again->IsModified());
    ASSERT_EQ(again->GetStrokeCount(), ink->GetStrokeCount() - 1) << "a stroke without points isn't written";
    // The bounds were set as a place and a size; the script prints edges, so the right one is -5 +
    // 100 = 95 and the lower one 10 + 200 = 210.
    std::string expected = "bounds -5 10 95 210\n";
    for (std::uint32_t index = 0; index < again->GetStrokeCount(); ++index) {
        // Skips the empty stroke at 1: index 0 is compared with 0, index 1 with 2, and so on.
        const auto before = ink->GetStroke(index + (index > 0)), after = again->GetStroke(index);
        EXPECT_EQ(Describe(*after, ""), Describe(*before, "")) << index;
        // Matrices are compared apart from the text and with a tolerance, as a turn has sines and
        // cosines that needn't come back to the last digit.
        EXPECT_TRUE(after->GetTransform().IsEqual(before->GetTransform(), 3, 1e-6)) << index;
        expected += Describe(*before, transforms[index]);
    }
    const Tools::CTempFolder folder;
    folder.Write("strokes.isf", bytes);
    // A second reader, written in another language, looks at the same bytes. A mistake made alike
    // in writing and reading would pass the comparison above, but not this one.
    ASSERT_TRUE(folder.Run("python3 " TEST_FOLDER "/media/ReadInk.py strokes.isf")) << folder.output;
    EXPECT_EQ(folder.output, expected);
}

TEST(Ink, KnowsWhatOtherProgramsWrite)
{
    const struct {
        // The length is given with each body, because a body may hold zero bytes, at which a plain
        // C string would end.
        std::string_view what, body;
        double width;
        std::uint32_t flags;
        std::vector<qv_point> points;
        // The error that reading has to end with; 0 means that it succeeds, and only then are
        // width, flags and points compared.
        std::uint32_t code = 0;
    } cases[] = {
        {"attributes of nobody", {"\x0A\x05\x01\x03\xE0\x03\x40", 7}, 1, 0, {{-1, 2}}},
        {"height behind width, a hairline",
         {"\x03\x04\x45\x0A\x46\x00\x0A\x05\x01\x03\xE0\x03\x40", 13},
         1,
         0,
         {{-1, 2}}},
        {"a fraction of the width",
         {"\x03\x07\x45\x0A\x1B\x01\x07\x07\x48\x0A\x05\x01\x03\xE0\x03\x40", 16},
         0,
         0,
         {},
         0x4003},
        {"a fraction and flags",
         {"\x03\x08\x45\x0A\x1B\x01\x07\x07\x48\x05\x0A\x05\x01\x03\xE0\x03\x40", 17},
         10,
         5,
         {{-1, 2}}},
        {"the second of two looks",
         {"\x03\x02\x45\x07\x03\x02\x45\x09\x09\x01\x09\x05\x0A\x05\x01\x03\xE0\x03\x40", 19},
         9,
         0,
         {{-1, 2}}},
        {"pressure behind x and y", {"\x05\x01\x0C\x0A\x07\x01\x03\xE0\x03\x40\x55\x55", 12}, 1, 0, {{-1, 2}}},
        {"bytes that nobody announced", {"\x0A\x06\x01\x03\xE0\x03\x40\x55", 8}, 0, 0, {}, 0x4005},
        {"a column of differences", {"\x0A\x07\x03\x82\x40\x22\x02\x02\x40", 9}, 1, 0, {{0, 1}, {1, 3}, {2, 6}}},
        {"an unknown packing", {"\x0A\x05\x01\x43\xE0\x03\x40", 7}, 0, 0, {}, 0x4005},
        {"a number in two parts", {"\x0A\x08\x01\x87\xFE\x80\x40\x00\x03\x40", 10}, 1, 0, {{-1, 2}}},
        {"an escape in an escape", {"\x0A\x08\x01\x87\xFE\xFE\x00\x00\x03\x40", 10}, 0, 0, {}, 0x4005},
        {"points that aren't there", {"\x0A\x05\x7F\x03\xE0\x03\x40", 7}, 0, 0, {}, 0x4005},
        {"an item to pass over", {"\x01\x02\x55\x55\x0A\x05\x01\x03\xE0\x03\x40", 11}, 1, 0, {{-1, 2}}},
        {"a table without a byte", {"\x02\x00", 2}, 0, 0, {}, 0x4005},
        {"a number without end", {"\x09\xFF\xFF\xFF\xFF\xFF\x01", 7}, 0, 0, {}, 0x4005},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        // A file is a zero byte, the length of what follows and the body. The longest body has 19
        // bytes, so one byte is enough for the length.
        const std::string bytes = std::string(1, '\0') + char(test.body.size()) + std::string(test.body);
        ISmartPtr<Graphics::IInkImageEx> ink;
        EXPECT_EQ(Tools::CodeOf([&] { ink = ReadInk(bytes); }), test.code);
        if (test.code || !ink) continue;
        const auto stroke = ink->GetStroke(0);
        std::vector<qv_point> points;
        for (std::uint32_t index = 0; index < stroke->GetCount(); ++index) points.push_back(stroke->GetPoint(index));
        EXPECT_TRUE(points == test.points);
        EXPECT_EQ(stroke->GetWidth(), test.width);
        EXPECT_EQ(stroke->GetFlags(), test.flags);
    }
    // The second byte promises one more byte, and the file ends before it.
    EXPECT_EQ(Tools::CodeOf([] { ReadInk(std::string("\0\1", 2)); }), 0x4005u) << "a file that was cut off";
}

TEST(Ink, DamagedFilesEndWithAnError)
{
    const auto ink = MakeInk();
    AddStroke(*ink, {{0, 0}, {10, -10}, {25, -20}, {30, -30}}, 12, Red, {1, 2, 3, 4, 5, 6});
    AddStroke(*ink, {{0, 0}, {1000, -10}}, 1, Black);
    const std::string bytes = WriteInk(*ink);
    // Turns over one bit at a time, from the lowest of the first byte to the highest of the last:
    // bit 13 is bit 5 of the second byte. A result of 0 is fine too, since a changed coordinate or
    // colour is still a valid picture.
    for (std::size_t bit = 0; bit < 8 * bytes.size(); ++bit) {
        std::string damaged = bytes;
        damaged[bit / 8] ^= char(1 << bit % 8);
        const std::uint32_t code = Tools::CodeOf([&] { ReadInk(damaged); });
        EXPECT_TRUE(code == 0 || code == 0x4003 || code == 0x4005) << bit << ": " << code;
    }
}

// What an eraser took off a note must reach the file, which is only written when something changed.
TEST(Ink, EveryChangeMarksThePicture)
{
    const auto ink = MakeInk();
    AddStroke(*ink, {{100, 100}, {200, 150}}, 10, Black);
    // A stroke without points must not add to the bounds, however wide it is. Those expected below
    // come from the first stroke alone: 100 to 200 and 100 to 150, with half the width of 10 on
    // each side, make (95, 95, 110, 60).
    AddStroke(*ink, {}, 500, Black);
    const auto stroke = ink->GetStroke(0);
    // The order matters, as all changes act on one stroke. The first moves its end to 300, the
    // second adds a point at 200, and the third takes the moved one out, so the old outline is
    // back before the bounds are computed anew.
    const std::function<void()> changes[] = {[&] {
                                                 stroke->SetPoint(1, {300, 150});
                                             },
                                             [&] {
                                                 stroke->InsertPoint(2, {200, 150});
                                             },
                                             [&] { stroke->RemovePoint(1); },
                                             [&] { stroke->SetColor(Red); },
                                             [&] { ink->UpdateBounds(); },
                                             [&] {
                                                 // The point gets the place that it already has, and
                                                 // the picture counts as changed all the same.
                                                 ink->GetStrokePoints(0).SetPoint(0, {100, 100});
                                             },
                                             [&] {
                                                 EXPECT_TRUE(EraseInkAlongSegment(*ink, 4, {150, 0}, {150, 300}));
                                             }};
    for (const auto& change : changes) {
        // Each change starts from a clean mark, otherwise the first would hide that a later one
        // sets none.
        ink->SetModified(false);
        EXPECT_FALSE(ink->IsModified());
        change();
        EXPECT_TRUE(ink->IsModified());
        qv_rect bounds;
        // After a change the bounds may be unknown, but they must not be wrong: with the end at
        // 300 the picture is wider than 110.
        EXPECT_TRUE(!ink->GetBounds(bounds) || bounds == qv_rect(95, 95, 110, 60));
    }
    EXPECT_EQ(Tools::CodeOf([&] { stroke->SetWidth(.5); }), 0x4007u);
    EXPECT_EQ(Tools::CodeOf([&] { ink->CreateStroke(9); }), 0x4003u);
    EXPECT_EQ(Tools::CodeOf([] { MakeInk()->UpdateBounds(); }), 0x4008u);
}

TEST(Ink, FilesOfStrokesBecomeForms)
{
    const auto ink = MakeInk();
    // Ink counts in hundredths of a millimetre, so 2540 is an inch or 72 points. The line runs
    // from 72 to 144 in both directions and is 7.2 wide; with half of that on each side the box
    // begins at 68.4 and measures 72 + 7.2 = 79.2.
    AddStroke(*ink, {{2540, 5080}, {5080, 2540}}, 254, Red);
    const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    PDF::CDocProps& props = document->GetDOMService().GetDocProps();
    const auto form = props.ImportInk(Tools::MakeStream(WriteInk(*ink)));
    EXPECT_TRUE(form->GetBBox().IsEqual({68.4, 68.4, 79.2, 79.2}, .01));
    // The transformation moves the points but leaves the pen as it is: the box begins at 144 - 3.6
    // = 140.4 and measures 144 + 7.2 = 151.2.
    ink->GetStroke(0)->SetTransform(qv_matrix::Scaling(2, 2));
    EXPECT_TRUE(
        props.ImportInk(Tools::MakeStream(WriteInk(*ink)))->GetBBox().IsEqual({140.4, 140.4, 151.2, 151.2}, .01));
    EXPECT_EQ(Tools::CodeOf([&] { props.ImportInk(Tools::MakeStream("no ink")); }), 0x4005u);
    EXPECT_EQ(Tools::CodeOf([&] { props.ImportInk(Tools::MakeStream({"\0\0", 2})); }), 0x4005u) << "nothing is drawn";
}
