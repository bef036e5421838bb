// What a page shows, without drawing it.
#include "pdf/content/ContentBounds.h"
#include "pdf/content/ContentResources.h"
#include "pdf/content/Page.h"

namespace QV::PDF {

std::optional<qv_rect> CPage::GetContentBounds(std::uint32_t flags)
{
    return Content::FindContentBounds(GetContentStream(), GetResourceDictionary(), GetService(), GetBoxRect(), flags);
}

// Reads the operators in order and gives up at the first that paints something else. Operators
// that only set state or build a path are passed over, so an image that is moved, scaled or
// clipped still counts.
IStreamObject* CPage::GetPageImage()
{
    using Content::OperatorId;
    const ISmartPtr<Content::CContentStream> content = GetContentStream();
    const CContentResources resources(GetObject());
    IStreamObject* image = nullptr;
    for (const Content::IOperator* op : content->GetOperators()) {
        switch (op->GetId()) {
        case OperatorId::b:
        case OperatorId::B:
        case OperatorId::b_a:
        case OperatorId::B_a:
        case OperatorId::f:
        case OperatorId::F:
        case OperatorId::f_a:
        case OperatorId::s:
        case OperatorId::S:
        case OperatorId::BI:
        case OperatorId::sh:
        case OperatorId::Tj:
        case OperatorId::TJ:
        case OperatorId::q_1:
        case OperatorId::q_2: return nullptr;
        case OperatorId::Do: {
            const auto& shown = static_cast<const Content::Operator_Do&>(*op);
            IStreamObject* object = As<IStreamObject>(resources.Lookup(Resource::XObject, shown.name));
            // A second image ends the search, even if it is the same one again. So does a name
            // that leads to nothing, or to a form, whose content is not looked into.
            if (image || !object || object->GetNameValue("Subtype") != "Image") return nullptr;
            image = object;
            break;
        }
        default: break;
        }
    }
    // Still null if the page paints nothing.
    return image;
}

} // namespace QV::PDF
