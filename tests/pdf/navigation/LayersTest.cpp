#include "pdf/core/Layers.h"

#include "pdf/PDFFiles.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/MarkProperties.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Three layers, named A, B and C, and more objects from number 6 on.
struct SLayered {
    SLayered(const std::string& configuration, const std::vector<std::string>& more = {})
    {
        std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[3 0 R 4 0 R 5 0 R]/D<<" +
                                                configuration +
                                                ">>>>/Test[3 0 R "
                                                "4 0 R 5 0 R 6 0 R]>>",
                                            "<</Type/Pages/Count 0/Kids[]>>", "<</Type/OCG/Name(A)>>",
                                            "<</Type/OCG/Name(B)>>", "<</Type/OCG/Name(C)/Intent/Design>>"};
        objects.insert(objects.end(), more.begin(), more.end());
        dom.Load(Tools::MakeStream(Tools::MakePDF(objects)));
    }
    explicit SLayered(const StreamPtr& file) { dom.Load(file); }
    bool IsVisible(std::uint32_t number)
    {
        return dom.IsLayerVisible(dom.GetCatalog()->GetArray("Test")->GetDictionary(number - 3));
    }
    std::string GetVisible()
    {
        std::string names;
        for (std::uint32_t number = 3; number < 6; ++number)
            if (IsVisible(number)) names += char('A' + number - 3);
        return names;
    }
    CDom dom;
};

} // namespace

TEST(Layers, DefaultConfigurationDecides)
{
    const std::pair<const char*, const char*> cases[] = {
        {"", "ABC"},
        {"/OFF[4 0 R]", "AC"},
        {"/BaseState/ON/ON[3 0 R]/OFF[4 0 R 5 0 R]", "A"},
        {"/BaseState/OFF/ON[4 0 R]/OFF[3 0 R]", "B"},
        {"/BaseState/OFF", ""},
        {"/BaseState/Unchanged/ON[3 0 R]/OFF[5 0 R]", "AB"},
    };
    for (const auto& [configuration, visible] : cases)
        EXPECT_EQ(SLayered(configuration).GetVisible(), visible) << configuration;
}

TEST(Layers, RulesLookAtOtherLayers)
{
    // A is on, B is off.
    const std::pair<const char*, bool> cases[] = {
        {"/OCGs[3 0 R 4 0 R]", true},
        {"/OCGs[3 0 R 4 0 R]/P/AllOn", false},
        {"/OCGs[3 0 R 4 0 R]/P/AnyOff", true},
        {"/OCGs[3 0 R 4 0 R]/P/AllOff", false},
        {"/OCGs[4 0 R]/P/AllOff", true},
        {"/OCGs 4 0 R", false},
        {"/OCGs 4 0 R/P/AnyOff", true},
        {"/OCGs[]/P/AnyOn", true},
        {"/OCGs[null]", true},
        {"", true},
        {"/OCGs 4 0 R/VE[/Not[/And 3 0 R 4 0 R]]", true},
        {"/VE[/Or 4 0 R[/Not 3 0 R]]", false},
        {"/VE[/Or]", false},
        {"/VE[]", true},
        // An expression that is its own part.
        {"/VE 7 0 R", true},
    };
    for (const auto& [rule, visible] : cases) {
        SLayered file("/OFF[4 0 R]", {"<</Type/OCMD" + std::string(rule) + ">>", "[/And 7 0 R 7 0 R]"});
        EXPECT_EQ(file.IsVisible(6), visible) << rule;
    }
}

TEST(Layers, AreListedWithNames)
{
    SLayered file("/OFF[4 0 R]/Locked[3 0 R]");
    const ISmartPtr<ILayersEx> layers = file.dom.GetDocProps().GetLayers();
    ASSERT_EQ(layers->GetLayerCount(), 3u);
    EXPECT_EQ(layers->FindLayer(u"B"), 1);
    EXPECT_EQ(layers->FindLayer(u"b"), -1);
    EXPECT_TRUE(layers->GetLayer(0)->IsLocked());
    EXPECT_FALSE(layers->GetLayer(1)->IsVisible());
    EXPECT_EQ(layers->GetLayer(2)->GetIntent(), u"Design");
    EXPECT_EQ(Tools::CodeOf([&] { layers->GetLayer(3); }), Error::OutOfRange);
    EXPECT_FALSE(file.dom.GetSaveOptions().is_modified);

    IDictionary& second = *file.dom.GetCatalog()->GetArray("Test")->GetDictionary(1);
    const auto properties = CreateMarkProperties(second);
    EXPECT_EQ(properties->GetOC(), layers->GetLayer(1));
    EXPECT_EQ(properties->GetText(u"Name"), u"B");
    EXPECT_EQ(CreateMarkProperties(*file.dom.GetCatalog())->GetOC(), nullptr);
}

TEST(Layers, AreThoseOfTheRevisionThatShows)
{
    SLayered file("");
    CObjectStorage& storage = file.dom.GetObjectStorage();
    IDictionary& catalog = *file.dom.GetCatalog();
    IArray* off = storage.MakeArray();
    off->Add(storage.MakeReference(catalog.GetArray("Test")->GetDictionary(1)));
    catalog.GetDictionary("OCProperties")->GetDictionary("D")->Set("OFF", off);
    EXPECT_EQ(file.GetVisible(), "AC");
    const StreamPtr updated = CreateMemoryStream();
    file.dom.SaveIncremental(updated);
    SLayered again(updated);
    EXPECT_EQ(again.GetVisible(), "AC");
    again.dom.SelectRevision(0);
    EXPECT_EQ(again.GetVisible(), "ABC");
}
