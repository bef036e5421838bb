// Notes, stamps, attached files and sounds.
#include "pdf/annots/icons/Icons.h"
#include "pdf/annots/media/Sounds.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/FileRef.h"
#include "platform/graphics/BitmapData.h"

#include "pdf/annots/AnnotatedPage.h"

using namespace QV;
using namespace QV::PDF;
using Tools::LoadPage;

namespace {

template<class T>
std::string Number(T value)
{
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

std::string Chunk(const std::string& name, const std::string& bytes)
{
    return name + Number(std::uint32_t(bytes.size())) + bytes + std::string(bytes.size() % 2, '\0');
}

std::string MakeWave(std::uint16_t format, std::uint16_t channels, std::uint16_t block, std::uint16_t bits,
                     const std::string& samples, const std::string& extension = {})
{
    std::string header = Number(format) + Number(channels) + Number(std::uint32_t(8000)) +
                         Number(std::uint32_t(8000 * block)) + Number(block) + Number(bits);
    if (!extension.empty()) header += Number(std::uint16_t(extension.size())) + extension;
    const std::string body = Chunk("LIST", "odd") + Chunk("fmt ", header) + Chunk("data", samples);
    return "RIFF" + Number(std::uint32_t(body.size() + 4)) + "WAVE" + body;
}

std::string ReadSamples(const ISound& sound)
{
    const StreamPtr target = CreateMemoryStream();
    sound.GetSoundStream()->GetSamples(target);
    return ReadWholeStream(*target);
}

} // namespace

TEST(Icons, StandUprightInTheirOwnSize)
{
    for (const int rotation : {0, 90, 180, 270}) {
        const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Stamp/Rect[100 200 300 400]>>"
                                                  "<</Subtype/Text/F 28/Rect[100 200 300 400]/C[1 0 0]/CA .5>>"
                                                  "<</Subtype/Stamp/Rect[100 200 300 400]/Name/SBApproved>>",
                                                  "/Rotate " + std::to_string(rotation));
        const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
        for (std::uint32_t index = 0; index < 3; ++index) {
            const auto icon = annotations->GetItem(index);
            icon->UpdateAppearance();
            const bool is_note = index == 1;
            const qv_rect rect = *icon->GetRect();
            const ISmartPtr<IXOForm> form = icon->GetAppearance();
            qv_rect box = form->GetBBox();
            box.Transform(form->GetMatrix());
            EXPECT_TRUE(qv_rect(0, 0, rect.GetSize()).IsEqual({0, 0, box.GetSize()}, 0.001)) << rotation << index;
            // Notes are turned by whoever shows them, about their upper left corner.
            const qv_point corner = is_note || rotation == 0 ? qv_point(100, 400)
                                    : rotation == 90         ? qv_point(100, 200)
                                    : rotation == 180        ? qv_point(300, 200)
                                                             : qv_point(300, 400);
            EXPECT_TRUE(rect.ContainsPoint(corner)) << rotation << index;
            EXPECT_EQ(std::lround(form->GetMatrix().a), is_note || rotation == 0 ? 1 : rotation == 180 ? -1 : 0);
        }
    }
}

TEST(Icons, TurnWithTheirPageWhereTheFileHasNoPicture)
{
    const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Stamp/Rect[100 200 300 400]>>");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const auto get_matrix = [&] {
        const auto stamp = QueryInterface<IAnnotEx>(page->GetAnnots()->GetItem(0));
        return CXOForm::FromObject(stamp->DrawAppearance(AppearanceKind::Normal))->GetMatrix();
    };
    EXPECT_EQ(get_matrix().a, 1);
    page->SetRotate(180);
    EXPECT_NEAR(get_matrix().a, -1, 1e-9);
    page->SetRotate(0);
    EXPECT_EQ(get_matrix().a, 1);
}

TEST(Icons, KeepTheirSizeInLargeRectangles)
{
    for (const int rotation : {0, 90, 180, 270}) {
        for (const std::string kind : {"Text", "Sound/F 28"}) {
            const ISmartPtr<CDoc> document =
                LoadPage("<</Rect[100 200 300 400]/Subtype/" + kind + ">>", "/Rotate " + std::to_string(rotation));
            const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
            const CAnnotInfo info(*page->GetDictionary().GetArray("Annots")->GetDictionary(0));
            const qv_rect shown = info.GetAppearance(page->GetBoxRect()).rect;
            EXPECT_EQ(info.GetShownRect(page->GetBoxRect()), shown) << "where it is clicked";
            EXPECT_LT(shown.width, 40);
            EXPECT_FALSE(document->GetProperties().IsModified());
            const auto icon = page->GetAnnots()->GetItem(0);
            icon->UpdateAppearance();
            EXPECT_TRUE(icon->GetRect()->IsEqual(shown, 0.001)) << rotation << kind;
        }
    }
}

TEST(Icons, HaveNamesOfTheirOwnToo)
{
    const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Text>><</Subtype/Stamp/Name/SBConfidential>>"
                                              "<</Subtype/FileAttachment/Name/Other>><</Subtype/Sound/Name/Mic>>");
    const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
    const auto note = QueryInterface<IStickyNote>(annotations->GetItem(0));
    EXPECT_EQ(note->GetIcon(), NoteIcon::Note);
    EXPECT_EQ(QueryInterface<IStamp>(annotations->GetItem(1))->GetIcon(), StampIcon::Confidential);
    const auto file = QueryInterface<IAttachment>(annotations->GetItem(2));
    EXPECT_EQ(file->GetIcon(), AttachmentIcon::Other);
    EXPECT_THROW(file->UpdateAppearance(), CException);
    EXPECT_THROW(file->SetIcon(AttachmentIcon::Other), CException);
    EXPECT_FALSE(file->GetFileSpec());
    EXPECT_EQ(QueryInterface<ISound>(annotations->GetItem(3))->GetIcon(), SoundIcon::Mic);
    EXPECT_FALSE(document->GetProperties().IsModified());
    note->SetIconName(u"comment");
    EXPECT_EQ(note->GetIcon(), NoteIcon::Other);
    note->SetIcon(NoteIcon::Star);
    EXPECT_EQ(note->GetIconName(), u"Star");
}

TEST(Icons, AreSharedByThoseThatLookTheSame)
{
    std::string notes;
    for (int count = 0; count < 1000; ++count) notes += "<</Subtype/Text/F 28/Rect[0 0 20 20]/C[1 0 0]/CA .5>>";
    const ISmartPtr<CDoc> document = LoadPage(notes);
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    // What was made for a look must not get into the file.
    page->RenderToBitmap({}, nullptr, 0, IPage::AllAnnotations);
    const auto annotations = page->GetAnnots();
    for (std::uint32_t index = 0; index < 1000; ++index) annotations->GetItem(index)->UpdateAppearance();
    EXPECT_EQ(annotations->GetItem(0)->GetAppearance(), annotations->GetItem(999)->GetAppearance());
    const StreamPtr file = CreateMemoryStream();
    document->SaveToStream(file);
    EXPECT_LT(file->GetSize(), 1'000'000u);
    const ISmartPtr<CDoc> saved = Tools::LoadPDF(file);
    EXPECT_TRUE(saved->GetPages()->GetPage(0)->GetAnnots()->GetItem(999)->GetAppearance());
}

TEST(Popups, SpeakForTheirAnnotation)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 6 0 R]>>", "<</Subtype/Text/Popup 5 0 R/Contents(A)/C[1]>>",
         "<</Subtype/Popup/Parent 4 0 R/Contents(B)>>", "<</Subtype/Popup/Parent 6 0 R>>"}));
    const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
    const auto window = QueryInterface<IPopup>(annotations->GetItem(1));
    EXPECT_EQ(QueryInterface<IMarkupAnnot>(annotations->GetItem(0))->GetPopup(), window);
    EXPECT_EQ(window->GetContents(), u"A");
    EXPECT_EQ(window->GetColor().GetCount(), 1u);
    EXPECT_FALSE(window->IsOpen());
    const auto own_parent = QueryInterface<IPopup>(annotations->GetItem(2));
    EXPECT_FALSE(own_parent->GetParent());
    EXPECT_THROW(own_parent->GetContents(), CException);
}

TEST(Sounds, ComeFromWaveFilesAndGoBack)
{
    struct SCase {
        std::string wave;
        /// As the document has them.
        std::string samples;
        std::u16string encoding;
        bool comes_back = true;
    };
    using namespace std::string_literals;
    const float floats[] = {0.5f, -0.5f, 2.f};
    // One block of one channel: two samples in the header, and two codes.
    const std::string block =
        "\0"s + Number(std::int16_t(16)) + Number(std::int16_t(100)) + Number(std::int16_t(50)) + "\x1F";
    const std::string coefficients =
        Number(std::uint16_t(4)) + Number(std::uint16_t(1)) + Number(std::int16_t(256)) + Number(std::int16_t(0));
    const SCase cases[] = {
        {MakeWave(1, 1, 1, 8, "\x80\x00\xFF"s), "\x00\x80\x7F"s, u"Signed"},
        {MakeWave(1, 2, 4, 16, "\x01\x02\x03\x04"s), "\x02\x01\x04\x03"s, u"Signed"},
        {MakeWave(1, 1, 3, 24, "\x01\x02\x03\x04\x05\x06"s), "\x03\x02\x01\x06\x05\x04"s, u"Signed"},
        {MakeWave(6, 1, 1, 8, "\x01\x02\x03"s), "\x01\x02\x03"s, u"ALaw"},
        {MakeWave(3, 1, 4, 32, {reinterpret_cast<const char*>(floats), sizeof floats}),
         "\x3F\xFF\xFF\xFF\xC0\x00\x00\x00\x7F\xFF\xFF\xFF"s, u"Signed", false},
        {MakeWave(2, 1, 8, 4, block, coefficients), "\x00\x32\x00\x64\x00\x74\x00\x64"s, u"Signed", false},
    };
    for (const SCase& test : cases) {
        const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Sound>>");
        const auto sound = QueryInterface<ISound>(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
        EXPECT_EQ(sound->GetSoundStream()->GetSampleRate(), 0u);
        EXPECT_FALSE(document->GetProperties().IsModified());
        sound->ImportWave(Tools::MakeStream(test.wave));
        EXPECT_EQ(ReadSamples(*sound), test.samples);
        EXPECT_EQ(sound->GetSoundStream()->GetEncoding(), test.encoding);
        EXPECT_EQ(sound->GetSoundStream()->GetSampleRate(), 8000u);
        if (!test.comes_back) continue;
        const StreamPtr file = CreateMemoryStream();
        sound->ExportWave(file);
        const std::string wave = ReadWholeStream(*file);
        const std::string samples = wave.substr(44);
        EXPECT_NE(test.wave.find(samples), std::string::npos);
        EXPECT_EQ(wave.substr(20, 16), test.wave.substr(test.wave.find("fmt ") + 8, 16));
    }
}

TEST(Sounds, RefuseWhatIsNone)
{
    const ISmartPtr<CDoc> document = LoadPage("<</Subtype/Sound>>");
    const auto sound = QueryInterface<ISound>(document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0));
    const std::string coefficients(8, '\1');
    for (const std::string& wave : {std::string("RIFF"), MakeWave(1, 0, 0, 8, "a"), MakeWave(1, 1, 8, 64, "a"),
                                    MakeWave(4, 1, 1, 8, "a"), MakeWave(2, 1, 0, 4, "a", coefficients),
                                    MakeWave(2, 1, 256, 4, "a", "\1\1"), MakeWave(1, 1, 1, 8, "a").substr(0, 40)})
        EXPECT_THROW(sound->ImportWave(Tools::MakeStream(wave)), CException);
    EXPECT_FALSE(document->GetProperties().IsModified());
    document->Reset();
    EXPECT_THROW(sound->GetSoundStream(), CException);
}
