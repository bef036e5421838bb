// What hangs from the catalog of a PDF document, such as its pages and outlines, and what is made for it: pictures,
// forms and fonts.
#pragma once

#include "base/Geometry.h"
#include "platform/streams/Stream.h"

#include <string_view>

namespace QV {
class IBaseDocument;
class ILoadProvider;
namespace Graphics {
class IBitmapDataEx;
class IInkImageEx;
} // namespace Graphics
namespace Content {
class IRichContentEx;
}
namespace XHTML {
class ITextBox;
}
namespace XML {
class Node;
}
} // namespace QV

namespace QV::PDF {

class IArticles;
class IDictionary;
class IDocSecurity;
class IEmbeddedFilesEx;
class IFileRef;
class IFontEx;
class IFonts;
class IFormFieldsEx;
class IImages;
class ILabelsTreeEx;
class ILayersEx;
class ILogicalStructure;
class INamedDestsEx;
class IOptimizer;
class IOutlineItem;
class IPagesEx;
class IPortfolio;
class IRasterOptions;
class IXOForm;
class IXOImage;
enum class ImageFilter : std::uint32_t;

/// Pictures, forms and fonts for this document. Nothing of it shows before something draws it. Code 0x4007 when the
/// source is null or no `IStream`.
class IDocResources {
public:
    /// How pictures are compressed where nobody says so.
    virtual IRasterOptions& GetRasterOptions() = 0;
    /// While it is on, equal pictures are stored once. Off at first.
    virtual bool GetImageDeduplication() const = 0;
    virtual void SetImageDeduplication(bool is_on) = 0;

    /// None, Flate, CCITTFax or DCT; with Unknown the raster options choose. Code 0x4007 for others. What is to get a
    /// mask, or to become one, must not be `shared`: it would change every equal picture.
    virtual ISmartPtr<IXOImage> CreateImageFromBitmap(const ISmartPtr<Graphics::IBitmapDataEx>& bitmap,
                                                      ImageFilter compression, std::uint32_t quality,
                                                      bool shared = true) = 0;
    /// A JPEG or JPEG 2000 file, kept as it is. Code 0x4005 for others.
    virtual ISmartPtr<IXOImage> CreateImageFromStream(const StreamPtr& file, bool shared = true) = 0;
    /// Shows one picture, a pixel to a point. Code 0x4008 for one of another document.
    virtual ISmartPtr<IXOForm> CreateFormFromImage(const ISmartPtr<IXOImage>& image) = 0;
    /// An empty one; code 0x4007 unless both sizes are above 1.
    virtual ISmartPtr<IXOForm> CreateForm(double width, double height) = 0;
    /// One of the pictures that came in one file; the last one for a frame behind it.
    virtual ISmartPtr<IXOForm> CreateFormFromImageFrame(const ISmartPtr<Graphics::IBitmapDataEx>& first,
                                                        std::uint32_t frame, ImageFilter compression,
                                                        std::uint32_t quality) = 0;
    /// A page of any document that can be shown, upright and without its annotations. Null beyond the last page.
    virtual ISmartPtr<IXOForm> CreateFormFromPage(const ISmartPtr<IBaseDocument>& document, std::uint32_t page) = 0;

    /// To write new text with. An installed family; weight 100 to 900, slant 0 upright, 1 oblique, 2 italic, stretch 1
    /// to 9 with 5 for normal. `composite` takes text in any script.
    virtual ISmartPtr<IFontEx> CreateFontByFamily(std::u16string_view family, std::uint32_t weight, std::uint32_t slant,
                                                  std::uint32_t stretch, bool composite) = 0;
    /// From a font program; null for what is none.
    virtual ISmartPtr<IFontEx> CreateFontFromStream(const StreamPtr& program, bool composite) = 0;
    /// Puts the fonts into the file that it uses, cut to the glyphs in use: all, or those that this machine lacks.
    /// False when one of them could not be embedded; the others are.
    virtual bool EmbedFonts(bool all) = 0;
    virtual bool EmbedAllFonts() = 0;

    /// A width or height below 1 is that of the text. Page numbers stay up to date, see `IPageEx::UpdateAutoText`. Code
    /// 0x4008 for a box that has nothing to show, no room for its text, or a page number to be placed in no width. The
    /// flags say nothing yet.
    virtual ISmartPtr<IXOForm> CreateFormFromTextBox(const ISmartPtr<XHTML::ITextBox>& text, double width,
                                                     double height, std::uint32_t flags) = 0;
    /// Code 0x4005 for a drawing without bounds.
    virtual ISmartPtr<IXOForm> CreateFormFromInk(const ISmartPtr<Graphics::IInkImageEx>& ink) = 0;

    /// The drawing in a file of pen strokes.
    virtual ISmartPtr<IXOForm> ImportInk(const StreamPtr& source) = 0;

    /// An SVG drawing, with `resolution` units an inch; 0 stands for 72. The size counts where the drawing has none of
    /// its own, and percentages refer to it. Other files that it names come from `loader`, which may be null. What can't
    /// be read is left out; null when nothing can.
    virtual ISmartPtr<IXOForm> ImportSVG(XML::Node* root, std::int32_t resolution, const qv_size& size,
                                         std::uint32_t options, ILoadProvider* loader) = 0;
    /// The same from a file; a formula, too. Code 0x4005 where the other one answers null.
    virtual ISmartPtr<IXOForm> ImportSVGStream(const StreamPtr& source, std::int32_t resolution, const qv_size& size,
                                               std::uint32_t options, ILoadProvider* loader) = 0;

    /// A MathML formula in letters of 12 points, whose baseline lies at y 0. Null when it shows nothing.
    virtual ISmartPtr<IXOForm> ImportMathMLNode(XML::Node* formula) = 0;
    /// The same from a file, with code 0x4005 in place of null.
    virtual ISmartPtr<IXOForm> ImportMathMLXml(const StreamPtr& source) = 0;

    /// The lines, arcs and polylines of a CAD drawing, in its own units: they say nothing about how large it is on
    /// paper. Code 0x4005 for a malformed file, and for one with nothing but other things. The options say nothing yet.
    virtual ISmartPtr<IXOForm> ImportDXF(const StreamPtr& source, std::uint32_t options) = 0;

    /// A metafile, with EMF+ or without. A resolution of 0 gives the size that it says, others as many pixels an inch.
    /// `flags`: see `MetafileFlags.h`. Code 0x4008 unless more than 100 bytes follow the stream's position, 0x4005 for
    /// what is damaged.
    virtual ISmartPtr<IXOForm> ImportEMF(const StreamPtr& source, std::int32_t resolution, std::uint32_t flags) = 0;

protected:
    ~IDocResources() = default;
};

/// Belongs to its document and is gone when that is loaded anew.
class IDocCollections : public IDocResources {
public:
    /// Made when the document has none. Code 0x400B while a protected document is locked.
    virtual IDictionary& GetCatalog() = 0;
    virtual ISmartPtr<IPagesEx> GetPages() = 0;
    /// Null when the file uses the dictionary for something else.
    virtual ISmartPtr<ILayersEx> GetLayers() = 0;
    virtual IDocSecurity& GetSecurity() = 0;
    /// What the pages can show, and what their annotations can, if asked for. See `pdf/content/images/Pictures.h`.
    virtual ISmartPtr<IImages> GetImages(bool annotations) = 0;
    /// The same for fonts, and those that the form has ready. See `pdf/content/text/Fonts.h`.
    virtual ISmartPtr<IFonts> GetFonts(bool annotations) = 0;
    /// Stands nowhere yet. See `FileRef.h`.
    virtual ISmartPtr<IFileRef> CreateFileSpec() = 0;

    virtual ISmartPtr<IFormFieldsEx> GetFormFields() = 0;

    // Their interfaces stand in `pdf/navigation/`.

    virtual ISmartPtr<INamedDestsEx> GetNamedDests() = 0;
    /// The root above all bookmarks, whether there are any or not.
    virtual ISmartPtr<IOutlineItem> GetOutlines() = 0;
    virtual ISmartPtr<ILabelsTreeEx> GetPageLabels() = 0;
    virtual ISmartPtr<IEmbeddedFilesEx> GetEmbeddedFiles() = 0;
    /// Null when the document is none and `create` is not set.
    virtual ISmartPtr<IPortfolio> GetPortfolio(bool create) = 0;
    /// The files stay attached, without their folders.
    virtual void RemovePortfolio() = 0;
    virtual ISmartPtr<IArticles> GetArticles() = 0;
    /// Makes the document smaller, see `pdf/transform/cleaning/Optimizing.h`.
    virtual IOptimizer& GetOptimizer() = 0;
    /// See `LogObject.h`.
    virtual ISmartPtr<ILogicalStructure> GetLogicalStructure() = 0;
    /// Content that belongs to no page, for copying and pasting.
    virtual ISmartPtr<QV::Content::IRichContentEx> GetScratchRichContent() = 0;

    /// Leaves out of all fonts the widths and maps of glyphs that no page shows. False when not all could be searched,
    /// or when a font can't be trimmed; the others are.
    virtual bool TrimFonts() = 0;

protected:
    ~IDocCollections() = default;
};

} // namespace QV::PDF
