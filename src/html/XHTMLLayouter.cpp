#include "html/XHTMLLayouter.h"

namespace QV::XHTML {

void CXHTMLLayouter::LayoutHtml(const StreamPtr&, const CImportProps&, ILoadProvider*, std::uint32_t)
{
    ThrowError(Error::NotImplemented);
}

void CXHTMLLayouter::LayoutFB2(const StreamPtr&, const CImportProps&, ILoadProvider*)
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<Content::CRichContent> CXHTMLLayouter::LayoutFragment(XML::Node&, const CImportProps&)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::XHTML
