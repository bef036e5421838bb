// What a document does with SVG drawings.
#include "import/vector/svg/Fragment.h"
#include "import/vector/svg/Importer.h"
#include "pdf/core/DocProps.h"
#include "platform/Log.h"

namespace QV::PDF {

static ISmartPtr<IXOForm> ImportDrawing(IDOMService& document, XML::Node& root, std::int32_t resolution,
                                        const qv_size& size, std::uint32_t options, ILoadProvider* loader)
{
    const CDepthGuard nesting(document.GetCache<SDrawingImports>().depth, SVG::Limits::NestedDrawings);
    const SImportOptions given{resolution > 0 ? double(resolution) : 72, size, options, loader};
    return CSVGImporter(document, root, given).Import();
}

ISmartPtr<IXOForm> CDocProps::ImportSVG(XML::Node* root, std::int32_t resolution, const qv_size& size,
                                        std::uint32_t options, ILoadProvider* loader)
{
    if (!root) return nullptr;
    try {
        return ImportDrawing(GetService(), *root, resolution, size, options, loader);
    } catch (const CException& error) {
        Log::WriteLine(3, "SVG import failed: ", error.GetCode());
        return nullptr;
    }
}

ISmartPtr<IXOForm> CDocProps::ImportSVGStream(const StreamPtr& source, std::int32_t resolution, const qv_size& size,
                                              std::uint32_t options, ILoadProvider* loader)
{
    const StreamPtr stream = TakeHostStream(source);
    if (!stream) ThrowError(Error::InvalidParam);
    SVG::CFragment drawing;
    drawing.Load(*stream);
    const ISmartPtr<IXOForm> form = drawing.IsFormula()
                                        ? ImportMathMLNode(drawing.GetRoot())
                                        : ImportSVG(drawing.GetRoot(), resolution, size, options, loader);
    if (!form) ThrowError(Error::InvalidFormat);
    return form;
}

} // namespace QV::PDF
