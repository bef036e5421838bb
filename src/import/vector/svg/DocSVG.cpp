// What a document does with SVG drawings.
#include "codecs/cryptography/Hashes.h"
#include "import/vector/svg/Fragment.h"
#include "import/vector/svg/Importer.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/ImportBudget.h"
#include "platform/Log.h"

#include <algorithm>

namespace QV::PDF {

static ISmartPtr<IXOForm> ImportDrawing(IDOMService& document, XML::Node& root, std::int32_t resolution,
                                        const qv_size& size, std::uint32_t options, ILoadProvider* loader)
{
    const CDepthGuard nesting(document.GetCache<SDrawingImports>().depth, SVG::Limits::NestedDrawings);
    const SImportOptions given{resolution > 0 ? double(resolution) : 72, size, options, loader};
    const CImportBudget budget(document);
    return CSVGImporter(document, root, given, *budget).Import();
}

namespace {

/// Notes what is being read, as long as it lives.
class COpenFile {
public:
    /// Code 0x4005 for a drawing that shows itself, which would go on until the budget is used up.
    COpenFile(std::vector<std::string>& files, IStream& file) : files_(files)
    {
        Encoders::CEncoderSHA hasher(1);
        std::string digest = Encoders::DigestStream(hasher, file);
        file.Rewind();
        if (std::ranges::find(files_, digest) != files_.end()) ThrowError(Error::InvalidFormat);
        files_.push_back(std::move(digest));
    }
    ~COpenFile() { files_.pop_back(); }
    COpenFile(const COpenFile&) = delete;
    COpenFile& operator=(const COpenFile&) = delete;

private:
    std::vector<std::string>& files_;
};

} // namespace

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
    const COpenFile file(GetService().GetCache<SDrawingImports>().files, *stream);
    SVG::CFragment drawing;
    drawing.Load(*stream);
    const ISmartPtr<IXOForm> form = drawing.IsFormula()
                                        ? ImportMathMLNode(drawing.GetRoot())
                                        : ImportSVG(drawing.GetRoot(), resolution, size, options, loader);
    if (!form) ThrowError(Error::InvalidFormat);
    return form;
}

} // namespace QV::PDF
