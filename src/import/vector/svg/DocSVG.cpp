// What a document does with SVG drawings.
#include "codecs/cryptography/Hashes.h"
#include "import/vector/svg/Fragment.h"
#include "import/vector/svg/Importer.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/ImportBudget.h"
#include "platform/Log.h"

#include <algorithm>

namespace QV::PDF {

namespace {

/// Notes what is being read, as long as it lives.
class COpenFile {
public:
    /// A drawing may show itself once, as in browsers. Code 0x4005 the next time, since there would be no end.
    COpenFile(std::vector<std::string>& files, IStream& file) : files_(files)
    {
        // Drawings are recognised by their content, since a stream has no name to go by.
        Encoders::CEncoderSHA hasher(1);
        const std::uint64_t start = file.GetPosition();
        std::string digest = Encoders::DigestStream(hasher, file);
        // Digesting reads the stream, and the same one is parsed afterwards.
        file.Seek(start);
        // Counts those still open: 0 for the first, 1 when it shows itself, 2 the next time, which
        // throws. Nothing has been added by then, so the list stays balanced although the
        // destructor won't run.
        if (std::ranges::count(files_, digest) > 1) ThrowError(Error::InvalidFormat);
        files_.push_back(std::move(digest));
    }
    // Removes the last entry, so these objects have to end in the reverse order of their creation.
    ~COpenFile() { files_.pop_back(); }
    COpenFile(const COpenFile&) = delete;
    COpenFile& operator=(const COpenFile&) = delete;

private:
    std::vector<std::string>& files_;
};

/// Pictures are known as long as the budget that paid for them: later a host may have changed them.
class CKnownPictures {
public:
    using Pictures = decltype(SDrawingImports::pictures);

    CKnownPictures(const CImportBudget& budget, Pictures& pictures) : budget_(budget), pictures_(pictures) {}
    ~CKnownPictures()
    {
        // Nested drawings share the budget of the outer one and leave the pictures to it.
        if (budget_.IsOwn()) pictures_.clear();
    }
    CKnownPictures(const CKnownPictures&) = delete;
    CKnownPictures& operator=(const CKnownPictures&) = delete;

private:
    const CImportBudget& budget_;
    Pictures& pictures_;
};

} // namespace

static ISmartPtr<IXOForm> ImportDrawing(IDOMService& document, XML::Node& root, std::int32_t resolution,
                                        const qv_size& size, std::uint32_t options, ILoadProvider* loader)
{
    const CDepthGuard nesting(document.GetCache<SDrawingImports>().depth, SVG::Limits::NestedDrawings);
    // A resolution of 0 or less means 72.
    const SImportOptions given{resolution > 0 ? double(resolution) : 72, size, options, loader};
    const CImportBudget budget(document);
    // Declared after the budget and so destroyed before it, because its destructor still asks the
    // budget.
    const CKnownPictures pictures(budget, document.GetCache<SDrawingImports>().pictures);
    return CSVGImporter(document, root, given, *budget).Import();
}

// Null for a missing root and for any CException, which is only logged. ImportSVGStream turns that
// null into an error again.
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
    // Lives until the import is done, so that drawings nested in this one find it in the list.
    const COpenFile file(GetService().GetCache<SDrawingImports>().files, *stream);
    // Only a drawing within another import pays for its size, from the budget already running.
    if (const CImportBudget budget(GetService()); !budget.IsOwn()) budget->drawn_text.Take(stream->GetSize());
    SVG::CFragment drawing;
    drawing.Load(*stream);
    // Resolution, size and options have no effect on formulas.
    const ISmartPtr<IXOForm> form = drawing.IsFormula()
                                        ? ImportMathMLNode(drawing.GetRoot())
                                        : ImportSVG(drawing.GetRoot(), resolution, size, options, loader);
    if (!form) ThrowError(Error::InvalidFormat);
    return form;
}

} // namespace QV::PDF
