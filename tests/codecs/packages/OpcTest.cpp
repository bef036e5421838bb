#include "codecs/packages/OpcRelationships.h"

#include "base/Unicode.h"
#include "platform/files/FileSystem.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::OPC;

namespace {

/// A small office document: a text, a picture and what leads from one to the other.
StreamPtr MakeDocument()
{
    Package package;
    package.SetContentType("png", "image/png", true);
    const auto text = package.CreateXmlPart("/word/document.xml");
    package.SetPartType("word/document.xml", "application/vnd.example+xml");
    text->GetXmlDocument()->GetRoot(u"w:document")->SetAttribute(u"x", u"1");
    package.CreatePart("word/media/a b.png", Tools::MakeStream("picture"), false);
    text->GetRelsPart(true)->AddRelationship(u"media/a%20b.png", u"urn:image");
    package.GetRelsPart("", true)->AddRelationship(u"/word/document.xml", u"urn:document");
    StreamPtr stream = CreateMemoryStream();
    package.Save(stream);
    return stream;
}

std::string Read(Part& part)
{
    return Tools::ReadAll(*part.ReadData());
}

} // namespace

TEST(OpcPackage, ChangesReachTheSavedFileEachTime)
{
    const Tools::CTempFolder folder;
    const std::string file = folder.Write("a.zip", Tools::ReadAll(*MakeDocument()));
    StreamPtr stream =
        OS::CFileSystem::Instance().OpenFile(FromUtf8(file), OS::OpenMode::Existing, OS::ReadAccess | OS::WriteAccess);
    Package package;
    package.Load(stream);
    EXPECT_FALSE(package.IsModified());
    EXPECT_EQ(package.GetContentType("/Word/Document.XML"), "application/vnd.example+xml");
    const auto text = package.GetXmlPart("word/document.xml");
    EXPECT_EQ(text, package.GetXmlPart("/word/document.xml"));
    const std::size_t old_size = stream->GetSize();
    for (const char16_t* value : {u"2", u"3"}) {
        text->GetXmlDocument()->GetRoot()->SetAttribute(u"x", value);
        EXPECT_TRUE(package.IsModified());
        const std::uint64_t number = package.GetLifeMark().GetChangeNumber();
        const std::string now = Read(*text);
        package.FlushParts();
        EXPECT_EQ(Read(*text), now);
        package.DeletePart("word/media/a b.png", true);
        package.CreatePart("word/media/a b.png", Tools::MakeStream("new"), true);
        EXPECT_GT(package.GetLifeMark().GetChangeNumber(), number);
        package.Save(stream);
        Package again;
        again.Load(stream);
        EXPECT_EQ(again.GetXmlPart("word/document.xml")->GetXmlDocument()->GetRoot()->GetAttributeValue(u"x"), value);
        EXPECT_EQ(Read(*again.GetPart("word/media/a b.png")), "new");
    }
    EXPECT_LT(stream->GetSize(), old_size + 20);
    EXPECT_TRUE(folder.Run("unzip -tq a.zip")) << folder.output;
}

TEST(OpcPackage, DocumentsOfPartsComeAndGo)
{
    StreamPtr stream = MakeDocument();
    Package package;
    package.Load(stream);
    const auto text = package.GetXmlPart("word/document.xml");
    // A look at the root doesn't cost the part its content.
    text->GetXmlDocument(true)->GetRoot()->SetAttribute(u"x", u"look");
    EXPECT_FALSE(package.IsModified());
    const XML::DocumentPtr loaded = MakeRef<XML::Document>();
    loaded->LoadFromMemory("<new/>", 6);
    const XML::DocumentPtr old = text->ExchangeDocument(loaded);
    EXPECT_EQ(old, nullptr);
    EXPECT_NE(Read(*text).find("<new"), std::string::npos);
    // Editors may still hold a part that somebody deletes.
    const auto relationships = text->GetRelsPart(true);
    package.DeletePart(text->GetName());
    package.Save(stream);
    loaded->GetRoot()->SetAttribute(u"x", u"late");
    relationships->AddRelationship(u"late", u"urn:late");
    package.Save(stream);
    Package again;
    again.Load(stream);
    EXPECT_FALSE(again.PartExists("word/document.xml"));
    EXPECT_FALSE(again.PartExists("word/_rels/document.xml.rels"));
}

TEST(OpcPackage, PartsInPieces)
{
    Package package;
    package.SetContentType("bin", "application/binary", true);
    for (const char* piece : {"p.bin/[0].piece", "p.bin/[1].piece", "p.bin/[2].last.piece", "p.xml/[0].piece"})
        package.GetEntry(piece, true).SetData(Tools::MakeStream(piece[2] == 'b' ? piece : "<a>x</a>"), true);
    package.GetEntry("p.binary", true);
    EXPECT_EQ(Read(*package.GetPart("p.bin")), "p.bin/[0].piecep.bin/[1].piecep.bin/[2].last.piece");
    std::string names;
    package.EnumParts([&](const std::string& name) {
        names += name + ";";
        return true;
    });
    EXPECT_EQ(names, "[Content_Types].xml;p.bin;p.binary;p.xml;");
    const auto text = package.GetXmlPart("p.xml");
    text->GetXmlDocument()->GetRoot()->SetAttribute(u"y", u"1");
    package.FlushParts();
    EXPECT_TRUE(package.FindEntry("p.xml"));
    EXPECT_FALSE(package.FindEntry("p.xml/[0].piece"));
}

TEST(OpcPackage, PiecesOfASmallPackageFillNoDisk)
{
    Package package;
    package.SetContentType("bin", "application/binary", true);
    for (const char* piece : {"p.bin/[0].piece", "p.bin/[1].piece", "p.bin/[2].piece"})
        package.GetEntry(piece, true).SetData(Tools::MakeStream("small"), true);
    StreamPtr stream;
    package.Save(stream);
    std::string file = Tools::ReadAll(*stream);
    // Each says that it holds 1 GiB.
    for (std::size_t record = 0; (record = file.find("PK\1\2", record)) != file.npos; ++record)
        if (file.compare(record + 46, 5, "p.bin") == 0) file.replace(record + 24, 4, "\0\0\0\x40", 4);
    Package hostile;
    hostile.Load(Tools::MakeStream(file));
    EXPECT_EQ(Tools::CodeOf([&] { hostile.GetPart("p.bin")->ReadData(); }), Error::InvalidFormat);
}

TEST(OpcPackage, LittleDataDontBecomeGigabytesOfNodes)
{
    Package package;
    package.SetContentType("xml", "application/xml", true);
    const std::string text = "<a>" + std::string(17 << 20, ' ') + "</a>";
    package.GetEntry("bomb.xml", true).SetData(Tools::MakeStream(text), true);
    package.GetEntry("plain.xml", true).SetData(Tools::MakeStream(text), false);
    EXPECT_EQ(Tools::CodeOf([&] { package.GetXmlPart("bomb.xml")->GetXmlDocument(); }), Error::InvalidFormat);
    EXPECT_TRUE(package.GetXmlPart("plain.xml")->GetXmlDocument()->GetRoot());
}

TEST(OpcPackage, AllPartsTogetherMayUnpackToWhatTheirFileGivesReasonTo)
{
    const std::string text = "<a>" + std::string(6 << 20, ' ') + "</a>";
    const auto count_read = [&](std::size_t ballast) {
        Package package;
        package.SetContentType("xml", "application/xml", true);
        for (char name = 'a'; name < 'f'; ++name)
            package.GetEntry(name + std::string(".xml"), true).SetData(Tools::MakeStream(text), true);
        package.GetEntry("ballast", true).SetData(Tools::MakeStream(std::string(ballast, 'x')), false);
        StreamPtr stream;
        package.Save(stream);
        Package read;
        read.Load(stream);
        int count = 0;
        for (int round = 0; round < 2; ++round)
            for (char name = 'a'; name < 'f'; ++name)
                count += Tools::CodeOf([&] { read.GetXmlPart(name + std::string(".xml"))->GetXmlDocument(); }) == 0;
        EXPECT_EQ(read.HasRefusedTexts(), count < 10);
        return count;
    };
    // In both rounds the same: nobody pays twice.
    EXPECT_EQ(count_read(0), 3 * 2);
    EXPECT_EQ(count_read(100'000), 5 * 2);
}

TEST(OpcPackage, SeparatorsOfWindowsAreRead)
{
    ZIP::Archive archive;
    archive.GetEntry("[Content_Types].xml", true).SetData(Tools::MakeStream("<Types/>"), true);
    archive.GetEntry("word\\a\\b", true).SetData(Tools::MakeStream("text"), true);
    StreamPtr stream;
    archive.Save(stream);
    Package package;
    package.Load(stream);
    EXPECT_EQ(Read(*package.GetPart("/word/a/b")), "text");
}

TEST(OpcPackage, NamesOfParts)
{
    Package package;
    for (const char* name : {"a//b", "a/", "a.", "./x", "", "//a"})
        EXPECT_EQ(Tools::CodeOf([&] { package.CreateXmlPart(name); }), Error::InvalidParam) << name;
    EXPECT_EQ(package.CreateXmlPart("/a")->GetName(), "a");
    EXPECT_EQ(Tools::CodeOf([&] { package.CreatePart("A", Tools::MakeStream("x"), true); }), Error::InvalidParam);
    EXPECT_EQ(package.MakeUniquePartName("Pages/#.fpage"), "Pages/X000.fpage");
    EXPECT_EQ(package.MakeUniquePartName("Pages/#.fpage"), "Pages/X001.fpage");
    EXPECT_EQ(package.MakeUniquePartName("Pages"), std::nullopt);
    const auto orphan = package.GetPart("a");
    package.DeletePart("a");
    EXPECT_EQ(package.GetPart("a"), nullptr);
    EXPECT_EQ(Tools::CodeOf([&] { static_cast<XmlPart&>(*orphan).WriteBack(); }), Error::InvalidUse);
    package.CreatePart("b", Tools::MakeStream("old"), true);
    const ISmartPtr<Part> handles[] = {package.GetPart("b"), package.GetPart("b")};
    handles[0]->Remove(true);
    package.CreatePart("b", Tools::MakeStream("new"), true);
    for (const auto& handle : handles) handle->Remove(true);
    EXPECT_EQ(Read(*package.GetPart("b")), "new");
}

TEST(OpcPackage, NothingLeadsIntoOneThatIsGone)
{
    ISmartPtr<Part> part;
    ISmartPtr<RelsPart> relationships;
    {
        Package gone;
        part = gone.CreatePart("b", Tools::MakeStream("x"), true);
        relationships = part->GetRelsPart(true);
        relationships->AddRelationship(u"c", u"urn:c");
    }
    EXPECT_EQ(Tools::CodeOf([&] { part->ReadData(); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { relationships->GetPartById(u"RL1"); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { relationships->RemoveByPart("c"); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { relationships->AddRelationship(u"d", u"urn:d"); }), Error::InvalidUse);
}

TEST(OpcRelationships, SeveralEditorsSeeOneList)
{
    Package package;
    const auto first = package.GetRelsPart("", true), second = package.GetRelsPart("", false);
    EXPECT_EQ(first->AddRelationship(u"/a", u"urn:type"), u"RL1");
    second->SetRelationship(u"urn:type", u"/b");
    EXPECT_EQ(first->AddRelationship(u"/a", u"urn:type"), u"RL2");
    EXPECT_EQ(second->AddRelationship(u"/b", u"urn:type"), u"RL1");
    first->GetXmlDocument()->GetRoot()->GetFirstChild()->SetAttribute(u"Target", u"/c");
    EXPECT_EQ(second->AddRelationship(u"/c", u"urn:type"), u"RL1");
    EXPECT_EQ(first->GetCount(), 2u);
    first->ResetDocument();
    EXPECT_EQ(second->GetTargetById(u"RL1"), u"");
}

TEST(OpcRelationships, LeadToParts)
{
    Package package;
    package.Load(MakeDocument());
    const auto text = package.GetPart("word/document.xml");
    const auto relationships = text->GetRelsPart(false);
    ASSERT_TRUE(relationships);
    EXPECT_EQ(relationships->GetName(), "word/_rels/document.xml.rels");
    EXPECT_EQ(relationships->GetTargetById(u"rl1"), u"media/a%20b.png");
    EXPECT_EQ(relationships->GetPartByType(u"urn:image"), "word/media/a b.png");
    EXPECT_EQ(relationships->GetTargetByType(u"urn:Image"), u"");
    EXPECT_EQ(package.GetRelsPart("", false)->GetPartById(u"RL1"), "word/document.xml");
    EXPECT_EQ(relationships->AddRelationship(u"MEDIA/a%20b.png", u"urn:image"), u"RL1");
    EXPECT_EQ(relationships->AddRelationship(u"media/a%20b.png", u"urn:other"), u"RL2");
    relationships->SetRelationship(u"urn:link", u"http://host/");
    relationships->GetXmlDocument()->GetRoot()->GetLastChild()->SetAttribute(u"TargetMode", u"External");
    EXPECT_EQ(relationships->GetPartByType(u"urn:link"), "");
    relationships->AddRelationship(u"../word/media/A b.png", u"urn:third");
    relationships->RemoveByPart("/word/media/a b.png");
    EXPECT_EQ(relationships->GetCount(), 1u);
    for (int index = 0; index < 20000; ++index)
        relationships->SetRelationship(u"urn:many" + std::u16string(1, char16_t(0x4000 + index)), u"x");
    relationships->Commit(true);
    EXPECT_EQ(relationships->GetCount(), 20001u);
    EXPECT_EQ(package.GetPart(relationships->GetName())->GetRelsPart(true), nullptr);
}
