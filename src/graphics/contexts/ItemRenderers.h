// What other subsystems draw on our contexts. Each function is defined in the folder that does the work.
#pragma once

#include "graphics/contexts/Renderer.h"

#include "base/RefObject.h"

namespace QV::Content {
class IRichContentEx;
}
namespace QV::Controls {
class IControl;
struct ControlLook;
} // namespace QV::Controls
namespace QV::Viewer {
class IDynNote;
}
namespace QV::XFA {
class IPage;
}

namespace QV::Graphics {

class IDrawingContextEx;
class IInkImageEx;
class IPDFAnnotRenderer;

/// How the viewer wants a control or a note to be drawn.
struct ControlDrawing {
    const Controls::ControlLook& look;
    /// It is being edited, or it is selected.
    bool is_edited = false;
    /// Draws the looks of buttons and redaction marks, which are left out without it.
    IPDFAnnotRenderer* annotations = nullptr;
    /// The viewer has coloured the field already, so that its own background stays away.
    bool is_colored = false;
};

/// Draws one thing in one go.
class IItemRenderer {
public:
    virtual ~IItemRenderer() = default;
    /// Under the matrix on top of the context's own.
    virtual void Draw(const qv_matrix& matrix) = 0;
};
using ItemRendererPtr = std::unique_ptr<IItemRenderer>;

ItemRendererPtr CreateControlRenderer(IDrawingContextEx& context, Controls::IControl& control,
                                      const ControlDrawing& drawing);
/// For a note while the user draws it.
ItemRendererPtr CreateNoteRenderer(IDrawingContextEx& context, Viewer::IDynNote& note, const ControlDrawing& drawing);
ItemRendererPtr CreateInkRenderer(IDrawingContextEx& context, IInkImageEx& image);

RendererPtr CreateRichContentRenderer(IDrawingContextEx& context, Content::IRichContentEx& content);
/// The page must outlive the rendering.
RendererPtr CreateXFARenderer(IDrawingContextEx& context, const XFA::IPage& page);

} // namespace QV::Graphics
