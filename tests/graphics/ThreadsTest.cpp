// Hosts convert several documents at once, each on a thread of its own.
#include "pdf/PDFFiles.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"
#include "platform/Application.h"
#include "platform/graphics/BitmapData.h"

#include <gtest/gtest.h>
#include <thread>

using namespace QV;

namespace {

/// Pages whose fonts, pictures and character maps the process shares.
std::string MakeBusyFile()
{
    const std::string content = "BT /F1 24 Tf 20 100 Td (Hello) Tj /F2 12 Tf 0 30 Td <00480065006C> Tj ET "
                                "q 50 0 0 50 10 10 cm /P Do Q";
    const std::string picture(64 * 64 * 3, 'p');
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
            for (int round = 0; round < 20; ++round) {
                const ISmartPtr<PDF::IDocumentEx> document = EntryPoint()->GetFactory().CreatePDFDocument();
                document->LoadFromStream(Tools::MakeStream(file));
                const auto picture = document->GetPages()->GetPage(0)->RenderToBitmap({}, nullptr, 0, 0);
                EXPECT_EQ(picture->GetWidth(), 200u);
            }
        });
    for (std::thread& thread : threads) thread.join();
}

} // namespace
