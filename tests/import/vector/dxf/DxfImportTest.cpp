// CAD drawings: what is read of them, and what is drawn.
#include "base/Unicode.h"
#include "import/vector/dxf/Reader.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Dom.h"

using namespace QV;
using namespace QV::PDF;

namespace {

// Wraps group pairs, a line with the code followed by a line with the value, in one DXF section.
// ENDSEC is appended straight after the groups, so a non-empty argument has to end with a line
// break or the last value would run into the next code.
std::string Section(const std::string& name, const std::string& groups)
{
    return "0\nSECTION\n2\n" + name + "\n" + groups + "0\nENDSEC\n";
}

/// The operators of the form; the number of the error when there is none.
std::string Draw(const std::string& entities, qv_rect* box = nullptr, qv_matrix* matrix = nullptr)
{
    CDom document;
    std::string content;
    // Results are handed out from inside the call, after the import. When ImportDXF fails, box and
    // matrix keep what the caller had put there.
    const std::uint32_t code = Tools::CodeOf([&] {
        const std::string file = Section("ENTITIES", entities) + "0\nEOF\n";
        const auto form = QueryInterface<IXOFormEx>(document.GetDocProps().ImportDXF(Tools::MakeStream(file), 0));
        content = Tools::ReadAll(*form->GetStream().GetDecodedData());
        if (box) *box = form->GetBBox();
        if (matrix) *matrix = form->GetMatrix();
    });
    // A code of zero counts as success. Any other code comes back as decimal digits, so one string
    // comparison covers both drawings and errors.
    return code ? std::to_string(code) : content;
}

// Gives a polyline through (0, 0), (10, 0) and (10, 10). Group 70 holds the flags, where 1 closes
// the outline. Group 42 follows the first corner, so the bulge bends only the stretch from (0, 0)
// to (10, 0).
std::string Vertices(const std::string& flags, const std::string& bulge = "0")
{
    return "0\nLWPOLYLINE\n70\n" + flags + "\n10\n0\n20\n0\n42\n" + bulge + "\n10\n10\n20\n0\n10\n10\n20\n10\n";
}

} // namespace

// The width is a thousandth of the larger side of what is drawn: a line to (100, 50) gives 0.1,
// corners within 10 by 10 give 0.01, and a lone line of length 7 gives 0.007. Entities that are
// left out must not count towards it, or the last case would start with another number.
TEST(DxfImport, DrawsOutlines)
{
    // Each behind the width of the lines.
    const std::pair<std::string, const char*> cases[] = {
        {"0\nLINE\n10\n0\n20\n0\n11\n100\n21\n50\n", "0.1 w\n0 0 m\n100 50 l\nS"},
        {Vertices("0"), "0.01 w\n0 0 m\n10 0 l\n10 10 l\nS"},
        {Vertices("1"), "0.01 w\n0 0 m\n10 0 l\n10 10 l\nh\nS"},
        {"999\na comment\n" + Vertices("0"), "0.01 w\n0 0 m\n10 0 l\n10 10 l\nS"},
        // Seen from below.
        {"0\nLWPOLYLINE\n230\n-1\n10\n1\n20\n2\n10\n3\n20\n4\n", "0.002 w\n-1 2 m\n-3 4 l\nS"},
        // Without its end, and with a corner that only shapes a curve.
        {"0\nPOLYLINE\n70\n1\n0\nVERTEX\n10\n0\n20\n0\n0\nVERTEX\n70\n16\n10\n99\n20\n9\n0\nVERTEX\n10\n5\n20\n0\n",
         "0.005 w\n0 0 m\n5 0 l\nh\nS"},
        // Hidden, on paper, without numbers.
        {"0\nLINE\n60\n1\n11\n9\n0\nLINE\n67\n1\n11\n9\n0\nLINE\n11\n1e999\n0\nCIRCLE\n40\n0\n0\nLINE\n11\n7\n",
         "0.007 w\n0 0 m\n7 0 l\nS"},
    };
    for (const auto& [entities, content] : cases) {
        // Trailing blanks and line breaks are cut, so the expected text needs only the operators.
        // A failed import shows up here as a number in place of them.
        std::string drawn = Draw(entities);
        while (!drawn.empty() && drawn.back() <= ' ') drawn.pop_back();
        EXPECT_EQ(drawn, content) << entities;
    }
    // Entities that leave nothing to draw are an error: kinds that yield no outline, a hidden
    // line, and a line whose only number is malformed.
    EXPECT_EQ(Draw("0\nTEXT\n1\nhello\n"), std::to_string(Error::InvalidFormat));
    EXPECT_EQ(Draw("0\nACAD_TABLE\n10\n5\n"), std::to_string(Error::InvalidFormat));
    EXPECT_EQ(Draw("0\nLINE\n60\n1\n11\n9\n"), std::to_string(Error::InvalidFormat));
    EXPECT_EQ(Draw("0\nLINE\n11\n12x\n"), std::to_string(Error::InvalidFormat));
    // Having no entities at all is different from having none that can be drawn: the import
    // succeeds and the form still gets a page-sized box.
    qv_rect page;
    Draw("", &page);
    EXPECT_NEAR(page.width, 595, 1);
}

// The boxes show whether a curve was followed to its extremes or only its end points were taken.
// The order in them is x, y, width, height.
TEST(DxfImport, ArcsReachTheirEnds)
{
    // A bulge is the tangent of a quarter of the arc's angle, so 1 means 180 degrees. Positive
    // runs counterclockwise: from (0, 0) to (10, 0) the arc dips to y = -5, and with the last
    // corner at y = 10 the height is 15.
    qv_rect box;
    // Half a circle below the line from (0, 0) to (10, 0).
    Draw(Vertices("0", "1"), &box);
    EXPECT_TRUE(box.IsEqual({0, -5, 10, 15}, 0.1)) << box.y << ' ' << box.height;
    // The start angle is larger than the end angle, so the arc passes through 0 degrees and covers
    // the right half: x from 0 to 10, y from -10 to 10.
    Draw("0\nARC\n40\n10\n50\n270\n51\n90\n", &box);
    EXPECT_TRUE(box.IsEqual({0, -10, 10, 20}, 0.1)) << box.x << ' ' << box.width;
    // An extrusion of -1 mirrors x, which moves the centre from 5 to -5. With radius 10 the circle
    // then spans -15 to 5.
    Draw("0\nCIRCLE\n10\n5\n230\n-1\n40\n10\n", &box);
    EXPECT_TRUE(box.IsEqual({-15, -10, 20, 20}, 0.1)) << box.x << ' ' << box.width;
}

// The whole part of a distant origin goes into the matrix and the content keeps small numbers:
// 5432123.45 becomes 5432123 in e and .45 in the stream. In single precision, numbers of that size
// are half a unit apart, so .45 and .95 would be lost. The searches leave out the digit before the
// point, which may or may not be written.
TEST(DxfImport, PlansFarFromZeroKeepTheirDigits)
{
    qv_rect box;
    qv_matrix matrix;
    const std::string drawn =
        Draw("0\nLINE\n10\n5432123.45\n20\n2000000\n11\n5432123.95\n21\n2000001\n", &box, &matrix);
    EXPECT_NE(drawn.find(".45 0 m"), std::string::npos) << drawn;
    EXPECT_NE(drawn.find(".95 1 l"), std::string::npos) << drawn;
    EXPECT_EQ(matrix.e, 5432123);
}

TEST(DxfImport, TextAndBinaryFilesSayTheSame)
{
    const auto read = [](const std::string& file) {
        std::string texts;
        // The callback adds its text while the file is read, and the header and tables are added
        // afterwards. That is why CIRCLE comes first in the expected text although HEADER comes
        // first in the file.
        DXF::CDXFReader reader(Tools::MakeStream(file), [&](const DXF::SEntity& entity) {
            texts += std::string(DXF::GetName(entity.kind)) + ' ' + std::to_string(std::lround(entity.radius)) + ' ';
        });
        reader.Read();
        const DXF::SHeader& header = reader.GetHeader();
        const auto extent = header.points.find("$EXTMIN");
        if (extent != header.points.end()) texts += std::to_string(std::lround(extent->second.y)) + ' ';
        for (const auto& [name, value] : header.integers) texts += name + std::to_string(value) + ' ';
        // Group 12 of the viewport ends up as x of points[2], which gives the 7 in *A7.
        for (const DXF::VPortRecord& port : reader.GetTables().ports)
            texts += port.name + std::to_string(std::lround(port.points[2].x));
        return texts;
    };
    // The text begins with a byte order mark, and its entities have Windows line ends and an
    // indented code. The circle in BLOCKS must not reach the callback, and $X must not appear
    // among the integers.
    const std::string text =
        "\xEF\xBB\xBF" + Section("HEADER", "9\n$EXTMIN\n10\n1\n20\n2\n9\n$INSUNITS\n70\n4\n9\n$X\n70\n1\n") +
        Section("TABLES", "0\nTABLE\n2\nVPORT\n0\nVPORT\n2\n*A\n12\n7\n22\n1\n0\nENDTAB\n") +
        Section("BLOCKS", "0\nCIRCLE\n40\n1\n") + Section("ENTITIES", "0\nCIRCLE\r\n  40\r\n3.0\r\n");
    EXPECT_EQ(read(text), "CIRCLE 3 2 $INSUNITS4 *A7");

    // The same circle, with codes of two bytes and with those of the first releases.
    for (const bool is_old : {false, true}) {
        // The length is given because the signature ends in a zero byte, which would otherwise be
        // taken as the end of the literal and dropped.
        std::string binary("AutoCAD Binary DXF\r\n\x1A\0", 22);
        // Codes are written low byte first. The old layout has just the one byte, which is enough
        // here since the largest code used is 40.
        const auto add = [&](int code, const std::string& value) {
            binary += char(code);
            if (!is_old) binary += char(code >> 8);
            binary += value;
        };
        const double radius = 3;
        // The eight bytes of the double are copied as they lie in memory. Strings, in contrast,
        // are closed by a zero byte.
        const std::string number(reinterpret_cast<const char*>(&radius), sizeof radius);
        for (const auto& [code, value] : {std::pair(0, "SECTION"), {2, "ENTITIES"}, {0, "CIRCLE"}})
            add(code, std::string(value) + '\0');
        add(40, number);
        add(0, std::string("ENDSEC") + '\0');
        EXPECT_EQ(read(binary), "CIRCLE 3 ") << is_old;
    }
}

// Each proper prefix, from the empty file to all but the last byte, must either import or be
// refused as InvalidFormat. A different code means that the end of the data was met in a place
// that doesn't expect it.
TEST(DxfImport, CutFilesEnd)
{
    const std::string file =
        Section("HEADER", "9\n$EXTMIN\n10\n1\n") + Section("ENTITIES", Vertices("1", "2")) + "0\nEOF\n";
    using namespace std::string_literals;
    // The suffix s keeps the zero bytes of the literal. Codes have two bytes here; \12 is octal,
    // thus group 10, and the eight bytes added next are its number.
    std::string binary = "AutoCAD Binary DXF\r\n\x1A\0\0\0SECTION\0\2\0ENTITIES\0\0\0LINE\0\12\0"s;
    binary += std::string(8, '?');
    for (const std::string& whole : {file, binary})
        for (std::size_t length = 0; length < whole.size(); ++length) {
            CDom document;
            const std::uint32_t code =
                Tools::CodeOf([&] { document.GetDocProps().ImportDXF(Tools::MakeStream(whole.substr(0, length)), 0); });
            EXPECT_TRUE(code == 0 || code == Error::InvalidFormat) << length << ": " << code;
        }
}
