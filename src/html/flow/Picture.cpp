/*
 * Turns bitmaps, SVG, MathML and PDF forms into shared pictures with a size in points, and puts
 * such pictures on a page. A stream is tried as pixels first and read as XML when that gives none.
 * SVG and formulas both become forms and meet in `CreateFromForm`, which judges in one place
 * whether there is anything to show. A picture gets either its bitmap or its drawing, and
 * `DrawPicture` chooses its way by that.
 */
#include "html/flow/Picture.h"

#include "base/Ascii.h"
#include "content/documents/DocProvider.h"
#include "content/objects/RichComposite.h"
#include "content/objects/RichRaster.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Dom.h"
#include "platform/xml/XmlDocument.h"

namespace QV::XHTML {

using namespace Content;

constexpr double PointsPerInch = 72;

ImagePtr CXHTMLImage::Create(const StreamPtr& stream, double reference_width, ILoadProvider* loader,
                             CRCDocProvider& document, std::uint32_t resolution)
{
    const auto bitmap = MakeRef<CSharedBitmap>();
    SConversionBudget& budget = document.GetBudget();
    // Counted before anything is decoded, so that a stream that turns out to be no picture uses up
    // the budget, too.
    budget.AddPicture(stream->GetSize());
    bitmap->Load(stream, &budget.pixels);
    // A width of 0 means that no pixels came out of the stream, which may still be a drawing.
    if (bitmap->GetWidth()) return CreateFromBitmap(bitmap, resolution);
    budget.drawn_text.Take(stream->GetSize());
    const auto drawing = MakeRef<XML::Document>();
    // A blank between two words of a text may be all that stands between two elements.
    drawing->SetLoadOptions(XML::LoadOption::WhiteSpace);
    drawing->Load(*stream);
    XML::Node* root = drawing->GetRoot();
    if (!root || Ascii::ToLower(std::u16string(root->GetLocalName())) != u"svg") ThrowError(Error::InvalidFormat);
    return CreateFromSvg(*root, reference_width, loader, document);
}

ImagePtr CXHTMLImage::CreateFromSvg(XML::Node& root, double reference_width, ILoadProvider* loader,
                                    CRCDocProvider& document)
{
    constexpr std::int32_t resolution = 96;
    // From points to the units of the import: 360 points make 480. `CreateFromForm` gets the same
    // resolution and goes the other way.
    const double reference = reference_width * resolution / PointsPerInch;
    PDF::CDocProps& props = document.GetHolderDocument().GetDOMService().GetDocProps();
    // Nothing says how high its place is, so a drawing as wide as that keeps its proportions.
    return CreateFromForm(props.ImportSVG(&root, resolution, {reference, 0}, 0, loader), document, resolution);
}

ImagePtr CXHTMLImage::CreateFromFormula(XML::Node& formula, CRCDocProvider& document)
{
    const ISmartPtr<PDF::IXOForm> form =
        document.GetHolderDocument().GetDOMService().GetDocProps().ImportMathMLNode(&formula);
    const ImagePtr image = CreateFromForm(form, document);
    // Its baseline lies at 0.
    if (const qv_rect bounds = image ? form->GetBBox() : qv_rect(); bounds.height > 0)
        image->depth_share_ = std::clamp(-bounds.y / bounds.height, 0.0, 1.0);
    return image;
}

ImagePtr CXHTMLImage::CreateFromForm(const ISmartPtr<PDF::IXOForm>& form, CRCDocProvider& document, double resolution)
{
    const auto shown = QueryInterface<PDF::IXOFormEx>(form);
    if (!shown) return nullptr;
    qv_rect bounds = shown->GetBBox();
    bounds.Transform(shown->GetMatrix());
    // Put as a negation, so that NaN counts as empty, too.
    if (!(bounds.width > 0 && bounds.height > 0)) return nullptr;
    const auto image = MakeRef<CXHTMLImage>();
    image->drawing_ = document.CreateHolderItem(ISmartPtr<PDF::CDoc>(&document.GetHolderDocument()), *shown);
    // 96 units at a resolution of 96 make 72 points. `resolution` is a divisor here and must not
    // be 0.
    image->size_ = {bounds.width * PointsPerInch / resolution, bounds.height * PointsPerInch / resolution};
    return image;
}

ImagePtr CXHTMLImage::CreateFromBitmap(const ISmartPtr<CSharedBitmap>& bitmap, double resolution)
{
    const auto image = MakeRef<CXHTMLImage>();
    image->bitmap_ = bitmap;
    image->size_ = {bitmap->GetWidth() * PointsPerInch / resolution, bitmap->GetHeight() * PointsPerInch / resolution};
    return image;
}

void DrawPicture(CRichCollection& target, const CXHTMLImage& picture, const qv_rect& box)
{
    if (!picture.IsVector()) {
        const ISmartPtr<CSharedBitmap>& bitmap = picture.GetBitmap();
        auto& raster = target.Append<CRichRaster>();
        raster.SetPaint({.shared = bitmap});
        // Both directions have a scale of their own: 200 by 100 pixels in a box of 100 by 100 get
        // 0.5 and 1.
        raster.InitMatrix({box.width / bitmap->GetWidth(), 0, 0, box.height / bitmap->GetHeight(), box.x, box.y});
        return;
    }
    auto& drawing = target.Append<CRichComposite>();
    drawing.SetPaint({.content = picture.GetDrawing()});
    const qv_rect bounds = drawing.GetOwnBounds();
    // The smaller scale lets both sides fit: a drawing of 200 by 100 in a box of 100 by 100 gets
    // 0.5.
    const double scale = std::min(box.width / bounds.width, box.height / bounds.height);
    // In drawings y points up.
    const double x = box.x + (box.width - bounds.width * scale) / 2 - bounds.x * scale;
    // The place of the drawing's y = 0. With the numbers above and bounds that begin at 0 it is
    // (100 + 50) / 2 = 75, so the drawing reaches from 25 to 75.
    const double y = box.y + (box.height + bounds.height * scale) / 2 + bounds.y * scale;
    drawing.InitMatrix({scale, 0, 0, -scale, x, y});
}

} // namespace QV::XHTML
