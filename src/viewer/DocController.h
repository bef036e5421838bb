// Between a viewer and one kind of document.
#pragma once

#include "platform/documents/DocumentProvider.h"
#include "viewer/Tools.h"

namespace QV::Viewer {

/// Hosts know the numbers.
enum class ControllerKind : std::uint32_t { PDF = 0, XPS = 1, Other = 2 };

/// Draws the pages, and gives the document its pointer and keys when no tool uses them. The viewer makes one with each
/// document and holds it during each call. Points are pixels of the view, and pages exist.
class IViewerDocController : public IRefObject {
public:
    /// Draws the first block; true while more remains. `origin` is where the page's corner goes.
    virtual bool DrawPage(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_point& origin) = 0;
    /// What lies over pages and layer and changes often.
    virtual void DrawOverlay(Graphics::IDrawingContextEx& target) = 0;
    /// Then input passes the tool by.
    virtual bool IsEditing() const { return false; }
    virtual bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message) = 0;
    virtual bool OnKey(std::uint32_t key, std::uint32_t flags) = 0;
    /// The whole page at once. The matrix follows that of the page at zoom 1. With `draw_controls` fields look as in
    /// the view, and notes of the viewer are there.
    virtual void DrawPageImage(Graphics::IDrawingContextEx& context, std::int32_t page, const qv_matrix& matrix,
                               bool draw_controls) = 0;
    /// Shows where an object of the document leads to. Code 0x4008 for what leads nowhere.
    virtual void Navigate(IRefObject& object) = 0;
    virtual void SetFocused(bool focused) = 0;
    virtual bool ActivateObject(std::int32_t /*page*/, IRefObject& /*object*/, bool /*show*/)
    {
        ThrowError(Error::InvalidUse);
    }
    /// With the matrix from the text to the page as it is shown at zoom 1. Null without any.
    virtual ISmartPtr<CTextRegion> GetTextRegion(std::int32_t page, qv_matrix& matrix, std::uint32_t flags) = 0;
    /// `tool_mode` means that the document leaves the pointer alone. The tool isn't counted.
    virtual void SetTool(bool tool_mode, ITool* tool) = 0;
    /// The same after annotations or fields have come or gone.
    virtual void Refresh(bool tool_mode, ITool* tool) = 0;
    /// Some documents have a layer above their pages that is kept as long as this number stays; 0 for none.
    virtual std::uint64_t GetLayerNumber() { return 0; }
    /// Draws until its time is over, and answers whether more remains. Other targets and numbers begin anew.
    virtual bool DrawLayer(Graphics::IDrawingContextEx& /*target*/, bool /*begins*/) { return false; }
    /// The viewer lets go of it: what is still being edited is written into the document.
    virtual void Close() {}
    /// The document was loaded anew: all that belonged to it is of no use any more, and can't be asked.
    virtual void DropObjects() {}
    virtual ControllerKind GetControllerKind() const = 0;
    /// Something else is to be highlighted, or is already.
    virtual void OnHighlight(IRefObject* /*object*/, std::int32_t /*page*/, bool /*about_to_change*/) {}
    /// Selects a field or an annotation.
    virtual void NavigateTo(IRefObject& /*object*/, std::int32_t /*page*/) {}
    /// Where it lies on its page; null when that isn't known.
    virtual Graphics::RegionPtr GetObjectRegion(IRefObject& /*object*/, std::int32_t /*page*/) { return nullptr; }
    virtual double GetUnitsPerInch() const = 0;
    virtual IDocumentProvider& GetViewable() const = 0;
    virtual IBaseDocument& GetSourceDocument() const = 0;
    /// The page as objects, with its box and the matrix to the page as it is shown at zoom 1. Null where pages have
    /// none. Without `uses_matrix` objects answer their places on the page already.
    virtual ISmartPtr<Content::IRichContentEx> GetPageContent(std::int32_t page, qv_rect& box, qv_matrix& matrix,
                                                              std::uint32_t options, bool& uses_matrix) = 0;
    /// A page has come into the view, or has left it.
    virtual void OnPageEvent(const PageEvent&) {}
};

using DocControllerPtr = ISmartPtr<IViewerDocController>;

/// The one for this kind of document, which must outlive it.
DocControllerPtr CreateDocController(CCanvas& canvas, CViewerConfig& config, IBaseDocument& source,
                                     IDocumentProvider& document);

} // namespace QV::Viewer
