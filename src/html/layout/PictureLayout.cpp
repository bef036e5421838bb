// Pictures and drawings that are pages by themselves.
#include "codecs/images/ImageFiles.h"
#include "composed/ViewableImage.h"
#include "html/layout/XHTMLLayouter.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Dom.h"
#include "platform/xml/XmlDocument.h"

namespace QV::XHTML {

using namespace Content;

bool CXHTMLLayouter::PlacePicture(const CXHTMLImage& picture, CImportProps& props)
{
    const qv_size size = picture.GetSize(), column = props.GetColumnSize();
    CRichCollection* target = nullptr;
    double scale = 1;
    qv_point corner(props.GetColumnLeft(), props.GetTopMargin());
    if (props.HasFlag(ImportFlag::PageFromPicture) && !props.HasTwoColumns()) {
        if (doc_loader_ && !doc_loader_->Continue(document_.GetPageCount())) return false;
        const qv_size page_size(corner.x + size.width + props.GetColumnRightInset(),
                                corner.y + size.height + props.GetBottomMargin());
        const ISmartPtr<CRichContent> page = document_.AddPage(page_size.width, page_size.height, false);
        DrawPageBackground(*page, page_size);
        target = &page->GetCollection();
    } else {
        const double fit = std::min(column.width / size.width, column.height / size.height);
        if (props.HasFlag(ImportFlag::ShrinkPictures | ImportFlag::PageFromPicture))
            scale = std::min(fit, 1.0);
        else if (props.HasFlag(ImportFlag::FitPictures))
            scale = fit;
        target = NextPage(props);
    }
    if (!target) return false;
    DrawPicture(*target, picture, {corner.x, corner.y, size.width * scale, size.height * scale});
    return true;
}

void CXHTMLLayouter::LayoutImage(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader)
{
    SetLoader(loader);
    CImportProps next = props;
    const std::vector<ISmartPtr<Graphics::IBitmapDataEx>> frames = ListFrames(Graphics::DecodeImage(stream));
    RegisterDocument({}, props);
    for (const ISmartPtr<Graphics::IBitmapDataEx>& frame : frames) {
        const auto picture = MakeRef<CSharedBitmap>();
        // A photograph stays the file that it is.
        if (frames.size() == 1) picture->Load(stream);
        if (!picture->GetWidth()) picture->SetBitmap(frame);
        double resolution = props.GetResolution();
        if (resolution <= 1) resolution = frame->GetResolution();
        if (resolution <= 1) resolution = 96;
        if (!PlacePicture(*CXHTMLImage::CreateFromBitmap(picture, resolution), next)) return;
    }
}

void CXHTMLLayouter::PlaceDrawing(const ISmartPtr<PDF::IXOForm>& form, const CImportProps& props, double resolution)
{
    const ImagePtr drawing = CXHTMLImage::CreateFromForm(form, document_, resolution);
    if (!drawing) ThrowError(Error::InvalidFormat);
    RegisterDocument({}, props);
    CImportProps next = props;
    PlacePicture(*drawing, next);
}

void CXHTMLLayouter::LayoutSvg(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader)
{
    document_.GetBudget().AddPicture(stream->GetSize());
    document_.GetBudget().drawn_text.Take(stream->GetSize());
    const auto source = MakeRef<XML::Document>();
    source->SetLoadOptions(XML::LoadOption::DocumentType | XML::LoadOption::CDATA);
    source->Load(*stream);
    XML::Node* root = source->GetRoot();
    if (!root || root->GetLocalName() != u"svg") ThrowError(Error::InvalidFormat);
    SetLoader(loader);
    const std::uint32_t resolution = props.GetResolution() ? props.GetResolution() : 72;
    const double scale = resolution / 72.0;
    const qv_size column(props.GetColumnWidth() * scale, props.GetContentHeight() * scale);
    PlaceDrawing(document_.GetHolderDocument().GetDOMService().GetDocProps().ImportSVG(root, std::int32_t(resolution),
                                                                                       column, 0, loader),
                 props, resolution);
}

void CXHTMLLayouter::LayoutMathML(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader)
{
    SetLoader(loader);
    PlaceDrawing(document_.GetHolderDocument().GetDOMService().GetDocProps().ImportMathMLXml(stream), props);
}

} // namespace QV::XHTML
