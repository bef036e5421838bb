// Metafiles on a page of their own.
#include "Formats.h"

#include "base/Unicode.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/document/DocCollections.h"
#include "pdf/core/document/MetafileFlags.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

PDFDocumentPtr OpenMetafile(const CArguments&, const std::string& file)
{
    const StreamPtr source = EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file));
    return ShowOnPage(
        file, [&](PDF::IDocResources& document) { return document.ImportEMF(source, 0, PDF::MetafileFlag::Usual); });
}

} // namespace Host
