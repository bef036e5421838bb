#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/Layers.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Pages A, B and C; A and B hang on a node of their own, which holds their size.
ISmartPtr<CDoc> LoadTree()
{
    return Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 3/Kids[3 0 R 6 0 R]/MediaBox[0 0 1 1]>>",
                        "<</Type/Pages/Parent 2 0 R/Count 2/Kids[4 0 R 5 0 R]/MediaBox[0 0 70 70]>>",
                        "<</Type/Page/Parent 3 0 R/N/A>>", "<</Type/Page/Parent 3 0 R/N/B>>",
                        "<</Type/Page/Parent 2 0 R/N/C/Contents 7 0 R>>", "<</Length 3>>stream\n1 w\nendstream"}));
}

/// The names of the pages with their widths, as a fresh look at the saved file finds them.
std::string Show(CDoc& document)
{
    const ISmartPtr<CDoc> reloaded = Tools::Reopen(document);
    std::string text;
    for (IDictionary* page : reloaded->GetPages()->GetPageList()) {
        text += page->GetNameValue("N");
        text += std::to_string(std::lround(CPage::FromObject(page)->GetMediaBox().width)) + ' ';
    }
    const double count = reloaded->GetCollections().GetCatalog().GetDictionary("Pages")->GetNumber("Count", -1);
    EXPECT_EQ(count, reloaded->GetPages()->GetCount());
    return text;
}

/// One page that uses the layers "Seen" and "Hidden".
ISmartPtr<CDoc> LoadLayers()
{
    return Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R 5 0 R 6 0 R]/D<</OFF[5 0 R]>>>>>>",
                        "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 9 9]>>",
                        "<</Type/Page/Parent 2 0 R/Resources<</Properties<</A 4 0 R/B<</Type/OCMD/OCGs[5 0 R]>>>>>>>>",
                        "<</Type/OCG/Name(Seen)>>", "<</Type/OCG/Name(Hidden)>>", "<</Type/OCG/Name(Elsewhere)>>"}));
}

/// Whether what the page's resources name shows.
bool IsVisible(IDictionary& owner, std::string_view name)
{
    return owner.GetOwner().IsLayerVisible(AsDictionary(CContentResources(owner).Lookup(Resource::Properties, name)));
}

} // namespace

TEST(PageCopy, PagesOfOtherDocumentsAreCopied)
{
    const ISmartPtr<CDoc> target = LoadTree();
    {
        const ISmartPtr<CDoc> source = LoadTree();
        target->GetPages()->InsertPageCopy(*source->GetPages()->GetPage(2), 0);
        target->GetPages()->InsertPageCopy(*source->GetPages()->GetPage(0), 1);
    }
    EXPECT_EQ(Show(*target), "1 70 A70 B70 C1 ");
    EXPECT_EQ(Tools::ReadAll(*target->GetPages()->GetPage(0)->GetContentStream()->Write()), "1 w\n ");
}

TEST(PageCopy, PagesTakeAlongWhatTheyFindAboveThem)
{
    const ISmartPtr<CDoc> target = LoadTree();
    const ISmartPtr<CDoc> source = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>",
                        "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 9 9]/Resources<</Font<</A 4 0 R/B 4 0 "
                        "R>>/Pattern<</P<<>>>>>>>>",
                        "<</Type/Page/Parent 2 0 R/Resources<</Font<</B 5 0 R>>>>/Contents 6 0 R>>", "<</Above true>>",
                        "<</Own true>>", Tools::MakeStreamObject("", "/A 1 Tf /B 1 Tf /P scn")}));
    target->GetPages()->InsertPageCopy(*source->GetPages()->GetPage(0), 0);
    // Each page has all that it needs for itself then.
    source->GetProperties().GetSaveOptions().linearize = true;
    for (CDoc* document : {source.Get(), target.Get()}) {
        const ISmartPtr<CDoc> reloaded = Tools::Reopen(*document);
        const CContentResources resources(reloaded->GetPages()->GetPage(0)->GetDictionary());
        const auto has = [&](Resource category, const char* name, const char* mark) {
            IDictionary* found = AsDictionary(resources.Lookup(category, name));
            return found && (!mark || found->GetRaw(mark));
        };
        EXPECT_TRUE(has(Resource::Font, "A", "Above"));
        EXPECT_TRUE(has(Resource::Font, "B", "Own"));
        EXPECT_TRUE(has(Resource::Pattern, "P", nullptr));
    }
}

// Some programs give all pages one dictionary. Who gets one page must not find the pictures of all others in it.
TEST(PageCopy, PicturesOfOtherPagesStayBehind)
{
    const auto picture = [](const std::string& data) {
        return Tools::MakeStreamObject("/Subtype/Image/Width 4/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray",
                                       data);
    };
    const std::string page = "<</Type/Page/Parent 2 0 R/Contents ";
    const auto form = [](const std::string& entries, const std::string& content) {
        return Tools::MakeStreamObject("/Subtype/Form/BBox[0 0 9 9]" + entries, content);
    };
    // The first page shows a picture itself, one through a form that borrows its name, and one through a form that
    // names the dictionary of all pages as its own.
    const std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]/Resources 5 0 R>>",
         page + "6 0 R>>", page + "7 0 R>>",
         "<</XObject<</A 8 0 R/B 9 0 R/C 10 0 R/D 11 0 R/X#201 12 0 R/Y 13 0 R>>/ExtGState<</G<</SMask<</S/Alpha/G 13 "
         "0 "
         "R>>>>>>>>",
         Tools::MakeStreamObject("", "/A Do /X#201 Do /G gs"), Tools::MakeStreamObject("", "/D Do"), picture("OWN1"),
         picture("OWN2"), picture("OWN3"), picture("LEFT"), form("", "/B Do"), form("/Resources 5 0 R", "/C Do")});
    const ISmartPtr<CDoc> source = Tools::LoadPDF(file);
    const auto check = [](CDoc& target) {
        const Tools::CTempFolder folder;
        const StreamPtr saved = CreateMemoryStream();
        target.SaveToStream(saved);
        folder.Write("saved.pdf", Tools::ReadAll(*saved));
        EXPECT_TRUE(folder.Run("qpdf --qdf --decode-level=all saved.pdf plain.pdf")) << folder.output;
        const std::string plain = folder.Read("plain.pdf");
        for (const char* own : {"OWN1", "OWN2", "OWN3"}) {
            EXPECT_NE(plain.find(own), plain.npos) << own;
            EXPECT_EQ(plain.find(own), plain.rfind(own)) << own;
        }
        EXPECT_EQ(plain.find("LEFT"), plain.npos);
    };
    const ISmartPtr<CDoc> copied = CDoc::Create(), shown = CDoc::Create();
    for (int copy = 0; copy < 2; ++copy) copied->GetPages()->InsertPageCopy(*source->GetPages()->GetPage(0), 0);
    check(*copied);
    const auto drawing = source->GetPages()->GetPage(0)->CreateFormFromContent(0, shown.Get());
    shown->GetPages()->AddPage()->PlaceXObject(*drawing, {}, false);
    check(*shown);
    EXPECT_FALSE(source->GetProperties().IsModified());
}

TEST(PageCopy, CopiesChangeEachForItself)
{
    const ISmartPtr<CDoc> source = LoadTree(), target = LoadTree();
    const ISmartPtr<IPageEx> page = target->GetPages()->GetPage(2);
    page->SetMetadata(u"<a/>");
    target->GetPages()->InsertPageCopy(*page, 3)->SetMetadata(u"<b/>");
    EXPECT_EQ(page->GetMetadata(), u"<a/>");

    const ISmartPtr<IPageEx> other = source->GetPages()->GetPage(2);
    IDictionary& pattern = *source->GetCollections().GetCatalog().GetFactory().MakeDictionary();
    CContentResources(other->GetDictionary()).AddResource(Resource::Pattern, &pattern);
    IDictionary& first = target->GetPages()->InsertPageCopy(*other, 0)->GetDictionary();
    IDictionary& second = target->GetPages()->InsertPageCopy(*other, 1)->GetDictionary();
    const std::string name = CContentResources(first).AddResource(Resource::Font, first.GetFactory().MakeDictionary());
    EXPECT_NE(CContentResources(first).Lookup(Resource::Font, name), nullptr);
    EXPECT_EQ(CContentResources(second).Lookup(Resource::Font, name), nullptr);
    EXPECT_NE(CContentResources(second).Lookup(Resource::Pattern, "P0"), nullptr);
}

TEST(PageCopy, HiddenLayersStayHidden)
{
    const ISmartPtr<CDoc> target = LoadTree();
    const ISmartPtr<IPagesEx> pages = target->GetPages();
    const auto get_layers = [&] { return target->GetLayers()->GetLayerCount(); };
    Tools::CUndoStack stack(target->GetDOMService());
    {
        const auto transaction = stack.BeginPDFTransaction();
        pages->InsertPageCopy(*LoadLayers()->GetPages()->GetPage(0), 0);
    }
    EXPECT_EQ(get_layers(), 2u);
    stack.Undo();
    EXPECT_EQ(get_layers(), 0u);
    stack.Redo();
    const auto form = QueryInterface<IXOFormEx>(target->GetCollections().CreateFormFromPage(LoadLayers(), 0));
    // The document has these layers already.
    EXPECT_EQ(get_layers(), 2u);
    pages->AddPage()->PlaceContent(*form, {}, false, true);

    const ISmartPtr<CDoc> reloaded = Tools::Reopen(*target);
    IDictionary& page = *reloaded->GetPages()->GetPageList().front();
    IDictionary& last = *reloaded->GetPages()->GetPageList().back();
    for (IDictionary* owner : {&page, AsDictionary(CContentResources(last).Lookup(Resource::XObject, "I0"))}) {
        EXPECT_TRUE(IsVisible(*owner, "A"));
        EXPECT_FALSE(IsVisible(*owner, "B"));
    }
}
