// The viewer: brings together canvas, document, tool and host.
#pragma once

#include "viewer/DocController.h"
#include "viewer/canvas/AutoScroller.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

class CPagePainter;

/// Everything that its parts tell passes through here on the way to the host, who may answer with anything. So each
/// call holds what it works with, and asks afterwards whether that is still the present one.
class CViewer final : public CRefCounter<IViewer>, private IViewerEvents {
public:
    CViewer();
    ~CViewer() override;

    // IViewer

    ISmartPtr<IDocumentProvider> GetDocument() const override { return document_; }
    void SetDocument(IDocumentProvider* document) override;
    void ReplaceDocument(IDocumentProvider* document, std::int32_t page, bool keep_history) override;
    ISmartPtr<IViewerSnapshot> CreateSnapshot() override { return TakeSnapshot(); }
    void RestoreSnapshot(IViewerSnapshot* snapshot) override;
    std::uint32_t GetPageCount() const override { return canvas_.GetPageCount(); }

    std::uint32_t GetViewWidth() const override { return width_; }
    std::uint32_t GetViewHeight() const override { return height_; }
    void SetViewSize(std::uint32_t width, std::uint32_t height) override;
    bool Draw(Graphics::IDrawingContext* target, bool restart, const qv_rect* update) override;
    ISmartPtr<Graphics::IBitmapDataEx> GetViewImage() override;
    void Relayout(std::int32_t page, bool keep_position) override;
    void Refresh(bool drop_cache, bool notify) override;

    CCanvas& GetCanvas() override { return canvas_; }
    CViewerConfig& GetConfig() override { return config_; }
    std::uint32_t GetToolKind() const override { return tool_kind_; }
    void SetTool(std::uint32_t kind) override;
    void SetFocused(bool focused) override;
    bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnKey(std::uint32_t key, std::uint32_t flags) override;
    bool ActivateObject(std::int32_t page, IRefObject* object, bool show) override;
    void ActivateMedia(Media::IPlayerEx* player, std::int32_t page, const qv_rect* rect) override;
    ISmartPtr<Graphics::IBitmapDataEx> RenderPageImage(std::int32_t page, std::uint32_t width,
                                                       std::uint32_t height) override;
    void SetEventSink(IViewerEvents* sink) override;
    CUndoStack& GetUndoStack() override { return canvas_.GetUndoStack(); }

    // For the library

    /// With `fixed` hosts can't take another one: a window's viewer tells the window.
    void SetHostSink(IViewerEvents* sink, bool fixed);
    const ToolPtr& GetTool() const { return tool_; }
    /// Null without a document.
    const DocControllerPtr& GetController() const { return controller_; }
    void ForgetSnapshot(CViewerSnapshot& snapshot);
    /// The finished pages are kept in a picture: `Draw` only copies what has changed.
    bool NeedsBackBuffer() const;

private:
    void OnEvent(ViewerEvent& event) override;
    /// False for requests that end here.
    bool HandleEvent(ViewerEvent& event);
    void OnConfigured();

    // These two answer whether the host has left it at that.
    bool Attach(const ISmartPtr<IDocumentProvider>& document);
    bool Detach();
    void EndSnapshots();
    ISmartPtr<CViewerSnapshot> TakeSnapshot();

    /// The document leaves the pointer to the tool, or to the selection of thumbnails.
    bool IsToolMode() const { return tool_kind_ != ToolKind::None || config_.ShowsThumbnails(); }
    void TellToolToController();
    /// As a step of their own.
    void WriteEdits();
    /// Null while something else has the pointer.
    ToolPtr GetActiveTool() const;
    bool SendMouse(std::int32_t x, std::int32_t y, std::uint32_t message);
    bool SendMouseToTool(std::int32_t x, std::int32_t y, std::uint32_t message);
    bool SendMouseToDocument(std::int32_t x, std::int32_t y, std::uint32_t message);

    void DropPainting();
    bool PaintPages(Graphics::IDrawingContextEx& context);
    bool PaintBackBuffer(Graphics::IDrawingContextEx& context);
    bool PaintLayer();
    void CopyBackBuffer(Graphics::IDrawingContextEx& context, const qv_rect* update);
    void DrawOverlays(Graphics::IDrawingContextEx& context);

    std::uint32_t width_ = 0;
    std::uint32_t height_ = 0;
    CCanvas canvas_;
    CViewerConfig config_;
    CAutoScroller scroller_;

    IViewerEvents* sink_ = nullptr;
    bool is_sink_fixed_ = false;
    std::uint32_t tool_kind_ = ToolKind::None;
    ToolPtr tool_;
    ISmartPtr<IDocumentProvider> document_;
    DocControllerPtr controller_;
    /// Not counted: they belong to the history and to hosts.
    std::vector<CViewerSnapshot*> snapshots_;

    /// The pages, where what lies over them changes often. It shows the view as it was when it is outdated.
    ISmartPtr<Graphics::CBitmapContext> back_buffer_;
    bool is_outdated_ = true;
    bool is_painting_ = false;
    /// The same with the document's own layer; null without one.
    ISmartPtr<Graphics::CBitmapContext> layer_buffer_;
    /// Of the layer in it, 0 for other pages.
    std::uint64_t layer_number_ = 0;
    enum class Layer { Finished, /** More of it remains. */ Begun, /** The one before shows until then. */ Replaced };
    Layer layer_ = Layer::Finished;
    ISmartPtr<Graphics::CBitmapContext> own_context_;
    /// Not there unless pages are yet to be finished.
    std::shared_ptr<CPagePainter> painter_;
    /// Where it was drawn last, for comparing alone, and what was drawn over the pages there.
    const Drawing::Target* last_target_ = nullptr;
    const Graphics::CBitmapContext* last_source_ = nullptr;
    Drawing::PixelRect overlay_box_;
};

} // namespace QV::Viewer
