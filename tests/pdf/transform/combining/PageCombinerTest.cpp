// What comes along when pages go into another document.
#include "pdf/transform/combining/PageCombiner.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/Doc.h"
#include "pdf/core/Layers.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/forms/FieldTree.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

namespace {

constexpr std::uint32_t all_annotations = 0x0FFFFFFF;
// NewLayers is not among these flags; the test about layers adds it where it is wanted.
constexpr std::uint32_t everything =
    CombineFlag::Destinations | CombineFlag::Outline | CombineFlag::Form | CombineFlag::Layers | CombineFlag::Links;

/// The documents one behind the other, saved and opened again.
ISmartPtr<CDoc> Combine(const std::vector<std::string>& files, std::uint32_t flags = everything)
{
    // The target starts without pages, and the count read before each append is the place behind
    // its last page. The source is reset before the target is saved, so whatever still leaned on
    // the source would show up in the tests.
    const ISmartPtr<CDoc> target = CDoc::Create();
    for (const std::string& file : files) {
        const ISmartPtr<CDoc> source = Tools::LoadPDF(file);
        target->BeginAppend(*source, flags);
        target->AppendPages(target->GetPages()->GetCount(), all_annotations, nullptr);
        target->EndAppend();
        source->Reset();
    }
    return Tools::Reopen(*target);
}

/// A form with a text, a choice between two radio buttons on one page, and a total.
std::string MakeForm(const std::string& text, const std::string& state, const std::string& font = "Helvetica")
{
    // Objects 4, 5 and 8 are the fields, 6 and 7 the widgets of the radio field. Their states are
    // named 0 and 1 and Opt gives the texts in the same order. The script of "total" contains
    // nothing but the quoted name of the first field, which makes a renaming easy to see.
    return Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 8 0 R]/CO[8 0 R]/DA(/F 9 Tf)"
         "/DR<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/" +
             font + ">>>>>>>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 99 99]>>",
         "<</Type/Page/Parent 2 0 R/Annots[4 0 R 6 0 R 7 0 R 8 0 R]>>",
         "<</Type/Annot/Subtype/Widget/FT/Tx/T(text)/V(" + text + ")/Rect[0 0 9 9]/P 3 0 R>>",
         "<</FT/Btn/Ff 32768/T(radio)/V/" + state + "/Opt[(one)(two)]/Kids[6 0 R 7 0 R]>>",
         "<</Type/Annot/Subtype/Widget/Parent 5 0 R/Rect[0 9 9 19]/AP<</N<</0<<>>>>>>>>",
         "<</Type/Annot/Subtype/Widget/Parent 5 0 R/Rect[9 9 19 19]/AP<</N<</1<<>>>>>>>>",
         "<</Type/Annot/Subtype/Widget/FT/Tx/T(total)/Rect[0 20 9 29]/AA<</C<</S/JavaScript/JS(\"text\")>>>>>>"});
}

/// Each field with its value, and the pages of its widgets.
std::string ShowFields(CDoc& document)
{
    // An entry reads "name=value pages; ". For example "radio=0 0 0 1 1; " is the value 0, then
    // two widgets on page 0 and two on page 1. A widget that no page lists adds no number, so lost
    // widgets show in the text.
    std::string text;
    const std::vector<IDictionary*>& pages = document.GetPages()->GetPageList();
    for (IDictionary* field : document.GetFormFields()->GetFieldDictionaries()) {
        const std::u16string name = GetFullName(*field).value_or(u"?");
        text += std::string(name.begin(), name.end()) + "=";
        // A value is a string in text fields and a name in buttons; the kind that doesn't fit adds
        // nothing.
        if (const IString* value = field->GetString("V")) text += value->GetBytes();
        text += field->GetNameValue("V");
        for (IDictionary* widget : GetWidgets(*field))
            for (std::size_t page = 0; page < pages.size(); ++page)
                if (FindIn(pages[page]->GetArray("Annots"), *widget) >= 0) text += " " + std::to_string(page);
        text += "; ";
    }
    return text;
}

} // namespace

TEST(PageCombiner, KeepsBothSetsOfAnswers)
{
    // Equal answers let the fields of both files become one, with widgets on both pages. The
    // calculation order then names the total once, while Opt needs one text for each of the four
    // widgets.
    const ISmartPtr<CDoc> same = Combine({MakeForm("Ada", "0"), MakeForm("Ada", "0")});
    EXPECT_EQ(ShowFields(*same), "text=Ada 0 1; radio=0 0 0 1 1; total= 0 1; ");
    IDictionary& form = *same->GetCollections().GetCatalog().GetDictionary("AcroForm");
    EXPECT_EQ(form.GetArray("CO")->GetCount(), 1u);
    EXPECT_EQ(form.GetArray("Fields")->GetDictionary(1)->GetArray("Opt")->GetCount(), 4u);

    // Different answers would overwrite each other under one name, so the later fields get new
    // ones. The number is the place in the field list: three fields are there, so Bob's become qv4
    // to qv6. An empty text and Off count as answers of their own and don't join the first file
    // either.
    const ISmartPtr<CDoc> other = Combine({MakeForm("Ada", "0"), MakeForm("Bob", "1", "Courier"), MakeForm("", "Off")});
    EXPECT_EQ(ShowFields(*other), "text=Ada 0; radio=0 0 0; total= 0; qv4=Bob 1; qv5=1 1 1; qv6= 1; "
                                  "qv7= 2; qv8=Off 2 2; qv9= 2; ");
    // Each total adds up its own fields.
    const IDictionary* total = other->GetFormFields()->GetFieldDictionaries()[5];
    EXPECT_EQ(total->GetDictionary("AA")->GetDictionary("C")->GetString("JS")->GetBytes(), "\"qv4\"");
}

// Most programs call their first field "Text1".
TEST(PageCombiner, FieldsThatShareANameByDamageStayApart)
{
    const std::string field = "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]";
    // The Parent of object 6 is an array and not a field, so its full name is just "a", the same
    // as that of object 4. One file thus has two fields of one name on one page. The first of them
    // joins its counterpart from the second file; the other is renamed in both, to qv2 and qv3.
    const std::string file = Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
                                             "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 99 99]>>",
                                             "<</Type/Page/Parent 2 0 R/Annots[4 0 R 6 0 R]>>", field + ">>",
                                             "<</T(group)/Kids[6 0 R]>>", field + "/Parent 7 0 R>>", "[(no group)]"});
    EXPECT_EQ(ShowFields(*Combine({file, file})), "a= 0 1; qv2= 0; qv3= 1; ");
}

TEST(PageCombiner, PagesAreNoAnnotations)
{
    // The first page lists the second one among its annotations, and that page even has the
    // Subtype and Dest of a link. Only the real link may be copied. It leads to its own page, so
    // it isn't dropped for a missing target.
    const std::string file =
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]>>",
                        "<</Type/Page/Parent 2 0 R/Annots[4 0 R<</Subtype/Link/Rect[0 0 9 9]/Dest[3 0 R/Fit]>>]>>",
                        "<</Type/Page/Parent 2 0 R/Subtype/Link/Dest[3 0 R/Fit]>>"});
    const ISmartPtr<CDoc> target = CDoc::Create(), source = Tools::LoadPDF(file);
    target->BeginAppend(*source, everything);
    target->AppendPage(0, 0, all_annotations);
    target->EndAppend();
    EXPECT_EQ(target->GetPages()->GetPageList()[0]->GetArray("Annots")->GetCount(), 1u);
}

TEST(PageCombiner, FieldsKeepTheirWays)
{
    const auto make = [](const std::string& entries) {
        return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
                               "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 99 99]>>",
                               "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                               "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]" + entries + ">>"});
    };
    // The fields agree in name and have no value, but differ in one entry that changes how they
    // behave. Both orders are tried, so an entry must count whether it is missing in the first
    // field or in the second.
    for (const char* entries : {"/Ff 4096", "/MaxLen 3", "/AA<</C<</S/JavaScript/JS(1)>>>>"})
        for (const bool is_first : {false, true}) {
            const std::string plain = make(""), other = make(entries);
            EXPECT_EQ(ShowFields(*Combine({is_first ? plain : other, is_first ? other : plain})), "a= 0; qv2= 1; ");
        }
}

// Typesetters make tooltips of buttons, and leave out the form.
TEST(PageCombiner, FieldsNeedNoForm)
{
    // The catalog has no AcroForm and the widget stands directly in Annots. The field can be
    // listed after reopening only if the target was given a form for it.
    const std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 99 99]>>",
         "<</Type/Page/Parent 2 0 R/Annots[<</Type/Annot/Subtype/Widget/FT/Btn/Ff 65536/T(tip)/Rect[0 0 9 9]>>]>>"});
    EXPECT_EQ(ShowFields(*Combine({file})), "tip= 0; ");
}

// Viewers know the value only, not what a script has made of it.
TEST(PageCombiner, FieldsKeepTheirFinishedLook)
{
    // Length 30 counts the bytes of the drawing line between stream and endstream, so another text
    // there needs another number.
    const auto make = [](const std::string& form, const std::string& field) {
        return Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/Helv 9 Tf)" + form + ">>>>",
             "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 99 99]>>", "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
             "<</Type/Annot/Subtype/Widget/FT/Tx/Rect[0 0 99 20]" + field + ">>",
             "<</Subtype/Form/BBox[0 0 99 20]/Resources<</Font<</F<</Type/Font/Subtype/Type1"
             "/BaseFont/Helvetica>>>>>>/Length 30>>stream\nBT /F 9 Tf 2 5 Td (5,25) Tj ET\nendstream"});
    };
    // Both fields use the same look, which shows "5,25". For the first that is the finished form
    // of 5.25; for the second it is out of date, and NeedAppearances asks viewers to draw "new".
    // Kept for the combined form, the flag would undo the first look; dropped without more, it
    // would leave the second one old. So the second look must be drawn while combining.
    const std::string finished = make("", "/T(a)/V(5.25)/AP<</N 5 0 R>>");
    const std::string unfinished = make("/NeedAppearances true", "/T(b)/V(new)/AP<</N 5 0 R>>");
    for (const bool is_first : {false, true}) {
        const ISmartPtr<CDoc> document =
            Combine(is_first ? std::vector{finished, unfinished} : std::vector{unfinished, finished});
        EXPECT_FALSE(document->GetFormFields()->GetNeedAppearances());
        std::u16string text;
        for (std::uint32_t index = 0; index < 2; ++index) {
            const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(index);
            // Flattening moves the looks of the widgets into the page, where GetText can read
            // them.
            page->Flatten(AnnotationType::Widget);
            text += page->GetText(0);
        }
        for (const std::u16string_view shown : {u"5,25", u"new"}) EXPECT_NE(text.find(shown), text.npos) << is_first;
    }
}

TEST(PageCombiner, ScriptsFindTheirFields)
{
    // The first "SUM" tells the function what to do and stays, though a field has that name;
    // inside the Array it is a field. One string may also list several names, whose spaces and
    // commas are kept. In the last script the apostrophe of the comment must not open a string,
    // and the variable a outside quotes is no field. The unknown "b" stays as it is.
    CFieldNames names;
    names.Add(u"a", u"qv1");
    names.Add(u"SUM", u"qv2");
    const std::pair<const char16_t*, const char16_t*> cases[] = {
        {u"AFSimple_Calculate (\"SUM\", new Array (\"a\", 'SUM', \"b\"));",
         u"AFSimple_Calculate (\"SUM\", new Array (\"qv1\", 'qv2', \"b\"));"},
        {u"AFSimple_Calculate(\"AVG\", \"b, a ,SUM\")", u"AFSimple_Calculate(\"AVG\", \"b, qv1 ,qv2\")"},
        {u"// don't\nthis.getField('a').value = a + \"\";", u"// don't\nthis.getField('qv1').value = a + \"\";"}};
    for (const auto& [script, renamed] : cases) EXPECT_EQ(names.RenameInScript(script), renamed);
}

TEST(PageCombiner, TextsKeepTheirFonts)
{
    const ISmartPtr<CDoc> document =
        Combine({MakeForm("Ada", "0"), MakeForm("Bob", "1", "Courier"), MakeForm("Eve", "0", "Courier")});
    // All three forms call their font F, but it is Helvetica in the first and Courier in the
    // others. A copied "/F 9 Tf" would turn Bob's text into Helvetica, so Courier needs a name of
    // its own, which the third form can share: two fonts in the end.
    IDictionary& form = *document->GetCollections().GetCatalog().GetDictionary("AcroForm");
    const IDictionary* fonts = form.GetDictionary("DR")->GetDictionary("Font");
    std::string used;
    for (IDictionary* field : document->GetFormFields()->GetFieldDictionaries()) {
        if (!field->GetString("V")) continue;
        // A field without its own DA uses that of the form. From "/F 9 Tf" the characters between
        // the slash and the first blank are taken, here "F".
        const IString* appearance = field->GetString("DA") ? field->GetString("DA") : form.GetString("DA");
        const std::string_view text = appearance->GetBytes();
        used += fonts->GetDictionary(text.substr(1, text.find(' ') - 1))->GetNameValue("BaseFont");
        used += ' ';
    }
    EXPECT_EQ(used, "Helvetica Courier Courier ");
    EXPECT_EQ(fonts->GetCount(), 2u);
}

TEST(PageCombiner, LinksStayInTheirDocument)
{
    // In each book (a) is the second page and the other name the first. Link 0 uses a name in
    // Dest, link 1 one in an action, and the bookmark uses (a) again, so the three ways to name a
    // place are covered.
    const auto make_book = [](const std::string& name) {
        return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Names<</Dests<</Names[(a)[4 0 R/Fit](" + name +
                                   ")[3 0 R/Fit]]>>>>/Outlines 5 0 R>>",
                               "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]>>",
                               "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest(a)>>"
                               "<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(" +
                                   name + ")>>>>]>>",
                               "<</Type/Page/Parent 2 0 R>>", "<</First 6 0 R/Last 6 0 R>>",
                               "<</Title(x)/Parent 5 0 R/Dest(a)>>"});
    };
    // Without Destinations no names are taken over, but the links have to arrive all the same, so
    // the places must be written into them.
    for (const std::uint32_t flags : {everything, everything & ~CombineFlag::Destinations}) {
        const ISmartPtr<CDoc> document = Combine({make_book("b"), make_book("c")}, flags);
        CDocProps& properties = document->GetDOMService().GetDocProps();
        const std::vector<IDictionary*> pages = properties.GetPageList();
        const auto find_page = [&](IObject* place) { return FindDestination(properties, place)->page; };
        for (std::uint32_t book = 0; book < 2; ++book) {
            const IArray* links = pages[2 * book]->GetArray("Annots");
            // Each book has two pages. In the second one (a) must lead to page 2 * 1 + 1 = 3, not
            // to page 1, where the first book's (a) leads.
            EXPECT_EQ(find_page(links->GetDictionary(0)->Get("Dest")), 2 * int(book) + 1) << flags;
            EXPECT_EQ(find_page(links->GetDictionary(1)->GetDictionary("A")->Get("D")), 2 * int(book)) << flags;
        }
        const IDictionary* last = properties.GetCatalog().GetDictionary("Outlines")->GetDictionary("Last");
        EXPECT_EQ(find_page(last->Get("Dest")), 3) << flags;
        // Both books define (a), but only three names are there in the end, so the second (a) adds
        // no fourth one.
        EXPECT_EQ(ListNamedDestinations(properties.GetCatalog()).size(), flags == everything ? 3u : 0u);
    }
}

// Common readers look at the tree or at the old names, not at both.
TEST(PageCombiner, NamesOfPlacesAreOfOneKind)
{
    const auto make_book = [](const std::string& names, const std::string& link) {
        return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R" + names + ">>",
                               "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 9 9]>>",
                               "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest" + link + ">>]>>"});
    };
    const std::string old_book = make_book("/Dests<</a[3 0 R/Fit]>>", "/a");
    const std::string new_book = make_book("/Names<</Dests<</Names[(b)[3 0 R/Fit]]>>>>", "(b)");
    // The first document decides which kind is used, and the name from the second is listed under
    // that kind too. The link of the second then holds an array with the place itself, while the
    // link of the first keeps its name.
    for (const bool is_old : {true, false}) {
        const auto document = Combine(is_old ? std::vector{old_book, new_book} : std::vector{new_book, old_book});
        CDocProps& properties = document->GetDOMService().GetDocProps();
        const std::vector<SNamedDestination> places = ListNamedDestinations(properties.GetCatalog());
        ASSERT_EQ(places.size(), 2u);
        for (const SNamedDestination& place : places) EXPECT_EQ(place.is_old, is_old);
        const std::vector<IDictionary*> pages = properties.GetPageList();
        for (int page = 0; page < 2; ++page) {
            IObject* place = pages[page]->GetArray("Annots")->GetDictionary(0)->Get("Dest");
            EXPECT_EQ(FindDestination(properties, place)->page, page);
            EXPECT_EQ(bool(As<IArray>(place)), page == 1);
        }
    }
}

TEST(PageCombiner, ArchivesClaimNoMoreThanTheirPagesKeep)
{
    // The target claims 0x2B. Only a source with the same level lets it keep that; a source
    // without a level, or with 0x1B, brings it down to 0.
    for (const std::uint32_t source_level : {0u, 0x1Bu, 0x2Bu}) {
        const ISmartPtr<CDoc> target = Tools::LoadPDF(Tools::MakePageFile());
        const ISmartPtr<CDoc> source = Tools::LoadPDF(Tools::MakePageFile());
        target->ConvertToPDFA(0x2B, 0, nullptr);
        if (source_level) source->ConvertToPDFA(source_level, 0, nullptr);
        // A reference, so the checks below read the setting as it is after appending, Undo and
        // Redo.
        const std::uint32_t& level = target->GetProperties().GetSaveOptions().pdfa_level;
        const std::uint32_t expected = source_level == 0x2B ? 0x2B : 0;
        // The stack is made after both conversions, so Undo takes back the appending alone.
        Tools::CUndoStack steps(target->GetDOMService());
        {
            // The step ends with this block. It has to be closed before Undo is called, and it
            // must cover the level too, which is a save option and no object of the file.
            const auto step = steps.BeginPDFTransaction();
            target->BeginAppend(*source, everything);
            target->AppendPages(1, all_annotations, nullptr);
            target->EndAppend();
        }
        EXPECT_EQ(level, expected);
        steps.Undo();
        EXPECT_EQ(level, 0x2Bu);
        steps.Redo();
        EXPECT_EQ(level, expected);
    }
}

// In another document they would start from elsewhere.
TEST(PageCombiner, RelativeAddressesStartWhereTheyDid)
{
    const std::string file =
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/URI<</Base(http://a.example/b/c.html)>>>>",
                        "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 9 9]>>",
                        "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(d.html#e)>>>>"
                        "<</Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(mailto:f@g.example)>>>>]>>"});
    const ISmartPtr<CDoc> document = Combine({file});
    // The first address takes the place of the last part of the base, c.html, and keeps its #e.
    // The second has a scheme of its own and must not be joined to the base.
    const IArray* links = document->GetPages()->GetPageList()[0]->GetArray("Annots");
    const auto get_address = [&](std::uint32_t link) {
        return links->GetDictionary(link)->GetDictionary("A")->GetString("URI")->GetBytes();
    };
    EXPECT_EQ(get_address(0), "http://a.example/b/d.html#e");
    EXPECT_EQ(get_address(1), "mailto:f@g.example");
}

// A reader would follow them to nowhere, or to another page once more documents are there.
TEST(PageCombiner, WhatLedToOtherPagesGoes)
{
    // Only the second page is taken, and three of its six links lose their place: the direct one
    // and the name (first) lead to the page left behind, (nowhere) to nothing. The fourth drops
    // its jump and keeps the address that followed it. The last two lead to the page itself.
    const std::string book = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R/Names<</Dests<</Names[(first)[3 0 R/Fit](last)[4 0 R/Fit]]>>>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]>>", "<</Type/Page/Parent 2 0 R>>",
         "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest[3 0 R/Fit]>>"
         "<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(first)>>>><</Subtype/Link/Rect[0 0 9 9]/Dest(nowhere)>>"
         "<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D[3 0 R/Fit]/Next<</S/URI/URI(http://a.example)>>>>>>"
         "<</Subtype/Link/Rect[0 0 9 9]/Dest[1/Fit]>><</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(last)>>>>]>>",
         "<</First 6 0 R/Last 7 0 R>>", "<</Title(a)/Parent 5 0 R/Next 7 0 R/A<</S/GoTo/D[3 0 R/Fit]>>>>",
         "<</Title(b)/Parent 5 0 R/Prev 6 0 R/Dest[4 0 R/Fit]>>"});
    const ISmartPtr<CDoc> source = Tools::LoadPDF(book), target = Tools::LoadPDF(book);
    target->BeginAppend(*source, everything & ~CombineFlag::Destinations);
    // The second page of the source goes behind the two pages the target has, so its new index is
    // 2. The target defines (last) for its own page 1, and the number 1 in the fifth link would
    // mean that page too; both have to become 2.
    target->AppendPage(1, 2, all_annotations);
    target->EndAppend();
    const IArray* links = target->GetPages()->GetPageList()[2]->GetArray("Annots");
    ASSERT_EQ(links->GetCount(), 3u);
    EXPECT_EQ(links->GetDictionary(0)->GetDictionary("A")->GetNameValue("S"), "URI");
    CDocProps& properties = target->GetDOMService().GetDocProps();
    EXPECT_EQ(FindDestination(properties, links->GetDictionary(1)->Get("Dest"))->page, 2);
    EXPECT_EQ(FindDestination(properties, links->GetDictionary(2)->GetDictionary("A")->Get("D"))->page, 2);
    const IDictionary* last = properties.GetCatalog().GetDictionary("Outlines")->GetDictionary("Last");
    EXPECT_EQ(FindDestination(properties, last->Get("Dest"))->page, 2);
    // The bookmark to the page left behind stays with its title, but without the action.
    EXPECT_FALSE(last->GetDictionary("Prev")->Get("A"));
}

TEST(PageCombiner, TakesItsOwnPagesOnceMore)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 10 9]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 20 9]>>"}));
    const auto combiner = MakeRef<CPDFCombiner>(document, *document, everything);
    // Source and target are one document, so its page list grows while pages are copied from it.
    // Read anew after the first insertion, index 1 would be the copy just made, and the widths
    // would be 10 10 10 20.
    combiner->AddPages(1, all_annotations, nullptr);
    combiner->Finish();
    std::string widths;
    for (const IDictionary* page : document->GetPages()->GetPageList())
        widths += std::to_string(int(page->GetArray("MediaBox")->GetNumeric(2)->GetValue())) + " ";
    EXPECT_EQ(widths, "10 10 20 20 ");
}

// Some programs write no "Last" or a wrong one, and some lists run in circles.
TEST(PageCombiner, BookmarksNeedNoLastOne)
{
    for (const std::string last : {"", "/Last 7 0 R"}) {
        // Bookmark 6 leads back to 5, so the list has no end. The Last of the second round is 7, a
        // child of 6; trusting it would hang the second book below the first one's b.
        const std::string book = Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R/Outlines 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 9 9]>>",
             "<</Type/Page/Parent 2 0 R>>", "<</First 5 0 R" + last + ">>", "<</Title(a)/Parent 4 0 R/Next 6 0 R>>",
             "<</Title(b)/Parent 4 0 R/Prev 5 0 R/Next 5 0 R/First 7 0 R/Last 7 0 R>>", "<</Title(c)/Parent 6 0 R>>"});
        const ISmartPtr<CDoc> document = Combine({book, book});
        std::string titles;
        const IDictionary* item =
            document->GetCollections().GetCatalog().GetDictionary("Outlines")->GetDictionary("First");
        // The limit of 4 ends the walk even if a circle was carried over.
        for (int count = 0; item && count < 4; ++count, item = item->GetDictionary("Next"))
            titles += item->GetString("Title")->GetBytes();
        EXPECT_EQ(titles, "abab") << last;
    }
}

TEST(PageCombiner, AnotherFileEndsAppending)
{
    const std::string file = Tools::MakePageFile();
    const ISmartPtr<CDoc> source = Tools::LoadPDF(file), target = Tools::LoadPDF(file);
    target->BeginAppend(*source, everything);
    target->AppendPages(1, all_annotations, nullptr);
    // Loading puts other contents under an append that is still open. The append ends there, so
    // EndAppend has nothing to finish and reports InvalidUse, and only the page of the new file is
    // left.
    target->LoadFromStream(Tools::MakeStream(file));
    EXPECT_EQ(Tools::CodeOf([&] { target->EndAppend(); }), Error::InvalidUse);
    EXPECT_EQ(target->GetPages()->GetCount(), 1u);
}

TEST(PageCombiner, WhatIsHiddenStaysHidden)
{
    // Layer 4 is Walls and 5 is Prices, nested below it. C shows only while Walls is off, which it
    // never is here, so a C in the result means that its group lost its layer or got the wrong
    // one.
    const auto make_plan = [](const std::string& off) {
        return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R 5 0 R]/D<</OFF[" + off +
                                   "]/Order[4 0 R[5 0 R]]>>>>>>",
                               "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 9 9]>>",
                               "<</Type/Page/Parent 2 0 R/Resources<</Properties<</A 4 0 R/B 5 0 R"
                               "/C<</Type/OCMD/P/AllOff/OCGs[4 0 R]>>>>>>>>",
                               "<</Type/OCG/Name(Walls)>>", "<</Type/OCG/Name(Prices)>>"});
    };
    // Equal names are shared only if the layers are also shown alike: with Prices on in one file
    // and off in the other, Walls is shared and Prices is there twice, which makes 3. NewLayers
    // shares nothing, and without flags the layers still come along, 4 in both cases.
    const struct {
        std::uint32_t flags;
        std::vector<std::string> off;
        std::uint32_t layers;
    } cases[] = {{CombineFlag::Layers, {"5 0 R", "5 0 R"}, 2},
                 {CombineFlag::Layers, {"", "5 0 R"}, 3},
                 {CombineFlag::Layers | CombineFlag::NewLayers, {"5 0 R", "5 0 R"}, 4},
                 {0, {"", "5 0 R"}, 4}};
    for (const auto& [flags, off, layers] : cases) {
        const ISmartPtr<CDoc> document = Combine({make_plan(off[0]), make_plan(off[1])}, flags);
        EXPECT_EQ(document->GetLayers()->GetLayerCount(), layers) << flags;
        for (std::size_t page = 0; page < 2; ++page) {
            const IDictionary* names =
                document->GetPages()->GetPageList()[page]->GetDictionary("Resources")->GetDictionary("Properties");
            std::string shown;
            for (const char* name : {"A", "B", "C"})
                if (document->GetDOMService().IsLayerVisible(names->GetDictionary(name))) shown += name;
            // Page 0 comes from the first file and page 1 from the second, so each page must look
            // as its own file said.
            EXPECT_EQ(shown, off[page].empty() ? "AB" : "A") << flags << ' ' << page;
        }
    }
    const ISmartPtr<CDoc> document = Combine({make_plan("5 0 R")});
    const ISmartPtr<INamedLayer> inner = document->GetLayers()->GetLayer(1);
    // Each level of the path begins with U+E000, a private-use character, so a slash in a layer's
    // name can't be taken for a new level.
    EXPECT_EQ(document->GetLayers()->GetPath(*inner), u"\uE000Walls\uE000Prices");
}

TEST(PageCombiner, AnswersComeWithTheirAnnotation)
{
    // 5 belongs to 4, and 6 answers 5. Annotation 7 answers 8, which is not on the page.
    const std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 9 9]>>",
         "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 6 0 R 7 0 R]>>", "<</Subtype/Caret/Rect[0 0 9 9]>>",
         "<</Subtype/StrikeOut/Rect[0 0 9 9]/IRT 4 0 R/RT/Group>>", "<</Subtype/Text/Rect[0 0 9 9]/IRT 5 0 R>>",
         "<</Subtype/Text/Rect[0 0 9 9]/IRT 8 0 R>>", "<</Subtype/Square/Rect[0 0 9 9]>>"});
    // The mask is asked about the annotation at the start of such a chain. Caret brings 4 with 5
    // and 6, although their own types aren't in the mask. StrikeOut and Text fit 5, 6 and 7, but
    // what these belong to isn't taken, so none comes.
    const std::pair<std::uint32_t, std::uint32_t> cases[] = {{AnnotationType::Caret, 3},
                                                             {AnnotationType::StrikeOut | AnnotationType::Text, 0}};
    for (const auto& [mask, count] : cases) {
        const ISmartPtr<CDoc> source = Tools::LoadPDF(file), target = CDoc::Create();
        target->BeginAppend(*source, 0);
        target->AppendPage(0, 0, mask);
        target->EndAppend();
        const IArray* annotations = target->GetPages()->GetPageList()[0]->GetArray("Annots");
        // A page without annotations may have no Annots at all, which counts as 0.
        EXPECT_EQ(annotations ? annotations->GetCount() : 0, count);
    }
}
