/*
 * Turns the root element of an SVG drawing into a PDF form. The constructor checks the root and
 * enlarges the budget by the number of elements; Import then settles the size, turns the y axis
 * over, draws the content onto a surface and closes that as the form. A drawing whose size can't
 * be found is drawn all the same, and its box is taken from what it painted. Unusable sizes and
 * drawings with nothing to show end in InvalidFormat.
 */
#include "import/vector/svg/Importer.h"

#include "pdf/content/interpreter/ContentBounds.h"

namespace QV::PDF {

using SVG::Axis;

// Called in the initialiser list, so a wrong root is refused before the style tree is built from
// it.
static XML::Node& CheckRoot(XML::Node& root)
{
    if (!SVG::IsSvgElement(root)) ThrowError(Error::InvalidFormat);
    return root;
}

CSVGImporter::CSVGImporter(IDOMService& document, XML::Node& root, const SImportOptions& options,
                           SConversionBudget& budget)
    : document_(document),
      root_(CheckRoot(root)),
      options_(options),
      tree_(root, options.resolution, budget),
      budget_(budget)
{
    budget_.drawing.Add(tree_.GetSize() * SVG::Limits::DrawnPerElement);
}

/// The width or height of the whole drawing. Percentages need something that they refer to.
static std::optional<double> FindSide(const XML::Node& root, std::u16string_view name, const SVG::SLengths& lengths,
                                      Axis axis, double whole)
{
    const std::string text = SVG::GetAttribute(root, name).value_or("");
    // A percentage of an unknown side would come out as 0 and make the drawing invalid; as
    // nothing, it lets FindSize use the view box.
    return text.find('%') != text.npos && !(whole > 0) ? std::nullopt : lengths.Read(text, axis);
}

std::optional<qv_size> CSVGImporter::FindSize(const SVG::CStyle& style, const std::optional<qv_rect>& view_box) const
{
    const qv_size& whole = options_.size;
    const SVG::SLengths lengths{options_.resolution, whole, style.GetFontSize()};
    const std::optional<double> width = FindSide(root_, u"width", lengths, Axis::X, whole.width),
                                height = FindSide(root_, u"height", lengths, Axis::Y, whole.height);
    // Returned unchecked, even when a side is 0; Import refuses those.
    if (width && height) return qv_size(*width, *height);
    if (!view_box || !(view_box->width > 0 && view_box->height > 0)) {
        if (!width && !height) return {};
        // The other side is as long as its place.
        const qv_size size(width.value_or(whole.width), height.value_or(whole.height));
        return size.width > 0 && size.height > 0 ? std::optional(size) : std::nullopt;
    }
    // With a view box of 200 by 100, a width of 50 gives 50 by 25.
    const double ratio = view_box->width / view_box->height;
    if (width) return qv_size(*width, *width / ratio);
    if (height) return qv_size(*height * ratio, *height);
    if (!(whole.width > 0)) return view_box->GetSize();
    const double to_width = whole.width / view_box->width;
    // Fits the view box into the given size: 200 by 100 in 300 by 100 allows 1.5 and 1, so the
    // scale is 1. With only the width of 300 known it is 1.5.
    const double scale = whole.height > 0 ? std::min(to_width, whole.height / view_box->height) : to_width;
    return qv_size(view_box->width * scale, view_box->height * scale);
}

static qv_rect FindPaintedBox(IXOFormEx& form)
{
    const ISmartPtr<Content::CContentStream> content = form.GetContentStream();
    IStreamObject& stream = form.GetStream();
    const qv_rect box = form.GetBBox();
    // Keeps the present box when no bounds are found in the content.
    return Content::FindContentBounds(content, stream, stream.GetDictionary("Resources"), box).value_or(box);
}

ISmartPtr<IXOForm> CSVGImporter::Import()
{
    const SVG::StylePtr style = tree_.MakeElementStyle(tree_.GetRootStyle(), root_);
    const std::optional<qv_rect> view_box = SVG::ParseViewBox(SVG::GetAttribute(root_, u"viewBox").value_or(""));
    const std::optional<qv_size> size = FindSize(*style, view_box);
    if (size && !(size->width > 0 && size->height > 0)) ThrowError(Error::InvalidFormat);
    CSurface surface(document_);
    Content::CPDFGraphics& graphics = *surface;
    const qv_size viewport = size.value_or(options_.size);
    graphics.SaveState();
    if (size && !style->IsOverflowVisible()) graphics.Clip({0, 0, *size});
    // Puts the top of the drawing at the upper edge: with a height of 100, y = 0 goes to 100.
    // Without a size it turns about 0, and the painted box follows.
    graphics.ConcatTransform({1, 0, 0, -1, 0, size ? size->height : 0});
    if (const qv_matrix matrix = SVG::ReadTransformAttribute(root_); matrix.IsInvertible()) {
        graphics.ConcatTransform(matrix);
        // Marks the root as being drawn until the block ends, so a reference back to it isn't
        // drawn again.
        const CEntry entry(*this, root_);
        DrawViewBox(root_, {surface, viewport, 1, tree_.GetRootStyle()}, size, style);
    }
    graphics.RestoreState();
    FinishFonts();
    const std::optional<qv_rect>& painted = surface.GetPaintedBox();
    // A blank drawing with a size is valid unless pictures were left out. Without a size there
    // must be a painted box, which the next line relies on.
    if (!painted && (!size || lacks_pictures_)) ThrowError(Error::InvalidFormat);
    const ISmartPtr<IXOFormEx>& form = surface.FinishIn(size ? qv_rect({}, *size) : *painted);
    // Without a size of its own it is as large as what it shows.
    if (!size) form->SetBBox(FindPaintedBox(*form));
    return form;
}

} // namespace QV::PDF
