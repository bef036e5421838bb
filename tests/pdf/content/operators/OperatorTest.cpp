/*
 * Reads content with CContentReader and writes it back with WriteOperator, so that each case is a
 * pair of texts, before and after. The cases cover the normal form of numbers and spaces, operands
 * that don't fit, damaged input and the search for the end of inline images.
 */
#include "pdf/content/operators/ContentReader.h"
#include "pdf/core/writing/StreamWriter.h"

#include "TestTools.h"

#include <chrono>

using namespace QV;
using namespace QV::PDF;
using namespace QV::PDF::Content;

namespace {

std::string Rewrite(std::string_view content)
{
    // The heap holds the operators that the vector points to, so it has to outlive their use
    // below.
    OS::CClusterHeap heap;
    std::vector<IOperator*> operators;
    CContentReader reader(Tools::MakeStream(content), heap, nullptr);
    while (reader.ReadOperators(operators, 2)) {
    }
    // Damage has no text of its own, so an EX at the end stands for it in the expected results.
    if (!reader.IsSound()) operators.push_back(heap.New<Operator_EX>());
    const StreamPtr output = CreateMemoryStream();
    IStreamWriter writer(output);
    for (const IOperator* op : operators) WriteOperator(writer, *op);
    writer.Flush();
    return Tools::ReadAll(*output);
}

} // namespace

TEST(Operators, ReadAndWritten)
{
    // Surplus operands in front are dropped: 9 9 9 1 2 m keeps 1 2. Unknown words vanish without
    // counting as damage, while a broken array or dictionary does count.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"1 0 0 1 72 720 cm", "1 0 0 1 72 720 cm\n"},
        {"q BT/F1 12 Tf(a\\)b)Tj ET Q", "q\nBT\n/F1 12 Tf\n(a\\)b)Tj\nET\nQ\n"},
        {"[(a)-120(b) 5 /N]TJ", "[(a)-120(b)5/N]TJ\n"},
        {"0 0 m n 1 1 l f", "0 0 m\nn\n1 1 l\nf\n"},
        {"9 9 9 1 2 m", "1 2 m\n"},
        {".1 .2 .3 .4 .5 /P1 SCN", ".1 .2 .3 .4 .5/P1 SCN\n"},
        {"1 0 0 sc", "1 0 0 scn\n"},
        {"/Span<</MCID 0>>BDC /A /B DP EMC", "/Span<</MCID 0>> BDC\n/A/B DP\nEMC\n"},
        {"endstream 5 w hello 1 J", "5 w\n1 J\n"},
        {"0.0000787402 0 0 .5 --5 +3 cm", ".0000787402 0 0 .5 -5 3 cm\n"},
        // Letters are placed anew when a scale loses its last digit.
        {".24 0 0 4.1666665 840.95996 .12 cm", ".24 0 0 4.1666665 840.95996 .12 cm\n"},
        {"3.5e-05 -13.2 Td 2E2 1e3m 5EMC", ".000035 -13.2 Td\n200 1000 m\nEMC\n"},
        {"0 0 0 0 5 5 cm", "0 0 0 0 5 5 cm\n"},
        {"[3 2] 1.5 d % comment\n T* W*", "[3 2] 1.5 d\nT*\nW*\n"},
        {"1 2 (x)\" (y)'", "1 2(x)\"\n(y)'\n"},
        {"q [ 1 2", "q\nEX\n"},
        {"q <<##1>> 5 w Q", "q\n5 w\nQ\nEX\n"},
        {"BI/W 2 3 ID 0 0 m f EI 5 w", "5 w\nEX\n"},
    };
    for (const auto& [content, expected] : cases) EXPECT_EQ(Rewrite(content), expected) << content;
}

TEST(Operators, InlineImages)
{
    // Without a filter the size tells where the data end: 2 * 1 pixels of 3 bytes are 6, so the
    // first two EI are picture data. ASCII filters end at their own mark, even with EI right
    // behind it. For Flate an EI inside a word doesn't count, and if none follows, the rest of the
    // content is data.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"BI/W 2/H 1/CS/RGB/BPC 8 ID EI EI EI Q", "BI/BPC 8/CS/RGB/H 1/W 2 ID\nEI EI \nEI\nQ\n"},
        {"BI/W 4/H 2/IM true ID ab\nEI Q", "BI/H 2/IM true/W 4 ID\nab\nEI\nQ\n"},
        {"BI/W 9/H 9/F/Fl ID xEI y\nEI Q", "BI/F/Fl/H 9/W 9 ID\nxEI y\nEI\nQ\n"},
        {"BI/F/A85 ID 87cUR~> EI Q", "BI/F/A85 ID\n87cUR~>\nEI\nQ\n"},
        {"BI/F/A85 ID 87cUR~>EI Q", "BI/F/A85 ID\n87cUR~>\nEI\nQ\n"},
        {"BI/F/AHx ID 0E>EI Q", "BI/F/AHx ID\n0E>\nEI\nQ\n"},
        {"BI/F/Fl ID x Q 1 w", "BI/F/Fl ID\nx Q 1 w\nEI\nEX\n"},
    };
    for (const auto& [content, expected] : cases) EXPECT_EQ(Rewrite(content), expected) << content;
}
