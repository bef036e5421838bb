/*
 * Converts small catalogs to PDF/A and checks the numbers of the reported messages, in order,
 * together with what is left in the document. SConverted does the work in its constructor: it
 * builds a file around the given catalog entries, loads it, runs the conversion and keeps the
 * messages and the error code. The same input often goes in at two levels, to show where their
 * rules differ.
 */
#include "pdf/core/document/CatalogToPDFA.h"

#include "pdf/PDFFiles.h"
#include "pdf/core/Dom.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Only listens, and stops at errors as a real conversion does.
class CMessages final : public IPDFAContext {
public:
    explicit CMessages(std::uint32_t level) : level_(level) {}
    std::uint32_t GetLevel() const override { return level_; }
    void ReportError(std::uint32_t message) override
    {
        // Keeps the low 12 bits, without the flags above them. This comes before the throw, so an
        // error that ends the conversion is on the list, too.
        numbers.push_back(message & 0xFFF);
        if (message & PDFAMessage::Error) ThrowError(Error::NonConform);
    }
    std::vector<std::uint32_t> numbers;

private:
    std::uint32_t level_;
};

// Objects 1 and 2 are the catalog and an empty page tree, so the entries of more become objects 3,
// 4 and so on. The references in the tests count on that.
struct SConverted {
    SConverted(std::uint32_t level, const std::string& catalog,
               const std::vector<std::string>& more = {"<<" + std::string(500, ' ') + ">>"},
               const std::string& trailer = "/ID[<01><02>]")
        : messages(level)
    {
        std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                            "<</Type/Pages/Count 0/Kids[]>>"};
        objects.insert(objects.end(), more.begin(), more.end());
        dom.Load(Tools::MakeStream(Tools::MakePDF(objects, "/Root 1 0 R" + trailer)));
        // The error is caught here, so a test can look at the document after a refused conversion;
        // code is 0 if nothing was thrown.
        code = Tools::CodeOf([&] { ConvertCatalogToPDFA(dom.GetDocProps(), messages); });
    }
    IDictionary& GetCatalog() { return *dom.GetCatalog(); }
    CDom dom;
    CMessages messages;
    std::uint32_t code;
};

using Numbers = std::vector<std::uint32_t>;
/// The header alone, for a screen in version 2, and a list of no tags.
const std::string Profile = "<</N 3/Length 132>>stream\n" + std::string(3, '\0') + '\x84' + std::string(4, '\0') +
                            "\2" + std::string(3, '\0') + "mntrRGB XYZ " + std::string(12, '\0') + "acsp" +
                            std::string(92, '\0') + "\nendstream";
// Refers to object 3, so whoever uses this has to pass Profile as the first of the further
// objects.
const std::string Intent = "/OutputIntents[<</S/GTS_PDFA1/DestOutputProfile 3 0 R>>]";

} // namespace

TEST(CatalogToPDFA, CatalogLosesWhatIsForbidden)
{
    // The actions form a chain: GoTo, then JavaScript, then Named. The forbidden one sits in the
    // middle, so the conversion has to join its neighbours.
    const std::string everything =
        Intent + "/AA<<>>/AF[]/Legal<<>>/Names<</JavaScript<<>>/EmbeddedFiles<<>>/Dests<<>>>>/Version/1.7"
                 "/Perms<</DocMDP<</Reference[<</DigestValue(x)/TransformMethod/DocMDP>>]>>>>"
                 "/OpenAction<</S/GoTo/D[]/Next<</S/JavaScript/Next<</S/Named/N/NextPage>>>>>>";
    SConverted first(0x1B, everything, {Profile});
    // Compares the order as well as the numbers, so reordering the conversion's steps can break
    // this without changing any result.
    EXPECT_EQ(first.messages.numbers, (Numbers{0x04, 0x14, 0x06, 0x0F, 0x30, 0x27}));
    EXPECT_EQ(first.dom.GetDocProps().GetVersion(), u"1.4");
    for (const char* key : {"AA", "AF", "Legal", "Perms"}) EXPECT_FALSE(first.GetCatalog().Get(key)) << key;
    // One of the three name trees is left.
    EXPECT_EQ(first.GetCatalog().GetDictionary("Names")->GetCount(), 1u);
    // Named now follows GoTo directly; cutting the chain at the script would have lost it.
    EXPECT_EQ(first.GetCatalog().GetDictionary("OpenAction")->GetDictionary("Next")->GetNameValue("S"), "Named");

    SConverted third(0x3B, everything, {Profile}, "");
    EXPECT_EQ(third.messages.numbers, (Numbers{0x05, 0x14, 0x06, 0x0F, 0x27}));
    EXPECT_EQ(third.dom.GetDocProps().GetVersion(), u"1.7");
    // The same entries that level 0x1B removed above stay at this one.
    EXPECT_TRUE(third.GetCatalog().GetDictionary("Perms")->GetDictionary("DocMDP"));
    EXPECT_TRUE(third.GetCatalog().GetArray("AF"));
    // The trailer had no ID this time, yet both identifiers must agree.
    EXPECT_EQ(third.dom.GetDocProps().GetFirstID(), third.dom.GetDocProps().GetSecondID());
}

TEST(CatalogToPDFA, ColoursGetAMeaning)
{
    // There is no output intent in this catalog, so the conversion has to add one with a profile
    // of its own.
    SConverted converted(0x2B, "");
    EXPECT_EQ(converted.messages.numbers, (Numbers{0x12}));
    const IDictionary* intent = converted.GetCatalog().GetArray("OutputIntents")->GetDictionary(0);
    const std::string profile = Tools::ReadAll(*intent->GetStream("DestOutputProfile")->GetDecodedData());
    // Version 2 of the format: the oldest part knows no later one.
    EXPECT_EQ(profile.substr(36, 4), "acsp");
    // Byte 8 of an ICC profile holds its major version.
    EXPECT_EQ(profile[8], 2);

    // The document's own profile stays, whatever stands beside it.
    SConverted press(0x2B, "/OutputIntents[<</S/GTS_PDFX>><</S/GTS_PDFA1/Info(press)/DestOutputProfile 3 0 R>>]",
                     {Profile});
    const IArray* intents = press.GetCatalog().GetArray("OutputIntents");
    // Two intents went in. The GTS_PDFX one is gone, and the Info text below proves that the
    // survivor is the document's own rather than a new one.
    ASSERT_EQ(intents->GetCount(), 1u);
    EXPECT_EQ(intents->GetDictionary(0)->GetString("Info")->GetBytes(), "press");
}

TEST(CatalogToPDFA, TagsAreMended)
{
    // Nothing about tags or language is in this catalog: three messages follow, and a structure
    // tree is made.
    SConverted empty(0x1A, Intent, {Profile});
    EXPECT_EQ(empty.messages.numbers, (Numbers{0x0E, 0x10, 0x11}));
    EXPECT_TRUE(empty.GetCatalog().GetDictionary("StructTreeRoot"));

    // The root lacks its type; the tree comes back to where it was.
    const std::vector<std::string> tree = {Profile, "<</K[5 0 R]>>",
                                           "<</S/P/Lang(de)/K[<</S/Annot/K 5 0 R>> 1 <</Type/MCR/MCID 2>>]>>"};
    const std::string catalog = Intent + "/Lang(en)/MarkInfo<</Marked true>>/StructTreeRoot 4 0 R";
    // Object 5 has a child whose K leads back to object 5. The walk through the tree must notice
    // the loop, or it would never end.
    SConverted first(0x1A, catalog, tree);
    EXPECT_EQ(first.messages.numbers, (Numbers{0x11, 0x2E, 0x2F}));
    const IDictionary* paragraph = first.GetCatalog().GetDictionary("StructTreeRoot")->GetArray("K")->GetDictionary(0);
    const IDictionary* note = paragraph->GetArray("K")->GetDictionary(0);
    // At this level Annot is replaced by a type without meaning of its own.
    EXPECT_EQ(note->GetNameValue("S"), "NonStruct");
    // The child had no language. It gets that of the paragraph around it, not the catalog's en.
    EXPECT_EQ(note->GetString("Lang")->GetBytes(), "de");
    SConverted second(0x2A, catalog, tree);
    // One message fewer than at 0x1A for the same tree: 0x2E is missing.
    EXPECT_EQ(second.messages.numbers, (Numbers{0x11, 0x2F}));

    // Types of the document's own count as what it says that they are, however often it says so.
    const std::vector<std::string> own = {
        Profile, "<</Type/StructTreeRoot/RoleMap<</Text/Body/Body/P/Round/Round>>/K[5 0 R 6 0 R]>>",
        "<</S/Text/Lang(de)>>", "<</S/Round/Lang(de)>>"};
    // Text reaches the standard type P in two steps, by way of Body. Round is mapped to itself and
    // never arrives, so following the map needs an end of its own.
    SConverted mapped(0x2A, catalog, own);
    EXPECT_EQ(mapped.messages.numbers, Numbers{0x2E});
    SConverted untouched(0x2B, catalog, own);
    // Level 0x2B doesn't ask for tags, but those that exist are kept.
    EXPECT_TRUE(untouched.GetCatalog().Get("MarkInfo"));
}

TEST(CatalogToPDFA, SomeDocumentsCannotBe)
{
    const std::string dynamic = "/NeedsRendering true/AcroForm<</XFA[]>>";
    SConverted form(0x2B, dynamic);
    // An empty tree of pages is no placeholder.
    EXPECT_EQ(form.code, 0u);
    SConverted portfolio(0x1B, "/Collection<<>>");
    // The error throws at once, so no further message can follow it.
    EXPECT_EQ(portfolio.messages.numbers, Numbers{0x0B});
    EXPECT_EQ(portfolio.code, Error::NonConform);
    SConverted later(0x2B, "/Collection<<>>");
    // The same catalog passes at 0x2B.
    EXPECT_EQ(later.code, 0u);
}
