// Each body moves to the folder that does its work.
#include "graphics/contexts/LaterRenderers.h"

namespace QV::Graphics {

RendererPtr CreateXPSRenderer(IDrawingContextEx&, XPS::IPageEx&)
{
    return nullptr;
}

} // namespace QV::Graphics
