// What a page shows, without drawing it.
#include "pdf/content/Page.h"
#include "pdf/content/images/Images.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/interpreter/ContentBounds.h"
#include "pdf/content/operators/ContentResources.h"

namespace QV::PDF {

std::optional<qv_rect> CPage::GetContentBounds(std::uint32_t flags)
{
    return Content::FindContentBounds(GetContentStream(), GetObject(), GetResourceDictionary(), GetBoxRect(), flags);
}

ISmartPtr<IXOImage> CPage::GetPageImage()
{
    const ISmartPtr<Content::CContentStream> content = GetContentStream();
    const CContentResources resources(GetObject());
    IStreamObject* image = nullptr;
    for (const Content::IOperator* op : content->GetOperators()) {
        if (Content::Paints(op->GetId())) return nullptr;
        if (op->GetId() != Content::OperatorId::Do) continue;
        const auto& shown = static_cast<const Content::Operator_Do&>(*op);
        IStreamObject* object = As<IStreamObject>(resources.Lookup(Resource::XObject, shown.name));
        if (image || !object || object->GetNameValue("Subtype") != "Image") return nullptr;
        image = object;
    }
    return CXOImage::FromObject(image);
}

ISmartPtr<IImages> CPage::GetImages(bool with_forms, bool annotations)
{
    CommitRichContent();
    const ISmartPtr<CImages> images = MakeRef<CImages>(with_forms);
    CResourceWalker(*images, ResourceKind::All).WalkPage(GetObject(), annotations);
    return images;
}

} // namespace QV::PDF
