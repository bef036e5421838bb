/*
 * Checks how the transition of a page is read from its dictionary and written back, with the
 * options, the style and the durations. Each test builds a one-page document from the entries
 * under test and works on the transition object of that page. Options that the style can't have
 * are either refused or reduced to those it can have, and the tables say which.
 */
#include "pdf/navigation/PageTransition.h"

#include "pdf/PDFFiles.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

// Holds the document together with the transition of its only page, so that a test can change the
// one and look into the other. The entries are put into the page dictionary as they stand.
struct STransition {
    explicit STransition(const std::string& entries)
    {
        document = Tools::LoadPDF(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>",
                                                  "<</Type/Pages/Count 1/Kids[3 0 R]>>" + std::string(1000, ' '),
                                                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]" + entries + ">>"}));
        transition = document->GetPages()->GetPage(0)->GetTransition();
    }
    ISmartPtr<CDoc> document;
    ISmartPtr<IPageTransition> transition;
};

} // namespace

TEST(PageTransition, OptionsAreThoseOfTheStyle)
{
    // Marks a row in which setting must fail; no row expects it as options read back.
    constexpr std::uint32_t refused = 0xFFFF;
    // What the page has, the options read, those set, and those read then.
    const std::tuple<const char*, std::uint32_t, std::uint32_t, std::uint32_t> cases[] = {
        {"", 0, 0x10, refused},
        {"/Trans<</S/Blinds/Dm/V>>", 2, 4, refused},
        {"/Trans<</S/Split/M/O>>", 9, 6, 6},
        {"/Trans<</S/Wipe/Di -90>>", 0x70, 0x31, 0x30},
        {"/Trans<</S/Push/Di 1/M/O>>", 0x10, 0, refused},
        {"/Trans<</S/Fly/Di/None>>", 0, 0x38, 0x38},
        {"/Trans<</S/Fly/Di 270/M/O>>", 0x78, 0x34, 0x30},
        {"/Trans<</S/Fly/Di 315.5/M/I>>", 0x80, 0, 0},
        {"/Trans<</S/Dissolve/Di 90>>", 0, 0, refused},
    };
    // A refused value leaves the options as they were read. An accepted one may lose bits: Wipe is
    // given 0x31 and keeps 0x30, while Split keeps 6 in full.
    for (const auto& [entries, read, set, result] : cases) {
        STransition page(entries);
        const std::uint32_t options = page.transition->GetOptions();
        EXPECT_EQ(options, read) << entries;
        const std::uint32_t code = CodeOf([&] { page.transition->SetOptions(set); });
        EXPECT_EQ(code, result == refused ? Error::InvalidParam : 0) << entries;
        EXPECT_EQ(page.transition->GetOptions(), result == refused ? options : result) << entries;
    }
}

TEST(PageTransition, StylesComeBack)
{
    STransition page("/Dur 2.5");
    EXPECT_EQ(page.transition->GetStyle(), TransitionStyle::Replace);
    // The fraction of 2.5 is cut off. The effect lasts 1 although the page has no transition entry
    // to say so.
    EXPECT_EQ(page.transition->GetDuration(), 2u);
    EXPECT_EQ(page.transition->GetEffectDuration(), 1u);
    for (std::uint32_t style = 1; style <= 12; ++style) {
        page.transition->SetStyle(TransitionStyle(style));
        EXPECT_EQ(page.transition->GetStyle(), TransitionStyle(style));
    }
    page.transition->SetEffectDuration(3);
    EXPECT_EQ(page.transition->GetEffectDuration(), 3u);
    // This style is stored as the absence of the entry, so setting it removes what the loop and
    // the duration have written.
    page.transition->SetStyle(TransitionStyle::Replace);
    EXPECT_FALSE(page.document->GetPages()->GetPage(0)->GetDictionary().Get("Trans"));
    EXPECT_EQ(CodeOf([&] { page.transition->SetStyle(TransitionStyle::Unknown); }), Error::InvalidParam);
}
