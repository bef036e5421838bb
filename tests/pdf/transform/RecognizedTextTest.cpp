#include "pdf/content/Page.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"
#include "platform/text/TextRecognizer.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Reads two lines in any picture, with letters of 10 × 20 pixels and a gap behind the second one.
struct CReader final : CRefCounter<ITextRecognizer, ITextRecognitionResult, ITextLineIterator> {
    std::uint32_t GetKind() const override { return 0; }
    std::uint32_t GetMinimumImageSize() const override { return smallest; }
    std::uint32_t GetRecognizerKind() const override { return kind; }
    ISmartPtr<ITextRecognitionResult> Recognize(Graphics::IBitmapDataEx&) override
    {
        return ISmartPtr<ITextRecognitionResult>(this);
    }
    qv_rect GetCharBox(std::uint32_t index) override
    {
        return qv_rect(10 * (index % 3) + (index % 3 == 2 ? 20 : 0), index < 3 ? 0 : 20, 10, 20);
    }
    ISmartPtr<ITextLineIterator> GetLines() override { return ISmartPtr<ITextLineIterator>(this); }
    std::u16string NextLine(qv_rect& box) override
    {
        box = {0, 20.0 * line, 50, 20};
        const std::u16string_view lines[] = {first, u"end", u""};
        return std::u16string(lines[std::min(line++, 2)]);
    }
    void Reset() override { line = 0; }

    std::u16string first = u"abc";
    std::uint32_t smallest = 10, kind = 1;
    int line = 0;
};

} // namespace

TEST(RecognizedText, LiesOverItsLetters)
{
    const std::string content = "0 50 -100 0 150 10 cm /I Do";
    const std::string samples(50 * 40 / 8 + 40, 'x');
    for (const std::u16string_view line :
         {u"abc", u"a\u0416c", u"日本語", u"한국어", u"שלו", u"مرح", u"ไทย", u"日हไ"}) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R/Resources<</XObject<</I 5 0 R>>>>>>",
             Tools::MakeStreamObject("", content),
             Tools::MakeStreamObject("/Subtype/Image/Width 50/Height 40/BitsPerComponent 1/ColorSpace/DeviceGray",
                                     samples)}));
        const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
        const auto reader = MakeRef<CReader>();
        reader->first = line;
        reader->kind = 2;
        EXPECT_EQ(Tools::CodeOf([&] { page->AddRecognizedText(reader.Get()); }), Error::InvalidParam);
        reader->kind = 1;
        reader->smallest = 41;
        page->AddRecognizedText(reader.Get());
        EXPECT_EQ(page->GetText(0), u"");
        reader->smallest = 40;
        page->AddRecognizedText(reader.Get());
        EXPECT_EQ(page->GetText(0).substr(0, 3), line);
        const ISmartPtr<CDoc> saved = Tools::Reopen(*document);
        for (const ISmartPtr<IPageEx>& shown : {page, saved->GetPages()->GetPage(0)}) {
            // The picture is turned and 50 points wide: its first line stands at the right edge of the upper half.
            const qv_quad_list letters = shown->GetTextGeometry(0, 0, 2);
            ASSERT_FALSE(letters.empty());
            qv_rect box = letters.front().GetBounds();
            for (const qv_quad& letter : letters) box.UnionInPlace(letter.GetBounds());
            // Fonts that are embedded may count other heights for a line.
            EXPECT_NEAR(box.x, 50, 5);
            EXPECT_NEAR(box.width, 50, 5);
            EXPECT_NEAR(box.y, 10, 1);
            EXPECT_NEAR(box.height, 40, 1);
        }
    }
}
