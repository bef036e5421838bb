#include "Drawing.h"

#include "graphics/appearance/xfa/XFA.h"
#include "graphics/contexts/DrawingContext.h"
#include "pdf/annots/shapes/Shapes.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocumentEx.h"
#include "platform/Application.h"

#include <cstdio>

namespace QV {

namespace {

const CColorValue Red(ColorKind::RGB, {1, 0, 0}), Green(ColorKind::RGB, {0, 1, 0}), Blue(ColorKind::RGB, {0, 0, 1});

class CBlueSquare final : public XFA::IDrawNode {
public:
    XFA::ObjectKind GetKind() const override { return XFA::ObjectKind::Draw; }
    XFA::Presence GetPresence() const override { return XFA::Presence::Visible; }
    bool IsPrintable() const override { return true; }
    std::optional<XFA::Border> GetBorder() const override { return std::nullopt; }
    qv_rect GetRect() const override { return {20, 0, 10, 10}; }
    XFA::Margins GetMargins() const override { return {}; }
    XFA::Font GetFont() const override { return {}; }
    XFA::Para GetPara() const override { return {}; }
    qv_matrix GetTransform() const override { return {}; }
    std::optional<XFA::Caption> GetCaption() const override { return std::nullopt; }
    XFA::Value GetValue() const override { return XFA::RectangleValue{{}, XFA::Fill{.color = Blue}}; }
};

class CFormPage final : public XFA::IPage {
public:
    XFA::ObjectList GetObjects() const override { return {&square_}; }

private:
    CBlueSquare square_;
};

ISmartPtr<PDF::IDocumentEx> MakeDocument(IAppFactory& factory)
{
    const ISmartPtr<PDF::IDocumentEx> document = factory.CreatePDFDocument();
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->AddPage();
    page->SetMediaBox({0, 0, 30, 10});
    const ISmartPtr<PDF::IAnnot> square = page->GetAnnots()->CreateItem(PDF::AnnotationType::Square);
    square->SetRect({10, 0, 10, 10});
    QueryInterface<PDF::IFilledShape>(square)->SetInteriorColor(Green);
    return document;
}

} // namespace

void DrawPicture(IApplication& application)
{
    IAppFactory& factory = application.GetFactory();
    for (const auto kind : {Graphics::ContextKind::Drawing, Graphics::ContextKind::Window}) {
        const ISmartPtr<Graphics::IDrawingContextEx> context = factory.CreateDrawingContext(kind);
        context->CreateBitmapTarget({30, 10}, {});
        const ISmartPtr<PDF::IDocumentEx> document = MakeDocument(factory);
        const ISmartPtr<PDF::IPageEx> page = document->GetPages()->GetPage(0);
        const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 72);
        for (bool remains = page->Draw(*context, &matrix, 0, PDF::IPage::AllAnnotations); remains;)
            remains = context->ContinueRendering(false);
        context->DrawRectangle({0, 0, 10, 10}, {.color = Red}, false);
        context->DrawXFAPage(CFormPage(), nullptr, 0);
        const auto picture = context->CreateBitmapData();
        const std::uint8_t* row = picture->GetRow(5);
        for (const int x : {5, 15, 25}) std::printf("%02x%02x%02x ", row[4 * x], row[4 * x + 1], row[4 * x + 2]);
    }
    std::puts("");
}

} // namespace QV
