/*
 * Checks that a document stays usable when loading, saving or a listener fails, and that saving
 * onto its own file differs from saving a copy. The tests load small files from memory or a
 * temporary folder, provoke the failure, and then compare error codes, the events a sink has
 * collected, or what qpdf and pdfinfo say about the result. The state they watch most is the
 * modified flag: a change sets it, and only a save that counts as the document's own clears it.
 */
#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {
struct CSink final : QV::IDocEvents {
    void OnEvent(IDocEvent& event) override
    {
        // The code is noted before the throw, so the list also holds the event at which the sink
        // failed.
        codes.push_back(event.GetCode());
        if (event.GetCode() == failing_code) ThrowError(Error::Library);
    }
    std::vector<std::uint32_t> codes;
    std::uint32_t failing_code = 0;
};
} // namespace

TEST(Document, AFailedLoadLeavesTheOldContent)
{
    CSink sink;
    const ISmartPtr<CDoc> document = CDoc::Create();
    document->SetEventSink(&sink);
    IDictionary* catalog = &document->GetCollections().GetCatalog();
    EXPECT_EQ(catalog->GetNameValue("Type"), "Catalog");
    EXPECT_FALSE(document->GetProperties().IsModified());

    EXPECT_EQ(CodeOf([&] { document->LoadFromStream(Tools::MakeStream("no PDF")); }), Error::InvalidFormat);
    // The address is compared, not the content: after the failed load the very same catalog object
    // must still be in use.
    EXPECT_EQ(&document->GetCollections().GetCatalog(), catalog);
    document->Reset();
    // The catalog is fetched anew because the pointer from above belongs to the content before the
    // reset.
    document->GetCollections().GetCatalog().Set("Lang", document->GetDOMService().GetObjectStorage().MakeString("en"));
    EXPECT_TRUE(document->GetProperties().IsModified());
    EXPECT_EQ(sink.codes,
              (std::vector<std::uint32_t>{DocEvent::ContentIsReplaced, DocEvent::Reset, DocEvent::Modified}));
    document->SetEventSink(nullptr);
}

TEST(Document, AHostWhoseSinkFailsLives)
{
    // Declared before the document and therefore destroyed after it, so it can still take the
    // document's last event.
    CSink sink;
    ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    document->SetEventSink(&sink);
    sink.failing_code = DocEvent::SaveHasEnded;
    const StreamPtr output = CreateMemoryStream();
    EXPECT_EQ(CodeOf([&] { document->SaveToStream(output); }), Error::Library);
    // The error came only at the end of the save. The output must be complete by then, and loading
    // it would throw if it were not.
    Tools::LoadPDF(output);
    // The reason why a save fails counts more than what the sink says to it.
    EXPECT_EQ(CodeOf([&] { document->SaveToStream(MakeRef<Tools::CFullDisk>(9)); }), Error::OutOfSpace);
    sink.failing_code = DocEvent::Destroyed;
    // This drops the document while its sink throws. The error must not leave the destruction, or
    // the program would end here.
    document = nullptr;
    EXPECT_EQ(sink.codes.back(), DocEvent::Destroyed);
}

// What is lost must not be missed only in the saved file.
TEST(Document, AFileThatOthersHaveWrittenOverWhileItIsOpenCanNotBeSaved)
{
    const Tools::CTempFolder folder;
    const std::string path = folder.Write("open.pdf", Tools::MakePageFile());
    const std::string cut = Tools::MakePageFile().substr(0, 300);
    // The last case puts a whole file behind the cut one. The result is longer than the original
    // and ends like a proper PDF, so neither a size that is too small nor a broken end gives the
    // damage away.
    const std::pair<bool, std::string> cases[] = {{false, cut}, {true, cut}, {true, cut + Tools::MakePageFile()}};
    for (const auto& [is_update, other] : cases) {
        const ISmartPtr<CDoc> document = CDoc::Create();
        // With 0 the file is not read into memory, so the document still depends on what lies on
        // the disk.
        document->LoadFromFile(std::filesystem::path(path).u16string(), 0);
        // An update without any change is refused as a wrong use, which would hide the error
        // looked for here.
        document->GetCollections().GetCatalog().Set("Lang",
                                                    document->GetDOMService().GetObjectStorage().MakeString("en"));
        const auto size = std::filesystem::file_size(path);
        folder.Write("open.pdf", other);
        const StreamPtr output = CreateMemoryStream();
        EXPECT_EQ(
            CodeOf([&] { is_update ? document->SaveIncrementalToStream(output) : document->SaveToStream(output); }),
            Error::InvalidFormat);
        // The original goes back for the next round, which loads the same path again.
        folder.Write("open.pdf", Tools::MakePageFile());
        EXPECT_EQ(std::filesystem::file_size(path), size);
    }
}

TEST(Document, ASavedFileIsRidOfWhatOtherProgramsStumbleOver)
{
    const Tools::CTempFolder folder;
    // One of the two pages is lost, and the identifier has a third part.
    const ISmartPtr<CDoc> document =
        Tools::LoadPDF(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                                       "null", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"},
                                      "/Root 1 0 R/ID[(a)(b)33931666139366331633864326234383866366161326263343939]"));
    // The empty file is written only to get its full path; the save replaces it.
    document->SaveToFile(std::filesystem::path(folder.Write("saved.pdf", "")).u16string());
    EXPECT_TRUE(folder.Run("qpdf --check saved.pdf")) << folder.output;
}

// A copy leaves the changes waiting; onto its own file, whatever that is called, the document is saved.
TEST(Document, AnUpdateOfItsOwnFileIsASave)
{
    const Tools::CTempFolder folder;
    const std::string path = folder.Write("own.pdf", Tools::MakePageFile());
    // The target is relative and is looked up in the folder of the link, so it leads to own.pdf
    // beside it.
    std::filesystem::create_symlink("own.pdf", folder / "link.pdf");
    // Tells whether the document took the save as its own, that is, whether no changes wait any
    // more.
    const auto save = [&](CDoc& document, const char* name) {
        document.SaveIncrementalToFile(std::filesystem::path(folder / name).u16string());
        return !document.GetProperties().IsModified();
    };
    // Once the file stays on the disk and once a file of this size may be held in memory. Both
    // must recognise their own path.
    for (const std::uint32_t read_into_memory : {0, 1 << 20}) {
        const ISmartPtr<CDoc> document = CDoc::Create();
        document->LoadFromFile(std::filesystem::path(path).u16string(), read_into_memory);
        IDocProperties& properties = document->GetProperties();
        // The second round finds the revisions that the first has added, so they are counted from
        // here and not from one.
        const std::uint32_t revisions = properties.GetRevisionCount();
        properties.SetInfoText(u"Title", u"One");
        EXPECT_FALSE(save(*document, "copy.pdf"));
        EXPECT_TRUE(save(*document, "own.pdf"));
        EXPECT_EQ(CodeOf([&] { save(*document, "own.pdf"); }), Error::InvalidUse) << "nothing has changed";
        properties.SetInfoText(u"Title", u"Two");
        EXPECT_TRUE(save(*document, "link.pdf"));
        // Two saves onto the own file, one of them through the link, make two revisions. The copy
        // adds none.
        EXPECT_EQ(properties.GetRevisionCount(), revisions + 2);
        // The copy was written between the two titles and must still say One.
        EXPECT_TRUE(folder.Run("qpdf --check own.pdf && pdfinfo own.pdf | grep 'Title: *Two' && "
                               "pdfinfo copy.pdf | grep 'Title: *One'"))
            << folder.output;
    }
}

TEST(Document, WhatItSaysOfItself)
{
    const ISmartPtr<CDoc> document = CDoc::Create();
    IDocProperties& properties = document->GetProperties();
    EXPECT_EQ(properties.GetInfoText(u"Title"), std::nullopt);
    properties.SetInfoText(u"Title", u"Гора");
    EXPECT_EQ(properties.GetInfoText(u"Title"), u"Гора");
    // A new key is added at the end, so the last index finds it.
    EXPECT_EQ(properties.GetInfoKey(properties.GetInfoCount() - 1), u"Title");
    properties.SetInfoText(u"Title", std::nullopt);
    EXPECT_EQ(properties.GetInfoText(u"Title"), std::nullopt);
    // The producer can not be set by the host, unlike the other keys here.
    EXPECT_EQ(CodeOf([&] { properties.SetInfoText(u"Producer", u"me"); }), Error::InvalidUse);
    properties.SetInfoText(u"ModDate", u"D:20230102030405Z");
    EXPECT_EQ(properties.GetModDate().year, 2023);
}
