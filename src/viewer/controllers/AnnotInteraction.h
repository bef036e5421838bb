// Annotations and fields of a PDF document under the hands of a user.
#pragma once

#include "graphics/appearance/AnnotRenderer.h"
#include "graphics/appearance/controls/Controls.h"
#include "pdf/annots/Annots.h"
#include "viewer/controllers/AnnotFinder.h"
#include "viewer/controllers/PDFEvents.h"
#include "viewer/controllers/SignatureVerifier.h"

#include <functional>

namespace QV::Viewer {

/// Belongs to its document's controller.
///
/// The focus is what the canvas highlights: an annotation, or the control in which it is edited. `SetFocusObject` is
/// the one way to move it. Scripts of forms see the order of the events: down, blur, focus, up.
///
/// Kinds that are often edited lie above the page. All but the focused one make a layer, which whoever draws keeps
/// until its number changes.
class CAnnotInteraction final {
public:
    CAnnotInteraction(CCanvas& canvas, CViewerConfig& config, PDF::IDocumentEx& document);

    /// Those kinds, one bit each.
    static std::uint32_t GetLiveTypes();

    /// 0 when there is nothing to draw.
    std::uint64_t GetLayerNumber();
    bool DrawLayer(Graphics::IDrawingContextEx& target, bool begins);
    /// What is focused, and the windows of notes.
    void DrawOverlay(Graphics::IDrawingContextEx& target);
    /// The fields of one page as in the view, under another matrix.
    void DrawFields(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_matrix& matrix);

    // See `IViewerDocController`.

    bool IsEditing() const;
    bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message);
    bool OnKey(std::uint32_t key, std::uint32_t flags);
    void SetFocused(bool focused);
    bool ActivateObject(std::int32_t page, IRefObject& object, bool show);
    void SetTool(bool tool_mode, ITool* tool);
    void Refresh(bool tool_mode, ITool* tool);
    void OnHighlight(bool about_to_change);
    void NavigateTo(IRefObject& object, std::int32_t page);
    Graphics::RegionPtr GetObjectRegion(IRefObject& object, std::int32_t page) const;

    /// Writes what is being edited into the document, here and in the tool. The focus stays.
    void Commit();
    /// The document leaves the viewer. What is being edited is written first.
    void Close();
    /// The document was loaded anew: nothing that belonged to it can be asked any more.
    void DropObjects();

private:
    using ControlPtr = Controls::ControlPtr;
    using AnnotPtr = ISmartPtr<PDF::IAnnot>;
    /// An annotation that lies above its page, with the control in which it is edited, if it has one.
    struct Record {
        PDF::CObjectHandle<PDF::IDictionary> annotation;
        std::uint32_t type = 0;
        std::int32_t page = -1;
        ControlPtr control{};
    };
    class Painter;
    class LayerPainting;

    static bool IsPopup(const ControlPtr& control)
    {
        return control && control->GetControlKind() == Controls::ControlKind::Popup;
    }
    /// Shown only while somebody writes in it.
    static bool IsFreeText(const ControlPtr& control)
    {
        return control && control->GetControlKind() == Controls::ControlKind::FreeText;
    }
    static AnnotPtr ToAnnot(IRefObject* object);
    static AnnotPtr ToAnnot(PDF::IDictionary& annotation);
    const Record* FindRecord(const PDF::IAnnot& annotation) const;
    ControlPtr FindControl(const PDF::IAnnot& annotation) const;
    bool CanFocus(const PDF::IAnnot& annotation) const;

    void PrepareRecords(std::int32_t further_page = -1);
    void DropRecords(const std::function<bool(const Record&)>& is_dropped);
    void AddRecords(std::int32_t page);
    ControlPtr CreateControlFor(PDF::IDictionary& annotation, std::uint32_t type);
    void PreparePopup(Controls::IControlPopup& popup, const PDF::IAnnot& parent);
    void PlaceControl(Controls::IControl& control, std::int32_t page) const;
    void PlaceControls();

    AnnotPtr GetFocusObject() const;
    ControlPtr GetFocusControl() const;
    void SetFocusObject(const AnnotPtr& annotation, std::int32_t page);
    void SetFocusControl(const ControlPtr& control, std::int32_t page);
    void SetControlFocus(Controls::IControl& control, bool focused);
    void LeaveControl(Controls::IControl& control);
    void HidePopup(Controls::IControl& popup);
    void ShowPopup(const ControlPtr& popup);
    void SuspendTool(bool suspended);

    bool SendMouseToPopup(std::int32_t x, std::int32_t y, std::uint32_t message);
    bool SendMouse(std::int32_t x, std::int32_t y, std::uint32_t message);
    /// Nothing when others may have it as well.
    bool IsOnOpenNote(std::int32_t x, std::int32_t y);
    std::optional<bool> SendMouseToFocus(std::int32_t x, std::int32_t y, std::uint32_t message);
    bool PressControl(std::int32_t x, std::int32_t y, std::uint32_t message);
    void MoveOverControls(std::int32_t x, std::int32_t y, std::uint32_t message);
    void OnButton(std::int32_t x, std::int32_t y, std::uint32_t kind);
    void OnRelease(const AnnotPtr& found);
    void OnHover(std::int32_t x, std::int32_t y);
    void ApplyNextTool();
    bool SendKey(std::uint32_t key, std::uint32_t flags);
    /// Without a focused one it begins with the page in view, or backwards with the last one.
    bool FocusNextField(const PDF::IAnnot* focused, bool backwards);
    AnnotPtr FindField(std::int32_t page, const PDF::IAnnot* from, bool backwards) const;

    void RedrawLayer() { ++layer_; }
    void Redraw();

    CCanvas& canvas_;
    CViewerConfig& config_;
    PDF::IDocumentEx& document_;
    /// Of the load that all these objects belong to.
    ISmartPtr<CLifeMark> life_;
    const CPDFEvents events_;
    CAnnotFinder finder_;

    /// In the order in which they lie, fields on top.
    std::vector<Record> records_;
    /// The pages that have their records.
    std::vector<std::int32_t> pages_;
    /// The state of the canvas for which controls were placed.
    std::uint64_t placed_for_ = 0;
    std::uint64_t layer_ = 1;
    std::uint64_t document_change_ = 0;
    /// The part of the layer that is still to be drawn.
    std::shared_ptr<LayerPainting> painting_;

    /// Under the pointer, on which the button went down, and the control that the pointer is over.
    AnnotPtr hot_;
    AnnotPtr pressed_;
    ControlPtr hot_control_;
    /// A press has just opened the window of a note: its release doesn't close it.
    bool was_opened_by_press_ = false;

    CSignatureVerifier verifier_{[this] { Redraw(); }};

    bool is_tool_mode_ = false;
    ToolPtr tool_;
    /// While input is handled, another tool has to wait.
    int input_depth_ = 0;
    std::optional<std::pair<bool, ToolPtr>> next_tool_;
    /// Another one when all objects were dropped, so that who tells an event knows whether he may go on.
    std::uint64_t session_ = 0;
};

} // namespace QV::Viewer
