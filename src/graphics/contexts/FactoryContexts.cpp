// Drawing contexts for hosts.
#include "graphics/contexts/WindowContext.h"
#include "platform/App.h"

namespace QV {

// Either context starts without a target, which has to be set before anything is drawn; a value
// outside both cases ends in InvalidParam.
ISmartPtr<Graphics::IDrawingContextEx> CAppFactory::CreateDrawingContext(Graphics::ContextKind kind)
{
    switch (kind) {
    case Graphics::ContextKind::Drawing: return MakeRef<Graphics::IDrawingContextEx>();
    case Graphics::ContextKind::Window: return MakeRef<Graphics::CWindowContext>();
    }
    ThrowError(Error::InvalidParam);
}

} // namespace QV
