// Shows PDF documents in a viewer.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"
#include "viewer/DocController.h"
#include "viewer/controllers/AnnotInteraction.h"

namespace QV::PDF {
class IDest;
}

namespace QV::Viewer {

/// Hears the events of its document before the host does.
class CPDFController final : public CRefCounter<IViewerDocController>, private IDocEvents {
public:
    // Both `document` and `viewable` are held by reference count; `canvas` and `config` are plain
    // references and have to outlive the controller.
    CPDFController(CCanvas& canvas, CViewerConfig& config, PDF::IDocumentEx& document, IDocumentProvider& viewable);
    ~CPDFController() override;

    bool DrawPage(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_point& origin) override;
    void DrawOverlay(Graphics::IDrawingContextEx& target) override;
    bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnKey(std::uint32_t key, std::uint32_t flags) override;
    void DrawPageImage(Graphics::IDrawingContextEx& context, std::int32_t page, const qv_matrix& matrix,
                       bool draw_controls) override;
    // Pages are gone to directly, other objects by way of `FindDest` and `GoToDest`. Objects that
    // can't lead anywhere by their type throw.
    void Navigate(IRefObject& object) override;
    void SetFocused(bool focused) override;
    // `matrix` is output: it leads from page units to the page as shown at zoom 1.
    ISmartPtr<CTextRegion> GetTextRegion(std::int32_t page, qv_matrix& matrix, std::uint32_t flags) override;
    void SetTool(bool tool_mode, ITool* tool) override;
    void Refresh(bool tool_mode, ITool* tool) override;
    ControllerKind GetControllerKind() const override { return ControllerKind::PDF; }
    double GetUnitsPerInch() const override { return PointsPerInch; }
    IDocumentProvider& GetViewable() const override { return *viewable_; }
    PDF::IDocumentEx& GetSourceDocument() const override { return *document_; }
    // `box`, `matrix` and `uses_matrix` are outputs. The box is in page units and hasn't been
    // transformed; `uses_matrix` comes back false.
    ISmartPtr<Content::IRichContentEx> GetPageContent(std::int32_t page, qv_rect& box, qv_matrix& matrix,
                                                      std::uint32_t options, bool& uses_matrix) override;
    void OnPageEvent(const PageEvent& event) override;
    bool IsEditing() const override { return interaction_.IsEditing(); }
    bool ActivateObject(std::int32_t page, IRefObject& object, bool show) override
    {
        return interaction_.ActivateObject(page, object, show);
    }
    void OnHighlight(IRefObject* object, std::int32_t page, bool about_to_change) override;
    void NavigateTo(IRefObject& object, std::int32_t page) override { interaction_.NavigateTo(object, page); }
    Graphics::RegionPtr GetObjectRegion(IRefObject& object, std::int32_t page) override
    {
        return interaction_.GetObjectRegion(object, page);
    }
    std::uint64_t GetLayerNumber() override { return interaction_.GetLayerNumber(); }
    bool DrawLayer(Graphics::IDrawingContextEx& target, bool begins) override
    {
        return interaction_.DrawLayer(target, begins);
    }
    void Close() override { interaction_.Close(); }
    void DropObjects() override { interaction_.DropObjects(); }

private:
    static constexpr double PointsPerInch = 72;

    void OnEvent(IDocEvent& event) override;
    ISmartPtr<PDF::IPageEx> GetPage(std::int32_t page) const;
    // Null where the object is of a fitting type but names no place in this document.
    ISmartPtr<PDF::IDest> FindDest(IRefObject& object) const;
    // Failures that throw `CException` end in the log, so a broken destination leaves the view
    // where it is.
    void GoToDest(PDF::IDest& destination);

    CCanvas& canvas_;
    CViewerConfig& config_;
    // Declared before `events_` and `interaction_`, so it is destroyed after them: `events_` keeps
    // a bare reference to the same document. The destructor needs it too, to stop listening.
    const ISmartPtr<PDF::IDocumentEx> document_;
    const ISmartPtr<IDocumentProvider> viewable_;
    /// The host hears of what the document tells.
    const bool forwards_events_;
    const CPDFEvents events_;
    // Receives what isn't drawn or answered here, and commits open edits before saving and
    // printing.
    CAnnotInteraction interaction_;
};

} // namespace QV::Viewer
