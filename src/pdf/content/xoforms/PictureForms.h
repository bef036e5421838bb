// Drawings of any format as forms.
#pragma once

#include "pdf/content/xoforms/XOForm.h"

namespace QV {
class ILoadProvider;
}

namespace QV::PDF {

class CDocProps;

/// What the imports of `IDocResources` ask for.
struct SDrawingOptions {
    std::int32_t resolution = 0;
    qv_size size;
    std::uint32_t flags = 0;
    ILoadProvider* loader = nullptr;
};

/// Looks at the content, not at a name, for an SVG drawing, a metafile or a drawing of a CAD program. For files that are
/// no pictures of pixels (see `DecodeImage`). Null for what is none of them.
ISmartPtr<IXOForm> MakePictureForm(CDocProps& document, const StreamPtr& file, const SDrawingOptions& options);

} // namespace QV::PDF
