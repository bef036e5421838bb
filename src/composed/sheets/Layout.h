// Sheets that show pages of other documents: booklets, posters, several pages on a sheet.
//
// Lengths are points. On a sheet x points to the right and y down, from its upper left corner. Objects that outlive
// their document answer code 0x4008 when they need it.
#pragma once

#include "base/Matrix.h"
#include "platform/documents/Document.h"

namespace QV {
class CColorValue;
}
namespace QV::Content {
class IRichContent;
}
namespace QV::Graphics {
class IBitmapData;
class IDrawingContextEx;
} // namespace QV::Graphics

namespace QV::Layout {

class IProvider;
enum class ProviderType : std::uint32_t;

constexpr std::uint32_t NoPage = 0xFFFFFFFF;

/// A drawing for sheets, behind their pages or over them: a background, a header. Many sheets may share one; texts with
/// page numbers say on each what they stand for there.
class IDecoElementEx : public IRefObject {
public:
    /// Where it is drawn: empty at first, with y down.
    virtual ISmartPtr<Content::IRichContent> GetContent() = 0;
    /// For a viewer: one page of that size, on which the visible part of the drawing shows under the matrix.
    virtual ISmartPtr<Viewer::IDocumentProvider> CreateViewable(const qv_size& page, const qv_rect& visible,
                                                                const qv_matrix* matrix) = 0;

protected:
    ~IDecoElementEx() = default;
};
using DecoPtr = ISmartPtr<IDecoElementEx>;

/// The place of one page on a sheet. It shows a page of the layout's source, or of a document of its own.
class IPlaceholderEx : public IRefObject {
public:
    /// `NoPage` where nothing shows, for instance because the source has fewer pages now.
    virtual std::uint32_t GetPageIndex() const = 0;
    /// A page of the source from now on. Code 0x4003 for one that isn't there.
    virtual void SetPageIndex(std::uint32_t index) = 0;
    /// What lies outside is cut off.
    virtual qv_rect GetRect() const = 0;
    /// Code 0x4007 for one that is less than a point wide or high.
    virtual void SetRect(const qv_rect& rect) = 0;
    /// From the page, in its own units, to the corner of the rectangle.
    virtual qv_matrix GetMatrix() const = 0;
    virtual void SetMatrix(const qv_matrix& matrix) = 0;
    virtual DecoPtr GetDecoBack() const = 0;
    virtual void SetDecoBack(const DecoPtr& decoration) = 0;
    virtual DecoPtr GetDecoOver() const = 0;
    virtual void SetDecoOver(const DecoPtr& decoration) = 0;
    /// Null where the layout's source shows.
    virtual ISmartPtr<IBaseDocument> GetDocument() const = 0;
    virtual ISmartPtr<Viewer::IDocumentProvider> GetViewable() const = 0;

protected:
    ~IPlaceholderEx() = default;
};

/// A sheet. Indexes that aren't there are code 0x4003.
class IPageEx : public IRefObject {
public:
    virtual double GetWidth() const = 0;
    virtual void SetWidth(double width) = 0;
    virtual double GetHeight() const = 0;
    virtual void SetHeight(double height) = 0;

    /// Drawn in this order.
    virtual std::uint32_t GetPlaceholderCount() const = 0;
    virtual ISmartPtr<IPlaceholderEx> GetPlaceholder(std::uint32_t index) const = 0;
    virtual ISmartPtr<IPlaceholderEx> AddPlaceholder() = 0;
    /// Shows a page of another document. Code 0x4007 for a document that shows this layout.
    virtual ISmartPtr<IPlaceholderEx> AddPlaceholderRef(const ISmartPtr<IBaseDocument>& document,
                                                        const ISmartPtr<Viewer::IDocumentProvider>& viewable,
                                                        std::uint32_t page) = 0;
    virtual void MovePlaceholder(std::uint32_t from, std::uint32_t to) = 0;
    virtual void RemovePlaceholder(std::uint32_t index) = 0;
    virtual DecoPtr GetDecoBack() const = 0;
    virtual void SetDecoBack(const DecoPtr& decoration) = 0;
    virtual DecoPtr GetDecoOver() const = 0;
    virtual void SetDecoOver(const DecoPtr& decoration) = 0;

    /// From the sheet to a view where its upper left corner, once it is turned, lies at (x, y).
    virtual qv_matrix GetPageMatrix(double zoom, std::int32_t rotation, double x, double y,
                                    double units_per_inch) const = 0;
    /// True while more remains, as `IDrawingContextEx::StartRendering`. Flags and annotation mask are for the pages.
    virtual bool Draw(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
                      std::uint32_t annotation_mask) = 0;
    virtual bool DrawForPrint(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
                              std::uint32_t annotation_mask) = 0;
    /// As large as the sheet under the matrix. Code 0x4007 for a size that no picture has. Without a colour
    /// the background is white.
    virtual ISmartPtr<Graphics::IBitmapData> RenderToBitmap(const CColorValue& background, const qv_matrix* matrix,
                                                            std::uint32_t flags, std::uint32_t annotation_mask) = 0;

protected:
    ~IPageEx() = default;
};

/// Without a source the document can't be shown, searched or printed (code 0x4008), only its sheets can.
class IDocument : public IBaseDocument {
public:
    virtual ISmartPtr<IBaseDocument> GetSource() const = 0;
    /// The sheets stay. Null takes the source away; code 0x4007 for a document that shows this layout.
    virtual void SetSource(const ISmartPtr<IBaseDocument>& document) = 0;

    // Indexes that aren't there are code 0x4003.

    virtual std::uint32_t GetPageCount() const = 0;
    virtual ISmartPtr<IPageEx> GetPage(std::uint32_t index) const = 0;
    virtual ISmartPtr<IPageEx> AddPage(double width, double height) = 0;
    virtual ISmartPtr<IPageEx> InsertPage(std::uint32_t index, double width, double height) = 0;
    virtual void MovePage(std::uint32_t from, std::uint32_t to) = 0;
    virtual void RemovePage(std::uint32_t index) = 0;
    /// `NoPage` for null and for sheets of others.
    virtual std::uint32_t GetPageIndex(const IPageEx* page) const = 0;
    /// Lets go of what the pages on a sheet keep only to be faster.
    virtual void CompactPage(std::uint32_t index) = 0;

    virtual DecoPtr CreateDecoElement() = 0;
    /// Makes sheets by a rule, see `composed/sheets/Providers.h`. Code 0x4006 for a type that isn't one.
    virtual ISmartPtr<IProvider> CreateProvider(ProviderType type) = 0;

    // Layouts in files. Code 0x4005 for what can't be read; nothing has changed then.

    /// The sheets, the settings of a rule, which may be null, and a copy of the source when it is a PDF document. Code
    /// 0x4006 when a sheet shows pages of another document.
    virtual void SaveLayout(const StreamPtr& output, const ISmartPtr<IProvider>& provider, bool with_source) = 0;
    /// Takes the place of all sheets, and of the source where the file has one. A file
    /// of `SaveProvider` has no sheets and is refused.
    virtual void LoadPages(const StreamPtr& input) = 0;
    /// Only the settings, for other documents.
    virtual void SaveProvider(const StreamPtr& output, const ISmartPtr<IProvider>& provider) = 0;
    /// Null where there are none.
    virtual ISmartPtr<IProvider> LoadProvider(const StreamPtr& input) = 0;

protected:
    ~IDocument() = default;
};

} // namespace QV::Layout
