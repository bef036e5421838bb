// Two pages, fields, elements or bookmarks that name the same object: only the one that is edited changes.
#include "pdf/core/objects/OwnParts.h"
#include "geo/MapFrames.h"
#include "geo/Measures.h"
#include "pdf/annots/Annots.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/forms/Fields.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/PageTransition.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/actions/NamedDests.h"
#include "pdf/navigation/actions/Outline.h"
#include "pdf/navigation/structure/LogObject.h"
#include "pdf/transform/cleaning/Optimizing.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Everything stands twice, and refers to the same objects.
ISmartPtr<CDoc> LoadTwins()
{
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots 10 0 R/VP 12 0 R/Metadata 15 0 R"
                             "/PieceInfo 16 0 R/Trans 19 0 R/Contents 26 0 R/LGIDict 30 0 R>>";
    const auto field = [](const std::string& name) {
        return "<</Type/Annot/Subtype/Widget/FT/Ch/T(" + name + ")/Rect[0 0 50 20]/AA 23 0 R/MK 24 0 R/Opt 32 0 R>>";
    };
    const std::string element = "<</S/P/P 20 0 R/A 22 0 R/C 33 0 R>>", bookmark = "<</Title(a)/Parent 5 0 R/Dest 9 0 R";
    return Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R/Dests<</first 9 0 R/second 9 0 R>>/Names<</Dests<</Names[(third) "
         "8 0 R(fourth) 8 0 R]>>>>/StructTreeRoot 20 0 R/AcroForm<</Fields[27 0 R 28 0 R]>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
         page,
         page,
         "<</First 6 0 R/Last 7 0 R/Count 2>>",
         bookmark + "/Next 7 0 R>>",
         bookmark + "/Prev 6 0 R>>",
         "<</D 9 0 R>>",
         "[3 0 R/XYZ 1 2 0]",
         "[11 0 R 27 0 R 28 0 R]",
         "<</Type/Annot/Subtype/Square/Rect[50 50 90 90]/C[1 0 0]>>",
         "[13 0 R 13 0 R]",
         "<</BBox[0 0 9 9]/Measure 14 0 R>>",
         "<</Subtype/RL/R(1:1)/X 25 0 R>>",
         Tools::MakeStreamObject("/Type/Metadata/Subtype/XML", "old"),
         "<</App 17 0 R>>",
         "<</Private 18 0 R>>",
         "<</Size 1>>",
         "<</S/Push/D 2>>",
         "<</Type/StructTreeRoot/K[21 0 R 29 0 R]>>",
         element,
         "[<</O/Layout/SpaceAfter 1/BBox[1 2]>>]",
         "<</K<</S/JavaScript/JS(key)>>/F<</S/JavaScript/JS(format)>>>>",
         "<</R 0>>",
         "[<</U(m)/C 1>>]",
         Tools::MakeStreamObject("", "0 g"),
         field("price"),
         field("total"),
         element,
         "[31 0 R]",
         "<</Version(2.1)/Neatline 34 0 R/Projection 35 0 R>>",
         "[(a)(b)]",
         "[/One/Two]",
         "[1 2 3 4]",
         "<</Zone 33>>"}));
}

ISmartPtr<IPageEx> GetPage(CDoc& document, std::uint32_t index)
{
    return document.GetPages()->GetPage(index);
}
ISmartPtr<IMeasureRectilinear> GetPlan(CDoc& document, std::uint32_t index)
{
    return QueryInterface<IMeasureRectilinear>(
        GetPage(document, index)->GetViewports(nullptr)->GetMeasure(false, MeasureType::Any));
}
ISmartPtr<IOutlineItem> GetBookmark(CDoc& document, std::uint32_t index)
{
    const auto first = document.GetOutlines()->GetFirstChild();
    return index ? document.GetOutlines()->GetNextChild(first.Get()) : first;
}
IDictionary& GetElement(CDoc& document, std::uint32_t index)
{
    return *document.GetDOMService()
                .GetDocProps()
                .GetCatalog()
                .GetDictionary("StructTreeRoot")
                ->GetArray("K")
                ->GetDictionary(index);
}
ISmartPtr<ILogAttributes> GetAttributes(CDoc& document, std::uint32_t index)
{
    return QueryInterface<ILogNode>(LogObjectFromDictionary(&GetElement(document, index)))->GetAttributes();
}
std::u16string GetName(std::uint32_t index, bool is_old)
{
    return is_old ? (index ? u"second" : u"first") : (index ? u"fourth" : u"third");
}
ISmartPtr<IRawProps> GetPrivate(CDoc& document, std::uint32_t index)
{
    return GetPage(document, index)->GetPieceInfo(u"App", true)->GetChild(u"Private");
}

IFieldChoice& GetChoice(CDoc& document, std::uint32_t index)
{
    const auto fields = document.GetFormFields();
    const auto place = fields->IndexOfField(index ? u"total" : u"price");
    return *QueryInterface<IFieldChoice>(fields->GetField(std::uint32_t(place)).Get());
}
ISmartPtr<OGC::IMapFrame> GetMap(CDoc& document, std::uint32_t index)
{
    return GetPage(document, index)->GetMapFrames()->GetFrame(0);
}
ISmartPtr<ILogNode> GetNode(CDoc& document, std::uint32_t index)
{
    return QueryInterface<ILogNode>(LogObjectFromDictionary(&GetElement(document, index)));
}

struct SCase {
    const char* name;
    /// Of the first twin.
    void (*edit)(CDoc& document);
    double (*read)(CDoc& document, std::uint32_t twin);
};

const SCase Cases[] = {
    {"annotations", [](CDoc& document) { GetPage(document, 0)->GetAnnots()->CreateItem(AnnotationType::Text); },
     [](CDoc& document, std::uint32_t twin) { return double(GetPage(document, twin)->GetAnnots()->GetCount()); }},
    {"regions", [](CDoc& document) { GetPage(document, 0)->AddViewport(); },
     [](CDoc& document, std::uint32_t twin) {
         const auto first = GetPage(document, twin)->GetViewports(nullptr);
         return GetPage(document, twin)->GetViewports(first.Get()) ? 2. : 1.;
     }},
    {"a region",
     [](CDoc& document) {
         GetPage(document, 0)->GetViewports(nullptr)->SetBBox({0, 0, 5, 5});
     },
     [](CDoc& document, std::uint32_t twin) {
         qv_rect box;
         GetPage(document, twin)->GetViewports(nullptr)->GetMeasureBBox(box);
         return box.width;
     }},
    {"units", [](CDoc& document) { GetPlan(document, 0)->GetXFormats(false)->GetUnit(0)->SetFactor(3); },
     [](CDoc& document, std::uint32_t twin) {
         return GetPlan(document, twin)->GetXFormats(false)->GetUnit(0)->GetFactor();
     }},
    {"metadata", [](CDoc& document) { GetPage(document, 0)->SetMetadata(u"newer"); },
     [](CDoc& document, std::uint32_t twin) { return double(GetPage(document, twin)->GetMetadata()->size()); }},
    {"data of programs", [](CDoc& document) { GetPrivate(document, 0)->SetNumber(u"Size", 2); },
     [](CDoc& document, std::uint32_t twin) { return GetPrivate(document, twin)->GetNumber(u"Size"); }},
    {"transitions", [](CDoc& document) { GetPage(document, 0)->GetTransition()->SetEffectDuration(7); },
     [](CDoc& document, std::uint32_t twin) {
         return double(GetPage(document, twin)->GetTransition()->GetEffectDuration());
     }},
    {"attributes", [](CDoc& document) { GetAttributes(document, 0)->SetNumber(0, u"SpaceAfter", 77); },
     [](CDoc& document, std::uint32_t twin) { return GetAttributes(document, twin)->GetNumber(0, u"SpaceAfter"); }},
    {"lists of attributes",
     [](CDoc& document) { GetAttributes(document, 0)->GetArray(0, u"BBox", false)->SetNumber(u"0", 8); },
     [](CDoc& document, std::uint32_t twin) {
         return GetAttributes(document, twin)->GetArray(0, u"BBox", false)->GetNumber(u"0");
     }},
    {"bookmarks", [](CDoc& document) { GetBookmark(document, 0)->GetDest()->SetFitType(DestFit::Page); },
     [](CDoc& document, std::uint32_t twin) { return double(GetBookmark(document, twin)->GetDest()->GetFitType()); }},
    {"old names",
     [](CDoc& document) { document.GetNamedDests()->GetDest(GetName(0, true))->SetFitType(DestFit::Page); },
     [](CDoc& document, std::uint32_t twin) {
         return double(document.GetNamedDests()->GetDest(GetName(twin, true))->GetFitType());
     }},
    {"names", [](CDoc& document) { document.GetNamedDests()->GetDest(GetName(0, false))->SetFitType(DestFit::Page); },
     [](CDoc& document, std::uint32_t twin) {
         return double(document.GetNamedDests()->GetDest(GetName(twin, false))->GetFitType());
     }},
    {"options", [](CDoc& document) { GetChoice(document, 0).AddOption(u"c"); },
     [](CDoc& document, std::uint32_t twin) { return double(GetChoice(document, twin).GetOptionCount()); }},
    {"classes", [](CDoc& document) { GetNode(document, 0)->AddClass(u"Three"); },
     [](CDoc& document, std::uint32_t twin) { return double(GetNode(document, twin)->GetClassCount()); }},
    {"maps", [](CDoc& document) { GetPage(document, 0)->GetMapFrames()->AddFrame(); },
     [](CDoc& document, std::uint32_t twin) { return double(GetPage(document, twin)->GetMapFrames()->GetCount()); }},
    {"lines around maps",
     [](CDoc& document) {
         GetMap(document, 0)->GetNeatline(false, false)->SetPoint(0, {9, 9});
     },
     [](CDoc& document, std::uint32_t twin) {
         return GetMap(document, twin)->GetNeatline(false, false)->GetPoint(0).x;
     }},
    {"projections",
     [](CDoc& document) { GetMap(document, 0)->GetProjection(false)->SetNumber(OGC::GeoEntry::Zone, 7); },
     [](CDoc& document, std::uint32_t twin) {
         return GetMap(document, twin)->GetProjection(false)->GetNumber(OGC::GeoEntry::Zone);
     }},
};

} // namespace

TEST(OwnParts, AnEditStaysWithItsOwner)
{
    for (const SCase& test : Cases) {
        SCOPED_TRACE(test.name);
        const ISmartPtr<CDoc> document = LoadTwins();
        const double before = test.read(*document, 0);
        EXPECT_EQ(test.read(*document, 1), before);
        EXPECT_FALSE(document->GetProperties().IsModified()) << "by looking";
        Tools::CUndoStack stack(document->GetDOMService());
        {
            const auto transaction = stack.BeginPDFTransaction();
            test.edit(*document);
        }
        const double after = test.read(*document, 0);
        EXPECT_NE(after, before);
        EXPECT_EQ(test.read(*document, 1), before);
        stack.Undo();
        EXPECT_EQ(test.read(*document, 0), before);
        stack.Redo();
        EXPECT_EQ(test.read(*document, 0), after);
        stack.Undo();
        test.edit(*document);
        const ISmartPtr<CDoc> saved = Tools::Reopen(*document);
        EXPECT_EQ(test.read(*saved, 0), after);
        EXPECT_EQ(test.read(*saved, 1), before);
    }
}

// A page that is copied takes along what has become the page's own.
TEST(OwnParts, CopiesOfTheirOwnerHaveTheirOwn)
{
    const ISmartPtr<CDoc> document = LoadTwins();
    const auto region = GetPage(*document, 0)->GetViewports(nullptr);
    region->SetBBox({0, 0, 5, 5});
    document->GetPages()->InsertPageCopy(*GetPage(*document, 0), 2);
    region->SetBBox({0, 0, 7, 7});
    const auto get_width = [&](std::uint32_t page) {
        qv_rect box;
        GetPage(*document, page)->GetViewports(nullptr)->GetMeasureBBox(box);
        return box.width;
    };
    EXPECT_EQ(get_width(0), 7);
    EXPECT_EQ(get_width(1), 9);
    EXPECT_EQ(get_width(2), 5);
}

TEST(OwnParts, RegionsInTheHandsOfAHostFollowTheirPage)
{
    const ISmartPtr<CDoc> document = LoadTwins();
    const auto region = GetPage(*document, 0)->GetViewports(nullptr);
    const auto plan = QueryInterface<IMeasureRectilinear>(region->GetMeasure(false, MeasureType::Any));
    GetPage(*document, 0)->Transform(.5, .5, true);
    region->SetName(u"changed");
    plan->SetRatio(u"changed");
    const ISmartPtr<CDoc> saved = Tools::Reopen(*document);
    EXPECT_EQ(GetPage(*saved, 0)->GetViewports(nullptr)->GetName(), u"changed");
    EXPECT_EQ(GetPlan(*saved, 0)->GetRatio(), u"changed");
    EXPECT_EQ(GetPlan(*saved, 1)->GetRatio(), u"1:1");
    GetPage(*document, 0)->RemoveViewport(region.Get());
    EXPECT_FALSE(GetPage(*document, 0)->GetViewports(nullptr));
    EXPECT_TRUE(GetPage(*document, 1)->GetViewports(nullptr));
}

// What one page loses another one still shows, and fills in.
TEST(OwnParts, WidgetsStayInTheFormWhileAPageShowsThem)
{
    const ISmartPtr<CDoc> document = LoadTwins();
    const auto count_fields = [&] {
        const IDictionary* form = document->GetDOMService().GetDocProps().GetCatalog().GetDictionary("AcroForm");
        return form ? form->GetArray("Fields")->GetCount() : 0;
    };
    GetPage(*document, 0)->GetAnnots()->RemoveItems(AnnotationType::Widget);
    EXPECT_EQ(GetPage(*document, 0)->GetAnnots()->GetCount(), 1u);
    EXPECT_EQ(GetPage(*document, 1)->GetAnnots()->GetCount(), 3u);
    EXPECT_EQ(count_fields(), 2u);
    document->GetPages()->RemovePage(1);
    EXPECT_EQ(count_fields(), 0u);
}

TEST(OwnParts, FieldsKeepTheirScriptsAndTurnOnce)
{
    const ISmartPtr<CDoc> document = LoadTwins();
    const auto page = GetPage(*document, 0);
    IArray& list = *page->GetDictionary().GetArray("Annots");
    IDictionary &price = *list.GetDictionary(1), &total = *list.GetDictionary(2);
    page->RotateContent(90, true);
    for (const IDictionary* widget : {&price, &total})
        EXPECT_EQ(std::abs(widget->GetDictionary("MK")->GetNumber("R", 0)), 90) << "not twice";
    const auto field =
        document->GetFormFields()->GetField(std::uint32_t(document->GetFormFields()->IndexOfField(u"price")));
    page->GetAnnots()->CopyWidget(*field->GetNextWidget(nullptr), *field);
    const auto has_scripts = [](IDictionary& node) {
        const IDictionary* actions = node.GetDictionary("AA");
        return actions && actions->Get("K") && actions->Get("F");
    };
    EXPECT_TRUE(has_scripts(*price.GetDictionary("Parent")));
    EXPECT_TRUE(has_scripts(total));
}

// Joined with its widget, a field takes what the mouse does there.
TEST(OwnParts, FieldsThatShareScriptsAreJoinedWithTheirOwnWidgets)
{
    const auto field = [](const std::string& name, const std::string& widget) {
        return "<</FT/Tx/T(" + name + ")/AA 8 0 R/Kids[" + widget + "]>>";
    };
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[6 0 R 7 0 R]>>", field("a", "6 0 R"),
         field("b", "7 0 R"), "<</Subtype/Widget/Parent 4 0 R/Rect[0 0 9 9]/AA<</E<</S/JavaScript/JS(enter)>>>>>>",
         "<</Subtype/Widget/Parent 5 0 R/Rect[9 0 18 9]>>", "<</K<</S/JavaScript/JS(key)>>>>"}));
    document->GetOptimizer().CleanForm(Optimize::MergeFields);
    const IArray& fields = *document->GetCollections().GetCatalog().GetDictionary("AcroForm")->GetArray("Fields");
    EXPECT_EQ(fields.GetDictionary(0)->GetDictionary("AA")->GetCount(), 2u);
    EXPECT_EQ(fields.GetDictionary(1)->GetDictionary("AA")->GetCount(), 1u);
}
