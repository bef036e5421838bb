#include "pdf/content/xoforms/PictureForms.h"

#include "pdf/core/DocProps.h"
#include "pdf/core/document/MetafileFlags.h"
#include "platform/xml/XmlDocument.h"

namespace QV::PDF {

static bool IsSvg(IStream& file)
{
    try {
        XML::Document document;
        document.Load(file, true);
        const XML::Node* root = document.GetRoot();
        return root && root->GetLocalName() == u"svg";
    } catch (const CException&) {
        return false;
    }
}

static bool IsDxf(std::string_view start)
{
    return start.starts_with("AutoCAD Binary DXF") || start.find("SECTION") != start.npos;
}

ISmartPtr<IXOForm> MakePictureForm(CDocProps& document, const StreamPtr& file, const SDrawingOptions& options)
{
    constexpr std::uint64_t longest_start = 4096;
    const std::string start = ReadStreamPart(*file, 0, longest_start);
    const auto [resolution, size, flags, loader] = options;
    file->Rewind();
    if (start.find('<') != start.npos && IsSvg(*file))
        return document.ImportSVGStream(file, resolution, size, flags, loader);
    file->Rewind();
    if (std::string_view(start).substr(std::min<std::size_t>(start.size(), 40)).starts_with(" EMF"))
        return document.ImportEMF(file, resolution, MetafileFlag::Usual);
    if (IsDxf(start)) return document.ImportDXF(file, flags);
    return nullptr;
}

} // namespace QV::PDF
