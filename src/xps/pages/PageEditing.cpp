// Changes of pages as a whole.
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/text/TextBuilder.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/markup/MarkupText.h"
#include "xps/package/Elements.h"
#include "xps/pages/Links.h"

namespace QV::XPS {

/// What an element shows, with all that readers may choose among.
static std::vector<XML::Node*> ListContent(const XML::Node& parent)
{
    std::vector<XML::Node*> content;
    std::vector<const XML::Node*> open{&parent};
    while (!open.empty()) {
        const XML::Node* container = open.back();
        open.pop_back();
        for (XML::Node* child = container->GetFirstChild(); child; child = child->GetNextSibling()) {
            const std::u16string_view name = child->GetLocalName();
            if (name == u"AlternateContent" || name == u"Choice" || name == u"Fallback") open.push_back(child);
            if (name == u"Canvas" || name == u"Path" || name == u"Glyphs") content.push_back(child);
        }
    }
    return content;
}

/// Puts a matrix behind those that the children of an element have.
static void TransformChildren(const CResourceStack& scope, SMarkup parent, const qv_matrix& matrix)
{
    for (XML::Node* child : ListContent(*parent.node)) {
        const qv_matrix own = scope.ReadTransform({child, parent.folder}, u"RenderTransform").value_or(qv_matrix());
        if (XML::Node* property = FindPropertyElement(*child, u"RenderTransform")) child->RemoveChild(*property);
        child->SetAttribute(u"RenderTransform", FormatMatrix(own * matrix));
    }
}

/// Moves all that the page shows into a canvas.
static void GatherInCanvas(XML::Node& root, const qv_matrix& matrix, std::u16string_view name)
{
    XML::Node* resources = FindPropertyElement(root, u"Resources");
    if (resources) root.MoveAfter(nullptr, *resources);
    XML::Node* canvas = root.InsertChild(resources, GetNameIn(root, u"Canvas"));
    if (!name.empty()) canvas->SetAttribute(u"Name", name);
    canvas->SetAttribute(u"RenderTransform", FormatMatrix(matrix));
    while (XML::Node* next = canvas->GetNextSibling()) {
        root.RemoveChild(*next);
        canvas->AttachChild(*next);
    }
}

void CPage::TransformContent(const qv_matrix& matrix, bool resize, std::optional<std::u16string_view> canvas_name)
{
    const ISmartPtr<OPC::XmlPart> markup = GetXmlPart();
    XML::Node& root = *markup->GetXmlDocument()->GetRoot();
    if (canvas_name) {
        GatherInCanvas(root, matrix, *canvas_name);
    } else {
        const SMarkup page{&root, GetFolder()};
        CResourceStack scope(GetResources());
        scope.PushOwn(page);
        TransformChildren(scope, page, matrix);
    }
    if (links_) links_->Reload();
    DropObjects();
    if (!resize) return;
    qv_rect area = GetArea();
    area.Transform(matrix);
    SetSize(area.GetSize());
}

void CPage::AddRequiredResource(std::string_view part_name)
{
    const ISmartPtr<OPC::XmlPart> markup = GetXmlPart();
    const Format format = GetOwnDocument().GetOwner().GetFormat();
    markup->GetRelsPart(true)->AddRelationship(MakeRelativePath(part_name, GetFolder()),
                                               GetNamespace(format, Word::RequiredResource));
}

void CPage::PlaceImage(std::string_view name, const qv_matrix& matrix)
{
    const ISmartPtr<CXPSImage> image = GetResources().FindImage(name);
    const qv_size size = image ? image->GetSize() : qv_size();
    if (!(size.width > 0 && size.height > 0)) ThrowError(Error::InvalidParam);
    qv_rect shown(0, 0, size);
    shown.Transform(matrix);
    if (GetArea().IsEmpty()) SetSize({std::max(std::round(shown.width), 1.0), std::max(std::round(shown.height), 1.0)});
    const qv_point move = GetArea().GetCenter() - shown.GetCenter();

    const ISmartPtr<OPC::XmlPart> markup = GetXmlPart();
    XML::Node& root = *markup->GetXmlDocument()->GetRoot();
    XML::Node& path = *root.AddChild(GetNameIn(root, u"Path"));
    path.SetAttribute(u"RenderTransform", FormatMatrix(matrix * qv_matrix::Translation(move.x, move.y)));
    const std::u16string width = FromUtf8(FormatNumber(size.width)), height = FromUtf8(FormatNumber(size.height));
    path.SetAttribute(u"Data", u"M 0,0 L " + width + u",0 " + width + u"," + height + u" 0," + height + u" Z");
    XML::Node& brush = *path.AddChild(GetNameIn(root, u"Path.Fill"))->AddChild(GetNameIn(root, u"ImageBrush"));
    brush.SetAttribute(u"ImageSource", MakeRelativePath(image->GetName(), GetFolder()));
    for (const std::u16string_view box : {u"Viewbox", u"Viewport"}) {
        brush.SetAttribute(box, u"0,0," + width + u"," + height);
        brush.SetAttribute(std::u16string(box) + u"Units", u"Absolute");
    }
    brush.SetAttribute(u"TileMode", u"None");
    AddRequiredResource(image->GetName());
    DropObjects();
}

} // namespace QV::XPS
