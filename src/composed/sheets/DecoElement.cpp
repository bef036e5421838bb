/*
 * Makes decorations usable outside their sheet, as a one-page viewable or as a PDF form. The
 * viewable path runs from CDecoElement::CreateViewable to CDecoViewable, which draws the rich
 * content held by a small document of its own. That content is shared with the decoration, not
 * copied. The form path checks the decoration's content in GetDecoContent and then writes it into
 * a new form of the target.
 */
#include "composed/sheets/DecoElement.h"

#include "composed/sheets/LayoutDocument.h"
#include "graphics/contexts/DrawingContext.h"
#include "pdf/content/xoforms/XOForm.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"
#include "platform/documents/SearchProvider.h"

namespace QV::Layout {

namespace {

/// Holds the drawing for the viewer that shows it. There is nothing else to do with it.
class CDecoDocument final : public CBaseEventDocument<IBaseDocument> {
public:
    explicit CDecoDocument(const ISmartPtr<Content::CRichContent>& content) : content_(content) {}

    std::uint32_t GetKind() const override { return KindDecorationDocument; }
    // Null here and in the two methods below: the viewable already exists and owns this document,
    // so callers that start from the document must expect nothing.
    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override { return nullptr; }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return nullptr; }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget&) override { return nullptr; }
    void Reset() override {}
    const ISmartPtr<Content::CRichContent>& GetContent() const { return content_; }

private:
    ISmartPtr<Content::CRichContent> content_;
};

// Three things describe the view: page_ is the size reported, visible_ the area passed to the
// renderer, and matrix_ leads from the drawing to the page.
class CDecoViewable final : public Viewer::CBaseDocumentProvider {
public:
    CDecoViewable(const ISmartPtr<Content::CRichContent>& content, const qv_size& page, const qv_rect& visible,
                  const qv_matrix& matrix)
        : document_(MakeRef<CDecoDocument>(content)),
          page_(page),
          visible_(visible),
          matrix_(matrix)
    {}

    std::uint32_t GetUnitsPerInch() override { return 72; }
    std::uint32_t GetPageCount() override { return 1; }
    qv_size GetPageSize(std::uint32_t page) override
    {
        Check(page);
        return page_;
    }
    std::u16string GetPageLabel(std::uint32_t) override { return {}; }
    qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) override
    {
        Check(page);
        // The drawing is first put on its page, then the page is scaled, turned and placed. Page
        // units are points, so 96 units per inch at zoom 1.5 give a scale of 2.
        return matrix_ * PlaceTurned(page_, units_per_inch / 72 * zoom, rotation, x, y);
    }
    bool DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                  std::uint32_t flags) override
    {
        Check(page);
        return context.StartRendering(Graphics::CreateRichContentRenderer(context, *document_->GetContent()), &matrix,
                                      &visible_, flags);
    }
    bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                    std::uint32_t flags, std::uint32_t) override
    {
        return DrawPage(page, context, matrix, flags);
    }
    ISmartPtr<Content::IRichContentEx> GetPageContent(std::uint32_t, qv_rect& box, std::uint32_t) override
    {
        // Only the size of the visible area is reported; its offset is left out.
        box = {0, 0, visible_.width, visible_.height};
        return document_->GetContent();
    }
    ISmartPtr<IBaseDocument> GetSourceDocument() override { return document_; }

private:
    static void Check(std::uint32_t page)
    {
        if (page != 0) ThrowError(Error::OutOfRange);
    }

    ISmartPtr<CDecoDocument> document_;
    qv_size page_;
    qv_rect visible_;
    qv_matrix matrix_;
};

} // namespace

ISmartPtr<Viewer::IDocumentProvider> CDecoElement::CreateViewable(const qv_size& page, const qv_rect& visible,
                                                                  const qv_matrix* matrix)
{
    // Texts with page numbers say nothing until they have been asked.
    layout_.Get().PrepareDecoration(*this, {});
    // Must follow the preparation, which works on the same content that the viewable will draw.
    // Without a matrix the default one is used.
    return MakeRef<CDecoViewable>(content_, page, visible, matrix ? *matrix : qv_matrix());
}

ISmartPtr<Content::CRichContent> GetDecoContent(IDecoElementEx& decoration)
{
    // Null content fails the cast as well and ends in the same error. The raw pointer outlives the
    // temporary it came from because a CDecoElement keeps its own reference.
    auto* content = dynamic_cast<Content::CRichContent*>(decoration.GetContent().Get());
    if (!content) ThrowError(Error::InvalidParam);
    return ISmartPtr<Content::CRichContent>(content);
}

ISmartPtr<PDF::IXOFormEx> CreateFormFromDeco(IDecoElementEx& decoration, PDF::IDOMService& target,
                                             Content::AutoTextFate auto_text)
{
    const ISmartPtr<Content::CRichContent> content = GetDecoContent(decoration);
    qv_rect box = content->GetObjectsBounds();
    // Straight lines may have none.
    if (!(box.width > 0)) box = {box.x - 0.5, box.y, 1, box.height};
    if (!(box.height > 0)) box = {box.x, box.y - 0.5, box.width, 1};
    ISmartPtr<PDF::IXOFormEx> form = PDF::CreateFormXObject(target, box);
    form->RCtoCS(*content, auto_text);
    // Carries over the content's base matrix, which the form needs to show the objects as the
    // decoration does.
    form->SetMatrix(content->GetBaseMatrix());
    return form;
}

qv_matrix PlaceTurned(const qv_size& size, double scale, std::int32_t rotation, double x, double y)
{
    // The remainder keeps its sign: 450 becomes 90 and -90 stays.
    const qv_matrix turned = qv_matrix::Scaling(scale, scale) * qv_matrix::Rotation(rotation % 360);
    // The turned bounds tell where the corner went. Something 100 by 200 at scale 2 covers 400 by
    // 200 after a quarter turn, and that box is moved to (x, y).
    qv_rect shown(0, 0, size.width, size.height);
    shown.Transform(turned);
    return turned * qv_matrix::Translation(x - shown.x, y - shown.y);
}

} // namespace QV::Layout
