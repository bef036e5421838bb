#include "metadata/invoices/InvoiceDocument.h"

#include "TestTools.h"
#include "base/Unicode.h"
#include "platform/App.h"

using namespace QV;
using namespace QV::ZUGFeRD;

namespace {

const std::string Corpus = SHARED_CORPUS "/zugferd/";

ISmartPtr<IInvoiceDocument> CreateDocument()
{
    return CApp::Instance().GetFactory().CreateInvoiceDocument();
}

} // namespace

TEST(InvoiceDocument, OpensRealFiles)
{
    if (!std::filesystem::exists(Corpus)) GTEST_SKIP();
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
        for (const auto& entry : std::filesystem::directory_iterator(Corpus + folder)) {
            const auto document = CreateDocument();
            const OpenStatus status = document->OpenFile(FromUtf8(entry.path().string()), false);
            const auto other = others.find(entry.path().stem().string());
            EXPECT_EQ(status, other == others.end() ? OpenStatus::Valid : other->second) << entry.path();
            EXPECT_EQ(document->GetInvoice() != nullptr, status == OpenStatus::Valid);
            ++count;
        }
    EXPECT_EQ(count, 24u);
}
