#include "platform/documents/DocumentProvider.h"

#include "pdf/content/xoforms/RichContent.h"

namespace QV::Viewer {

ISmartPtr<Content::IRichContentEx> CBaseDocumentProvider::GetPageContent(std::uint32_t, qv_rect&, std::uint32_t)
{
    return nullptr;
}

} // namespace QV::Viewer
