// Destinations and the smaller objects, and what looking at real documents does to them.
#include "base/Unicode.h"
#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/images/XObject.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/Doc.h"
#include "pdf/core/Layers.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/navigation/Articles.h"
#include "pdf/navigation/DocParts.h"
#include "pdf/navigation/DocReqs.h"
#include "pdf/navigation/MultiLangText.h"
#include "pdf/navigation/PageLabels.h"
#include "pdf/navigation/PageTransition.h"
#include "pdf/navigation/actions/Actions.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/actions/DocScripts.h"
#include "pdf/navigation/actions/NamedDests.h"
#include "pdf/navigation/actions/Outline.h"
#include "pdf/navigation/files/EmbeddedFiles.h"
#include "pdf/navigation/files/EmbeddedTarget.h"
#include "pdf/navigation/files/Portfolio.h"
#include "pdf/navigation/structure/LogObject.h"

#include <cmath>
#include <filesystem>
#include <sstream>

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

// Numbers come out as whole numbers, names as their text, any dictionary as "page" and the rest,
// strings included, as "null". A blank follows each element, the last one too, so the expected
// texts below end in a blank.
std::string Print(const IArray& array)
{
    std::string text;
    for (std::uint32_t index = 0; index < array.GetCount(); ++index) {
        IObject* element = array.Get(index);
        if (const INumeric* number = As<INumeric>(element))
            text += std::to_string(number->GetInteger()) + ' ';
        else if (const IName* name = As<IName>(element))
            text += std::string(name->GetName()) + ' ';
        else
            text += As<IDictionary>(element) ? "page " : "null ";
    }
    return text;
}

} // namespace

// The destination writes straight through to the array it was made from, so each step is checked
// by printing that array. Starting from an empty array it fills in a null page and Fit.
TEST(Dest, FitsKeepTheirForm)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    CObjectStorage& storage = document->GetDOMService().GetObjectStorage();
    IArray* array = storage.MakeArray();
    const ISmartPtr<IDest> dest = CreateDest(*array);
    EXPECT_EQ(Print(*array), "null Fit ");
    // A destination within the document takes a page object and refuses a bare number. The remote
    // one further down has it the other way round.
    EXPECT_EQ(CodeOf([&] { dest->SetPageNumber(1); }), Error::InvalidUse);
    // A page of another document is a bad parameter rather than a wrong use. That second document
    // is a temporary which lives until the whole expression is done, so its page is still there
    // during the call.
    EXPECT_EQ(CodeOf([&] { dest->SetPage(*Tools::LoadPDF(Tools::MakePageFile())->GetPages()->GetPage(0)); }),
              Error::InvalidParam);
    dest->SetPage(*document->GetPages()->GetPage(0));
    EXPECT_EQ(dest->GetPage(), document->GetPages()->GetPage(0));
    // The fit is still Fit here, which has no place for a zoom. The same call succeeds below, once
    // the type is XYZ.
    EXPECT_EQ(CodeOf([&] { dest->SetZoom(2); }), Error::InvalidUse);
    dest->SetFitType(DestFit::Rectangle);
    // The parameters come as left, top, right, bottom, but FitR stores left, bottom, right, top.
    // So {1, 4, 3, 2} is written as 1 2 3 4.
    dest->SetParams({1, 4, 3, 2});
    EXPECT_EQ(Print(*array), "page FitR 1 2 3 4 ");
    dest->SetFitType(DestFit::ContentWidth);
    // FitBH has room for the top alone: of the same four values just the 4 is kept.
    dest->SetParams({1, 4, 3, 2});
    EXPECT_EQ(Print(*array), "page FitBH 4 ");
    dest->SetFitType(DestFit::XYZ);
    // Nothing of the earlier top of 4 survives the change to XYZ. Left and top are null, and the
    // zoom goes into the third place.
    dest->SetZoom(2);
    EXPECT_EQ(Print(*array), "page XYZ null null 2 ");
    EXPECT_EQ(CodeOf([&] { dest->SetZoom(std::nan("")); }), Error::InvalidParam);

    IArray* elsewhere = storage.MakeArray();
    // With true as second argument the array speaks of another file, whose pages are known by
    // number alone: SetPage is refused and GetPage finds nothing.
    const ISmartPtr<IDest> remote = CreateDest(*elsewhere, true);
    remote->SetPageNumber(7);
    EXPECT_EQ(CodeOf([&] { remote->SetPage(*document->GetPages()->GetPage(0)); }), Error::InvalidUse);
    EXPECT_EQ(Print(*elsewhere), "7 Fit ");
    EXPECT_EQ(remote->GetPageNumber(), 7);
    EXPECT_FALSE(remote->GetPage());

    // Short ones are common.
    elsewhere->Clear();
    // Just page and type, without the three values XYZ can have. Reading must take the absent ones
    // as unset, and SetParams must lengthen the array as far as the top, adding no zoom.
    elsewhere->Add(storage.MakeNull());
    elsewhere->Add(storage.MakeName("XYZ"));
    EXPECT_FALSE(remote->GetParams().left);
    remote->SetParams({{}, 5, {}, {}});
    EXPECT_EQ(Print(*elsewhere), "null XYZ null 5 ");
}

// The catalog has an old dictionary with b, a, e and \344 (ä), and a name tree with b, c and d.
// The name b is in both, e is an empty array, and c leads to a string instead of an array.
TEST(NamedDests, OldAndNewOnes)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Dests<</b[3 0 R/Fit]/a[3 0 R/Fit]/e[]/\344 4 0 R>>"
                        "/Names<</Dests<</Names[(b)<</D[3 0 R/XYZ 1 2 3]>>(c)<</D(x)>>(d)[3 0 R/Fit]]>>>>>>",
                        "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>",
                        "<</D[3 0 R/FitB]>>"}));
    const ISmartPtr<INamedDestsEx> dests = document->GetNamedDests();
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    std::u16string names, of_page;
    // Without a start there is no next name; passing true begins the walk. It gives the old names
    // in sorted order, not in file order, and then those of the tree, so b appears twice.
    EXPECT_FALSE(dests->GetNextName(false));
    for (auto name = dests->GetNextName(true); name; name = dests->GetNextName(false)) names += *name;
    EXPECT_EQ(names, u"abe\u00E4bcd");
    // Each search goes on from the name found last. The empty e and the string of c have no page
    // and are passed over, and b comes once although both lists have it.
    for (auto name = dests->FindNextName(*page, std::nullopt); name; name = dests->FindNextName(*page, *name))
        of_page += *name;
    EXPECT_EQ(of_page, u"ab\u00E4d");
    // This one goes through an indirect dictionary, whose D entry has the array with FitB.
    EXPECT_EQ(dests->GetDest(u"\u00E4")->GetFitType(), DestFit::Content);
    // The old b says Fit and the one in the tree says XYZ, so the tree has precedence.
    EXPECT_EQ(dests->GetDest(u"b")->GetFitType(), DestFit::XYZ);
    EXPECT_FALSE(dests->GetDest(u"c"));
    EXPECT_FALSE(document->GetProperties().IsModified());

    // A name in the old dictionary counts as taken as well.
    EXPECT_EQ(CodeOf([&] { dests->CreateDest(u"a"); }), Error::InvalidParam);
    // Though c is listed, it has no usable destination, so it may be created. It replaces the
    // entry: the lists below show c once.
    dests->CreateDest(u"c")->SetPage(*page);
    EXPECT_EQ(dests->GetDest(u"c")->GetPage(), page);
    // The list that was read before goes along.
    const auto list_names = [&] {
        std::u16string listed;
        for (std::uint32_t index = 0; index < dests->GetCount(); ++index) listed += dests->GetName(index);
        return listed;
    };
    // The steps build on each other, so their order matters. Removing b first takes the one in the
    // tree, which leaves the old b in the list, and the second removal takes that one too. An
    // unknown name changes nothing.
    const std::pair<const char16_t*, const char16_t*> removals[] = {
        {u"a", u"be\u00E4bcd"}, {u"b", u"be\u00E4cd"}, {u"b", u"e\u00E4cd"}, {u"e", u"\u00E4cd"},
        {u"\u00E4", u"cd"},     {u"c", u"d"},          {u"nowhere", u"d"},   {u"d", u""}};
    for (const auto& [name, left] : removals) {
        dests->RemoveDest(name);
        EXPECT_EQ(list_names(), left);
    }
    // Type and Pages remain. The emptied Dests and Names entries must be gone from the catalog.
    EXPECT_EQ(document->GetCollections().GetCatalog().GetCount(), 2u);
}

// The name made of a and U+0300 is the hard one. As text it sorts between a and b, inside the
// limits of object 5, yet it is in object 6. As bytes it begins with FE and comes after \351. A
// search by text that stopped at the first leaf with fitting limits would miss it.
TEST(NamedDests, LinksFindThemInEveryOrder)
{
    // By text, and by bytes, where Unicode begins with FE FF.
    for (const char* kids : {"5 0 R 6 0 R 7 0 R", "5 0 R 7 0 R 6 0 R"}) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R/Names<</Dests<</Kids[" + std::string(kids) + "]>>>>>>",
             "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>", "<</Limits[(a)(b)]/Names[(a)[4 0 R/Fit](b)[4 0 R/Fit]]>>",
             "<</Limits[<FEFF00610300><FEFF00610300>]/Names[<FEFF00610300>[4 0 R/Fit]]>>",
             "<</Limits[(c)(\351)]/Names[(c)[4 0 R/Fit](\351)[4 0 R/Fit]]>>"}));
        CDocProps& properties = document->GetDOMService().GetDocProps();
        for (const char* name : {"a", "b", "c", "\351", "\xFE\xFF\0a\3\0"}) {
            // The length is given by hand because the last name has zero bytes inside. Measured as
            // a C string it would end after FE FF, at 2 bytes instead of 6.
            const std::string_view bytes(name, *name == '\xFE' ? 6 : 1);
            const auto found = FindDestination(properties, properties.GetObject().GetFactory().MakeString(bytes));
            // Each name leads to object 4, the second page, so the index is 1. A name not found
            // shows up as -2 in the failure message.
            EXPECT_EQ(found ? found->page : -2, 1) << kids << name;
        }
    }
}

TEST(NamedDests, ANewOneLeavesTheOldAsTheyAre)
{
    const std::string path = SHARED_CORPUS "/pdf/issue19474.pdf";
    if (!std::filesystem::exists(path)) GTEST_SKIP();
    const ISmartPtr<CDoc> document = CDoc::Create();
    document->LoadFromFile(FromUtf8(path), 0);
    // AA is the one change made to the document. Whatever else differs in the listings below comes
    // from writing the names anew.
    document->GetNamedDests()->CreateDest(u"AA")->SetPage(*document->GetPages()->GetPage(0));
    const Tools::CTempFolder folder;
    const StreamPtr saved = CreateMemoryStream();
    document->SaveToStream(saved);
    folder.Write("out.pdf", Tools::ReadAll(*saved));
    // The new name is filtered out of the second listing, and diff then has to find both alike.
    // The pipeline ends with diff, so its status decides.
    ASSERT_TRUE(folder.Run("pdfinfo -dests " + path + " > old; pdfinfo -dests out.pdf | grep -v '\"AA\"' | diff old -"))
        << folder.output;
    // The check above would pass as well if AA had never been saved, so it is looked for here.
    EXPECT_TRUE(folder.Run("pdfinfo -dests out.pdf | grep '\"AA\"'"));
}

TEST(DocScripts, HaveNames)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    const ISmartPtr<IDocScripts> scripts = document->GetProperties().GetDocScripts();
    // Asking for an unknown name is an error, while removing one, as the second RemoveScript below
    // does, is not.
    EXPECT_EQ(CodeOf([&] { scripts->GetScript(u"a"); }), Error::InvalidParam);
    const ISmartPtr<IPDFAction> script = scripts->AddScript(u"a");
    EXPECT_EQ(script->GetActionType(), ActionType::JavaScript);
    EXPECT_EQ(scripts->GetScript(u"a"), script);
    EXPECT_EQ(CodeOf([&] { scripts->AddScript(u"a"); }), Error::InvalidParam);
    EXPECT_EQ(scripts->GetScriptName(0), u"a");
    scripts->RemoveScript(u"a");
    scripts->RemoveScript(u"a");
    // With the last script gone, no empty Names dictionary may stay behind in the catalog.
    EXPECT_FALSE(document->GetCollections().GetCatalog().Get("Names"));
}

TEST(OpenAction, IsAPlaceOrAnAction)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    IDocProperties& properties = document->GetProperties();
    EXPECT_FALSE(properties.GetOpenAction());
    // The same entry can be an action or a place. Once an action is set, GetOpenActionDest has
    // nothing to give.
    const ISmartPtr<IPDFAction> action = properties.SetOpenAction(ActionType::Named);
    EXPECT_EQ(properties.GetOpenAction(), action);
    EXPECT_FALSE(properties.GetOpenActionDest());
    EXPECT_EQ(CodeOf([&] { properties.SetOpenAction(3); }), Error::InvalidParam);
    // Zero takes the action away again, whereas the unsuitable 3 above is refused.
    properties.SetOpenAction(0);
    EXPECT_FALSE(properties.GetOpenAction());
    // A trigger without actions gives an empty list, not a null pointer. One that belongs to pages
    // is an error when asked of the document.
    EXPECT_EQ(properties.GetDocumentActions(ActionTrigger::BeforeSaving)->GetCount(), 0u);
    EXPECT_EQ(CodeOf([&] { properties.GetDocumentActions(ActionTrigger::PageOpened); }), Error::InvalidParam);
}

TEST(EmbRelationship, NamesOrNumbers)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    IDictionary* dictionary = document->GetDOMService().GetObjectStorage().MakeDictionary();
    const ISmartPtr<IEmbRelationship> target = GetEmbRelationship(dictionary);
    // The dictionary is still empty, and there is no default for this: it has to be set before it
    // can be read.
    EXPECT_EQ(CodeOf([&] { target->IsChild(); }), Error::InvalidFormat);
    target->SetChild(true);
    target->SetPage(5);
    EXPECT_EQ(target->GetPageIndex(), 5u);
    // Number and name exclude each other, so setting a name makes the index unset.
    target->SetPage(u"Place");
    EXPECT_FALSE(target->GetPageIndex());
    EXPECT_EQ(target->GetPageName(), u"Place");
    // With false the call just looks; with true it creates the next target if there is none.
    // Afterwards looking finds the very same object.
    EXPECT_FALSE(target->GetTarget(false));
    const ISmartPtr<IEmbRelationship> next = target->GetTarget(true);
    EXPECT_EQ(next, target->GetTarget(false));
}

TEST(MultiLangText, PairsStayTogether)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    CObjectStorage& storage = document->GetDOMService().GetObjectStorage();
    IDictionary* owner = storage.MakeDictionary();
    const ISmartPtr<IMultiLangText> texts = CreateMultiLangText(*owner);
    texts->SetText(u"en-US", u"Hello");
    // The array alternates language and text. This lone string makes its length odd, so a pair
    // simply appended after it would be read shifted by one, with "stray" as a language. The next
    // SetText has to cope with that.
    owner->GetArray("Alt")->Add(storage.MakeString("stray"));
    texts->SetText(u"de-DE", u"Hallo");
    texts->SetText(u"en-US", u"Hi");
    EXPECT_EQ(texts->GetCount(), 2u);
    EXPECT_EQ(texts->GetText(0), u"Hi");
    // Language and text must go together, so that the German pair moves up to index 0 whole.
    texts->RemoveLanguage(u"en-US");
    EXPECT_EQ(texts->GetLanguage(0), u"de-DE");
    EXPECT_EQ(texts->GetText(0), u"Hallo");
    EXPECT_EQ(CodeOf([&] { texts->GetText(1); }), Error::OutOfRange);
}

namespace {

/// Asks for all that the actions, bookmarks, files and so on of a document have to say.
class CLooker {
public:
    explicit CLooker(CDoc& document) : document_(document) {}

    void Look()
    {
        IDocProperties& properties = document_.GetProperties();
        properties.GetOpenActionDest();
        // Actions of real documents may be malformed or of a kind not supported, hence the Try.
        Try([&] { properties.GetOpenAction(); });
        // Triggers are single bits, so doubling visits 1, 2, 4, 8, 16 and 32. There is no Try
        // around this, so the document has to accept all six.
        for (std::uint32_t trigger = 1; trigger <= 32; trigger *= 2) LookAt(*properties.GetDocumentActions(trigger));
        if (const ISmartPtr<IOutlineItem> root = document_.GetOutlines()) LookAt(*root);
        const ISmartPtr<INamedDestsEx> dests = document_.GetNamedDests();
        for (auto name = dests->GetNextName(true); name; name = dests->GetNextName(false))
            LookAt(dests->GetDest(*name));
        const ISmartPtr<IEmbeddedFilesEx> files = document_.GetEmbeddedFiles();
        for (std::uint32_t index = 0; index < files->GetCount(); ++index)
            if (const ISmartPtr<IFileRef> file = files->GetFile(files->GetFileName(index))) LookAt(*file);
        const ISmartPtr<IDocScripts> scripts = properties.GetDocScripts();
        for (std::uint32_t index = 0; index < scripts->GetCount(); ++index)
            scripts->GetScript(scripts->GetScriptName(index));
        const ISmartPtr<ILabelsTreeEx> labels = document_.GetCollections().GetPageLabels();
        // A null pointer asks for the first range, and each range then leads to the next.
        for (auto range = labels->GetNextRange(nullptr); range; range = labels->GetNextRange(range.Get()))
            range->GetPrefix();
        // Twenty pages at most, to keep large documents from taking too long.
        for (std::uint32_t index = 0; index < std::min(document_.GetPages()->GetCount(), 20u); ++index) {
            const ISmartPtr<IPageEx> page = document_.GetPages()->GetPage(index);
            page->GetTransition()->GetOptions();
            LookAt(*page->GetActions(ActionTrigger::PageOpened));
            page->GetAssociatedFiles()->GetFileCount();
            page->GetDocPart();
        }
        LookAtStructure(*properties.GetLogicalStructure());
        if (const ISmartPtr<ILayersEx> layers = document_.GetLayers()) LookAt(*layers);
        const ISmartPtr<IArticles> articles = document_.GetArticles();
        for (std::uint32_t index = 0; index < articles->GetCount(); ++index)
            if (const ISmartPtr<IArticle> article = articles->GetThread(index)) article->GetBeadCount();
        // The false here and for the portfolio asks without creating. A call that created
        // something would make the caller's check for changes fail.
        EXPECT_FALSE(properties.GetDocParts(false));
        properties.GetRequirements()->Find(u"3DMarkup");
        if (const ISmartPtr<IPortfolio> portfolio = document_.GetPortfolio(false)) {
            portfolio->GetColors();
            portfolio->GetRootFolder()->GetFirstFile();
        }
    }

private:
    template<class Action>
    void Try(Action action)
    {
        // No error, a wrong format and a missing implementation are all acceptable for documents
        // from the wild. Any other code fails the test, but the walk goes on.
        const std::uint32_t code = CodeOf(action);
        EXPECT_TRUE(code == 0 || code == Error::InvalidFormat || code == Error::NotImplemented) << code;
    }
    void LookAt(ILayersEx& layers)
    {
        for (std::uint32_t index = 0; index < layers.GetLayerCount(); ++index) {
            const ISmartPtr<INamedLayer> layer = layers.GetLayer(index);
            EXPECT_EQ(layer->IsOn(), layer->IsVisible());
            // The path made from a layer must lead back to some layer.
            EXPECT_TRUE(layers.FindByPath(layers.GetPath(*layer)));
        }
    }
    void LookAtStructure(ILogicalStructure& structure)
    {
        structure.IsMarked();
        if (const auto roles = structure.GetRoleMap(); roles && roles->GetCount()) roles->GetRole(roles->GetKey(0));
        structure.GetClassMap();
        structure.GetParentTreeEntry(0);
        // A stack of its own replaces recursion. The item added last is taken first, so the walk
        // goes deep before it goes wide.
        std::vector<ISmartPtr<ILogObject>> pending{structure.GetRootKids()};
        // The limit of 500 steps ends the walk in very large trees and in damaged ones that lead
        // back to themselves.
        for (int step = 0; step < 500 && !pending.empty(); ++step) {
            const ISmartPtr<ILogObject> item = pending.back();
            pending.pop_back();
            // What kind of item it is shows in the interfaces it offers. Lists put their members
            // on the stack, elements put their list of kids there, and references to objects end
            // the branch.
            if (auto* list = QueryInterface<ILogNodes>(item.Get()))
                for (std::uint32_t index = 0; index < list->GetCount(); ++index)
                    pending.push_back(list->GetItem(index));
            if (auto* element = QueryInterface<ILogNode>(item.Get())) {
                element->GetParent();
                element->GetAttributes()->GetCount();
                element->GetClassCount();
                pending.push_back(element->GetKids());
            }
            if (auto* reference = QueryInterface<ILogObjReference>(item.Get())) {
                reference->GetAnnot();
                reference->GetImage();
            }
        }
    }
    void LookAt(IPDFActions& actions)
    {
        // Each action has its own Try, so a bad one does not hide those after it.
        for (std::uint32_t index = 0; index < actions.GetCount(); ++index) Try([&] { actions.GetAction(index); });
    }
    void LookAt(const ISmartPtr<IDest>& dest)
    {
        // A name may be listed without a usable destination, and a bookmark may have none, so null
        // is normal here.
        if (!dest) return;
        dest->GetPage();
        dest->GetParams();
        dest->GetZoom();
    }
    void LookAt(const IFileRef& file)
    {
        file.GetDescription();
        file.GetMimeType();
        file.GetModDate();
        file.GetSize();
    }
    void LookAt(IOutlineItem& parent)
    {
        // The parent finds the next child from the current one. Each child is then looked at in
        // the same way, which takes the walk through the whole tree.
        for (ISmartPtr<IOutlineItem> item = parent.GetFirstChild(); item; item = parent.GetNextChild(item.Get())) {
            item->GetTitle();
            item->GetDestName();
            LookAt(item->GetDest());
            LookAt(*item->GetActions());
            LookAt(*item);
        }
    }

    // Not owned: the document has to outlive the looker.
    CDoc& document_;
};

} // namespace

TEST(Navigation, LookingChangesNothing)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    int looked = 0;
    for (const auto& entry : std::filesystem::directory_iterator(SHARED_CORPUS "/pdf")) {
        const ISmartPtr<CDoc> document = CDoc::Create();
        // Documents that cannot be loaded, or whose pages cannot be read, are left out. GetPages
        // is asked for in here so that its errors count as well.
        if (CodeOf([&] {
                document->LoadFromFile(FromUtf8(entry.path().string()), 0);
                document->GetPages();
            }))
            continue;
        // Some are damaged, and were repaired.
        const bool was_modified = document->GetProperties().IsModified();
        // The undo stack and its transaction have to be in place before the looking starts, or
        // changes would go unrecorded. Being declared after the document, they are also destroyed
        // before it.
        Tools::CUndoStack undo(document->GetDOMService());
        const auto transaction = undo.BeginPDFTransaction();
        CLooker(*document).Look();
        // Compared with the state after loading, not with false, because a repair may already have
        // set it.
        EXPECT_EQ(document->GetProperties().IsModified(), was_modified) << entry.path();
        EXPECT_TRUE(undo.GetUndoCount() == 0) << entry.path();
        ++looked;
    }
    // Keeps the test from passing when most files were skipped.
    EXPECT_GT(looked, 150);
}

namespace {

/// As another program writes it: page and point, which it counts from the upper left corner.
std::string PrintPlace(CDoc& document, IOutlineItem& item)
{
    ISmartPtr<IDest> dest = item.GetDest();
    // A name takes precedence over a direct destination. The actions below are asked just when
    // neither has led anywhere.
    if (const auto name = item.GetDestName()) dest = document.GetNamedDests()->GetDest(*name);
    for (std::uint32_t index = 0; !dest && index < item.GetActions()->GetCount(); ++index) {
        IDictionary& action = QueryInterface<IDocObject>(item.GetActions()->GetAction(index).Get())->GetObject();
        // An action of another kind before any place was found ends the search: such a bookmark
        // has no place in this document.
        if (action.GetNameValue("S") != "GoTo") return {};
        // The D entry may be an array, a string or a name. The array is the destination itself,
        // the other two are looked up, and a name has to be decoded first.
        if (IArray* place = action.GetArray("D")) dest = CreateDest(*place);
        if (const IString* name = action.GetString("D")) dest = document.GetNamedDests()->GetDest(name->GetText());
        if (const IName* name = action.GetName("D"))
            dest = document.GetNamedDests()->GetDest(DecodeName(name->GetName()));
    }
    const ISmartPtr<IPageEx> page = dest ? dest->GetPage() : nullptr;
    if (!page) return {};
    // Indexes start at 0 but the other program counts from 1, so index 2 prints as "#page=3".
    std::string text = "#page=" + std::to_string(document.GetPages()->GetPageIndex(*page) + 1);
    if (dest->GetFitType() == DestFit::Page) text += "&view=Fit";
    // The point is added just for XYZ with a top on an unrotated page; a missing left counts as 0.
    // The matrix turns the upward y into one that grows downward: on a page 792 high with its
    // origin at 0, a top of 700 becomes 92.
    if (dest->GetFitType() == DestFit::XYZ && dest->GetParams().top && page->GetRotate() == 0) {
        qv_point point(dest->GetParams().left.value_or(0), *dest->GetParams().top);
        page->GetDisplayMatrix(1, 0, 0, 0, 72).TransformPoint(point);
        text += " " + std::to_string(std::lround(point.x)) + " " + std::to_string(std::lround(point.y));
    }
    return text;
}

void ListPlaces(CDoc& document, IOutlineItem& parent, std::vector<std::string>& places)
{
    for (ISmartPtr<IOutlineItem> item = parent.GetFirstChild(); item; item = parent.GetNextChild(item.Get())) {
        // Bookmarks without a place add an empty text. Each must have its entry, parents before
        // children, because the test below pairs entries with lines of output by position.
        places.push_back(PrintPlace(document, *item));
        ListPlaces(document, *item, places);
    }
}

} // namespace

TEST(Navigation, BookmarksLeadWhereOthersGo)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    const Tools::CTempFolder folder;
    int compared = 0;
    for (const auto& entry : std::filesystem::directory_iterator(SHARED_CORPUS "/pdf")) {
        const std::string path = entry.path().string();
        const ISmartPtr<CDoc> document = CDoc::Create();
        std::vector<std::string> places;
        if (CodeOf([&] {
                document->LoadFromFile(FromUtf8(path), 0);
                // Leaving early keeps the list empty, and the condition below then skips the
                // document just like one that failed to load.
                if (!document->GetOutlines()->GetFirstChild()) return;
                ListPlaces(*document, *document->GetOutlines(), places);
            }) ||
            places.empty())
            continue;
        // The quotes keep paths with blanks in one piece. Complaints about damaged files are
        // dropped, so they cannot pass for lines of the outline.
        folder.Run("mutool show '" + path + "' outline 2>/dev/null");
        // What an update deleted, though references to it remain, only we bring back.
        if (folder.output.empty()) continue;
        std::istringstream lines(folder.output);
        std::string line;
        for (const std::string& place : places) {
            // One line is read for each place, even for those skipped afterwards, or all later
            // pairs would be shifted. When lines run out the pairing is lost, so the whole test
            // stops here.
            ASSERT_TRUE(std::getline(lines, line)) << path;
            const std::size_t start = line.find("\t#page=");
            // It knows old names by names alone, not by strings.
            if (start == std::string::npos) continue;
            line = line.substr(start + 1);
            // Cuts "#page=3 72 92" or "#page=3&view=Fit" down to "#page=3". The other program's
            // line is cut at its first & in the same way.
            const std::string page = place.substr(0, place.find_first_of(" &"));
            EXPECT_EQ(line.substr(0, line.find('&')), page) << path;
            double zoom = 0, x = 0, y = 0, own_x = 0, own_y = 0;
            const std::size_t numbers = line.find("zoom=");
            // Points are compared when both sides have one. The zoom is read just to get to the
            // two numbers after it, and our own pair starts right behind the page part.
            if (numbers != std::string::npos && place.find(' ') != std::string::npos &&
                std::sscanf(line.c_str() + numbers, "zoom=%lf,%lf,%lf", &zoom, &x, &y) == 3 &&
                std::sscanf(place.c_str() + page.size(), "%lf %lf", &own_x, &own_y) == 2) {
                // Our numbers were rounded to whole points, so a difference of up to 1 is allowed.
                EXPECT_NEAR(x, own_x, 1) << path;
                EXPECT_NEAR(y, own_y, 1) << path;
            }
            ++compared;
        }
    }
    // This counts bookmarks, not documents, and leaves out those whose line had no page.
    EXPECT_GT(compared, 60);
}
