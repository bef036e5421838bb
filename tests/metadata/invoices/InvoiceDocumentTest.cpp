/*
 * Checks that an ordinary PDF can be made into an invoice document, and that files are told apart
 * rightly when they are opened. Some tests embed an invoice and write the metadata packet
 * themselves, others go through the document object that the factory makes. Results are saved to
 * memory, written to a temporary folder and judged there by command line tools, and in Verify also
 * by the library's own reader. Steps within a test build on each other: an embedded invoice or a
 * raised profile level is still there for the next step. The last test needs a corpus of real
 * files and is skipped without it.
 */
#include "metadata/invoices/InvoiceDocument.h"

#include "base/Unicode.h"
#include "metadata/invoices/InvoiceAttachment.h"
#include "metadata/invoices/InvoiceStream.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/navigation/files/EmbeddedFiles.h"
#include "platform/App.h"
#include "platform/documents/DocumentProvider.h"

using namespace QV;
using namespace QV::ZUGFeRD;

namespace {

ISmartPtr<IInvoiceDocument> CreateDocument()
{
    return CApp::Instance().GetFactory().CreateInvoiceDocument();
}

/// Other programs find the invoice and what the metadata say of it, and have nothing against the file.
void Verify(const std::string& file, const std::string& profile)
{
    const Tools::CTempFolder folder;
    folder.Write("invoice.pdf", file);
    // The commands are joined by &&, so the first tool that fails ends the run. As xmllint is
    // given a fixed file name, this also proves that pdfdetach found the attachment under exactly
    // that name.
    ASSERT_TRUE(folder.Run("pdfdetach -saveall invoice.pdf && xmllint --noout ZUGFeRD-invoice.xml && "
                           "qpdf --check invoice.pdf && pdfinfo -meta invoice.pdf"))
        << folder.output;
    // Exit codes don't tell what the metadata say, so the printed text is searched too. PDF/A
    // wants properties outside its predefined schemas to be described in the file, hence the look
    // for the zf prefix.
    for (const std::string& part : {std::string("No syntax or stream encoding errors"), "ConformanceLevel>" + profile,
                                    std::string(">INVOICE<"), std::string("<pdfaSchema:prefix>zf<")})
        EXPECT_NE(folder.output.find(part), std::string::npos) << part << folder.output;
    const auto document = CreateDocument();
    EXPECT_EQ(document->OpenStream(Tools::MakeStream(file), false), OpenStatus::Valid);
    EXPECT_TRUE(document->GetInvoice());
}

std::string Save(IInvoiceDocument& document)
{
    const StreamPtr file = CreateMemoryStream();
    document.SaveToStream(file);
    return Tools::ReadAll(*file);
}

} // namespace

TEST(InvoiceDocument, OthersFindTheInvoice)
{
    CInvoiceStream invoice;
    invoice.New();
    const auto document = Tools::LoadPDF(Tools::MakePageFile());
    PDF::CDocProps& properties = document->GetDOMService().GetDocProps();
    properties.GetSaveOptions().pdfa_level = 0x3B;
    for (const auto& [level, name] : {std::pair(1u, "BASIC"), {2u, "COMFORT"}}) {
        // The second one takes the place of the first.
        invoice.GetProfile(false)->SetLevel(level);
        EmbedInvoice(properties, invoice);
        WritePacket(properties, level);
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        Verify(Tools::ReadAll(*file), name);
    }
    // The metadata are held against the invoice, and against the rules.
    const auto open = [&] {
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        return CreateDocument()->OpenStream(file, false);
    };
    // The embedded invoice still has level 2 from the last round of the loop, so a packet for
    // level 3 contradicts it.
    WritePacket(properties, 3);
    EXPECT_EQ(open(), OpenStatus::OtherProfile);
    // The packet is made to agree again first, so that the changed pdfa_level is the one thing
    // left to object to.
    WritePacket(properties, 2);
    properties.GetSaveOptions().pdfa_level = 0x2B;
    EXPECT_EQ(open(), OpenStatus::NotDescribed);
}

TEST(InvoiceDocument, PortfoliosHoldInvoices)
{
    CInvoiceStream invoice;
    invoice.New();
    const auto document = Tools::LoadPDF(Tools::MakePageFile());
    PDF::CDocProps& properties = document->GetDOMService().GetDocProps();
    // A Collection entry in the catalog is what makes a PDF a portfolio.
    PDF::EnsureDictionary(properties.GetCatalog(), "Collection", true);
    // The second one takes the place of the first.
    for (int count = 0; count < 2; ++count) EmbedInvoice(properties, invoice);
    EXPECT_TRUE(FindAttachedInvoice(properties));
    EXPECT_EQ(properties.GetEmbeddedFiles()->GetCount(), 1u);
}

TEST(InvoiceDocument, Creates)
{
    // PDF/A ends with version 1.7.
    const std::string pdf = Tools::MakePageFile().replace(5, 3, "2.0");
    const auto document = CreateDocument();
    // A new document has no pages or invoice yet, and asking for a viewable one is refused until
    // something is loaded.
    EXPECT_EQ(Tools::CodeOf([&] { document->CreateViewable(); }), Error::InvalidUse);
    document->CreateFromStream(Tools::MakeStream(pdf));
    document->SetTitle(u"Invoice");
    Verify(Save(*document), "BASIC");
    EXPECT_TRUE(Save(*document).starts_with("%PDF-1.7"));

    const auto shared = Tools::LoadPDF(pdf);
    // The refused attachment must leave no trace in the caller's document: its pdfa_level is still
    // 0 afterwards.
    EXPECT_EQ(Tools::CodeOf([&] { document->Attach(shared, Tools::MakeStream("<a/>")); }), Error::InvalidFormat);
    EXPECT_EQ(shared->GetProperties().GetSaveOptions().pdfa_level, 0u);
    document->Attach(shared, nullptr);
    // The same document can't be attached a second time.
    EXPECT_EQ(Tools::CodeOf([&] { document->Attach(shared, nullptr); }), Error::InvalidParam);
    // The level is raised after Attach, so Save has to take the profile from the invoice as it is
    // then, and not as it was when attached.
    document->GetInvoice()->GetProfile(false)->SetLevel(3);
    const std::string saved = Save(*document);
    Verify(saved, "EXTENDED");

    // A scan of 300 dots per inch has the size of its paper.
    const std::string pixels(300 * 600 * 3, 'x');
    const auto scan = CApp::Instance().GetFactory().CreateStreamBitmap(300, 600, Graphics::PixelRGB24, pixels.data());
    scan->SetResolution(300);
    // Reset drops the attached document and its invoice, so the scan is back at BASIC although the
    // level was just EXTENDED.
    document->Reset();
    document->AddImagePage(scan);
    const std::string scanned = Save(*document);
    Verify(scanned, "BASIC");
    shared->LoadFromStream(Tools::MakeStream(scanned));
    // PDF measures in points, 72 to the inch: 300 pixels at 300 per inch are 1 inch or 72 points,
    // and 600 pixels are 2 inches or 144 points.
    const qv_rect box = shared->GetPages()->GetPage(0)->GetMediaBox();
    EXPECT_NEAR(box.width, 72, 0.01);
    EXPECT_NEAR(box.height, 144, 0.01);
}

// Screen readers trust a document that calls itself tagged.
TEST(InvoiceDocument, ClaimTagsOnlyWhereThereAreSome)
{
    // StructParents 0 is the key under which the ParentTree below lists the element for this
    // page's marked content.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R/StructParents 0>>";
    const auto make = [&](const std::string& structure) {
        return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/MarkInfo<</Marked true>>/StructTreeRoot 5 0 R>>",
                               "<</Type/Pages/Count 1/Kids[3 0 R]>>", page,
                               Tools::MakeStreamObject("", "/P<</MCID 0>>BDC 0 0 9 9 re f EMC"),
                               "<</Type/StructTreeRoot/ParentTree<</Nums[0[6 0 R]]>>" + structure + ">>",
                               "<</Type/StructElem/S/P/P 5 0 R/Pg 3 0 R/K 0>>"});
    };
    // The second file says Marked true and has a structure tree root, but the root has no K entry
    // and so no children. That claim alone must not earn conformance A; the third file differs
    // just by having the child.
    for (const auto& [file, conformance] :
         {std::pair(Tools::MakePageFile(), "B"), {make(""), "B"}, {make("/K[6 0 R]"), "A"}}) {
        const auto document = CreateDocument();
        document->CreateFromStream(Tools::MakeStream(file));
        const Tools::CTempFolder folder;
        folder.Write("invoice.pdf", Save(*document));
        ASSERT_TRUE(folder.Run("pdfinfo -meta invoice.pdf")) << folder.output;
        EXPECT_NE(folder.output.find(std::string("<pdfaid:conformance>") + conformance), std::string::npos)
            << folder.output;
        // The pipe's result is that of grep, so Run fails unless the Tagged line agrees with the
        // conformance.
        EXPECT_TRUE(folder.Run(std::string("pdfinfo invoice.pdf | grep -E 'Tagged: +") +
                               (conformance[0] == 'A' ? "yes" : "no") + "'"))
            << folder.output;
    }
}

TEST(InvoiceDocument, OpensRealFiles)
{
    if (!std::filesystem::exists(SHARED_CORPUS "/zugferd")) GTEST_SKIP();
    // File names without extension, for those that are not to open as Valid. A file missing from
    // this list is expected to be Valid.
    const std::map<std::string, OpenStatus> others = {
        {"MustangGnuaccountingBeispielRE-20140519_499", OpenStatus::NotDescribed},
        {"MustangGnuaccountingBeispielRE-20140522_501", OpenStatus::NotDescribed},
        {"MustangGnuaccountingBeispielRE-20140703_502", OpenStatus::NotDescribed},
        {"MustangGnuaccountingBeispielRE-20170509_505", OpenStatus::NotDescribed},
        {"acme_invoice-42_ZUGFeRD", OpenStatus::NotDescribed},
        {"fail1", OpenStatus::NotReadable},
        {"fail3", OpenStatus::NotDescribed},
    };
    std::size_t count = 0;
    for (const char* folder : {"invoices", "damaged"})
        for (const auto& entry : std::filesystem::directory_iterator(std::string(SHARED_CORPUS "/zugferd/") + folder)) {
            const auto document = CreateDocument();
            const OpenStatus status = document->OpenFile(FromUtf8(entry.path().string()), false);
            const auto other = others.find(entry.path().stem().string());
            EXPECT_EQ(status, other == others.end() ? OpenStatus::Valid : other->second) << entry.path();
            // An invoice is handed out for a Valid file and for no other status.
            EXPECT_EQ(document->GetInvoice() != nullptr, status == OpenStatus::Valid);
            ++count;
        }
    // Without a fixed count, an empty or incomplete folder would pass unnoticed.
    EXPECT_EQ(count, 24u);
}
