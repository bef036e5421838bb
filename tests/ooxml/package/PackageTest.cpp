#include "ooxml/OfficeFile.h"
#include "platform/documents/Combiner.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;
using Tools::COfficeFile;

namespace {

/// Stops at a page.
class CPatience final : public ICombineProgress {
public:
    explicit CPatience(std::uint32_t pages) : pages_(pages) {}
    bool OnPage(std::uint32_t done, std::uint32_t) override { return done < pages_; }

private:
    std::uint32_t pages_;
};

} // namespace

TEST(OfficePackage, OpensOnceAndLaysOutAsOftenAsAsked)
{
    const auto package = EntryPoint()->GetFactory().CreateOOXMLPackage();
    EXPECT_EQ(Tools::CodeOf([&] { package->Open(nullptr); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { package->Open(Tools::MakeStream("no package")); }), Error::InvalidFormat);
    EXPECT_EQ(Tools::CodeOf([&] { package->CreateDocument(nullptr); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { package->Decrypt(u"a"); }), Error::InvalidUse);

    const COfficeFile file = Tools::MakeWordFile(Tools::MakeParagraph("One") + "<w:p><w:pPr><w:sectPr/></w:pPr></w:p>" +
                                                 Tools::MakeParagraph("Two"));
    package->Open(file.Save());
    EXPECT_EQ(package->GetPackageType(), PackageType::WordProcessing);
    EXPECT_TRUE(QueryInterface<IWordProcessing>(package->GetPackageInfo()));
    EXPECT_EQ(Tools::CodeOf([&] { package->Open(file.Save()); }), Error::InvalidUse);

    const auto document = package->CreateDocument(nullptr);
    CPatience patience(1);
    const auto beginning = package->CreateDocument(&patience);
    EXPECT_EQ(document->GetPageCount(), 2u);
    EXPECT_EQ(document->GetText(0, 9), u"One\r\nTwo");
    EXPECT_EQ(beginning->GetText(0, 9), u"One");
    document->Reset();
    EXPECT_EQ(document->GetPageCount(), 0u);
}

TEST(OfficePackage, WhatIsNoDocumentStillOpens)
{
    const auto macros = COfficeFile("word/document.xml", "wordprocessingml.template", "<a/>").Open();
    EXPECT_EQ(macros->GetPackageType(), PackageType::Generic);
    EXPECT_EQ(macros->CreateDocument(nullptr), nullptr);
    for (const char* type : {"spreadsheetml.sheet", "presentationml.presentation", "wordprocessingml.document"}) {
        COfficeFile empty("main.xml", type, "");
        empty.RemovePart("main.xml");
        EXPECT_EQ(Tools::CodeOf([&] { empty.Open()->CreateDocument(nullptr); }), Error::InvalidFormat) << type;
    }
    // A failure while the main part is read leaves nothing behind.
    const auto package = EntryPoint()->GetFactory().CreateOOXMLPackage();
    const COfficeFile broken("xl/workbook.xml", "spreadsheetml.sheet", "<workbook");
    EXPECT_EQ(Tools::CodeOf([&] { package->Open(broken.Save()); }), Error::InvalidFormat);
    EXPECT_EQ(package->GetPackageType(), PackageType::None);
    package->Open(Tools::MakeWordFile("").Save());
    EXPECT_EQ(package->CreateDocument(nullptr)->GetPageCount(), 1u);
}
