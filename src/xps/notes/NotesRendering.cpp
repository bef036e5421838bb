/*
 * Draws a page and then its notes on top. The page content is rendered block by block; when it has
 * no more blocks, the notes are drawn together within that last call. Highlights become
 * translucent shapes and text notes an icon, both placed through the matrix kept from
 * StartRendering, which therefore has to come first.
 */
#include "xps/notes/NotesRendering.h"

#include "graphics/pages/PDFRendering.h"
#include "graphics/shapes/PathHelper.h"
#include "platform/App.h"
#include "xps/pages/ContentRenderer.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

namespace {

class CNotesRendering final : public Graphics::IRenderer {
public:
    CNotesRendering(Graphics::IDrawingContextEx& context, CPage& page, std::vector<ISmartPtr<IAnnot>> notes)
        : page_(&page),
          content_(page.CreateRendering(context)),
          options_(Graphics::MakePDFRenderOptions(context, 0)),
          target_(Graphics::CreateRenderTarget(context)),
          notes_(std::move(notes))
    {}

    void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) override
    {
        // Without a matrix the target's current transform is kept, taken before the page content
        // starts to draw and may change it.
        matrix_ = matrix ? *matrix : target_->GetTransform();
        content_->StartRendering(matrix, area, flags);
    }
    bool RenderNextBlock() override
    {
        // Notes wait until the content is finished, or later blocks could paint over them.
        if (content_->RenderNextBlock()) return true;
        for (const ISmartPtr<IAnnot>& note : notes_) DrawNote(*note);
        // The emptied list keeps a further call from drawing the notes twice, which would darken
        // the highlights.
        notes_.clear();
        return false;
    }
    std::uint32_t GetResultCode() const override { return content_->GetResultCode(); }

private:
    void DrawNote(IAnnot& note);
    void DrawHighlight(const qv_quad_list& quads, const CColorValue& color);
    void DrawIcon(const qv_point& place);

    ISmartPtr<CPage> page_;
    Graphics::RendererPtr content_;
    Graphics::PDFRenderOptions options_;
    Drawing::TargetPtr target_;
    qv_matrix matrix_;
    std::vector<ISmartPtr<IAnnot>> notes_;
};

void CNotesRendering::DrawNote(IAnnot& note)
{
    // This reference keeps the region alive while the quads, which belong to it, are in use.
    const Graphics::RegionPtr region = note.GetAnchorRegion();
    const qv_quad_list& quads = region->GetQuads();
    if (quads.empty()) return;
    if (const auto* highlight = dynamic_cast<const ITextMarkup*>(&note)) DrawHighlight(quads, highlight->GetColor());
    // The icon sits at the p1 corner of the last quad, on the end side of the marked text. Ink
    // notes match neither case and draw nothing.
    if (note.GetType() == NoteKind::Text) DrawIcon(quads.back().p1);
}

void CNotesRendering::DrawHighlight(const qv_quad_list& quads, const CColorValue& color)
{
    // One shape, which isn't darker where letters overlap.
    const Graphics::PathHelperPtr path = Graphics::CreatePathHelper();
    for (const qv_quad& quad : quads) path->AddQuad(quad);
    path->EndPath(true);
    const std::span<const float> parts = color.GetFloats();
    // The opacity is fixed at 0.3 and the colour's own alpha isn't used. Quads filled one by one
    // would cover 1 - 0.7 * 0.7 = 0.51 where two of them overlap.
    const Drawing::BrushPtr brush = Drawing::Brush::CreateSolid({parts[0], parts[1], parts[2], 0.3f});
    target_->SetTransform(matrix_);
    target_->FillGeometry(*path->GetGeometry(), *brush);
}

/// Read once for all.
XML::Node* GetIcon()
{
    // Loaded on the first call and then shared, so the tree must not be changed. If the stream is
    // missing, the document stays empty and DrawIcon draws nothing.
    static const XML::DocumentPtr icon = [] {
        XML::DocumentPtr document = MakeRef<XML::Document>();
        if (const StreamPtr data = CApp::Instance().OpenMainStorageStream(u"xps/sticky.xml")) document->Load(*data);
        return document;
    }();
    return icon->GetRoot();
}

void CNotesRendering::DrawIcon(const qv_point& place)
{
    XML::Node* icon = GetIcon();
    if (!icon) return;
    SPageDrawing drawing(page_->GetResources(), options_);
    // The translation comes first, so place is in page units: with a matrix that scales by 2,
    // place (100,50) puts the icon's origin at (200,100).
    const qv_matrix matrix = qv_matrix::Translation(place.x, place.y) * matrix_;
    CContentRenderer(drawing, *target_, CResourceStack(page_->GetResources()), {icon, {}}, true, matrix)
        .RenderNextBlock(0);
}

} // namespace

Graphics::RendererPtr CreateNotesRendering(Graphics::IDrawingContextEx& context, CPage& page,
                                           std::vector<ISmartPtr<IAnnot>> notes)
{
    return std::make_unique<CNotesRendering>(context, page, std::move(notes));
}

} // namespace QV::XPS
