// Comments as XML, which other programs write and read.
#include "pdf/forms/data/FormData.h"

#include "base/Unicode.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/ValueConversions.h"

#include "pdf/FileData.h"
#include "pdf/PDFFiles.h"

#include <filesystem>

using namespace QV;
using namespace QV::PDF;

namespace {

constexpr std::uint32_t WithAll = FormDataFlag::IncludeAnnotations | FormDataFlag::IncludeStampAppearance |
                                  FormDataFlag::IncludeSoundData | FormDataFlag::ExclFKey;

// Tests pair a source that exports with a copy that imports, so what turns up in an empty copy
// must have come through the data.
struct SFile {
    explicit SFile(const std::string& file) : document(Tools::LoadPDF(file)) {}

    CDocProps& GetProperties() { return document->GetDOMService().GetDocProps(); }
    std::string Export(FormDataFormat format = FormDataFormat::XFDF, std::u16string_view author = {})
    {
        const StreamPtr file = CreateMemoryStream();
        SFormDataOptions options{format, WithAll};
        if (!author.empty()) options.flags |= FormDataFlag::ExclNonUserAnnots;
        options.author = author;
        GetProperties().GetFormData()->Export(file, options);
        return Tools::ReadAll(*file);
    }
    void Import(const std::string& data, std::uint32_t flags = 0)
    {
        GetProperties().GetFormData()->Import(Tools::MakeStream(data), flags);
    }
    /// The same pages without anything on them.
    void Clear()
    {
        // The copy is loaded from the same sample as the source, so without this a comment that
        // Import failed to bring would still be found.
        for (IDictionary* page : GetProperties().GetPageList()) page->Remove("Annots");
        GetProperties().GetCatalog().Remove("AcroForm");
    }
    std::string Save()
    {
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        return Tools::ReadAll(*file);
    }
    // Looks at the first page only, with index counting from 0 in its Annots array. The dictionary
    // is the one inside the document, so tests can change it through the reference and compare
    // addresses to see where a link leads.
    IDictionary& GetAnnot(std::uint32_t index)
    {
        return *GetProperties().GetPageList()[0]->GetArray("Annots")->GetDictionary(index);
    }

    ISmartPtr<CDoc> document;
};

// Builds a PDF with one page. Objects 1 to 3 are the catalog, the page tree and the page, so the
// first annotation is object 4, the second is 5 and so on. Tests rely on these numbers in links
// such as /IRT 4 0 R. Type and Rect are added here and must not be in the entries passed in.
std::string MakeFile(const std::vector<std::string>& annotations = {})
{
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>", ""};
    std::string list;
    for (const std::string& annotation : annotations) {
        objects.push_back("<</Type/Annot/Rect[10 10 90 90]" + annotation + ">>");
        list += std::to_string(objects.size()) + " 0 R ";
    }
    objects[2] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[" + list + "]>>";
    return Tools::MakePDF(objects);
}

std::string ReadSample(const char* name)
{
    std::ifstream file(std::string(SHARED_CORPUS "/pdf/") + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Without the part of the document that identifies it.
std::string GetAnnots(const std::string& xfdf)
{
    // Without such an element find gives npos, and substr throws for a start beyond the end. The
    // smaller value makes the result an empty string then.
    return xfdf.substr(std::min(xfdf.find("<annots"), xfdf.size()));
}

/// Whoever draws a comment that has no look yet fits its place to it.
std::string WithoutPlaces(std::string xfdf)
{
    // The 7 is the length of the searched text with its opening quote, so the second find hits the
    // closing one. For the place 1,2,3,4 that is 14 characters on, and 15 are erased. The search
    // resumes at the same position, because the rest has moved up to it.
    for (std::size_t place = 0; (place = xfdf.find(" rect=\"", place)) != xfdf.npos;)
        xfdf.erase(place, xfdf.find('"', place + 7) + 1 - place);
    return xfdf;
}

} // namespace

TEST(Xfdf, CommentsOfSamplesComeBack)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    for (const char* name :
         {"rotated_ink.pdf", "tagged_stamp.pdf", "multimedia_annotations.pdf", "attachment.pdf", "freetexts.pdf",
          "rotated_freetexts.pdf", "annotation-line-without-appearance.pdf",
          "annotation-square-circle-without-appearance.pdf", "annotation-squiggly-without-appearance.pdf"}) {
        const std::string sample = ReadSample(name);
        SCOPED_TRACE(name);
        SFile source(sample);
        const std::string first = source.Export();
        EXPECT_FALSE(source.GetProperties().IsModified());
        SFile copy(sample);
        copy.Clear();
        copy.Import(first);
        // Both sides are exports, so this compares the data before and after one trip through a
        // document. The head is cut off and places are ignored, since a comment drawn on import
        // may get another Rect.
        EXPECT_EQ(WithoutPlaces(GetAnnots(copy.Export())), WithoutPlaces(GetAnnots(first)));
    }
}

TEST(Xfdf, SaysWhatOthersRead)
{
    // Each pair has the entries of an annotation and the element they must become; an empty
    // element means that the subtype is not written, as for Redact. RD[1 2 3 4] turns into the
    // fringe 1,4,3,2, with the second and fourth number swapped. The bits of F become words: 28 is
    // 4 + 8 + 16, which gives print, nozoom and norotate. A line, polygon or ink without a border
    // entry still gets width 1. The carriage return in Contents is written as a line feed.
    const std::pair<std::string, std::string> cases[] = {
        {"/Subtype/Square/C[1 0 0]/CA .25/BS<</W 2.75/S/D/D[4 3 2 3]>>/RD[1 2 3 4]/F 4/CreationDate(D:20240131)",
         R"(<square page="0" name="n" flags="print" color="#FF0000" opacity=".25" rect="10,10,90,90" creationdate="D:20240131" fringe="1,4,3,2" width="2.75" style="dash" dashes="4,3,2,3"/>)"},
        {"/Subtype/Circle/BS<</W 0>>/IC[0 1 0]/BE<</S/C/I 2>>/F 0",
         R"(<circle page="0" name="n" flags="" rect="10,10,90,90" interior-color="#00FF00" fringe="0,0,0,0" width="0" style="cloudy" intensity="2"/>)"},
        {"/Subtype/Line/L[1 2 3 4.5]/LE[/None/OpenArrow]/Cap true/LLO 3/CO[0 5]/F 4",
         R"(<line page="0" name="n" flags="print" rect="10,10,90,90" start="1,2" end="3,4.5" head="None" tail="OpenArrow" leader-offset="3" caption="yes" caption-style="Inline" caption-offset-v="5" width="1"/>)"},
        {"/Subtype/Polygon/Vertices[1 2 3 4 .5 -.25]/F 4",
         R"(<polygon page="0" name="n" flags="print" rect="10,10,90,90" width="1"><vertices>1,2;3,4;.5,-.25</vertices></polygon>)"},
        {"/Subtype/Ink/InkList[[1 2 3 4][5 6 7 8]]/F 4",
         R"(<ink page="0" name="n" flags="print" rect="10,10,90,90" width="1"><inklist><gesture>1,2;3,4</gesture><gesture>5,6;7,8</gesture></inklist></ink>)"},
        {"/Subtype/Text/T(\xFC)/Contents(a <\rb)/Name/Help/Open true/F 28"
         "/RC(<body xmlns=\"http://www.w3.org/1999/xhtml\"><p><b>A</b> <i>B</i></p></body>)",
         "<text page=\"0\" name=\"n\" flags=\"print,nozoom,norotate\" title=\"&#x00FC;\" rect=\"10,10,90,90\" "
         "icon=\"Help\"><contents>a &lt;&#x000A;b"
         "</contents><contents-richtext><body xmlns=\"http://www.w3.org/1999/xhtml\"><p><b>A</b> <i>B</i></p></body>"
         "</contents-richtext></text>"},
        {"/Subtype/Redact/F 4", ""},
    };
    for (const auto& [annotation, element] : cases) {
        SFile file(MakeFile({annotation + "/NM(n)"}));
        const std::string data = file.Export();
        const std::string annots = element.empty() ? "<annots/>" : "<annots>" + element + "</annots>";
        EXPECT_EQ(GetAnnots(data), annots + "</xfdf>");
        SFile copy(MakeFile());
        copy.Import(data);
        EXPECT_EQ(WithoutPlaces(copy.Export()), WithoutPlaces(data));
    }
}

TEST(Xfdf, ThreadsStayTogether)
{
    // Objects 4 to 7 are a question, an answer to it, a state set on the answer, and a strikeout
    // grouped with the question. The question has no NM, so the export needs a name for the others
    // to refer to and must still leave the source unmodified.
    SFile source(MakeFile({"/Subtype/Text/Contents(question)", "/Subtype/Text/IRT 4 0 R/Contents(answer)/NM(b)",
                           "/Subtype/Text/IRT 5 0 R/State(Accepted)/StateModel(Review)/NM(c)",
                           "/Subtype/StrikeOut/IRT 4 0 R/RT/Group/QuadPoints[10 90 90 90 10 10 90 10]/NM(d)"}));
    const std::string data = source.Export();
    EXPECT_FALSE(source.GetProperties().IsModified());
    for (const std::uint32_t flags : {0u, FormDataImportFlag::NewAnnotNames}) {
        SFile copy(MakeFile());
        copy.Import(data, flags);
        // Addresses are compared, so a link has to lead to the very annotation in the page's list;
        // an equal copy of it would fail.
        EXPECT_EQ(copy.GetAnnot(1).GetDictionary("IRT"), &copy.GetAnnot(0));
        EXPECT_EQ(copy.GetAnnot(2).GetDictionary("IRT"), &copy.GetAnnot(1));
        EXPECT_EQ(copy.GetAnnot(2).GetString("State")->GetText(), u"Accepted");
        EXPECT_EQ(copy.GetAnnot(3).GetNameValue("RT"), "Group");
        // Both sides are truth values: b survives a plain import and must be replaced with
        // NewAnnotNames. The links above have to hold even then.
        EXPECT_EQ(copy.GetAnnot(1).GetString("NM")->GetText() == u"b", flags == 0);
    }
}

TEST(Xfdf, AnswersFindTheirCommentInTheOtherFile)
{
    const std::string question = "/Subtype/Text/T(A)/NM(a1)";
    SFile source(MakeFile({question, "/Subtype/Text/T(A)", "/Subtype/Text/T(B)/NM(b1)/IRT 4 0 R",
                           "/Subtype/Text/T(B)/NM(b2)/IRT 5 0 R"}));
    // Objects 4 and 5 are comments of A and stay out of the data, as only those of B are asked
    // for. b1 can still point to its question by the name a1, but the comment that b2 answers has
    // no name, so b2 is dropped.
    const std::string data = source.Export(FormDataFormat::XFDF, u"B");
    EXPECT_EQ(data.find("b2"), data.npos) << "nobody could say what it answers";
    SFile copy(MakeFile({question}));
    copy.Import(data);
    ASSERT_EQ(copy.GetProperties().GetPageList()[0]->GetArray("Annots")->GetCount(), 2u);
    EXPECT_EQ(copy.GetAnnot(1).GetDictionary("IRT"), &copy.GetAnnot(0));
}

TEST(Xfdf, PicturesOfManyStampsEnd)
{
    SFile source(MakeFile({"/Subtype/Stamp/NM(a)", "/Subtype/Stamp/NM(b)", "/Subtype/Stamp/NM(c)"}));
    CObjectStorage& storage = source.document->GetDOMService().GetObjectStorage();
    IDictionary* appearances = storage.MakeDictionary();
    // 12 << 20 makes a picture of 12,582,912 bytes. Two of them come to 24 MiB and are written;
    // the third would make it 36, so that stamp is kept without its picture.
    appearances->Set("N", storage.MakeReference(storage.MakeStream(Tools::MakeStream(std::string(12 << 20, ' ')))));
    for (std::uint32_t index = 0; index < 3; ++index) source.GetAnnot(index).Set("AP", appearances->Clone(storage));
    IArray& list = *source.GetProperties().GetPageList()[0]->GetArray("Annots");
    // Now the list has four entries for three stamps, and the first stamp must not be written
    // again for the last entry.
    list.Add(storage.MakeReference(&source.GetAnnot(0)));
    const std::string data = source.Export();
    const auto count = [&](std::string_view word) {
        std::size_t found = 0;
        for (std::size_t at = 0; (at = data.find(word, at)) != data.npos; ++at) ++found;
        return found;
    };
    EXPECT_EQ(count("<stamp"), 3u) << "the page names one twice";
    EXPECT_EQ(count("<appearance"), 2u);
}

TEST(Xfdf, FilesOfOthersAreRead)
{
    // Old spellings, a comment with formatted text alone, answers to nothing and to each other, a page that isn't
    // there.
    SFile file(MakeFile());
    // Six of these come in, and the indexes below follow their order: the line, the text with two
    // paragraphs, the polyline, the stamp and both attachments. Left out are x and y, which answer
    // each other, the link, the answer to a name that nobody has, the text on page 7 and the
    // unknown element.
    file.Import(R"(<?xml version="1.0"?><xfdf xmlns="http://ns.adobe.com/xfdf/"><annots>
<line page="0" rect="10,10,90,90" start="1,2" end="3,4" leader_offset="7" width="0"/>
<text page="0" rect="10,10,30,30"><contents-richtext><body xmlns="http://www.w3.org/1999/xhtml">
    <p>one</p>
    <p>two</p>
  </body>
</contents-richtext></text>
<text page="0" rect="1,1,2,2" name="x" inreplyto="y"/><text page="0" rect="1,1,2,2" name="y" inreplyto="x"/>
<link page="0" rect="10,10,90,90"/><text page="0" rect="1,1,2,2" inreplyto="none"/><text page="7" rect="1,1,2,2"/><other page="0"/>
<polyline page="0" rect="1,1,50,50" intent="PolyLineDimension"><vertices>1 2 3 4</vertices></polyline>
<stamp page="0" rect="10,10,40,20" icon="Approved"/>
<fileattachment page="0" rect="9,9,29,29" file="c.txt"><data encoding="hex" filter="FlateDecode">41424344</data></fileattachment>
<fileattachment page="0" rect="9,9,29,29" file="d.txt"><data encoding="hex">41424344</data></fileattachment>
</annots></xfdf>)");
    ASSERT_EQ(file.GetProperties().GetPageList()[0]->GetArray("Annots")->GetCount(), 6u);
    // 41424344 is hex for ABCD. The first attachment announces FlateDecode although its bytes are
    // plain, and its content has to be kept like that of the second.
    for (const std::uint32_t index : {4, 5})
        EXPECT_EQ(Tools::ReadData(*GetFileRef(file.GetAnnot(index).GetDictionary("FS"))), "ABCD")
            << "packed or not, it stays";
    EXPECT_EQ(file.GetAnnot(0).GetNumber("LLO", 0), 7);
    EXPECT_EQ(file.GetAnnot(0).GetDictionary("BS")->GetNumber("W", 1), 0);
    // The two paragraphs become one plain text with a carriage return between them; the line
    // breaks and indents around the tags don't count.
    EXPECT_EQ(file.GetAnnot(1).GetString("Contents")->GetText(), u"one\rtwo");
    EXPECT_EQ(file.GetAnnot(1).GetNumber("F", 0), 28);
    EXPECT_EQ(file.GetAnnot(2).GetArray("Vertices")->GetCount(), 4u);
    EXPECT_EQ(file.GetAnnot(2).GetNameValue("IT"), "PolyLineDimension");
    // Else others draw clouds and dashes as plain lines.
    for (std::uint32_t index = 0; index < 4; ++index) EXPECT_TRUE(file.GetAnnot(index).GetDictionary("AP")) << index;
    EXPECT_EQ(ArrayToRect(file.GetAnnot(3).GetArray("Rect")), qv_rect(10, 10, 30, 10))
        << "however large its picture is";
}

TEST(Xfdf, AppearancesWithoutEndStayOut)
{
    std::string levels;
    // The second entry is object 5, which the stamp names as its look and which refers to itself.
    // Following references without remembering the path would never end.
    std::vector<std::string> objects{"/Subtype/Stamp/Name/Own/NM(a)/AP<</N 5 0 R>>", "/X 5 0 R"};
    EXPECT_EQ(SFile(MakeFile(objects)).Export().find("<appearance"), std::string::npos);
    objects = {"/Subtype/Stamp/Name/Own/NM(a)/AP<</N 5 0 R>>"};
    // Objects 5 to 34 each name the next one twice. There is no circle here, but the ways through
    // double at each of the 30 levels, to 2^30 or about a billion, so looking for circles alone
    // wouldn't help.
    for (int level = 5; level < 35; ++level)
        objects.push_back("/A " + std::to_string(level + 1) + " 0 R/B " + std::to_string(level + 1) + " 0 R");
    EXPECT_EQ(SFile(MakeFile(objects)).Export().find("<appearance"), std::string::npos);
}

TEST(Xfdf, StampsKeepTheirPicture)
{
    const std::string file =
        MakeFile({"/Subtype/Stamp/Name/Own/NM(a)/AP<</N 5 0 R>>", "/Subtype/Stamp/Name/Own/NM(b)/AP<<>>"});
    SFile source(file);
    CObjectStorage& storage = source.document->GetDOMService().GetObjectStorage();
    // A colour table has any bytes.
    const std::string colors("\0\xFF\\\r(", 5);
    IStreamObject* form = storage.MakeStream(Tools::MakeStream("0 0 9 9 re f"));
    form->Set("BBox", storage.MakeArray());
    for (const double number : {0.0, 0.5, 100.0, 1e6}) form->GetArray("BBox")->Add(storage.MakeNumber(number));
    form->Set("Table", storage.MakeString(colors));
    source.GetAnnot(0).GetDictionary("AP")->Set("N", storage.MakeReference(form));
    for (const FormDataFormat format : {FormDataFormat::XFDF, FormDataFormat::FDF}) {
        SFile copy(MakeFile());
        copy.Import(source.Export(format));
        IStreamObject* read = copy.GetAnnot(0).GetDictionary("AP")->GetStream("N");
        ASSERT_TRUE(read);
        EXPECT_EQ(Tools::ReadAll(*read->GetDecodedData()), "0 0 9 9 re f");
        EXPECT_EQ(read->GetArray("BBox")->GetNumeric(1)->GetValue(), 0.5);
        EXPECT_EQ(read->GetString("Table")->GetBytes(), colors);
    }
}

TEST(Xfdf, FilesAndSoundsComeAlong)
{
    SFile source(MakeFile({"/Subtype/FileAttachment/NM(a)/Name/Tag", "/Subtype/Sound/NM(b)"}));
    CObjectStorage& storage = source.document->GetDOMService().GetObjectStorage();
    const ISmartPtr<IFileRef> file = source.GetProperties().CreateFileSpec();
    file->SetFileName(u"Größe.txt");
    file->Embed(Tools::MakeStream("text"), true);
    file->SetMimeType(u"text/plain");
    // Many programs don't say how long a file is.
    IDictionary& specification = QueryInterface<IDocObject>(file.Get())->GetObject();
    // Params is where the size would be, so the length must now come from the data itself.
    specification.GetDictionary("EF")->GetStream("F")->Remove("Params");
    source.GetAnnot(0).Set("FS", storage.MakeReference(&specification));
    IStreamObject* sound = storage.MakeStream(Tools::MakeStream(std::string(100, '\1')));
    sound->Set("R", storage.MakeNumber(8000));
    sound->Set("E", storage.MakeName("muLaw"));
    source.GetAnnot(1).Set("Sound", storage.MakeReference(sound));

    SFile copy(MakeFile());
    copy.Import(source.Export());
    const ISmartPtr<IFileRef> read = GetFileRef(copy.GetAnnot(0).GetDictionary("FS"));
    EXPECT_EQ(read->GetFileName(), u"Größe.txt");
    EXPECT_EQ(read->GetMimeType(), u"text/plain");
    EXPECT_EQ(Tools::ReadData(*read), "text");
    IStreamObject* heard = copy.GetAnnot(1).GetStream("Sound");
    EXPECT_EQ(heard->GetNumber("R", 0), 8000);
    EXPECT_EQ(heard->GetNameValue("E"), "muLaw");
    EXPECT_EQ(Tools::ReadAll(*heard->GetDecodedData()), std::string(100, '\1'));
}

TEST(Xfdf, DataOfCommentsBringNoPages)
{
    // Object 4 leads to the page twice, through P and through the target of its action, and to a
    // popup that leads back. An export that copied all it can reach would take the page along.
    // Here /MediaBox stands in the page alone, so finding it in the data would give that away.
    SFile source(MakeFile({"/Subtype/Text/P 3 0 R/Popup 5 0 R/A<</S/GoTo/D[3 0 R/Fit]>>/StructParent 1/Contents(a)",
                           "/Subtype/Popup/Parent 4 0 R/Open true"}));
    const std::string data = source.Export(FormDataFormat::FDF);
    EXPECT_EQ(data.find("/MediaBox"), data.npos) << data;
    SFile copy(MakeFile());
    copy.Import(data);
    // With new names the second import adds another pair instead of meeting the first: text and
    // popup are at 0 and 1, then at 2 and 3.
    copy.Import(data, FormDataImportFlag::NewAnnotNames);
    ASSERT_EQ(copy.GetProperties().GetPageList()[0]->GetArray("Annots")->GetCount(), 4u);
    EXPECT_EQ(copy.GetAnnot(0).GetDictionary("Popup"), &copy.GetAnnot(1));
    EXPECT_EQ(copy.GetAnnot(1).GetDictionary("Parent"), &copy.GetAnnot(0));
    EXPECT_EQ(copy.GetAnnot(0).GetDictionary("P"), copy.GetProperties().GetPageList()[0]);
    EXPECT_NE(copy.GetAnnot(0).GetString("NM")->GetText(), copy.GetAnnot(2).GetString("NM")->GetText());
}

TEST(Fdf, RedactionsKeepTheirOutline)
{
    // The XFDF export writes nothing for this subtype, as SaysWhatOthersRead shows, so the trip is
    // made with FDF.
    SFile source(MakeFile({"/Subtype/Redact/NM(n)/OC[1 0 0]"}));
    SFile copy(MakeFile());
    copy.Import(source.Export(FormDataFormat::FDF));
    const IArray* colour = copy.GetAnnot(0).GetArray("OC");
    ASSERT_TRUE(colour);
    EXPECT_EQ(colour->GetCount(), 3);
}
