/*
 * Takes packages through loading, editing, saving and loading again, and checks that pages, links,
 * outlines, notes and properties come out as they should. The files are memory streams, and Save
 * rewinds them so that Load can follow at once. Pages and documents belong to the load they came
 * from, so a test that loads a package anew has to fetch them again. Other tests hand in damaged,
 * empty or doubly listed parts and check that the rest stays usable.
 */
#include "xps/TestPackages.h"

#include "TestTools.h"
#include "xps/Navigation.h"
#include "xps/NotesEx.h"

using namespace QV;
using namespace QV::XPS;

namespace {

StreamPtr Save(CPackage& package)
{
    const StreamPtr file = CreateMemoryStream();
    package.Save(file);
    file->Rewind();
    return file;
}

// Pages are told apart by their widths: pages 7 and 1 wide give "7 1 ", with a blank after the
// last one too.
std::string ListWidths(IDocumentEx& document)
{
    std::string widths;
    for (std::uint32_t index = 0; index < document.GetPageCount(); ++index)
        widths += std::to_string(std::lround(document.GetPage(index)->GetWidth())) + " ";
    return widths;
}

ISmartPtr<IDocumentEx> GetFirst(CPackage& package)
{
    return package.GetDocumentSequence().GetDocument(0);
}

} // namespace

TEST(XPSPackage, PagesStayInOrderThroughSavingInAnyFolder)
{
    // The folder's name holds an escaped blank, and parts must still be found under it after each
    // save.
    auto package = Load(CPackageWriter("a%20b/c/").Write({"", ""}));
    ISmartPtr<IDocumentEx> document = GetFirst(*package);
    for (int width = 1; width <= 3; ++width) document->AppendPage()->SetWidth(width);
    document->InsertNewPage(0)->SetSize({7, 8});
    // The target is counted before the page is taken out, so 6, the number of pages, means the
    // end. From 7 100 100 1 2 3 this and the removal make 7 1 2 3 100.
    document->MovePage(1, 6);
    document->RemovePage(1);
    package = Load(Save(*package));
    document = GetFirst(*package);
    // A package that was saved before has names that are taken.
    document->AppendPage()->SetSize({9, 9});
    package = Load(Save(*package));
    document = GetFirst(*package);
    EXPECT_EQ(ListWidths(*document), "7 1 2 3 100 9 ");
    document->MovePage(0, 2);
    EXPECT_EQ(ListWidths(*document), "1 7 2 3 100 9 ");
    EXPECT_THROW(document->MovePage(0, 7), CException);
}

TEST(XPSPackage, AFileThatDoesntSayWhereItsPagesAreIsNone)
{
    OPC::Package parts;
    parts.CreatePart("FixedDocSeq.fdseq", Tools::MakeStream("<FixedDocumentSequence/>"), true);
    // An empty relationships part: the sequence is in the file, but nothing points to it.
    parts.GetRelsPart({}, true);
    StreamPtr file = CreateMemoryStream();
    parts.Save(file);
    file->Rewind();
    const auto package = MakeRef<CPackage>();
    package->Load(file);
    // Load itself passes; the error comes when the sequence is first asked for.
    EXPECT_EQ(Tools::CodeOf([&] { package->GetDocumentSequence(); }), Error::InvalidFormat);
    package->Reset();
    EXPECT_EQ(package->GetDocumentSequence().GetDocumentCount(), 0u);
}

TEST(XPSPackage, ANewPackageBecomesAFile)
{
    auto package = MakeRef<CPackage>();
    EXPECT_TRUE(package->IsEmpty());
    EXPECT_THROW(Save(*package), CException);
    const ISmartPtr<IDocumentEx> document = package->GetDocumentSequence().AddDocument();
    const ISmartPtr<IPageEx> page = document->AppendPage();
    page->SetSize({50, 60});
    package = Load(Save(*package));
    EXPECT_EQ(package->GetPageCount(), 1u);
    EXPECT_EQ(GetPage(*package, 0)->GetHeight(), 60);
}

TEST(XPSPackage, WhatBelongsToTheLastLoadCanNoLongerBeUsed)
{
    const auto package = MakePackage({"", ""});
    const ISmartPtr<IDocumentEx> document = GetFirst(*package);
    // These references keep the objects alive after their pages are gone, so using them has to
    // throw rather than give old values.
    const ISmartPtr<IPageEx> removed = document->GetPage(1), page = document->GetPage(0);
    document->RemovePage(1);
    EXPECT_THROW(removed->GetWidth(), CException);
    EXPECT_EQ(page->GetWidth(), 100);
    package->Load(CPackageWriter().Write({""}));
    // The second load replaces what the package held, so a page that was still valid after the
    // removal is now dead too, and its document with it.
    EXPECT_THROW(page->GetWidth(), CException);
    EXPECT_THROW(document->AppendPage(), CException);
}

TEST(XPSPackage, AFailedLoadChangesNothing)
{
    const auto package = MakePackage({"", ""});
    // The data begins with the letters of a ZIP archive but has no directory. The old pages must
    // not be let go before the new ones are read.
    EXPECT_THROW(package->Load(CreateMemoryStream("PK but no archive", 17)), CException);
    EXPECT_EQ(package->GetPageCount(), 2u);
}

TEST(XPSPackage, WhatPagesCanDoWithoutMayBeDamaged)
{
    CPackageWriter writer;
    writer.AddPart("Notes.xml", "application/vnd.ms-package.annotations+xml", "<anc:Annotations");
    // Both the notes and the outline are cut off within a tag; the page must still load, be
    // converted and be saved.
    const auto package = Load(writer.Write({"<Path Data='M0,0 H9'/>"}, "<OutlineEntry"));
    package->GetOPCPackage()
        .GetRelsPart("Seq.fdseq", true)
        ->SetRelationship(u"http://schemas.microsoft.com/xps/2005/06/annotations", u"/Notes.xml");
    package->ConvertFormat(Format::OpenXPS);
    const auto saved = Load(Save(*package));
    EXPECT_EQ(saved->GetPageCount(), 1u);
    EXPECT_EQ(saved->GetAnnotations().GetCount(), 0u);
    saved->GetAnnotations().CreateAnnotation(0, NoteKind::Text);
    EXPECT_EQ(Load(Save(*saved))->GetAnnotations().GetCount(), 1u);
}

TEST(XPSPackage, PartsWithoutAByteStayAndHarmNothing)
{
    const std::string notes_type = "http://schemas.microsoft.com/xps/2005/06/annotations";
    const std::string structure_type = ToUtf8(GetNamespace(Format::XPS, Word::DocumentStructure));
    CPackageWriter writer;
    writer.AddPart("Notes.xml", "application/vnd.ms-package.annotations+xml", "");
    writer.AddPart("Empty.struct", std::string(ContentType::Structure), "");
    const auto package = Load(writer.Write({"", ""}));
    OPC::Package& parts = package->GetOPCPackage();
    parts.GetRelsPart("Seq.fdseq", true)->SetRelationship(FromUtf8(notes_type), u"/Notes.xml");
    parts.GetRelsPart("D/Doc.fdoc", true)->SetRelationship(FromUtf8(structure_type), u"/Empty.struct");
    parts.GetPart("D/Pages/2.fpage")->Remove(false);
    parts.CreatePart("D/Pages/2.fpage", CreateMemoryStream(), true);

    const auto loaded = Load(Save(*package));
    EXPECT_EQ(loaded->GetAnnotations().GetCount(), 0u);
    // A page without content throws when its text is read, yet must not stop changes to the other
    // one.
    EXPECT_THROW(GetPage(*loaded, 1)->GetText(0), CException);
    GetPage(*loaded, 0)->SetSize({55, 66});
    IDocStructureEx* structure = GetFirst(*loaded)->GetDocStructure(false);
    ASSERT_TRUE(structure);
    EXPECT_FALSE(structure->GetOutline());
    const auto saved = Load(Save(*loaded));
    EXPECT_EQ(GetPage(*saved, 0)->GetWidth(), 55);
    // Saving writes the empty part back as it was and puts no blank page in its place.
    EXPECT_EQ(saved->GetOPCPackage().GetPart("D/Pages/2.fpage")->GetSize(), 0u);

    // With a language GetOutline makes the outline that was missing above; without one it gave
    // null.
    GetFirst(*saved)->GetDocStructure(false)->GetOutline(u"en")->InsertChild(u"Start", nullptr);
    const auto again = Load(Save(*saved));
    EXPECT_EQ(GetFirst(*again)->GetDocStructure(false)->GetOutline()->GetFirstChild()->GetDescription(), u"Start");
}

TEST(XPSPackage, StaysAsLongAsItIsShown)
{
    ISmartPtr<CPackage> package = MakePackage({"<Path Data='M0,0 H9 V9 H0 Z' Fill='#FF0000'/>"});
    const auto viewable = package->CreateViewable();
    const auto target = MakePackage({""});
    // The viewable is a temporary here, so the combiner itself must keep the package alive.
    const auto combiner = package->CreateViewable()->CreateCombinerToXPS(*target->GetDocuments().GetOwnDocument(0), 0);
    package = nullptr;
    EXPECT_EQ(viewable->GetPageSize(0).width, 100);
    combiner->AddPage(0, 0, 0);
    EXPECT_EQ(target->GetPageCount(), 2u);
}

TEST(XPSPackage, SpeaksTheOtherLanguageAndComesBack)
{
    const char* page = "<Canvas><Canvas.Resources><ResourceDictionary/></Canvas.Resources>"
                       "<Glyphs FontUri='/Fonts/a.ttf'/></Canvas>";
    auto package = MakePackage({page}, "<OutlineEntry Description='A' OutlineTarget='../Doc.fdoc#a'/>", {"a"});
    package->ConvertFormat(Format::OpenXPS);
    package = Load(Save(*package));
    EXPECT_EQ(package->GetFormat(), Format::OpenXPS);
    const ISmartPtr<OPC::XmlPart> markup = GetPage(*package, 0)->GetXmlPart();
    const XML::Node& root = *markup->GetXmlDocument()->GetRoot();
    EXPECT_EQ(root.GetAttributeValue(u"xmlns"), u"http://schemas.openxps.org/oxps/v1.0");
    // From D/Pages/ two steps up lead to the root, so /Fonts/a.ttf becomes ../../Fonts/a.ttf. The
    // resources are the first child of the canvas, hence the last one is taken.
    EXPECT_EQ(root.GetFirstChild()->GetLastChild()->GetAttributeValue(u"FontUri"), u"../../Fonts/a.ttf");
    // The relationship to the structure has another type in each format; one left with the old
    // type would not be found.
    EXPECT_TRUE(GetFirst(*package)->GetDocStructure(false));
    package->ConvertFormat(Format::XPS);
    package = Load(Save(*package));
    EXPECT_EQ(package->GetFormat(), Format::XPS);
    EXPECT_TRUE(GetFirst(*package)->GetDocStructure(false));
}

TEST(XPSPackage, LinksLeadByNameByNumberAndThroughTheSequence)
{
    const auto package = MakePackage({"", "<Path Name='there' Data='M20,30 H40 V50 Z'/>"}, {}, {"", "there"});
    // Numbers in addresses begin at 1 and indexes at 0, so #2 is 1, while #0 is taken for the
    // first page. -1 means no page. #99999999999 doesn't fit in 32 bits and must not wrap round to
    // a page that exists.
    static constexpr std::pair<const char16_t*, int> cases[] = {
        {u"../Doc.fdoc#there", 1},
        {u"#there", 1},
        {u"/D/Doc.fdoc#there", 1},
        {u"../../Seq.fdseq#there", 1},
        {u"#2", 1},
        {u"#0", 0},
        {u"#1", 0},
        {u"../Doc.fdoc#2", 1},
        {u"#3", -1},
        {u"#elsewhere", -1},
        {u"Doc.fdoc#there", 1},
        {u"Doc.fdoc#gone", -1},
        {u"../Doc.fdoc", -1},
        {u"#99999999999", -1},
    };
    const ISmartPtr<IDocumentEx> document = GetFirst(*package);
    for (const auto& [uri, page] : cases)
        EXPECT_EQ(package->ResolveLinkUri(uri, "D/Pages/", document.Get()).page, page) << ToUtf8(uri);
    qv_point place;
    // The name is on a path, and its place is the upper left corner of that path, 20, 30.
    EXPECT_EQ(document->GetNamedDestinations().GetTarget(u"there", place), 1u);
    EXPECT_EQ(place, qv_point(20, 30));
    EXPECT_EQ(package->MakePageUri(1, "D/Pages/"), u"../../Seq.fdseq#2");
}

TEST(XPSPackage, LinksByNumberFollowTheirPage)
{
    const std::string path = "<Path Data='M0,0 H10 V10 Z' Fill='#FF0000' FixedPage.NavigateUri='";
    auto package = MakePackage({path + "/Seq.fdseq#3'/>" + path + "#2'/>", "", ""},
                               "<OutlineEntry Description='a' OutlineTarget='../Doc.fdoc#3'/>");
    // Looks at the same links twice, before and after saving. The count is checked against links
    // just after saving, because dead links stay in the list until then.
    const auto expect = [&](std::uint32_t first_page, std::int32_t third_page, std::uint32_t links) {
        for (const bool is_saved : {false, true}) {
            if (is_saved) package = Load(Save(*package));
            ILinksEx& list = GetPage(*package, first_page)->GetLinks();
            EXPECT_EQ(list.GetLink(0)->GetPageIndex(), third_page);
            EXPECT_EQ(GetFirst(*package)->GetDocStructure(false)->GetOutline({})->GetFirstChild()->ResolveTargetPage(),
                      third_page);
            EXPECT_EQ(list.GetCount(), is_saved ? links : list.GetCount());
        }
    };
    GetFirst(*package)->InsertNewPage(0)->SetSize({5, 5});
    expect(1, 3, 2);
    // The third page goes to the front. The first is now at 2, behind it and the page inserted
    // above.
    GetFirst(*package)->MovePage(3, 0);
    // A new link in between, to a page that moved and to a new one.
    GetFirst(*package)->AppendPage()->SetSize({6, 6});
    GetPage(*package, 2)->GetLinks().AddLinkToPage(0, {0, 0, 9, 9});
    GetPage(*package, 2)->GetLinks().AddLinkToPage(4, {0, 0, 9, 9});
    EXPECT_EQ(GetPage(*package, 2)->GetLinks().GetLink(2)->GetPageIndex(), 0);
    EXPECT_EQ(GetPage(*package, 2)->GetLinks().GetLink(3)->GetPageIndex(), 4);
    expect(2, 0, 4);
    // Index 3 is the second page, the target of link 1. That link is dead until saving drops it;
    // then the last link moves from place 3 to 2, and its page is at 3 instead of 4.
    GetFirst(*package)->RemovePage(3);
    EXPECT_EQ(GetPage(*package, 2)->GetLinks().GetLink(1)->GetPageIndex(), -1);
    expect(2, 0, 3);
    EXPECT_EQ(GetPage(*package, 2)->GetLinks().GetLink(2)->GetPageIndex(), 3);

    // Neither pages of other packages nor headings are ours.
    package = MakePackage({path + "Help.xps#2'/>" + path + "#2. Chapter'/>" + path + "#99'/>", "", ""});
    GetFirst(*package)->RemovePage(1);
    package = Load(Save(*package));
    // #99 is beyond the pages there are. Renumbering after the removal must leave such addresses
    // as they are written.
    for (const auto& [link, uri] : {std::pair(0, u"Help.xps#2"), std::pair(1, u"#2. Chapter"), std::pair(2, u"#99")})
        EXPECT_EQ(GetPage(*package, 0)->GetLinks().GetLink(std::uint32_t(link))->GetUri(), uri);
}

TEST(XPSPackage, LinksComeAndGoWithoutATrace)
{
    const char* markup = "<Canvas RenderTransform='1,0,0,1,10,20'><Path Data='M0,0 H10 V10 H0 Z' Fill='#FF0000' "
                         "FixedPage.NavigateUri='http://example.org/'/></Canvas>";
    auto package = MakePackage({markup});
    const std::string before = [&] {
        const StreamPtr data = GetPage(*package, 0)->GetXmlPart()->ReadData();
        return ReadWholeStream(*data);
    }();
    GetPage(*package, 0)->GetLinks().AddLinkToPage(0, {1.23456789, 2, 3, 4});
    package = Load(Save(*package));
    ILinksEx& links = GetPage(*package, 0)->GetLinks();
    ASSERT_EQ(links.GetCount(), 2u);
    // The canvas moves the path by 10, 20, so its area runs from 10, 20 to 20, 30 and holds 15,
    // 25.
    EXPECT_EQ(links.FindLinkAt({15, 25})->GetExternalUri(), u"http://example.org/");
    EXPECT_EQ(links.FindLinkAt({2, 3})->GetPageIndex(), 0);
    EXPECT_FALSE(links.FindLinkAt({2, 3}, links.FindLinkAt({2, 3}).Get()));
    links.RemoveLink(1);
    const StreamPtr data = GetPage(*package, 0)->GetXmlPart()->ReadData();
    // Writing XML anew may change blanks and quotes or the declaration. None of that counts, so
    // the texts are compared without them, from the root element on.
    const auto drop_blanks = [](std::string text) {
        std::erase_if(text, [](char character) { return character <= ' ' || character == '\''; });
        std::erase(text, '"');
        return text.substr(text.find("<FixedPage"));
    };
    EXPECT_EQ(drop_blanks(ReadWholeStream(*data)), drop_blanks(before));
}

// One path is both a link and a named place; taking the link off must leave its name and shape.
TEST(XPSPackage, PlacesStayWhenTheirLinksGo)
{
    const auto package = MakePackage(
        {"<Path Name='here' FixedPage.NavigateUri='#1' Data='M20,30 H40 V50 Z' Fill='#00000000'/>"}, {}, {"here"});
    GetPage(*package, 0)->GetLinks().RemoveLink(0);
    const auto again = Load(Save(*package));
    EXPECT_EQ(GetPage(*again, 0)->GetLinks().GetCount(), 0u);
    qv_point place;
    GetFirst(*again)->GetNamedDestinations().GetTarget(u"here", place);
    EXPECT_EQ(place, qv_point(20, 30));
}

TEST(XPSPackage, DeadLinksHideNoOthers)
{
    const std::string area = "<Path Data='M0,0 H50 V50 H0 Z' Fill='#00000000' FixedPage.NavigateUri='";
    // The three areas cover each other. The two on top lead nowhere, so the search has to go on to
    // the lowest.
    const auto package = MakePackage({area + "#2'/>" + area + "#gone'/>" + area + "'/>", ""});
    const ISmartPtr<Viewer::IHotSpot> found = package->CreateViewable()->GetHotSpots({20, 20}, 0, nullptr);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->GetHotSpotType(), Viewer::HotSpotType::Local);
}

TEST(XPSPackage, APageThatIsListedTwiceMayGoOnce)
{
    const auto package = MakePackage({"", ""});
    GetFirst(*package)->GetPage(0)->SetSize({20.7, 30});
    // Sizes are cut to whole units: 20.7 gives 20, not 21.
    EXPECT_EQ(GetFirst(*package)->GetPage(0)->GetWidth(), 20);
    const auto twice = [&] {
        const StreamPtr file = Save(*package);
        OPC::Package parts;
        parts.Load(file);
        // Lists the first page again, with its folder in small letters, as part names are compared
        // without regard to case. The pages are then 20 100 20 wide.
        parts.GetXmlPart("D/Doc.fdoc")
            ->GetXmlDocument()
            ->GetRoot()
            ->AddChild(u"PageContent")
            ->SetAttribute(u"Source", u"pages/1.fpage");
        StreamPtr changed = CreateMemoryStream();
        parts.Save(changed);
        changed->Rewind();
        return Load(changed);
    }();
    GetFirst(*twice)->RemovePage(0);
    // The first listing goes, but the part stays, as the last one still needs it.
    EXPECT_EQ(ListWidths(*GetFirst(*Load(Save(*twice)))), "100 20 ");
    GetFirst(*twice)->RemovePage(1);
    EXPECT_FALSE(twice->GetOPCPackage().PartExists("D/Pages/1.fpage"));

    // So may a whole document be, which shows once.
    const auto list = twice->GetOPCPackage().GetXmlPart("Seq.fdseq");
    list->GetXmlDocument()->GetRoot()->AddChild(u"DocumentReference")->SetAttribute(u"Source", u"/D/Doc.fdoc");
    const auto again = Load(Save(*twice));
    EXPECT_EQ(again->GetPageCount(), 1u);
    again->GetDocumentSequence().AddDocument();
    // Both references to the document have to go; if one stayed, its page would be back after
    // loading.
    again->GetDocumentSequence().RemoveDocument(0);
    EXPECT_EQ(Load(Save(*again))->GetPageCount(), 0u);
}

TEST(XPSPackage, OutlinesAreTreesWhateverLevelsTheyHave)
{
    const auto package =
        MakePackage({"", "", ""}, "<OutlineEntry Description='a' OutlineLevel='2' OutlineTarget='#1'/>"
                                  "<OutlineEntry Description='b' OutlineLevel='4' OutlineTarget='#gone'/>"
                                  "<OutlineEntry Description='c' OutlineLevel='3' OutlineTarget='#3'/>"
                                  "<OutlineEntry Description='d'/>");
    IDocStructureEx& structure = *GetFirst(*package)->GetDocStructure(false);
    const std::function<std::string(IOutlineItem&)> describe = [&](IOutlineItem& parent) {
        std::string text;
        for (auto item = parent.GetFirstChild(); item; item = parent.GetNextChild(*item)) {
            const std::string below = describe(*item);
            text += ToUtf8(item->GetDescription()) + (below.empty() ? "" : "(" + below + ")");
        }
        return text;
    };
    const ISmartPtr<IOutlineItem> root = structure.GetOutline();
    // a has level 2 but nothing above it, so it stands at the top. b with 4 and c with 3 are both
    // deeper than a, so both go right below it. d has no level and comes out at the top again.
    EXPECT_EQ(describe(*root), "a(bc)d");
    // No entry leads to page 1, so the nearest one before it counts: a, at page 0.
    EXPECT_EQ(structure.FindItemForPage(1)->GetDescription(), u"a");
    EXPECT_EQ(structure.FindItemForPage(2)->GetDescription(), u"c");

    const ISmartPtr<IOutlineItem> a = root->GetFirstChild(), d = root->GetNextChild(*a);
    const ISmartPtr<IOutlineItem> e = d->InsertChild(u"e", nullptr);
    // The second argument is the item before which the moved one goes: d(e) becomes d(a(bc)e), and
    // f then goes between a and e.
    a->MoveTo(*d, e.Get());
    d->InsertChild(u"f", e.Get());
    EXPECT_EQ(describe(*root), "d(a(bc)fe)");
    // a lies within d by now, so d would end up inside itself.
    EXPECT_THROW(d->MoveTo(*a, nullptr), CException);
    // The file says the same.
    const auto again = Load(Save(*package));
    EXPECT_EQ(describe(*GetFirst(*again)->GetDocStructure(false)->GetOutline()), "d(a(bc)fe)");
    d->RemoveChild(*a);
    EXPECT_EQ(describe(*root), "d(fe)");
    EXPECT_THROW(a->SetDescription(u"x"), CException);
}

TEST(XPSPackage, PropertiesAreFoundWhateverTheirPrefix)
{
    auto package = MakePackage({""});
    // There are no properties until ResetCoreProperties(false) makes them; with true it takes them
    // away again.
    EXPECT_FALSE(package->GetCoreProperties());
    package->ResetCoreProperties(false);
    ICoreProperties* properties = package->GetCoreProperties();
    EXPECT_EQ(properties->GetTitle(), std::nullopt);
    properties->SetTitle(u"first");
    properties->SetTitle(u"A & B");
    const qv_datetime time(2021, 3, 5, 10, 20, 30);
    properties->SetCreated(time);
    package = Load(Save(*package));
    qv_datetime created;
    EXPECT_EQ(package->GetCoreProperties()->GetTitle(), u"A & B");
    EXPECT_TRUE(package->GetCoreProperties()->GetCreated(created));
    EXPECT_EQ(created, time);
    EXPECT_FALSE(package->GetCoreProperties()->GetModified(created));
    package->ResetCoreProperties(true);
    EXPECT_FALSE(Load(Save(*package))->GetCoreProperties());

    // A file that declares other prefixes, or none.
    const std::string_view markup =
        "<coreProperties xmlns='http://schemas.openxmlformats.org/package/2006/metadata/core-properties'>"
        "<keywords>old</keywords></coreProperties>";
    OPC::Package parts;
    const ISmartPtr<OPC::XmlPart> part = parts.CreateXmlPart("core.xml");
    part->GetXmlDocument()->LoadFromMemory(markup.data(), markup.size());
    CCoreProps foreign(part);
    EXPECT_EQ(foreign.GetKeywords(), u"old");
    foreign.SetKeywords(u"new");
    // The markup declares just one namespace, without a prefix. The subject belongs to the Dublin
    // Core namespace, so setting it has to bring a declaration along, while keywords are found by
    // namespace and not by prefix.
    foreign.SetSubject(u"subject");
    EXPECT_EQ(foreign.GetKeywords(), u"new");
    EXPECT_EQ(foreign.GetSubject(), u"subject");
}
