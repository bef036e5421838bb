/*
 * Builds small PDF files from lists of object strings, runs cleaning steps of the optimizer on
 * them, and checks the objects in memory or the saved bytes. The first string of a list is object
 * 1, the next object 2 and so on, and references such as "4 0 R" inside the strings rely on that.
 * SFile keeps the document alive while a test uses the catalog and the optimizer reached through
 * it. The steps change objects in place, so pointers taken before a step are often compared after
 * it. Where saved bytes are searched for a word, version 1.4 is set first.
 */
#include "pdf/content/images/XOImage.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/Tree.h"
#include "pdf/navigation/Articles.h"
#include "pdf/transform/cleaning/Optimizing.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using Tools::MakeStreamObject;

namespace {

struct SFile {
    explicit SFile(const std::vector<std::string>& objects) : document(Tools::LoadPDF(Tools::MakePDF(objects))) {}
    // Only the pointer is const in a const SFile, not the document behind it, so tests can declare
    // their file const and still clean it.
    IDictionary& GetCatalog() const { return document->GetCollections().GetCatalog(); }
    IOptimizer& GetOptimizer() const { return document->GetOptimizer(); }
    /// As another program would get it.
    std::string Save() const
    {
        // After writing, the stream stands behind its last byte; without Rewind, ReadAll would
        // have nothing left to read.
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        file->Rewind();
        return Tools::ReadAll(*file);
    }

    ISmartPtr<CDoc> document;
};

/// The second page was taken out of the tree; a bookmark, a name, a link, the structure and the start still lead there.
std::vector<std::string> MakeFileWithLostPage()
{
    // Object 4 is the lost page: Kids in object 2 names page 3 only. Paths to it start at
    // OpenAction, /lost, bookmark 6, bookmark 7 by name, link 8, element 12, the widget in 13
    // through its P, and beads 18 and 20. A path left in place would keep the page, and the word
    // in its PieceInfo, reachable. Neighbouring literals without a comma are one object, so a
    // comma too many or too few shifts the numbers of the objects behind it.
    return {"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R/OpenAction[4 0 R/Fit]/Dests<</lost[4 0 R/Fit]/good[3 0 R/Fit]>>"
            "/StructTreeRoot 9 0 R/Threads[16 0 R 19 0 R]>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]>>",
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/StructParents 0/Annots[8 0 R 14 0 R]>>",
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/StructParents 1/PieceInfo<</App(secret)>>>>",
            "<</First 6 0 R/Last 7 0 R/Count 2>>", "<</Title(Lost)/Parent 5 0 R/Next 7 0 R/Dest[4 0 R/Fit]>>",
            "<</Title(Group)/Parent 5 0 R/Prev 6 0 R/First 15 0 R/Last 15 0 R/Count 1/Dest/lost>>",
            "<</Type/Annot/Subtype/Link/Rect[0 0 1 1]/A<</S/GoTo/D[4 0 R/Fit]>>>>",
            "<</Type/StructTreeRoot/K 10 0 R/ParentTree<</Nums[0[11 0 R 12 0 R]1[12 0 R]2 13 0 R]>>>>",
            "<</S/Document/P 9 0 R/K[11 0 R 12 0 R 13 0 R]>>", "<</S/P/P 10 0 R/Pg 3 0 R/K 0>>",
            "<</S/P/P 10 0 R/Pg 4 0 R/K[0 1]>>",
            // A widget that no page shows any more.
            "<</S/Form/P 10 0 R/K<</Type/OBJR/Pg 3 0 R/Obj<</Type/Annot/Subtype/Widget/P 4 0 R>>>>>>",
            "<</Type/Annot/Subtype/Link/Rect[0 0 1 1]/A<</S/URI/URI(http://a.b)>>>>",
            "<</Title(Child)/Parent 7 0 R/SE 11 0 R/A<</S/GoTo/D(good)>>>>",
            // An article that goes on there, and one that is nowhere else.
            "<</F 17 0 R>>", "<</T 16 0 R/P 3 0 R/N 18 0 R/V 18 0 R/R[0 0 1 1]>>",
            "<</P 4 0 R/N 17 0 R/V 17 0 R/R[0 0 1 1]>>", "<</F 20 0 R>>",
            "<</T 19 0 R/P 4 0 R/N 20 0 R/V 20 0 R/R[0 0 1 1]>>"};
}

} // namespace

// Four steps are called, none of them named for the start action or the articles, yet the lost
// page can leave the file only when those paths are cut too.
TEST(Optimizer, RemovedPagesLeaveTheFile)
{
    const SFile file(MakeFileWithLostPage());
    // Compressed object streams came with PDF 1.5. At 1.4 dictionaries are written as readable
    // text, and the first search proves that the word can be found before its absence counts.
    file.document->GetProperties().SetVersion(u"1.4");
    ASSERT_NE(file.Save().find("secret"), std::string::npos);
    IOptimizer& optimizer = file.GetOptimizer();
    optimizer.CleanNamedDestinations(Optimize::BrokenPlaces);
    optimizer.CleanOutlines(Optimize::BrokenPlaces | Optimize::GoToActions);
    optimizer.CleanLinks(Optimize::BrokenPlaces);
    optimizer.CleanStructure(Optimize::LostStructure);
    EXPECT_EQ(file.Save().find("secret"), std::string::npos);

    IDictionary& catalog = file.GetCatalog();
    EXPECT_EQ(catalog.GetDictionary("Dests")->GetCount(), 1u);
    // Bookmark 6 has no children and goes, so First moves on to 7. That one leads nowhere either,
    // but it holds bookmark 15 and stays as a heading without Dest.
    IDictionary* group = catalog.GetDictionary("Outlines")->GetDictionary("First");
    EXPECT_EQ(group->GetString("Title")->GetBytes(), "Group");
    EXPECT_FALSE(group->Get("Dest"));
    // GoToActions replaces the action of bookmark 15 by a plain Dest with the same name.
    EXPECT_EQ(group->GetDictionary("First")->GetString("Dest")->GetBytes(), "good");
    IArray* annotations = file.document->GetPages()->GetPageList()[0]->GetArray("Annots");
    ASSERT_EQ(annotations->GetCount(), 1u);
    EXPECT_EQ(annotations->GetDictionary(0)->GetDictionary("A")->GetNameValue("S"), "URI");

    // Thread 16 keeps its bead on page 3 and loses the one on page 4. Thread 19 had its only bead
    // there and goes altogether.
    ASSERT_EQ(file.document->GetArticles()->GetCount(), 1u);
    EXPECT_EQ(file.document->GetArticles()->GetThread(0)->GetBeadCount(), 1u);

    // Marks keep their numbers.
    IDictionary* root = catalog.GetDictionary("StructTreeRoot");
    // Only element 11 stays. Element 12 lies on the lost page, and 13 names page 3 as its Pg
    // although that page doesn't list the widget, so Pg alone must not save it.
    EXPECT_EQ(root->GetDictionary("K")->GetArray("K")->GetCount(), 1u);
    const CNumberTree tree(root->GetDictionary("ParentTree"));
    EXPECT_EQ(tree.GetCount(), 1u);
    // Page content finds its element by position in this array. Element 12 stood in slot 1, which
    // turns to null; closing the gap would give marks behind it the wrong element.
    const IArray* marks = As<IArray>(tree.Lookup(0));
    ASSERT_EQ(marks->GetCount(), 2u);
    EXPECT_TRUE(marks->GetDictionary(0));
    EXPECT_TRUE(As<INull>(marks->Get(1)));
}

// Bookmark 15 names element 11 in SE, and from there P leads to 10 and on to the root, 9. Taking
// the root out of the catalog alone would leave it reachable that way.
TEST(Optimizer, StructureLeavesTheFileThoughBookmarksNameIt)
{
    const SFile file(MakeFileWithLostPage());
    file.document->GetProperties().SetVersion(u"1.4");
    ASSERT_NE(file.Save().find("StructTreeRoot"), std::string::npos);
    file.GetOptimizer().CleanStructure(Optimize::AllStructure);
    EXPECT_EQ(file.Save().find("StructTreeRoot"), std::string::npos);
}

TEST(Optimizer, PagesKeepWhatTheyInherit)
{
    // The two counts lie on both sides of the limit: 15 pages stay in one flat list, while 17 are
    // spread over 8 nodes. The first node takes 3, which leaves 14 for the other seven.
    for (const std::uint32_t count : {15, 17}) {
        std::string kids;
        // The empty string holds the place of object 2, which can be written only when the list of
        // kids is complete. Pages therefore start at object 3.
        std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", ""};
        for (std::uint32_t index = 0; index < count; ++index) {
            kids += std::to_string(index + 3) + " 0 R ";
            objects.push_back("<</Type/Page/Parent 2 0 R/Thumb 1 0 R>>");
        }
        objects[1] = "<</Type/Pages/MediaBox[0 0 30 40]/Count " + std::to_string(count) + "/Kids[" + kids + "]>>";
        const SFile file(objects);
        // This is a copy of the list, so the comparison at the end shows that the same page
        // dictionaries are still there in the same order.
        const std::vector<IDictionary*> pages = file.document->GetPages()->GetPageList();
        file.GetOptimizer().OptimizePageTree(Optimize::PageTree | Optimize::Thumbnails);
        IArray* top = file.GetCatalog().GetDictionary("Pages")->GetArray("Kids");
        EXPECT_EQ(top->GetCount(), count < 16 ? count : 8);
        if (count == 17) {
            EXPECT_EQ(top->GetDictionary(0)->GetNumber("Count", 0), 3);
        }

        const auto copy = Tools::LoadPDF(file.Save());
        ASSERT_EQ(copy->GetPages()->GetCount(), count);
        // The height of 40 stands only in the MediaBox of the old root. The last page must still
        // get it after new nodes came between and the file was read again.
        EXPECT_EQ(copy->GetPages()->GetPage(count - 1)->GetHeight(), 40);
        EXPECT_FALSE(copy->GetPages()->GetPageList()[0]->Get("Thumb"));
        EXPECT_EQ(file.document->GetPages()->GetPageList(), pages);
    }
}

TEST(Optimizer, StreamsGetShorterAndStayWhatTheyAre)
{
    const std::string text(300, 'x');
    struct Case {
        std::string entries, data;
        std::uint32_t filters;
        /// Empty for one that stays.
        std::string filter;
    };
    // The 5 bytes of "short" can't shrink, as the header and checksum of Flate data take 6 by
    // themselves. The filter bits choose by the present filter: bit 1 takes in ASCIIHexDecode,
    // PlainStreams leaves it alone. Metadata stays readable, and a stream with F has its data in
    // another file. In the last case 18 hex digits give 9 bytes, which must come out as they are.
    const Case cases[] = {
        {"", text, Optimize::PlainStreams, "FlateDecode"},
        {"", "short", Optimize::PlainStreams, ""},
        {"", text, 1 << 4, ""},
        {"/Filter/ASCIIHexDecode", std::string(600, '7') + ">", 1 << 1, "FlateDecode"},
        {"/Filter/AHx", std::string(600, '7') + ">", Optimize::PlainStreams, ""},
        {"/Type/Metadata/Subtype/XML", text, Optimize::PlainStreams, ""},
        {"/F(other.bin)", text, Optimize::PlainStreams, ""},
        // Photographs lose what was put around them, and nothing else.
        {"/Filter[/ASCIIHexDecode/DCTDecode]/DecodeParms[null<</ColorTransform 0>>]", "010203040506070809>",
         Optimize::PlainStreams, "DCTDecode"},
    };
    for (const Case& test : cases) {
        const SFile file({"<</Type/Catalog/Pages 2 0 R/X 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                          "<</Type/Page/Parent 2 0 R>>", MakeStreamObject(test.entries, test.data)});
        IStreamObject& stream = *file.GetCatalog().GetStream("X");
        const bool is_photograph = test.filter == "DCTDecode";
        // The 9 bytes are no real JPEG and can't be decoded, so the expected raw bytes are written
        // out here and compared with the raw data later.
        const std::string before = is_photograph ? "\1\2\3\4\5\6\7\x8\x9" : Tools::ReadAll(*stream.GetDecodedData());
        const std::uint64_t stamp = stream.GetChangeStamp();
        file.GetOptimizer().RecompressStreams(test.filters);
        // An equal stamp means that the stream was not touched at all, which is stricter than
        // equal contents.
        EXPECT_EQ(stream.GetChangeStamp() == stamp, test.filter.empty()) << test.entries;
        EXPECT_TRUE(test.filter.empty() || stream.GetNameValue("Filter") == test.filter) << test.entries;
        EXPECT_EQ(Tools::ReadAll(is_photograph ? *stream.GetRawData() : *stream.GetDecodedData()), before);
        if (is_photograph) {
            // The null belonged to the hex filter and goes with it, so the array becomes one
            // dictionary. The default of 1 tells a lost entry from the 0 that was kept.
            EXPECT_EQ(stream.GetDictionary("DecodeParms")->GetNumber("ColorTransform", 1), 0);
        }
    }
}

TEST(Optimizer, EqualStreamsAreThereOnce)
{
    const std::string picture = "/Subtype/Image/Width 9/Height 9/BitsPerComponent 8/ColorSpace/DeviceGray";
    const std::string data(81, 'x');
    const SFile file(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<</XObject<</A 4 0 R/B 5 0 R/C 6 0 R/D 7 0 R"
         "/E 8 0 R>>>>>>",
         MakeStreamObject(picture, data), MakeStreamObject(picture, data),
         MakeStreamObject(picture + "/Intent/Saturation", data), MakeStreamObject("/Subtype/Form/BBox[0 0 9 9]", data),
         MakeStreamObject("/Subtype/Form/BBox[0 0 9 9]", data)});
    // Recompressing also joins equal images, here A and B with 81 bytes each. C has the same bytes
    // but another Intent, so the dictionary has to be compared as well as the data.
    file.GetOptimizer().RecompressStreams(Optimize::PlainStreams);
    const IDictionary& objects =
        *file.document->GetPages()->GetPageList()[0]->GetDictionary("Resources")->GetDictionary("XObject");
    EXPECT_EQ(objects.Get("A"), objects.Get("B"));
    EXPECT_NE(objects.Get("A"), objects.Get("C"));
    // One of them may be edited later.
    EXPECT_NE(objects.Get("D"), objects.Get("E"));
}

TEST(Optimizer, ScriptsGoWhereverTheyHide)
{
    const std::string script = "<</S/JavaScript/JS(evil)>>";
    // The script stands in eight places: the name tree, OpenAction, the AA of catalog, page and
    // widget (twice there), the bookmark, and the middle of the widget's action chain. That chain
    // must be closed again, so that Print follows NextPage.
    const SFile file({"<</Type/Catalog/Pages 2 0 R/Names<</JavaScript<</Names[(a)" + script + "]>>>>/OpenAction" +
                          script + "/AA<</WC" + script + ">>/Outlines 5 0 R/AcroForm<</Fields[4 0 R]>>>>",
                      "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[4 0 R]/AA<</O" + script + ">>>>",
                      "<</Type/Annot/Subtype/Widget/FT/Tx/T(f)/Rect[0 0 1 1]/P 3 0 R/AA<</K" + script + "/E" + script +
                          ">>/A<</S/Named/N/NextPage/Next<</S/JavaScript/JS(evil)/Next<</S/Named/N/Print>>>>>>>>",
                      "<</First 6 0 R/Last 6 0 R/Count 1>>", "<</Title(b)/Parent 5 0 R/A" + script + ">>"});
    file.document->GetProperties().SetVersion(u"1.4");
    file.GetOptimizer().CleanDocument(Optimize::Scripts);
    const std::string saved = file.Save();
    EXPECT_EQ(saved.find("evil"), std::string::npos);
    // What stands behind a script still happens.
    EXPECT_NE(saved.find("/Print"), std::string::npos);
}

// Damaged files have one object in several places.
TEST(Optimizer, PagesMayBeNamedAsAnythingElse)
{
    // Object 3 is the first page, the outline, an XObject and a font at once, and object 2 is the
    // page tree and a resource. A step that drops an outline without entries or an unused resource
    // would take a page with it.
    const std::vector<std::string> objects{
        "<</Type/Catalog/Pages 2 0 R/Outlines 3 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<</XObject<</A 2 0 R/B 3 0 R/C 4 0 R>>>>>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<</Font<</A 2 0 R/B 3 0 R>>>>>>"};
    // Both orders are tried, because one step may change what the next one finds. The file has no
    // AcroForm, which CleanForm has to bear.
    for (const bool outlines_first : {false, true}) {
        const SFile file(objects);
        IOptimizer& optimizer = file.GetOptimizer();
        if (outlines_first) optimizer.CleanOutlines(Optimize::BrokenPlaces);
        optimizer.CleanDocument(Optimize::UnusedObjects);
        optimizer.CleanOutlines(Optimize::BrokenPlaces);
        optimizer.CleanForm(Optimize::FlattenForm);
        EXPECT_EQ(file.document->GetPages()->GetCount(), 2u);
    }
}

TEST(Optimizer, FormsLoseWhatNobodySees)
{
    const std::vector<std::string> objects{
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 6 0 R 8 0 R]/CO[4 0 R]/XFA 7 0 R/NeedAppearances true"
        "/DA(/Helv 9 Tf)>>/StructTreeRoot<</K<</Type/OBJR/Obj 5 0 R>>>>>>",
        "<</Type/Pages/Count 1/Kids[3 0 R]>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[5 0 R 8 0 R]>>",
        "<</FT/Tx/T(seen)/V(words)/Kids[5 0 R]/AA<</C<</S/JavaScript/JS(a)>>>>>>",
        "<</Type/Annot/Subtype/Widget/Parent 4 0 R/Rect[0 0 99 20]/P 2 0 R/AA<</E<</S/Named/N/Print>>>>>>",
        "<</FT/Tx/T(unseen)/V(lost)/Type/Annot/Subtype/Widget/Rect[0 0 99 20]>>",
        MakeStreamObject("", "<xdp/>"),
        "<</FT/Tx/T(hidden)/V(secret)/F 32/Type/Annot/Subtype/Widget/Rect[0 50 99 70]>>"};
    const SFile file(objects);
    IOptimizer& optimizer = file.GetOptimizer();
    // Field 6 is on no page and goes. Field 4 and its only widget, 5, become one object, whichever
    // of the two survives: the page, the structure and the field list must all lead to it. P named
    // the page tree before and is put right, and AA holds C from the field beside E from the
    // widget.
    optimizer.CleanForm(Optimize::BrokenFields | Optimize::MergeFields);
    IDictionary& page = *file.document->GetPages()->GetPageList()[0];
    IDictionary* form = file.GetCatalog().GetDictionary("AcroForm");
    ASSERT_EQ(form->GetArray("Fields")->GetCount(), 2u);
    IDictionary* field = form->GetArray("Fields")->GetDictionary(0);
    EXPECT_EQ(page.GetArray("Annots")->Get(0), field);
    EXPECT_EQ(file.GetCatalog().GetDictionary("StructTreeRoot")->GetDictionary("K")->Get("Obj"), field);
    EXPECT_EQ(field->Get("P"), &page);
    EXPECT_FALSE(field->Get("Kids"));
    EXPECT_EQ(field->GetDictionary("AA")->GetCount(), 2u);

    optimizer.CleanForm(Optimize::FlattenForm);
    EXPECT_EQ(page.GetArray("Annots")->GetCount(), 0u);
    // No widget has an AP, so "words" can get into the page only if its look is made from V. The
    // field with F 32 is taken off without being drawn.
    const std::u16string text = file.document->GetPages()->GetPage(0)->GetText(0);
    EXPECT_NE(text.find(u"words"), text.npos);
    EXPECT_EQ(text.find(u"secret"), text.npos);
    for (const std::string_view key : {"CO", "XFA", "NeedAppearances"}) EXPECT_FALSE(form->Get(key)) << key;
}

// Spot colours, inks and profiles are what printers pay for.
TEST(Optimizer, PicturesKeepTheirColourSpaces)
{
    const std::string ink = "[/Separation/Gold/DeviceCMYK<</FunctionType 2/Domain[0 1]/C0[0 0 0 0]/C1[0 0 1 0]/N 1>>]";
    struct Case {
        const char* name;
        std::string space, entries;
        std::uint32_t bits, components;
        bool shrinks;
        const char* new_space = nullptr;
    };
    // Averaging pixels is wrong for numbers in a colour list, so that picture changes to the
    // DeviceRGB behind its list. With a colour key new values could fall into or out of the range
    // 3 to 4, so it keeps its size, as the stencil does. The other spaces must survive as they
    // are.
    const Case cases[] = {
        {"spot colour", ink, "", 8, 1, true},
        {"inks", "/DeviceCMYK", "", 8, 4, true},
        {"16 bits", "/DeviceRGB", "", 16, 3, true},
        {"list of colours", "[/Indexed/DeviceRGB 3<000000FF000000FF000000FF>]", "", 8, 1, true, "DeviceRGB"},
        {"colour key", "/DeviceGray", "/Mask[3 4]", 8, 1, false},
        {"stencil", "", "/ImageMask true/Decode[1 0]", 1, 1, false},
        {"masked", "/DeviceRGB", "/Mask 5 0 R", 8, 3, true},
    };
    for (const Case& test : cases) {
        const std::uint32_t side = 64;
        std::string data(side * side * test.components * test.bits / 8, 0);
        for (std::size_t index = 0; index < data.size(); ++index) data[index] = char(index * index * 31 >> 3);
        const std::string space = test.space.empty() ? "" : "/ColorSpace" + test.space;
        const std::string size = "/Subtype/Image/Width 64/Height 64/BitsPerComponent ";
        const SFile file({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                          "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<</XObject<</I 4 0 R>>>>>>",
                          MakeStreamObject(size + std::to_string(test.bits) + space + test.entries, data),
                          MakeStreamObject(size + "1/ImageMask true", std::string(512, 'm'))});
        IOptimizer& optimizer = file.GetOptimizer();
        // The pictures fall into different classes, so each class gets the threshold. The factor
        // is left at its default of 0.5, which makes 32 out of 64.
        for (const ImageClass kind : {ImageClass::Color, ImageClass::Grey, ImageClass::BlackAndWhite})
            optimizer.GetImageOptimizer(kind).SetPixelThreshold(255);
        IStreamObject& image = *file.document->GetPages()
                                    ->GetPageList()[0]
                                    ->GetDictionary("Resources")
                                    ->GetDictionary("XObject")
                                    ->GetStream("I");
        // Null for the stencil, so the comparison below also shows that no colour space was added
        // to it.
        const IObject* old_space = image.Get("ColorSpace");
        optimizer.OptimizeImages(Optimize::ScaleImages);
        EXPECT_EQ(image.GetNumber("Width", 0), test.shrinks ? 32 : 64) << test.name;
        if (test.new_space)
            EXPECT_EQ(image.GetNameValue("ColorSpace"), test.new_space);
        else
            EXPECT_EQ(image.Get("ColorSpace"), old_space) << test.name;
        EXPECT_EQ(image.Get("Mask") != nullptr, test.entries.starts_with("/Mask")) << test.name;
        EXPECT_TRUE(CXOImage::FromObject(&image)->GetBitmap()) << test.name;
    }
}

TEST(Optimizer, PhotographsGetAnotherQuality)
{
    const std::string profile = "<</N 3/Alternate/DeviceRGB/Length 0>>stream\n\nendstream";
    std::string data;
    // A row has 96 * 3 = 288 bytes, so this is column times row with a little noise. The highest
    // value is 95 * 95 / 40 + 6 = 231, which fits into a byte without a jump.
    for (std::uint32_t index = 0; index < 96 * 96 * 3; ++index)
        data += char((index / 3 % 96) * (index / 288) / 40 + index % 7);
    const SFile file(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<</XObject<</I 4 0 R>>>>>>",
         MakeStreamObject("/Subtype/Image/Width 96/Height 96/BitsPerComponent 8/ColorSpace[/ICCBased 5 0 R]", data),
         profile});
    IOptimizer& optimizer = file.GetOptimizer();
    IImageOptimizer& settings = optimizer.GetImageOptimizer(ImageClass::Color);
    IStreamObject& image = *file.document->GetPages()
                                ->GetPageList()[0]
                                ->GetDictionary("Resources")
                                ->GetDictionary("XObject")
                                ->GetStream("I");
    settings.SetCompression(std::uint32_t(ImageFilter::DCT));
    std::uint64_t size = data.size();
    // Each round must get below the one before, starting from 27648 plain bytes. The second round
    // works on the JPEG of the first.
    for (const std::uint32_t quality : {95, 50}) {
        settings.SetQuality(quality);
        optimizer.OptimizeImages(Optimize::RecompressImages);
        EXPECT_EQ(image.GetNameValue("Filter"), "DCTDecode");
        EXPECT_TRUE(image.GetArray("ColorSpace"));
        EXPECT_LT(image.GetRawData()->GetSize(), size);
        size = image.GetRawData()->GetSize();
    }
    // A better one can't bring back what is gone, and would only take room.
    settings.SetQuality(100);
    optimizer.OptimizeImages(Optimize::RecompressImages);
    EXPECT_EQ(image.GetRawData()->GetSize(), size);

    // Only a change of class may give up the profile; until here ColorSpace had to stay an array.
    settings.SetTargetClass(ImageClass::Grey);
    optimizer.OptimizeImages(Optimize::ChangeImageClass);
    EXPECT_EQ(image.GetNameValue("ColorSpace"), "DeviceGray");
}

TEST(Optimizer, RefusesSettingsWithoutSense)
{
    const SFile file(MakeFileWithLostPage());
    IImageOptimizer& settings = file.GetOptimizer().GetImageOptimizer(ImageClass::Color);
    const std::uint32_t fax = std::uint32_t(ImageFilter::CCITTFax);
    // Fax compression knows black and white only, so a colour class refuses it. The last line of
    // the test needs the same value to be accepted for BlackAndWhite.
    EXPECT_EQ(Tools::CodeOf([&] { settings.SetCompression(fax); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { settings.SetScaleFactor(0.99); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { settings.SetPixelThreshold(254); }), Error::InvalidParam);
    // A refused value must leave the setting as it was, here at its default.
    EXPECT_EQ(settings.GetScaleFactor(), 0.5);
    file.GetOptimizer().GetImageOptimizer(ImageClass::BlackAndWhite).SetCompression(fax);
}
