// Hosts convert several documents at once, each on a thread of its own.
#include "fonts/matching/StandardFonts.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"
#include "platform/Application.h"
#include "platform/graphics/BitmapData.h"

#include <gtest/gtest.h>
#include <latch>
#include <thread>

using namespace QV;

namespace {

/// Pages whose fonts, pictures and character maps the process shares.
std::string MakeBusyFile()
{
    // F1 takes one byte for a letter, F2 two: the hex string is the three codes 0048, 0065 and
    // 006C. The matrix before Do makes the picture's unit square 50 by 50 points, with its lower
    // left corner at (10, 10).
    const std::string content = "BT /F1 24 Tf 20 100 Td (Hello) Tj /F2 12 Tf 0 30 Td <00480065006C> Tj ET "
                                "q 50 0 0 50 10 10 cm /P Do Q";
    const std::string picture(64 * 64 * 3, 'p');
    // The place in this list is the object's number, from 1 on, and the references count on it:
    // the contents are the fourth entry, the picture the fifth, the composite font the sixth.
    return Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<</Font<</F1<</Type/Font"
         "/Subtype/Type1/BaseFont/Helvetica>>/F2 6 0 R>>/XObject<</P 5 0 R>>>>>>",
         Tools::MakeStreamObject("", content),
         Tools::MakeStreamObject(
             "/Type/XObject/Subtype/Image/Width 64/Height 64/BitsPerComponent 8/ColorSpace/DeviceRGB", picture),
         "<</Type/Font/Subtype/Type0/BaseFont/MS-Mincho/Encoding/UniJIS-UCS2-H/DescendantFonts[<</Type/Font/Subtype"
         "/CIDFontType2/BaseFont/MS-Mincho/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>>>]>>"});
}

TEST(Threads, EachRendersItsOwnDocument)
{
    const std::string file = MakeBusyFile();
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([&file] {
            // A document lives for one round, so loading, drawing and releasing in one thread
            // overlap with all of these in the others.
            for (int round = 0; round < 20; ++round) {
                const ISmartPtr<PDF::IDocumentEx> document = EntryPoint()->GetFactory().CreatePDFDocument();
                document->LoadFromStream(Tools::MakeStream(file));
                const auto picture = document->GetPages()->GetPage(0)->RenderToBitmap({}, nullptr, 0, 0);
                EXPECT_EQ(picture->GetWidth(), 200u);
            }
        });
    // The threads read `file` by reference, and a thread that is destroyed before it is joined
    // ends the process.
    for (std::thread& thread : threads) thread.join();
}

/// Each letter has a font of its own, and all these are the same font of the packs.
std::string MakeFileOfManyFonts()
{
    std::string content = "BT 20 100 Td ", fonts;
    // FirstChar runs from 0 to 96 and then starts again, so it stays below 97, the code of the
    // letter that is drawn.
    for (int font = 0; font < 300; ++font) {
        const std::string name = "/F" + std::to_string(font);
        content += name + " 9 Tf (a) Tj ";
        fonts += name + "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar " + std::to_string(font % 97) + ">>";
    }
    return Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<</Font<<" + fonts + ">>>>>>",
         Tools::MakeStreamObject("", content + "ET")});
}

TEST(Threads, DocumentsGoToOthersWithTheirFonts)
{
    const std::string file = MakeFileOfManyFonts();
    const auto render = [](PDF::IDocumentEx& document) {
        const StreamPtr picture = CreateMemoryStream();
        document.GetPages()
            ->GetPage(0)
            ->RenderToBitmap({}, nullptr, 0, 0)
            ->SaveToStream(picture, Graphics::ImageContainer::PNG, 100);
        return Tools::ReadAll(*picture);
    };
    const ISmartPtr<IFontFile> shared = OpenStandardFont(u"Helvetica");
    // Release returns what is left after the AddRef before it, so the count is read without being
    // changed. The number means something only while no other thread holds or drops references.
    const auto count_references = [&] { return shared->AddRef(), shared->Release(); };
    const std::uint32_t references = count_references();
    for (int round = 0; round < 10; ++round) {
        std::vector<ISmartPtr<PDF::IDocumentEx>> documents(8);
        // All documents come from the same bytes, so the picture of the last one serves for all.
        std::string expected;
        for (auto& document : documents) {
            document = EntryPoint()->GetFactory().CreatePDFDocument();
            document->LoadFromStream(Tools::MakeStream(file));
            expected = render(*document);
        }
        // If the documents did not hold the shared font by now, the equal counts at the end of the
        // round would prove nothing.
        EXPECT_GT(count_references(), references);
        // Nobody draws before all eight threads have arrived, which makes the drawings overlap.
        std::latch all(std::ptrdiff_t(documents.size()));
        std::vector<std::thread> threads;
        for (auto& document : documents)
            threads.emplace_back([&] {
                all.arrive_and_wait();
                EXPECT_EQ(render(*document), expected);
                // The reference is to the vector's own element, which no other thread touches.
                // Clearing it here releases the document on this thread and not where it was
                // loaded.
                document = nullptr;
            });
        for (std::thread& thread : threads) thread.join();
        // One too few, and the font goes while others draw with it.
        ASSERT_EQ(count_references(), references);
    }
}

} // namespace
