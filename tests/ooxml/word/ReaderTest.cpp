#include "ooxml/word/Reader.h"
#include "ooxml/OfficeFile.h"

#include "base/Unicode.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;
using namespace QV::OOXML::Word;
using Tools::MakeParagraph;

namespace {

std::string Describe(const std::vector<CEntity>& entities);

std::string Describe(const CInline& item)
{
    if (const auto* text = std::get_if<CPlainText>(&item.content)) return ToUtf8(text->text);
    if (const auto* mark = std::get_if<CBookmarkStart>(&item.content)) return "<" + ToUtf8(mark->name) + ">";
    if (const auto* page = std::get_if<CPageNumber>(&item.content)) {
        const std::string format = page->format ? std::to_string(int(*page->format)) : "";
        return (page->is_count ? "{pages" : "{page") + format + ":" + ToUtf8(page->saved) + "}";
    }
    if (const auto* line_end = std::get_if<CBreak>(&item.content)) return "\\" + std::to_string(int(line_end->type));
    return "*";
}

/// Paragraphs end with "|", cells stand in brackets.
std::string Describe(const CEntity& entity)
{
    std::string text;
    if (entity.paragraph) {
        for (const CInline& item : entity.paragraph->content) text += Describe(item);
        return text + "|";
    }
    for (const CRow& row : entity.table->rows)
        for (const CCell& cell : row.cells) text += "[" + Describe(cell.content) + "]";
    return text;
}

std::string Describe(const std::vector<CEntity>& entities)
{
    std::string text;
    for (const CEntity& entity : entities) text += Describe(entity);
    return text;
}

class WordReader : public testing::Test {
protected:
    void Open(const Tools::COfficeFile& file)
    {
        package = file.Open();
        info = package->GetPackageInfo();
        reader.emplace(dynamic_cast<CWordProcessing&>(*info));
    }
    /// The whole text, each section in a line of its own.
    std::string Read()
    {
        std::string text;
        do {
            while (!reader->IsSectionEnd()) text += Describe(reader->GetNextEntity());
            text += "\n";
        } while (reader->NextSection());
        return text;
    }
    std::string Read(const std::string& body)
    {
        Open(Tools::MakeWordFile(body));
        const std::string text = Read();
        return text.substr(0, text.size() - 1);
    }

    ISmartPtr<IPackage> package;
    ISmartPtr<IPackageInfo> info;
    std::optional<COPCProvider> reader;
};

std::string MakeRun(const std::string& content)
{
    return "<w:r>" + content + "</w:r>";
}

} // namespace

TEST_F(WordReader, WordsArriveWhateverWrapsThem)
{
    const std::string run = MakeRun("<w:t>in</w:t>");
    const std::string box = "<w:txbxContent>" + MakeParagraph("box") + "</w:txbxContent>";
    const std::pair<std::string, std::string> cases[] = {
        {"<w:p>" + run + "<w:ins>" + run + "</w:ins><w:del>" + run + "</w:del><w:moveTo><w:smartTag>" + run +
             "</w:smartTag></w:moveTo><w:moveFrom>" + run + "</w:moveFrom></w:p>",
         "ininin|"},
        {"<w:sdt><w:sdtPr/><w:sdtContent>\n" + MakeParagraph("a") +
             "<w:customXml><w:tbl><w:sdt><w:sdtContent><w:tr><w:tc>" + MakeParagraph("b") +
             "</w:tc></w:tr></w:sdtContent></w:sdt></w:tbl></w:customXml></w:sdtContent></w:sdt>" + MakeParagraph("c"),
         "a|[b|]c|"},
        {"<w:p>" +
             MakeRun("<w:t>a</w:t><w:tab/><w:t xml:space=\"preserve\"> "
                     "b</w:t><w:noBreakHyphen/><w:br/><w:t>c</w:t><w:ptab/>"
                     "<w:br w:type=\"page\"/><w:sym w:font=\"Wingdings\" w:char=\"F0FC\"/>"
                     "<w:sym w:font=\"Arial\" w:char=\"00E9\"/>") +
             "</w:p>",
         "a\t b\u2011\\2c\t\\1\u2713\u00E9|"},
        {"<w:p>" + MakeRun("<w:ruby><w:rt>" + run + "</w:rt><w:rubyBase>" + run + run + "</w:rubyBase></w:ruby>") +
             "</w:p>",
         "inin|"},
        // Both alternatives have the same text.
        {"<w:p>" + run +
             MakeRun("<mc:AlternateContent><mc:Choice Requires=\"wps\"><w:drawing><wps:txbx>" + box +
                     "</wps:txbx></w:drawing></mc:Choice><mc:Fallback><w:pict>" + box +
                     "</w:pict></mc:Fallback></mc:AlternateContent>") +
             run + "</w:p>" + MakeParagraph("next"),
         "inin|box|next|"},
        // Some programs write pictures so, too.
        {"<w:p>" +
             MakeRun("<mc:AlternateContent><mc:Choice Requires=\"wps\"><w:drawing><wp:anchor><a:graphic><a:graphicData "
                     "uri=\"http://schemas.openxmlformats.org/drawingml/2006/picture\"/></a:graphic></wp:anchor>"
                     "</w:drawing></mc:Choice><mc:Fallback><w:pict/></mc:Fallback></mc:AlternateContent>") +
             "</w:p>",
         "*|"},
        {"<w:p>" + MakeRun("<w:pict>" + box + "</w:pict>") + "</w:p>", "|box|"},
        {"<w:p>" + MakeRun("<w:pict><v style=\"top: 0; visibility: hidden\">" + box + "</v></w:pict>") + "</w:p>", "|"},
        // The mark may stand on either of them.
        {"<w:p>" +
             MakeRun("<mc:AlternateContent><mc:Choice Requires=\"wps\"><w:drawing><wp:anchor><wp:docPr hidden=\"1\"/>" +
                     box + "</wp:anchor></w:drawing></mc:Choice><mc:Fallback><w:pict>" + box +
                     "</w:pict></mc:Fallback></mc:AlternateContent><w:drawing><wp:inline><wp:docPr hidden=\"true\"/>" +
                     box + "</wp:inline></w:drawing>") +
             "</w:p>",
         "*|"},
        // What only newer programs know has an alternative.
        {"<mc:AlternateContent><mc:Choice Requires=\"x\"><new/></mc:Choice><mc:Fallback>" + MakeParagraph("old") +
             "</mc:Fallback></mc:AlternateContent>",
         "old|"},
    };
    for (const auto& [body, text] : cases) EXPECT_EQ(Read(body), text) << body;
}

/// Links lead to the next paragraph, wherever it is.
TEST_F(WordReader, BookmarksBetweenParagraphsArrive)
{
    const auto mark = [](const std::string& name) { return "<w:bookmarkStart w:name=\"" + name + "\"/>"; };
    const std::string cell = "<w:tc>" + mark("d") + MakeParagraph("2") + "</w:tc>";
    EXPECT_EQ(Read(mark("a") + MakeParagraph("1") + mark("b") + "<w:tbl>" + mark("c") + "<w:tr>" + cell + mark("e") +
                   "<w:tc>" + MakeParagraph("3") + "</w:tc></w:tr></w:tbl>" + MakeParagraph("4") + mark("f")),
              "<a>1|[<b><c><d>2|][<e>3|]<f>4|");
}

TEST_F(WordReader, AlternativesAreChosenOnce)
{
    std::string choices;
    for (int i = 0; i < 100000; ++i) choices += "<mc:Choice/>";
    const std::string last = "<mc:Fallback>" + MakeParagraph("a") + MakeParagraph("b") + "</mc:Fallback>";
    EXPECT_EQ(
        Read("<mc:AlternateContent>" + choices + last + choices + last + "</mc:AlternateContent>" + MakeParagraph("c")),
        "a|b|c|");
}

TEST_F(WordReader, PageNumbersAreMarksAndOtherFieldsKeepTheirResults)
{
    const auto field = [](const std::string& instruction, const std::string& result) {
        return MakeRun("<w:fldChar w:fldCharType=\"begin\"/>") +
               MakeRun("<w:instrText>" + instruction + "</w:instrText>") +
               MakeRun("<w:fldChar w:fldCharType=\"separate\"/>") + result +
               MakeRun("<w:fldChar w:fldCharType=\"end\"/>");
    };
    const std::string seven = MakeRun("<w:t>7</w:t>");
    const std::string split = "PA</w:instrText></w:r><w:r><w:instrText>GE \\* MERGEFORMAT \\* roman";
    EXPECT_EQ(Read("<w:p>" + field(split, seven) + field(" NUMPAGES ", "") + field("DATE", seven) +
                   "<w:fldSimple w:instr=\"page \\* Arabic\">" + seven + "</w:fldSimple></w:p>"),
              "{page5:7}{pages:}7{page2:7}|");
    // A field that only serves to calculate another one isn't seen.
    EXPECT_EQ(Read("<w:p>" +
                   field("IF " + field("PAGE", seven) + field("REF x", seven) + " = 7", MakeRun("<w:t>yes</w:t>")) +
                   "</w:p><w:p>" + MakeRun("<w:fldChar w:fldCharType=\"begin\"/><w:t>lost?</w:t>") + "</w:p>"),
              "yes|lost?|");
    const std::string begin = "<w:fldChar w:fldCharType=\"begin\"/><w:instrText>PAGE</w:instrText>"
                              "<w:fldChar w:fldCharType=\"separate\"/>";
    EXPECT_EQ(Read("<w:p>" + MakeRun(begin + "<w:t>7 and more</w:t>") + "</w:p><w:p>" + MakeRun(begin) + "</w:p>"),
              "7 and more|{page:}|");
}

TEST_F(WordReader, FormsShowWhatWasTickedAndChosen)
{
    const auto field = [](const std::string& data, const std::string& result) {
        return MakeRun("<w:fldChar w:fldCharType=\"begin\"><w:ffData>" + data + "</w:ffData></w:fldChar>") + result +
               MakeRun("<w:fldChar w:fldCharType=\"end\"/>");
    };
    const std::string entries = "<w:listEntry w:val=\"a\"/><w:listEntry w:val=\"b\"/></w:ddList>";
    const std::string result = MakeRun("<w:fldChar w:fldCharType=\"separate\"/><w:t>c</w:t>");
    EXPECT_EQ(Read("<w:p>" + field("<w:checkBox><w:default w:val=\"0\"/><w:checked/></w:checkBox>", "") +
                   field("<w:checkBox><w:default w:val=\"0\"/></w:checkBox>", "") +
                   field("<w:ddList><w:result w:val=\"1\"/>" + entries, "") + field("<w:ddList>" + entries, "") +
                   field("<w:ddList>" + entries, result) + field("<w:textInput/>", result) + "</w:p>"),
              "\u2612\u2610bacc|");
}

TEST_F(WordReader, NotesFollowTheTextInTheOrderOfTheirNumbers)
{
    const std::string section =
        "<w:p><w:pPr><w:sectPr/></w:pPr>" + MakeRun("<w:endnoteReference w:id=\"4\"/>") + "</w:p>";
    Tools::COfficeFile file =
        Tools::MakeWordFile(section + "<w:tbl><w:tr><w:tc><w:p>" + MakeRun("<w:footnoteReference w:id=\"4\"/>") +
                            "</w:p></w:tc></w:tr></w:tbl><w:p>" +
                            MakeRun("<w:footnoteReference w:id=\"2\" w:customMarkFollows=\"1\"/><w:t>*</w:t>"
                                    "<w:footnoteReference w:id=\"3\"/>") +
                            "</w:p><w:sectPr/>");
    const auto note = [](const std::string& name, const std::string& id, const std::string& text) {
        return "<w:" + name + " w:id=\"" + id + "\"><w:p>" + MakeRun("<w:" + name + "Ref/><w:t>" + text + "</w:t>") +
               "</w:p></w:" + name + ">";
    };
    file.AddRelated("a", "footnotes", "f.xml",
                    Tools::MakeRoot("w:footnotes", note("footnote", "2", "two") + note("footnote", "3", "three") +
                                                       note("footnote", "4", "four")));
    file.AddRelated("b", "endnotes", "e.xml", Tools::MakeRoot("w:endnotes", note("endnote", "4", "end")));
    Open(file);
    EXPECT_EQ(Read(), "1|\n[2|]*3|1end|2four|two|3three|\n");
}

TEST_F(WordReader, SectionsEndWhereTheirLastParagraphDoes)
{
    const auto section = [](const std::string& properties) {
        return "<w:p><w:pPr><w:sectPr>" + properties + "</w:sectPr></w:pPr></w:p>";
    };
    Open(Tools::MakeWordFile("\n" + section("<w:pgSz w:w=\"4000\" w:h=\"-5\"/>") + "<w:sdt><w:sdtContent>" +
                             MakeParagraph("a") + section("") + "</w:sdtContent></w:sdt>" + MakeParagraph("b") +
                             "<w:sectPr><w:pgSz w:w=\"9000000\" w:h=\"2000\"/></w:sectPr>\n<w:bookmarkEnd/>"));
    EXPECT_EQ(reader->GetCurrentSection().page, qv_size(200, 792));
    // Whoever doesn't ask for the next section gets there all the same.
    EXPECT_EQ(Describe(reader->GetNextEntity()), "|");
    EXPECT_EQ(Describe(reader->GetNextEntity()), "a|");
    EXPECT_EQ(Read(), "|\nb|\n");
    EXPECT_EQ(reader->GetCurrentSection().page, qv_size(14400, 100));
    EXPECT_FALSE(reader->GetNextEntity());
    EXPECT_EQ(Read(section("")), "|");
    EXPECT_EQ(Read(""), "");
    EXPECT_EQ(reader->GetCurrentSection().margins.left, 72);
}

TEST_F(WordReader, HeadersAreThoseOfTheNearestSectionThatHasTheirKind)
{
    const auto section = [](const std::string& properties) { return "<w:sectPr>" + properties + "</w:sectPr>"; };
    const std::string headers = "<w:headerReference r:id=\"h1\"/><w:headerReference w:type=\"first\" r:id=\"h2\"/>"
                                "<w:headerReference w:type=\"even\" r:id=\"h3\"/>";
    Tools::COfficeFile file = Tools::MakeWordFile("<w:p><w:pPr>" + section(headers) + "</w:pPr></w:p>" +
                                                  MakeParagraph("x") + section("<w:titlePg/>"));
    for (const std::string name : {"h1", "h2", "h3"})
        file.AddRelated(
            name, "header", name + ".xml",
            Tools::MakeRoot("w:hdr", "<w:tbl><w:tr><w:tc>" + MakeParagraph(name) + "</w:tc></w:tr></w:tbl>" +
                                         "<w:p><w:r><w:drawing><wp:inline><a:graphic><a:graphicData uri=\""
                                         "http://schemas.openxmlformats.org/drawingml/2006/picture\"><pic:pic>"
                                         "<pic:blipFill><a:blip r:embed=\"h1\"/></pic:blipFill></pic:pic>"
                                         "</a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>"));
    file.Relate("word/h1.xml", "h1", "image", "media/logo.png");
    file.AddRelated("s", "settings", "settings.xml", Tools::MakeRoot("w:settings", "<w:evenAndOddHeaders/>"));
    Open(file);
    EXPECT_EQ(Describe(reader->GetHeader(0, 1)->content), "[h1|]*|");
    EXPECT_EQ(Describe(reader->GetHeader(1, 2)->content), "[h3|]*|");
    EXPECT_EQ(reader->GetFooter(0, 1), nullptr);
    // Identifiers belong to the part that they stand in.
    const CInline& logo = reader->GetHeader(0, 1)->content[1].paragraph->content[0];
    EXPECT_EQ(std::get<std::shared_ptr<const CDrawing>>(logo.content)->graphic->part, "word/media/logo.png");

    ASSERT_TRUE(reader->NextSection());
    EXPECT_EQ(reader->GetHeader(2, 7)->part, "word/h2.xml");
    EXPECT_EQ(reader->GetHeader(3, 8)->part, "word/h3.xml");
    EXPECT_EQ(reader->GetHeader(4, 9)->part, "word/h1.xml");
    EXPECT_EQ(reader->GetHeader(2, 7)->part, "word/h2.xml");
}

TEST_F(WordReader, PlacesOfDrawingsMayHaveAlternatives)
{
    Open(Tools::MakeWordFile(
        "<w:p>" +
        MakeRun(
            "<w:drawing><wp:anchor><mc:AlternateContent><mc:Choice><wp:positionH relativeFrom=\"page\"/></mc:Choice>"
            "<mc:Fallback><wp:positionH relativeFrom=\"page\"><wp:posOffset>127000</wp:posOffset></wp:positionH>"
            "</mc:Fallback></mc:AlternateContent></wp:anchor></w:drawing>") +
        "</w:p>"));
    const CEntity entity = reader->GetNextEntity();
    const auto& drawing = std::get<std::shared_ptr<const CDrawing>>(entity.paragraph->content[0].content);
    EXPECT_EQ(drawing->horizontal_frame, HorizontalFrame::Page);
    EXPECT_EQ(drawing->offset.x, 10);
}

TEST_F(WordReader, PicturesLookAsTheirFileSays)
{
    // 100 by 20 points in the line, and upright.
    Open(Tools::MakeWordFile(
        "<w:p>" +
        MakeRun("<w:drawing><wp:inline><wp:extent cx=\"1270000\" cy=\"254000\"/><a:graphic><a:graphicData uri=\""
                "http://schemas.openxmlformats.org/drawingml/2006/picture\"><pic:pic><pic:blipFill><a:blip>"
                "<a:lum bright=\"70000\" contrast=\"-70000\"/></a:blip></pic:blipFill><pic:spPr>"
                "<a:xfrm rot=\"5400000\" flipH=\"1\"/></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline>"
                "</w:drawing>") +
        "</w:p>"));
    const CEntity entity = reader->GetNextEntity();
    const auto& drawing = std::get<std::shared_ptr<const CDrawing>>(entity.paragraph->content.at(0).content);
    EXPECT_TRUE(drawing->graphic->is_flipped_across);
    EXPECT_FALSE(drawing->graphic->is_flipped_down);
    EXPECT_NEAR(drawing->graphic->opacity, 0.3, 0.001);
    EXPECT_NEAR(drawing->effect_extent.top, 40, 0.001) << "where it reaches out";
    EXPECT_NEAR(drawing->effect_extent.left, 0, 0.001);
}

TEST_F(WordReader, OlderPicturesAreThere)
{
    const auto shape = [](const std::string& style) {
        return "<v:shape style=\"" + style +
               "width:1in;height:36pt\"><v:imagedata r:id=\"p\" gain=\"19661f\" "
               "blacklevel=\"22938f\"/></v:shape>";
    };
    Tools::COfficeFile file =
        Tools::MakeWordFile("<w:p>" +
                            MakeRun("<w:object>" + shape("") + "</w:object><w:pict>" +
                                    shape("position:absolute; margin-left:10pt; z-index:-1;") + "</w:pict><w:pict>" +
                                    shape("visibility:hidden;") + "</w:pict>") +
                            "</w:p>");
    file.Relate("word/document.xml", "p", "image", "media/old.png");
    Open(file);
    const CEntity entity = reader->GetNextEntity();
    ASSERT_EQ(entity.paragraph->content.size(), 2u);
    const auto get = [&](std::size_t index) {
        return std::get<std::shared_ptr<const CDrawing>>(entity.paragraph->content[index].content);
    };
    EXPECT_TRUE(get(0)->is_inline);
    EXPECT_EQ(get(0)->extent.width, 72);
    EXPECT_EQ(get(0)->graphic->part, "word/media/old.png");
    EXPECT_NEAR(get(0)->graphic->opacity, 0.3, 0.001) << "a watermark";
    EXPECT_FALSE(get(1)->is_inline);
    EXPECT_EQ(get(1)->offset.x, 10);
    EXPECT_EQ(get(1)->wrap_type, WrapType::BehindText);
}

TEST_F(WordReader, GridsAreAsWideAsTheWidestRow)
{
    const auto cell = [](const std::string& properties) {
        return "<w:tc><w:tcPr>" + properties + "</w:tcPr>" + MakeParagraph("x") + "</w:tc>";
    };
    const std::string fixed = "<w:tcW w:w=\"400\" w:type=\"dxa\"/>";
    Open(Tools::MakeWordFile("<w:tbl><w:tblGrid>\n<w:gridCol w:w=\"200\"/>\n<w:gridCol/></w:tblGrid><w:tr>" +
                             cell("<w:gridSpan w:val=\"-2\"/>") + cell(fixed) +
                             "</w:tr><w:tr><w:trPr><w:gridBefore w:val=\"1\"/></w:trPr>" +
                             cell("<w:gridSpan w:val=\"2\"/>" + fixed) + cell(fixed) + "</w:tr></w:tbl><w:tbl><w:tr>" +
                             cell("<w:gridSpan w:val=\"2000000000\"/>") + cell("") + "</w:tr></w:tbl>"));
    EXPECT_EQ(reader->GetNextEntity().table->grid, std::vector<double>({10, 20, 0, 20}));
    EXPECT_EQ(reader->GetNextEntity().table->grid.size(), 2u);
}

TEST_F(WordReader, DamagedPartsCostNoMoreThanWhatTheySay)
{
    Tools::COfficeFile file =
        Tools::MakeWordFile("<w:p>" + MakeRun("<w:footnoteReference w:id=\"2\"/><w:t>text</w:t>") +
                            "</w:p><w:sectPr><w:headerReference r:id=\"header\"/></w:sectPr>");
    for (const std::string type : {"header", "footnotes", "styles", "numbering", "settings", "fontTable"})
        file.AddRelated(type, type, type + ".xml", "<w:broken");
    Open(file);
    EXPECT_TRUE(reader->GetHeader(0, 1)->content.empty());
    EXPECT_EQ(Read(), "1text|\n");
    for (const std::string text : {"", "<a/>", "<broken"}) {
        const Tools::COfficeFile bare("word/document.xml", "wordprocessingml.document", text);
        EXPECT_THROW(Open(bare), CException) << text;
    }
}
