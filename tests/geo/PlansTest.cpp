// Measuring on plans: what was drawn comes out as long as it is, in words that people use.
#include "geo/Measures.h"
#include "pdf/annots/shapes/Shapes.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

namespace {

ISmartPtr<CDoc> LoadPlanPage(const std::string& entries)
{
    return Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 800 600]>>",
                        "<</Type/Page/Parent 2 0 R" + entries + ">>"}));
}

/// A viewport at (100, 50) with that measure.
ISmartPtr<CDoc> LoadPlan(const std::string& measure)
{
    return LoadPlanPage("/VP[<</BBox[500 450 100 50]/Measure<<" + measure + ">>>>]");
}

ISmartPtr<IMeasureRectilinear> GetPlan(CDoc& document)
{
    const auto viewport = document.GetPages()->GetPage(0)->GetViewports(nullptr);
    return QueryInterface<IMeasureRectilinear>(viewport->GetMeasure(false, MeasureType::Any));
}

ISmartPtr<IRectilinearProvider> PutPointsOnPlan(IMeasure& measure, const std::vector<qv_point>& points)
{
    auto provider = QueryInterface<IRectilinearProvider>(measure.CreateProvider());
    for (const qv_point& point : points) provider->InsertPoint(provider->GetCount(), point);
    return provider;
}

std::string ToAscii(std::u16string_view text)
{
    return std::string(text.begin(), text.end());
}

// 1 point is half a foot, and a quarter upwards.
const std::string Feet = "/Subtype/RL/X[<</U(ft)/C .5>>]/Y[<</U(ft)/C .25>>]"
                         "/D[<</U(ft)/C 1/D 1>><</U(in)/C 12/D 1>>]/A[<</U(sq ft)/C 1>>]/T[<</U(deg)/C 1/D 1>>]"
                         "/S[<</U(%)/C 100/D 10>>]";

} // namespace

TEST(Plans, WallsRoomsAndCornersMeasureAsDrawn)
{
    const std::vector<qv_point> room = {{100, 50}, {140, 50}, {140, 130}, {100, 130}};
    const struct {
        std::string measure;
        Quantity quantity;
        double value;
        const char* text;
    } cases[] = {
        {Feet, Quantity::X, 0, "0 ft "},
        {Feet, Quantity::Y, 20, "20 ft "},
        {Feet, Quantity::Distance, 20, "20 ft 0 in "},
        {Feet, Quantity::Length, 60, "60 ft 0 in "},
        {Feet, Quantity::Area, 400, "400 sq ft "},
        {Feet, Quantity::Angle, 90, "90 deg "},
        // The units of both axes made one: upright feet count double.
        {Feet + "/CYX 2", Quantity::Distance, 40, "40 ft 0 in "},
        {Feet + "/CYX 2", Quantity::Y, 20, "20 ft "},
        {Feet + "/CYX 2/CXY 4", Quantity::Area, 1600, "1,600 sq ft "},
        {Feet + "/O[90 40]", Quantity::X, 5, "5 ft "},
        {"/X[<</U(m)/C 2>>]", Quantity::Y, 160, "160 m "},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.measure + ' ' + std::to_string(int(test.quantity)));
        const ISmartPtr<CDoc> document = LoadPlan(test.measure);
        const auto provider = PutPointsOnPlan(*GetPlan(*document), room);
        EXPECT_NEAR(provider->Measure(test.quantity), test.value, 1e-9);
        ASSERT_TRUE(provider->CanFormat(test.quantity));
        EXPECT_EQ(ToAscii(provider->Format(test.quantity, provider->Measure(test.quantity))), test.text);
    }
    const ISmartPtr<CDoc> document = LoadPlan("");
    const auto provider = PutPointsOnPlan(*GetPlan(*document), {{0, 0}, {10, 20}});
    EXPECT_EQ(provider->Measure(Quantity::Slope), 2);
    EXPECT_FALSE(provider->CanFormat(Quantity::Slope));
    EXPECT_EQ(Tools::CodeOf([&] { provider->Format(Quantity::Slope, 2); }), 0x4007u);
    EXPECT_EQ(Tools::CodeOf([&] { provider->Measure(Quantity::Area); }), 0x4008u);
    EXPECT_EQ(Tools::CodeOf([&] { provider->Measure(Quantity::Latitude); }), 0x4008u);
    EXPECT_EQ(Tools::CodeOf([&] { provider->InsertPoint(3, {}); }), 0x4003u);
}

TEST(Plans, NumbersReadAsPeopleWriteThem)
{
    const std::string feet_and_inches = "<</U(ft)/C 1>><</U(in)/C 12/D 1>>";
    const struct {
        std::string units;
        double value;
        const char* text;
    } cases[] = {
        {"<</U(m)/C 1>>", 1234567.5, "1,234,567.5 m "},
        {"<</U(m)/C 1>>", 12, "12 m "},
        {"<</U(m)/C 1/FD true>>", 12, "12.00 m "},
        {"<</U(m)/C 1>>", .5, ".5 m "},
        {"<</U(m)/C 1>>", -.05, "-.05 m "},
        {"<</U(m)/C 1>>", -.001, "0 m "},
        {"<</U(m)/C 1>>", 1.005, "1.01 m "},
        {"<</U(m)/C 1/D 0>>", 2.6, "3 m "},
        {"<</U(m)/C 1/D 1000/RD(,)/RT(.)/PS()/SS()>>", 1234.5678, "1.234,568m"},
        {"<</U(in)/C 1/F/F/D 16>>", -3.75, "-3 12/16 in "},
        {"<</U(in)/C 1/F/F>>", .75, "12/16 in "},
        {"<</U(in)/C 1/F/F>>", 3.99, "4 in "},
        {"<</U(in)/C 1/F/F>>", 3.01, "3 in "},
        {"<</U(m)/C 1/F/R>>", 2.1, "2 m "},
        {"<</U(m)/C 1/F/R>>", 2.5, "3 m "},
        {"<</U(m)/C 1/F/T>>", 2.9, "2 m "},
        {"<</U(m)/C 1/F/T>>", 2.9999999999999996, "3 m "},
        {feet_and_inches, 5.5, "5 ft 6 in "},
        {feet_and_inches, 5.99999, "6 ft 0 in "},
        {feet_and_inches, -5.25, "-5 ft 3 in "},
        {feet_and_inches, 5.9, "5 ft 11 in "},
        {"<</U(mi)/C 1>><</U(ft)/C 5280>><</U(in)/C 12/F/F/D 4>>", 1.0001, "1 mi 0 ft 6 1/4 in "},
        {"(no unit)<</U(ft)/C 1>>null<</U(in)/C 12/F/R>>", 1.5, "1 ft 6 in "},
        {"<</U(ft)/C 1>><</U(in)>>", 1.5, "1.5 ft "},
        {"<</U(m)/C 1>>", 1e18, "1,000,000,000,000,000,000 m "},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.units + ' ' + std::to_string(test.value));
        const ISmartPtr<CDoc> document = LoadPlan("/D[" + test.units + "]");
        const auto provider = PutPointsOnPlan(*GetPlan(*document), {});
        EXPECT_EQ(ToAscii(provider->Format(Quantity::Length, test.value)), test.text);
    }
    const ISmartPtr<CDoc> document = LoadPlan("/D[]");
    const auto provider = PutPointsOnPlan(*GetPlan(*document), {});
    EXPECT_EQ(Tools::CodeOf([&] { provider->Format(Quantity::Length, 1); }), 0x4003u);
}

TEST(Plans, UnitsAreWrittenAsTheyAreRead)
{
    const ISmartPtr<CDoc> document = LoadPlanPage("");
    const auto page = document->GetPages()->GetPage(0);
    const auto viewport = page->AddViewport();
    EXPECT_EQ(Tools::CodeOf([&] { viewport->GetMeasure(true, MeasureType::Any); }), 0x4007u);
    EXPECT_EQ(Tools::CodeOf([&] { viewport->SetBBox({1, 2, 0, 4}); }), 0x4007u);
    const auto plan = QueryInterface<IMeasureRectilinear>(viewport->GetMeasure(true, MeasureType::Rectilinear));
    plan->SetCXY(3);
    plan->SetOrigin({4, 5});
    const auto lengths = plan->GetDistanceFormats(true);
    const auto unit = lengths->AddUnit(2.5, u"m");
    unit->SetPrecision(3);
    unit->SetLabelPrefix(u"\u00A0");
    EXPECT_EQ(unit->GetPrecision(), 3u);
    unit->SetFractionStyle(FractionStyle::Round);
    EXPECT_EQ(Tools::CodeOf([&] { unit->SetPrecision(3); }), 0x4008u);
    unit->SetFractionStyle(FractionStyle::Fraction);
    unit->SetPrecision(8);
    EXPECT_EQ(unit->GetPrecision(), 8u);
    plan->GetAreaFormats(true)->AddUnit(7, u"m2");

    // The copy is one of its own.
    const auto other = page->AddViewport();
    const auto copy = QueryInterface<IMeasureRectilinear>(other->GetMeasure(true, MeasureType::Rectilinear));
    plan->CopyTo(*copy);
    unit->SetFactor(1);
    EXPECT_EQ(copy->GetCXY(), 3);
    EXPECT_EQ(copy->GetDistanceFormats(false)->GetUnit(0)->GetFactor(), 2.5);
    EXPECT_EQ(copy->GetAreaFormats(false)->GetUnit(0)->GetLabel(), u"m2");

    // Objects that a host keeps see the document as it is, whatever was taken back meanwhile.
    Tools::CUndoStack stack(document->GetDOMService());
    const auto angles = plan->GetAngleFormats(true);
    {
        const auto transaction = stack.BeginPDFTransaction();
        angles->AddUnit(1, u"deg");
        plan->SetRatio(u"1:100");
    }
    stack.Undo();
    EXPECT_EQ(angles->GetCount(), 0u);
    EXPECT_FALSE(plan->GetRatio());
    angles->AddUnit(2, u"grad");
    EXPECT_EQ(QueryInterface<IMeasureRectilinear>(viewport->GetMeasure(false, MeasureType::Any))
                  ->GetAngleFormats(false)
                  ->GetUnit(0)
                  ->GetLabel(),
              u"grad");

    const auto next = page->GetViewports(viewport.Get());
    EXPECT_EQ(next, other);
    EXPECT_FALSE(page->GetViewports(other.Get()));
    page->RemoveViewport(viewport.Get());
    EXPECT_EQ(Tools::CodeOf([&] { page->GetViewports(viewport.Get()); }), 0x4007u);
    page->RemoveViewport(nullptr);
    EXPECT_FALSE(page->GetViewports(nullptr));
}

// One dictionary may be the measure of several regions.
TEST(Plans, EachOwnerMeasuresFromItsOwnCorner)
{
    const ISmartPtr<CDoc> document =
        LoadPlanPage("/VP[<</BBox[0 0 9 9]/Measure 4 0 R>><</BBox[50 0 99 9]/Measure 4 0 R>>]");
    const auto page = document->GetPages()->GetPage(0);
    const auto first = page->GetViewports(nullptr), second = page->GetViewports(first.Get());
    IDictionary& measure = *document->GetDOMService().GetObjectStorage().MakeDictionary();
    const auto left = PutPointsOnPlan(*WrapMeasure(&measure, first.Get()), {{60, 0}});
    const auto right = PutPointsOnPlan(*WrapMeasure(&measure, second.Get()), {{60, 0}});
    EXPECT_EQ(left->Measure(Quantity::X), 60);
    EXPECT_EQ(right->Measure(Quantity::X), 10);
}

TEST(Plans, DimensionLinesSayHowLongTheyAre)
{
    const ISmartPtr<CDoc> document = LoadPlanPage(
        "/Annots[<</Subtype/Line/Rect[0 0 99 99]/L[10 10 10 50]/Cap true/Measure<<" + Feet + "/CYX 2>>>>]");
    const auto line = QueryInterface<IAnnotEx>(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
    const auto draw = [&] { return ReadWholeStream(*line->DrawAppearance(AppearanceKind::Normal)->GetDecodedData()); };
    EXPECT_NE(draw().find("20 ft 0 in"), std::string::npos) << draw();
    const auto plan =
        QueryInterface<IMeasureRectilinear>(QueryInterface<IFilledShape>(line)->GetMeasure(false, MeasureType::Any));
    const auto lengths = plan->GetDistanceFormats(false);
    while (lengths->GetCount()) lengths->RemoveUnit(0);
    const auto unit = lengths->AddUnit(1, u"yd");
    EXPECT_NE(draw().find("20 yd"), std::string::npos);
    unit->SetFactor(2);
    EXPECT_NE(draw().find("40 yd"), std::string::npos) << "the unit is an object of its own";
    unit->SetFactor(1e308);
    EXPECT_EQ(draw().find("yd"), std::string::npos);
    lengths->RemoveUnit(0);
    EXPECT_FALSE(draw().empty());
}

// The second page measures in the same region; the first one names it twice.
TEST(Plans, StayTrueWhenTheirPageIsScaled)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 800 600]>>",
         "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Annots[<</Subtype/Line/Rect[100 50 140 130]/L[100 50 100 130]/Cap "
         "true"
         "/Measure 5 0 R>>]/VP[7 0 R 7 0 R]>>",
         "<</Type/Page/Parent 2 0 R/VP[7 0 R]>>", "<</O[100 50]" + Feet + ">>", Tools::MakeStreamObject("", "0 g"),
         "<</BBox[100 50 500 450]/Measure 5 0 R>>"}));
    const auto page = document->GetPages()->GetPage(0);
    const std::vector<qv_point> room = {{100, 50}, {140, 50}, {140, 130}, {100, 130}};
    const auto measure = [&](std::uint32_t index, const std::vector<qv_point>& points) {
        const auto plan =
            document->GetPages()->GetPage(index)->GetViewports(nullptr)->GetMeasure(false, MeasureType::Any);
        const auto provider = PutPointsOnPlan(*plan, points);
        return std::vector{provider->Measure(Quantity::X), provider->Measure(Quantity::Y),
                           provider->Measure(Quantity::Length), provider->Measure(Quantity::Area)};
    };
    const std::vector<double> before = measure(0, room);
    page->Transform(.5, .25, true);
    const qv_matrix scaling = qv_matrix::ScalingAt({400, 300}, .5, .25);
    std::vector<qv_point> scaled = room;
    scaling.TransformPoints(scaled.data(), scaled.size());
    const std::vector<double> after = measure(0, scaled);
    for (std::size_t index = 0; index < before.size(); ++index) EXPECT_NEAR(after[index], before[index], 1e-6) << index;
    EXPECT_EQ(measure(1, room), before);
    qv_rect box;
    page->GetViewports(nullptr)->GetMeasureBBox(box);
    EXPECT_TRUE(box.IsEqual({250, 237.5, 200, 100}, 1e-6));
    document->GetPages()->GetPage(1)->GetViewports(nullptr)->GetMeasureBBox(box);
    EXPECT_TRUE(box.IsEqual({100, 50, 400, 400}, 1e-6));

    // Across and up have different units now.
    page->RotateContent(90, true);
    for (qv_point& corner : scaled) corner = {-corner.y, corner.x};
    const std::vector<double> turned = measure(0, scaled);
    for (const std::size_t index : {2, 3}) EXPECT_NEAR(turned[index], before[index], 1e-6) << index;
    const auto line = QueryInterface<IAnnotEx>(page->GetAnnots()->GetItem(0));
    const std::string drawn = ReadWholeStream(*line->DrawAppearance(AppearanceKind::Normal)->GetDecodedData());
    EXPECT_NE(drawn.find("20 ft 0 in"), std::string::npos) << drawn;
}
