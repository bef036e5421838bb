#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

/// Three pages that inherit a font, and share a picture from the second one on; with an outline that leads to the same
/// place as their links, which the structure tree names, too. The last page shares a colour space with its thumbnail.
static std::string MakeSource(const std::string& catalog)
{
    const std::string page = "<</Type/Page/Parent 2 0 R/Contents 9 0 R";
    const std::string picture = "/Resources<</XObject<</P 8 0 R>>>>/Annots";
    const std::string link = "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest 11 0 R>>";
    return Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 6 0 R/StructTreeRoot<</K[12 0 R 13 0 R]>>" + catalog + ">>",
         "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]/MediaBox[0 0 99 99]"
         "/Resources<</Font<</F1 10 0 R>>>>>>",
         page + ">>", page + picture + "[12 0 R]>>",
         page + "/Group<</S/Transparency/CS 15 0 R>>/Thumb 14 0 R" + picture + "[13 0 R]>>",
         "<</Type/Outlines/Count 1/First 7 0 R/Last 7 0 R>>", "<</Title(A)/Parent 6 0 R/Dest 11 0 R>>",
         "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Length 20>>stream\n" + std::string(20, ' ') + "\nendstream",
         "<</Length 300>>stream\n" + std::string(300, ' ') + "\nendstream",
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", "[5 0 R/Fit]", link, link,
         "<</Width 1/Height 1/BitsPerComponent 8/ColorSpace 15 0 R/Length 1>>stream\n0\nendstream", "/DeviceGray"});
}

TEST(Linearized, OtherProgramsFindNothingWrong)
{
    const Tools::CTempFolder folder;
    for (const std::string catalog : {"", "/PageMode/UseOutlines"}) {
        for (const std::string version : {"1.4", "1.7"}) {
            CDom dom;
            dom.Load(Tools::MakeStream(MakeSource(catalog)));
            dom.GetSaveOptions().version = version;
            dom.GetSaveOptions().linearize = true;
            const StreamPtr output = CreateMemoryStream();
            dom.Save(output, true);
            EXPECT_TRUE(dom.GetDocProps().IsLinearized());
            folder.Write("file.pdf", Tools::ReadAll(*output));
            EXPECT_TRUE(folder.Run("qpdf --check file.pdf && qpdf --check-linearization file.pdf")) << folder.output;
            EXPECT_NE(folder.output.find("no linearization errors"), std::string::npos) << folder.output;

            // The tree has its inherited attributes again, and an update goes on behind the file.
            EXPECT_TRUE(dom.GetCatalog()->GetDictionary("Pages")->GetRaw("Resources"));
            dom.GetCatalog()->Set("Lang", dom.GetObjectStorage().MakeString("de"));
            dom.SaveIncremental(output);
            CDom again;
            again.Load(output);
            EXPECT_EQ(again.GetSaveOptions().revision_count, 2u);
            EXPECT_FALSE(again.GetDocProps().IsLinearized());
            EXPECT_EQ(again.GetDocProps().GetPageList().size(), 3u);
        }
    }
}

TEST(Linearized, BookmarksMayLeadToRemovedPages)
{
    const Tools::CTempFolder folder;
    for (const std::string catalog : {"", "/PageMode/UseOutlines"}) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(MakeSource(catalog));
        document->GetPages()->RemovePage(2);
        document->GetDOMService().GetSaveOptions().linearize = true;
        const StreamPtr output = CreateMemoryStream();
        document->SaveToStream(output);
        folder.Write("file.pdf", Tools::ReadAll(*output));
        EXPECT_TRUE(folder.Run("qpdf --check-linearization file.pdf")) << folder.output;
        EXPECT_NE(folder.output.find("no linearization errors"), std::string::npos) << folder.output;
    }
}

TEST(Linearized, DamagedCatalogsNamePagesInOtherRoles)
{
    for (const std::string entry : {"/AcroForm 3 0 R", "/Outlines 3 0 R", "/Outlines 1 0 R"}) {
        CDom dom, again;
        dom.Load(Tools::MakeStream(MakeSource(entry)));
        dom.GetSaveOptions().linearize = true;
        const StreamPtr output = CreateMemoryStream();
        dom.Save(output, false);
        again.Load(output);
        EXPECT_EQ(again.GetState(), DomState::Loaded) << entry;
        EXPECT_EQ(again.GetDocProps().GetPageList().size(), 3u) << entry;
    }
}

TEST(Linearized, TheFirstPageShowsBeforeTheRestHasArrived)
{
    const Tools::CTempFolder folder;
    for (const std::string password : {"", "secret"}) {
        CDom dom;
        dom.Load(Tools::MakeStream(MakeSource("/Lang(de)")));
        dom.GetSaveOptions().linearize = true;
        if (!password.empty()) {
            dom.GetSecurity().SetSecurity(SecurityKind::Password);
            auto& settings = dynamic_cast<IPasswordSecurity&>(dom.GetSecurity().GetStandardSecurity());
            settings.SetAlgorithm(CryptoAlgorithm::AES);
            settings.SetKeyLength(128);
            settings.SetUserPassword(u"secret");
        }
        const StreamPtr output = CreateMemoryStream();
        dom.Save(output, false);
        const std::string whole = Tools::ReadAll(*output);
        folder.Write("file.pdf", whole);
        EXPECT_TRUE(folder.Run("qpdf --password=secret --check-linearization file.pdf")) << folder.output;

        const ISmartPtr<CDoc> document = CDoc::Create();
        EXPECT_EQ(document->LoadLinearized(output, LinearizedPart::FileLength), whole.size());
        const std::uint64_t end = document->LoadLinearized(output, LinearizedPart::FirstPageEnd);
        EXPECT_LT(end, whole.size());
        EXPECT_EQ(CodeOf([&] {
                      document->LoadLinearized(Tools::MakeStream(whole.substr(0, end - 1)), LinearizedPart::FirstPage);
                  }),
                  Error::OutOfRange);
        document->LoadLinearized(Tools::MakeStream(whole.substr(0, end)), LinearizedPart::FirstPage);
        if (!password.empty()) {
            EXPECT_EQ(CodeOf([&] { document->GetCollections().GetCatalog(); }), Error::DocSecurity);
            auto& settings =
                dynamic_cast<IPasswordSecurity&>(document->GetProperties().GetSecurity().GetStandardSecurity());
            EXPECT_TRUE(settings.SetUserPassword(u"secret"));
        }
        const std::vector<IDictionary*> pages = document->GetDOMService().GetDocProps().GetPageList();
        ASSERT_EQ(pages.size(), 1u);
        EXPECT_EQ(pages[0]->GetStream("Contents")->GetDecodedData()->GetSize(), 300u);
        EXPECT_TRUE(pages[0]->GetDictionary("Resources")->GetDictionary("Font")->GetDictionary("F1"));
        EXPECT_EQ(document->GetCollections().GetCatalog().GetString("Lang")->GetBytes(), "de");
        EXPECT_FALSE(document->GetProperties().IsModified());
        // The rest would be lost.
        EXPECT_EQ(CodeOf([&] { document->SaveToStream(CreateMemoryStream()); }), Error::InvalidUse);
        EXPECT_EQ(CodeOf([&] { document->GetDOMService().WriteCopy(CreateMemoryStream()); }), Error::InvalidUse);
    }
}

// Programs that write such a file anew may leave the dictionary in its place.
TEST(Linearized, ADictionaryAloneMakesNoSuchFile)
{
    CDom dom, again;
    dom.Load(Tools::MakeStream(
        Tools::MakePDF({"<</Linearized 1/L 900/H[0 1]/O 4/E 700/N 1/T 800>>", "<</Type/Catalog/Pages 3 0 R>>",
                        "<</Type/Pages/Count 1/Kids[4 0 R]/MediaBox[0 0 9 9]>>", "<</Type/Page/Parent 3 0 R>>"},
                       "/Root 2 0 R")));
    dom.GetCatalog()->Set("Lang", dom.GetObjectStorage().MakeString("de"));
    const StreamPtr output = CreateMemoryStream();
    dom.SaveIncremental(output);
    again.Load(output);
    EXPECT_EQ(again.GetSaveOptions().revision_count, 2u);
    EXPECT_FALSE(again.GetSaveOptions().linearize);
}

// An outline may lead through tags to nearly everything, the first page's fonts for instance.
TEST(Linearized, WhatTheFirstPageShowsWaitsNeitherForOutlinesNorForLayers)
{
    CDom dom, part;
    dom.Load(Tools::MakeStream(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R/OCProperties 8 0 R>>",
                        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]>>",
                        "<</Type/Page/Parent 2 0 R/Resources<</Font<</F 7 0 R>>/Properties<</L 9 0 R>>>>>>",
                        "<</Type/Page/Parent 2 0 R>>", "<</First 6 0 R/Last 6 0 R/Count 1>>",
                        "<</Title(A)/Parent 5 0 R/SE<</K 7 0 R>>>>", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
                        "<</OCGs[9 0 R]/D 10 0 R>>", "<</Type/OCG/Name(L)>>", "<</OFF[9 0 R]>>"})));
    dom.GetSaveOptions().linearize = true;
    const StreamPtr output = CreateMemoryStream();
    dom.Save(output, false);
    const std::uint64_t end = CDom().LoadLinearizedPart(output, LinearizedPart::FirstPageEnd);
    part.LoadLinearizedPart(Tools::MakeStream(Tools::ReadAll(*output).substr(0, end)), LinearizedPart::FirstPage);
    IDictionary* resources = part.GetDocProps().GetPageList().at(0)->GetDictionary("Resources");
    EXPECT_TRUE(resources->GetDictionary("Font")->GetDictionary("F"));
    IDictionary* settings = part.GetCatalog()->GetDictionary("OCProperties")->GetDictionary("D");
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->GetArray("OFF")->GetDictionary(0), resources->GetDictionary("Properties")->GetDictionary("L"));
}
