// Every kind of object, made by hand on a page, and made elsewhere and pasted there: others see the same picture.
#include "pdf/content/Page.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/objects/StreamData.h"

#include "content/ContentTools.h"

#include <cmath>

using namespace QV;
using namespace QV::Content;

namespace {

/// Fills a page of 400 × 600. Places are counted in the view.
class CSampler {
public:
    explicit CSampler(CRichContent& content) : content_(content), objects_(content.GetObjects()) {}

    void AddAll()
    {
        AddBrushes();
        AddCurves();
        AddPictures();
        AddMasks();
        AddGroups();
        AddTexts();
    }

private:
    static CColorValue MakeColor(int red, int green, int blue)
    {
        CColorValue color(ColorKind::RGB8);
        color.GetBytes()[0] = std::uint8_t(red), color.GetBytes()[1] = std::uint8_t(green),
        color.GetBytes()[2] = std::uint8_t(blue);
        return color;
    }
    CRichVector& AddBox(double x, double y) { return Tools::AddBox(objects_, {x, y, 60, 40}); }

    template<class Brush>
    Brush& Make(BrushKind kind)
    {
        auto& brush = static_cast<Brush&>(content_.CreateBrush(kind));
        brush.SetMatrix(content_.GetViewMatrix().GetInverse());
        return brush;
    }
    static ISmartPtr<Graphics::IBitmapData> MakeWedge()
    {
        const auto picture = Graphics::CStreamBitmap::Create(16, 12, Graphics::PixelGrey8);
        for (std::uint32_t row = 0; row < 12; ++row) {
            std::uint8_t* bytes = picture->GetRow(row);
            for (std::uint32_t column = 0; column < 16; ++column)
                bytes[column] = std::uint8_t(row * 20 + (column < 4) * 30);
            picture->CommitRow(row);
        }
        return picture;
    }

    void AddBrushes()
    {
        IColorStops& stops = content_.CreateColorStops();
        stops.AddStop(0, MakeColor(255, 0, 0), 1);
        stops.AddStop(0.5, MakeColor(0, 255, 0), 1);
        stops.AddStop(0.5, MakeColor(0, 0, 0), 1);
        stops.AddStop(1, MakeColor(0, 0, 255), 1);
        auto& linear = Make<ILinearGradientBrush>(BrushKind::LinearGradient);
        linear.SetColorStops(stops);
        linear.SetStartPoint({10, 10});
        linear.SetEndPoint({70, 50});
        AddBox(10, 10).SetFillBrush(&linear);
        auto& radial = Make<IRadialGradientBrush>(BrushKind::RadialGradient);
        radial.SetColorStops(stops);
        radial.SetFirstCircle({{110, 30}, 0});
        radial.SetSecondCircle({{110, 30}, 25});
        radial.SetOpacity(0.5);
        AddBox(80, 10).SetFillBrush(&radial);
        for (int mode = 0; mode <= 4; ++mode) {
            auto& image = Make<IImageBrush>(BrushKind::Image);
            image.SetImage(MakeWedge());
            image.SetTileMode(TileMode(mode));
            image.SetViewport({10.0 + 70 * mode, 60, 16, 12});
            if (content_.IsYUp()) {
                image.SetMatrix(qv_matrix::Scaling(1, -1) * image.GetMatrix());
                image.SetViewport({10.0 + 70 * mode, -72, 16, 12});
            }
            AddBox(10 + 70 * mode, 60).SetFillBrush(&image);
        }
        const ISmartPtr<IRichContent> cell = content_.CreateSubContent(15, 10);
        Tools::AddBox(cell->GetObjects(), {0, 0, 8, 5});
        auto& pattern = Make<IPatternBrush>(BrushKind::Pattern);
        pattern.SetContent(*cell);
        pattern.SetTileMode(TileMode::Tile);
        pattern.SetMatrix(cell->GetViewMatrix() * content_.GetViewMatrix().GetInverse());
        CRichVector& tiled = AddBox(150, 10);
        tiled.SetFillBrush(&pattern);
        tiled.SetBlendMode(u"Multiply");
    }

    void AddCurves()
    {
        const qv_matrix forms[] = {
            {1, 0, 0, 1, 0, 0}, {0.8, 0.6, -0.6, 0.8, 0, 0}, {1, 0, 0.7, 1, 0, 0}, {1, 0, 0, -1, 0, 0}};
        double x = 50;
        for (const qv_matrix& form : forms) {
            auto& curve = Tools::Add<CRichVector>(objects_);
            IPath& path = content_.CreatePath();
            path.AddEllipse({-30, -15, 60, 30}, true, true);
            const ISmartPtr<IPathBuilder> builder = path.CreateBuilder();
            builder->BeginFigure({-20, 0});
            builder->ArcTo({0, 10});
            builder->BezierTo({10, 20}, {20, -20}, {25, 0});
            builder->EndFigure(false);
            path.Transform(form * qv_matrix::Translation(x, 140));
            curve.SetPath(path);
            IPen& pen = content_.CreatePen(3);
            IDashStyle& dashes = content_.CreateDashStyle();
            dashes.AddDash(8);
            dashes.AddDash(4);
            pen.SetDashStyle(dashes);
            pen.SetLineCap(PenCap::Round);
            curve.SetPen(&pen);
            curve.SetStrokeBrush(&content_.CreateSolidBrush(MakeColor(0, 90, 180)));
            curve.SetFillBrush(&content_.CreateSolidBrush(MakeColor(250, 220, 120)));
            x += 90;
        }
    }

    CRichRaster& AddPicture(double x, double y)
    {
        auto& picture = Tools::Add<CRichRaster>(objects_);
        picture.SetBitmap(MakeWedge());
        picture.Transform(qv_matrix::Scaling(4, 4) * qv_matrix::Translation(x, y));
        return picture;
    }
    void AddPictures()
    {
        AddPicture(10, 190);
        CRichRaster& masked = AddPicture(90, 190);
        auto& mask = Tools::Add<CRichRaster>(objects_);
        mask.SetBitmap(MakeWedge());
        masked.SetMask(&mask);
        objects_.Remove(objects_.GetCount() - 1);
        CRichRaster& clipped = AddPicture(170, 190);
        clipped.SetOpacity(0.5);
        AddPicture(250, 190).Transform(qv_matrix::Rotation(5));
    }

    void AddMasks()
    {
        CRichVector& masked = AddBox(10, 260);
        auto& mask = Tools::Add<CRichVector>(objects_);
        IPath& path = content_.CreatePath();
        path.AddEllipse({10, 260, 60, 40}, true, true);
        mask.SetPath(path);
        mask.SetFillBrush(&content_.CreateBrush(BrushKind::Solid));
        mask.SetMatrix({});
        masked.SetMask(&mask);
        objects_.Remove(objects_.GetCount() - 1);
        CRichVector& clipped = AddBox(80, 260);
        IPath& clip = content_.CreatePath();
        clip.AddEllipse({80, 260, 90, 60}, true, true);
        clipped.SetClipPath(&clip);
    }

    void AddGroups()
    {
        auto& group = Tools::Add<CRichGroup>(objects_);
        group.SetOpacity(0.6);
        Tools::AddBox(group.GetChildren(), {10, 320, 60, 40});
        auto& composite = Tools::Add<CRichComposite>(group.GetChildren());
        const ISmartPtr<IRichContent> inner = content_.CreateSubContent(80, 60);
        Tools::AddBox(inner->GetObjects(), {5, 5, 30, 10});
        auto& picture = Tools::Add<CRichRaster>(inner->GetObjects());
        picture.SetBitmap(MakeWedge());
        picture.Transform(qv_matrix::Translation(40, 30));
        composite.SetRichContent(*inner);
        composite.Transform(qv_matrix::Rotation(10) * qv_matrix::Translation(100, 310));
        group.Transform(qv_matrix::Translation(5, 0));

        double x = 200;
        for (const std::uint32_t kind : {22, 21, 23, 1}) {
            auto& shape = static_cast<CRichGroup&>(objects_.CreateShape(objects_.GetCount(), kind));
            shape.GetShape()->SetOrigin({x, 320});
            shape.GetShape()->SetSize({40, 25});
            shape.GetShape()->SetAngle(20);
            if (auto* box = dynamic_cast<IShapeRect*>(shape.GetShape())) box->SetCornerStyle(10);
            auto& outline = static_cast<CRichVector&>(shape.GetChildList().At(0));
            outline.SetPen(&content_.CreatePen(2));
            outline.SetStrokeBrush(&content_.CreateBrush(BrushKind::Solid));
            x += 48;
        }
    }

    CRichText& AddText(std::u16string_view letters, double size)
    {
        auto& text = Tools::Add<CRichText>(objects_);
        ITextStyle& style = content_.CreateDefaultTextStyle();
        style.SetFontSize(size);
        text.InsertText(0, letters, &style);
        return text;
    }
    void AddTexts()
    {
        AddText(u"HHH EEE\nLLL", 30).Transform(qv_matrix::Translation(10, 420));
        AddText(u"FFF", 40).Transform(qv_matrix::Rotation(20) * qv_matrix::Translation(200, 420));
        // What shows of a box is what letters cover.
        CRichVector& masked = AddBox(10, 500);
        CRichText& mask = AddText(u"EEE", 30);
        mask.SetMatrix(qv_matrix::Scaling(1, content_.IsYUp() ? -1 : 1) * qv_matrix::Translation(10, 530));
        masked.SetMask(&mask);
        objects_.Remove(objects_.GetCount() - 1);
    }

    CRichContent& content_;
    IRichCollection& objects_;
};

/// One empty page, turned and with its corner elsewhere.
ISmartPtr<PDF::CDoc> MakeDocument(int rotation)
{
    const ISmartPtr<PDF::CDoc> document = PDF::CDoc::Create();
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->AddPage();
    page->SetMediaBox(rotation % 180 ? qv_rect(20, 30, 600, 400) : qv_rect(20, 30, 400, 600));
    page->SetRotate(rotation);
    return document;
}

std::string Draw(const Tools::CTempFolder& folder, PDF::CDoc& document)
{
    const StreamPtr file = CreateMemoryStream();
    document.SaveToStream(file);
    folder.Write("page.pdf", Tools::ReadAll(*file));
    EXPECT_TRUE(folder.Run("qpdf --check page.pdf")) << folder.output;
    EXPECT_TRUE(folder.Run("mutool draw -q -r 72 -o page.ppm page.pdf")) << folder.output;
    return folder.Read("page.ppm");
}

/// The share of bytes that differ clearly.
double Compare(const std::string& first, const std::string& second)
{
    if (first.size() != second.size()) return 1;
    std::size_t different = 0;
    for (std::size_t index = 0; index < first.size(); ++index)
        different += std::abs(int(std::uint8_t(first[index])) - int(std::uint8_t(second[index]))) > 40;
    return double(different) / double(first.size());
}

} // namespace

TEST(RichObjects, LookTheSameHoweverTheyCameToTheirPage)
{
    const Tools::CTempFolder folder;
    std::string wanted;
    for (const int rotation : {0, 90, 180, 270}) {
        SCOPED_TRACE(rotation);
        const ISmartPtr<PDF::CDoc> made = MakeDocument(rotation), pasted = MakeDocument(rotation);
        const auto get_objects = [](PDF::CDoc& document) {
            return QueryInterface<CRichContent>(document.GetPages()->GetPage(0)->CreateRichContent(0));
        };
        CSampler(*get_objects(*made)).AddAll();
        const ISmartPtr<PDF::CDoc> written = MakeDocument(rotation);
        {
            CRCHolder holder;
            const ISmartPtr<CRichContent> source = holder.CreateRichContent(400, 600, 0);
            CSampler(*source).AddAll();
            get_objects(*pasted)->GetObjects().InsertCopies(0, source->GetObjects());

            const ISmartPtr<PDF::IXOFormEx> form =
                PDF::CreateFormXObject(written->GetDOMService(), {0, 0, source->GetBox().GetSize()});
            const auto drawing = MakeRef<PDF::Content::CPDFGraphics>(form->GetStream());
            WriteRichContent(*source, *drawing, {1, 0, 0, -1, 0, 600}, true);
            PDF::WriteStreamData(written->GetDOMService(), drawing->GetContentData(), &form->GetStream());
            const auto page = get_objects(*written);
            const auto content = QueryInterface<CRichContent>(form->CreateRichContent(0));
            Tools::Add<CRichComposite>(page->GetObjects()).SetRichContent(*content);
        }
        const std::string picture = Draw(folder, *made);
        if (wanted.empty()) wanted = picture;
        EXPECT_LT(Compare(picture, wanted), 0.002);
        EXPECT_LT(Compare(Draw(folder, *pasted), wanted), 0.002);
        EXPECT_LT(Compare(Draw(folder, *written), wanted), 0.002);
    }
}
