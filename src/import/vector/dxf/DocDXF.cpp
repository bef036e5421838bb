// What a document does with drawings of CAD programs.
#include "import/vector/dxf/Importer.h"
#include "pdf/core/DocProps.h"
#include "platform/Log.h"

namespace QV::PDF {

ISmartPtr<IXOForm> CDocProps::ImportDXF(const StreamPtr& source, std::uint32_t)
{
    const StreamPtr stream = TakeHostStream(source);
    if (!stream) ThrowError(Error::InvalidParam);
    try {
        return CDXFImporter(GetService(), stream).Import();
    } catch (const CException&) {
        Log::WriteLine(2, "DXF import: unk exc");
        ThrowError(Error::InvalidFormat);
    }
}

} // namespace QV::PDF
