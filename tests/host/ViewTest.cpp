// The program with a window, used by pointer and keys.
#include "Screen.h"
#include "TestTools.h"
#include "base/Unicode.h"
#include "pdf/PDFFiles.h"
#include "pdf/annots/shapes/Shapes.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"

#include <gtest/gtest.h>

#include <utility>

#include <unistd.h>

using namespace Tools;

namespace {

/// Everything happens in other programs, on a screen that this one has started.
class View : public ::testing::TestWithParam<bool> {
protected:
    void SetUp() override
    {
        if (!CScreen::Get()) GTEST_SKIP() << "no server for screens";
        const std::string manager = GetParam() ? "openbox >log 2>&1 & echo $! >> programs; sleep 1" : "true";
        ASSERT_TRUE(Do(manager));
    }
    void Open(const std::string& file) const
    {
        ASSERT_TRUE(Do("'" BUILD_FOLDER "/velantro' view '" + file +
                       "' >log 2>&1 & echo $! >> programs; timeout 20 xdotool search --sync --onlyvisible --name '" +
                       file + "' > window; sleep 1"));
    }
    void TearDown() override { Do("kill $(cat programs)"); }
    bool Do(const std::string& commands) const { return folder_.Run(commands); }
    /// Pointer and keys, in the window.
    void Use(const std::string& actions) const
    {
        ASSERT_TRUE(Do("w=$(head -1 window); xdotool " + actions)) << folder_.output;
    }
    std::string GetPicture() const
    {
        Do("xwd -silent -id $(head -1 window) | md5sum");
        return folder_.output;
    }
    /// The other program takes its time.
    template<class Condition>
    static bool WaitFor(Condition condition)
    {
        for (int tries = 0; tries < 50 && !condition(); ++tries) ::usleep(200'000);
        return condition();
    }
    /// What stands in the field for searching.
    std::string GetTypedText() const
    {
        Use(search + "key ctrl+a ctrl+c End");
        Do("timeout 5 xclip -o -selection clipboard");
        return folder_.output;
    }

    const std::string search = "mousemove --window $w 250 20 click 1 ";
    const std::string pages = "mousemove --window $w 400 400 click 1 ";
    CTempFolder folder_;
};

} // namespace

TEST_P(View, KeysGoWhereThePersonClickedLast)
{
    Open(TEST_FOLDER "/../samples/welcome.pdf");
    Use(search + "type abc");
    EXPECT_TRUE(WaitFor([&] { return GetTypedText() == "abc"; }));
    Use(pages);
    std::string picture;
    EXPECT_TRUE(WaitFor([&] { return std::exchange(picture, GetPicture()) == picture; }));
    Use("key x Down");
    EXPECT_TRUE(WaitFor([&] { return GetPicture() != picture; })) << "not scrolled";
    EXPECT_EQ(GetTypedText(), "abc");
    // Two clicks in a row select the word.
    Use(search + "key End type d");
    EXPECT_TRUE(WaitFor([&] { return GetTypedText() == "abcd"; })) << GetTypedText();
}

TEST_P(View, WhatWasEditedIsSaved)
{
    const std::string file = folder_.Write(
        "form.pdf", MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/Helv 12 Tf 0 g)>>>>",
                             "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 -200 400 200]/Annots[4 0 R 5 0 R 6 0 R]>>",
                             "<</Type/Annot/Subtype/Widget/P 3 0 R/FT/Tx/T(name)/Rect[0 120 400 200]>>",
                             "<</Type/Annot/Subtype/Text/P 3 0 R/Rect[30 47 50 67]/Popup 6 0 R>>",
                             "<</Type/Annot/Subtype/Popup/P 3 0 R/Parent 5 0 R/Rect[250 125 390 195]>>"}));
    Open("form.pdf");
    const std::string field = "mousemove --window $w 200 150 click 1 ", note = "mousemove --window $w 100 400 click 1 ";
    const auto get_size = [&] { return std::filesystem::file_size(file); };
    const auto old_size = get_size();
    // Who only looks changes nothing.
    Use(field + "key Tab sleep 0.5 key ctrl+s sleep 1");
    EXPECT_EQ(get_size(), old_size);

    Use(field + "type 'Ada Lovelace'");
    Use(note + "type 'Ask her'");
    // A stroke that stays, and one that is taken back.
    const std::string begin = "mousemove --window $w 500 350 mousedown 1 ", end = "mouseup 1 sleep 0.5 ";
    Use("key alt+d " + begin + "mousemove --window $w 600 450 " + end + begin + "mousemove --window $w 700 350 " + end +
        "key ctrl+z sleep 0.5 key ctrl+s");
    EXPECT_TRUE(WaitFor([&] { return get_size() > old_size; }));
    EXPECT_TRUE(Do("qpdf --check form.pdf && qpdf --json form.pdf > json && grep 'u:Ada Lovelace' json && "
                   "grep 'u:Ask her' json && pdftotext form.pdf - | grep 'Ada Lovelace'"))
        << folder_.output;
    const auto document = QV::PDF::CDoc::Create();
    document->LoadFromFile(QV::DecodePath(file), 0);
    const auto ink = document->GetPages()->GetPage(0)->GetAnnots()->GetItem(3);
    EXPECT_EQ(dynamic_cast<QV::PDF::IInkEx&>(*ink).GetStrokeCount(), 1u);
}

TEST_P(View, ClosingAsksWhatBecomesOfChanges)
{
    if (!GetParam()) GTEST_SKIP() << "nobody closes windows";
    const std::string file = folder_.Write(
        "form.pdf", MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/Helv 12 Tf 0 g)>>>>",
                             "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[4 0 R]>>",
                             "<</Type/Annot/Subtype/Widget/P 3 0 R/FT/Tx/T(name)/Rect[0 320 400 400]>>"}));
    const std::string field = "mousemove --window $w 200 150 click 1 ", close = "key alt+F4 sleep 1 ";
    const auto has_ended = [&] { return !Do("kill -0 $(tail -1 programs)"); };
    Open("form.pdf");
    Use(field + close);
    EXPECT_TRUE(WaitFor(has_ended)) << "asks though nothing has changed";

    // What is still being typed, in a field and on the page.
    Open("form.pdf");
    Use(field + "type Ada");
    Use(close + "key Escape sleep 0.5 key alt+b mousemove 300 400 mousedown 1 mousemove 400 450 mousemove 600 600 "
                "mouseup 1 sleep 0.5 type Lovelace");
    Use(close);
    EXPECT_FALSE(has_ended());
    Use("key Return");
    EXPECT_TRUE(WaitFor(has_ended));
    EXPECT_TRUE(Do("pdftotext form.pdf - | tr '\\n' ' ' | grep Ada.*Lovelace")) << folder_.output;
}

TEST_P(View, FilmsPlayOnTheirPage)
{
    ASSERT_TRUE(Do("gst-launch-1.0 -q videotestsrc num-buffers=45 ! openh264enc ! h264parse ! mp4mux ! filesink "
                   "location=film"));
    const std::string film = folder_.Read("film");
    // Its place is a corner; a link around it plays it, too.
    folder_.Write("film.pdf",
                  MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                           "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[6 0 R 4 0 R]>>",
                           "<</Type/Annot/Subtype/Screen/P 3 0 R/Rect[0 300 100 400]/A 7 0 R>>",
                           "<</Length " + std::to_string(film.size()) + ">>stream\n" + film + "\nendstream",
                           "<</Type/Annot/Subtype/Link/P 3 0 R/Rect[0 0 400 400]/Border[0 0 0]/A 7 0 R>>",
                           "<</S/Rendition/OP 0/AN 4 0 R/R<</S/MR/C<</S/MCD/CT(video/mp4)/D<</Type/Filespec/EF"
                           "<</F 5 0 R>>>>>>>>>>"}));
    Open("film.pdf");
    const std::string page = GetPicture();
    for (const std::string& place : {std::string("mousemove --window $w 60 100 click 1 "), pages}) {
        SCOPED_TRACE(place);
        Use(place);
        EXPECT_TRUE(WaitFor([&] { return GetPicture() != page; }));
        const std::string picture = GetPicture();
        EXPECT_TRUE(WaitFor([&] { return GetPicture() != picture; }));
        EXPECT_TRUE(WaitFor([&] { return GetPicture() == page; })) << "the film stays there";
    }
}

INSTANTIATE_TEST_SUITE_P(Managers, View, ::testing::Bool(),
                         [](const auto& info) { return info.param ? "WithWindowManager" : "Without"; });
