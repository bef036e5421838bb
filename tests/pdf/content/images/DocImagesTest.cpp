// Pictures and forms that hosts put into a document.
#include "base/Unicode.h"
#include "codecs/images/StreamBitmap.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/images/Images.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/StreamData.h"

using namespace QV;
using namespace QV::Graphics;
using namespace QV::PDF;

namespace {

/// `noise` spreads the values: 0 is plain white.
ISmartPtr<IBitmapDataEx> MakeBitmap(std::uint32_t width, std::uint32_t height, PixelFormat format, std::uint32_t noise)
{
    const auto bitmap = CStreamBitmap::Create(width, height, format);
    const CBitmapRows rows(*bitmap);
    std::uint32_t value = 1;
    for (std::uint32_t y = 0; y < height; ++y) {
        std::uint8_t* row = bitmap->GetRow(y);
        for (std::uint64_t x = 0; x < GetStride(width, format); ++x) {
            // The sequence starts from 1 on each call, so equal arguments give equal bytes, on
            // which the tests for shared pictures rely. The upper bits are used because the low
            // ones of such a generator repeat quickly.
            value = value * 1664525 + 1013904223;
            // A noise of 9 gives values from 247 to 255.
            row[x] = std::uint8_t(noise ? 255 - (value >> 16) % noise : 255);
        }
        bitmap->CommitRow(y);
    }
    return bitmap;
}

} // namespace

TEST(DocImages, CompressionFitsThePicture)
{
    CDom dom;
    CDocProps& document = dom.GetDocProps();
    IRasterOptions& options = document.GetRasterOptions();
    // Unknown leaves the choice of the filter to the document. The options set below add up, so
    // the order of the expectations matters.
    const auto choose = [&](std::uint32_t width, PixelFormat format, std::uint32_t noise) {
        return document.CreateImageFromBitmap(MakeBitmap(width, 200, format, noise), ImageFilter::Unknown, 0)
            ->GetFilter();
    };
    EXPECT_EQ(choose(200, PixelRGB24, 200), ImageFilter::Flate);
    options.SetDCTForRGB(true);
    EXPECT_EQ(choose(200, PixelRGB24, 200), ImageFilter::DCT);
    // The height is 200 as before, so the width of 99 alone rules out DCT: both sides have to
    // reach the smallest size.
    EXPECT_EQ(choose(99, PixelRGB24, 200), ImageFilter::Flate);
    EXPECT_EQ(choose(200, PixelGrey8, 200), ImageFilter::Flate);
    // Plain white packs so well with Flate that the trial prefers it even with DCT switched on.
    // Once the trial is off, the same picture becomes DCT.
    EXPECT_EQ(choose(200, PixelRGB24, 0), ImageFilter::Flate);
    options.SetFlateTest(false);
    EXPECT_EQ(choose(200, PixelRGB24, 0), ImageFilter::DCT);
    options.SetDCTMinSize(20);
    // The limit is inclusive: a width of exactly 20 is enough.
    EXPECT_EQ(choose(20, PixelRGB24, 200), ImageFilter::DCT);

    const auto create = [&](ImageFilter filter) {
        document.CreateImageFromBitmap(MakeBitmap(40, 40, PixelRGB24, 9), filter, 75);
    };
    EXPECT_EQ(Tools::CodeOf([&] { create(ImageFilter::LZW); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { document.CreateImageFromBitmap(nullptr, ImageFilter::Flate, 75); }),
              Error::InvalidParam);
}

TEST(DocImages, EqualPicturesAreStoredOnce)
{
    CDom dom;
    CDocProps& document = dom.GetDocProps();
    const auto create = [&](std::uint32_t noise, bool shared = true) {
        return document.CreateImageFromBitmap(MakeBitmap(40, 40, PixelGrey8, noise), ImageFilter::Flate, 75, shared);
    };
    // Sharing is off until asked for. Both results live until the end of the expression, so their
    // addresses cannot match by chance.
    EXPECT_NE(create(9), create(9));
    document.SetImageDeduplication(true);
    const ISmartPtr<IXOImage> first = create(9);
    EXPECT_EQ(create(9), first);
    EXPECT_NE(create(8), first);
    // A caller who passes false gets an image of its own although an equal one is stored.
    EXPECT_NE(create(9, false), first);
    // Whoever changes it leaves the next caller alone.
    first->SetSoftMask(create(3).Get());
    EXPECT_NE(create(9), first);

    PDF::Content::CPDFGraphics graphics(*dom.GetObjectStorage().MakeDictionary());
    const auto bitmap = MakeBitmap(40, 40, PixelGrey8, 7), mask = MakeBitmap(40, 40, PixelGrey8, 5);
    const IStreamObject* plain = graphics.DrawImage(*bitmap);
    // The mask is part of what makes pictures equal. If it were set on the shared image, the plain
    // one drawn before would turn transparent too.
    const IStreamObject* masked = graphics.DrawImage(*bitmap, mask.Get());
    EXPECT_NE(plain, masked);
    EXPECT_FALSE(plain->Get("SMask"));
    EXPECT_EQ(graphics.DrawImage(*bitmap), plain);
}

TEST(DocImages, FormsShowOnePicture)
{
    CDom dom;
    CDocProps& document = dom.GetDocProps();
    const auto first = MakeBitmap(40, 30, PixelRGB24, 9), second = MakeBitmap(50, 20, PixelRGB24, 9);
    // The attachment is the next frame: 0 picks the first bitmap, and 0xFFFFFFFF below stands for
    // the last one, 50 by 20.
    first->SetAttachment(second);
    const auto form = QueryInterface<IXOFormEx>(document.CreateFormFromImageFrame(first, 0, ImageFilter::Flate, 75));
    EXPECT_EQ(form->GetBBox(), qv_rect(0, 0, 40, 30));
    const std::string content = Tools::ReadAll(*form->GetStream().GetDecodedData());
    // An image fills the unit square, so cm stretches it to 40 by 30, the size of the form's box.
    EXPECT_EQ(content, "q\n40 0 0 30 0 0 cm\n/I0 Do\nQ\n ") << content;
    EXPECT_EQ(document.CreateFormFromImageFrame(first, 0xFFFFFFFF, ImageFilter::Flate, 75)->GetBBox(),
              qv_rect(0, 0, 50, 20));

    CDom other;
    const auto foreign = other.GetDocProps().CreateImageFromBitmap(first, ImageFilter::Flate, 75);
    // An image belongs to the document that made it; a form elsewhere could not refer to it.
    EXPECT_EQ(Tools::CodeOf([&] { document.CreateFormFromImage(foreign); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { document.CreateForm(1, 100); }), Error::InvalidParam);
    // Fractions survive in the box, whereas 1 by 100 was refused above.
    EXPECT_EQ(document.CreateForm(1.5, 2)->GetBBox(), qv_rect(0, 0, 1.5, 2));
}

TEST(DocImages, OtherProgramsFindThem)
{
    CDom dom;
    dom.Load(Tools::MakeStream(Tools::MakePageFile()));
    CDocProps& document = dom.GetDocProps();
    document.SetImageDeduplication(true);
    document.GetRasterOptions().SetDCTForRGB(true);
    IDictionary& page = *document.GetPageList().at(0);
    PDF::Content::CPDFGraphics graphics(page);
    const auto draw = [&](const ISmartPtr<IBitmapDataEx>& bitmap) {
        const auto form = document.CreateFormFromImage(document.CreateImageFromBitmap(bitmap, ImageFilter::Unknown, 0));
        graphics.DrawXObject(QueryInterface<IXOFormEx>(form)->GetStream());
    };
    draw(MakeBitmap(120, 120, PixelRGB24, 99));
    draw(MakeBitmap(100, 50, PixelGrey1, 99));
    // Equal to the one before, so it is drawn again but stored once, and two images are counted
    // below.
    draw(MakeBitmap(100, 50, PixelGrey1, 99));
    // The surface does not put its content into the page by itself. Without this entry the saved
    // page would show nothing.
    page.Set("Contents", dom.GetObjectStorage().MakeReference(WriteStreamData(dom, graphics.GetContentData())));
    ASSERT_EQ(document.GetImages(false)->GetCount(), 2u);
    EXPECT_TRUE(document.GetImages(false)->GetItem(1)->IsRaster());
    const Tools::CTempFolder folder;
    dom.SaveToFile(FromUtf8(folder / "out.pdf"), false);
    // The fields kept are width, height, encoding and object number. sort -u merges repeated uses
    // of one object, and only then is the number cut off. Had the small picture been stored twice,
    // its line would appear twice.
    ASSERT_TRUE(
        folder.Run("pdfimages -list out.pdf | tail -n +3 | awk '{print $4,$5,$9,$11}' | sort -u | cut -d' ' -f-3"));
    EXPECT_EQ(folder.output, "100 50 image\n120 120 jpeg\n");
}

TEST(DocImages, ImportsCheckTheirSource)
{
    CDom dom;
    CDocProps& document = dom.GetDocProps();
    const StreamPtr drawing = Tools::MakeStream(std::string(101, 'x'));
    EXPECT_EQ(Tools::CodeOf([&] { document.ImportEMF(drawing, 96, 0); }), Error::InvalidFormat);
    // Takes the stream off its start. The same bytes now give InvalidUse and not InvalidFormat, so
    // the position is checked before the format.
    drawing->Seek(1);
    EXPECT_EQ(Tools::CodeOf([&] { document.ImportEMF(drawing, 96, 0); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { document.ImportEMF(nullptr, 96, 0); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { document.ImportSVGStream(nullptr, 96, {}, 0, nullptr); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { document.ImportDXF(drawing, 0); }), Error::InvalidFormat);
}
